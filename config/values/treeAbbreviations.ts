/**
 * Gives the tree diagram a short symbol for each type of value, in one table per target. Common
 * symbols are spread first, and each target adds its own type names. Symbols are not unique:
 * JSON's number and integer share one, and DynamoDB's map looks like the root, so a type can't be
 * read back from its symbol.
 */
type Abbreviations = Readonly<Record<string, string>>;

/** The symbols for values in the tree diagram, by type. */
const baseAbbreviations = {
  root: '{...}',
  patternfield: '{^$}',
  array: '[...]',
  string: '{ABC}',
  boolean: '{0/1}',
  null: '{null}',
  binary: '{bin}',
  subschema: '{Sub}',
  multiple: '{*}',
} satisfies Abbreviations;

export const jsonTreeAbbreviations = {
  ...baseAbbreviations,
  object: '{...}',
  number: '{123}',
  integer: '{123}',
  minKey: '{minK}',
  maxKey: '{maxK}',
} satisfies Abbreviations;

export const mongoDbTreeAbbreviations = {
  ...baseAbbreviations,
  document: '{...}',
  numeric: '{123}',
  objectId: '{_id}',
  date: '{dt}',
  timestamp: '{ts}',
  regex: '{rgx}',
  JavaScript: '{JS}',
  'JavaScript(w/scope)': '{JS w/s}',
  symbol: '{sb}',
  minKey: '{minK}',
  maxKey: '{maxK}',
} satisfies Abbreviations;

export const dynamoDbTreeAbbreviations = {
  ...baseAbbreviations,
  number: '{123}',
  list: '[...]',
  map: '{...}',
  stringSet: '{SS}',
  numberSet: '{NS}',
  binarySet: '{BS}',
} satisfies Abbreviations;

export const couchbaseTreeAbbreviations = {
  ...baseAbbreviations,
  object: '{...}',
  number: '{123}',
} satisfies Abbreviations;
