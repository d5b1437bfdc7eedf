/*
 * Checks generated sample documents by building small models, asking getSampleDocument for a
 * document, and then either validating the result or comparing it with a known value. Requests
 * come from withFields, which builds them out of partial fields, or from modelOfSchema, which
 * starts from a JSON Schema. Either kind can be spread and varied by place, target or model. judge
 * joins generation and validation, so an empty list from it means that the sample fits. The later
 * tests look at several documents together, at nesting that would explode in size, and at formats
 * of single targets.
 */
import { describe, expect, test } from 'vitest';
import {
  couchbaseTarget,
  dynamoDbTarget,
  jsonTarget,
  mongoDbTarget,
  polyglotTarget,
} from '../../config/builtInTargets.ts';
import { jsonSchemaDrafts } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { getField } from '../../modelling/items/newFields.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { modelOfSchema, orderSchema } from '../../testing/exampleSchemas.ts';
import { evaluateFakes } from '../../workers/sampleWorker/fakerEngine.ts';
import { findViolations } from '../../workers/sampleWorker/findViolations.ts';
import type { JsonSchema } from '../jsonSchema/jsonSchema.ts';
import { parseText } from '../jsonSchema/parseText.ts';
import { toJsonText, toPlainJson } from '../jsonSchema/texts.ts';
import { convertEntityToJsonSchema } from '../jsonSchema/writeSchema.ts';
import { convertDynamoDbToJsonData, getDefaultDynamoDbJsonData } from './dynamoDb.ts';
import { getSampleDocument, type SampleRequest } from './sampleDocument.ts';

/**
 * The schema is written from the same request as the document, so a violation can come from the
 * generator as well as from the schema writer. schemaType stands after the spread and therefore
 * wins over one in the request.
 */
const judge = async (request: SampleRequest) =>
  findViolations({
    schema: convertEntityToJsonSchema({ ...request, schemaType: 'standard' }),
    data: toPlainJson(await getSampleDocument(request)),
  });

/**
 * The spread comes last, so a case overrides the defaults: `{ maxLength: 2 }` becomes a string
 * field with id `id0`, name `f0` and that limit. A case that sets only an id keeps the name `f0`,
 * which is why values can be looked up by place whatever the ids are.
 */
const withFields = (fields: readonly Partial<Field>[], target: TargetConfigs = jsonTarget): SampleRequest => {
  const properties = fields.map((field, place) => ({ id: `id${place}`, name: `f${place}`, type: 'string', ...field }));
  return {
    target,
    model: getEmptyModel(target),
    collection: { id: 'e', type: 'object', collectionName: 'e', properties },
  };
};

/**
 * Tests compare these values by position. That works because names such as `f0` are not integer
 * keys, so an object keeps them in the order of insertion. A field left out of the document would
 * shift all values after it.
 */
const valuesOf = async (request: SampleRequest) => Object.values((await getSampleDocument(request)) as object);

test.each(jsonSchemaDrafts)('a sample fits its schema in %s', async (draft) => {
  // Later places can give other values than the first one, as the tests of keys and of kinds
  // further down show, so one document per draft would tell too little.
  for (let place = 0; place < 5; place += 1) {
    expect(await judge({ ...modelOfSchema(orderSchema, { draft }), place })).toEqual([]);
  }
});

test.each([jsonTarget, mongoDbTarget, dynamoDbTarget, couchbaseTarget, polyglotTarget, exampleTarget])(
  'a sample of each type of $target.link fits its schema, and can be read as it is written',
  async (target) => {
    // One field for each type that the target offers, so a type added to its options is tested
    // without a change here. The type doubles as the name, which keeps the names distinct.
    const fields = Object.keys(target.fieldConfiguration.options).map((type) =>
      getField({ target, type, data: { name: type } }),
    );
    const request = withFields(fields, target);
    const document = await getSampleDocument(request);

    expect(await judge(request)).toEqual([]);
    expect(await judge({ ...request, place: 3 })).toEqual([]);
    expect(await judge(modelOfSchema(orderSchema, { target }))).toEqual([]);
    // Writing and reading must cancel out. toMatchObject looks at `value` alone, so other members
    // of the parsed result do not matter.
    expect(await parseText(toJsonText(document), 'json')).toMatchObject({ value: document });
  },
);

