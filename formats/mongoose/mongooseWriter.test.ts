/*
 * Checks the scripts written for the kind "Mongoose Schema" by what they do, mostly not by their
 * text. `scriptOf` writes a script from a document model, `load` runs it in Mongoose, and the
 * tests then look at the resulting Mongoose model: what it validates, casts, stores and indexes.
 * Other tests give a script back to `readMongoose` and compare what it finds with the model it
 * came from. `orders`, `address` and `model` are shared by several tests, so a change to them
 * affects more than one.
 */
import mongoose, { type Model as MongooseModel } from 'mongoose';
import { expect, it } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { awkwardName, entity, field, itemOf, modelOf } from '../../testing/documentModels.ts';
import { readText } from '../../testing/readText.ts';
import { scriptOf } from '../../testing/scriptOf.ts';
import { startMongoDb } from '../../testing/servers/mongoDbServer.ts';
import { readMongoose } from './readMongoose.ts';

/**
 * The definition is named twice, in `ref` and at the end of `refIdPath`, and `to` has to be its id
 * in both.
 */
const reference = (id: string, to: string) =>
  field(id, 'reference', { refType: 'model', ref: to, refIdPath: ['model', 'definitions', to] });

/**
 * `hidden` has to stay the last field, because the test that reads the script again cuts off the
 * last one. The pattern of `initial` needs the flag `u`: without it, `\p{Lu}` means the characters
 * "p{Lu}", and the sample "Ä" would be refused. Dots are taken out of the awkward name, since
 * Mongoose reads them as steps into nested documents.
 */
const orders = entity(
  'open orders',
  [
    field('_id', 'objectId', { required: true }),
    field('type', 'string', { required: true, enum: ['web', 'shop'], pattern: '^[a-z/]+$' }),
    field('count', 'numeric', { mode: 'integer32', minimum: 1, maximum: 9, default: '2' }),
    field('total', 'numeric', { mode: 'decimal128' }),
    field('at', 'date', { now: true }),
    field('scan', 'binary'),
    field('initial', 'string', { pattern: '^\\p{Lu}$', sample: 'Ä' }),
    field('lines', 'array', {
      properties: [
        itemOf('line', 'document', {
          properties: [field('article', 'string', { required: true }), reference('to', 'address')],
        }),
      ],
    }),
    field(awkwardName.replaceAll('.', ''), 'boolean'),
    field('hidden', 'string', { isActivated: false, required: true }),
  ],
  { indexes: [{ id: 'index', name: 'byType', unique: true, key: [{ keyId: 'type', type: 'descending' }] }] },
);
/**
 * `former` refers to the address itself, so writing this definition out in place would never end.
 */
const address = field('address', 'document', {
  properties: [field('city', 'string', { minLength: 2 }), reference('former', 'address')],
});
const model = modelOf([orders], { definitions: { id: 'definitions', properties: [address] } });
const write = (kindKey: string) => scriptOf({ target, model, kindKey }, { level: 'entity', id: orders.id });

/**
 * The script runs as the body of a function whose `require` returns the library for whatever name,
 * and it has to assign its model to `module.exports`. By default each call gets a new Mongoose
 * instance, so model names can't clash between tests. Indexes and collections aren't created on
 * their own, as there is no connection.
 */
const load = (script: string, library = new mongoose.Mongoose({ autoIndex: false, autoCreate: false })) => {
  const module = {} as { exports: MongooseModel<Record<string, unknown>> };
  // oxlint-disable-next-line no-new-func, no-implied-eval
  new Function('require', 'module', script)(() => library, module);
  return module.exports;
};

