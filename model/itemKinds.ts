/** What a selected or validated item is. */
export type ItemCategory =
  | 'model'
  | 'bucket'
  | 'collection'
  | 'nestedCollection'
  | 'view'
  | 'field'
  | 'patternField'
  /** A reference, selected as the root of what it shows: its path ends in its own id and then the definition's. */
  | 'referenceRoot'
  /** Something inside a referenced definition. */
  | 'reference'
  | 'relationship'
  | 'graphConnection'
  | 'decorativeSymbol'
  | 'definitions'
  | 'diagramView';

/** The fields that an item has of its own: these can be moved, copied and joined. */
export const fieldCategories: ReadonlySet<ItemCategory> = new Set(['field', 'patternField', 'referenceRoot']);

/** What reads as a field, also inside of a definition that somebody refers to. */
export const shownFieldCategories: ReadonlySet<string> = new Set<ItemCategory>([
  'field',
  'patternField',
  'reference',
  'referenceRoot',
]);

/** What takes fields without being one. */
export const holdingCategories: ReadonlySet<ItemCategory> = new Set([
  'collection',
  'nestedCollection',
  'view',
  'graphConnection',
  'definitions',
]);

/** Objects that stand on diagrams, and may lie in a container. */
export const objectCategories: ReadonlySet<ItemCategory> = new Set([
  'collection',
  'nestedCollection',
  'view',
  'decorativeSymbol',
]);

/** What a target gives defaults for when an item is made. */
export type NewItemKind =
  | 'model'
  | 'bucket'
  | 'collection'
  | 'nestedCollection'
  | 'view'
  | 'field'
  | 'patternField'
  | 'multipleField'
  | 'subschema'
  | 'arrayItem'
  | 'choice'
  | 'relationship'
  | 'user'
  | 'graphConnection'
  | 'conditional';
