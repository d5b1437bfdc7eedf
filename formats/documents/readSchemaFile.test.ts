/*
 * Checks what becomes of schemas, validators and collection dumps when the JSON reader turns them
 * into model parts for various targets. Most tests follow one path: a schema literal goes through
 * the read helper, and the resulting parts are compared as a short outline. In the outlines "!"
 * marks a required field, "*" a key, and "#" a reference to a definition. The stricter tests write
 * the parts out as a schema again and let documents be judged by it, so they test meaning rather
 * than wording. Warnings are compared as complete lists, which makes an unexpected one fail, too.
 */
import { getProperty } from '../../model/objects.ts';
import { expect, test } from 'vitest';
import { couchbaseTarget, jsonTarget, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import { readPluginTree } from '../../config/plugins/pluginTree.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { scriptOf } from '../../testing/scriptOf.ts';
import { findViolations } from '../../workers/sampleWorker/findViolations.ts';
import type { JsonSchema } from '../jsonSchema/jsonSchema.ts';
import { draftWords } from '../jsonSchema/keywords.ts';
import { convertEntityToJsonSchema } from '../jsonSchema/writeSchema.ts';
import { getBsonTypes, getSchema, writeJsonSchemaValidator } from '../mongoDb/writeValidator.ts';
import type { Reader } from '../reading/reader.ts';
import { isJsonSchema } from './isJsonSchema.ts';
import { readJson } from './readFile.ts';

/**
 * The schema is passed as text, as a file would hold it. The path gives the entity its name, which
 * is why "order" appears in so many outlines. Whatever a test gives is spread last and overrides
 * target and path; another reader can be passed to wrap readJson.
 */
const read = (schema: unknown, given: Partial<Parameters<typeof readText>[1]> = {}, reader: Reader = readJson) =>
  readText(reader, { text: JSON.stringify(schema), target: jsonTarget, path: 'order.json', ...given });

const text = { type: 'string' };

// Ordinary documents may have keys such as "properties", "items" or "type" as well. The refused
// rows differ in what stands there: "rgb" and "Feature" are no types of JSON Schema, "red" is no
// subschema, and the address in "$schema" is that of no draft.
test.each([
  [{ $schema: 'http://json-schema.org/draft-07/schema#' }, true],
  [{ properties: { a: text } }, true],
  [{ type: 'array', items: text }, true],
  [{ $schema: 'https://example.com/list.schema.json', items: [text] }, false],
  [{ name: 'pen', properties: { colour: { type: 'rgb' } } }, false],
  [{ type: 'Feature', properties: { name: text } }, false],
  [{ type: 'object', properties: { colour: 'red' } }, false],
])('%j is a schema: %s', (content, expected) => {
  expect(isJsonSchema(content)).toBe(expected);
});

const object = { type: 'object', properties: { x: text } };

// Each row gives the schema of one field "a", the expected tables and a part of the warning. An
// object gets a table of its own with an added id, and "order" keeps a_id. Text beside an object
// yields to the object, but text beside a list stays a varchar.
test.each([
  [{ anyOf: [text, object] }, ['order { a_id bigint }', 'a { id!* bigint, x varchar }'], 'It became object'],
  [{ anyOf: [text, { type: 'array', items: object }] }, ['order { a varchar }'], 'It became string'],
  [{ type: ['boolean', 'integer'] }, ['order { a varchar }'], undefined],
  // Nobody has given this one several types.
  [{ type: 'object', required: ['y'] }, ['order { a_id bigint }', 'a { id!* bigint, y! varchar }'], undefined],
])('what a table can’t hold of %j is named', async (a, tables, warning) => {
  const given = { target: exampleTarget, options: { normalization: true } };
  const { parts, warnings } = await read({ type: 'object', properties: { a } }, given);

  expect(outlineParts({ collections: parts.collections })).toEqual(tables);
  // Without an expected warning the list has to be empty, so the last two rows also prove that
  // nothing is reported.
  expect(warnings?.map(({ message }) => message)).toEqual(warning ? [expect.stringContaining(warning)] : []);
});

// JSON Schema ignores "else" where "if" is absent. So x must come out without the "!" that the
// "required" inside would give it.
test('without "if", a schema’s "else" is no condition', async () => {
  const { parts, warnings } = await read({ ...object, else: { required: ['x'] } });
  expect(outlineParts(parts)).toEqual(['order { x string }']);
  expect(warnings).toMatchObject([{ message: expect.stringContaining('"else"') }]);
});

// Neither outline has a "!", although the "else" requires kind and plate: what holds under a
// condition can't be demanded of every record.
test.each([
  [mongoDbTarget, ['order { kind string, car document { tank integer64 }, plate string, floors integer64 }']],
  [
    exampleTarget,
    ['order { kind varchar, plate varchar, floors bigint, car_id bigint }', 'car { id!* bigint, tank bigint }'],
  ],
])('fields that only a condition has are optional where $target.link has no conditions', async (target, expected) => {
  const [kind, text, integer] = [{ enum: ['car', 'house'] }, { type: 'string' }, { type: 'integer' }];
  // An empty "if" accepts everything, so a validator would never get to this "else". The field
  // tank is expected nevertheless, since the reader collects fields without working out whether a
  // branch can apply.
  const car = { type: 'object', if: {}, else: { properties: { tank: integer } } };
  const schema = {
    type: 'object',
    properties: { kind, car },
    if: { properties: { kind: { const: 'car' } } },
    else: { required: ['kind', 'plate'], properties: { plate: text, floors: integer } },
  };
  // Only the example target is normalized, which is why car moves to its own table there and stays
  // nested in the other row.
  const { parts } = await read(schema, { target, options: { normalization: target === exampleTarget } });
  expect(outlineParts({ collections: parts.collections })).toEqual(expected);
});

test.each([
  [mongoDbTarget, 'order { parcel document { w numeric, customs string }, zip string, state string, nr string }'],
  [exampleTarget, 'order { parcel json { w jsonNumber, customs jsonString }, zip varchar, state varchar, nr varchar }'],
])(
  '$target.link has all fields of conditions that stand side by side, with limits that hold for each',
  async (target, expected) => {
    const [text, parcel] = [{ type: 'string' }, { customs: { type: 'string' } }];
    // Wraps fields in the "else" of a condition, so that each entry of allOf brings a condition of
    // its own.
    const unless = (properties: object) => ({ if: {}, else: { properties } });
    const schema = {
      type: 'object',
      properties: { parcel: { type: 'object', properties: { w: { type: 'number' } } } },
      allOf: [
        unless({ zip: { ...text, pattern: '^[0-9]{5}$', maxLength: 5 }, state: text }),
        unless({ zip: { ...text, maxLength: 7 }, parcel: { properties: parcel } }),
        { if: {}, else: { $ref: '#/definitions/dutch' } },
      ],
      definitions: { dutch: { properties: { nr: text }, required: ['nr'] } },
    };
    const { parts } = await read(schema, { target });
    expect(outlineParts({ collections: parts.collections })).toEqual([expected]);
    const zip = parts.collections?.[0]?.properties?.find(({ name }) => name === 'zip');
    // One condition limits zip to 5 characters, the other to 7, so only 7 has room for both. The
    // pattern stands in just one of them and must go, as it would refuse what the other allows.
    // The limit is called maxLength or length, depending on the target.
    expect([zip?.['pattern'], zip?.['maxLength'] ?? zip?.['length']]).toEqual([undefined, 7]);
  },
);

// The two conditions disagree on purpose: code is an integer in one and a text in the other, and
// data is either definition. The first target can show both as choices. The second has to settle
// on varchar, and keeps only the first definition for data.
test.each([
  [
    mongoDbTarget,
    'order { config document { x string, y string }, more document { x string }, list array { string }, code integer64|string, data document { anyOf { #a, #b } }, allOf { #b } }',
  ],
  [
    exampleTarget,
    'order { y varchar, config json { x jsonString, y jsonString }, more json { x jsonString }, list json { jsonString }, code varchar, data json { a #a } }',
  ],
])('$target.link has room for what each condition says of a field', async (target, expected) => {
  const [text, integer, a, b] = [
    { type: 'string' },
    { type: 'integer' },
    { $ref: '#/definitions/a' },
    { $ref: '#/definitions/b' },
  ];
  const unless = (properties: object) => ({ if: {}, else: { properties } });
  // The first condition lies at the root itself, through the spread, and the second inside allOf.
  // Both have to be found, together with the plain reference beside them.
  const schema = {
    type: 'object',
    properties: {
      config: { type: 'object' },
      more: { type: 'object' },
      list: { type: 'array', items: text, if: {}, else: { items: integer } },
    },
    ...unless({ config: a, more: a, code: integer, data: a }),
    allOf: [unless({ config: b, code: text, data: b }), { $ref: '#/definitions/b' }],
    definitions: { a: { type: 'object', properties: { x: text } }, b: { type: 'object', properties: { y: text } } },
  };
  const { parts } = await read(schema, { target });
  expect(outlineParts({ collections: parts.collections })).toEqual([expected]);
});

// Where alternatives share a name, the larger limit has to win: code allows 2 or 9 characters and
// gets 9, and by allows 3 or 4 and gets 4. Fields that only one alternative has are gathered, so
// own ends up with a, b and c.
test('tables have room for all that several alternatives have under one name', async () => {
  const [text, object] = [(maxLength: number) => ({ type: 'string', maxLength }), { type: 'object' }];
  const listOf = (properties: object) => ({ type: 'array', items: { ...object, properties } });
  const alternatives = [
    {
      code: text(2),
      data: { $ref: '#/definitions/paid' },
      own: { properties: { b: text(1) } },
      lines: listOf({ sku: text(1) }),
    },
    {
      code: text(9),
      data: { $ref: '#/definitions/sent' },
      own: { properties: { c: text(1) } },
      lines: listOf({ note: text(1) }),
    },
  ];
  const schema = {
    ...object,
    properties: { own: { ...object, properties: { a: text(1) } } },
    oneOf: alternatives.map((properties) => ({ properties })),
    definitions: {
      paid: { ...object, properties: { sum: text(1), by: text(3) } },
      sent: { ...object, properties: { by: text(4) } },
    },
  };
  const { parts } = await read(schema, { target: exampleTarget, options: { normalization: true } });
  // Lists only columns with a length, which leaves out the id columns that normalization adds.
  const columns = parts.collections!.map(({ collectionName, properties = [] }) => [
    collectionName,
    ...properties.flatMap((field) => (field['length'] ? `${field.name} ${String(field['length'])}` : [])),
  ]);
  // Sorted by table name, so the order in which the tables are made doesn't matter here.
  expect(columns.toSorted()).toEqual([
    ['data', 'sum 1', 'by 4'],
    ['lines', 'sku 1', 'note 1'],
    ['order', 'code 9'],
    ['own', 'a 1', 'b 1', 'c 1'],
  ]);
});

// The ids in the input are single letters, which makes them easy to find: any id of length 1 in
// the parts is one that was carried over.
test('what was written with the ids of a model gets new ones, choices and conditions, too', async () => {
  const a = { GUID: 'a', oneOfGUID: 'b', oneOf: [{ ...text, GUID: 'c' }, { type: 'null' }] };
  const { parts } = await read({ ...object, properties: { a }, if: object, else: object, conditionalGUID: 'd' });
  expect([...collectIds(parts)].filter((id) => id.length === 1)).toEqual([]);
});

// With isSchema set, readAsSchema doesn't consult isJsonSchema, so this content can't quietly be
// read as a document instead.
test('a document that is said to be a schema is refused', async () => {
  await expect(read({ id: 1, items: [{ type: 'pen' }] }, { options: { isSchema: true } })).rejects.toThrow(
    'not a schema',
  );
});

// The definition node refers to itself, which must end in a reference and not in endless
// expansion. "#key" is a name given by $id, and is expected to lead to the same definition as its
// path would, hence "second #code".
test('what a schema refers to in other files comes with it, also in a circle', async () => {
  const others = {
    'parts/common.yaml':
      'definitions:\n  node: { properties: { next: { $ref: "#/definitions/node" } } }\n  code: { $id: "#key" }',
  };
  const properties = {
    first: { $ref: 'parts/common.yaml#/definitions/node' },
    second: { $ref: 'parts/common.yaml#key' },
    lost: { $ref: 'gone.json' },
  };
  // The first warning is due to the type "boolean" at the root, as an entity holds objects. The
  // second names the file that isn't among the others.
  const { parts, warnings } = await read({ type: ['object', 'boolean'], properties }, { others });

  // The definitions are expected on the entity itself. They are put in the place of the model's
  // definitions so that the outline lists them.
  expect(outlineParts({ ...parts, definitions: parts.collections![0]!.definitions!.properties })).toEqual([
    'order { first #node, second #code, lost any }',
    '#node object { next #node }',
    '#code any',
  ]);
  expect(warnings).toMatchObject(
    ['single values (boolean)', 'gone.json'].map((text) => ({ message: expect.stringContaining(text) })),
  );
});

// The field rule takes the published schema of a draft as its type, so valid values of rule are
// themselves schemas.
test.each(Object.values(draftWords))('what a schema takes from $uri is known without a network', async ({ uri }) => {
  const { parts, warnings, origins } = await read(
    { properties: { rule: { $ref: uri } } },
    { model: { dbVersion: '2020-12' } },
  );
  const request = { target: jsonTarget, model: getEmptyModel(jsonTarget), collection: parts.collections![0]! };
  const schema = convertEntityToJsonSchema({ ...request, schemaType: 'full' });
  const isValid = (rule: object) => findViolations({ schema, data: { rule } }).length === 0;

  expect([warnings, origins]).toEqual([[], undefined]);
  // A minLength of -1 breaks the rules of each draft. It sits inside "not", so it is caught only
  // if the draft's reference to itself survives reading and writing.
  expect([{ not: { minLength: 1 } }, { not: { minLength: -1 } }].map(isValid)).toEqual([true, false]);
});

// Each row gives the properties of the root, one document that fits and one that doesn't. The
// wrong ones are built so that just the rule in question can refuse them: in ['', 5, {}] three
// items satisfy minItems, which leaves "items" to object, and ['a', 'bb'] fits neither
// alternative, as each of them speaks about every item.
test.each([
  [
    'a schema inside of another',
    { a: { $ref: '/price' }, b: { $ref: 'https://example.com/price' } },
    [{ a: { c: 'EUR' } }, { b: { c: '' } }],
  ],
  ['a reference that also requires', { a: { $ref: '#/$defs/node', required: ['v'] } }, [{ a: { v: 1 } }, { a: {} }]],
  ['a dynamic reference', { a: { $dynamicRef: '#node' } }, [{ a: { v: 1 } }, { a: { v: 'x' } }]],
  [
    'a map',
    { a: { properties: { b: text }, additionalProperties: { $ref: '#/$defs/node' } } },
    [{ a: { b: '', c: { v: 1 } } }, { a: { c: 1 } }],
  ],
  [
    'names by reference',
    { a: { type: 'object', propertyNames: { $ref: '#/$defs/short' } } },
    [{ a: { b: 1 } }, { a: { bcd: 1 } }],
  ],
  [
    'names that depend on unknown ones',
    { a: { type: 'object', dependentRequired: { b: ['c'] } } },
    [{ a: { b: 1, c: 1 } }, { a: { b: 1 } }],
  ],
  [
    'no others but those of a part',
    { a: { type: 'object', allOf: [{ properties: { b: text } }], unevaluatedProperties: false } },
    [{ a: { b: '' } }, { a: { c: 1 } }],
  ],
  [
    'no others but those of a definition',
    { a: { type: 'object', allOf: [{ $ref: '#/$defs/node' }], unevaluatedProperties: false } },
    [{ a: { v: 1 } }, { a: { c: 1 } }],
  ],
  [
    'a name that only alternatives describe',
    { a: { required: ['b'], anyOf: [{ properties: { b: text } }, {}] } },
    [{ a: { b: '' } }, { a: {} }],
  ],
  ['first items', { a: { prefixItems: [text, text] } }, [{ a: ['', '', 1] }, { a: [1] }]],
  ['one first item', { a: { prefixItems: [text] } }, [{ a: ['', 1] }, { a: [1] }]],
  [
    'items beside alternatives that only limit the list',
    { a: { items: text, anyOf: [{ minItems: 3 }, { maxItems: 1 }] } },
    [{ a: ['', '', ''] }, { a: ['', 5, {}] }],
  ],
  [
    'items of which a definition says more',
    { a: { type: 'array', items: { type: 'object' }, allOf: [{ $ref: '#/$defs/nodes' }] } },
    [{ a: [{ v: 1 }] }, { a: [{ v: 'x' }] }],
  ],
  [
    'items of which alternatives say more',
    { a: { items: text, oneOf: [{ items: { maxLength: 1 } }, { items: { minLength: 2 } }] } },
    [{ a: ['a', 'b'] }, { a: ['a', 'bb'] }],
  ],
  ['a list that stays empty', { a: { items: false } }, [{ a: [] }, { a: [1] }]],
  ['an empty constant', { a: { const: '' } }, [{ a: '' }, { a: ' ' }]],
  ['a part named as in older drafts', { a: { $ref: '#short' } }, [{ a: 'ab' }, { a: 'abc' }]],
])('%s means the same once it is written again', async (_, properties, [right, wrong]) => {
  const currency = { enum: ['EUR'] };
  const price = { $id: '/price', $defs: { currency }, type: 'object', properties: { c: { $ref: '#/$defs/currency' } } };
  const node = { $dynamicAnchor: 'node', type: 'object', properties: { v: { type: 'number' } } };
  const { uri: $schema } = draftWords['2020-12'];
  // These definitions serve all rows. The $id "#short" is how drafts before 2019-09 named a part,
  // while node uses the dynamic anchor of 2020-12.
  const $defs = { price, node, nodes: { items: node }, short: { $id: '#short', maxLength: 2 } };
  const model = { ...getEmptyModel(jsonTarget), dbVersion: '2020-12' };
  const { parts } = await read(
    { $schema, $id: 'https://example.com/order', $defs, type: 'object', properties },
    { model },
  );

  // The same parts are written with references and with definitions put in place. Both forms have
  // to accept and refuse the same documents.
  for (const definitionsRender of ['internal', 'resolved'] as const) {
    const request = { target: jsonTarget, model, collection: parts.collections![0]!, definitionsRender };
    const schema = convertEntityToJsonSchema({ ...request, schemaType: 'standard' });
    expect([right, wrong].map((data) => findViolations({ schema, data }).length === 0)).toEqual([true, false]);
  }
});

const list = { type: 'array', items: object };
/**
 * Without a type, "properties" limits objects only: the number 1 passes, and { x: 1 } doesn't.
 * Several rows below depend on that difference.
 */
const untyped = { properties: { x: text } };

// A row gives a schema, documents to judge, and a part of the warning if something gets lost. No
// verdicts are written down, because the given schema itself supplies them. In the first row, {
// order: [] } makes sure that the field which holds a list inside its entity doesn't show up in
// the written schema.
test.each<[string, JsonSchema, readonly unknown[], string?]>([
  ['a list', list, [[], [{ x: '' }], { order: [] }, [{ x: 1 }]]],
  ['a list by reference', { $ref: '#/$defs/list', $defs: { list } }, [[], {}]],
  ['a list or an object', { ...object, type: ['array', 'object'] }, [{ x: '' }, { x: 1 }], 'both objects and lists'],
  ['a plain value', text, [{}], 'no object'],
  ['a condition for texts', { properties: { a: { if: text, else: { type: 'number' } } } }, [{ a: 'a' }, { a: true }]],
  ['names of which there are none', { type: 'object', propertyNames: false }, [{}, { x: 1 }]],
  ['names without', { type: 'object', propertyNames: { not: { pattern: 'x' } } }, [{ a: 1 }], '"propertyNames"'],
  ['others of a type', { ...object, unevaluatedProperties: text }, [{ b: '' }], '"unevaluatedProperties"'],
  ['a list that isn’t empty', { properties: { a: { type: 'array', contains: {} } } }, [{ a: [] }, { a: [1] }]],
  ['a list that can’t be', { properties: { a: { contains: false } } }, [{}, { a: [] }, { a: [1] }]],
  [
    'a list of one schema',
    { $schema: draftWords['draft-07'].uri, properties: { a: { type: 'array', items: [text] } } },
    [{ a: [''] }],
    '"items"',
  ],
  [
    'a constant of another type',
    { properties: { a: { type: 'boolean', const: 'true' } } },
    [{}],
    'The constant "true"',
  ],
  ['a number for a text', { properties: { a: { ...text, const: 5 } } }, [{}], 'The constant 5'],
  [
    'fields of items one level too high',
    { properties: { a: { ...list, required: ['x'], additionalProperties: false } } },
    [{ a: [1] }, { a: [{}] }],
    'required',
  ],
  [
    'what a later draft forbids',
    { $schema: draftWords['draft-07'].uri, ...object, unevaluatedProperties: false },
    [{}],
    'draft-07 has no such keywords',
  ],
  [
    'names that are no texts',
    { properties: { a: { propertyNames: { type: 'integer' } } } },
    [{ a: {} }, { a: { b: 1 } }],
  ],
  ['fields without a type', { properties: { a: untyped } }, [{ a: 1 }, { a: { x: 1 } }]],
  ['a condition without a type', { properties: { a: { ...untyped, if: object, else: text } } }, [{ a: 1 }, { a: '' }]],
  ['alternatives without a type', { properties: { a: { not: untyped } } }, [{ a: 1 }, { a: { x: 1 } }]],
  [
    'what a part requires and describes',
    { type: 'object', allOf: [{ properties: { t: {} }, required: ['t'] }], unevaluatedProperties: false },
    [{ t: 1 }, {}, { t: 1, x: 1 }],
  ],
  ['what is required and forbidden', { type: 'object', required: ['t'], additionalProperties: false }, [{ t: 1 }, {}]],
  [
    'what is forbidden but in an alternative',
    { type: 'object', additionalProperties: false, anyOf: [object] },
    [{}],
    'no undeclared fields',
  ],
])('%s refuses the same once it is written again, or the report names it', async (_, given, documents, warning) => {
  const model = { ...getEmptyModel(jsonTarget), dbVersion: '2020-12' };
  // The row is spread last, so a row with a "$schema" of its own is judged by that draft instead
  // of 2020-12.
  const schema = { $schema: draftWords['2020-12'].uri, ...given };
  const { parts, warnings = [] } = await read(schema, { model, options: { isSchema: true } });
  const request = {
    target: jsonTarget,
    model,
    collection: parts.collections![0]!,
    schemaType: 'standard',
    removeIds: true,
  } as const;
  // Gives one truth value per document, so two schemas can be compared by the documents they let
  // through.
  const judge = (by: JsonSchema) => documents.map((data) => findViolations({ schema: by, data }).length === 0);

  // A schema of a plain text has no object to make an entity of, so only its warning is checked.
  // Where another row expects a warning, its documents are those on which both schemas still
  // agree.
  if (warning !== 'no object') expect(judge(convertEntityToJsonSchema(request))).toEqual(judge(schema));
  expect(warnings.map(({ message }) => message)).toEqual(warning ? [expect.stringContaining(warning)] : []);
});

test('a required field that may hold anything is among the properties, too', async () => {
  // Nothing but "required" mentions the field a here, and the option settles that the content is
  // read as a schema.
  const { parts } = await read({ type: 'object', required: ['a'] }, { options: { isSchema: true } });
  const request = { target: jsonTarget, model: getEmptyModel(jsonTarget), collection: parts.collections![0]! };
  const schema = convertEntityToJsonSchema({ ...request, schemaType: 'standard', removeIds: true });
  expect(schema).toMatchObject({ properties: { a: {} }, required: ['a'] });
});

test.each([jsonTarget, mongoDbTarget, couchbaseTarget])(
  'in $target.link, an enumeration allows neither all truth values nor null beside those that it names',
  async (target) => {
    // The field a mixes a truth value with a text, and must not be widened to allow true. The type
    // of b allows null but its enumeration doesn't. As toMatchObject compares lists by length,
    // too, an added null would fail the test.
    const properties = { a: { enum: [false, 'eval'] }, b: { type: ['string', 'null'], enum: ['x'] } };
    const { parts } = await read({ properties }, { target });
    const request = { target, model: getEmptyModel(target), collection: parts.collections![0]! };
    expect(convertEntityToJsonSchema({ ...request, schemaType: 'standard' })['properties']).toMatchObject(properties);
  },
);

test('what later drafts have given a meaning has none in a schema of an earlier one', async () => {
  // In draft-04 the keyword is "id", and this one has the form of a pointer. In the next lines,
  // prefixItems and "if" have values that would be wrong in a later draft, but draft-04 doesn't
  // know these keywords.
  const service = { id: '#/definitions/service', type: 'string' };
  const properties = { a: { $ref: '#/definitions/service' } };
  const model = { ...getEmptyModel(jsonTarget), dbVersion: '2020-12' };
  const { parts } = await read(
    { $schema: draftWords['draft-04'].uri, prefixItems: 'all', if: 'new', properties, definitions: { service } },
    { model },
  );
  const request = { target: jsonTarget, model, collection: parts.collections![0]! };
  const schema = convertEntityToJsonSchema({ ...request, schemaType: 'standard' });
  // A pointer is no name that a part could have there.
  expect(['', 1].map((a) => findViolations({ schema, data: { a } }).length)).toEqual([0, 1]);
});

// Each value has a wrong type for its keyword, such as a list for a description. "deprecated"
// comes twice, since draft-07 doesn't define it and 2019-09 does; the outcome has to be the same.
test.each([
  ['description', ['In', 'lines'], 'draft-07'],
  ['comments', { by: 'hand' }, 'draft-07'],
  ['readOnly', 'yes', 'draft-07'],
  ['deprecated', 'Use b', 'draft-07'],
  ['deprecated', 'Use b', '2019-09'],
] as const)(
  'a wrong value of "%s" costs a schema only itself, and is named: %j in %s',
  async (keyword, value, draft) => {
    const model = { ...getEmptyModel(jsonTarget), dbVersion: '2019-09' };
    // The maxLength is there to show that the neighbours of a wrong value are kept.
    const properties = { a: { ...text, maxLength: 3 } };
    const given = { $schema: draftWords[draft].uri, properties: { a: { ...properties.a, [keyword]: value } } };
    const { parts, warnings } = await read(given, { model });
    const schema = convertEntityToJsonSchema({
      target: jsonTarget,
      model,
      collection: parts.collections![0]!,
      schemaType: 'full',
      removeIds: true,
    });

    expect(warnings).toEqual([expect.objectContaining({ message: expect.stringContaining(`"${keyword}"`) })]);
    // Compared with toEqual, so a remainder of the wrong keyword would fail. The flag isActivated
    // belongs to what the "full" kind of schema adds.
    expect(schema['properties']).toEqual({ a: { ...properties.a, isActivated: true } });
  },
);

// An $id starts a new base for references, so "#/$defs/zip" has to be looked up inside address.
// The root has no definition zip, and a lookup from there would find nothing.
test('a part with an id of its own refers to the definitions beside it', async () => {
  const address = {
    $id: 'https://example.com/address',
    properties: { zip: { $ref: '#/$defs/zip' } },
    $defs: { zip: text },
  };
  const { parts } = await read({ $defs: { address }, properties: { home: { $ref: 'https://example.com/address' } } });
  const request = { target: jsonTarget, model: getEmptyModel(jsonTarget), collection: parts.collections![0]! };
  const schema = convertEntityToJsonSchema({ ...request, schemaType: 'standard' });

  // The text gives no violation and the number gives one, which shows that the reference still
  // leads to the text type.
  expect(['', 1].map((zip) => findViolations({ schema, data: { home: { zip } } }).length)).toEqual([0, 1]);
});

// An empty additionalItems allows anything and so says nothing. Leaving it out loses no rule, and
// the last row expects no warning.
test.each([
  ['additionalItems', { items: [text, text], additionalItems: text }],
  ['items', { prefixItems: [text], items: text }],
  [undefined, { items: [text, text], additionalItems: {} }],
])('what a schema says of further items is named: %s', async (keyword, list) => {
  const { warnings = [] } = await read({ properties: { list } });
  expect(warnings.map(({ message }) => /"(.*)" was left out/.exec(message)?.[1])).toEqual(keyword ? [keyword] : []);
});

// Both fields have the same keywords, yet each warning is expected once and not per field.
test.each([mongoDbTarget, couchbaseTarget, polyglotTarget])(
  'what a target has no keyword for is named once, unless it says nothing',
  async (target) => {
    const later = {
      examples: ['a', 'b'],
      readOnly: true,
      deprecated: true,
      writeOnly: false,
      contentEncoding: 'base64',
      const: 'a',
    };
    const { warnings = [] } = await read(
      { properties: { a: { ...text, ...later }, b: { ...text, ...later } } },
      { target },
    );
    // writeOnly is missing from the list because false is its default and states no limit. "const"
    // is missing as well, so no warning may name it.
    expect(warnings.map(({ message }) => /"(.*?)"/.exec(message)?.[1])).toEqual([
      'readOnly',
      'deprecated',
      'contentEncoding',
      'examples',
    ]);
  },
);

// Two integer fields and one expected warning: the remark is about the target and isn't repeated
// for each field.
test('a target that has one type for all numbers says so once', async () => {
  const properties = { a: { type: 'integer' }, b: { type: 'integer' } };
  const { warnings } = await read({ type: 'object', properties }, { target: couchbaseTarget });
  expect(warnings).toMatchObject([{ message: expect.stringContaining('no type for whole numbers') }]);
});

test('wrong values at the root are left out, too, and hide none below it', async () => {
  const given = { description: ['In', 'lines'], comments: 5, properties: { a: { ...text, description: 7 } } };
  const { parts, warnings = [] } = await read(given, { target: mongoDbTarget });
  // Joins the keyword and its owner from each message. The wrong description of the field a is
  // listed although the root has one, too, so the first finding doesn't end the search.
  expect(warnings.map(({ message }) => /"(\w+)" of "(.*?)"/.exec(message)?.slice(1).join(' of '))).toEqual([
    'description of the root',
    'comments of the root',
    'description of a',
  ]);
  const [entity] = parts.collections!;
  expect([entity, entity!.properties![0]].map((item) => item?.description)).toEqual([undefined, undefined]);
});

test('a default that is none of its field is left out, and named', async () => {
  const properties = {
    a: { type: 'boolean', default: 'no' },
    b: { type: 'string', default: null },
    c: { type: 'integer', default: '5' },
    d: { type: 'string', default: 8080 },
  };
  const { parts, warnings } = await read({ type: 'object', properties });

  // Defaults are converted where that works: the text '5' becomes 5 for an integer, and 8080
  // becomes '8080' for a text. Null is kept as it is. "no" can't be turned into a truth value, so
  // it is the only one dropped and the only one with a warning.
  expect(parts.collections?.[0]?.properties?.map((field) => field.default)).toEqual([undefined, null, 5, '8080']);
  expect(warnings).toMatchObject([{ message: expect.stringContaining('"no"') }]);
});

// The names when, a and b are only required and never described. The written validator must demand
// them without inventing "properties", which would claim something about their values.
test('a name that a validator only requires may hold anything', async () => {
  const $jsonSchema = { required: ['when'], oneOf: [{ required: ['a'] }, { required: ['b'] }] };
  const { parts } = await read({ $jsonSchema }, { target: mongoDbTarget });
  const schema = getSchema(mongoDbTarget, getEmptyModel(mongoDbTarget), parts.collections![0]!);

  expect(schema).toMatchObject($jsonSchema);
  expect(JSON.stringify(schema)).not.toContain('"properties"');
});

// A target with a null type keeps both facts, "a!" and "string|null". The others can't store null
// as a type, so "required" has to give way, or records with a null that the schema allows would be
// refused.
test.each([
  [jsonTarget, 'order { a! string|null }'],
  [polyglotTarget, 'order { a varchar }'],
  [exampleTarget, 'order { a varchar }'],
])('where null is no type, a field that may be null is not required', async (target, expected) => {
  const schema = { type: 'object', properties: { a: { type: ['string', 'null'] } }, required: ['a'] };

  expect(outlineParts((await read(schema, { target })).parts)).toEqual([expected]);
});

// The reference adds a "required" of its own, which makes the place differ from the definition.
// Normalization must still recognise person and not create a variant beside it.
test('what a place requires of a definition makes no second table of it', async () => {
  const person = { type: 'object', properties: { phone: text } };
  const schema = {
    type: 'object',
    properties: { owner: { $ref: '#/definitions/person', required: ['phone'] } },
    definitions: { person },
  };
  const { parts } = await read(schema, { target: exampleTarget, options: { normalization: true } });

  expect(parts.collections?.map(({ collectionName }) => collectionName).toSorted()).toEqual(['order', 'person']);
});

test('a map stays one column of a table, and its type is named as left out', async () => {
  const schema = { type: 'object', properties: { labels: { type: 'object', additionalProperties: text } } };
  const { parts, warnings } = await read(schema, { target: exampleTarget, options: { normalization: true } });

  expect(outlineParts(parts)).toEqual(['order { labels json }']);
  expect(warnings).toMatchObject([{ message: expect.stringContaining('additionalProperties') }]);
});

// Every integer is a number as well, so the two types collapse into one. A mode on the field would
// narrow it to some kind of number, and the schema asks for none.
test('a whole number or any number is any number', async () => {
  const schema = { type: 'object', properties: { a: { type: ['integer', 'number'] } } };
  const [field] = (await read(schema, { target: mongoDbTarget })).parts.collections![0]!.properties!;

  expect(field).toMatchObject({ type: 'numeric' });
  expect(field).not.toHaveProperty('mode');
});

// An entity can't be a list itself, so the list is wrapped in one field that takes the entity's
// name. That explains why "order" appears twice in the outline.
test('a list becomes the one field of its entity, in a JSON text where the target has no arrays', async () => {
  const { parts } = await read({ type: 'array', items: { properties: { a: text } } }, { target: exampleTarget });

  expect(outlineParts(parts)).toEqual(['order { order json { jsonObject { a jsonString } } }']);
});

// The card of the first alternative becomes a column, and cash doesn't appear at all.
// reducedChoices names the entity where this happened.
test('a target without choices keeps the first subschema, and says so', async () => {
  const oneOf = [{ properties: { card: text } }, { properties: { cash: text } }];
  const { parts, reducedChoices } = await read({ properties: { a: text }, oneOf }, { target: exampleTarget });

  expect([outlineParts(parts), reducedChoices]).toEqual([['order { a varchar, card varchar }'], ['order']]);
});

// The definition is used twice, by buyer and by its own boss. Both uses end in a key column and a
// relationship, and the last one points from person back to person.
test('normalization makes one entity of a definition, however often it is used', async () => {
  const person = { $ref: '#/definitions/person' };
  const schema = {
    properties: { buyer: person },
    definitions: { person: { properties: { name: text, boss: person } } },
  };

  expect(outlineParts((await read(schema, { options: { normalization: true } })).parts)).toEqual([
    'order { buyer_id integer }',
    'person { id!* integer, name string, boss_id integer }',
    'order.buyer_id -> person.id (1)',
    'person.boss_id -> person.id (1)',
  ]);
});

// The message has to name the wrong value first and then the pointer to it.
test('a wrong schema is refused with the place', async () => {
  await expect(read({ type: 'object', properties: { a: { type: 'strng' } } })).rejects.toThrow(
    /"strng".*\/properties\/a\/type/,
  );
});

test("a plugin's changes and its name hold", async () => {
  const adapted = { name: 'sale', schema: { properties: { b: text } } };
  // Wraps readJson the way a plugin would, adding a hook to the request. What the hook returns
  // replaces the schema that was read: the field a is gone, and the name "sale" wins over the one
  // from the path.
  const adapting: Reader = (request) => readJson({ ...request, adaptSchema: async () => adapted });

  expect(outlineParts((await read({ properties: { a: text } }, {}, adapting)).parts)).toEqual(['sale { b string }']);
});

test('the description of a dumped collection gives its validator, its encryption and its indexes', async () => {
  // Numbers are written in MongoDB's Extended JSON. The maximum is 2^63 - 1, more than a
  // JavaScript number holds exactly, so it is expected back as a text.
  const properties = {
    total: { bsonType: ['decimal', 'null'], maximum: { $numberLong: '9223372036854775807' } },
    secret: { minLength: 3, encrypt: { bsonType: 'string', keyId: '/owner' } },
    extra: { bsonType: 'object', properties: { a: { bsonType: 'int' } } },
  };
  // The indexes cover a descending key, a wildcard over all fields, a wildcard with a projection,
  // and a field that the validator doesn't mention. The projection includes extra.a and excludes
  // total, so only extra.a may turn up as a key.
  const indexes = [
    { name: 'byTotal', key: { total: { $numberInt: '-1' } }, unique: true },
    { name: 'all', key: { '$**': 1 } },
    { name: 'some', key: { '$**': 1 }, wildcardProjection: { extra: { a: 1 }, total: 0 } },
    { name: 'other', key: { missing: 1 } },
  ];
  const validator = { $jsonSchema: { required: ['total'], properties }, $expr: { $lt: ['$total', '$extra.a'] } };
  const options = { validator, validationLevel: 'strict' };
  const { parts, warnings } = await read({ collectionName: 'sales', options, indexes }, { target: mongoDbTarget });
  const [entity] = parts.collections!;
  // The leading gap skips "_id", which isn't in the validator and was added as the first field.
  const [, total, secret, extra, missing] = entity!.properties!;

  // A collection has an "_id", and the fields that its indexes name.
  expect(outlineParts(parts)).toEqual([
    'sales { _id!* objectId, total! decimal128|null, secret string, extra document { a integer32 }, missing string }',
  ]);
  expect(total?.multipleTypes).toMatchObject([{ maximum: '9223372036854775807' }, {}]);
  // The encryption is kept with its options, and the minLength beside it is dropped.
  expect(secret).toMatchObject({ encrypt: true, encryptionOptions: { keyId: '/owner' } });
  expect(secret).not.toHaveProperty('minLength');
  expect(entity).toMatchObject({
    validationLevel: 'Strict',
    indexes: [
      { unique: true, key: [{ keyId: total!.id, type: 'descending' }] },
      { wildcard: true, wildcardOnAllFields: true, key: [] },
      { wildcard: true, wildcardOnAllFields: false, key: [{ keyId: extra!.properties![0]!.id }] },
      { key: [{ keyId: missing!.id }] },
    ],
  });
  expect(warnings).toMatchObject([{ message: expect.stringContaining('conditions') }]);
});

test('schemas that name each other by their addresses are found side by side', async () => {
  const properties = { a: { $ref: 'https://example.com/all/parts/a.json' }, b: { $ref: '/all/b' } };
  const others = { 'parts/a.json': '{ "type": "integer" }', 'b.json': '{ "type": "boolean" }' };
  const { parts } = await read({ $id: 'https://example.com/all/order.json', properties }, { others });

  expect(outlineParts(parts)).toEqual(['order { a #a, b #b }']);
});

test.each([
  [false, ['order { id! bigint, note varchar, boss #person }']],
  [
    true,
    ['order { id! bigint, note varchar, boss_id bigint }', 'person { id!* bigint }', 'order.boss_id -> person.id (1)'],
  ],
])(
  'parts and values that may be null are no choices to a table (normalization: %s)',
  async (normalization, outline) => {
    // An anyOf with null is a common way to say "may be empty". Counted as a choice, it would put
    // "order" into reducedChoices, which has to stay undefined here.
    const orNull = (schema: object) => ({ anyOf: [schema, { type: 'null' }] });
    const person = { $ref: '#/definitions/person' };
    // id keeps its "!" in the outline, while note and boss lose theirs in spite of "required",
    // since either may be null. In the second row boss is normalized to a key column of person.
    const { parts, reducedChoices } = await read(
      {
        allOf: [person, { properties: { note: orNull(text), boss: orNull(person) }, required: ['note', 'boss'] }],
        definitions: { person: { properties: { id: { type: 'integer' } }, required: ['id'] } },
      },
      { target: exampleTarget, options: { normalization } },
    );

    expect([outlineParts(parts), reducedChoices]).toEqual([outline, undefined]);
  },
);

// JSON Schema has no "nullable"; it comes from OpenAPI 3.0. It is turned into a second type null,
// and the field remains required.
test('what a web service calls nullable may be null', async () => {
  const { parts } = await read({ properties: { note: { ...text, nullable: true } }, required: ['note'] });

  expect(outlineParts(parts)).toEqual(['order { note! string|null }']);
});

/** A target of a plugin whose texts have these properties. */
const buildTextTarget = (text: readonly unknown[]) => {
  const files = {
    'package.json': {
      name: 'service',
      engines: { quorvelan: '>=0.1.0' },
      contributes: { target: { title: 'Service' } },
    },
    'types/text.json': { name: 'text', parentType: 'string', defaultValues: {} },
    'properties_pane/field_level/fieldLevelConfig.json': { structure: { text } },
  };
  return buildTarget(
    readPluginTree(Object.entries(files).map(([path, file]) => ({ path, text: JSON.stringify(file) }))),
  );
};

test('what a web service calls nullable stays so where fields have a check box for it', async () => {
  // This target declares "nullable" as a field property. The flag is therefore kept as it is,
  // whereas the test without such a property gets a union with null.
  const target = buildTextTarget([{ propertyName: 'Nullable', propertyKeyword: 'nullable', propertyType: 'checkbox' }]);
  const { parts } = await read({ properties: { note: { ...text, nullable: true } }, required: ['note'] }, { target });

  expect(parts.collections![0]!.properties).toMatchObject([{ nullable: true, required: true }]);
});

// A schema refers to containers and definitions by name, but a model refers to them by id. The
// reader has to swap one for the other, in nested settings as well.
test('a field finds the container and the definitions that a schema names in its properties', async () => {
  const property = (propertyKeyword: string, propertyType: string, more: object) => ({
    propertyName: propertyKeyword,
    propertyKeyword,
    propertyType,
    ...more,
  });
  const shape = property('shape', 'selecthashed', { template: 'definitions' });
  // shape is offered three times: at the top, inside a block, which holds one object, and inside a
  // group, which holds a list of them.
  const target = buildTextTarget([
    property('home', 'selecthashed', { template: 'containers' }),
    shape,
    property('inside', 'block', { structure: [shape] }),
    property('rows', 'group', { structure: [shape] }),
  ]);
  const model = {
    buckets: [{ id: 'c', name: 'shop' }],
    definitions: { id: 'definitions', properties: [{ id: 'd', name: 'price', type: 'text' }] },
  };
  const names = { home: 'shop', shape: 'price', inside: { shape: 'price' }, rows: [{ shape: 'price' }] };
  const { parts } = await read(
    { properties: { a: { ...text, ...names }, b: { ...text, home: 'gone', shape: 'gone' } } },
    { target, model },
  );

  const [a, b] = parts.collections![0]!.properties!;
  // "shop" has become "c" and "price" has become "d", also within inside and rows.
  expect(a).toMatchObject({ home: 'c', shape: 'd', inside: { shape: 'd' }, rows: [{ shape: 'd' }] });
  // Names that nothing in the model has are treated differently: the container is dropped, and the
  // name of the definition stays.
  expect([getProperty(b!, 'home'), getProperty(b!, 'shape')]).toEqual([undefined, 'gone']);
});

test('a value that may be null is an optional one where no type is for null, and limits that get lost are named', async () => {
  const orNull = (schema: object) => ({ anyOf: [schema, { type: 'null' }], default: null });
  const person = { $ref: '#/definitions/person' };
  const { parts, warnings } = await read(
    {
      properties: {
        note: orNull(text),
        boss: orNull(person),
        size: { oneOf: [text, { type: 'null' }, { type: 'number' }] },
      },
      required: ['note'],
      definitions: { person: { type: 'object', propertyNames: { maxLength: 3 } } },
    },
    { target: polyglotTarget },
  );

  // note is required in the schema but has no "!" here, since this target has no type for null.
  expect(outlineParts(parts)).toEqual([
    'order { note varchar, boss #person, size varchar|number { oneOf { varchar, number } } }',
  ]);
  expect(warnings).toMatchObject([
    { message: expect.stringContaining('may be null') },
    { message: expect.stringContaining('propertyNames') },
  ]);
});

test('a validator keeps what it says of single values, and of fields that need others', async () => {
  // The field a has limits for single values inside anyOf. Among the dependencies, b is a
  // described field and c isn't, which leads to two ways of writing them below.
  const $jsonSchema = {
    bsonType: 'object',
    properties: {
      a: {
        bsonType: 'int',
        anyOf: [
          { bsonType: 'int', minimum: 5 },
          { bsonType: 'int', maximum: 2 },
        ],
      },
      b: { bsonType: 'string' },
    },
    dependencies: { b: ['a'], c: ['b'] },
  };
  const { parts } = await read({ $jsonSchema }, { target: mongoDbTarget });
  const schema = getSchema(mongoDbTarget, getEmptyModel(mongoDbTarget), parts.collections![0]!);

  // The dependency of b comes back as a list of names, and that of c as a schema with "required".
  // Both demand the same kind of thing: if the field is there, the named one must be, too.
  expect(writeJsonSchemaValidator(schema, false)).toMatchObject({
    $jsonSchema: {
      dependencies: new Map<string, unknown>([
        ['b', ['a']],
        ['c', { required: ['b'] }],
      ]),
    },
  });
  expect(schema['properties']).toMatchObject({ a: { anyOf: [{ minimum: 5 }, { maximum: 2 }] } });
});

test('a validator that is written again refuses what it did, and no more', async () => {
  const closed = { bsonType: 'object', properties: { e: { bsonType: 'int' } }, additionalProperties: false };
  // Each field tries one way in which a rewritten validator could become stricter or looser: no
  // type at all, lists with a schema per position, a closed object among alternatives,
  // enumerations with a document in them, and several number types.
  const properties = {
    _id: {},
    a: { bsonType: 'number' },
    b: { description: 'Anything' },
    c: { bsonType: 'array', items: [{ bsonType: 'string' }, {}], anyOf: [{ items: [{}, { bsonType: 'int' }] }] },
    d: { oneOf: [closed, { bsonType: 'string' }] },
    e: { bsonType: 'bool', enum: [true] },
    f: { enum: ['a', { b: 1 }] },
    g: { bsonType: ['int', 'null'] },
    h: { bsonType: ['int', 'double', 'null'] },
  };
  const { parts } = await read({ $jsonSchema: { properties } }, { target: mongoDbTarget });
  const schema = getSchema(mongoDbTarget, getEmptyModel(mongoDbTarget), parts.collections![0]!);

  // b had no type and gets a list of them, checked by samples only. _id had none either, but is
  // expected to be an objectId.
  expect(schema['properties']).toMatchObject({
    _id: { type: 'objectId' },
    a: { type: 'number' },
    b: { type: expect.arrayContaining(['number', 'date', 'object']) },
    c: { items: [{ type: 'string' }, {}], anyOf: [{ items: [{}, { type: 'integer' }] }] },
    d: { oneOf: [{ additionalProperties: false }, {}] },
    e: { enum: [true] },
    f: { enum: ['a', { b: 1 }] },
  });
  expect(schema).not.toHaveProperty('properties.a.mode');
  const { g, h } = schema['properties'] as Record<string, JsonSchema>;
  // int and double together are widened to number, while int alone stays int. Null is kept in
  // both.
  expect([g, h].map((field) => getBsonTypes(field!))).toEqual([
    ['int', 'null'],
    ['number', 'null'],
  ]);
});

test.each([
  [
    'a list of types, and an "_id" of any',
    { $jsonSchema: { properties: { _id: {}, n: { bsonType: ['int', 'long'] } } } },
  ],
  ['alternatives', { $or: [{ phone: { $exists: false } }, { phone: { $type: 'string' } }] }],
  ['a query beside a schema', { $and: [{ phone: { $type: 'string' } }, { $jsonSchema: { required: ['phone'] } }] }],
])('a validator with %s is written as it was read', async (_name, validator) => {
  // The same validator is read twice, once bare and once inside the description of a dumped
  // collection. Both have to lead to the same script.
  for (const content of [validator, { options: { validator }, indexes: [], uuid: 'a1', collectionName: 'people' }]) {
    const { parts } = await read(content, { target: mongoDbTarget });
    const model = { ...getEmptyModel(mongoDbTarget), collections: parts.collections };
    const script = await scriptOf({ target: mongoDbTarget, model, kindKey: 'MongoDB Script', options: {} });
    // Cuts the validator out of the generated script. The match ends at the first closing brace
    // that is indented by four spaces, so it relies on how the script is laid out; an empty match
    // would make JSON.parse throw.
    const [, written = ''] = /"validator": (\{[^]*?\n {4}\})/.exec(script) ?? [];
    expect(JSON.parse(written)).toEqual(validator);
  }
});

test('a dump describes collections without a validator, and views', async () => {
  const people = { options: {}, indexes: [{ key: { age: 1 }, name: 'age_1' }], uuid: 'a1', collectionName: 'people' };
  const first = await read(people, { target: mongoDbTarget });
  // There is no validator, so the fields come from elsewhere: "_id" is added, and age is known
  // from its index alone and becomes a string.
  expect(outlineParts(first.parts)).toEqual(['people { _id!* objectId, age string }']);
  const adults = { options: { viewOn: 'people', pipeline: [] }, indexes: [], uuid: '', collectionName: 'adults' };
  // The view names its source as "people". The first result is passed as the model, so that this
  // name can be resolved to the id of the collection.
  const second = await read(adults, { target: mongoDbTarget, model: { collections: first.parts.collections } });
  expect(second.parts.views).toMatchObject([{ name: 'adults', viewOn: first.parts.collections![0]!.id }]);
});

test('a validator and indexes as a server tells them', async () => {
  const properties = { name: { oneOf: [{ bsonType: 'string' }, { bsonType: 'int' }] }, size: { enum: ['S', null] } };
  const $jsonSchema = { properties, anyOf: [{ required: ['size'] }] };
  // For a text index a server reports _fts and _ftsx in the key, and the real fields in weights.
  // The expected index therefore has a single key of type text.
  const indexes = [{ key: { _fts: 'text', _ftsx: 1 }, weights: { name: 1 }, collation: { locale: 'fr', strength: 2 } }];
  const { parts } = await read({ options: { validator: { $jsonSchema } }, indexes }, { target: mongoDbTarget });

  // The anyOf only requires size, yet its alternative shows the type as well, taken from the field
  // beside it. The name falls back to the path, as the dump gives none.
  expect(outlineParts(parts)).toEqual([
    'order { name string|integer32, size string|null, anyOf { document { size! string|null } } }',
  ]);
  // The dump doesn't say what to do with invalid documents, and "Error" is filled in. The
  // collation's strength 2 becomes the label that the model uses.
  expect(parts.collections).toMatchObject([
    {
      validationAction: 'Error',
      indexes: [{ key: [{ type: 'text' }], hasCollation: true, collation: { locale: 'fr', strength: '2-Secondary' } }],
    },
  ]);
});
