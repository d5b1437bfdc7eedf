/*
 * Runs mongoDbService against servers that the tests start themselves, from reading databases to
 * applying scripts. The usual round is: startMongoDb gets the databases as plain objects, open
 * connects, readAll returns a model, scriptOf writes a script from it, and apply sends that to the
 * same server or another. Tests then look at the model, at the commands that arrived or at the
 * databases as they are now. With intercept, a test answers a command itself, by a refusal or by
 * silence. "await using" closes in reverse order, so the connection ends before its server.
 */
import { BSONRegExp, DBRef, Double, Long, ObjectId } from 'mongodb';
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../../config/builtInTargets.ts';
import type { ConnectionInfo } from '../../../config/connections/connection.ts';
import { findSchemaViolation } from '../../../formats/modelFile/findSchemaViolation.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import { mapFieldsBelow } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { awkwardName, entity, field, modelOf } from '../../../testing/documentModels.ts';
import { scriptOf } from '../../../testing/scriptOf.ts';
import { refuse, startMongoDb } from '../../../testing/servers/mongoDbServer.ts';
import { openService } from '../../../testing/servers/openService.ts';
import { mongoDbService } from './mongoDbService.ts';
import { readScript } from './readScript.ts';

/**
 * The time limit is in milliseconds. A test that waits for it to pass gives a shorter one, and
 * "more" may add or replace any setting of the connection.
 */
const open = (
  { host, port }: { host: string; port: number },
  more: ConnectionInfo = {},
  queryRequestTimeout = 20_000,
) => openService(mongoDbService, { target, connection: { host, port, ...more }, settings: { queryRequestTimeout } });

/**
 * This id is in three places: as _id of the buyer, in the lines of the order and in its DBRef. The
 * links that are expected rest on that.
 */
const ann = new ObjectId();
/**
 * Builds new objects at each call, so no test depends on what another has done to them. The index
 * names "lines.sku" and "coupon", which the document doesn't have, and "empty" and "system.views"
 * are there to be left out of the model.
 */
const createShop = () => ({
  buyers: { documents: [{ _id: ann, name: 'Ann', visits: Long.fromNumber(3) }] },
  orders: {
    documents: [
      {
        _id: new ObjectId(),
        total: new Double(12),
        note: 'soon',
        lines: [{ by: ann }],
        payer: new DBRef('buyers', ann),
      },
    ],
    options: {
      validator: {
        $jsonSchema: { required: ['total'], properties: { total: { bsonType: 'double', minimum: 1 } } },
        note: { $regex: '/^s/i' },
      },
    },
    indexes: [{ name: 'rare', key: { 'lines.sku': -1, coupon: 1 }, unique: true }],
  },
  totals: { options: { viewOn: 'orders', pipeline: [{ $project: { total: 1 } }] } },
  empty: {},
  'system.views': {},
});

// The fields of "orders" come from three sources that have to be merged: the document gives the
// sample 12, the validator the minimum 1, and the index the fields "sku" and "coupon". "note"
// counts as required although it isn't in the list, because its condition fails without a value.
test('samples, validators, indexes, views and references become a model', async () => {
  await using server = await startMongoDb({ databases: { shop: createShop() } });
  await using database = await open(server);
  const { model, warnings } = await database.readAll({ inferRelationships: true });

  expect(warnings).toEqual([]);
  // toMatchObject compares the length of arrays, so this also shows that "empty" made no
  // collection.
  expect(model.collections).toMatchObject([
    {
      collectionName: 'buyers',
      properties: [{ name: '_id', primaryKey: true }, { sample: 'Ann' }, { mode: 'integer64' }],
    },
    {
      collectionName: 'orders',
      validationLevel: 'Strict',
      indexes: [{ name: 'rare', unique: true, key: [{ type: 'descending' }, { type: 'ascending' }] }],
      properties: [
        { name: '_id' },
        { name: 'total', mode: 'double', minimum: 1, sample: 12, required: true },
        { name: 'note', pattern: '^s', required: true },
        { name: 'lines', required: false, properties: [{ properties: [{ name: 'by' }, { name: 'sku' }] }] },
        { name: 'payer' },
        { name: 'coupon' },
      ],
    },
  ]);
  expect(model.views).toMatchObject([{ name: 'totals', properties: [{ name: '_id' }, { name: 'total' }] }]);
  // A relationship holds a path of ids, which is resolved to the name of the field. "$id" is the
  // part of the DBRef that has the buyer's id.
  expect(
    model.relationships?.map(({ childField }) => getItemByPath(model, childField!.flat() as string[])?.name),
  ).toEqual(['$id', 'by']);
});