it('loads in Mongoose, takes the sample document and refuses a wrong one', async () => {
  const Order = load(await write('Mongoose Schema'));
  const sample: object = JSON.parse(await write('JSON Document'));
  // Gives the sorted paths that Mongoose refuses, and an empty list for a valid document.
  const findFaults = (document: object) =>
    new Order(document).validate().then(
      () => [],
      (error: { errors: object }) => Object.keys(error.errors).toSorted(),
    );

  expect(await findFaults(sample)).toEqual([]);
  // Mongoose gives a new document its id.
  expect(await findFaults({ ...sample, _id: undefined })).toEqual([]);
  // Equal keys show that the document neither lost a field of the sample nor gained one.
  expect(Object.keys(new Order(sample).toObject()).toSorted()).toEqual(Object.keys(sample).toSorted());
  // One fault for each rule: "mail" isn't in the enum, 10 is above the maximum of 9, the line has
  // no article, and "U" is shorter than two characters.
  expect(await findFaults({ ...sample, type: 'mail', count: 10, lines: [{ to: { city: 'U' } }] })).toEqual([
    'count',
    'lines.0.article',
    'lines.0.to.city',
    'type',
  ]);
  const [line] = (sample as { readonly lines: readonly object[] }).lines;
  // On its own, Mongoose treats an empty string in a required path as missing. Here it has to pass
  // for `article`, while an empty `type` still fails because its enum lacks it.
  expect(await findFaults({ ...sample, lines: [{ ...line, article: '' }] })).toEqual([]);
  expect(await findFaults({ ...sample, type: '' })).toEqual(['type']);
  expect(Order.collection.name).toBe('open orders');
  expect(Order.schema.indexes()).toMatchObject([[{ type: -1 }, { name: 'byType', unique: true }]]);
});

it('saves what the validator of its collection takes', async () => {
  const number = (mode: string) => field(mode, 'numeric', { mode, minimum: 1, maximum: 9 });
  // `create` sets no value for this list. Mongoose would give it an empty array, which breaks the
  // minimum of one item, so the saved document must not have it: five types are expected below,
  // and none is an array.
  const list = field('list', 'array', { minItems: 1, properties: [itemOf('item', 'string')] });
  const modes = ['integer32', 'integer64', 'double', 'decimal128'];
  const closed = entity('closed', [field('_id', 'objectId'), ...modes.map(number), list], {
    additionalProperties: false,
  });
  const request = { target, model: modelOf([closed]), kindKey: 'Mongoose Schema' };
  const Closed = load(await scriptOf(request, { level: 'entity', id: closed.id }));
  const { BSON } = mongoose.mongo;
  const create = (value: number) => new Closed(Object.fromEntries(modes.map((mode) => [mode, value])));
  // Without `promoteValues: false`, the numbers would come back as plain JavaScript numbers and
  // hide their BSON types. A plain 5 would be serialized as an Int32, so the Double below shows
  // that the script sets the type itself.
  const saved = BSON.deserialize(BSON.serialize(create(5).toObject()), { promoteValues: false });

  expect(Object.values(saved).map((value) => value._bsontype)).toEqual([
    'ObjectId',
    'Int32',
    'Long',
    'Double',
    'Decimal128',
  ]);
  await expect(create(5).validate()).resolves.toBeUndefined();
  await expect(create(10).validate()).rejects.toMatchObject({ errors: { integer32: {}, integer64: {}, double: {} } });
});

it('creates a collection as the model stores it', async () => {
  const series = {
    timeseries: true,
    timeseriesOptions: [{ timeField: [{ keyId: 'at' }], granularity: 'hours', expireAfterSeconds: 60 }],
    hasCollation: true,
    collation: { locale: 'de', strength: '2-Secondary' },
  };
  // The model holds sizes as text and the strength as "2-Secondary"; the server has to receive the
  // numbers 4096, 9 and 2.
  const stored = modelOf([
    entity('log', [field('_id', 'objectId')], { capped: true, size: '4096', max: '9' }),
    entity('ticks', [field('at', 'date')], series),
  ]);
  await using server = await startMongoDb();
  // The scripts share this connected instance instead of getting their own. `autoCreate` is off,
  // so that the explicit `createCollection` is what creates each collection.
  const library = await mongoose.connect(`mongodb://${server.host}:${server.port}/shop`, { autoCreate: false });
  for (const { id } of stored.collections!) {
    const script = await scriptOf({ target, model: stored, kindKey: 'Mongoose Schema' }, { level: 'entity', id });
    await load(script, library).createCollection();
  }
  // Comes before the expectation, so that a failing one leaves no connection open.
  await library.disconnect();

  expect(server.databases['shop']).toMatchObject({
    log: { options: { capped: true, size: 4096, max: 9 } },
    ticks: {
      options: {
        timeseries: { timeField: 'at', granularity: 'hours' },
        expireAfterSeconds: 60,
        collation: { locale: 'de', strength: 2 },
      },
    },
  });
});

