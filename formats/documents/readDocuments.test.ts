/*
 * Checks how sample documents become entities, from the text of a file to the fields of a target.
 * Most tests send a text through `read` and compare a one-line outline of each entity, while
 * others look at single properties, warnings, questions or found values. In an outline, `!` marks
 * a required field, `*` a key and `|` a choice of types. Tests that need more files or an
 * answering person wrap the reader and change the request before it arrives.
 */
import { expect, test } from 'vitest';
import { dynamoDbTarget, jsonTarget, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import type { Question, Reader } from '../reading/reader.ts';
import { createTextFile } from '../reading/sourceFile.ts';
import { detectDateTimeFormat } from './dateTimeFormats.ts';
import { readJson, readYaml } from './readFile.ts';
import { getSampleDocSize } from './sampling.ts';

type Given = Partial<Parameters<typeof readText>[1]>;

/**
 * Whatever `given` holds replaces the defaults, so a test names only what matters to it. The path
 * `orders` is where the entity's name in the expected outlines comes from.
 */
const read = (text: string, given: Given = {}, reader: Reader = readJson) =>
  readText(reader, { text, target: jsonTarget, path: 'orders', ...given });
const outline = async (...given: Parameters<typeof read>) => outlineParts((await read(...given)).parts);
const lines = (...documents: unknown[]) => documents.map((document) => JSON.stringify(document)).join('\n');

/**
 * The two documents differ on purpose: `total` is whole and then a fraction, `zip` a number and
 * then a text, and `lines` and `paid` occur in one document each, so they can't be required.
 */
const orders = lines(
  { _id: { $oid: '57e193d7a9cc81b4027498b5' }, total: 2, day: '2024-01-02', zip: 1, lines: [{ count: 1 }] },
  { _id: { $oid: '57e193d7a9cc81b4027498b6' }, total: 2.5, day: '2024-01-03', zip: 'N1', paid: { $date: 0 } },
);

test('in plain JSON, what wraps a value for a shell is an object', async () => {
  expect(await outline('[{"_id": {"$oid": "57e193d7a9cc81b4027498b5"}}]')).toEqual([
    'orders { _id! object { $oid! string } }',
  ]);
});

// The Avro schema gives its own field `total`. The mapping is read as a plain document instead,
// whose only field is the key `properties`.
test.each([
  ['an Avro schema', '{"type": "record", "name": "Order", "fields": [{"name": "total", "type": "int"}]}', 'total'],
  [
    'the mapping of a search engine',
    '{"properties": {"total": {"type": "integer"}, "name": {"type": "keyword"}}}',
    'properties',
  ],
])('%s is read as what it is', async (_, text, name) => {
  const { parts } = await read(text);
  expect(parts.collections?.[0]?.properties?.map((field) => field.name)).toEqual([name]);
});

test('decimals of an Avro schema keep their digits where a column has a place for them', async () => {
  const type = { type: 'bytes', logicalType: 'decimal', precision: 12, scale: 2 };
  // The union with `null` makes the decimal optional, so the digits also have to survive the
  // unwrapping of the union.
  const text = JSON.stringify({ type: 'record', name: 'Order', fields: [{ name: 'total', type: ['null', type] }] });
  const readTotal = async (target: TargetConfigs) =>
    (await read(text, { target })).parts.collections?.[0]?.properties?.[0];
  const digits = { precision: 12, scale: 2 };
  expect(await readTotal(exampleTarget)).toMatchObject({ childType: 'decimal', ...digits });
  expect(await readTotal(polyglotTarget)).toMatchObject({ childType: 'number', mode: 'decimal', ...digits });
  // This target gets no `precision` at all, instead of one that its fields have no place for.
  expect(await readTotal(mongoDbTarget)).not.toHaveProperty('precision');
});

// The same documents show what each target does with mixed values: `1` and `N1` stay a choice of
// two types in the first, but need one `varchar` column in the second.
test.each<[TargetConfigs, string]>([
  [
    mongoDbTarget,
    'orders { _id!* objectId, total! numeric, day! string, zip! integer32|string, lines array { document { count! integer32 } }, paid date }',
  ],
  [
    exampleTarget,
    'orders { _id!* varchar, total! float, day! date, zip! varchar, lines json { jsonObject { count! jsonNumber } }, paid datetime2 }',
  ],
])('documents in lines become one entity with the types of the target (%#)', async (target, expected) => {
  expect(await outline(orders, { target })).toEqual([expected]);
});

/**
 * In this notation each value is wrapped in an object whose key is its type. Numbers are sent as
 * texts, so `0.5` and `2` must be recognized by their wrapper.
 */
const item = {
  id: { S: '1' },
  price: { N: '0.5' },
  at: { M: { city: { S: 'Ulm' } } },
  tags: { SS: ['a'] },
  photo: { B: 'AQI=' },
  lines: { L: [{ M: { count: { N: '2' } } }] },
};

// The same item comes in four wrappings with one expected result. The batch also deletes an item
// by its key. If that key counted as a document, `price` and the others would lose their `!`.
test.each([
  ['the answer to a scan', { Items: [item, item], Count: 2, ScannedCount: 2, ConsumedCapacity: null }],
  ['the answer to a request for one item', { Item: item }],
  ['a batch', { orders: [{ PutRequest: { Item: item } }, { DeleteRequest: { Key: { id: { S: '2' } } } }] }],
  ['an item as it is sent', item],
])('%s of DynamoDB is read as items', async (_name, content) => {
  const text = JSON.stringify(content);

  expect(await outline(text, { target: dynamoDbTarget })).toEqual([
    'orders { id! string, price! number, at! map { city! string }, tags! stringSet { string }, photo! binary, lines! list { map { count! number } } }',
  ]);
  // For a target without these types, the wrappers still disappear: the set becomes an array, the
  // bytes a string, and the text `2` an integer.
  expect(await outline(text)).toEqual([
    'orders { id! string, price! number, at! object { city! string }, tags! array { string }, photo! string, lines! array { object { count! integer } } }',
  ]);
});

test('a batch of DynamoDB becomes the tables that it names', async () => {
  const put = (name: string) => ({ PutRequest: { Item: { [name]: { S: '1' } } } });
  // `Old` only has a deletion, and so no item to learn fields from. It must not appear as an
  // entity.
  const batch = { Products: [put('sku'), put('sku')], Buyers: [put('mail')], Old: [{ DeleteRequest: { Key: {} } }] };

  // The tables may stand at the top or below `RequestItems`. The setting beside them must not be
  // taken for a table.
  for (const content of [batch, { RequestItems: batch, ReturnConsumedCapacity: 'TOTAL' }]) {
    expect(await outline(JSON.stringify(content), { target: dynamoDbTarget })).toEqual([
      'Products { sku! string }',
      'Buyers { mail! string }',
    ]);
  }

  // A batch holds 25 items at most, so a table often comes in several files.
  const more = createTextFile('more.json', JSON.stringify({ Buyers: [put('name')] }));
  // `Buyers` comes from both files and must stay one entity. Each file knows one of its fields, so
  // both fields are optional.
  const combine: Reader = (request) => readJson({ ...request, combined: [more] });
  expect(outlineParts((await read(JSON.stringify({ Buyers: [put('mail')] }), {}, combine)).parts)).toEqual([
    'Buyers { mail string, name string }',
  ]);
});

test('an export of DynamoDB has an item a line, and what only looks like one stays as it is', async () => {
  // The second item has nothing but `id`, so `price` is expected without its `!`.
  expect(await outline(lines({ Item: item }, { Item: { id: { S: '2' } } }), { target: dynamoDbTarget })).toEqual([
    expect.stringContaining('{ id! string, price number,'),
  ]);
  const [Metadata, Keys] = [{ WriteTimestampMicros: { N: '1' } }, { id: { S: '1' } }];
  // The second change only has the image of a deleted item. Read as a document, it would take the
  // `!` from `id` and `price`.
  const changes = lines({ Metadata, Keys, NewImage: item }, { Metadata, Keys, OldImage: { gone: { S: '' } } });
  expect(await outline(changes, { target: dynamoDbTarget })).toEqual([
    expect.stringMatching(/\{ id! string, price! number, .* \}$/),
  ]);
  // Here `S` holds a number instead of a text, and `Items` stands beside an ordinary field, so
  // neither is a wrapper.
  expect(await outline('{"size": {"S": 1}, "Items": []}')).toEqual([
    'orders { size! object { S! integer }, Items! array }',
  ]);
});

// Some of these texts depend on details of the parsers. `"UUID(1)"` is in quotes and stays a text,
// although the same word without quotes is a literal. `__proto__` must arrive as an ordinary key.
// In the YAML stream, `<<` copies `x` into `b`, which the second document lacks, so `b` is
// optional.
test.each([
  ['a list', '[{"b": 1}, {"a": true, "b": null}]', readJson, 'orders { b integer|null, a boolean }'],
  [
    'literals of the shell',
    '{"n": Long(5), /* new */ "at": ISODate("2024-01-02")}',
    readJson,
    'orders { n! integer, at! string }',
  ],
  [
    'what a shell has printed',
    '{\n"n": NumberLong("5"), "t": "UUID(1)"\n}\n/* 2 */\n{\n"n": NumberInt(1), "at": Timestamp(1, 2)\n}',
    readJson,
    'orders { n! integer, t string, at string }',
  ],
  ['entries in any order', '[{"a": [1, "x"]}, {"a": ["x", 1]}]', readJson, 'orders { a! array { integer|string } }'],
  [
    'keys of every object',
    '{"__proto__": 1, "constructor": {}}',
    readJson,
    'orders { __proto__! integer, constructor! object }',
  ],
  [
    'a YAML stream',
    'a: &one { x: 1 }\nb: { <<: *one }\n---\na: { x: 2 }',
    readYaml,
    'orders { a! object { x! integer }, b object { x! integer } }',
  ],
  [
    'an ordered map and a set',
    'a: !!omap [{ x: 1 }, { y: b }]\nb: !!set { p, q }',
    readYaml,
    'orders { a! object { x! integer, y! string }, b! array { string } }',
  ],
])('%s', async (_, text, reader, expected) => {
  expect(await outline(text, {}, reader)).toEqual([expected]);
});

test('a column of bytes has room for the longest value', async () => {
  // The first value has 24 characters of base64 with two of padding, which makes 16 bytes; the
  // second has 2 bytes. `BinData` isn't JSON, so the text takes the lenient way, where the last
  // argument is the content.
  const bytes = '[{ "a": { "$binary": { "base64": "AAAAAAAAAAAAAAAAAAAAAA==" } } }, { "a": BinData(0, "aGk=") }]';
  const { parts } = await read(bytes, { target: exampleTarget });
  expect(parts.collections![0]!.properties).toMatchObject([{ type: 'binary', length: 16 }]);
});

test('moments keep their time of day, and regular expressions their options', async () => {
  const document = {
    at: { $date: '2024-06-01T12:30:00Z' },
    path: { $regularExpression: { pattern: '^/api', options: 'i' } },
  };
  // The slash in the pattern must be escaped in the sample, as it would end the expression
  // otherwise.
  const { parts } = await read(JSON.stringify([document]), { target: mongoDbTarget });
  expect(parts.collections![0]!.properties).toMatchObject([
    { type: 'date', sample: '2024-06-01T12:30:00Z' },
    { type: 'regex', sample: String.raw`/^\/api/i` },
  ]);
});

test.each([
  ['{\n "a": 1,\n "b": ?\n}', readJson, 'invalid JSON file', { line: 3, column: 7 }],
  ['{"a": 1}\n\n{"a": }', readJson, 'invalid ND JSON file', { line: 3, column: 7 }],
  ['a: 1\n b: 2', readYaml, 'invalid YAML file', { line: 1 }],
  ['a: &self [*self]', readYaml, 'invalid YAML file', { line: 1 }],
  ['\n \n', readYaml, 'File is empty', undefined],
  ['[1, 2]', readJson, 'holds no document', undefined],
])('a wrong file gives a sentence and the place: %j', async (text, reader, words, place) => {
  await expect(read(text, {}, reader)).rejects.toMatchObject({
    code: 'UNREADABLE',
    message: expect.stringContaining(words),
    ...(place && { place }),
  });
});

test('the values of documents are known, also many of them and days, since a model may allow only some', async () => {
  // With 250 different values, a limit on how many are remembered would show here.
  const countries = Array.from({ length: 250 }, (_, index) => `country ${index}`);
  const { valuesFound } = await read(lines(...countries.map((country) => ({ country, version: '2024-01-02' }))));
  expect(Object.values(valuesFound ?? {})).toEqual([countries, ['2024-01-02']]);
});

test('what is left out is counted: values that are no documents, and nesting without end', async () => {
  // The number on the second line is skipped as a value with its line, and the 500 nested objects
  // are cut off at some depth. Both must give a warning instead of an error.
  const deep = `${'{"a":'.repeat(500)}1${'}'.repeat(500)}`;
  const { warnings } = await read(`${deep}\n7`, { options: { ndjson: true } });

  expect(warnings).toMatchObject([{ skipped: 'value', place: { line: 2 } }, { skipped: 'object part' }]);
});

test('samples stand where the draft has them, and a format only where the sample keeps it', async () => {
  const text = lines({ n: 5, at: '2024-01-02T03:04:05Z', local: '2024-01-02 03:04:05' }, { n: -7 });
  const fieldsIn = async (dbVersion: string) =>
    (await read(text, { model: { dbVersion } })).parts.collections![0]!.properties!;
  const [n, at, local] = await fieldsIn('draft-04');

  // From 5 and -7, the expected sample is 7. `local` has a blank where `date-time` demands a `T`,
  // so that format would contradict its own sample.
  expect([n!.sample, at!.format, local!.format]).toEqual([7, 'date-time', undefined]);
  // Newer drafts have a list of `examples` in place of the single `sample`.
  expect((await fieldsIn('2020-12'))[0]!.examples).toEqual([7]);
});

test('an object inside of a document may have more fields than the sample has', async () => {
  const [field] = (await read('{"buyer": {"name": "Ann"}}')).parts.collections![0]!.properties!;

  expect(field).toMatchObject({ additionalProperties: true });
});

test('a sample is drawn from all of the file, and is named', async () => {
  const text = lines(...['a', 'b', 'c', 'd'].map((key) => ({ [key]: 1 })));
  const recordSampling = { active: 'absolute', absolute: { value: 2 } };
  const { parts, warnings } = await read(text, { options: { settings: { recordSampling } } });

  // Two of four documents are taken at even distances, the first and the third. Taking the first
  // two would give `a` and `b`.
  expect(outlineParts(parts)).toEqual(['orders { a integer, c integer }']);
  expect(warnings![0]!.message).toContain('2 of 4');
  // Ten percent of 12,345 is 1234.5, which is rounded up. A full sample of 50,000 is held at
  // 10,000.
  expect(getSampleDocSize(12_345, { active: 'relative', relative: { value: 10 } })).toBe(1235);
  expect(getSampleDocSize(50_000, { active: 'relative', relative: { value: 100 } })).toBe(10_000);
});

test('combined files give one entity, in alphabetical order where that is chosen', async () => {
  // The second file is YAML, although the reader is the one for JSON: combined files may have
  // different notations. `b` is in both and stays required.
  const combining: Reader = (request) =>
    readJson({ ...request, combined: [createTextFile('more.yaml', 'a: x\nb: 2')] });

  expect(await outline('{"b": 1}', { options: { fieldOrder: 'alphabetical' } }, combining)).toEqual([
    'orders { a string, b! integer }',
  ]);
});

test('a broken file among those to combine is named, and the others are read', async () => {
  const combined = [createTextFile('broken.json', '{"a": 1,,}'), createTextFile('more.json', '{"c": 2}')];
  const { parts, warnings } = await read('{"b": 1}', {}, (request) => readJson({ ...request, combined }));

  // Nothing of the broken file is used, not even `a`, which stands before the error. `b` and `c`
  // are optional, since each is in one of the two files that could be read.
  expect(outlineParts(parts)).toEqual(['orders { b integer, c integer }']);
  expect(warnings).toMatchObject([{ skipped: 'file', place: { file: 'broken.json', line: 1 } }]);
});

test('keys that are data become a pattern field, if the person agrees', async () => {
  // Number keys match a known pattern for ids, and `stop1` and `stop2` differ only in their
  // number. `get` and `put` have the same content, but differ in two letters where keys of three
  // letters may differ in one, so they stay apart.
  const text = JSON.stringify({
    '<i>': { 17: 'a', 18: 'b' },
    stop1: { x: 1 },
    stop2: { x: 2 },
    get: { x: 1 },
    put: { x: 1 },
  });
  const questions: Question[] = [];
  // `push` returns the new length, which is above zero, so each question is recorded and answered
  // with yes.
  const asking: Reader = (request) => readJson({ ...request, ask: async (question) => questions.push(question) > 0 });

  expect(await outline(text, {}, asking)).toEqual([
    'orders { <i>! object { ^[0-9]+$ string }, ^stop[0-9]+$ object { x! integer }, get! object { x! integer }, put! object { x! integer } }',
  ]);
  // Without anyone to ask, the keys stay as they are.
  expect((await outline(text))[0]).toContain('stop1! object');

  await read('{"<i>": {"1": 1, "2": 2}}', {}, asking);
  // Keys come from the file and are shown as markup, so their angle brackets have to be escaped.
  expect(questions.at(-1)!.markup).toContain('<b>orders.&#60;i&#62;</b>');
});

test('normalization makes entities of documents and arrays', async () => {
  const text = JSON.stringify({ id: 'a', address: { city: 'x' }, lines: [{ count: 1 }], tags: [1, 'new'] });

  // The object gets an entity of its own that `orders` points to with `address_id`. For arrays the
  // reference goes the other way: each entry has an `orders_id`, with the type `varchar` of the
  // given `id`. Keys that the documents don't have are added as `bigint`.
  expect(await outline(text, { target: exampleTarget, options: { normalization: true } })).toEqual([
    'orders { id!* varchar, address_id! bigint }',
    'address { id!* bigint, city! varchar }',
    'lines { id!* bigint, count! int, orders_id varchar }',
    'tags { id!* bigint, tags varchar, orders_id varchar }',
    'orders.address_id -> address.id (1)',
    'lines.orders_id -> orders.id (n)',
    'tags.orders_id -> orders.id (n)',
  ]);
});

test('where a record has all its fields, what may be missing may be null', async () => {
  const target = { ...jsonTarget, featuresConfigJSON: { reverseMissedJsonPropertyAsNull: true } };

  // The second document lacks `b` and `c`. A plain value takes `null` as one more type, but an
  // object becomes a choice between two variants of the field.
  expect(await outline(lines({ a: 1, b: 'x', c: { d: 1 } }, { a: 1 }), { target })).toEqual([
    'orders { a! integer, b! null|string, oneOf { object { c! null }, object { c! object { d! integer } } } }',
  ]);
});

// The number of digits in a fraction selects the format: three, six, or nine places for the seven
// given. Without a fraction, the `Z` isn't in the format. A day that doesn't exist and a duration
// without parts give nothing.
test.each([
  ['2019-11-28T17:45:09.250Z', 'YYYY-MM-DD hh:mm:ss.nnnZ'],
  ['2019-11-28 17:45:09.250480+01:00', 'YYYY-MM-DD hh:mm:ss.nnnnnnZ'],
  ['2019-11-28T17:45:09.2504809', 'YYYY-MM-DD hh:mm:ss.nnnnnnnnn'],
  ['2019-11-28T17:45:09Z', 'YYYY-MM-DD hh:mm:ss'],
  ['2019-02-30', undefined],
  ['pt5m', 'PnYnMnDTnHnMnS'],
  ['PT', undefined],
  ['17:45:09.2504', 'hh:mm:ss'],
  ['17:45:09.25048097', undefined],
])('%s is written as %s', (text, format) => {
  expect(detectDateTimeFormat(text)?.format).toBe(format);
});
