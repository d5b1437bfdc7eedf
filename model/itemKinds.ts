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

/** What a target gives defaults for when an item is made. */
export type NewItemKind =
  | 'model'
  | 'bucket'
  | 'collection'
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
