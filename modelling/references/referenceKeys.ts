/** What makes an item a reference. Whoever puts the definition's content in its place leaves these out. */
export const referenceOnlyKeys = ['type', 'ref', '$ref', 'refType', 'refIdPath', 'referenceDiff', 'refDescription'];

/** What only a definition has. Copies of its content leave these out. */
export const definitionOnlyKeys = [
  'definitionRefs',
  'definitionEntityType',
  'link',
  'kind',
  'fileType',
  'fieldRelativePath',
  'externalItemId',
];

/** What the application notes on a definition about its content. All else is about its name or its place. */
export const passedOnMetaKeys = ['disableAdd', 'displayNameFromField', 'createDefaultSubschemas'];

/** Where an object stands among others. Those of a polyglot definition name objects of the polyglot model. */
export const placeKeys = ['bucketId', 'parentCollection', 'parentCollections', 'childCollection'];
