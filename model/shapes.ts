/** What a member of an item has to be for the window to rely on it. All others are the business of the item's target. */
export type Shape =
  | 'text'
  /** Of ids, or of names. */
  | 'texts'
  /** One path of ids, or several. */
  | 'paths'
  | 'record'
  | 'notes'
  | 'item'
  | 'items';

const keysByShape: Readonly<Record<Shape, readonly string[]>> = {
  text: `id name code collectionName displayName description comments schemaId type childType
    physicalType choice conditional ref $ref refType bucketId viewOn parentCollection
    foreignCollection parentRelationship relationshipType`.split(/\s+/),
  texts: ['refIdPath', 'foreignField', 'childRelationships'],
  paths: ['definitionRefs'],
  record: ['error'],
  notes: ['quorvelanMeta'],
  item: ['definitions', 'referenceDiff'],
  items: ['properties', 'multipleTypes'],
};

export type Shapes = ReadonlyMap<string, Shape>;

export const itemShapes: Shapes = new Map(
  Object.entries(keysByShape).flatMap(([shape, keys]) => keys.map((key) => [key, shape as Shape])),
);

const withOwn = (own: Readonly<Record<string, Shape>>): Shapes => new Map([...itemShapes, ...Object.entries(own)]);

export const modelShapes: Shapes = withOwn({
  modelName: 'text',
  appTarget: 'text',
  dbVendor: 'text',
  dbVersion: 'text',
  pluginInformation: 'record',
  settings: 'record',
  sources: 'items',
  vodaravoModelPaths: 'items',
  externalDefinitions: 'item',
  vodaravoDefinitions: 'item',
  collections: 'items',
  views: 'items',
  buckets: 'items',
  relationships: 'items',
  graphConnections: 'items',
  diagramViews: 'items',
  decorativeSymbols: 'items',
  extendedDecorativeSymbols: 'items',
});

/** By the list of the model that they stand in: items with members that no others have. */
export const shapesByList: ReadonlyMap<string, Shapes> = new Map([
  ['collections', withOwn({ childCollection: 'texts', parentCollections: 'texts' })],
  ['buckets', withOwn({ collectionIds: 'texts' })],
  [
    'vodaravoModelPaths',
    withOwn({ leftOutIds: 'texts', keptIds: 'texts', lostIds: 'texts', joinedContainers: 'items' }),
  ],
  ['diagramViews', withOwn({ buckets: 'texts', entities: 'texts' })],
  [
    'relationships',
    withOwn({
      childCollection: 'text',
      parentField: 'paths',
      childField: 'paths',
      parentCardinality: 'text',
      childCardinality: 'text',
      quorvelanStyles: 'record',
    }),
  ],
]);

/** These repeat what stands elsewhere in the model. Where one is damaged, nothing is lost: the repairs work it out. */
export const derivedKeys: ReadonlySet<string> = new Set([
  'collectionIds',
  'childRelationships',
  'parentRelationship',
  'foreignField',
  'definitionRefs',
  'error',
]);

/** The lists whose items always have a name, if only an empty one. */
export const namedLists: ReadonlySet<string> = new Set([
  'buckets',
  'relationships',
  'diagramViews',
  'decorativeSymbols',
  'extendedDecorativeSymbols',
]);
