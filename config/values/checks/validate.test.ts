/*
 * Runs validate on single properties of made-up items and compares the marks: false for an allowed
 * value, true for a wrong one, or the key of a special message such as 'reservedWords'. Cases
 * mostly go through markOf, which builds a descriptor from the keyword, takes the new value out of
 * the data and returns the mark of that keyword alone. Tests that care about marks on other
 * keywords, or about a new value that differs from the stored one, call validate directly. The
 * targets pair real field levels with real validation rules, so a changed pattern in those
 * configurations can change results here.
 */
import { describe, expect, test } from 'vitest';
import { polyglotTarget } from '../../builtInTargets.ts';
import type { DescriptorValidation, PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import type { FeaturesConfig } from '../../target.ts';
import { dynamoDbFieldLevel } from '../../types/dynamoDb/fieldLevel.ts';
import { jsonFieldLevel } from '../../types/json/fieldLevel.ts';
import { mongoDbFieldLevel } from '../../types/mongoDb/fieldLevel.ts';
import { couchbaseValidation, dynamoDbValidation, jsonValidation, mongoDbValidation } from '../validation.ts';
import type { CheckingTarget, PropertyCheck } from './propertyCheck.ts';
import { validate } from './validate.ts';

/**
 * Shared by the targets below. The empty features config keeps checks that depend on a feature
 * switched off until a test turns one on.
 */
const levels = { featuresConfigJSON: {}, bucketLevelConfigJSON: [], collectionLevelConfigJSON: [] };
const json: CheckingTarget = { ...levels, fieldConfiguration: jsonFieldLevel, validationConfigJSON: jsonValidation };
const mongoDb = { ...levels, fieldConfiguration: mongoDbFieldLevel, validationConfigJSON: mongoDbValidation };
const dynamoDb = { ...levels, fieldConfiguration: dynamoDbFieldLevel, validationConfigJSON: dynamoDbValidation };
/**
 * Couchbase borrows the JSON field level here, so it differs from json in its patterns and its
 * reserved words.
 */
const couchbase = { ...json, validationConfigJSON: couchbaseValidation };

/**
 * The rest comes last, so a test can replace the text type or add validation, multi or readonly.
 */
const property = (fieldKeyword: string, rest: Partial<PropertyDescriptor> = {}): PropertyDescriptor => ({
  fieldKeyword,
  fieldType: 'text',
  ...rest,
});

/**
 * Data is the one required part. Whatever else a test passes, such as target, descriptor or value,
 * replaces the default that markOf sets.
 */
type Request = Partial<PropertyCheck> & { readonly data: PropertyCheck['data'] };

/** The mark of a property whose new value stands in the item already. */
const markOf = (keyword: string, { data, ...rest }: Request) =>
  validate({ target: json, descriptor: property(keyword), data, value: data[keyword], ...rest })[keyword];

// Each keyword is checked as if it were the one being edited, so both sides of a contradiction
// must be marked. The last row shows what is no contradiction: scale 2 within precision 9, equal
// limits of 0 and 0, and a minLength without a maxLength.
test.each([
  [{ precision: 5, scale: 9 }, ['precision', 'scale']],
  [{ minItems: 3, maxItems: 2 }, ['minItems', 'maxItems']],
  [{ minimum: 3, maximum: 2 }, ['minimum', 'maximum']],
  [{ precision: 9, scale: 2, minItems: 0, maxItems: 0, minLength: 5 }, []],
])('of %o, these contradict each other: %o', (data, wrong) =>
  expect(Object.keys(data).filter((keyword) => markOf(keyword, { data }))).toEqual(wrong),
);

test('a number may be computed by the database, and a document must have it', () => {
  // Forward engineering to DDL is what lets a default be an expression instead of a number.
  const sql = { ...json, featuresConfigJSON: { enableForwardEngineering: { ddl: true } } };
  const marks = ['NEXT VALUE FOR s', 's.NEXTVAL', 'year(getdate())', '1 + 1', '5', 'five'].map((value) =>
    [sql, polyglotTarget, json].map((target) =>
      markOf('default', { target, data: { type: 'numeric', default: value } }),
    ),
  );
  // A row stands for a value, a column for a target in the order sql, polyglotTarget, json. The
  // four expressions pass in the first two columns, '5' passes everywhere, and 'five' passes
  // nowhere because it is neither a number nor an expression.
  expect(marks).toEqual([
    ...Array.from({ length: 4 }, () => [false, false, true]),
    [false, false, false],
    [true, true, true],
  ]);
});

describe('names', () => {
  // 'system.users' fails on its start and 'a$b' on the dollar sign. 'TABLE' passes because the
  // MongoDB rules have no reserved words, 'ab' is one character short of DynamoDB's minimum of 3,
  // and JSON has no pattern for collectionName, so any text will do.
  test.each<[target: CheckingTarget, name: string, mark: boolean | string]>([
    [mongoDb, 'orders', false],
    [mongoDb, 'system.users', true],
    [mongoDb, 'a$b', true],
    [mongoDb, 'TABLE', false],
    [dynamoDb, 'Orders_2.old', false],
    [dynamoDb, 'ab', true],
    [dynamoDb, 'Users', false],
    [couchbase, 'USER', 'reservedWords'],
    [json, 'Any name: $1.50', false],
  ])('entity: %#', (target, collectionName, mark) => {
    expect(markOf('collectionName', { target, data: { collectionName } })).toBe(mark);
  });

  test('a container is checked against reserved words, however they are written', () => {
    // The name is in mixed case on purpose: the comparison with the reserved words must ignore
    // case. The same container passes for json, whose rules have no such list.
    const container = { data: { name: 'Bucket' }, category: 'bucket' } as const;

    expect(markOf('name', { ...container, target: couchbase })).toBe('reservedWords');
    expect(markOf('name', container)).toBe(false);
  });

  // The keyword under test is the first key of the data. A quota must match a whole number from 1
  // up, and replicas a single digit from 0 to 3, so 0 is fine for replicas and 4 is one too many.
  test.each([
    [{ ramQuota: 100 }, false],
    [{ ramQuota: -5 }, true],
    [{ replicasNumber: 0 }, false],
    [{ replicasNumber: 4 }, true],
  ])('a bucket with %o', (data, mark) => {
    expect(markOf(Object.keys(data)[0]!, { data, target: couchbase, category: 'bucket' })).toBe(mark);
  });

  test('a note on a diagram is no name of the database', () => {
    // The full stop is what breaks MongoDB's pattern for names. The dollar sign would not, since
    // it is forbidden only at the start. The category alone decides whether that pattern applies.
    const note = { name: 'Moved each month. See $ops', type: 'annotation' };
    expect(markOf('name', { target: mongoDb, data: note, category: 'decorativeSymbol' })).toBe(false);
    expect(markOf('name', { target: mongoDb, data: note, category: 'field' })).toBe(true);
  });

  test('a field may be called what its database would have to quote', () => {
    // DATE is a reserved word of DynamoDB, yet the name of a field gets no mark for it.
    expect(markOf('name', { target: dynamoDb, data: { name: 'date', type: 'string' } })).toBe(false);
  });

  test('a technical name frees the business name, and is held to the rule in its place', () => {
    const field = { name: 'unit.price', code: 'unit.price', type: 'string' };
    // The data keeps the old code in all three calls, so the result must follow the new value and
    // not the stored one.
    const check = { target: mongoDb, data: field, descriptor: property('code') };

    expect(validate({ ...check, value: 'unitPrice' })).toEqual({ name: false, code: false });
    expect(validate({ ...check, value: 'unit.price' })).toEqual({ name: false, code: true });
    // Once the technical name is cleared, the business name is used again, and its dot makes it
    // wrong.
    expect(validate({ ...check, value: '' })).toEqual({ name: true, code: false });
  });

  test('a name that a database has with a blank at its end is marked, where scripts use it', () => {
    // The mark is a key and not true, because getErrorMessage has a text of its own for outer
    // blanks. With a code, the name is not the one that scripts use, so its blank does no harm.
    expect(markOf('name', { target: mongoDb, data: { name: 'id ', type: 'string' } })).toBe('outerBlanks');
    expect(markOf('name', { target: mongoDb, data: { name: 'id ', code: 'id', type: 'string' } })).toBe(false);
  });

  test('a pattern field is named by an expression, which its sample name matches', () => {
    // The digit in 'ab1' doesn't match the expression. Checking the name therefore also marks
    // sampleName, although the name itself is a valid expression.
    const data = { name: '^[a-z]+$', sampleName: 'ab1', isPatternField: true };

    expect(validate({ target: json, data, descriptor: property('name'), value: data.name })).toEqual({
      name: false,
      sampleName: true,
    });
    // The bracket is never closed, so this can't be compiled as an expression.
    expect(markOf('name', { data: { ...data, name: '[a-z' } })).toBe(true);
    expect(markOf('sampleName', { data: { ...data, sampleName: 'ab' } })).toBe(false);
  });
});

describe('samples', () => {
  // Rows worth care: the quotes around "abc" don't count towards maxLength 3. A multipleOf of 0 is
  // ignored. In floating point, 1 % 0.1 leaves about 0.1, so multiples need decimal arithmetic.
  // 9007199254740993 is 2^53 + 1, which a double rounds to 9007199254740992, so the limits around
  // it need exact comparison. The value 3 with minimum 5, maximum 1 and multipleOf 2 breaks
  // several rules, and the multiple is reported because it is tested first.
  test.each<[field: object, sample: unknown, mark: boolean | string]>([
    [{ type: 'string', pattern: '^a', maxLength: 3 }, 'abc', false],
    [{ type: 'string', pattern: '^a' }, 'bc', true],
    [{ type: 'string', maxLength: 3 }, 'abcd', true],
    [{ type: 'string', maxLength: 3 }, '"abc"', false],
    [{ type: 'string', format: 'ipv6' }, '2001:db8::1', false],
    [{ type: 'string', format: 'date-time' }, '2016-04-08', true],
    [{ type: 'numeric' }, 'twelve', true],
    [{ type: 'numeric' }, '12.', true],
    [{ type: 'numeric', childType: 'integer' }, 1.5, true],
    [{ type: 'numeric', minimum: 0 }, -1, true],
    [{ type: 'numeric', minimum: 0 }, 0, false],
    [{ type: 'numeric', minimum: 5, exclusiveMinimum: true }, 5, 'maxMinErrMessage'],
    [{ type: 'numeric', exclusiveMinimum: 0 }, 0, 'maxMinErrMessage'],
    [{ type: 'numeric', minimum: 10, exclusiveMinimum: 5 }, 7, true],
    [{ type: 'numeric', multipleOf: 2 }, 3, 'multipleOfErrMessage'],
    [{ type: 'numeric', multipleOf: 0 }, 3, false],
    [{ type: 'numeric', multipleOf: 0.1 }, 1, false],
    [{ type: 'numeric', multipleOf: 0.01 }, 123456789.12, false],
    [{ type: 'numeric', multipleOf: 0.01 }, 19.995, 'multipleOfErrMessage'],
    [{ type: 'numeric', minimum: 5, maximum: 1, multipleOf: 2 }, 3, 'multipleOfErrMessage'],
    [{ type: 'numeric', mode: 'integer32' }, '2147483647', false],
    [{ type: 'numeric', mode: 'integer32' }, '-2147483649', true],
    [{ type: 'numeric', mode: 'integer64' }, '9223372036854775807', false],
    [{ type: 'numeric', mode: 'integer64' }, '9223372036854775808', true],
    [{ type: 'numeric', maximum: '9223372036854775807', exclusiveMaximum: true }, '9223372036854775806', false],
    [{ type: 'numeric', maximum: '9007199254740992' }, '9007199254740993', true],
    [{ type: 'numeric', multipleOf: 2 }, '9007199254740993', 'multipleOfErrMessage'],
    [{ type: 'objectId' }, '507f1f77bcf86cd799439011', false],
    [{ type: 'objectId' }, '507f1f77', true],
    [{ type: 'date' }, '2016-04-08', false],
    [{ type: 'date' }, '08.04.2016', true],
    [{ type: 'date' }, null, false],
  ])('%j with %j', (field, sample, mark) => {
    expect(markOf('sample', { target: mongoDb, data: { ...field, sample } })).toBe(mark);
  });

  test('a rule of the target goes before the type', () => {
    // The field is a string, so its type alone would allow all three samples. The rule has them
    // checked as numbers, with the maximum read from the item's own property 'greatest', here 5.
    const samplesConfig = [
      { dependency: { key: 'type', value: 'string' }, validateAs: 'number', maximum: { property: 'greatest' } },
    ];
    const mark = (sample: string) =>
      markOf('sample', { target: { ...json, samplesConfig }, data: { type: 'string', greatest: 5, sample } });

    expect([mark('five'), mark('6'), mark('5')]).toEqual([true, true, false]);
  });

  test('of several types, the first one decides where the target says so', () => {
    // 'yes' is a fine string, the second type, but not 'true' or 'false', which the leading
    // boolean asks for.
    const data = { type: 'multiple', multipleTypes: [{ type: 'boolean' }, { type: 'string' }], default: 'yes' };
    const withFeature = (featuresConfigJSON: FeaturesConfig) =>
      markOf('default', { target: { ...json, featuresConfigJSON }, data });

    expect(withFeature({ validateMultipleDefaultByFirstType: true })).toBe(true);
    expect(withFeature({})).toBe(false);
  });
});

test('each entry of an enumeration has a mark, and one wrong entry marks the whole', () => {
  // 6 exceeds the maximum of 5. The second 1 is a duplicate because indexOf finds the same value
  // at index 0, before its own index 2. The first occurrence stays unmarked.
  const descriptor = property('enum', { multi: true, uniqueItems: true });
  const data = { type: 'numeric', maximum: 5 };

  expect(validate({ target: json, data, descriptor, value: [1, 6, 1] })).toEqual({
    enum: true,
    enums: [false, true, true],
  });
});

// One hashed key may stand beside others, but two may not. A geoHaystack key needs a second key,
// and a 2D key has to come first.
test.each<[keyTypes: readonly string[], isWrong: boolean]>([
  [['hashed'], false],
  [['hashed', 'ascending'], false],
  [['hashed', 'ascending', 'hashed'], true],
  [['geoHaystack'], true],
  [['geoHaystack', 'ascending'], false],
  [['2D', 'ascending'], false],
  [['ascending', '2D'], true],
])('an index with keys of type %j', (keyTypes, isWrong) => {
  expect(markOf('key', { data: { key: keyTypes.map((type) => ({ type })) } })).toBe(isWrong);
});

// The pattern for expireAfterSeconds accepts digits only, which rules out the sign and the dot.
// There is no pattern for length, so 3.7 must be caught without one.
test.each([
  ['expireAfterSeconds', 3600, false],
  ['expireAfterSeconds', -5, true],
  ['expireAfterSeconds', 1.5, true],
  ['length', 255, false],
  ['length', 3.7, true],
])('a whole number is asked for: %s %d', (keyword, value, isWrong) => {
  const descriptor = property(keyword, { fieldType: 'numeric' });
  expect(markOf(keyword, { target: mongoDb, data: {}, descriptor, value })).toBe(isWrong);
});

test('old servers take no other keys beside a hashed one', () => {
  // The same keys pass in the test above, where no version is given.
  const data = { key: [{ type: 'hashed' }, { type: 'ascending' }] };
  expect(['v4.2', 'v4.4', 'v7.x'].map((dbVersion) => markOf('key', { data, dbVersion }))).toEqual([true, false, false]);
});

// Either a hashed key or the index's own hashed flag is enough to make unique wrong.
test.each([{ key: [{ type: 'hashed' }] }, { key: [{ type: 'ascending' }], hashed: true }])(
  'an index can’t be unique if %j says that it is hashed',
  (data) => expect(markOf('unique', { data: { ...data, unique: true }, value: true })).toBe(true),
);

// ' a ' is trimmed to one character, which is under 2. A missing value passes a test against a
// list, but not one against a regex. The rows with indexKey leave the value out: there the state
// of the index decides.
test.each<[validation: DescriptorValidation, data: PropertyCheck['data'], isWrong: boolean]>([
  [{ minLength: 2 }, { value: ' a ' }, true],
  [{ enum: ['a', 'b'] }, { value: 'c' }, true],
  [{ required: true }, { value: '' }, true],
  [{ in: 'list' }, { value: 'a', list: ['b'] }, true],
  [{ in: 'list' }, { list: ['b'] }, false],
  [{ regex: '^.{1,3}$' }, {}, true],
  [{ indexKey: 'key', disableForIndexKeys: ['wildcardOnAllFields'] }, { key: [] }, true],
  [{ indexKey: 'key', disableForIndexKeys: ['wildcardOnAllFields'] }, { wildcardOnAllFields: true }, false],
  [{ indexKey: 'wildcard', enableForIndexKeys: ['unique'] }, { wildcard: true, unique: true }, true],
])('a descriptor that asks for %j', (validation, data, isWrong) => {
  expect(markOf('value', { data, descriptor: property('value', { validation }) })).toBe(isWrong);
});

test('what can only be read is never wrong', () => {
  // Without readonly, the missing value would be marked as required.
  const descriptor = property('value', { readonly: true, validation: { required: true } });
  expect(markOf('value', { data: {}, descriptor })).toBe(false);
});