const text = { type: 'string' };
/**
 * Used as a branch, this tells objects apart by one name: `{ a: 'x' }` fits requiring('a') but not
 * requiring('b').
 */
const requiring = (name: string) => ({ type: 'object', properties: { [name]: text }, required: [name] });

describe.each([jsonTarget, mongoDbTarget])('in $target.link a sample fits', (target) => {
  // A oneOf accepts a value only if exactly one branch does. In the first case an object with both
  // `a` and `b` fits both branches and so fails; one name has to be left out. In the case with `{
  // type: 'object' }`, any object with a text in `a` fits both branches. A property whose schema
  // is false, such as `m`, must be absent, while `n` has to be an integer from one branch and at
  // least 500 from the other.
  test.each<[string, JsonSchema]>([
    [
      'alternatives that only require',
      { properties: { a: text, b: text }, oneOf: [{ required: ['a'] }, { required: ['b'] }] },
    ],
    ['an array that must contain a value', { properties: { a: { items: text, contains: { const: 'x' } } } }],
    [
      'a field that a branch only narrows',
      {
        allOf: [{ properties: { n: { type: 'integer' }, m: text } }, { properties: { n: { minimum: 500 }, m: false } }],
      },
    ],
    ['names that exclude each other', { properties: { a: text, b: text }, not: { required: ['a', 'b'] } }],
    ['an alternative that takes every object', { oneOf: [requiring('a'), { type: 'object' }] }],
    [
      'alternatives in an object that forbids other names',
      {
        additionalProperties: false,
        oneOf: [{ $ref: '#/definitions/a' }, requiring('b')],
        definitions: { a: requiring('a') },
      },
    ],
  ])('%s', async (_name, schema) => {
    // Here the sample is held against the schema written back from the model, not against the
    // literal of the case.
    expect(await judge(modelOfSchema(schema, { target }))).toEqual([]);
  });
});

const whole = { type: 'integer' };
/**
 * `user` comes first on purpose for the cases below: taking the first value of the enumeration
 * would break both the narrowing to `admin` and the case that refuses `user`.
 */
const role = { type: 'string', enum: ['user', 'admin'] };
const ref = (name: string) => ({ $ref: `#/$defs/${name}` });
/**
 * `filter` refers to itself. Its first branch needs at least two more filters, each of which faces
 * the same choice, so only the branch with `is` brings the nesting to an end.
 */
const $defs = {
  text,
  admin: { type: 'object', properties: { role: { const: 'admin' } }, required: ['role'] },
  user: { type: 'object', properties: { role, name: ref('text') } },
  filter: {
    oneOf: [{ properties: { and: { items: ref('filter'), minItems: 2 } }, required: ['and'] }, requiring('is')],
  },
};
/**
 * An `if` with only `properties` also holds when the country is absent. Without a country both
 * conditions would apply, and no zip matches `^1$` and `^2$` at once. With `NL`, only the second
 * pattern counts.
 */
const zipOf = (country: string, pattern: string) => ({
  if: { properties: { country: { const: country } } },
  // oxlint-disable-next-line unicorn/no-thenable -- a keyword of JSON Schema
  then: { properties: { zip: { pattern } } },
});
/**
 * Three items are the least, so a generator that repeats one value fails. For whole numbers from 1
 * to 3, the array has to use up the entire range.
 */
const unique = (items: object) => ({ items, uniqueItems: true, minItems: 3 });