it('has the default of a field, not that of its definition', async () => {
  const currency = field('currency', 'string', { default: 'USD' });
  // Both fields refer to the same definition with the default "USD", but only `paid` has its own,
  // which has to win.
  const price = entity('price', [{ ...reference('paid', 'currency'), default: 'EUR' }, reference('due', 'currency')]);
  const prices = modelOf([price], { definitions: { id: 'definitions', properties: [currency] } });
  const Price = load(
    await scriptOf({ target, model: prices, kindKey: 'Mongoose Schema' }, { level: 'entity', id: price.id }),
  );
  expect(new Price()).toMatchObject({ paid: 'EUR', due: 'USD' });
});

it('is read again with the same fields', async () => {
  const { parts, warnings } = await readText(readMongoose, { text: await write('Mongoose Schema'), target });
  // Leaves out `hidden`, which isn't activated. Arrays have to match in length, so a field too
  // many in the script would fail as well.
  const kept = orders.properties!.slice(0, -1).map(({ name, type }) => ({ name, type }));

  expect(warnings).toEqual([]);
  expect(JSON.stringify(parts)).toContain('"name":"article","required":true');
  expect(parts.collections).toMatchObject([{ properties: kept, indexes: [{ name: 'byType', unique: true }] }]);
});

it('means the same once it was read and written again, but for options that are named', async () => {
  const text = `const tag = new Schema({ text: { type: String, lowercase: true } }, { timestamps: true });
    model('Post', new Schema({ tags: [tag], votes: { type: Map, of: Number } }, { timestamps: true, capped: 4096 }));`;
  const { parts, warnings } = await readText(readMongoose, { text, target, model: { id: 'model' } });
  const { collections = [], definitions = [] } = parts;
  const again = modelOf([...collections], { definitions: { id: 'definitions', properties: definitions } });
  const request = { target, model: again, kindKey: 'Mongoose Schema' };
  const Post = load(await scriptOf(request, { level: 'entity', id: collections[0]!.id }));
  const post = new Post({ tags: [{ text: 'a' }], votes: { ann: 1 } });

  // The `_id` only has to exist, as its value is new on every run. `flattenMaps` turns the Map of
  // votes into a plain object that can be compared.
  expect(post.toObject({ flattenMaps: true })).toMatchObject({ tags: [{ _id: {}, text: 'a' }], votes: { ann: 1 } });
  expect(Post.schema.path('tags').schema!.get('timestamps')).toBe(true);
  // The text names no collection, so "posts" has to be the name that Mongoose derives from "Post".
  expect([Post.modelName, Post.collection.name]).toEqual(['Post', 'posts']);
  expect(Post.schema.options).toMatchObject({ timestamps: true, capped: { size: 4096 } });
  expect(warnings).toMatchObject([{ names: ['lowercase of text'] }]);
});

it('keeps timestamps and what an alternative refers to, and loads beside a name that it can have no path for', async () => {
  const base = { ...reference('base', 'address'), subschema: true };
  // Mongoose would take `at.zone` for a path inside `at`, which is a date and can't hold one. The
  // script has to load all the same.
  const fields = [
    field('at', 'timestamp', { sample: '2021-03-25 11:32:55' }),
    field('at.zone', 'string'),
    field('all', 'choice', { choice: 'allOf', properties: [base] }),
  ];
  const request = { target, model: { ...model, collections: [entity('log', fields)] } };
  const Log = load(await scriptOf({ ...request, kindKey: 'Mongoose Schema' }));
  const { at } = JSON.parse(await scriptOf({ ...request, kindKey: 'JSON Document' }));

  // The sample has no time zone, and JavaScript would read such a text as local time. Expecting
  // UTC makes the result the same on every machine.
  expect(new Log({ at }).get('at')).toEqual(new Date('2021-03-25T11:32:55Z'));
  // The fields of an `allOf` reference belong to the document itself, so `city` is a path at the
  // top.
  expect(Log.schema.path('city')).toBeDefined();
});

