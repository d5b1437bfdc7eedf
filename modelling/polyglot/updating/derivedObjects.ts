import { memoize } from '../../../common/memoize.ts';
import { isEqual } from '../../../common/records.ts';
import type { TreeItem } from '../../../model/field.ts';
import { getAssociatedId, type Id, type IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mergeThreeWay } from '../../../model/mergeThreeWay.ts';
import { getProperty, inOrderOf, omit, pick, withChanges } from '../../../model/objects.ts';
import type { Model } from '../../../model/model.ts';
import { definitionOnlyKeys, nameKeys, placeKeys } from '../../../model/propertyRoles.ts';
import { withNote } from '../../../model/systemData.ts';
import { findFieldById } from '../../fieldIndex.ts';
import { renewIds } from '../../items/duplicate.ts';
import { getName } from '../../items/idToNames.ts';
import { getEmptyDefinitions } from '../../items/newEntities.ts';
import { isReference } from '../../navigation.ts';
import { createRefText } from '../../references/definitions.ts';
import { keysOfReference, withDifferencesOf } from '../../references/generateDiff.ts';
import { resolvePolyglotReference } from '../../references/polyglot.ts';
import type { ObjectDefinition } from '../links.ts';
import { mapIdPaths } from '../mapIdPaths.ts';
import { collectItemIds } from '../separateObjects.ts';

// Derived entities and model definitions are references: they store their names, their place and their differences.
// Containers, views, relationships and annotations are small and have many links, so they store all their values. Their
// own changes are found by comparing them with their definitions.

/** The derived model, as far as it is needed to translate a definition into an object. */
export interface Surroundings {
  readonly model: Model;
  /** The id of the derived object, by the id of its definition. */
  readonly objectIds: ReadonlyMap<Id, Id>;
  /** The ids of the entities among the definitions. They begin the paths of fields. */
  readonly entityIds: ReadonlySet<Id>;
  /** The views among the definitions. Others may show their fields. */
  readonly views: readonly ObjectDefinition[];
}

export const createDerivedObject = (definition: ObjectDefinition, id: Id, around: Surroundings): TreeItem => {
  const { model } = around;
  const { definitionEntityType: kind } = definition;
  const values = translate(definition, id, around);
  const refIdPath = [model.id, model.vodaravoDefinitions?.id ?? '', definition.id];
  const origin = { refType: 'vodaravo', ref: definition.id, refIdPath } as const;
  if (kind !== 'collection' && kind !== 'modelDefinition') return { ...values, ...origin, id };

  return {
    id,
    ...pick(values, listOwnKeys(definition, values)),
    type: 'reference',
    ...origin,
    $ref: createRefText('vodaravo', [getName(definition)]),
    ...(kind === 'collection' && { properties: [], definitions: getEmptyDefinitions() }),
  };
};

export interface DefinitionChange {
  readonly before: ObjectDefinition;
  readonly after: ObjectDefinition;
}

/** Updates an object after its definition has changed. Values that differed from the old definition stay. */
export const updateDerivedObject = (
  object: TreeItem,
  { before, after }: DefinitionChange,
  around: Surroundings,
): TreeItem => {
  const base = translate(before, object.id, around);
  const theirs = translate(after, object.id, around);
  if (!isReference(object)) {
    const merged = mergeThreeWay<TreeItem>({ base, ours: object, theirs });
    // An end whose fields were chosen in this model keeps its entity.
    const own = relationshipEnds.filter(
      ([fields]) => !isEqual(getProperty(merged, fields), getProperty(theirs, fields)),
    );
    return withChanges(merged, {
      ...Object.fromEntries(own.map(([, entity]) => [entity, getProperty(object, entity)])),
      // Files of earlier versions have `$ref` here, as entities do.
      ...(object.$ref && { $ref: createRefText('vodaravo', [getName(after)]) }),
    });
  }

  const keys = [...listOwnKeys(after, theirs), ...Object.keys(omit(object, keysOfReference))];
  const values = mergeThreeWay({
    base: pick(base, keys),
    ours: omit(object, keysOfReference),
    theirs: pick(theirs, keys),
  });
  return inOrderOf(object, {
    ...values,
    ...pick(object, keysOfReference),
    id: object.id,
    $ref: createRefText('vodaravo', [getName(after)]),
  });
};