// "large" shows "totals", which shows "orders". So viewOn has to be the id of "orders", and the
// stages of "totals" come first, since "large" works on their result.
test('a view of another view shows the collection of that, with the stages of both', async () => {
  const large = { options: { viewOn: 'totals', pipeline: [{ $match: { total: { $gt: 9 } } }] } };
  await using server = await startMongoDb({ databases: { shop: { ...createShop(), large } } });
  await using database = await open(server);
  const { model } = await database.readAll();

  const stages = [{ $project: { total: 1 } }, { $match: { total: { $gt: 9 } } }];
  expect(model.views?.find(({ name }) => name === 'large')).toMatchObject({
    viewOn: model.collections?.find(({ collectionName }) => collectionName === 'orders')?.id,
    pipeline: JSON.stringify(stages),
  });
});

test('the server’s own values come back as they were, and an index that doesn’t is named', async () => {
  // Each value is one that plain JavaScript or JSON would spoil: a date long before 1970, 2^53 +
  // 1, which a double can't hold, and a pattern with a syntax and a flag that RegExp refuses.
  const filter = { at: new Date(-1e13), count: Long.fromString('9007199254740993'), text: new BSONRegExp('a++', 'x') };
  const indexes = [
    { name: 'some', key: { text: 1 }, partialFilterExpression: filter },
    { name: 'near', key: { text: '2dsphere' }, '2dsphereIndexVersion': 2 },
    { name: 'far', key: { text: '2dsphere' }, '2dsphereIndexVersion': 3 },
    { name: 'words', key: { _fts: 'text', _ftsx: 1 }, weights: { '$**': 1 } },
    { name: 'but', key: { '$**': 1 }, wildcardProjection: { text: 0 } },
  ];
  await using server = await startMongoDb({ databases: { shop: { notes: { documents: [{ text: 'a' }], indexes } } } });
  await using database = await open(server);
  const { model, warnings } = await database.readAll();

  // A text index and a wildcard index with a projection can't be carried over, so each is named in
  // a warning.
  expect(warnings?.map(({ message }) => /"(\w+)"/.exec(message)?.[1])).toEqual(['words', 'but']);
  // The first step creates the collection and is cut off. Three of the five indexes follow:
  // version 2 is written out, version 3 isn't mentioned.
  expect(readScript(await scriptOf({ target, model, kindKey: 'MongoDB Script' }), '').steps.slice(1)).toMatchObject([
    { command: { indexes: [{ name: 'some', partialFilterExpression: filter }] } },
    { command: { indexes: [{ name: 'near', '2dsphereIndexVersion': 2 }] } },
    { command: { indexes: [expect.not.objectContaining({ '2dsphereIndexVersion': expect.anything() })] } },
  ]);
});

// Both collections have the same document, but only "checked" has a validator. An update without
// edits has to send that back exactly, with its list of types and the large number in $expr, and
// must send nothing for "free".
test('what nobody has edited since it was read stays as it was on the server', async () => {
  const validator = {
    $jsonSchema: {
      bsonType: 'object',
      required: ['total'],
      properties: { total: { bsonType: ['int', 'long'] }, note: { bsonType: 'string', maxLength: 9 } },
    },
    $expr: { $gt: ['$total', Long.fromString('9007199254740993')] },
  };
  const documents = [{ _id: 1, total: 2, note: 'a', extra: 3 }];
  await using server = await startMongoDb({
    databases: { shop: { checked: { documents, options: { validator } }, free: { documents } } },
  });
  await using database = await open(server);
  const { model: read, warnings } = await database.readAll();
  const model = { ...read, dbVersion: 'v7.x' };
  const update = async (changed: Model) => {
    // Emptied in place, so that only the commands of this run are counted and those from reading
    // aren't.
    server.commands.length = 0;
    const script = await scriptOf({ target, model: changed, kindKey: 'MongoDB Script', options: { isUpdate: true } });
    await database.apply!({ script });
    return server.commands.filter(({ collMod }) => collMod);
  };

  expect(warnings).toEqual([]);
  expect(await update(model)).toEqual([
    expect.objectContaining({ collMod: 'checked', validator, validationLevel: 'strict', validationAction: 'error' }),
  ]);

  // The edit lowers maxLength from 9 to 5 and leaves the other fields alone.
  const shorten = (entity: Entity): Entity => ({
    ...entity,
    properties: entity.properties!.map((each) => (each.name === 'note' ? { ...each, maxLength: 5 } : each)),
  });
  const [changed, ...others] = await update({ ...model, collections: model.collections!.map(shorten) });
  // The edit was made in both collections, but "free" has no validator on the server and still
  // gets no command.
  expect(others).toEqual([]);
  // Everything but the one number has to be as it was read, also "extra", which the document has
  // and the validator still doesn't mention.
  expect(changed!['validator']).toEqual({
    ...validator,
    $jsonSchema: {
      ...validator.$jsonSchema,
      properties: { ...validator.$jsonSchema.properties, note: { bsonType: 'string', maxLength: 5 } },
    },
  });
});