it('says whose key a field of a definition holds', async () => {
  const by = field('by', 'objectId');
  const comment = field('comment', 'document', { properties: [by] });
  const posts = entity('posts', [reference('first', 'comment')]);
  const people = entity('people', [field('_id', 'objectId')]);
  const blog = modelOf([posts, people], {
    definitions: { id: 'definitions', properties: [comment] },
    relationships: [
      {
        id: 'r',
        name: 'wrote',
        parentCollection: people.id,
        childCollection: posts.id,
        childField: [[posts.id, 'first', by.id]],
      },
    ],
  });
  const Post = load(
    await scriptOf({ target, model: blog, kindKey: 'Mongoose Schema' }, { level: 'entity', id: posts.id }),
  );

  expect(Post.schema.path('first.by').options['ref']).toBe('people');
});

it('writes arrays once that share others', async () => {
  // Each list refers to the next one twice. Written out in place, the copies would double at each
  // step, up to 2^29 of the last list; the limit on the length below only holds if each is written
  // once.
  const lists = Array.from({ length: 30 }, (_none, depth) => {
    const both = ['left', 'right'].map((side) => reference(side, `list${depth + 1}`));
    return field(`list${depth}`, 'array', { properties: [itemOf('item', 'document', { properties: both })] });
  });
  const tree = modelOf([entity('tree', [reference('root', 'list0')])], {
    definitions: { id: 'definitions', properties: lists },
  });

  expect((await scriptOf({ target, model: tree, kindKey: 'Mongoose Schema' })).length).toBeLessThan(20_000);
});

it('writes a document once that an alternative of it leads back to', async () => {
  const other = field('other', 'document', { subschema: true, properties: [field('size', 'string')] });
  const choice = field('choice', 'choice', {
    choice: 'anyOf',
    properties: [{ ...reference('again', 'node'), subschema: true }, other],
  });
  const node = field('node', 'document', { properties: [field('part', 'document', { properties: [choice] })] });
  const things = entity('things', [reference('first', 'node')]);
  const known = modelOf([things], { definitions: { id: 'definitions', properties: [node] } });
  const Thing = load(await scriptOf({ target, model: known, kindKey: 'Mongoose Schema' }));
  // The outer `size` is cast to the text "1", while the inner one stays the number 1. So the
  // schema of the part isn't repeated where the alternative leads back to it.
  expect(new Thing({ first: { part: { size: 1, part: { size: 1 } } } }).toObject()).toMatchObject({
    first: { part: { size: '1', part: { size: 1 } } },
  });
});

it('says which alternatives it lacks, and loses nothing that its own model says', async () => {
  const card = field('card', 'document', { subschema: true, properties: [field('number', 'string')] });
  const bank = field('bank', 'document', { subschema: true, properties: [field('account', 'string')] });
  const either = field('either', 'choice', { choice: 'oneOf', properties: [card, bank] });
  const none = field('note', 'multiple', { multipleTypes: [field('text', 'string'), field('none', 'null')] });
  const other = itemOf('^x-', 'string', { name: '^x-', arrayItem: false, isPatternField: true });
  // `either` is used in a document and in the items of an array, and the note in the script has to
  // name both places.
  const refunds = field('refunds', 'array', { properties: [itemOf('refund', 'document', { properties: [either] })] });
  const payment = field('payment', 'document', { properties: [either] });
  const fields = [field('_id', 'objectId'), payment, refunds, none, other];
  const sales = modelOf([entity('sales', fields, { additionalProperties: false })]);
  const text = await scriptOf({ target, model: sales, kindKey: 'Mongoose Schema' });

  expect(text).toMatch(/^\/\/ A schema can’t choose .* in: payment, refunds\.$/m);
  // Read on its own, the script has two options to report. Read into the model that it was written
  // from, it has none, as that model already says the same.
  expect((await readText(readMongoose, { text, target })).warnings).toMatchObject([
    { names: ['versionKey of sales', 'strict of sales'] },
  ]);
  expect((await readText(readMongoose, { text, target, model: sales })).warnings).toEqual([]);
});
