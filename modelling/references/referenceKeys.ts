/** The properties that make an item a reference. They are removed where its content replaces it. */
export const referenceOnlyKeys = ['type', 'ref', '$ref', 'refType', 'refIdPath', 'referenceDiff', 'refDescription'];

/** Properties that only definitions have. They are removed from copies of their content. */
export const definitionOnlyKeys = [
  'definitionRefs',
  'definitionEntityType',
  'link',
  'kind',
  'fileType',
  'fieldRelativePath',
  'externalItemId',
];

/** Notes on a definition that concern its content, and are copied with it. All others concern its name or its place. */
export const passedOnMetaKeys = ['disableAdd', 'displayNameFromField', 'createDefaultSubschemas'];

/**
 * Properties that hold an object's place among others. On a polyglot definition they refer to objects of the polyglot
 * model.
 */
export const placeKeys = ['bucketId', 'parentCollection', 'parentCollections', 'childCollection'];
