import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Id, IdMap, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import { beginsWith } from '../itemPaths.ts';
import { findAllReferences, mapReferencesInPropertiesAndDefinitions } from '../references/allReferences.ts';
import { rewriteIds } from './rewritePaths.ts';

/** Relationships after entities were replaced by others. The fields keep the id that they had their entity by. */
export const replaceCollectionIdsOfRelationships = ({
  idMap,
  relationships = [],
  modelDefinitionIds,
  supportDefinitionRelationships = false,
}: {
  readonly idMap: IdMap;
  readonly relationships?: readonly RelationshipRecord[];
  readonly modelDefinitionIds: readonly Id[];
  /** Whether the target lets relationships end in model definitions. */
  readonly supportDefinitionRelationships?: boolean;
}): readonly RelationshipRecord[] => {
  const definitionIds = new Set(modelDefinitionIds);
  const isAllowed = (id: Id): boolean => supportDefinitionRelationships || !definitionIds.has(id);
  const allowed: IdMap = Object.fromEntries(Object.entries(idMap).filter(([, newId]) => isAllowed(newId)));
  const rewriteEnd = (end: RelationshipRecord['parentField'], entityId: Id = ''): readonly IdPath[] =>
    getFieldPaths(end).map((path) => rewriteIds(path, allowed).toSpliced(1, 0, entityId));

  return relationships.map((relationship) => {
    const { parentCollection = '', childCollection = '', parentField, childField } = relationship;
    return {
      ...relationship,
      parentCollection: allowed[parentCollection] ?? parentCollection,
      childCollection: allowed[childCollection] ?? childCollection,
      parentField: rewriteEnd(parentField, parentCollection),
      childField: rewriteEnd(childField, childCollection),
    };
  });
};

/** Polyglot references below a root reference after its definition's items got new ids. */
export const updateVodaravoFieldRelativePathByIdMap = (model: Model, idMap: IdMap, rootReferenceId: Id): Model => {
  const { vodaravoDefinitions } = model;
  if (!vodaravoDefinitions?.properties) return model;

  const kinds = ['model', 'collectionReference'] as const;
  const properties = mapReferencesInPropertiesAndDefinitions(vodaravoDefinitions.properties, kinds, (reference) => {
    const { vodaravoRootReferenceId, vodaravoFieldRelativePath: path = [] } = reference.quorvelanMeta ?? {};
    if (vodaravoRootReferenceId !== rootReferenceId) return reference;
    const vodaravoFieldRelativePath = rewriteIds(path, idMap);
    return { ...reference, quorvelanMeta: { ...reference.quorvelanMeta, vodaravoFieldRelativePath } };
  });

  return { ...model, vodaravoDefinitions: { ...vodaravoDefinitions, properties } };
};

export interface ReferenceToDefinition {
  /** From below the definition on: empty when the reference means the definition itself. */
  readonly definitionRelativePath: IdPath;
  readonly referencePath: IdPath;
}

/** All references of the model to one of its definitions, or to something in it. */
export const findAllReferencesToModelDefinition = (
  model: Model,
  definitionPath: IdPath,
): readonly ReferenceToDefinition[] => {
  const inEntities = (model.collections ?? []).flatMap((entity) => findAllReferences(entity));
  const inDefinitions = model.definitions ? findAllReferences(model.definitions, [model.id]) : [];

  return [...inEntities, ...inDefinitions].flatMap(({ reference, path }) => {
    const { refType, refIdPath = [] } = reference;
    const isMeant = refType === 'model' && refIdPath.length > 0 && beginsWith(refIdPath, definitionPath);
    return isMeant ? [{ definitionRelativePath: refIdPath.slice(definitionPath.length), referencePath: path }] : [];
  });
};

/** The fields of a definition that became an attribute, each with the references that meant it. */
export const setDefinitionRefsToInnerFields = ({
  model,
  attribute,
  definitionPath,
  idMap,
}: {
  readonly model: Model;
  readonly attribute: Field;
  readonly definitionPath: IdPath;
  readonly idMap: IdMap;
}): Field => {
  const references = Map.groupBy(findAllReferencesToModelDefinition(model, definitionPath), (reference) =>
    rewriteIds(reference.definitionRelativePath, idMap).join(),
  );
  const withRefs = (field: Field, { path }: { readonly path: IdPath }): Field => ({
    ...field,
    definitionRefs: (references.get(path.join()) ?? []).map(({ referencePath }) => referencePath),
  });

  return attribute.properties ? { ...attribute, properties: mapProperties(attribute.properties, withRefs) } : attribute;
};

type EntityIdsByContainer = Readonly<Record<Id, readonly Id[]>>;

export interface SplitEntities {
  /** Containers that the model doesn't have yet, with all their entities. */
  readonly new: EntityIdsByContainer;
  readonly old: Readonly<Record<Id, { readonly new: readonly Id[]; readonly old: readonly Id[] }>>;
}

/** Stands for a container where there is none. */
export const noBucket = 'noBucket';

/** Tells what is new in a selection of containers and entities from what the model has. */
export const splitNewEntities = (
  selected: EntityIdsByContainer,
  buckets: readonly Container[] | undefined,
  entities: readonly Entity[] | undefined,
): SplitEntities => {
  const isKnown = (bucketId: Id): boolean => bucketId === noBucket || indexById(buckets).has(bucketId);
  const isOld = (id: Id, bucketId: Id): boolean => {
    const entity = indexById(entities).get(id);
    return entity !== undefined && (entity.bucketId || noBucket) === bucketId;
  };
  const containers = Object.entries(selected);

  return {
    new: Object.fromEntries(containers.filter(([bucketId]) => !isKnown(bucketId))),
    old: Object.fromEntries(
      containers
        .filter(([bucketId]) => isKnown(bucketId))
        .map(([bucketId, ids]) => [
          bucketId,
          { new: ids.filter((id) => !isOld(id, bucketId)), old: ids.filter((id) => isOld(id, bucketId)) },
        ]),
    ),
  };
};
