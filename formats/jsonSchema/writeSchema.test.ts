/*
 * Checks the schemas that convertEntityToJsonSchema writes, mostly as exact expected objects. The
 * tests start with single fields put into a small entity, go on to how references to definitions
 * are written inside the model and into other files, and end with views, key order and warnings.
 * The fixtures are plain model objects or come from modelOfSchema, which turns a JSON Schema into
 * a request that is spread into the call. Where the order of keys matters, sortPrimaryKeys
 * supplies the collection.
 */
import { describe, expect, test } from 'vitest';
import { dynamoDbTarget, jsonTarget, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import { jsonSchemaDrafts } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Extended, Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { sortPrimaryKeys } from '../../modelling/keys/sortPrimaryKeys.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { modelOfSchema, orderSchema } from '../../testing/exampleSchemas.ts';
import { shopModel } from '../../testing/exampleShop.ts';
import { createValidator } from '../../workers/sampleWorker/findViolations.ts';
import { convertEntityToJsonSchema, getJsonSchemaOfDefinitions, type SchemaOptions } from './writeSchema.ts';

/**
 * Spread into most requests, before the options of a test so that these can still replace
 * schemaType. With removeIds the expected objects need no GUID; the view tests below leave it out
 * and do expect GUIDs.
 */
const standard = { schemaType: 'standard', removeIds: true } as const;

/**
 * Writes an entity with the single property "a" and returns the schema of just that property. The
 * field is a string unless the given values replace its type, so a row names only what it is
 * about.
 */
const write = (field: Partial<Extended<Field>>, options: SchemaOptions & { readonly target?: TargetConfigs } = {}) => {
  const collection = { id: 'e', type: 'object', properties: [{ id: 'a', name: 'a', type: 'string', ...field }] };
  const model = { id: 'm', appTarget: 'JSON', modelName: 'm', dbVersion: '2019-09' };
  // The options come last and may replace the target, the schema type or the draft. Rows that name
  // no draft run against a model whose dbVersion is 2019-09, so they expect positional items as a
  // list under "items", not under "prefixItems".
  const { properties } = convertEntityToJsonSchema({
    target: jsonTarget,
    model,
    collection,
    ...standard,
    ...options,
  });
  // Gives undefined both when "a" is left out and when no properties are written at all, which is
  // what the row about a key expects.
  return (properties as Record<string, unknown> | undefined)?.['a'];
};

/**
 * Array items have no name: their place in the list of properties is their position in the array.
 */
const item = (id: string, type = 'string'): Field => ({ id, type, arrayItem: true });

// Each draft is crossed with four targets, two schema types and three ways to render definitions,
// which makes 24 compiled schemas per draft.
describe.each(jsonSchemaDrafts)('%s', (schemaDraftVersion) => {
  test.each([jsonTarget, mongoDbTarget, dynamoDbTarget, exampleTarget])(
    'a validator takes the schemas of $target.link',
    (target) => {
      // The type "extended" is absent here because it keeps types of the target, such as objectId,
      // that JSON Schema does not have. The loops share one test, so the first combination that
      // fails ends it.
      for (const schemaType of ['standard', 'full'] as const) {
        for (const definitionsRender of ['referenced', 'resolved', 'internal'] as const) {
          const options = { schemaDraftVersion, schemaType, definitionsRender };
          const schema = convertEntityToJsonSchema({ ...modelOfSchema(orderSchema, { target }), ...options });
          // Only compiles the schema. It shows that the draft accepts its form, not that it
          // describes the order correctly.
          expect(() => createValidator(schemaDraftVersion).compile(schema)).not.toThrow();
        }
      }
    },
  );
});

// Rows hold a name, the field, the exact schema and options. With maxLength 1, "xy" and "ab" are
// too long and go, while "b" stays; the error mark on maxLength does not remove the limit. For
// draft-04, exclusiveMinimum 1 becomes minimum 1 with a true flag, const 2 becomes enum [2], and
// readOnly goes. A choice inside an array takes a position: the outer list holds {} at index 1 and
// the branch holds {} at index 0, so "null" applies to the second item and not to the first.
test.each<[string, Partial<Extended<Field>>, unknown, SchemaOptions?]>([
  [
    'typed texts become values',
    { type: 'numeric', childType: 'integer', default: '3', enum: ['3', '4'], multipleOf: '1' },
    { type: 'integer', default: 3, enum: [3, 4], multipleOf: 1 },
  ],
  ['a truth in any case', { type: 'boolean', default: 'TRUE' }, { type: 'boolean', default: true }],
  ['the default of an array', { type: 'array', default: '[1]' }, { type: 'array', default: [1] }],
  ['empty and negative values go', { pattern: '', minLength: -1, enum: [] }, { type: 'string' }],
  [
    'wrong values go, whatever their marks say',
    { maxLength: 1, default: 'xy', enum: ['ab', 'b'], examples: ['c', 'cd'], error: { maxLength: true } },
    { type: 'string', maxLength: 1, enum: ['b'], examples: ['c'] },
  ],
  ['a limit above its opposite goes, and so does that', { minLength: 5, maxLength: 2 }, { type: 'string' }],
  [
    'entries of a list are judged one by one',
    { type: 'numeric', childType: 'integer', enum: [1, 2, 'three'] },
    { type: 'integer', enum: [1, 2] },
  ],
  ['a key stands outside', { key: true }, undefined],
  [
    'the oldest draft',
    { type: 'numeric', exclusiveMinimum: 1, const: 2, readOnly: true },
    { type: 'number', minimum: 1, exclusiveMinimum: true, enum: [2] },
    { schemaDraftVersion: 'draft-04' },
  ],
  [
    'null that the source allows',
    { enum: ['b'], quorvelanMeta: { mayBeNull: true } },
    { type: ['string', 'null'], enum: ['b', null] },
  ],
  [
    'null in place of what a definition holds',
    { type: 'reference', $ref: '#/definitions/b', quorvelanMeta: { mayBeNull: true } },
    { anyOf: [{ $ref: '#/definitions/b' }, { type: 'null' }] },
  ],
  [
    'rules of names',
    { type: 'document', propertyNames: { id: 'p', pattern: '', enum: [{ id: 'r', enumItem: 'x' }] } },
    { type: 'object', properties: {}, propertyNames: { enum: ['x'] } },
  ],
  [
    'one item for all',
    { type: 'array', additionalItems: true, properties: [item('i')] },
    { type: 'array', items: { type: 'string' } },
    { schemaDraftVersion: '2020-12' },
  ],
  [
    'one item for all in an earlier draft',
    { type: 'array', additionalItems: true, properties: [item('i')] },
    { type: 'array', items: { type: 'string' } },
  ],
  [
    'one item only',
    { type: 'array', additionalItems: false, properties: [item('i')] },
    { type: 'array', prefixItems: [{ type: 'string' }], items: false },
    { schemaDraftVersion: '2020-12' },
  ],
  [
    'a choice keeps places in an array',
    {
      type: 'array',
      properties: [
        item('i'),
        {
          id: 'c',
          type: 'choice',
          choice: 'anyOf',
          properties: [{ id: 's', type: 'array', subschema: true, properties: [item('j', 'null')] }],
        },
      ],
    },
    { type: 'array', items: [{ type: 'string' }, {}], anyOf: [{ type: 'array', items: [{}, { type: 'null' }] }] },
  ],
  [
    'two choices of a kind',
    { type: 'any', properties: ['c', 'd'].map((id) => ({ id, type: 'choice', choice: 'oneOf', properties: [] })) },
    { oneOf: [{}], allOf: [{ oneOf: [{}] }] },
  ],
  [
    'values of one type, and all of another',
    {
      type: 'multiple',
      multipleTypes: [
        { id: 's', type: 'string', enum: ['auto'] },
        { id: 'b', type: 'boolean' },
      ],
    },
    { type: ['string', 'boolean'], enum: ['auto', true, false] },
  ],
  [
    'an empty text that may be null',
    {
      type: 'multiple',
      default: '',
      multipleTypes: [
        { id: 's', type: 'string' },
        { id: 'n', type: 'null' },
      ],
    },
    { type: ['string', 'null'], default: '' },
  ],
  [
    'allowed properties',
    { unit: 'kg', sample: 'x' },
    { type: 'string', unit: 'kg' },
    { allowedCustomProperties: ['unit'] },
  ],
])('%s', (_name, field, expected, options) => {
  // toEqual fails on an extra keyword but ignores keys whose value is undefined. That makes the
  // rows prove omissions as well: "sample" must be gone when only "unit" is allowed. It also holds
  // the writer to additions, such as true and false in an enum that would otherwise admit only
  // "auto", or an allOf for the second oneOf, since an object can hold that key once.
  expect(write(field, options)).toEqual(expected);
});

// Values in the notation of a target must be valid in plain JSON. A date gains what date-time
// requires, so "2024-06-01 12:30" becomes "2024-06-01T12:30:00Z". GETDATE() and now() are calls
// and not values, so those defaults go. A length of 20 becomes maxLength 20, except where
// hasMaxLength is set: then no limit is written.
test.each<[Partial<Extended<Field>>, unknown, TargetConfigs]>([
  [
    { type: 'date', examples: ['2024-06-01'] },
    { format: 'date-time', examples: ['2024-06-01T00:00:00Z'] },
    mongoDbTarget,
  ],
  [
    { type: 'date', default: '2024-06-01 12:30' },
    { format: 'date-time', default: '2024-06-01T12:30:00Z' },
    mongoDbTarget,
  ],
  [{ childType: 'datetime2', default: 'GETDATE()' }, { format: 'date-time' }, exampleTarget],
  [{ format: 'date-time', default: 'now()' }, { format: 'date-time' }, polyglotTarget],
  [{ childType: 'varchar', length: 20, default: 'x' }, { maxLength: 20, default: 'x' }, exampleTarget],
  [{ childType: 'varchar', length: 20, hasMaxLength: true }, {}, exampleTarget],
])('what %j says is true in plain JSON', (field, expected, target) => {
  // Every row expects a string, so the table leaves the type out and it is added here.
  expect(write(field, { target })).toEqual({ type: 'string', ...(expected as object) });
});

test('the three kinds of a target’s own type', () => {
  const id = '5f9d88b2a1c3e4f5a6b7c8d9';
  // The parentRelationship must not show up in any of the three results, and primaryKey must be
  // missing from the standard one.
  const field = { type: 'objectId', primaryKey: true, default: `ObjectId("${id}")`, parentRelationship: 'r' };
  // JSON Schema has no objectId, so the standard and full types describe it as a string of 24
  // hexadecimal digits.
  const narrowed = { type: 'string', pattern: '^[a-fA-F0-9]{24}$', default: `ObjectId("${id}")` };

  // The results are compared by position, so the expected list must keep the order of the schema
  // types.
  expect(
    (['standard', 'full', 'extended'] as const).map((schemaType) =>
      write(field, { target: mongoDbTarget, schemaType }),
    ),
  ).toEqual([
    narrowed,
    { ...narrowed, primaryKey: true },
    { type: 'objectId', primaryKey: true, default: `$__oid_${id}` },
  ]);
});

describe('definitions', () => {
  // Builds a property called name that points to the definition with the given id. The path runs
  // from the model "m" through the container "block" to the definition, so these ids must match
  // those of the model below.
  const refer = (name: string, id: string): Field => ({
    id: name,
    name,
    type: 'reference',
    refType: 'model',
    ref: id,
    refIdPath: ['m', 'block', id],
  });
  // Each definition covers a case: "a/b" has a slash that a pointer must escape, "node" refers to
  // itself and to money, and nothing refers to "unused".
  const definitions: Field[] = [
    { id: 'money', name: 'a/b', type: 'numeric' },
    { id: 'node', name: 'node', type: 'document', properties: [refer('next', 'node'), refer('cost', 'money')] },
    { id: 'unused', name: 'unused', type: 'string' },
  ];
  const collection = { id: 'e', type: 'object', collectionName: 'e', properties: [refer('first', 'node')] };
  const model: Model = {
    id: 'm',
    appTarget: 'JSON',
    modelName: 'm',
    definitions: { id: 'block', properties: definitions },
  };
  const request = { target: jsonTarget, model, ...standard };
  // The property "next" stays a $ref in every expected form, since a definition that contains
  // itself cannot be copied in full. Only the form of "cost" varies.
  const node = (cost: object) => ({ type: 'object', properties: { next: { $ref: '#/definitions/node' }, cost } });
  const money = { type: 'number' };
  // In a JSON Pointer a slash within a name is written as ~1.
  const toMoney = { $ref: '#/definitions/a~1b' };

  // "referenced" points into the model and carries no definitions. "internal" brings along what
  // the entity reaches, money through node included, but not "unused". "resolved" copies node and
  // money into place, yet keeps a node definition because the inner "next" still needs a target.
  test.each([
    ['referenced', { $ref: '#model/definitions/node' }, undefined],
    ['internal', { $ref: '#/definitions/node' }, { node: node(toMoney), 'a/b': money }],
    ['resolved', node(money), { node: node(money) }],
  ] as const)('%s', (definitionsRender, first, block) => {
    const schema = convertEntityToJsonSchema({ ...request, collection, definitionsRender });
    expect([schema['properties'], schema['definitions']]).toEqual([{ first }, block]);
  });

  // Each level refers twice to the next, so copying everything would give 2^39, about 550 billion,
  // copies of the last one. No definition contains itself here, so a check for recursion alone
  // would not stop this.
  test('that multiply stay definitions where their copies would never end', () => {
    const entries = Array.from({ length: 40 }, (_, level) => {
      const below = { $ref: `#/definitions/d${level + 1}` };
      // The last level, 39, is empty, so nothing refers to a d40 that does not exist.
      return [`d${level}`, level < 39 ? { properties: { left: below, right: below } } : {}];
    });
    const doubling = modelOfSchema({
      properties: { top: { $ref: '#/definitions/d0' } },
      definitions: Object.fromEntries(entries),
    });

    // Sorting is part of the test: it, too, has to finish on this model.
    const collection = sortPrimaryKeys(doubling);
    const schema = convertEntityToJsonSchema({
      ...doubling,
      collection,
      ...standard,
      definitionsRender: 'resolved',
    });
    // The limit is generous on purpose: it tells a bounded result from an exploding one without
    // fixing where copying stops.
    expect(JSON.stringify(schema).length).toBeLessThan(10_000_000);
  });

  // A Windows path becomes a file URL with its space encoded, and the fragment a%2Fb is decoded
  // and then escaped as a~1b. A code replaces the last name of the path, so "Cost" becomes "cost".
  // Without a path, or with "#/", the reference means the whole file and has no fragment.
  test.each([
    [
      { link: 'C:\\my models\\a.json', fieldRelativePath: '#/definitions/a%2Fb' },
      'file:///C:/my%20models/a.json#/definitions/a~1b',
    ],
    [{ link: '../a.json', fieldRelativePath: '#/definitions/Cost', code: 'cost' }, '../a.json#/definitions/cost'],
    [{ link: 'https://shop.example/a.json' }, 'https://shop.example/a.json'],
    [{ link: 'common/a.json', fieldRelativePath: '#/' }, 'common/a.json'],
  ])('in another file: %j', (place, $ref) => {
    const properties = [{ id: 'x', name: 'Cost', type: 'string', fileType: 'jsonSchema', ...place }];
    const schema = convertEntityToJsonSchema({
      ...request,
      model: { ...model, externalDefinitions: { id: 'files', properties } },
      collection: {
        id: 'e',
        properties: [{ ...refer('a', 'x'), refType: 'external', refIdPath: ['m', 'files', 'x'] }],
      },
    });
    expect(schema['properties']).toEqual({ a: { $ref } });
  });

  const address = 'https://shop.example/a.json';
  // Columns are the schema's own id, the address of the other file, the expected $ref and the
  // number of warnings. An absolute address is used as it stands. Two relative ones are compared,
  // so schemas/parts/a.json seen from schemas/order.json is parts/a.json. Otherwise the link
  // remains, with a warning if the id moves the base that a relative $ref resolves against: the
  // folder in schemas/order.json does so, plain order.json does not.
  test.each([
    ['https://shop.example/order.json', address, `${address}#/definitions/x`, 0],
    ['https://shop.example/order.json', 'a.json', '../a.json#/definitions/x', 1],
    ['schemas/order.json', address, `${address}#/definitions/x`, 0],
    ['schemas/order.json', 'schemas/parts/a.json', 'parts/a.json#/definitions/x', 0],
    ['schemas/order.json', undefined, '../a.json#/definitions/x', 1],
    ['order.json', undefined, '../a.json#/definitions/x', 0],
  ])('beside the address %s, in another file of the address %s', (schemaId, addressOfFile, expected, warnings) => {
    const file = { fileType: 'jsonSchema', link: '../a.json', quorvelanMeta: { addressOfFile } };
    const properties = [{ id: 'x', name: 'x', type: 'string', fieldRelativePath: '#/definitions/x', ...file }];
    const said: string[] = [];
    const field = { ...refer('a', 'x'), refType: 'external', refIdPath: ['m', 'files', 'x'] } as const;
    const described = {
      ...request,
      model: { ...model, externalDefinitions: { id: 'files', properties } },
      collection: { id: 'e', schemaId, properties: [field] },
      warn: (text: string) => void said.push(text),
    };
    const saved = convertEntityToJsonSchema({ ...described, seenFromFile: (definition) => definition });
    expect(saved['properties']).toEqual({ a: { $ref: expected } });
    // Must come before the next two calls, which add to the same list.
    expect(said).toHaveLength(warnings);
    // The text beside the model can be saved, too, unless it is there to be edited.
    const shown = convertEntityToJsonSchema({ ...described, schemaType: 'standard' });
    expect(shown['properties']).toEqual({ a: { $ref: expected } });
    const edited = convertEntityToJsonSchema({ ...described, schemaType: 'full' });
    // Text for editing keeps the link of the model, whatever the addresses say.
    expect(edited['properties']).toEqual({ a: { $ref: '../a.json#/definitions/x' } });
  });

  // The definition stands for a whole file and has its address as schemaId, not in quorvelanMeta.
  // That address is expected without a fragment.
  test('in another file, in a model that only knows the address of the whole', () => {
    const file = { type: 'object', fileType: 'jsonSchema', link: 'a.json', fieldRelativePath: '#/' };
    const properties = [{ id: 'x', name: 'a', schemaId: address, ...file }];
    const field = { ...refer('a', 'x'), refType: 'external', refIdPath: ['m', 'files', 'x'] } as const;
    const schema = convertEntityToJsonSchema({
      ...request,
      model: { ...model, externalDefinitions: { id: 'files', properties } },
      collection: { id: 'e', schemaId: 'https://shop.example/order.json', properties: [field] },
      // Changes the link, which shows that a known address takes precedence over it.
      seenFromFile: (definition) => ({ ...definition, link: '../a.json' }),
    });
    expect(schema['properties']).toEqual({ a: { $ref: address } });
  });

  // A missed path that names the definition itself means that the file no longer has it: its last
  // known fields are written in place, with a warning. A missed path that names only the file
  // leaves the $ref as it is.
  test('in another file that has lost them, give way to what the model last knew', () => {
    const file = { fileType: 'jsonSchema', link: 'a.json', fieldRelativePath: '#/definitions/x' };
    const properties = [{ id: 'x', name: 'x', type: 'string', maxLength: 5, ...file }];
    const field = { ...refer('a', 'x'), refType: 'external', refIdPath: ['m', 'files', 'x'] } as const;
    const said: string[] = [];
    // Hides the helper of the same name above and returns all properties, not just "a".
    const write = (missedFilePaths: readonly string[]) =>
      convertEntityToJsonSchema({
        ...request,
        model: { ...model, externalDefinitions: { id: 'files', properties, missedFilePaths } },
        collection: { id: 'e', properties: [field] },
        seenFromFile: (definition) => definition,
        warn: (text) => void said.push(text),
      })['properties'];

    expect(write(['a.json#/definitions/x'])).toEqual({ a: { type: 'string', maxLength: 5 } });
    expect(said).toEqual([expect.stringContaining('a.json#/definitions/x')]);
    // Whoever gets the schema may have a file that is missing here.
    expect(write(['a.json'])).toEqual({ a: { $ref: 'a.json#/definitions/x' } });
  });

  // Every definition becomes a property. Those that others refer to are written once under
  // definitions and referenced from there, while "unused" is written in place.
  test('of the model, as one schema', () => {
    const schema = getJsonSchemaOfDefinitions(request);
    expect(schema['properties']).toEqual({
      'a/b': toMoney,
      node: { $ref: '#/definitions/node' },
      unused: { type: 'string' },
    });
    expect(schema['definitions']).toEqual({ node: node(toMoney), 'a/b': money });
  });

  // An id on a subschema changes the base of the references below it, so a bare
  // "#/definitions/..." would be looked up in parts/i.json. Seen from there, the root e.json is
  // ../e.json.
  test('below a subschema with an id, a reference names the root', () => {
    const inner: Field = {
      id: 'i',
      name: 'i',
      type: 'document',
      schemaId: 'parts/i.json',
      properties: [refer('cost', 'money')],
    };
    const root = { ...collection, schemaId: 'e.json', properties: [inner] };

    expect(convertEntityToJsonSchema({ ...request, collection: root, definitionsRender: 'internal' })).toMatchObject({
      properties: { i: { properties: { cost: { $ref: '../e.json#/definitions/a~1b' } } } },
    });
  });
});

// The view's field takes its type from the field it shows. Its GUID is then the id of that source,
// "city", while refId keeps the view's own id, "town".
test('a view has the fields that it shows, and tells where they come from', () => {
  const town: Field = {
    id: 'town',
    name: 'town',
    type: 'reference',
    refType: 'collectionReference',
    ref: 'city',
    refIdPath: ['customers', 'address', 'city'],
  };
  const collection = { id: 'v', name: 'towns', properties: [town] };

  expect(convertEntityToJsonSchema({ target: mongoDbTarget, model: shopModel, collection })).toMatchObject({
    title: 'towns',
    properties: { town: { type: 'string', GUID: 'city', refId: 'town', ref: 'city' } },
  });
});

// With duality set, the reference is not replaced by its source: the type stays "reference" and
// the GUID is the field's own id.
test('a duality view keeps its references', () => {
  const town: Field = { id: 't', name: 't', type: 'reference', refType: 'collectionReference', ref: 'city' };
  const collection = { id: 'v', duality: true, properties: [town] };

  expect(convertEntityToJsonSchema({ target: mongoDbTarget, model: shopModel, collection })).toMatchObject({
    properties: { t: { type: 'reference', ref: 'city', GUID: 't' } },
  });
});

// The input order is close to the reverse of the result, so an unsorted list cannot pass. After
// the composite key come the partition key, then the object with a primary key inside, then the
// plain field.
test('keys come first, and those of a composite key last to first', () => {
  const field = (id: string, values = {}): Field => ({ id, type: 'string', ...values });
  const properties = [
    field('plain'),
    field('nested', { properties: [field('inner', { primaryKey: true })] }),
    field('part', { partitionKey: true }),
    field('a'),
    field('b'),
  ];
  // The parts of the key name their fields by id, here a before b, which the result turns around.
  const collection = {
    id: 'e',
    properties,
    primaryKey: [{ id: 'k', compositePrimaryKey: [{ keyId: 'a' }, { keyId: 'b' }] }],
  };

  const sorted = sortPrimaryKeys({ target: exampleTarget, model: shopModel, collection });
  expect(sorted.properties.map(({ id }) => id)).toEqual(['b', 'a', 'part', 'nested', 'plain']);
});

// Messages are compared in full and in order. They name the entity "Order", even for the
// "examples" that sit on its property "size".
test.each([
  ['draft-07', []],
  [
    'draft-04',
    [
      '"readOnly" was left out of "Order": draft-04 has no such keyword.',
      '"examples" was left out of "Order": draft-04 has no such keyword.',
      'The conditions ("if", "then", "else") of "Order" were left out: draft-04 has none.',
    ],
  ],
] as const)('what %s has no word for is named', (schemaDraftVersion, expected) => {
  const warnings: string[] = [];
  const warn = (text: string) => void warnings.push(text);
  // Adds a property with "examples" to the order, so that this keyword has something to be
  // reported for.
  const properties = { ...(orderSchema['properties'] as object), size: { type: 'string', examples: ['XL'] } };
  const model = modelOfSchema({ ...orderSchema, properties });
  convertEntityToJsonSchema({ ...model, ...standard, schemaDraftVersion, warn });
  expect(warnings).toEqual(expected);
});