/**
 * The two additions as a validator writes them: a field within "home" and a required one at the
 * top.
 */
const street = { properties: { street: { bsonType: 'string' } } };
const note = { bsonType: 'string' };

// The validators differ in what is there to extend: a schema at the top, a schema for "home"
// beside an $expr, and a query without any schema. In the last case a $jsonSchema is put beside
// the $or. "note" joins the list of required fields, so ["name"] becomes ["name", "note"].
test.each([
  [
    { $jsonSchema: { bsonType: 'object', required: ['name'] } },
    { $jsonSchema: { bsonType: 'object', required: ['name', 'note'], properties: { home: street, note } } },
  ],
  [
    { $jsonSchema: { properties: { home: { bsonType: 'object', required: ['zip'] } } }, $expr: { $gt: ['$name', 1] } },
    {
      $jsonSchema: {
        required: ['note'],
        properties: { home: { bsonType: 'object', required: ['zip'], ...street }, note },
      },
      $expr: { $gt: ['$name', 1] },
    },
  ],
  [
    { $or: [{ phone: { $type: 'int' } }, { name: 'Ann' }] },
    {
      $or: [{ phone: { $type: 'int' } }, { name: 'Ann' }],
      $jsonSchema: { required: ['note'], properties: { home: street, note } },
    },
  ],
])('a live validator %j gets new fields, and nothing about others', async (validator, expected) => {
  const documents = [{ _id: 1, name: 'Ann', phone: 123, home: { city: 'Ulm', zip: 3 } }];
  await using server = await startMongoDb({ databases: { shop: { people: { documents, options: { validator } } } } });
  await using database = await open(server);
  const { model } = await database.readAll();
  // Writes an update script in which each top field has gone through "change" and a required
  // "note" is added. With "others", settings of the collection itself are replaced.
  const edit = (change: (each: Field) => Field, others: Partial<Entity> = {}) =>
    scriptOf({
      target,
      model: {
        ...model,
        dbVersion: 'v7.x',
        collections: model.collections!.map((people) => ({
          ...people,
          ...others,
          properties: [...people.properties!.map(change), field('note', 'string', { required: true })],
        })),
      },
      kindKey: 'MongoDB Script',
      options: { isUpdate: true },
    });
  const addStreet = (each: Field): Field =>
    each.name === 'home' ? { ...each, properties: [...each.properties!, field('street', 'string')] } : each;
  const script = await edit(addStreet);
  await database.apply!({ script });

  // Edits that can't be applied are written as comments, so a script without any has them all.
  expect(script).not.toContain('//');
  expect(server.databases['shop']!['people']!.options).toMatchObject({ validator: expected });

  // A condition on a field would contradict another type, and go on applying.
  const changed = await edit((each) => (each.name === 'phone' ? { ...each, mode: 'double' } : each));
  // Only the third validator ties "phone" to a type, and does so in its $or. There the script
  // leaves the new type out and says so in a comment, while the other two get it in their schema.
  expect(changed.includes('"double"')).toBe(!('$or' in validator));
  expect(changed.includes('// Some edits of "people"')).toBe('$or' in validator);

  // An empty collection under the new name would hide that the documents are still in the old one.
  const renamed = await edit((each) => each, { collectionName: 'clients' });
  expect(renamed).toContain('// db.getCollection("people").renameCollection("clients");');
  expect(renamed).not.toContain('"title"');
  // The rename is just a comment in the script, so "clients" doesn't exist when its update
  // arrives. The run has to fail, and "people" has to be the only collection afterwards.
  await expect(database.apply!({ script: renamed })).rejects.toThrow('Updating "clients" failed: ns does not exist');
  expect(Object.keys(server.databases['shop']!)).toEqual(['people']);
});