// Two pattern cases trace generateByPattern. For length 64, repetitions start at 63 and halve to
// 31, 15, 7, 3, 1 and 0 while the length is wrong; then the text has 2 characters plus `extra`,
// which settles at 62. The pattern `\.json$` has nothing to repeat, so each attempt gives 5
// characters. pad then adds 4 letters: behind the text they break the match, in front of it they
// give 9 characters that fit.
test.each<[string, object]>([
  ['an object that an array contains', { items: ref('user'), contains: ref('admin'), minItems: 3, maxContains: 1 }],
  ['two values that it contains', { type: 'array', allOf: [{ contains: { const: 1 } }, { contains: text }] }],
  ['a definition’s field that is narrowed', { allOf: [ref('user'), { properties: { name: { maxLength: 2 } } }] }],
  ['the tighter of two limits', { allOf: [{ ...whole, minimum: 0 }, { minimum: 500 }] }],
  ['items that are described twice', { allOf: [{ items: ref('user') }, { items: requiring('id') }] }],
  ['a limit beside a reference', { ...ref('text'), maxLength: 2 }],
  ['a dependent schema', { properties: { card: text }, dependentSchemas: { card: requiring('address') } }],
  [
    'one of several conditions',
    { properties: { country: { enum: ['NL'] }, zip: ref('text') }, allOf: [zipOf('US', '^1$'), zipOf('NL', '^2$')] },
  ],
  ['a forbidden field', { properties: { a: false } }],
  ['a refused value', { ...role, not: { const: 'user' } }],
  ['an alternative that never ends', ref('filter')],
  ['an enumeration of the second type', { type: ['integer', 'string'], enum: ['auto'] }],
  ['a pattern with an exact length', { ...text, pattern: '^[a-f][0-9a-f]+$', minLength: 64, maxLength: 64 }],
  ['a pattern that tells only the end', { ...text, pattern: '\\.json$', minLength: 9 }],
  ['a pattern with letters of any language', { ...text, pattern: String.raw`^\p{Lu}[\p{Ll} ]+$` }],
  ['a pattern without Latin letters', { ...text, pattern: String.raw`^\p{sc=Greek}\p{Lo}[😀-🙏]$` }],
  ['a pattern with a format', { ...text, pattern: '^\\d{4}-\\d\\d-\\d\\d$', format: 'date' }],
  ['encoded bytes with a length', { ...text, contentEncoding: 'base64', minLength: 22 }],
  ['addresses that differ', unique({ ...text, format: 'email' })],
  ['days that differ', unique({ ...text, format: 'date' })],
  ['all numbers of a range', unique({ ...whole, minimum: 1, maximum: 3 })],
  ['objects that differ, but not in a constant', unique({ properties: { kind: { const: 'a' }, n: whole } })],
  ['more of a pattern field', { patternProperties: { '^x-': whole }, additionalProperties: false, minProperties: 3 }],
  ['names with rules', { type: 'object', propertyNames: { pattern: '^[a-z]{2}$' }, minProperties: 2 }],
  [
    'any names with rules',
    { type: 'object', propertyNames: { pattern: '^[a-z]+$' }, additionalProperties: { type: 'string' } },
  ],
])('a sample meets %s', async (_name, value) => {
  // The value is required, so the generator cannot meet a hard case by leaving it out. The
  // definitions must sit at the root, where the paths made by `ref` point.
  const schema = { $schema: orderSchema['$schema'], properties: { value }, required: ['value'], $defs };
  const request = modelOfSchema(schema, { draft: '2020-12' });
  const data = await getSampleDocument(request);

  // Validation uses the literal schema here, not one written back from the model, so a rule lost
  // on the way into the model shows up as a violation.
  expect(findViolations({ schema, data })).toEqual([]);
  expect(await getSampleDocument(request)).toEqual(data);
});

test('what an array contains may be a definition of the model, and that a choice', async () => {
  const choice: Field = {
    id: 'c',
    name: 'c',
    type: 'choice',
    choice: 'oneOf',
    properties: [{ id: 's', type: 'boolean', subschema: true }],
  };
  const request = withFields([{ type: 'array', contains: '{ "$ref": "#/definitions/c" }' }]);
  // The text in `contains` names `c` among the definitions, so the choice has to be placed there
  // for the reference to lead anywhere.
  const model = { ...request.model, definitions: { ...request.model.definitions!, properties: [choice] } };

  expect(await valuesOf({ ...request, model })).toEqual([[true]]);
  expect(await judge({ ...request, model })).toEqual([]);
});