const relationshipEnds = [
  ['parentField', 'parentCollection'],
  ['childField', 'childCollection'],
] as const;

/** Gives an object another definition, with such differences that it shows what it showed before. */
export const preserveShownContent = (object: TreeItem, { before, after }: DefinitionChange): TreeItem => {
  if (!isReference(object)) return object;

  const content = resolvePolyglotReference(pick(object, ['id', 'type']) as TreeItem, before);
  return withDifferencesOf(object, {
    content: { ...content, ...pick(before, ['properties', 'definitions']) },
    definition: after,
  });
};

/**
 * The properties that an object stores itself: those that are read without its definition, and those that name other
 * objects.
 */
const listOwnKeys = (definition: ObjectDefinition, translated: TreeItem): readonly string[] => [
  ...nameKeys,
  'isActivated',
  'quorvelanMeta',
  ...placeKeys,
  ...Object.keys(omit(translated, keysOfReference)).filter(
    (key) => !isEqual(getProperty(translated, key), getProperty(definition, key)),
  ),
];

/**
 * Translates a definition into the values of an object: definitions refer to definitions, objects to the objects that
 * were derived from these.
 */
export const translate = (definition: ObjectDefinition, id: Id, around: Surroundings): TreeItem => {
  const { model, objectIds, entityIds, views } = around;
  const { definitionEntityType: kind } = definition;
  const isShownThrough = kind === 'collection' || kind === 'modelDefinition';
  const content: TreeItem = omit(definition, [...definitionOnlyKeys, ...(isShownThrough ? keysOfReference : [])]);
  const copy = kind === 'view' ? renewIds(content, { id, createId: createIdsInView(model, id) }).item : content;
  const toPath = (path: IdPath): IdPath => {
    const [first = '', ...below] = path;
    const view = indexById(views).get(first);
    const viewId = view && objectIds.get(first);
    if (viewId) {
      const toOwnId = createIdsInView(model, viewId);
      return [viewId, ...below.map((each) => (findFieldById(view, each) ? toOwnId(each) : each))];
    }
    if (!entityIds.has(first)) return path;
    if (below.every((each) => entityIds.has(each))) return path.flatMap((each) => objectIds.get(each) ?? []);
    return [objectIds.get(first) ?? first, first, ...below];
  };
  const translated: Record<string, unknown> = { ...mapIdPaths(copy, toPath), id };
  for (const [key, value] of Object.entries(omit(translated, nameKeys))) {
    const names =
      typeof value === 'string' && (entityIds.has(value) || indexById(views).has(value) || key === 'bucketId');
    if (names) translated[key] = objectIds.get(value) ?? '';
  }
  return withOwnSchema(translated as TreeItem, objectIds);
};

/** A type may say in which schema its script creates it. */
const withOwnSchema = (item: TreeItem, objectIds: Surroundings['objectIds']): TreeItem => {
  const { schemaOfType } = item.quorvelanMeta ?? {};
  const bucketId = objectIds.get(schemaOfType?.bucketId ?? '');
  return schemaOfType && bucketId ? withNote(item, 'schemaOfType', { ...schemaOfType, bucketId }) : item;
};

/**
 * Views store their fields themselves, so these need other ids than those of the definition. A view from which that was
 * made has kept its own.
 */
const createIdsInView = (model: Model, viewId: Id): ((definedId: Id) => Id) => {
  const view = indexById(model.views).get(viewId);
  return (definedId) => (view && listOwnIds(view).get(definedId)) ?? getAssociatedId(definedId, viewId);
};

const listOwnIds = memoize(
  (view: TreeItem): ReadonlyMap<Id, Id> =>
    new Map([...collectItemIds(view, new Set())].map((id) => [getDefinedId(id), id])),
);

/** The id that a field of a view gets in the polyglot model that is made from its model. */
export const getDefinedId = (id: Id): Id => getAssociatedId('defined', id);