// A collection can leave its database in two ways: it is assigned to another one, "crm", or its
// database gets the new name "store". The last value is the database where it is expected.
test.each([
  ['moved to another database', { bucketId: 'crm' }, 'shop', 'crm'],
  ['whose database has another name', {}, 'store', 'store'],
])('the documents of a collection %s are named, and no empty one takes its place', async (_what, moved, name, now) => {
  await using server = await startMongoDb({ databases: { shop: { people: { documents: [{ _id: 1 }] } } } });
  await using database = await open(server);
  const { model } = await database.readAll();
  const [shop] = model.buckets ?? [];
  const collections = model.collections!.map((people) => ({ ...people, ...moved }));
  // It has an id of its own, so it isn't taken for the collection that was read, although it has
  // the same name.
  const copy = { ...collections[0]!, id: 'copy', bucketId: 'copies' };
  const write = (buckets: Model['buckets'] = []) =>
    scriptOf({
      target,
      model: { ...model, dbVersion: 'v7.x', buckets, collections: [...collections, copy] },
      kindKey: 'MongoDB Script',
      options: { isUpdate: true },
    });
  const others = [
    { id: 'crm', name: 'crm' },
    { id: 'copies', name: 'copies' },
  ];
  const script = await write([{ ...shop!, name }, ...others]);
  // The command is commented out over several lines. The pattern takes what is between the
  // brackets, and without the comment signs it is plain JSON.
  const command = /^\/\/ db\.adminCommand\(([^]*?)\);/m.exec(script)?.[1]?.replaceAll('// ', '') ?? '';
  expect(JSON.parse(command)).toEqual({ renameCollection: 'shop.people', to: `${now}.people` });
  // The copy is a new one.
  expect(script.match(/createCollection/g)).toHaveLength(1);
  await expect(database.apply!({ script })).rejects.toThrow('Updating "people" failed: ns does not exist');
});

// The server's schema has the keyword "type", while the script writes "bsonType". MongoDB refuses
// a schema with both for one field, so the old word has to go. toEqual would show it if it stayed,
// and it also checks that the description is kept.
test('a field gets another type, whichever word the server has for it', async () => {
  const validator = { $jsonSchema: { properties: { open: { type: 'string', description: 'yes or no' } } } };
  await using server = await startMongoDb({
    databases: { shop: { people: { documents: [{ _id: 1 }], options: { validator } } } },
  });
  await using database = await open(server);
  const { model } = await database.readAll();
  const collections = model.collections!.map((people) => ({
    ...people,
    properties: people.properties!.map((each) => (each.name === 'open' ? { ...each, type: 'boolean' } : each)),
  }));
  const changed = { ...model, dbVersion: 'v7.x', collections };
  const script = await scriptOf({ target, model: changed, kindKey: 'MongoDB Script', options: { isUpdate: true } });
  await database.apply!({ script });

  expect(server.databases['shop']!['people']!.options!['validator']).toEqual({
    $jsonSchema: { properties: { open: { bsonType: 'bool', description: 'yes or no' } } },
  });
});