test('a price is a multiple of a cent, also to a validator that divides in binary', async () => {
  const values = await valuesOf(withFields(Array(200).fill({ type: 'numeric', multipleOf: 0.01 })));

  expect(values.filter((value) => !Number.isInteger(value / 0.01))).toEqual([]);
});

// The two numbers after the limits are inclusive bounds, and the last is the step, 1 by default. A
// multiple of both 4 and 6 is a multiple of 12, so the bounds move to multiples too: -108 is -9 ×
// 12 and 96 is 8 × 12. Between 1 and 5 the only multiple of 4 is 4, and between 0 and 1, both
// excluded, 0.5 is expected.
test.each<[Partial<Field>, number, number, number?]>([
  [{}, -100, 99],
  [{ maximum: 5 }, -100, 4],
  [{ minimum: 150 }, 150, 199],
  [{ multipleOf: 4, divisibleBy: 6 }, -108, 96, 12],
  [{ minimum: 1, maximum: 5, multipleOf: 4 }, 4, 4],
  [{ exclusiveMinimum: 0, exclusiveMaximum: 2 }, 1, 1],
  [{ childType: 'number', exclusiveMinimum: 0, exclusiveMaximum: 1 }, 0.5, 0.5, 0.5],
])('numbers of %j lie from %d to %d', async (limits, least, most, step = 1) => {
  const values = await valuesOf(withFields(Array(200).fill({ type: 'numeric', childType: 'integer', ...limits })));

  // The remainder of a negative multiple is -0, which equals 0 here, so it passes. Comparing a
  // filtered list with an empty one makes a failure show the wrong numbers themselves.
  expect(values.filter((value) => value < least || value > most || value % step !== 0)).toEqual([]);
});

