/*
 * Checks which sizes columns get when their source names none, and when a size or type that the
 * model has survives another import. Most tests merge a small source into a model, change some
 * fields as a person might, and merge or follow keys again. The results are mostly compared as
 * column types in the DDL written for the example target, so that sources as different as Mermaid
 * and XSD can be held against one script.
 */
import { expect, test } from 'vitest';
import { isEqual } from '../../common/records.ts';
import { mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { pick } from '../../model/objects.ts';
import { applyDiscovery } from '../../modelling/discovery/applyDiscovery.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { followKeyTypes } from '../../modelling/relationships/followKeys.ts';
import { joinFields } from '../../modelling/relationships/joinFields.ts';
import { modelOfDdl, writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { mergeFile, mergeOrder, readOrder } from '../../testing/mergeFile.ts';
import { readText } from '../../testing/readText.ts';
import { readMermaid } from '../mermaid/readMermaid.ts';
import { readMongoose } from '../mongoose/readMongoose.ts';
import type { Reader } from '../reading/reader.ts';
import { readXsd } from '../xsd/readXsd.ts';
import type { ImportFormat } from './formats.ts';

/**
 * The path depends on the format alone, so a second call with the model of the first one reads a
 * newer state of the same file.
 */
const merge = async (reader: Reader, format: ImportFormat, text: string, model = getEmptyModel(target)) => {
  const path = `order.${format}`;
  const result = await readText(reader, { text, target, path, options: { normalization: true } });
  return mergeFile(target, model, { path, format, result });
};

/**
 * Reads the types back from the script: a line with `[_id] VARCHAR(900)` gives `id:
 * 'VARCHAR(900)'`. The underscore is dropped so that the `_id` of Mongoose compares with the `id`
 * of the others. Columns of all tables go into one record, where a later one of the same name
 * would win.
 */
const listTypes = async (model: Model): Promise<Readonly<Record<string, string>>> => {
  const columns = (await writeDdl(model)).matchAll(/^\t\[_?(\w+)\] (\w+(?:\([\w,]+\))?)/gm);
  return Object.fromEntries([...columns].map(([, name, type]) => [name, type]));
};

const element = (name: string, type: string) => `<xs:element name="${name}" type="xs:${type}"/>`;
const nested = (name: string, content: string) =>
  `<xs:element name="${name}"><xs:complexType><xs:sequence>${content}</xs:sequence></xs:complexType></xs:element>`;
const xsd = `<xs:schema xmlns:xs="http://www.w3.org/2001/XMLSchema">
  ${nested('order', element('id', 'ID') + element('note', 'string') + nested('line', element('price', 'decimal') + element('scan', 'base64Binary')))}
</xs:schema>`;
/**
 * What is given comes after the type and can replace it: `{ type: 'number' }` makes the note a
 * number, and `{}` leaves a plain text.
 */
const schema = (note: object) => ({
  $schema: 'http://json-schema.org/draft-07/schema#',
  type: 'object',
  properties: { note: { type: 'string', ...note } },
});

/**
 * Each source is a function, so that it is read within its own test.
 */
const sources: readonly (readonly [string, () => Promise<Model>])[] = [
  [
    'Mermaid',
    () =>
      merge(
        readMermaid,
        'mermaid',
        'erDiagram\n order {\n varchar id PK\n string note\n decimal price\n bytea scan\n }',
      ),
  ],
  ['XSD', () => merge(readXsd, 'xsd', xsd)],
  [
    'Mongoose',
    () => merge(readMongoose, 'mongoose', 'new Schema({ _id: String, note: String, price: Decimal128, scan: Buffer })'),
  ],
  ['JSON Schema', () => mergeOrder(target, getEmptyModel(target), schema({}))],
  ['documents', () => mergeOrder(target, getEmptyModel(target), { note: 'a' })],
];

test.each(sources)('a type without a size gets the same one from %s as from a script', async (_, read) => {
  const script = 'CREATE TABLE t (id varchar PRIMARY KEY, note varchar, price decimal, scan bytea);';
  const expected = await listTypes(await modelOfDdl(script, 'postgres'));
  // The sizes are written out here, so that the script itself is checked before anything is
  // compared with it. The key has 900 where the other text has MAX.
  expect(expected).toEqual({
    id: 'VARCHAR(900)',
    note: 'VARCHAR(MAX)',
    price: 'DECIMAL(38,10)',
    scan: 'VARBINARY(MAX)',
  });
  // The script is the side that may have more: a JSON Schema brings only the note, but each column
  // that a source does have needs the type of the script.
  expect(expected).toMatchObject(await listTypes(await read()));
});

// Each row has a target, the type that the note gets in the model, the content that is read
// afterwards, and whether the type outlasts it.
test.each([
  [polyglotTarget, { type: 'numeric', childType: 'number' }, { note: 19.9 }, true],
  [mongoDbTarget, { type: 'objectId' }, schema({ pattern: '^[a-fA-F0-9]{24}$' }), true],
  [mongoDbTarget, { type: 'date' }, schema({ format: 'date-time' }), true],
  [mongoDbTarget, { type: 'numeric', mode: 'decimal128' }, schema({ type: 'number' }), true],
  // These say something else, and could have said the same.
  [mongoDbTarget, { type: 'date' }, schema({}), false],
  [mongoDbTarget, { type: 'objectId' }, schema({ type: 'number' }), false],
  [mongoDbTarget, { type: 'string' }, schema({ type: 'objectId' }), false],
])('a source that has no word for a type leaves it as it is (%#)', async (ofModel, type, content, isKept) => {
  const read = await mergeOrder(ofModel, getEmptyModel(ofModel), { note: 'a' });
  const known = mapFields(read, (field): Field => (field.name === 'note' ? { ...field, ...type } : field));
  // The type was set by hand after the first merge. With empty `quorvelanMeta`, the model also
  // goes into the second merge without anything that was kept there.
  const { collections } = await mergeOrder(ofModel, { ...known, quorvelanMeta: {} }, content);
  const note = collections?.[0]?.properties?.find(({ name }) => name === 'note');

  // Only the keys of the given type are compared, so other properties of the note don't matter.
  expect(isEqual(pick(note!, Object.keys(type)), type)).toBe(isKept);
  // A type that stays must not get the format or pattern by which the schema described it, such as
  // `date-time` beside `date`.
  expect(isKept && (note?.['format'] ?? note?.['pattern'])).toBeFalsy();
});

test('a column keeps its size until its source takes one back', async () => {
  const resize = (model: Model, length: number) =>
    mapFields(model, (field): Field => (field.name === 'note' ? { ...field, length, hasMaxLength: false } : field));
  const unsized = await mergeOrder(target, getEmptyModel(target), schema({}));
  const limited = await mergeOrder(target, getEmptyModel(target), schema({ maxLength: 20 }));
  // Nobody has chosen the size that such a column gets.
  const told = [unsized, resize(unsized, 40)].map((model) => readOrder(target, model, schema({ maxLength: 20 })));
  // Going from no size to 20 replaces nothing, but going from 40 to 20 is reported.
  expect((await Promise.all(told)).map(({ replaced }) => replaced.length)).toEqual([0, 1]);
  // The same schema without a length is merged into all three. It never said 255 or 40, so these
  // stay, but it did say 20, and leaving that out takes it back.
  const notes = [resize(unsized, 255), resize(unsized, 40), limited].map(async (model) =>
    listTypes(await mergeOrder(target, model, schema({}))),
  );
  expect(await Promise.all(notes)).toEqual([
    { note: 'VARCHAR(255)' },
    { note: 'VARCHAR(40)' },
    { note: 'VARCHAR(MAX)' },
  ]);
});

test('a new column that refers to an older key has its size', async () => {
  const customer = 'erDiagram\n customer {\n varchar id PK\n }';
  // The file says only `varchar`, so the 36 can come from nowhere but the model.
  const first = mapFields(await merge(readMermaid, 'mermaid', customer), (field) => ({ ...field, length: 36 }));
  const orders = ' order {\n varchar customer FK\n }\n customer ||--o{ order : places';
  const model = await merge(readMermaid, 'mermaid', `${customer}\n${orders}`, first);

  expect(await listTypes(model)).toEqual({ id: 'VARCHAR(36)', customer: 'VARCHAR(36)' });
});

test('a text of any length that becomes a key gets a length, and so do the columns that refer to it', async () => {
  const customers = await mergeOrder(target, getEmptyModel(target), { id: 'a', parent: 'b', note: 'c' });
  const [{ id: table, properties = [] }] = customers.collections as readonly [Entity];
  const [id, parent]: readonly IdPath[] = properties.map((field) => [table, field.id]);
  // The table refers to itself: `parent` is the child column of `id`.
  const relationship = joinFields({ target, model: customers, parentField: [id!], childField: [parent!] })[0]!;
  const model = await applyDiscovery({
    target,
    model: customers,
    keyPaths: [id!],
    relationships: [relationship],
    breathe: async () => {},
  });

  // Only `id` becomes a key. `parent` gets 900 because it has to match the column it refers to,
  // and `note` has no part in either.
  expect(await listTypes(model)).toEqual({ id: 'VARCHAR(900)', parent: 'VARCHAR(900)', note: 'VARCHAR(MAX)' });
});

test('a text of any length that a person puts into an index gets a length, unless it is one of whole columns', async () => {
  const model = await mergeOrder(target, getEmptyModel(target), { note: 'a', remark: 'b' });
  const index = (indxType: string, field?: Field) => ({ indxType, indxKey: [{ keyId: field?.id }] });
  const addIndexes = (entity: Entity): Entity => {
    const [note, remark] = entity.properties ?? [];
    return { ...entity, Indxs: [index('Index', note), index('Columnstore', remark)] };
  };
  const edited = { ...model, collections: model.collections?.map(addIndexes) };
  // The second argument is the model before the edit, in which neither column had an index.
  const indexed = followKeyTypes({ target, model: edited }, model).model;
  const types = { note: 'VARCHAR(900)', remark: 'VARCHAR(MAX)' };
  expect(await listTypes(indexed)).toEqual(types);

  // The flag alone turns the note back into MAX in the script, although its index is still there.
  // Following the keys once more, now with the indexed model as the earlier one, gives it the 900
  // again.
  const unlimited = mapFields(indexed, (field) => ({ ...field, hasMaxLength: true }));
  expect(await listTypes(unlimited)).toEqual({ ...types, note: 'VARCHAR(MAX)' });
  expect(await listTypes(followKeyTypes({ target, model: unlimited }, indexed).model)).toEqual(types);
});