test('a renamed field keeps what the server says of it, and what that leaves open', async () => {
  // Builds the same validator for any names, so the one before and the one after differ only in
  // these. It says nothing about types or about "city", and that has to remain so.
  const createValidator = (home: string, zip: string, phone: string) => ({
    $jsonSchema: {
      required: [phone],
      properties: { [home]: { required: [zip], properties: { [zip]: { minimum: 1 } } } },
    },
  });
  const documents = [{ _id: 1, phone: 123, home: { city: 'Ulm', zip: 3 } }];
  const options = { validator: createValidator('home', 'zip', 'phone') };
  await using server = await startMongoDb({ databases: { shop: { people: { documents, options } } } });
  await using database = await open(server);
  const { model } = await database.readAll();
  // "city" isn't in the map and keeps its name.
  const newNames = new Map([
    ['home', 'address'],
    ['zip', 'postcode'],
    ['phone', 'mobile'],
  ]);
  const collections = model.collections!.map((people) =>
    mapFieldsBelow(people, (each) => ({ ...each, name: newNames.get(each.name!) ?? each.name! })),
  );
  const renamed = { ...model, dbVersion: 'v7.x', collections };
  const script = await scriptOf({ target, model: renamed, kindKey: 'MongoDB Script', options: { isUpdate: true } });
  await database.apply!({ script });

  // The comment names each path as it was and as it is now, including the new name of the parent.
  expect(script).toContain('"home" (now "address"), "home.zip" (now "address.postcode")');
  // A server refuses to rename a document and what is in it at once.
  expect([...script.matchAll(/\$rename": \{([^}]*)/g)].map(([, names]) => names?.match(/[\w.]+/g))).toEqual([
    ['home.zip', 'home.postcode'],
    ['home', 'address', 'phone', 'mobile'],
  ]);
  expect(server.databases['shop']!['people']!.options!['validator']).toEqual(
    createValidator('address', 'postcode', 'mobile'),
  );
});

test('a collection is never sharded by a part of its key', async () => {
  const documents = [{ _id: 1, tenant: 2, customer: 3 }];
  // MongoDB keeps the shard keys in the collection "collections" of the database "config", with
  // the full name as _id.
  const sharded = { documents: [{ _id: 'shop.orders', key: { tenant: 1, customer: 'hashed' }, unique: true }] };
  await using server = await startMongoDb({
    databases: { shop: { orders: { documents } }, config: { collections: sharded } },
  });
  await using database = await open(server);
  const { model, warnings } = await database.readAll();
  const write = (changed: Partial<Entity> = {}) =>
    scriptOf({
      target,
      model: { ...model, collections: model.collections!.map((each) => ({ ...each, ...changed })) },
      kindKey: 'MongoDB Script',
    });
  const findSharding = (script: string) => readScript(script, '').steps.filter(({ kind }) => kind === 'sharding');

  // The key has two fields, and sharding by one of them would be a different key. So the person is
  // told, and the script has no sharding that would run.
  expect(warnings).toEqual([{ message: expect.stringContaining('The shard key of "orders" has several fields') }]);
  const script = await write();
  expect(findSharding(script)).toEqual([]);
  // Without the comment signs and the sentence that begins with "The", the comment turns into
  // statements. They have to contain the whole key in its order, which the Map keeps, and
  // "unique".
  expect(findSharding(script.replaceAll(/^\/\/ /gm, '').replace(/^The .*/m, ''))).toMatchObject([
    {},
    {
      command: {
        key: new Map<string, unknown>([
          ['tenant', 1],
          ['customer', 'hashed'],
        ]),
        unique: true,
      },
    },
  ]);
  // Once somebody has chosen a key in the model, that one is meant.
  expect(findSharding(await write({ sharding: { key: 'customer' } }))).toMatchObject([
    {},
    { command: { key: new Map([['customer', 1]]) } },
  ]);
});

test('what was read can be applied to another server, and then updated', async () => {
  // This leaves 1 as the only possible _id. With two samples for each collection, the second of
  // "leads" has to be refused, which is the one duplicate in the warning below. The samples of
  // "orders" have object ids, which are renewed, so both arrive.
  const onlyOne = { validator: { $jsonSchema: { properties: { _id: { bsonType: 'int', enum: [1] } } } } };
  await using first = await startMongoDb({
    databases: { shop: createShop(), crm: { leads: { documents: [{ _id: 1 }], options: onlyOne } } },
  });
  await using source = await open(first);
  const model = { ...(await source.readAll()).model, dbVersion: 'v7.x' };
  const write = (options: object) =>
    scriptOf({ target, model, kindKey: 'MongoDB Script', options: { origin: 'ui', ...options } });
  await using second = await startMongoDb();
  await using database = await open(second);

  const script = await write({ additionalOptions: { includeSamples: true }, numberOfDocuments: 2 });
  // A duplicate is only a warning: the run goes on to its end and returns.
  expect(await database.apply!({ script })).toEqual({ warnings: [expect.stringContaining('the same key: 1')] });
  expect(second.databases).toMatchObject({
    shop: {
      orders: {
        documents: [{}, {}],
        indexes: [{ key: { 'lines.sku': -1, coupon: 1 } }],
        options: { validationLevel: 'strict' },
      },
      totals: { options: { viewOn: 'orders' } },
    },
    crm: { leads: {} },
  });

  // Prepares the second run: "orders" still exists but has lost its index, and "buyers" is gone.
  // The script may create "buyers" again with its sample, but has to leave "orders" without an
  // index and with its two documents.
  second.databases['shop']!['orders']!.indexes = [];
  delete second.databases['shop']!['buyers'];
  expect(await database.apply!({ script: await write({ additionalOptions: { includeSamples: true } }) })).toEqual({
    warnings: [],
    remarks: [expect.stringContaining('stay as they are: shop.orders, crm.leads, shop.totals.')],
  });
  // The messages of both runs are counted. In the second run the only view existed already, so
  // nothing was reported as done.
  expect(database.messages.filter((message) => message === 'Views successfully created')).toHaveLength(1);
  expect(second.databases).toMatchObject({
    shop: { buyers: { documents: [{}] }, orders: { documents: [{}, {}], indexes: [] } },
  });
  // As an update, the script may change existing collections, so the index comes back.
  await database.apply!({ script: await write({ isUpdate: true }) });
  expect(second.databases['shop']!['orders']!.indexes).toHaveLength(1);
});

test('texts that look like the end of a statement or like a comment arrive whole; comments and users don’t', async () => {
  // The text has the end of a call, the start of a line comment and that of a block comment, each
  // of which could mislead a parser that ignores quotes.
  const description = `f(x); http://shop.example /* ${awkwardName}`;
  // "off" is deactivated, and the user of "orders" can only be made in the shell. Neither may
  // reach the server, so one command is expected in all.
  const model = modelOf([
    entity('orders', [field('link', 'string', { description })], { collectionUsers: [{ id: 'ann', name: 'ann' }] }),
    entity('off', [], { isActivated: false }),
  ]);
  await using server = await startMongoDb();
  await using database = await open(server);
  const { warnings } = (await database.apply!({
    script: await scriptOf({ target, model, kindKey: 'MongoDB Script' }),
  }))!;

  expect(server.commands).toMatchObject([
    { create: 'orders', validator: { $jsonSchema: { properties: { link: { description } } } } },
  ]);
  expect(warnings).toEqual([expect.stringContaining('users and roles')]);
});

// Both indexes are asked to change in turn. "a" is first requested just as it is and must not be
// touched, while "b" gets another direction and is replaced. Then "a" should become unique, which
// the server refuses, and the old one has to return.
test('an update replaces only an index that differs, and puts it back if its successor can’t be made', async () => {
  const index = (name: string, others = {}) => ({ key: { [name]: 1 }, name, ...others });
  const indexes = [index('a'), index('b')];
  await using server = await startMongoDb({
    databases: { shop: { c: { indexes } } },
    // Refuses a unique index only while fewer than two are there, which is the case once the old
    // one was dropped. Putting back the old index isn't refused, since that isn't unique. The
    // default value covers commands without indexes.
    intercept: ({ createIndexes, indexes: [{ unique }] = [{}] }) =>
      createIndexes && unique && server.databases['shop']!['c']!.indexes!.length < 2
        ? refuse(11_000, 'E11000 duplicate key error')
        : undefined,
  });
  await using database = await open(server, { mongodb_database: 'shop' });
  const update = (...script: string[]) => database.apply!({ script: script.join('\n') });

  await update('updateIndex("c", {a: 1}, {name: "a"});', 'updateIndex("c", {b: -1}, {name: "b", hidden: true});');
  expect(server.databases['shop']!['c']!.indexes).toEqual([index('a'), { key: { b: -1 }, name: 'b', hidden: true }]);
  await expect(update('updateIndex("c", {a: 1}, {name: "a", unique: true});')).rejects.toThrow('duplicate key');
  // "a" is now behind "b", which shows that it was dropped and made again.
  expect(server.databases['shop']!['c']!.indexes).toMatchObject([{ name: 'b' }, { name: 'a' }]);
  // One drop for each replacement: the first request for "a" caused none.
  expect(server.commands.filter(({ dropIndexes }) => dropIndexes).map((command) => command['index'])).toEqual([
    'b',
    'a',
  ]);
});

test('a script is never run, and one that can’t be read sends nothing', async () => {
  await using server = await startMongoDb();
  await using database = await open(server, { mongodb_database: 'shop' });
  // If the script were run, process.exit would end the test itself. The first line is valid, but
  // it must not be sent either, because the script is read to its end before the first command.
  const script = 'db.createCollection("a");\ndb.a.insert({ b: process.exit() });';

  await expect(database.apply!({ script })).rejects.toThrow('line 2 has something that is no plain value');
  expect(server.commands).toEqual([]);
});

test('who may not list databases gets those of their roles, without what they may not read', async () => {
  // The password has characters with a meaning in addresses, so it only arrives whole if it isn't
  // put into one as it is.
  await using server = await startMongoDb({
    password: 'p@:/!',
    databases: { shop: createShop(), crm: { leads: {} } },
    // Refuses the list of databases and the small read that probes "orders". The question about
    // the user is answered with roles in "admin" and, twice, in "shop".
    intercept: (command) => {
      if (command['listDatabases'] || command['find'] === 'orders') return refuse(13, 'not authorized');
      return (
        command['usersInfo'] && {
          users: [{ roles: [{ db: 'admin' }], inheritedRoles: [{ db: 'shop' }, { db: 'shop' }] }],
        }
      );
    },
  });
  const login = { authType: 'Username / Password', mongodb_username: 'ann' };

  // A failed login and a certificate file that isn't there both have to end as the same kind of
  // failure, each with its own sentence.
  await expect(open(server, { ...login, mongodb_password: 'wrong' })).rejects.toMatchObject({
    code: 'noConnection',
    message: 'Authentication failed.',
  });
  await expect(open(server, { sslType: 'Server validation', certAuthority: '/moved.pem' })).rejects.toMatchObject({
    code: 'noConnection',
    message: expect.stringContaining('The certificate "/moved.pem" can’t be read'),
  });
  await using database = await open(server, { ...login, mongodb_password: 'p@:/!' });
  // "shop" appears once although two roles name it, and "admin" is left out. "orders" failed its
  // probe, "crm" is in no role, and the system collection wasn't asked for.
  expect(await database.listEntities({ includeSystemCollection: false })).toEqual([
    { dbName: 'shop', dbCollections: ['buyers', 'empty'], views: ['totals'] },
  ]);
});

test.each([
  ['falls silent', 'gave no answer for 1 seconds'],
  ['dies', 'broke off'],
])('a server that %s halfway ends the reading with a sentence', async (fate, sentence) => {
  // So many documents don't come in the first answer, and the driver has to ask for more with
  // getMore. That is where the server fails, after the reading has begun.
  await using server = await startMongoDb({
    databases: { shop: { many: { documents: Array.from({ length: 900 }, (_, _id) => ({ _id })) } } },
    // Both fates leave the request without an answer, but in one of them the server stops as well.
    // Other commands give undefined and are answered as usual.
    intercept: ({ getMore }) => {
      if (getMore && fate === 'dies') void server.stop();
      return getMore && 'silence';
    },
  });
  // The limit of 1000 milliseconds is the "1 seconds" in the expected sentence. The connection is
  // closed by hand, so that what remains of it can be checked before the test ends.
  const database = await open(server, {}, 1000);

  await expect(database.readAll()).rejects.toThrow(sentence);
  await database.close();
  // The server may notice the end of a connection a little later, so the count is asked
  // repeatedly.
  await expect.poll(server.countConnections).toBe(0);
});

test('a collection that the server can’t give is named, and the others are read', async () => {
  await using server = await startMongoDb({
    databases: { shop: createShop() },
    // The probe for readable collections isn't an aggregate and succeeds, so "orders" is listed
    // and fails only when its documents are read. This is no missing right, so it has to be
    // reported and not silently left out.
    intercept: ({ aggregate }) => (aggregate === 'orders' ? refuse(50, 'operation exceeded time limit') : undefined),
  });
  await using database = await open(server);
  const { model, warnings } = await database.readAll();

  expect(model.collections?.map(({ collectionName }) => collectionName)).toEqual(['buyers']);
  expect(warnings?.[0]).toEqual({
    message: '"shop.orders" can’t be read: operation exceeded time limit',
    skipped: 'entity',
    unreadName: 'orders',
  });
});

// The refusal has to end the wait by itself. 8 seconds is well below the 20 that open allows for a
// request, and leaves room for a slow machine.
test('a server that refuses the connection is told at once', async () => {
  const started = Date.now();
  await expect(open({ host: '127.0.0.1', port: 1 })).rejects.toMatchObject({
    code: 'noConnection',
    message: 'connect ECONNREFUSED 127.0.0.1:1',
  });
  expect(Date.now() - started).toBeLessThan(8000);
});

test('a server that dies while a script is applied leaves no doubt about how far it came', async () => {
  await using server = await startMongoDb({
    // The server answers the first "create" and stops at the second. The message has to name the
    // second step, which tells the person that the steps before it are done.
    intercept: ({ create }) => {
      if (create === 'second') void server.stop();
      return create === 'second' ? 'silence' : undefined;
    },
  });
  const database = await open(server);
  const script = 'use("shop"); db.createCollection("first"); db.createCollection("second");';
  await expect(database.apply!({ script })).rejects.toThrow(/^Creating collection "second" failed: .* broke off/);
  await database.close();
});

test('indexes and a time series stay as they are, also where no document shows what they name', async () => {
  // The documents show "home" with a city but no zip, and "work" only as null. "home.zip" and
  // "work.city" are therefore known from the indexes alone.
  const documents = [
    { _id: 1, name: 'Ann', home: { city: 'Ulm' }, work: null },
    { _id: 2, home: null },
  ];
  const shop = {
    people: {
      indexes: [
        { name: 'homes', key: { 'home.city': 1, 'home.zip': 1 } },
        { name: 'works', key: { 'work.city': -1 } },
        { name: 'all', key: { name: 1, 'home.$**': 1 } },
        { name: 'below', key: { 'home.$**': -1 } },
      ],
    },
    ticks: {
      options: { timeseries: { timeField: 'at', metaField: 'sensor', granularity: 'seconds' }, expireAfterSeconds: 60 },
      indexes: [{ name: 'sensors', key: { 'sensor.id': 1, at: 1 } }],
    },
    days: { options: { timeseries: { timeField: 'at', bucketMaxSpanSeconds: 86_400, bucketRoundingSeconds: 86_400 } } },
  };
  // The documents are added only here, so that "shop" without them can be compared with the other
  // server, where no samples are inserted.
  await using server = await startMongoDb({ databases: { shop: { ...shop, people: { ...shop.people, documents } } } });
  await using source = await open(server);
  // The time series have no documents and would be left out without this option.
  const read = await source.readAll({ includeEmptyCollection: true });
  const model = { ...read.model, dbVersion: 'v7.x' };
  expect(read.warnings).toEqual([]);
  // What was added for the indexes also has to fit the schema of the model file.
  expect(findSchemaViolation(model, target)).toBeUndefined();

  await using other = await startMongoDb();
  await using database = await open(other);
  await database.apply!({ script: await scriptOf({ target, model, kindKey: 'MongoDB Script' }) });
  // Compares collections, time series settings and indexes with the source, including the order of
  // keys in the lists of indexes and the direction of each.
  expect(other.databases).toMatchObject({ shop });
});

test('criteria choose the sample, and how a collection is stored goes into the model and back', async () => {
  // Each document has a field of its own, so the names of the fields tell which documents were in
  // the sample and in which order.
  const documents = [1, 2, 3].map((_id) => ({ _id, at: new Date(0), [`only${_id}`]: true }));
  await using server = await startMongoDb({
    databases: {
      shop: {
        log: { documents, options: { capped: true, size: 4096, clusteredIndex: { key: { _id: 1 }, name: 'by_id' } } },
        ticks: { documents, options: { timeseries: { timeField: 'at', granularity: 'hours' } } },
      },
      config: {
        collections: {
          documents: [
            { _id: 'shop.ticks', key: { at: 'hashed' } },
            // It was only moved to another shard.
            { _id: 'shop.log', key: { _id: 1 }, unsplittable: true },
          ],
        },
      },
    },
  });
  await using source = await open(server);
  // The condition is in the style of the shell, with bare keys and ISODate, while the order is
  // plain JSON. Both forms have to be understood.
  const { model, warnings } = await source.readAll({
    queryCriteria: '{ _id: { $gt: 1 }, at: ISODate("1970-01-01") }',
    sortCriteria: '{"_id": -1}',
  });
  // The condition leaves out document 1, and the descending order puts 3 before 2. So "only3"
  // comes first and "only1" is missing.
  expect(model.collections![0]!.properties!.map(({ name }) => name)).toEqual(['_id', 'at', 'only3', 'only2']);
  // The clustered index of "log" has no place in the model, so it is named here and missing in the
  // command below.
  expect(warnings).toMatchObject([{ message: expect.stringContaining('"by_id" was left out') }]);

  await using other = await startMongoDb();
  await using database = await open(other);
  await database.apply!({
    script: await scriptOf({ target, model: { ...model, dbVersion: 'v7.x' }, kindKey: 'MongoDB Script' }),
  });
  // Collections come before sharding, which first has to be enabled for the database. "log" isn't
  // sharded, although the server lists a key for it, because it is marked as unsplittable.
  expect(other.commands).toMatchObject([
    { create: 'log', capped: true, size: 4096 },
    { create: 'ticks', timeseries: { timeField: 'at', granularity: 'hours' } },
    { enableSharding: 'shop', $db: 'admin' },
    { shardCollection: 'shop.ticks', key: { at: 'hashed' } },
  ]);
});