// `Lorem ipsum dolor sit amet` has 26 characters, so a minimum of 28 starts it again with `Lo`.
// Between 1 and 1.1, only 15 × 0.07 = 1.05 fits. Limits near 2^63 are given as strings because a
// number cannot hold them exactly; above …803 and up to …807, the multiple of 5 is …805. Patterns
// with huge counts pass the 20,000 steps of an attempt and fall back to `Lorem`: with back
// references, the second group alone has 12 × 999 = 11,988 characters, and the third exceeds the
// limit.
test.each<[Partial<Field>, unknown, TargetConfigs?]>([
  [{ minLength: 3 }, 'Lorem'],
  [{ maxLength: 2 }, 'Lo'],
  [{ minLength: 28 }, 'Lorem ipsum dolor sit ametLo'],
  [{ enum: ['a', 'b'] }, 'a'],
  [{ type: 'numeric', enum: ['1', '2'] }, 2],
  [{ maxLength: 1, enum: ['ab', 'b'] }, 'b'],
  [{ const: 'c', sample: 's' }, 'c'],
  [{ examples: ['e'], default: 'd' }, 'e'],
  [{ pattern: '^a{99999999}$' }, 'Lorem'],
  [{ pattern: '((a{999999})+)+' }, 'Lorem'],
  [{ pattern: `(a{999})${[1, 2, 3, 4, 5].map((group) => `(${`\\${group}`.repeat(12)})`).join('')}` }, 'Lorem'],
  [{ pattern: '^[а-я]{3}$' }, expect.stringMatching(/^[а-я]{3}$/)],
  [{ pattern: '^(?=.*\\d)(?=.*[!-/])(?!0).{8,}$' }, expect.stringMatching(/^(?=.*\d)(?=.*[!-/])(?!0).{8,}$/)],
  [{ type: 'array', enum: [[1]] }, [1]],
  [{ type: 'numeric', multipleOf: 0.07, minimum: 1, maximum: 1.1 }, 1.05],
  [{ type: 'boolean', sample: 'false' }, false],
  [{ type: 'any', minimum: 7, maximum: 7 }, 7],
  [
    {
      type: 'multiple',
      multipleTypes: [
        { id: 'n', type: 'null' },
        { id: 's', type: 'string', sample: 's' },
      ],
    },
    's',
  ],
  [
    {
      type: 'multiple',
      multipleTypes: ['array', 'document'].map((type) => ({ id: type, type })),
      properties: [{ id: 'size', name: 'size', type: 'string', sample: 'L' }],
    },
    [],
    mongoDbTarget,
  ],
  [{ type: 'numeric', mode: 'integer64', sample: 5 }, '$__int64_5', mongoDbTarget],
  [
    {
      type: 'numeric',
      mode: 'integer64',
      exclusiveMinimum: '9223372036854775803',
      maximum: `${2n ** 63n - 1n}`,
      multipleOf: 5,
    },
    '$__int64_9223372036854775805',
    mongoDbTarget,
  ],
  [{ type: 'date', sample: 'ISODate("2020-01-02")' }, '$__date_2020-01-02', mongoDbTarget],
  [{ type: 'regex', sample: '^/api/v1/' }, String.raw`$__rgxp_/^\/api\/v1\//`, mongoDbTarget],
  [{ childType: 'uniqueidentifier' }, '6f9619ff-8b86-4011-b42d-00c04fc964ff', exampleTarget],
  [{ childType: 'geography' }, 'POINT(4.35 50.85)', exampleTarget],
  [{ encrypt: true, maxLength: 5 }, expect.stringMatching(/^\$__bindata_6_\w{5}$/), mongoDbTarget],
  [{ type: 'numeric', childType: 'int', default: 'NEXT VALUE FOR s' }, expect.any(Number), exampleTarget],
  [{ type: 'string', childType: 'varchar', default: 'gen_random_uuid()' }, 'Lorem', exampleTarget],
])('the value of %j', async (field, value, target) => {
  // A case without a target passes undefined, for which withFields takes jsonTarget.
  expect(await valuesOf(withFields([field], target))).toEqual([value]);
});

test('a field that lists values of several types has those values in all documents', async () => {
  const request = withFields([{ type: 'any', enum: ['a', 1, true] }]);
  for (let place = 0; place < 5; place += 1) expect(await judge({ ...request, place })).toEqual([]);
});

test('of many documents, no two have the same key, and all have what a person gave to other fields', async () => {
  // The second field has exactly 300 allowed values for 300 documents, so each must be used once.
  // The sample 7 of the first field cannot be repeated, because that field is a key, whereas `Ann`
  // belongs to a plain field and stays the same everywhere.
  const request = withFields([
    { type: 'integer', primaryKey: true, sample: 7 },
    { type: 'integer', unique: true, minimum: 1, maximum: 300 },
    { primaryKey: true },
    { primaryKey: true, maxLength: 2 },
    { primaryKey: true, format: 'uuid' },
    { unique: true, format: 'email' },
    { unique: true, format: 'date' },
    { unique: true, format: 'time' },
    { unique: true, format: 'ipv4' },
    { sample: 'Ann' },
  ]);
  const documents = await Promise.all(Array.from({ length: 300 }, (_, place) => valuesOf({ ...request, place })));
  const countDifferent = (_: unknown, column: number) => new Set(documents.map((document) => document[column])).size;

  // The first document only supplies the number of columns; countDifferent ignores its values and
  // counts over all documents.
  expect(documents[0]?.map(countDifferent)).toEqual([300, 300, 300, 300, 300, 300, 300, 300, 300, 1]);
  // At this place the range from 1 to 300 has long been used up. The number can no longer be new,
  // but it still has to respect its limits.
  expect(await judge({ ...request, place: 9999 })).toEqual([]);
});

test('a day is a moment too', async () => {
  expect(await judge(withFields([{ type: 'date', sample: '2020-01-02' }], mongoDbTarget))).toEqual([]);
});

