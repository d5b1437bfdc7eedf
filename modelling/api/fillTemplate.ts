import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { type Id, type IdPath, withIdsOf } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit } from '../../model/objects.ts';
import { nameKeys } from '../../model/propertyRoles.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { copyObjects } from '../edits/copyObjects.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { isStructureType } from '../fieldTypes/fieldTypes.ts';
import { renewIds } from '../items/duplicate.ts';
import { getEmptyDefinitions } from '../items/newEntities.ts';
import { findAllReferences } from '../references/allReferences.ts';
import {
  findAllDefinitionsWithReference,
  getTemplateData,
  updateReferences,
  withEntityName,
  type Redirection,
} from './template.ts';

export interface PlacedSchema {
  readonly name: string;
  readonly path: IdPath;
}

/**
 * Repeats what a template has for "entity" and "entities" once for each schema.
 * @param model the template with the schemas among its definitions
 */
export const fillTemplate = (
  { target, model, template }: ModelOfTarget & { readonly template: Model },
  schemas: readonly PlacedSchema[],
): Model => {
  const { buckets, collections, definition } = getTemplateData({ target, model: template });
  if (!definition) return model;

  const users = findAllUsers(definition.id, template);
  const sharing = { target, template, entityDefinitionId: definition.id, users, ids: buckets.map(({ id }) => id) };
  const shares = schemas.map((schema) => withIdsOf(schema.path.at(-1) ?? '', () => createShare(sharing, schema)));
  const gone = new Set<Id | undefined>([...buckets, ...collections].map(({ id }) => id));
  const staying = (model.collections ?? []).filter(({ id }) => !gone.has(id));
  const successors = new Map<Id, readonly Field[]>([
    [definition.id, []],
    ...users.map(
      (user, index) => [user.definition.id, shares.flatMap((each) => each.definitions[index] ?? [])] as const,
    ),
  ]);

  return {
    ...model,
    buckets: [...(model.buckets ?? []).filter(({ id }) => !gone.has(id)), ...shares.flatMap((each) => each.buckets)],
    collections: [...staying, ...shares.flatMap((each) => each.collections)],
    relationships: [...(model.relationships ?? []), ...shares.flatMap((each) => each.relationships)].filter(
      (each) => !gone.has(each.parentCollection) && !gone.has(each.childCollection),
    ),
    definitions: withSuccessors(model, successors, staying),
  };
};

type User = ReturnType<typeof findAllDefinitionsWithReference>[number];

/**
 * The definitions that show this one, also through others: a list of pages of entities differs for each entity, too.
 */
const findAllUsers = (definitionId: Id, template: Model): readonly User[] => {
  const users = new Map<Id, User>();
  const ids = new Set([definitionId]);
  // The loop also reaches the definitions that it adds.
  for (const id of ids) {
    for (const user of findAllDefinitionsWithReference(id, template)) {
      if (!ids.has(user.definition.id)) users.set(user.definition.id, user);
      ids.add(user.definition.id);
    }
  }
  return [...users.values()];
};

interface Sharing extends Pick<ModelOfTarget, 'target'> {
  readonly template: Model;
  readonly entityDefinitionId: Id;
  /** The definitions that refer to that one. */
  readonly users: readonly User[];
  /** The ids of the containers that are repeated. */
  readonly ids: readonly Id[];
}

/** The copies of the template's parts that one schema gets. */
interface Share {
  readonly buckets: readonly Container[];
  readonly collections: readonly Entity[];
  readonly relationships: readonly RelationshipRecord[];
  /** The copied definitions, in the order of the users. */
  readonly definitions: readonly Field[];
}

const createShare = ({ target, template, entityDefinitionId, users, ids }: Sharing, schema: PlacedSchema): Share => {
  const { name: entityName } = schema;
  const copies = users.map(({ definition, path }) => {
    const given = withEntityName(definition.name ?? '', entityName);
    const name = given === definition.name ? `${entityName}_${given}` : given;
    const copy = { ...renewIds(omit(definition, ['definitionRefs'])).item, name };
    const targetDefinitionPath = path.with(-1, copy.id);
    return { entityDefinitionId: definition.id, targetDefinitionPath, targetDefinitionName: name, copy };
  });
  const redirections: readonly Redirection[] = [
    { entityDefinitionId, targetDefinitionPath: schema.path, targetDefinitionName: entityName },
    ...copies,
  ];
  const redirect = <Item extends TreeItem>(item: Item): Item =>
    redirections.reduce((changed, each) => updateReferences(changed, { ...each, entityName }), item);

  // Each copy is made in the template itself: in the growing model, each would cost more than the one before.
  const { model: grown, idMap } = copyObjects({ target, source: template, model: template, ids });
  const getCopies = <Item extends TreeItem>(originals: readonly Item[] = [], all: readonly Item[] = []) =>
    originals.flatMap((original) => {
      const copy = indexById(all).get(idMap[original.id] ?? '');
      return copy ? [{ ...copy, ...getNames(original, entityName) }] : [];
    });
  return {
    buckets: getCopies(template.buckets, grown.buckets),
    collections: getCopies(template.collections, grown.collections).map(redirect),
    relationships: (grown.relationships ?? []).filter(({ id }) => !indexById(template.relationships).has(id)),
    definitions: copies.map(({ copy }) => redirect(copy)),
  };
};

const getNames = (original: TreeItem, entityName: string): object =>
  Object.fromEntries(
    nameKeys.flatMap((key) => {
      const name = getProperty(original, key);
      return typeof name === 'string' ? [[key, withEntityName(name, entityName)]] : [];
    }),
  );

/** Parts of the API that aren't repeated may still refer to the template's definitions, which stay in that case. */
const withSuccessors = (model: Model, successors: ReadonlyMap<Id, readonly Field[]>, staying: readonly Entity[]) => {
  const isKept = staying.some((entity) =>
    findAllReferences(entity).some(({ reference }) => successors.has(reference.ref ?? '')),
  );
  const replace = (definitions: readonly Field[] = []): readonly Field[] =>
    definitions.flatMap((each) => {
      const next = successors.get(each.id);
      if (next) return isKept ? [each, ...next] : next;
      return isStructureType(each) ? { ...each, properties: replace(each.properties) } : each;
    });
  const { definitions = getEmptyDefinitions() } = model;

  return { ...definitions, properties: replace(definitions.properties) };
};
