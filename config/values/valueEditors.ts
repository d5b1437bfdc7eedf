/*
 * Describes the inputs for field values by type and the error messages by property, merged into
 * one table that getErrorMessage searches by keyword. An entry's regexp names a pattern, while its
 * other keys hold texts. A mark of true leads to errMessage, or to the variant with the target's
 * link at its end, and a mark that is a string is itself the key of the text. A message can be
 * plain text or the key of a translated one, since an unknown key is shown as it stands.
 */
import type { FieldLevelConfig, ValueEditor } from '../descriptors/fieldLevelConfig.ts';

/**
 * The base of the text inputs. Entries spread it first and then add their pattern and message.
 */
const input = { item: 'input', type: 'text' } satisfies ValueEditor;
const wrongNumber = 'Incorrect numeric format. Must be number for integer or dot separated for double';
/**
 * Entries use this constant in shorthand, so its name becomes their key. It has to stay equal to
 * the mark 'reservedWords', or the general message would appear instead.
 */
const reservedWords = 'This word is reserved.';

/** The inputs for values of a field, by its type. */
const editorsByType = {
  string: input,
  binary: { ...input, regexp: 'binary' },
  numeric: { ...input, regexp: 'numeric', errMessage: wrongNumber },
  boolean: { item: 'select', options: ['', 'true', 'false'] },
  date: { ...input, regexp: 'date', errMessage: 'Incorrect date format. Must be YYYY-MM-DD' },
  timestamp: {
    ...input,
    regexp: 'timestamp',
    errMessage: 'Incorrect timestamp format. Must be YYYY-MM-DD hh:mm:ss',
  },
  regex: input,
  JavaScript: input,
  'JavaScript(w/scope)': input,
  symbol: input,
  minKey: { ...input, regexp: 'numeric' },
  maxKey: { ...input, regexp: 'numeric' },
  multiple: input,
  objectId: {
    ...input,
    regexp: 'objectId',
    errMessage: 'Incorrect format of ObjectId. It must consist of both digits and letters. Total length must be 24.',
  },
} satisfies FieldLevelConfig['defaults'];

/**
 * The keyword serves as the name of the pattern and as part of the message, so it must be spelled
 * like the key in valuePatterns.
 */
const number = (keyword: string): ValueEditor => ({
  regexp: keyword,
  errMessage: `Incorrect format of ${keyword}. It must be a number`,
});

/**
 * Differs from number in its message alone. Whether a fraction is refused depends on the pattern
 * that the keyword names.
 */
const wholeNumber = (keyword: string): ValueEditor => ({
  regexp: keyword,
  errMessage: `Incorrect format of ${keyword}. It must be a integer`,
});

/**
 * The last two keys are the marks that the number checks return. For a sample of 3 with multipleOf
 * 2, the mark 'multipleOfErrMessage' picks the text about multiples, while a plain true picks
 * errMessage.
 */
const exampleValue = (kind: 'sample' | 'default'): ValueEditor => ({
  errMessage: `Incorrect ${kind}. Check patterns and other fields`,
  maxMinErrMessage: `Incorrect ${kind}. Check min and max fields`,
  multipleOfErrMessage: `Incorrect ${kind}. Check multiple or divisible fields`,
});

/** The messages about wrong values, by property. */
const messagesByProperty = {
  isPatternField: { placeholder: '^[a-zA-Z]$', errMessage: 'Incorrect name or name pattern' },
  minLength: number('minLength'),
  maxLength: number('maxLength'),
  minimum: {
    regexp: 'minimum',
    errMessage: 'Incorrect format of minimum. It must be a number or check max field',
  },
  refPath: { errMessage: 'Incorrect path of ref' },
  maximum: {
    regexp: 'minimum',
    errMessage: 'Incorrect format of maximum. It must be a number or check min field',
  },
  maxValue: number('maxValue'),
  minProperties: wholeNumber('minProperties'),
  maxProperties: wholeNumber('maxProperties'),
  minItems: wholeNumber('minItems'),
  maxItems: wholeNumber('maxItems'),
  divisibleBy: number('divisibleBy'),
  multipleOf: number('multipleOf'),
  sample: exampleValue('sample'),
  default: exampleValue('default'),

  hashed: { errMessage: 'Currently only single hashed index supported' },
  geoHaystack: { errMessage: 'No non-geo fields specified' },
  unique: { errMessage: 'Currently hashed indexes cannot guarantee uniqueness' },
  bucketSize: { errMessage: 'Bucket size not valid' },
  bits: { errMessage: 'Make bits for hash > 0 and <= 32' },
  min: { errMessage: 'Make lower bound valid' },
  max: { errMessage: 'Make upper bound valid' },
  weights: { errMessage: 'Incorrect format' },
  language_override: { errMessage: 'Incorrect format' },
  default_language: { errMessage: 'Incorrect format' },
  expireAfterSeconds: { errMessage: 'Incorrect format' },

  schemaId: { errMessage: 'Incorrect id. Check patterns and other fields' },
  collectionName: {
    errMessage: 'PROPERTIES_PANE___NAME_VALIDATION_ERROR',
    errMessage_DYNAMODB: 'Table name must be between 3 and 255 characters long. (A-Z,a-z,0-9,_,-,.)',
    errMessage_MONGODB:
      'Collection name must be between 1 and 60 characters long. ' +
      'Names cannot be empty, contain "$" or start with "system"',
    reservedWords,
  },
  modelName: {
    errMessage: 'Model names cannot contain any of the following characters: /\\. "$*<>:|?',
    reservedWords,
  },
  name: {
    errMessage: 'PROPERTIES_PANE___NAME_VALIDATION_ERROR',
    errMessage_DYNAMODB: 'Incorrect attribute name',
    errMessage_MONGODB: 'Names cannot contain dots and must not start with a dollar sign',
    reservedWords,
  },
  code: { errMessage: 'PROPERTIES_PANE___CODE_VALIDATION_ERROR' },
  readCapacity: { errMessage: 'Incorrect capacity value' },
  writeCapacity: { errMessage: 'Incorrect capacity value' },
  ramQuota: { errMessage: 'Memory is a whole number of megabytes, at least 1' },
  replicasNumber: { errMessage: 'A bucket has up to 3 replicas' },
  endPoint: { errMessage: 'Incorrect link' },
  wildcard: { errMessage: 'Wildcard indexes do not support selected options' },
} satisfies FieldLevelConfig['defaults'];

/**
 * Types and properties share one set of keys here. A property named like a type would replace that
 * type's input, because the messages are spread last.
 */
export const valueEditors = { ...editorsByType, ...messagesByProperty };

/**
 * Adds the two types that the common table lacks. Whole numbers get a pattern of their own but
 * share the message of numeric.
 */
export const jsonValueEditors = {
  ...valueEditors,
  integer: { ...input, regexp: 'integer', errMessage: wrongNumber },
  any: input,
};