test('a definition inside of itself is written once, and a sample is the same each time', async () => {
  const request = modelOfSchema(orderSchema);
  const document = await getSampleDocument(request);

  // The value is compared in depth, so another category inside this one would make the test fail.
  expect(document).toHaveProperty('category', { name: 'Lorem' });
  expect(await getSampleDocument(request)).toEqual(document);
});

// Each of 20 definitions contains all 20. Refusing only those already open on the way down would
// still leave 20 × 19 × 18 and so on branches, far too many to write.
test('definitions that all use each other come to an end', async () => {
  const names = Array.from({ length: 20 }, (_, place) => `d${place}`);
  const properties = Object.fromEntries(names.map((name) => [name, { $ref: `#/definitions/${name}` }]));
  const request = modelOfSchema({
    properties,
    definitions: Object.fromEntries(names.map((name) => [name, { properties }])),
  });

  // Only the top level is compared: all 20 names must be there in order, however early the nesting
  // below them is cut.
  expect(Object.keys((await getSampleDocument(request)) as object)).toEqual(names);
});

test.each<[string, (below: () => object) => object]>([
  ['required fields', (below) => ({ required: ['a', 'b'], properties: { a: below(), b: below() } })],
  ['choices', (below) => ({ type: 'object', allOf: [below(), below()] })],
  ['what arrays contain', (below) => ({ type: 'array', minContains: 1000, contains: below() })],
  ['dependent schemas', (below) => ({ properties: { a: text, b: text }, dependencies: { a: below(), b: below() } })],
  ['arrays', (below) => ({ minItems: 1000, items: below() })],
])('definitions that multiply through %s give a document of a size to look at', async (_name, define) => {
  // Each level refers to the next, and the last is a text of at least 1e9 characters. With two
  // references per level, 29 levels lead to 2^29, over 500 million, such texts; with arrays of
  // 1000 items the growth is far steeper.
  const entries = Array.from({ length: 30 }, (_, level) => [
    `d${level}`,
    level < 29 ? define(() => ({ $ref: `#/definitions/d${level + 1}` })) : { type: 'string', minLength: 1e9 },
  ]);
  const request = modelOfSchema({
    fakerFunction: '({ top: {} })',
    properties: { top: { $ref: '#/definitions/d0' } },
    definitions: Object.fromEntries(entries),
  });

  // The allowed size is below the minimum length of a single innermost text, so the document
  // cannot meet its schema in full. That is why only its length is checked.
  expect(toJsonText(await getSampleDocument({ ...request, evaluateFakes })).length).toBeLessThan(5_000_000);
});

// The 50 letters can be split among the nested repetitions in 2^49 ways, and the final `!` makes
// each of them fail. The check has to end with an error instead of a list of violations.
test('a pattern that would never end is stopped when a document is checked', () => {
  const schema = { $schema: 'http://json-schema.org/draft-07/schema#', pattern: '^(a+)+$' };

  expect(() => findViolations({ schema, data: `${'a'.repeat(50)}!` })).toThrow('was stopped');
});

test('the tokens of a target’s samples', async () => {
  const defaultSamples = { string: { sample: '&containerName/&entityName/&random[4]/&id' } };
  const { centralPaneConfigJSON: pane } = jsonTarget;
  // The changed levels are copied, since other tests use the same jsonTarget object.
  const target = {
    ...jsonTarget,
    centralPaneConfigJSON: { ...pane, collectionLevel: { ...pane.collectionLevel, defaultSamples } },
  };
  const { model, collection } = withFields([{}], target);
  // The bucket is found through bucketId, which gives `shop`, while `e` is the collection name set
  // by withFields.
  const request = {
    target,
    model: { ...model, buckets: [{ id: 'b', name: 'shop' }] },
    collection: { ...collection, bucketId: 'b' },
  };

  expect(await valuesOf(request)).toEqual([expect.stringMatching(/^shop\/e\/\w{4}\/[\w-]{36}$/)]);
});

