/*
 * Checks the validator that comes out of a model or a bare schema, mostly along the whole path: a
 * schema is merged into a model, `getSchema` reads it back, and `writeJsonSchemaValidator` writes
 * it for the server. The tests cover types that nobody has told, exclusions, models derived from a
 * polyglot one, the `_id`, recursive definitions, encryption and closed alternatives. The helpers
 * at the top look at the first collection of a model.
 */
import { expect, test } from 'vitest';
import { mapValues } from '../../common/records.ts';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget as target, polyglotTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { changeFieldType } from '../../modelling/convert/fieldType.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { convertModelToTarget } from '../../modelling/polyglot/converting/convertModel.ts';
import { mergeOrder } from '../../testing/mergeFile.ts';
import { entity, field, modelOf, referTo } from '../../testing/documentModels.ts';
import type { JsonSchema } from '../jsonSchema/jsonSchema.ts';
import { call, print } from '../writing/javaScript.ts';
import { getSchema, writeJsonSchemaValidator } from './writeValidator.ts';

/**
 * Merges into the given model, so reading twice shows what a later file adds to an earlier one.
 */
const read = (model: Model, properties: object): Promise<Model> =>
  mergeOrder(target, model, { $schema: 'http://json-schema.org/draft-07/schema#', type: 'object', properties });

const listProperties = (model: Model) => {
  // The flag is what writeCollection.ts sets for servers from 4.2 on; here it is off.
  const { $jsonSchema } = writeJsonSchemaValidator(getSchema(target, model, model.collections![0]!), false);
  const { properties } = $jsonSchema as { readonly properties: ReadonlyMap<string, Readonly<Record<string, unknown>>> };
  // The validator holds its properties in a Map, which is made a plain object to compare it by
  // name.
  return Object.fromEntries(properties);
};

const listTypes = (model: Model) => mapValues(listProperties(model), ({ bsonType }) => bsonType);

test('a validator demands no type that nobody has told', async () => {
  const text = { type: 'string' };
  const first = await read(getEmptyModel(target), { any: {}, filled: { not: { type: 'null' } }, text, later: {} });
  expect(listTypes(first)).toEqual({ any: undefined, filled: undefined, text: 'string', later: undefined });

  // The second file says nothing about `text` and something about `later`: a type once told must
  // survive an empty schema, and a field without one must be able to gain it.
  const second = await read(first, { any: {}, filled: { not: { type: 'null' } }, text: {}, later: text });
  expect(listTypes(second)).toEqual({ any: undefined, filled: undefined, text: 'string', later: 'string' });

  const [entity] = second.collections!;
  const [any, ...others] = entity!.properties!;
  // Choosing a type in the model tells it as much as a file does, so `any` must then be demanded
  // as a string.
  const told = ['numeric', 'string'].reduce((field, type) => changeFieldType({ target, field, type }), any!);
  const edited = { ...second, collections: [{ ...entity!, properties: [told, ...others] }] };
  expect(listTypes(edited)).toMatchObject({ any: 'string' });
});

// Each row has the `bsonType` expected inside `not`, then the excluded values. Values of one type
// expect none there, while a mix such as 'bad' and 1 expects both types.
test.each([
  [undefined, ['bad']],
  [undefined, [null]],
  [
    ['string', 'null'],
    ['', null],
  ],
  [
    ['string', 'number'],
    ['bad', 1],
  ],
])('what a schema excludes is excluded, and nothing else: %j %j', async (bsonType, values) => {
  const model = await read(getEmptyModel(target), { status: { not: { enum: values } } });

  // The field itself gets no type: excluding 'bad' doesn't mean that the status must be a string.
  expect(listProperties(model)['status']).toMatchObject({ bsonType: undefined, not: { bsonType, enum: values } });
});

