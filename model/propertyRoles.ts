// What the application's own properties of items are for. Lists of several kinds are made of these. What a target or a
// plugin declares has its role from its descriptor (`config/levels/textProperties.ts`).

/** What items are called. An entity has its business name as `collectionName`. */
export const nameKeys = ['name', 'collectionName', 'code'] as const;

export const isNameKey = (key: unknown): boolean => names.has(key);

const names: ReadonlySet<unknown> = new Set(nameKeys);

/** What people write about items. */
export const noteKeys = ['description', 'comments'] as const;

/** Where a field comes from. */
export const lineageKeys = ['sources', 'lineageDescription', 'lineageTransformation'] as const;

export const typeKeys = ['type', 'childType', 'mode', 'subtype'];

/** How much a column holds. */
export const sizeKeys = [
  'length',
  'maxLength',
  'hasMaxLength',
  'precision',
  'scale',
  'timePrecision',
  'fractSecPrecision',
];

/** What stands in an item. */
export const contentKeys = ['properties', 'definitions'] as const;

/** The properties that lead from a reference to what it shows. */
export const pointingKeys = ['ref', '$ref', 'refType', 'refIdPath'];

/** What a reference shows, and what is different there. */
export const shownThroughKeys = ['type', ...pointingKeys, 'referenceDiff'];

/**
 * The properties that make an item a reference. They are removed where its content replaces it. The last one is what a
 * person has written about it.
 */
export const referenceOnlyKeys = [...shownThroughKeys, 'refDescription'];

/** Properties that only definitions have. They are removed from copies of their content. */
export const definitionOnlyKeys = [
  'definitionRefs',
  'definitionEntityType',
  'link',
  'kind',
  'fileType',
  'fieldRelativePath',
  'externalItemId',
  'isLeftOut',
];

/** Notes on a definition that concern its content, and are copied with it. All others concern its name or its place. */
export const passedOnMetaKeys = ['disableAdd', 'displayNameFromField', 'createDefaultSubschemas'];

export const nestingKeys = ['parentCollection', 'parentCollections', 'childCollection'] as const;

/**
 * Properties that hold an object's place among others. On a polyglot definition they refer to objects of the polyglot
 * model.
 */
export const placeKeys = ['bucketId', ...nestingKeys] as const;

/** What a field repeats of the relationships that begin or end at it. */
export const relationshipLinkKeys = [
  'childRelationships',
  'parentRelationship',
  'relationshipType',
  'foreignCollection',
  'foreignField',
] as const;

/** What a relationship joins. */
export const relationshipEndKeys = ['parentCollection', 'childCollection', 'parentField', 'childField'] as const;

/** What makes a field something else than a member with a name: an item of a list, an alternative, a pattern. */
export const fieldRoleKeys = ['arrayItem', 'subschema', 'isPatternField', 'sampleName'];

/** What a view shows, as a person writes it: a pipeline, or a query. */
export const queryKeys: ReadonlySet<string> = new Set(['pipeline', 'selectStatement']);