test('DynamoDB has each value under the code of its type', () => {
  // `f0` becomes a number set because its field says so. `other` has no field, so its codes follow
  // from the values, and its array becomes a list. The null under `none` is dropped, which is why
  // the way back gives `data` without it.
  const request = withFields([{ type: 'array', childType: 'numberSet' }, { type: 'binary' }], dynamoDbTarget);
  const data = { f0: [1, 2], f1: 'AA==', other: { list: [true, 1.5] } };
  const typed = getDefaultDynamoDbJsonData({ ...request, data: { none: null, ...data } });

  expect(typed).toEqual({
    f0: { NS: ['1', '2'] },
    f1: { B: 'AA==' },
    other: { M: { list: { L: [{ BOOL: true }, { N: '1.5' }] } } },
  });
  expect(convertDynamoDbToJsonData(typed)).toEqual(data);
});

test('several documents fit the indexes of their collection', async () => {
  const request = withFields(
    [
      { id: 'mail', sample: 'anna@example.org' },
      { id: 'tenant', sample: 'shop' },
      { id: 'number', type: 'numeric', sample: 5 },
      { id: 'place', type: 'array', properties: [{ id: 'x', type: 'numeric', arrayItem: true } as Field] },
      {
        id: 'globe',
        type: 'document',
        properties: [
          { id: 'kind', name: 'type', type: 'string' },
          {
            id: 'position',
            name: 'coordinates',
            type: 'array',
            properties: [{ id: 'y', type: 'numeric', arrayItem: true, sample: 151 } as Field],
          },
        ],
      },
    ],
    mongoDbTarget,
  );
  // Keys refer to the ids of fields, while the values are read by name further down. For the
  // unique pair of tenant and number, it is enough that one part varies: the tenant stays `shop`
  // and the number changes.
  const indexes = [
    { id: 'i', unique: true, key: [{ keyId: 'mail' }] },
    { id: 'j', unique: true, key: [{ keyId: 'tenant' }, { keyId: 'number' }] },
    { id: 'k', key: [{ keyId: 'place', type: '2D' }], min: 0, max: 3 },
    { id: 'l', key: [{ keyId: 'globe', type: '2DSphere' }] },
  ];
  const collection: TreeItem & { readonly indexes: unknown } = { ...request.collection, indexes };
  const documents = await Promise.all(
    Array.from({ length: 30 }, (_, place) => getSampleDocument({ ...request, collection, place })),
  );
  const [mails, tenants, numbers, places, globes] = [0, 1, 2, 3, 4].map((field) =>
    documents.map((document) => (document as Record<string, unknown>)[`f${field}`]),
  ) as [unknown[], unknown[], unknown[], number[][], { type: string; coordinates: number[] }[]];
  expect([mails, tenants, numbers].map((values) => new Set(values).size)).toEqual([30, 1, 30]);
  expect(mails[0]).toBe('anna@example.org');
  expect(places.every((place) => place.length === 2 && place.every((value) => value >= 0 && value < 3))).toBe(true);
  // A GeoJSON position has the longitude first. The sample 151 is possible there but not as a
  // latitude, which ends at 90. The default of 100 makes a missing latitude fail.
  const isOnGlobe = ([longitude, latitude = 100, ...others]: number[]) =>
    longitude === 151 && Math.abs(latitude) <= 90 && others.length === 0;
  expect(globes.every(({ type, coordinates }) => type === 'Point' && isOnGlobe(coordinates))).toBe(true);
});

test('several documents show each kind of item', async () => {
  const kinds = ['customer', 'order', 'payment'].map((kind) => ({
    type: 'object',
    properties: { kind: { const: kind, type: 'string' } },
    required: ['kind'],
  }));
  const request = modelOfSchema({ type: 'object', oneOf: kinds });
  const documents = await Promise.all([0, 1, 2, 3].map((place) => getSampleDocument({ ...request, place })));
  // The places take the alternatives in turn, so the fourth document starts again with the first
  // kind.
  expect(documents).toEqual(['customer', 'order', 'payment', 'customer'].map((kind) => ({ kind })));
});