test('what is derived for MongoDB takes what the schema allowed, though a polyglot model has fewer types', async () => {
  const text = { type: 'string' };
  const person = { $ref: '#/definitions/person' };
  // The fields spell "may be null" in different ways: as a list of types, as `anyOf` with a
  // reference, and as `oneOf` with and without an enum.
  const properties = {
    text,
    note: { type: ['string', 'null'] },
    by: { anyOf: [person, { type: 'null' }] },
    price: { type: 'number' },
    count: { type: 'integer' },
    counts: { type: ['null', 'integer'] },
    any: {},
    filled: { not: { type: 'null' } },
    size: { oneOf: [{ ...text, enum: ['S', 'L'] }, { type: 'null' }] },
    code: { oneOf: [text, { type: 'null' }, { type: 'number' }] },
  };
  const schema = { definitions: { person: { type: 'object', properties: { text } } }, required: ['note'], properties };
  const empty = getEmptyModel(polyglotTarget);
  const model = await mergeOrder(polyglotTarget, empty, { ...schema, type: 'object' });
  const derive = (source: Model) => atOnce(convertModelToTarget({ from: polyglotTarget, to: target, model: source }));

  // `toEqual` ignores keys whose value is undefined, so `filled` can be missing here. It is
  // checked by itself below.
  expect(listTypes(derive(model))).toEqual({
    text: 'string',
    note: ['string', 'null'],
    by: ['object', 'null'],
    price: 'number',
    count: 'number',
    counts: ['number', 'null'],
    any: undefined,
    size: ['string', 'null'],
    code: ['string', 'number', 'null'],
  });
  const { size, code, filled } = listProperties(derive(model));
  expect(filled).toEqual({});
  // Strings or null fit into one enum that also lists null, while three types remain separate
  // alternatives.
  expect([size?.['enum'], code?.['oneOf']]).toEqual([
    ['S', 'L', null],
    [{ bsonType: 'string' }, { bsonType: 'number' }, { bsonType: 'null' }],
  ]);
  // What a later file tells holds from then on.
  const told = await mergeOrder(polyglotTarget, model, { type: 'object', properties: { note: text, any: text } });
  // `note` could be null before; the later file names just the string, and that replaces the pair.
  // `price`, which that file doesn't mention, keeps its type.
  expect(listTypes(derive(told))).toMatchObject({ note: 'string', any: 'string', price: 'number' });
});

test('the _id of a document follows no rule that a map has for its fields', () => {
  const text = { type: 'string' };
  // Without an entry of its own, `_id` would fall under `additionalProperties` and have to be a
  // string, which the usual ObjectId is not.
  const { $jsonSchema: byType } = writeJsonSchemaValidator({ type: 'object', additionalProperties: text }, false);
  expect(byType).toMatchObject({ properties: new Map([['_id', {}]]), additionalProperties: { bsonType: 'string' } });

  const { $jsonSchema: byName } = writeJsonSchemaValidator(
    { type: 'object', patternProperties: { '^\\w+$': text } },
    false,
  );
  const [pattern = ''] = (
    byName as { readonly patternProperties: ReadonlyMap<string, unknown> }
  ).patternProperties.keys();
  // The pattern is run against names instead of being compared as text, so it may be written in
  // another way. `_id` has to drop out although `\w+` matches it, `_ids` has to stay, and `e n`
  // never matched because of its space.
  expect(['_id', 'en', '_ids', 'e n'].filter((name) => new RegExp(pattern).test(name))).toEqual(['en', '_ids']);
});

