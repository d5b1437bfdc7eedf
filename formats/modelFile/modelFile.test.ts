/*
 * Sends documents through writing and reading, and checks that a document survives the way there
 * and back, that what others keep in a file stays, and that damage is repaired, named or refused
 * with a sentence. A test turns a document into text, often changes the parsed file as a person, a
 * tool or git would, and reads it again. Documents have their keys as in memory, files have GUID
 * for id and id for schemaId, so a fixture must use the keys of its side. The tests share one shop
 * and change copies of it.
 */
import { describe, expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { applicationVersion } from '../../config/applicationVersion.ts';
import { builtInRegistry } from '../../config/registry/targetRegistry.ts';
import { dynamoDbTarget, jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { turnEntityIntoReference } from '../../modelling/edits/entityReferences.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { getField } from '../../modelling/items/newFields.ts';
import { emptyLayout, type ErdBox } from '../../model/layout.ts';
import { shopLayout, shopModel } from '../../testing/exampleShop.ts';
import { omit } from '../../model/objects.ts';
import { findFaults } from '../../testing/invariants.ts';
import type { Document } from '../../model/document.ts';
import { writeIdKeys } from './idKeys.ts';
import { findModelName, isModelText } from './modelKinds.ts';
import { keepTexts, type KnownEntries } from './parseEntries.ts';
import { parseModelFile } from './parseModelFile.ts';
import { createItemPrinter, printItemsAhead, printModel } from './printModel.ts';
import { readModelFile, readModelInSlices } from './readModelFile.ts';
import { prepareModelContentForSave, printModelInChunks } from './writeModelFile.ts';

const shop: Document = { model: { ...shopModel, dbVendor: 'MongoDB' }, layout: shopLayout };

const write = (document: Document, target: TargetConfigs = mongoDbTarget): string =>
  prepareModelContentForSave({ document, target, applicationVersion: '0.1.0' });

/**
 * Accepts a text or a parsed file, so that a test can change a file as an object. A refusal is
 * thrown with its message, which then shows up as the reason why the test failed.
 */
const read = (file: string | object, registry = builtInRegistry): Document => {
  const reading = readModelFile(typeof file === 'string' ? file : JSON.stringify(file), registry);
  if (reading.kind !== 'document') throw new Error(reading.message);
  return reading.document;
};

const writeFile = (document: Document): Record<string, unknown> => JSON.parse(write(document));

test('opening what was saved gives an equal document', () => {
  expect(read(write(shop))).toEqual(shop);
});

test('entries that nobody has changed keep the text of their file where they are merged, and only there', () => {
  const asWritten = write(shop);
  // Given a string, replace changes the first match only, so a single entity gets a second space
  // after its key. Printing writes one space there, so the second can only survive if the entry's
  // old text is used again.
  const byHand = asWritten.replace('"collectionName": ', '"collectionName":  ');
  const writeAgain = (text: string, { change = (document: Document) => document, isMerged = true } = {}): string => {
    const known: KnownEntries = new Map();
    const reading = atOnce(readModelInSlices(text, builtInRegistry, { known }));
    // Reading fills the map, but write gets no hold of it. Only keepTexts makes the texts
    // available to printing, so it has to run between the two.
    if (isMerged) keepTexts(known);
    return reading.kind === 'document' ? write(change(reading.document)) : reading.message;
  };
  expect(byHand).not.toBe(asWritten);
  expect(writeAgain(byHand)).toBe(byHand);
  expect(writeAgain(byHand, { isMerged: false })).toBe(asWritten);
  // With other line breaks the kept texts aren't used: the result has neither the carriage returns
  // nor the second space.
  expect(writeAgain(byHand.replaceAll('\n', '\r\n'))).toBe(asWritten);

  // Every entity gets a new description, so no old text of an entity may be used, not even the one
  // with the second space.
  const describe = ({ model, layout }: Document): Document => {
    const collections = model.collections?.map((entity) => ({ ...entity, description: 'new' }));
    return { layout, model: { ...model, collections } };
  };
  expect(writeAgain(byHand, { change: describe })).toBe(write(describe(shop)));
});

test('an entity that refers to a definition names it as other programs expect', () => {
  const { id, definitions } = shopModel;
  // A path by ids leads from the model through its block of definitions to the definition. The
  // file has the same path by names as well, once as $ref and once as refNamePath.
  const refIdPath = [id, definitions!.id, definitions!.properties![0]!.id];
  const editing = { target: mongoDbTarget, model: shop.model };
  const model = turnEntityIntoReference(editing, { entityId: 'orders', refIdPath, refType: 'model' });
  const [, orders] = writeFile({ ...shop, model })['collections'] as readonly Record<string, unknown>[];
  expect(orders).toMatchObject({
    $ref: orders!['refNamePath'],
    refNamePath: expect.stringMatching('^#model/definitions/'),
  });
  expect(read(write({ ...shop, model })).model.collections).toEqual(model.collections);
});

test('a file that nobody could open for its length goes without its indentation, or isn’t written', () => {
  const request = { document: shop, target: mongoDbTarget, applicationVersion: '0.1.0' };
  // The limit is one character below the full length, so the indentation has to go. The name must
  // still be found in the shorter text, which has no spaces at the start of its lines.
  const chunks = printModelInChunks(request, write(shop).length - 1);
  expect(read(chunks.join(''))).toEqual(shop);
  expect(findModelName(chunks.join(''))).toBe('Shop');
  // One character less than the text without indentation is more than can be saved, so printing
  // throws instead of returning a text that can't be opened.
  expect(() => printModelInChunks(request, chunks.join('').length - 1)).toThrow('too large for one file');
});

test('a document with definitions of its own is printed one by one, and reads as if it were printed at once', async () => {
  // The names of the first two look like parts of the file, so a printer that searched its own
  // text for the place of the definitions would stop at the wrong one. The default is beyond the
  // integers that a JavaScript number holds exactly.
  const properties = ['"definitions": {', '\n"properties": []', 'total'].map((name, index) => ({
    id: `own-${index}`,
    name,
    type: 'numeric',
    default: '9223372036854775807',
    definitions: { id: `inner-${index}`, properties: [{ id: `deep-${index}`, name: 'deep', type: 'string' }] },
  }));
  // The keys stand in an unusual order on purpose: notes has an empty list of properties before
  // the real one, and last follows it. Both have to keep their places when the definitions are put
  // in one by one.
  const definitions = { notes: { properties: [] }, id: 'own', type: 'definitions' as const, properties, last: [] };
  const entity = { collectionName: 'orders', id: 'orders', properties: [], definitions, comment: 'after them' };
  const model = { ...getEmptyModel(mongoDbTarget), collections: [entity] };

  let inThisStep = 0;
  let atMost = 0;
  // The callback sees each item before it is printed. It adds up the definitions it was given
  // since the last pause, and atMost keeps the highest sum. For the entity itself, the definitions
  // inside of its block count.
  const printer = createItemPrinter((item) => {
    const isItem = item.id === entity.id;
    inThisStep += (isItem ? item.definitions?.properties : item.properties)?.length ?? 0;
    atMost = Math.max(atMost, inThisStep);
    return item;
  });
  // The last argument is the pause between two steps, and sets the sum back to zero. A result of 1
  // means that no step had to deal with two definitions, so that a long block can't hold up the
  // window.
  await printItemsAhead(model, printer, async () => void (inThisStep = 0));
  expect(atMost).toBe(1);

  const text = printModel(model, printer).join('');
  // The default is printed as a number without quotes. JSON.parse would round it, and printing it
  // again would give 9223372036854776000, so it gets quotes before the texts are compared.
  const quoted = text.replaceAll(/: (9223372036854775807)/g, ': "$1"');
  expect(quoted).toBe(JSON.stringify(JSON.parse(quoted), null, 4));
  const [printed] = JSON.parse(quoted).collections;
  expect(printed).toEqual(writeIdKeys(entity));
  // The comparison above ignores the order of keys, so the order needs a check of its own.
  expect(Object.keys(printed.definitions)).toEqual(['notes', 'GUID', 'type', 'properties', 'last']);
  expect(Object.keys(JSON.parse(quoted).idToNameHashTable)).toEqual(
    expect.arrayContaining(['orders', 'own-0', 'deep-0', 'own-2', 'deep-2']),
  );
});

test.each([{}, { x: Number.NaN, y: Number.NaN }])(
  'a box with the place %j goes to the others of its container',
  (place) => {
    const [first, ...others] = shopLayout.erd;
    // Without x and y the keys are missing in the file, and NaN is written as null. Reading has to
    // treat both as a broken position.
    const layout = { ...shopLayout, erd: [{ ...omit(first!, ['x', 'y']), ...place } as ErdBox, ...others] };
    const { erd } = read(write({ ...shop, layout })).layout;

    // The box goes to the corner of the rectangle around the remaining boxes of its container,
    // which begins 64 to the left of and above the first of them.
    expect(erd[0]).toMatchObject({ x: others[0]!.x - 64, y: others[0]!.y - 64 });
  },
);

test('a JSON model keeps the types of its fields, though its file names them plainly', () => {
  // An integer, for example, is numeric with the childType integer in memory, and has the type
  // integer in the file. Opening has to find the family again from the childType.
  const types = ['string', 'number', 'integer', 'object', 'array', 'boolean', 'null'];
  const properties = types.map((type) => ({ ...getField({ target: jsonTarget, type }), name: type }));
  const model = { ...getEmptyModel(jsonTarget), collections: [{ id: 'order', collectionName: 'order', properties }] };
  const document = read(write({ model, layout: emptyLayout }, jsonTarget));

  expect(document.model.collections).toEqual(model.collections);
  // This saves what was read, not the model from above, so the plain names also have to come back
  // after an opening.
  const [entity] = JSON.parse(write(document, jsonTarget)).collections;
  expect(entity.properties.map(({ type }: { type: string }) => type)).toEqual(types);
});

test('a string of a DynamoDB model names its type in the file, whoever made it', () => {
  const properties = [{ id: 'name', name: 'name', type: 'string' }];
  const model = {
    ...getEmptyModel(dynamoDbTarget),
    collections: [{ id: 'order', collectionName: 'order', properties }],
  };
  const [entity] = JSON.parse(write({ model, layout: emptyLayout }, dynamoDbTarget)).collections;
  expect(entity.properties[0]).toMatchObject({ type: 'string', childType: 'string' });
});

test('what other tools keep in a file stays there', () => {
  // The owner has both an id and a GUID, which trade names on the way into memory and have to get
  // them back on the way out. The version 7 must not give way to the one that this application
  // writes.
  const file = {
    ...writeFile(shop),
    owner: { id: 'the schema of the owner', GUID: 'owner', team: ['data'] },
    settings: { ...(writeFile(shop)['settings'] as object), theme: 'print' },
    persistenceSchemaVersion: '7',
  };
  expect(writeFile(read(file))).toEqual(file);
});

test('a name that would change what a record is stays a name', () => {
  // The key is put into the text, since in an object literal it would set the prototype instead of
  // adding a member. The id inside of it shows that its value is renamed and printed like any
  // other.
  const text = write(shop).replace('"modelName": "Shop"', '"modelName": "Shop",\n"__proto__": { "id": "x" }');
  expect(write(read(text))).toContain('"__proto__": {\n        "id": "x"');
});

test('ids are told apart by their keys, whatever values say', () => {
  // The last key begins with a quote, so the file has "\"id": in it. Without a look at the
  // backslash before the inner quote, the end of this key would pass for the key id and be
  // renamed. The description has the same words within a value.
  const street = { id: 'street', schemaId: '#street', description: '{ "id": 1, "GUID": 2 }', '"id': 'no id' };
  const collections = [{ collectionName: 'customers', ...street }];
  const text = write({ model: { ...getEmptyModel(mongoDbTarget), collections }, layout: emptyLayout });
  expect(JSON.parse(text).collections[0]).toMatchObject({ GUID: 'street', id: '#street' });
  expect(read(text).model.collections).toEqual(collections);
});

test('what was copied by hand in a file gets ids of its own, the same at each opening', () => {
  const { collections, ...file } = JSON.parse(write(shop));
  const [customers, orders] = collections;
  // The ids now stand twice at two levels: a field is copied within the entity, and the entity is
  // there three times.
  const copied = { ...orders, properties: [...orders.properties, { ...orders.properties[0], name: 'copied' }] };
  const open = () => read({ ...file, collections: [customers, copied, copied, copied] });
  const { model, layout } = open();
  // The first of several equal ids keeps it, so links to the original still hold. The slice leaves
  // out the copied field, which gets another id.
  expect(model.collections?.[1]?.properties?.slice(0, -1)).toEqual(shop.model.collections?.[1]?.properties);
  expect(findFaults(model, layout)).toEqual([]);
  // Ids drawn at random would differ here, and each opening would make a change that nobody has
  // made.
  expect(open()).toEqual({ model, layout });
});

test('rows of indexes that were written or copied by hand can be told apart', () => {
  const { collections, ...file } = JSON.parse(write(shop));
  const indexes = [{ name: 'a' }, { name: 'b' }, { GUID: 'x', name: 'c' }, { GUID: 'x', name: 'd' }];
  const { model } = read({ ...file, collections: [{ ...collections[0], indexes }, ...collections.slice(1)] });
  const rows = model.collections?.[0]?.indexes as readonly { readonly id: string; readonly name: string }[];
  expect(rows.map(({ name }) => name)).toEqual(['a', 'b', 'c', 'd']);
  // Rows without an id all count as one entry, so two of them would already make the set too
  // small.
  expect(new Set(rows.map(({ id }) => id || 'none')).size).toBe(4);
  expect(rows[2]?.id).toBe('x');
});

test('git finds a model by its text', () => {
  expect(isModelText(write({ model: getEmptyModel(mongoDbTarget), layout: emptyLayout }))).toBe(true);
});

test('a copy under another id refers to itself by that id', () => {
  const relationship = { id: 'r', name: 'r', parentField: [['shop', 'definitions', 'money']] };
  const model = { ...shopModel, relationships: [relationship] };
  const request = { document: { model, layout: shopLayout }, target: mongoDbTarget, applicationVersion: '0.1.0' };
  // The file gets an id other than the model's. Paths into the model's own definitions begin with
  // its id, and would lead into the original if they kept it.
  const copy = JSON.parse(prepareModelContentForSave({ ...request, fileId: 'copy' }));
  expect([copy.GUID, copy.relationships[0].parentField]).toEqual(['copy', [['copy', 'definitions', 'money']]]);
});

test('an id that was made by hand changes only where it is the id', () => {
  // The model's id is as short as a value that anybody might type, so it also occurs as a name and
  // in an enum. Only the start of a path stands for the model: ['1', '2', '4'] becomes ['copy',
  // '2', '4'], while ['e', '1'] ends with the same text and stays.
  const field = { id: 'f', name: '1', type: 'string', enum: ['1', '2'], refIdPath: ['1', '2', '3'] };
  const definition = {
    id: '3',
    type: 'string',
    definitionRefs: [
      ['e', '1'],
      ['1', '2', '4'],
    ],
  };
  const model = {
    ...shopModel,
    id: '1',
    collections: [{ id: 'e', collectionName: 'e', properties: [field] }],
    definitions: { id: '2', properties: [definition] },
  };
  const request = { document: { model, layout: shopLayout }, target: mongoDbTarget, applicationVersion: '0.1.0' };
  expect(JSON.parse(prepareModelContentForSave({ ...request, fileId: 'copy' }))).toMatchObject({
    GUID: 'copy',
    collections: [{ properties: [{ name: '1', enum: ['1', '2'], refIdPath: ['copy', '2', '3'] }] }],
    definitions: {
      properties: [
        {
          definitionRefs: [
            ['e', '1'],
            ['copy', '2', '4'],
          ],
        },
      ],
    },
  });
});

test('properties of a model that nobody here knows are saved as they came', () => {
  // In a list of items, a record in the place of properties would be damage. The search for damage
  // only enters the lists it knows, so extras may have its own form.
  const own = { databaseName: 'shop_db', extras: [{ properties: { a: {} } }] };
  const document = read({ ...writeFile(shop), appTarget: 'JSON', ...own });
  expect(JSON.parse(write(document, jsonTarget))).toMatchObject({ modelName: 'Shop', ...own });
});

test('a model whose plugin is missing can be read all the same', () => {
  // This reads without a registry, so no target is there to adapt the model, and the document
  // still has to be complete with its layout.
  expect(parseModelFile(JSON.stringify({ ...writeFile(shop), appTarget: 'OTHER' }))).toEqual({
    applicationVersion: expect.any(String),
    kind: 'document',
    document: { ...shop, model: { ...shop.model, appTarget: 'OTHER' } },
  });
});

test('opening leaves what the relationships don’t settle as it was saved', () => {
  const { collections: [customers, orders] = [], relationships: [places] = [] } = shopModel;
  const chosen = { foreignCollection: 'orders', relationshipType: 'Foreign Master' };
  // The field names again before places, while the model has the two relationships in the other
  // order. Both orders are sound, so opening must neither sort the list nor replace the chosen
  // type.
  const key = { ...customers!.properties![0]!, ...chosen, childRelationships: ['again', 'places'] };
  const model = {
    ...shop.model,
    collections: [{ ...customers!, properties: [key] }, orders!],
    relationships: [places!, { ...places!, id: 'again', name: 'again' }],
  };
  expect(read(write({ model, layout: shopLayout })).model).toEqual(model);
});

test('definitions know the entities and graph connections that refer to them', () => {
  const reference = { type: 'reference', refType: 'model', ref: 'money', refIdPath: ['shop', 'definitions', 'money'] };
  const { definitions } = read({
    ...writeFile(shop),
    relationships: [],
    collections: [{ GUID: 'prices', collectionName: 'prices', ...reference }],
    graphConnections: [{ GUID: 'pays', properties: [{ GUID: 'sum', ...reference }] }],
  }).model;
  // A path ends at whatever refers to the definition. An entity that is a reference itself gives a
  // path with one id, a field gives one with its owner first.
  expect(definitions?.properties?.[0]?.definitionRefs).toEqual([['prices'], ['pays', 'sum']]);
});

test('data of relationships stands on them in the file, and apart from them in the window', () => {
  const graphTarget = { ...mongoDbTarget, featuresConfigJSON: { relationships: { hasData: true } } };
  const properties = [{ id: 'since', name: 'since', type: 'date' }];
  const connection = { id: 'places', name: 'places', bucketId: 'sales', properties };
  const [places] = shop.model.relationships ?? [];
  const again = { id: 'again', name: 'again' };
  const place = { x: 0, y: 0, width: 240, height: 100 };
  // The connections stand in the other order than their relationships, and one has an empty list
  // of fields. Both facts have to survive: an empty list still counts as data, and connections
  // keep the order they have in the file.
  const document: Document = {
    model: {
      ...shop.model,
      relationships: [places!, { ...places!, ...again, parentField: [], childField: [] }],
      graphConnections: [{ ...again, properties: [] }, connection],
    },
    layout: { ...shopLayout, erd: [...shopLayout.erd, { id: 'places', ...place }, { id: 'again', ...place }] },
  };
  const text = write(document, graphTarget);

  expect(JSON.parse(text).relationships[0].properties).toEqual([{ GUID: 'since', name: 'since', type: 'date' }]);
  // Whether relationships have data is a feature of the target, so reading needs the same changed
  // target as writing, under the key that the model names.
  expect(read(text, new Map([['MONGODB', graphTarget]]))).toEqual(document);
});

describe('a sentence says why a file can’t be opened', () => {
  const file = writeFile(shop);
  // The sentences go from files that are no model at all to models with a damaged part. For the
  // latter the place is given by names, so that a person can find it in the file.
  test.each([
    ['empty', ' \n', 'The file is empty.'],
    ['cut off', write(shop).slice(0, 2000), 'The file is not valid JSON'],
    ['left to Git LFS', 'version https://git-lfs.github.com/spec/v1\noid sha256:4d7a\nsize 12\n', 'Install Git LFS'],
    ['any data', '[{ "customer": 1 }]', 'not a Quorvelan-compatible file'],
    ['a JSON Schema', '{ "$schema": "https://json-schema.org/schema" }', 'not a Quorvelan-compatible file'],
    ['a list that is none', JSON.stringify({ ...file, collections: { first: {} } }), '“collections” should be a list'],
    [
      'fields that are no list',
      JSON.stringify({ ...file, collections: [{ collectionName: 'orders', properties: { a: 1 } }] }),
      '“collections/orders/properties” should be a list',
    ],
    [
      'names in place of fields',
      JSON.stringify({ ...file, collections: [{ collectionName: 'orders', properties: ['total'] }] }),
      '“collections/orders/properties” should be a list of objects',
    ],
  ])('%s', (_case, text, sentence) => {
    const message = expect.stringContaining(sentence);
    expect(readModelFile(text, builtInRegistry)).toMatchObject({ kind: 'problem', message });
  });
});

test('a model of a newer application has to wait for that', () => {
  const readWith = (version: string) =>
    readModelFile(JSON.stringify({ ...writeFile(shop), applicationInformation: { version } }), builtInRegistry);
  expect(readWith('999.0.0')).toEqual({
    kind: 'problem',
    message: expect.stringContaining('You have to update the application in order to open the model.'),
  });
  // Only a version that is really newer may be refused. A higher last number, such as 1.2.99 after
  // 1.2.3, isn't enough, and a text without the form of a version can't be compared. The pair in
  // the expectation shows which version failed.
  for (const known of [applicationVersion, `${applicationVersion.replace(/\d+$/, '')}99`, '20231104', 'build 1182'])
    expect([known, readWith(known).kind]).toEqual([known, 'document']);
});

test('a model says which plugin it needs', () => {
  const file = writeFile(shop);
  const plugin = { ...mongoDbTarget, plugin: { link: 'MONGODB', name: 'MongoDB', version: '1.2.0' } };
  const readWith = (changes: object) => {
    const reading = readModelFile(JSON.stringify({ ...file, ...changes }), new Map([['MONGODB', plugin]]));
    // Only the first line of a message is compared. A document has no message, which gives false
    // in the second place.
    return [reading.kind, 'message' in reading && reading.message.split('\n')[0]];
  };
  expect(readWith({ appTarget: 'ORACLE', dbVendor: 'Oracle' })).toEqual([
    'missingPlugin',
    'The plugin "Oracle" is not installed, or is disabled. Install or enable it in the plugin manager.',
  ]);
  // The parts of a version have to be compared as numbers: 10 is more than 2, though as a text
  // 1.10.0 comes before 1.2.0.
  expect(readWith({ pluginInformation: { pluginVersion: '1.10.0' } })).toEqual([
    'oldPlugin',
    'The model was created with a newer version of the MongoDB plugin.',
  ]);
  expect(readWith({ pluginInformation: { pluginVersion: '1.2.0' } })[0]).toBe('document');
});

test('a model that an older plugin wrote becomes one of the installed plugin', () => {
  // For an entity that has tblSpace, the rule copies its value to tableSpace and removes the old
  // key. It belongs to version 1.2.0, so it is applied to a file of 1.1.0, but not to one that
  // 1.2.0 has written.
  const rule = { from: { key: 'tblSpace', exist: true }, to: { tableSpace: { source: 'tblSpace' }, tblSpace: null } };
  const adapterConfigJSON = { versions: ['1.2.0'], adapter: { '1.2.0': { modify: { entity: [rule] } } } };
  const plugin = { link: 'MONGODB', name: 'MongoDB', version: '1.2.0' };
  const registry = new Map([['MONGODB', { ...mongoDbTarget, plugin, adapterConfigJSON }]]);
  const collections = [{ GUID: 'customers', collectionName: 'customers', tblSpace: 'fast' }];
  const readWith = (pluginVersion: string) =>
    read({ ...writeFile(shop), collections, relationships: [], pluginInformation: { pluginVersion } }, registry);

  expect(readWith('1.1.0').model.collections).toMatchObject([{ id: 'customers', tableSpace: 'fast' }]);
  expect(readWith('1.2.0').model.collections).toMatchObject([{ id: 'customers', tblSpace: 'fast' }]);
});

test('names that were made wrong by hand are marked', () => {
  const [customers, orders] = writeFile(shop)['collections'] as [object, object];
  const properties = ['total', 'total', 'tax'].map((name) => ({ name, type: 'double' }));
  const buckets = [{ GUID: 'sales', name: 'my sales' }];
  const collections = [customers, { ...orders, properties }];
  const { model } = read({ ...writeFile(shop), buckets, collections, relationships: [] });

  const duplicate = { name: 'duplicate' };
  // Both fields with the same name are marked, not just the second, and the one between them and
  // the end of the list, tax, stays free. A container has its mark in another place, among its
  // notes.
  expect(model.collections?.[1]?.properties?.map(({ error }) => error)).toEqual([duplicate, duplicate, undefined]);
  expect(model.buckets?.[0]?.quorvelanMeta).toEqual({ validationErrors: { name: true } });
});

test('what stands twice or leads nowhere since git has joined two versions by lines is named', () => {
  const field = (name: string) => ({ GUID: name, name, type: 'string' });
  // A shown field refers by ids to what is there now, while $ref keeps the name from when the file
  // was written. If the two arguments differ, the field was renamed on one side of a merge.
  const show = (name: string, now = name) => ({
    ...field(`shown ${name}`),
    type: 'reference',
    refType: 'collectionReference',
    ref: now,
    refIdPath: ['a', now],
    $ref: `#collection/definitions/a/${name}`,
  });
  const relate = (name: string) => ({
    GUID: `to ${name}`,
    name: `to ${name}`,
    parentCollection: 'a',
    parentField: [['a', name]],
    childCollection: 'b',
    childField: [['b', 'own']],
  });
  const index = (name: string) => ({
    GUID: `by ${name}`,
    name: `by ${name}`,
    key: [{ keyId: name, type: 'ascending' }],
  });
  const view = (name: string, ...properties: readonly object[]) => ({
    GUID: name,
    name,
    viewOn: 'a',
    properties,
    pipeline: '[{ $project: { total: 1 } }]',
  });
  // One fault of each kind stands beside a sound counterpart: a field that is there twice, and an
  // index, a relationship and a view that use the missing field gone.
  const file = {
    ...omit(writeFile(shop), ['buckets', 'definitions', 'diagramViews']),
    collections: [
      {
        GUID: 'a',
        collectionName: 'a',
        properties: [field('moved'), field('amount'), field('id'), field('moved')],
        indexes: [index('gone'), index('amount')],
      },
      { GUID: 'b', collectionName: 'b', properties: [field('own')] },
    ],
    relationships: [relate('id'), relate('gone')],
    views: [view('old', show('total', 'amount')), view('lost', show('gone')), view('sound', show('id'))],
  };
  const reading = readModelFile(JSON.stringify(file), builtInRegistry);

  // The view old is named as a whole: its reference leads to amount, but its pipeline still says
  // total. The others have the same pipeline and aren't named for it, since none of their
  // references was called total before.
  expect(reading).toMatchObject({ unsound: ['a.moved', 'a.by gone', 'to gone', 'lost.shown gone', 'old'] });
  expect(readModelFile(write(shop), builtInRegistry)).toMatchObject({ unsound: [] });
});

test.each([5, [5], { name: 5 }, [{ id: 5 }], [{ id: 'a', name: 'b', properties: 5 }]])(
  'what the application notes is left out where it is %j by hand',
  (wrong) => {
    const names = `movedFrom untoldType lostNames keyOrder missingFields formerIds sourceDigests schemaOfType
      validatorOnServer restingDifferences restingRelationships`.split(/\s+/);
    // The last two entries aren't among the notes that are checked. A plugin's own entry stays
    // even with the value 5, which is wrong for all the names above.
    const notes = { ...Object.fromEntries(names.map((name) => [name, wrong])), disableDelete: true, ofAPlugin: 5 };
    const { collections = [], ...others } = shopModel;
    const noted = {
      ...others,
      quorvelanMeta: notes,
      collections: collections.map((each) => ({ ...each, quorvelanMeta: notes })),
    };

    const { model } = read(write({ ...shop, model: noted }));
    // The model and its entities carry the same notes, so both places have to be cleared of them.
    for (const { quorvelanMeta } of [model, ...model.collections!]) {
      expect(quorvelanMeta).toEqual({ disableDelete: true, ofAPlugin: 5 });
    }
  },
);

describe('a damaged model opens sound', () => {
  // The layout is one of the settings, so a file without settings has no position for any box.
  const { settings: _settings, ...withoutLayout } = writeFile(shop);
  const [customers, orders] = writeFile(shop)['collections'] as [object, object];
  const total = { name: 'total', type: 'double' };
  const refIdPath = ['shop', 'definitions', 'money'];
  const priced = { name: 'price', type: 'reference', refType: 'model', ref: 'money', refIdPath };
  // The relationships go as well, since the cases below replace the entities that they join.
  const withoutLinks = { ...withoutLayout, relationships: [] };
  const withCollections = (...collections: readonly unknown[]) => ({ ...withoutLinks, collections });
  // Each case lacks something that the rest of the model relies on, such as an id, an entity or
  // the way back from a definition to its references. None of them is a reason to refuse the file.
  test.each<[string, object]>([
    ['no layout', withoutLayout],
    ['empty entries', { ...withCollections(null, { ...orders, properties: [null, total] }), views: null }],
    ['items without ids', withCollections({ collectionName: 'invoices' }, { collectionName: 'stock' })],
    ['a removed entity', { ...writeFile(shop), collections: [customers] }],
    ['a container that forgot its entities', { ...writeFile(shop), buckets: [{ GUID: 'sales', name: 'sales' }] }],
    ['a definition that forgot who refers to it', withCollections(customers, { ...orders, properties: [priced] })],
    ['fields that forgot their relationships', { ...writeFile(shop), relationships: [] }],
  ])('%s', (_case, file) => {
    const { model, layout } = read({ ...file });
    // Just the rules that hold for every sound model are checked, together with the layout, so a
    // case doesn't fix how the repaired model looks.
    expect(findFaults(model, layout)).toEqual([]);
  });
});
