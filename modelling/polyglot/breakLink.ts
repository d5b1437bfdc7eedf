import type { Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, getNewGuid, type Id, type IdMap, type IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { mapFields, mapFieldsBelow } from '../../model/mapFields.ts';
import { withNote } from '../../model/systemData.ts';
import { withDifferences } from '../../model/treeWalks.ts';
import type { Model } from '../../model/model.ts';
import { listTrees } from '../../model/modelParts.ts';
import { isBlank, omit, withChanges } from '../../model/objects.ts';
import { definitionOnlyKeys, placeKeys, referenceOnlyKeys } from '../../model/propertyRoles.ts';
import { listAdded, resolveDiffOfTree } from '../../model/referenceDiff.ts';
import { collectIds, replaceIdsByMap } from '../../model/replaceIds.ts';
import { checkAllNames } from '../checks/checkAllNames.ts';
import { describeWithReference } from '../convert/references.ts';
import { findChild } from '../edits/fieldTree.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { replaceReferenceByAttributes } from '../edits/referenceUse.ts';
import { getName } from '../items/idToNames.ts';
import { getDefinitionByReference, getModelDefinitionReferenceDiff, isReference } from '../navigation.ts';
import { findAllReferences, type FoundReference } from '../references/allReferences.ts';
import { createRefText } from '../references/definitions.ts';
import { updateAllDefinitionRefs } from '../references/updateAllDefinitionRefs.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';
import { linkFields } from '../relationships/fieldLinks.ts';
import { relationshipsOf } from '../relationships/relationshipsOf.ts';
import {
  changeObjects,
  findDerivedObjects,
  getDefinitionsOf,
  getLinks,
  getOriginId,
  type ObjectDefinition,
  originKeys,
  type PolyglotLink,
} from './links.ts';
import { mapIdPaths } from './mapIdPaths.ts';

/** Makes everything that a model shows of a polyglot model its own, and removes the link to that model. */
export const breakLink = ({ target, model }: ModelOfTarget, link: PolyglotLink): Model => ({
  ...takeOver({ target, model }, getDefinitionsOf(model, link)),
  vodaravoModelPaths: model.vodaravoModelPaths?.filter((row) => row.vodaravoModelPath !== link.vodaravoModelPath),
});

/** Removes these polyglot definitions, and gives the objects that were derived from them content of their own. */
export const takeOver = ({ target, model: linked }: ModelOfTarget, definitions: readonly ObjectDefinition[]): Model => {
  const model = withEveryModelDefinition(
    replaceUsesWithDifferences({ target, model: linked }, definitions),
    definitions,
  );
  const derivedObjects = findDerivedObjects(model);
  const copies = new Map<Id, Copy>();
  const copied = changeObjects(model, (objects) =>
    mapList(objects, (object) => {
      const definition = indexById(definitions).get(getOriginId(object) ?? '');
      if (!definition) return object;
      if (!isReference(object)) return omit(object, originKeys);

      const copy = copyContent(object, definition, derivedObjects.get(definition.id)?.[0] === object);
      copies.set(object.id, copy);
      return copy.item;
    }),
  );
  const { vodaravoDefinitions: block } = model;
  const unlinked: Model = {
    ...copied,
    ...(block && {
      vodaravoDefinitions: {
        ...block,
        properties: block.properties?.filter(({ id }) => !indexById(definitions).has(id)),
      },
    }),
  };
  const firstCopies = new Map(definitions.map(({ id }) => [id, copies.get(derivedObjects.get(id)?.[0]?.id ?? '')]));

  const copiedPath = updateReferencesToPaths(mapIdPaths(unlinked, createPathToCopy(unlinked, { copies, firstCopies })));

  // Without the references above them, other fields carry the marks of relationships.
  const marked = linkFields(
    replaceDiffering({ target, model: copiedPath }),
    new Set(copiedPath.collections?.map(({ id }) => id)),
  );

  return checkAllNames(target, updateAllDefinitionRefs(marked));
};

/**
 * Replaces uses of definitions that have differences by content of their own. Such a use ignores the differences that
 * the model has for the definition as a whole, and would show them once they are part of the definition itself.
 */
const replaceUsesWithDifferences = (
  { target, model }: ModelOfTarget,
  definitions: readonly ObjectDefinition[],
): Model => {
  const ids = new Set(
    definitions.flatMap((each) => [each, ...(each.definitions?.properties ?? [])]).map(({ id }) => id),
  );
  const isMeant = ({ reference }: FoundReference): boolean => {
    const definition = reference.referenceDiff && getDefinitionByReference(reference, model, 'stored');
    return !!definition && ids.has(definition.id) && getModelDefinitionReferenceDiff(model, definition) !== undefined;
  };
  const uses = (model.collections ?? []).flatMap((entity) => {
    const shown = entity.referenceDiff && resolveEntityReferenceDiff({ model, reference: entity });
    return shown ? findAllReferences(shown, [entity.id]).filter(isMeant) : [];
  });
  if (uses.length === 0) return model;

  const takenIds = collectIds(model);
  return uses.reduce((changed, { path }) => replaceReferenceByAttributes(target, changed, path, takenIds), model);
};

/** Removes the origins of an entity's relationships, once the entity itself isn't derived any more. */
export const takeOverRelationships = (model: Model, entityId: Id): Model => {
  const own = new Set(relationshipsOf(model, entityId));
  const relationships = mapList(model.relationships ?? [], (each) => (own.has(each) ? omit(each, originKeys) : each));

  return withChanges(model, { relationships });
};

export const breakAllLinks = ({ target, model }: ModelOfTarget): Model =>
  getLinks(model).reduce((changed, link) => breakLink({ target, model: changed }, link), model);

/** Adds references to definitions that entities use but the model doesn't list among its own. */
const withEveryModelDefinition = (model: Model, definitions: readonly ObjectDefinition[]): Model => {
  const derivedObjects = findDerivedObjects(model);
  const unlisted = definitions
    .filter(({ id, definitionEntityType }) => definitionEntityType === 'modelDefinition' && !derivedObjects.has(id))
    .map(({ id }): Field => ({ id: getNewGuid(), type: 'reference', refType: 'vodaravo', ref: id }));

  return changeObjects(model, (objects, kind) => (kind === 'modelDefinition' ? [...objects, ...unlisted] : objects));
};

interface Copy {
  readonly item: TreeItem;
  readonly definition: ObjectDefinition;
  /** From the definition's ids to those of the copy. */
  readonly idMap: IdMap;
}

/** @param keepsIds only one copy of a definition can take over the ids of its fields */
const copyContent = (reference: TreeItem, definition: ObjectDefinition, keepsIds: boolean): Copy => {
  const content = resolveDiffOfTree(definition, reference.referenceDiff);
  const shown: TreeItem = {
    ...omit(content, [...definitionOnlyKeys, ...placeKeys]),
    ...omit(reference, [...referenceOnlyKeys, 'properties', 'definitions']),
    ...describeWithReference(reference, reference.description ?? content.description),
  };
  const ids = keepsIds ? [] : listSharedIds(shown, reference);
  const block = reference.definitions?.id ?? getNewGuid();
  const idMap = {
    ...Object.fromEntries(ids.map((id) => [id, getAssociatedId(id, reference.id)])),
    ...(definition.definitions && { [definition.definitions.id]: block }),
    [definition.id]: reference.id,
  };
  // Who still has the link, and merges, finds a field that was moved by this note.
  const makeOwn = (field: Field): Field => withNote(asOwnField(field), 'movedFrom', field.quorvelanMeta?.movedFrom);
  const { definitions, ...own } = mapFieldsBelow(keepsIds ? shown : replaceIdsByMap(idMap, shown), makeOwn);
  const properties = [...(definitions?.properties ?? []), ...(reference.definitions?.properties ?? [])];
  const item = { ...own, ...(definitions && { definitions: { ...definitions, id: block, properties } }) };

  return { item, definition, idMap };
};

/**
 * The ids that other derived objects show, too. Differences of references below are left out, since they contain ids of
 * other definitions.
 */
const listSharedIds = (shown: TreeItem, reference: TreeItem): readonly Id[] => {
  const own = collectIds(listAdded(reference.referenceDiff), new Set([reference.id]));
  return [...collectIds(mapFieldsBelow(shown, (field) => omit(field, ['referenceDiff'])))].filter((id) => !own.has(id));
};

/** The field without the marks that only have a meaning inside of a polyglot reference. */
export const asOwnField = (field: Field): Field => {
  if (!field.quorvelanMeta) return field;

  const quorvelanMeta = omit(field.quorvelanMeta, polyglotMarks);
  return isBlank(quorvelanMeta) ? omit(field, ['quorvelanMeta']) : { ...field, quorvelanMeta };
};

const polyglotMarks = ['referenceDiffField', 'movedFrom', 'vodaravoRootReferenceId', 'vodaravoFieldRelativePath'];

/** Redirects a path from a definition to its copy. */
const createPathToCopy =
  (
    model: Model,
    { copies, firstCopies }: Readonly<Record<'copies' | 'firstCopies', ReadonlyMap<Id, Copy | undefined>>>,
  ): ((path: IdPath) => IdPath) =>
  (path) => {
    if (!path.some((id) => firstCopies.has(id) || copies.has(id))) return path;

    const isFromBlock = path[1] === model.vodaravoDefinitions?.id;
    const steps = isFromBlock ? path.slice(2) : path;
    let idMap: IdMap = {};
    const copiedPath = steps.flatMap((id, index) => {
      const above = copies.get(steps[index - 1] ?? '');
      const isSecondStep = above !== undefined && (above.definition.id === id || above.item.id === id);
      idMap = (isSecondStep ? above : (firstCopies.get(id) ?? copies.get(id)))?.idMap ?? idMap;
      return isSecondStep ? [] : (idMap[id] ?? id);
    });
    const isInModel =
      isFromBlock && copies.get(copiedPath[0] ?? '')?.definition.definitionEntityType === 'modelDefinition';
    return isInModel ? [model.id, model.definitions?.id ?? '', ...copiedPath] : copiedPath;
  };

/** Updates the other properties of references whose paths have changed, also inside of differences. */
const updateReferencesToPaths = (model: Model): Model => {
  const updateReference = withDifferences(<Item extends TreeItem>(field: Item): Item => {
    const { refIdPath = [], refType } = field;
    const ref = refIdPath.at(-1);
    if (!isReference(field) || !ref) return field;
    if (refType !== 'vodaravo' || refIdPath[1] !== model.definitions?.id) return { ...field, ref };

    const name = getName(indexById(model.definitions?.properties).get(ref) ?? {});
    return { ...field, refType: 'model', ref, ...(name && { $ref: createRefText('model', [name]) }) };
  });
  const collections = mapList(model.collections ?? [], (entity) => {
    const difference = entity.referenceDiff as TreeItem | undefined;
    return difference ? withChanges(entity, { referenceDiff: mapFieldsBelow(difference, updateReference) }) : entity;
  });
  return mapFields(withChanges(model, { collections }), updateReference);
};

/**
 * Only uses of polyglot definitions can have differences. Any other use with differences is replaced by content of its
 * own. Where a definition uses itself, the use inside of that content loses its differences, since this would never
 * end.
 */
const replaceDiffering = ({ target, model }: ModelOfTarget): Model => {
  const { definitions } = model;
  const differing = [
    ...listTrees(model).flatMap((object) => findAllReferences(object)),
    ...(definitions ? findAllReferences(definitions, [model.id]) : []),
  ].filter(({ reference }) => hasLostDifferences(reference));
  if (differing.length === 0) return model;

  const takenIds = collectIds(model);
  // The content of a definition that refers to another one is a reference as well, and now has the differences.
  const replace = (changed: Model, path: IdPath, passed: readonly unknown[] = []): Model => {
    const replaced = replaceReferenceByAttributes(target, changed, path, takenIds);
    const content = findChild(replaced, path);
    return content && hasLostDifferences(content) && !passed.includes(content.ref)
      ? replace(replaced, path, [...passed, content.ref])
      : replaced;
  };
  const replaced = differing.reduce((changed, { path }) => replace(changed, path), model);
  const ended = mapFields(replaced, (field) => (hasLostDifferences(field) ? omit(field, ['referenceDiff']) : field));
  return updateReferencesToPaths(ended);
};

const hasLostDifferences = ({ refType, referenceDiff }: TreeItem): boolean =>
  refType === 'model' && referenceDiff !== undefined;
