/*
 * Collects, for each kind of item, the keys that count as known although no target declares them.
 * Small lists are spread into larger ones, and a table assigns the results to the categories. The
 * search for undeclared properties looks up its category here and skips the keys it gets, so a
 * stored key that is neither listed nor otherwise known turns up in the pane as a read-only
 * property. The lists are built once, when the module loads, so each has to stand below those it
 * spreads.
 */
import type { ItemCategory } from '../../model/itemKinds.ts';
import { definitionBlocks, itemLists } from '../../model/modelParts.ts';
import {
  contentKeys,
  definitionOnlyKeys,
  fieldRoleKeys,
  noteKeys,
  placeKeys,
  referenceOnlyKeys,
  relationshipEndKeys,
  relationshipLinkKeys,
  typeKeys,
} from '../../model/propertyRoles.ts';
import { publishedAs } from '../items/publishedItems.ts';

/**
 * Keys that the application itself stores on items, beside the properties that the target declares. The properties pane
 * doesn't show them, not even among properties that other tools have added.
 */
export const systemKeysOf = (category: ItemCategory): readonly string[] => keysByCategory[category] ?? [];

/**
 * Part of every category's list, directly or through `treeKeys`: a key added here is hidden for
 * all of them.
 */
const itemKeys = ['id', 'name', 'code', ...noteKeys, 'type', 'isActivated', 'quorvelanMeta', 'role', publishedAs];

const referenceKeys = [...referenceOnlyKeys, 'refPath'];

const treeKeys = [
  ...itemKeys,
  ...referenceKeys,
  ...definitionOnlyKeys,
  ...contentKeys,
  'additionalProperties',
  'schemaId',
  'error',
  'customProperties',
];

const entityKeys = [
  ...treeKeys,
  ...placeKeys,
  'collectionName',
  'entityType',
  'relationName',
  'indexes',
  'collectionUsers',
  'compositeKey',
];

/**
 * Some keys, such as `compositeKey`, are also in `entityKeys`, because fields don't take over that
 * list.
 */
const fieldKeys = [
  ...treeKeys,
  ...typeKeys,
  ...fieldRoleKeys,
  ...relationshipLinkKeys,
  'required',
  'default',
  'dependencies',
  'displayName',
  'structureType',
  'choice',
  'conditional',
  'multipleTypes',
  'dbRef',
  'primaryKey',
  'compositeKey',
  'compositePrimaryKey',
  'alternateKey',
  'multipleParentType',
  'containerLevelKey',
  'hasERDDivider',
  'joinedCollectionRefIdPath',
  'parentRelationships',
  'sources',
];

const modelKeys = [
  ...itemKeys,
  'appTarget',
  'modelName',
  'dbVendor',
  'dbVersion',
  'pluginInformation',
  'isCreatedByPlugin',
  ...itemLists,
  ...definitionBlocks,
  'vodaravoModelPaths',
  'sources',
  'isLineageEnabled',
  'settings',
  'idToNameHashTable',
  'compMode',
  'modelChanged',
  'modelAutoSaved',
  'directory',
  'modelSourceMeta',
  'users',
];

/**
 * `customProperties` is listed as a whole; the undeclared values inside it are gathered
 * separately, from the relationships of the model.
 */
const relationshipKeys = [
  ...itemKeys,
  ...referenceKeys,
  'level',
  'bucketId',
  'relationshipType',
  ...relationshipEndKeys,
  'parentCardinality',
  'childCardinality',
  'biDirectional',
  'lineSize',
  'quorvelanStyles',
  'customProperties',
];

/**
 * Categories without an entry, such as `definitions` and `graphConnection`, get an empty list from
 * `systemKeysOf`.
 */
const keysByCategory: Readonly<Partial<Record<ItemCategory, readonly string[]>>> = {
  model: modelKeys,
  bucket: [...itemKeys, ...referenceKeys, 'collectionIds'],
  collection: entityKeys,
  nestedCollection: entityKeys,
  view: [...treeKeys, 'bucketId', 'viewOn', 'pipeline'],
  field: fieldKeys,
  patternField: fieldKeys,
  reference: fieldKeys,
  referenceRoot: fieldKeys,
  relationship: relationshipKeys,
  diagramView: [...itemKeys, 'entities', 'buckets'],
  decorativeSymbol: [...treeKeys, 'bucketId', 'value'],
};

/**
 * Keys shared by several categories, such as `id`, occur repeatedly here.
 */
export const allSystemKeys: readonly string[] = Object.values(keysByCategory).flat();