test('a definition inside of itself has two levels, then a comment, and many that use each other don’t multiply', () => {
  const write = (names: readonly string[]): string => {
    // Each definition refers to all of them, itself included, so with six names each further level
    // could hold six times as many references.
    const definitions = names.map((name) =>
      field(name, 'document', { properties: [field('text', 'string'), ...names.map((each) => referTo(each, each))] }),
    );
    const model = modelOf([entity('posts', [referTo('a', 'first'), referTo('a', 'last')])], {
      definitions: { id: 'definitions', properties: definitions },
    });
    return print(writeJsonSchemaValidator(getSchema(target, model, model.collections![0]!), true));
  };

  // The expected text is built from the inside out: on the second level, `a` is an empty schema
  // followed by the comment.
  const second = '{bsonType:object,properties:{text:{bsonType:string},a:{}/**/}}';
  const first = `{bsonType:object,properties:{text:{bsonType:string},a:${second}}}`;
  // Quotes, spaces and the wording of the comment are removed, so the comparison is about the
  // structure alone.
  const written = write(['a'])
    .replaceAll(/["\s]/g, '')
    .replaceAll(/\/\*Thisgoesonlikea\..*?\*\//g, '/**/');
  expect(written).toBe(`{$jsonSchema:{bsonType:object,title:posts,properties:{first:${first},last:${first}}}}`);
  // This is a bound on size, not an exact length: it fails if the references are written out in
  // all their combinations.
  expect(write(['a', 'b', 'c', 'd', 'e', 'f']).length).toBeLessThan(400_000);
});

const id = '11d58b8a-0c6c-4d69-a0bd-70c6d9befae9';
/**
 * The options are stored as a list with one row, as the model keeps them.
 */
const encrypted = (options: object): JsonSchema => ({ type: 'string', encrypt: true, encryptionOptions: [options] });

// Each row has the test's title, the schema of a single field and the part of the validator that
// it must produce. With both `number` and `integer` it is unclear which one the mode means, so
// both end as a single `number`.
test.each<[string, JsonSchema, object]>([
  ['decimals are demanded as such', { type: 'number', mode: 'decimal128' }, { bsonType: 'decimal' }],
  [
    'the only number among several types has the mode',
    { type: ['string', 'integer'], mode: 'integer64' },
    { bsonType: ['string', 'long'] },
  ],
  ['neither of two numbers has it', { type: ['number', 'integer'], mode: 'integer64' }, { bsonType: ['number'] }],
  ['a key may be the name of a field', encrypted({ keyId: '/owner' }), { encrypt: { keyId: '/owner' } }],
  [
    'or several ids',
    encrypted({ keyId: `${id}, ${id}` }),
    { encrypt: { keyId: [call('UUID', id), call('UUID', id)] } },
  ],
  ['programs that encrypt by themselves store bytes', encrypted({ explicit: true }), { bsonType: 'binData' }],
])('%s', (_, schema, expected) => {
  // The flag for newer servers is on here, unlike in most of the other tests.
  const { $jsonSchema } = writeJsonSchemaValidator({ type: 'object', properties: { field: schema } }, true);

  expect(($jsonSchema as { readonly properties: ReadonlyMap<string, object> }).properties.get('field')).toMatchObject(
    expected,
  );
});

test('an alternative that allows no other fields takes what stands beside it', () => {
  const kind = field('kind', 'string');
  // Taken literally, this alternative allows `kind` and nothing else, so a document with an
  // `eventId` or an `_id` would fail it.
  const alternative = field('paid', 'document', { subschema: true, additionalProperties: false, properties: [kind] });
  const choice = field('choice', 'choice', { name: '', choice: 'oneOf', properties: [alternative] });
  const events = entity('events', [field('eventId', 'string'), choice]);
  const validator = writeJsonSchemaValidator(getSchema(target, modelOf([events]), events), false);
  // Printing and parsing turns the nested Maps into plain objects, which `toMatchObject` can
  // compare by key.
  const { $jsonSchema } = JSON.parse(print(validator)) as Record<string, { oneOf: readonly object[] }>;
  // The fields from beside the choice and the `_id` must be listed within the alternative, which
  // can then stay closed to others.
  expect($jsonSchema!.oneOf).toMatchObject([
    { properties: { kind: {}, eventId: {}, _id: {} }, additionalProperties: false },
  ]);
});
