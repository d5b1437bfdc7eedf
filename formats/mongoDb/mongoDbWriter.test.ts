/*
 * Runs the scripts that the MongoDB writer produces in fake shells, and compares the calls they
 * make instead of their text. `run` records each call of a script as a list, with the method's
 * name first. The update tests have a shell of their own, which keeps collections and indexes
 * between two runs and refuses what a server would. The fixtures `fields`, `byCity` and `orders`
 * are shared, and single tests override parts of them. Other tests look at the text itself where
 * the point is a comment, a warning or the finding of a validator.
 */
import type { View } from '../../model/view.ts';
import type { Extended, Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { describe, expect, it } from 'vitest';
import { isEqual } from '../../common/records.ts';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { removeFromKeys } from '../../modelling/edits/removeFieldUses.ts';
import { findLostColumn } from '../../modelling/keys/lostParts.ts';
import { awkwardName, entity, field, itemOf, modelOf } from '../../testing/documentModels.ts';
import { scriptOf } from '../../testing/scriptOf.ts';
import type { ScriptOptions } from '../writing/writer.ts';
import { validateMongoDbScript, validateValidators } from './validateScript.ts';

const write = (model: Model, options: ScriptOptions = {}) =>
  scriptOf({ target, model, kindKey: 'MongoDB Script', options });

/** Runs a script, and tells what it asked of the shell. */
const run = async (model: Model, options?: ScriptOptions): Promise<readonly unknown[][]> => {
  const calls: unknown[][] = [];
  // Takes its parameters in two steps: what is known at set-up, and what the script passes. So
  // `getCollection('orders').createIndex(key, options)` is recorded as `['createIndex', 'orders',
  // key, options]`. `void` lets each recorded call return undefined.
  const note =
    (...start: unknown[]) =>
    (...parameters: unknown[]) =>
      void calls.push([...start, ...parameters]);
  // Makes an object of recording methods from names parted by spaces. What follows the names is
  // put before the parameters of each call.
  const methods = (names: string, ...start: unknown[]) =>
    Object.fromEntries(names.split(' ').map((name) => [name, note(name, ...start)]));
  const db: object = {
    ...methods('createCollection createView runCommand createUser createRole grantRolesToUser'),
    // The collection's name becomes part of each record, since the method alone would not tell
    // which collection was meant.
    getCollection: (name: string) => methods('createIndex insert', name),
    // Gives the same object for whatever database is asked for, so calls on another database land
    // in the same list, in their order.
    getSiblingDB: () => db,
    // Null is the shell's answer for a user that does not exist, as it is for a role below. That
    // is why the expected calls create both.
    getUser: () => null,
    getRole: () => null,
    getName: () => 'sales',
  };
  // Each type of the shell becomes a function that returns its name and its argument, so that
  // `Long 3` can be told from a plain 3. A call without an argument leaves a space at the end, as
  // in `passwordPrompt `. Being arrow functions, they throw when a script calls them with `new`.
  const values = ['ObjectId', 'ISODate', 'UUID', 'Int32', 'Long', 'BSONSymbol', 'passwordPrompt'].map((name) => [
    name,
    (value = '') => `${name} ${value}`,
  ]);
  // The keys become the parameter names of the function below and the values its arguments, so
  // both must come from the same object to stay in the same order. A global of the shell that is
  // missing here makes the script fail with a ReferenceError.
  const shell = { db, use: note('use'), sh: methods('enableSharding shardCollection'), ...Object.fromEntries(values) };
  // oxlint-disable-next-line no-new-func, no-implied-eval
  new Function(...Object.keys(shell), await write(model, options))(...Object.values(shell));
  return calls;
};

/**
 * `town` has the code `city`, which is its name in the database, so a test can tell whether the
 * writer took the right one. The samples are strings, and the type decides what they become: '3'
 * is inserted as a Long because of `integer64`.
 */
const fields = [
  field('_id', 'objectId', { required: true, sample: '507f1f77bcf86cd799439011' }),
  field('count', 'numeric', { mode: 'integer64', minimum: 1, sample: '3' }),
  field('address', 'document', {
    properties: [field('town', 'string', { code: 'city', required: true, pattern: '^\\u00c4?', sample: 'Ulm' })],
  }),
  field('tags', 'array', { properties: [itemOf('tag', 'string', { enum: ['new'] })] }),
];
/**
 * Its keys lead to `{ 'address.city': -1, tags: 1 }`: a key without a type ascends, and the item
 * `tag` of the list is indexed by the path of the list, as items have no name in a document.
 * `bits` is not among the expected options.
 */
const byCity = {
  id: 'byCity',
  name: 'byCity',
  unique: true,
  bits: 26,
  key: [{ keyId: 'town', type: 'descending' }, { keyId: 'tag' }],
};
const orders = (others: Partial<Extended<Entity>> = {}): Entity => entity('orders', fields, others);
/**
 * Relies on the order of calls: the first is `use`, the second `createCollection`, whose options
 * stand third in its record.
 */
const optionsOf = async (collection: Entity, others?: Partial<Extended<Model>>) =>
  (await run(modelOf([collection], others)))[1]?.[2];

it('indexes a field of a definition under the names that it has in this collection', async () => {
  const size = field('size', 'document', { properties: [field('unit', 'string')] });
  // Refers to the definition `file`, and gives its field `size` the name `measure` in this
  // collection only. The path of `unit` is therefore `product.measure.unit`, though the definition
  // itself says `size`.
  const product = field('product', 'reference', {
    refType: 'external',
    ref: 'file',
    refIdPath: ['model', 'files', 'file'],
    referenceDiff: { properties: [{ id: 'size', name: 'measure' }] },
  });
  // Names the field by its id in the definition, as the collection has no field `unit` of its own.
  const byUnit = { id: 'byUnit', name: 'byUnit', key: [{ keyId: 'unit', type: 'ascending' }] };
  const definition = field('file', 'document', { properties: [size] });
  const model = modelOf([entity('orders', [product], { indexes: [byUnit] })], {
    externalDefinitions: { id: 'files', properties: [definition] },
  });
  expect(await run(model)).toContainEqual(['createIndex', 'orders', { 'product.measure.unit': 1 }, { name: 'byUnit' }]);
});

// The whole list of calls is compared, so their order counts too: indexes come before sharding,
// roles before the users that get them, and a collection before the view on it. Settings that say
// nothing, such as the collation 'null' or an empty number of chunks, must not reach the server:
// the options of `shardCollection` are `{}`. A hashed key is sharded without uniqueness, although
// the model asks for it.
it('creates a database with all that is in it', async () => {
  const model = modelOf(
    [
      orders({
        indexes: [byCity],
        sharding: { key: 'count', hashed: true, unique: true, collation: 'null', numInitialChunks: '' },
        validationLevel: 'Strict',
        collectionUsers: [{ id: 'ann', name: 'ann', read: true }],
      }),
    ],
    {
      buckets: [{ id: 'sales', name: 'sales', enableSharding: true }],
      views: [
        {
          id: 'late',
          name: 'late',
          bucketId: 'sales',
          viewOn: 'orders',
          pipeline: '[{"$match":{"at":{"$date":"2020-01-01"}}}]',
          hasCollation: true,
          collation: { locale: 'de', variant: 'phonebook', strength: '2-Secondary', maxVariable: 'Null' },
        } as View,
      ],
      users: [{ name: 'bob', readWrite: true, dbAnyDatabase: true }],
    },
  );
  const $jsonSchema = {
    bsonType: 'object',
    title: 'orders',
    required: ['_id'],
    properties: {
      _id: { bsonType: 'objectId' },
      count: { bsonType: 'long', minimum: 1 },
      address: {
        bsonType: 'object',
        required: ['city'],
        properties: { city: { bsonType: 'string', title: 'town', pattern: '^\\x{00c4}?' } },
      },
      tags: { bsonType: 'array', items: { bsonType: 'string', enum: ['new'] } },
    },
  };

  // What a panel shows is saved and copied, so it runs like any other.
  expect(await run(model, { origin: 'ui', additionalOptions: { includeSamples: true } })).toEqual([
    ['use', 'sales'],
    [
      'createCollection',
      'orders',
      { capped: false, validator: { $jsonSchema }, validationLevel: 'strict', validationAction: 'warn' },
    ],
    ['createIndex', 'orders', { 'address.city': -1, tags: 1 }, { name: 'byCity', unique: true }],
    ['createIndex', 'orders', { count: 'hashed' }, { name: 'count_hashed' }],
    ['enableSharding', 'sales'],
    ['shardCollection', 'sales.orders', { count: 'hashed' }, false, {}],
    [
      'createRole',
      {
        role: 'orders_read',
        privileges: [{ resource: { db: 'sales', collection: 'orders' }, actions: ['find'] }],
        roles: [],
      },
    ],
    ['createUser', { user: 'ann', pwd: 'passwordPrompt ', roles: [] }],
    ['grantRolesToUser', 'ann', ['orders_read']],
    [
      'createView',
      'late',
      'orders',
      [{ $match: { at: 'ISODate 2020-01-01' } }],
      { collation: { locale: 'de@collation=phonebook', strength: 2 } },
    ],
    ['createUser', { user: 'bob', pwd: 'passwordPrompt ', roles: [] }],
    [
      'grantRolesToUser',
      'bob',
      [
        { role: 'readWrite', db: 'sales' },
        { role: 'dbAdminAnyDatabase', db: 'admin' },
      ],
    ],
    ['use', 'sales'],
    [
      'insert',
      'orders',
      { _id: 'ObjectId 507f1f77bcf86cd799439011', count: 'Long 3', address: { city: 'Ulm' }, tags: ['new'] },
    ],
  ]);
  // Checks the same model without samples by the validator of scripts, which must find nothing to
  // tell.
  expect(validateMongoDbScript(await write(model, { origin: 'ui' }))).toEqual([]);
});

it('inserts a symbol as a symbol, at any depth', async () => {
  // Neither field is given a sample here, so both get the generated `€`. The list shows that the
  // type of an item is heeded as well as that of a field.
  const properties = [field('sign', 'symbol'), field('signs', 'array', { properties: [itemOf('one', 'symbol')] })];
  const calls = await run(modelOf([orders({ properties })]), { additionalOptions: { includeSamples: true } });

  // The samples follow everything else, which makes the insert the last call.
  expect(calls.at(-1)).toEqual(['insert', 'orders', { sign: 'BSONSymbol €', signs: ['BSONSymbol €'] }]);
});

describe('an update', () => {
  // The ids of the indexes are also their names. The second is not unique, so only the first can
  // fail for duplicate values.
  const model = modelOf(
    [
      orders({
        indexes: [
          { id: 'a', name: 'a', unique: true, key: [{ keyId: 'count' }] },
          { id: 'b', name: 'b', key: [{ keyId: 'tags' }] },
        ],
      }),
    ],
    { views: [{ id: 'late', name: 'late', bucketId: 'sales', viewOn: 'orders' }] },
  );
  // These are the two indexes as `getIndexes` would list them once the script has run. The cases
  // below change single parts of them to get an older state.
  const a = { name: 'a', key: { count: 1 }, unique: true };
  const b = { name: 'b', key: { tags: 1 } };

  /** Runs the script in a shell that refuses what a server refuses, and tells what it did. */
  const update = async (existing: readonly string[], indexes: Record<string, unknown>[], isRefused = false) => {
    // Holds only what had an effect: a `createIndex` that finds the same index leaves no trace
    // here.
    const done: string[] = [];
    // A copy, since `create` adds to it. The second run then finds the collections that the first
    // one made.
    const names = [...existing];
    // Throws an error with a `code`, as the shell does, so that a script can tell one refusal from
    // another. Nothing after a call of it is run.
    const refuse = (code: number, message: string) => {
      throw Object.assign(new Error(message), { code });
    };
    const create = (name: string) => void (names.push(name), done.push(`create ${name}`));
    const collection = {
      getIndexes: () => [...indexes],
      dropIndex: (name: string) => {
        done.push(`drop ${name}`);
        indexes = indexes.filter((index) => index['name'] !== name);
      },
      createIndex: (key: object, options: Record<string, unknown>) => {
        // Brings the request into the form in which `getIndexes` lists an index, with the key
        // beside the options, so that both can be compared whole.
        const index = { key, ...options };
        // Finds an index that agrees in one part, its name or its key. The cast is only there for
        // the type checker; 'name' is looked up just as well.
        const isIn = (keyword: string) => (each: Record<string, unknown>) =>
          isEqual(each[keyword], index[keyword as 'key']);
        const named = indexes.find(isIn('name'));
        // The order of these checks matters. An equal index is no conflict, so it has to be let
        // through before its name or its key is found to be taken.
        if (isEqual(named, index)) return;
        if (named) refuse(86, 'An existing index has the same name as the requested index.');
        // An index with the same key under another name is refused too. That is why an index
        // called `old` must be dropped before `a` can be made in its place.
        const keyed = indexes.find(isIn('key'));
        if (keyed) refuse(85, `Index already exists with a different name: ${String(keyed['name'])}`);
        // Stands for a unique index over documents with duplicate values. It comes last, so it
        // only meets an index that would otherwise have been made.
        if (isRefused) refuse(11_000, 'E11000 duplicate key error');
        done.push(`index ${String(options['name'])}`);
        indexes = [...indexes, index];
      },
    };
    const db = {
      getCollectionNames: () => names,
      createCollection: create,
      createView: create,
      // Serves two commands. `createIndexes` adds its indexes without the checks above and without
      // an entry in `done`, so an index can be put back even while `createIndex` refuses.
      // Otherwise it is `collMod`, which fails for a name that does not exist, so a view has to be
      // created before it is modified.
      runCommand: (command: { collMod?: string; createIndexes?: string; indexes?: typeof indexes }) => {
        if (command.indexes) indexes = [...indexes, ...command.indexes];
        else if (!names.includes(command.collMod!)) refuse(26, 'ns does not exist');
      },
      getCollection: () => collection,
    };
    // oxlint-disable-next-line no-new-func, no-implied-eval
    const runScript = new Function('db', 'use', await write(model, { isUpdate: true }));
    // Lists indexes by name in the order in which they were made. One that was dropped and made
    // anew moves to the end, as in `['b', 'a']`.
    const result = () => ({ done, indexes: indexes.map(({ name }) => name) });
    try {
      runScript(db, () => {});
      const first = result();
      // Runs the same script on the state that the first run left, after which the same indexes
      // must be there in the same order.
      runScript(db, () => {});
      expect(result()).toEqual(first);
      return first;
    } catch (error) {
      // A failed comparison above ends up here as well. The test still fails then, as its message
      // is not one that a case expects.
      return { ...result(), error: (error as Error).message };
    }
  };

  // Each row has a title, the names that exist, the indexes before, the expected actions and the
  // expected indexes after. In the last row each name is held by the other index, so both must be
  // dropped before either is made: replacing them one by one would meet a name or key still in
  // use.
  it.each([
    ['makes what is missing', [], [], ['create orders', 'index a', 'index b', 'create late'], ['a', 'b']],
    ['leaves what is the same', ['orders', 'late'], [a, b, { name: 'other', key: { x: 1 } }], [], ['a', 'b', 'other']],
    [
      'makes only one anew that differs',
      ['orders', 'late'],
      [{ ...a, unique: false }, b],
      ['drop a', 'index a'],
      ['b', 'a'],
    ],
    [
      'gives an index its new name',
      ['orders', 'late'],
      [{ ...a, name: 'old' }, b],
      ['drop old', 'index a'],
      ['b', 'a'],
    ],
    [
      'lets two indexes change places',
      ['orders', 'late'],
      [
        { ...a, name: 'b' },
        { ...b, name: 'a' },
      ],
      ['drop a', 'drop b', 'index a', 'index b'],
      ['a', 'b'],
    ],
  ])('%s', async (_title, existing, before, done, indexes) => {
    expect(await update(existing, before)).toEqual({ done, indexes });
  });

  it('puts an index back whose successor can’t be made, and says why', async () => {
    // The index differs only in `unique`, so it is dropped first, and then its successor is
    // refused. It is back at the end of the list, and the server's message still reaches the
    // caller.
    expect(await update(['orders', 'late'], [{ ...a, unique: false }, b], true)).toEqual({
      done: ['drop a'],
      indexes: ['b', 'a'],
      error: 'E11000 duplicate key error',
    });
  });
});

it('leaves out an index that has lost one of its fields, and says so, until the rest is meant', async () => {
  // A unique index on `count` and `city`. Without `city` it would demand that `count` alone be
  // unique, which is another rule than the one that was set.
  const model = modelOf([orders({ indexes: [{ ...byCity, key: [{ keyId: 'count' }, { keyId: 'town' }] }] })]);
  const [, count, address] = fields;
  const without = (field: Field, path: IdPath) => removeFromKeys(target, model, [{ field, path }]);
  const shorter = without(address!, ['orders', 'address']);

  // Both ways of writing an index must turn the statement into a comment, right below the reason
  // for it.
  for (const options of [{}, { isUpdate: true }]) {
    expect(await write(shorter, options)).toMatch(
      /^\/\/ The collection has no field city any more.*\n\/\/ (?:updateIndex|db\.getCollection)\(/m,
    );
  }
  // The lost field is told by its name in the database, `city`, not by its id `town`.
  expect(findLostColumn(shorter.collections![0]!)).toBe('city');
  const job = { target, model: shorter, kindKey: 'Mongoose Schema' } as const;
  const schema = await scriptOf(job, { level: 'entity', id: 'orders' });
  expect(schema).toContain('// The collection has no field city any more');
  expect(schema).not.toContain('.index(');
  // With `count` removed too, no key is left. The reason is then no longer the lost field, but
  // that the server refuses an index without keys.
  const none = removeFromKeys(target, shorter, [{ field: count!, path: ['orders', 'count'] }]);
  expect(await write(none)).toContain('// The server would refuse this index: It has no keys\n// db.');
  expect(await scriptOf({ ...job, model: none }, { level: 'entity', id: 'orders' })).toContain('keys\n// ordersSchema');
});

describe('options of a collection', () => {
  const series = {
    timeseries: true,
    timeseriesOptions: [{ timeField: [{ keyId: 'count' }], granularity: 'hours', expireAfterSeconds: 60 }],
  };

  // `expireAfterSeconds` moves out of the time series to the options of the collection, where the
  // server expects it. Time series came with version 5.0, so 4.4 gets none, and neither does a
  // capped collection.
  it('has a time series without a validator, where the server knows such', async () => {
    expect(await optionsOf(orders(series))).toEqual({
      capped: false,
      timeseries: { timeField: 'count', granularity: 'hours' },
      expireAfterSeconds: 60,
    });
    expect(await optionsOf(orders(series), { dbVersion: 'v4.4' })).not.toHaveProperty('timeseries');
    expect(await optionsOf(orders({ ...series, capped: true }))).not.toHaveProperty('timeseries');
  });

  // Before version 3.6 there is no `$jsonSchema`, and a model without a version is treated as old.
  // The optional `count` needs the branch with `$exists: false`, or documents without it would be
  // refused. A single condition stands without `$and`.
  it('validates by a query on old servers', async () => {
    expect(await optionsOf(entity('orders', fields.slice(0, 2)), { dbVersion: undefined })).toHaveProperty(
      'validator',
      {
        $and: [
          { _id: { $type: 'objectId' } },
          { $or: [{ count: { $exists: false } }, { count: { $type: 'long', $gte: 1 } }] },
        ],
      },
    );
    expect(await optionsOf(entity('orders', fields.slice(0, 1)), { dbVersion: 'v3.4' })).toHaveProperty('validator', {
      _id: { $type: 'objectId' },
    });
  });

  it('encrypts, and lets every document have its id', async () => {
    const keyId = '11d58b8a-0c6c-4d69-a0bd-70c6d9befae9';
    const secret = field('secret', 'string', {
      minLength: 2,
      encrypt: true,
      encryptionOptions: { keyId, algorithm: 'Random' },
    });
    // The minimum length is gone, since the server sees only the encrypted value. `_id` is added
    // with no demands: every document has one, and `additionalProperties: false` would otherwise
    // refuse them all.
    const properties = {
      secret: { encrypt: { keyId: [`UUID ${keyId}`], algorithm: 'Random', bsonType: 'string' } },
      _id: {},
    };

    expect(await optionsOf(entity('orders', [secret], { additionalProperties: false }))).toEqual({
      capped: false,
      validator: { $jsonSchema: { bsonType: 'object', title: 'orders', additionalProperties: false, properties } },
      validationLevel: 'off',
    });
  });
});

// The two versions cover both kinds of validator, the query and the schema.
it.each(['v3.4', 'v7.x'])('runs nothing of what is deactivated (%s)', async (dbVersion) => {
  const off = { isActivated: false, required: true };
  const address = field('address', 'document', { ...off, properties: [field('town', 'string', off)] });
  // With `town` deactivated, `byCity` keeps only `tags`, `byTown` has no key left, and the third
  // index is itself deactivated.
  const indexes = [
    byCity,
    { id: 'byTown', name: 'byTown', key: [{ keyId: 'town' }] },
    { ...byCity, name: 'unused', ...off },
  ];
  const model = modelOf([entity('orders', [fields[3]!, address], { indexes }), entity('archive', fields, off)], {
    dbVersion,
    views: [{ id: 'old', name: 'old', bucketId: 'sales', viewOn: 'archive' }],
  });
  const calls = JSON.stringify(await run(model, { additionalOptions: { includeSamples: true } }));

  // The pattern also looks for an empty list, such as would be left of `required` when its only
  // field is gone.
  expect(calls).not.toMatch(/address|town|archive|unused|\[\]/i);
  expect(calls).toContain('{"tags":1}');
  // What is deactivated stays in the script as a comment.
  expect(await write(model)).toMatch(/\/\/ +"address/);
});

it.each([true, false])('keeps a name a name (activated: %s)', async (isActivated) => {
  const name = awkwardName;
  // In an object literal, `__proto__` as a plain key sets the prototype instead of making a
  // member, so it needs care when written.
  const properties = [field(name, 'string', { sample: `${name}$__oid_`, isActivated }), field('__proto__', 'string')];
  const model = modelOf([entity(name, properties, { indexes: [{ id: 'index', name, key: [{ keyId: name }] }] })], {
    buckets: [{ id: 'sales', name }],
    views: [{ id: 'view', name, bucketId: 'sales', viewOn: name, pipeline: 'no list' }],
  });
  // The pipeline is no JSON, so the view is written as a comment with the name in it. A name that
  // broke out of its comment or string would make the script fail, or change the calls.
  const calls = await run(model, { origin: 'ui', additionalOptions: { includeSamples: true } });

  // The second item of every record is the name of a database or a collection, and all of them
  // share one name here.
  expect(new Set(calls.map(([, named]) => named))).toEqual(new Set([name]));
});

it('tells of each view whose query may be out of date', async () => {
  const view = { bucketId: 'sales', viewOn: 'orders', pipeline: '[{"$match":{"paid":true}}]' };
  // The first view keeps its query but may use old names in it. The second has no source, and it
  // is told of because its pipeline is lost with it.
  const views = [
    { ...view, id: 'old', name: 'old', quorvelanMeta: { hasUnclearNames: true } },
    { ...view, id: 'lost', name: 'lost', viewOn: '' },
  ];
  const warnings: string[] = [];
  const warn = (text: string) => void warnings.push(text);
  const script = await scriptOf({ target, model: modelOf([orders()], { views }), kindKey: 'MongoDB Script', warn });

  expect(warnings).toEqual([
    expect.stringContaining('"old" may still use names'),
    expect.stringContaining('"lost" was left'),
  ]);
  expect(script).toMatch(/^\/\/ .*"old" may still use names/m);
});

it('tells what a server would refuse', async () => {
  const secret = field('secret', 'string', { encrypt: true });
  // `byCity` is unique, which the server does not allow for a hashed index.
  const indexes = [{ ...byCity, hashed: true, key: [{ keyId: 'count' }] }];
  const model = modelOf([
    entity('orders', [...fields, secret], { indexes, bucketId: undefined }),
    entity('log', [], { timeseries: true }),
  ]);

  expect(validateMongoDbScript(await write(model)).map(({ title }) => title)).toEqual([
    expect.stringContaining('No database is chosen'),
    'The encrypted field "secret" needs a key id and an algorithm.',
    'The time series "log" needs a time field.',
    'Currently hashed indexes cannot guarantee uniqueness',
  ]);
  // A script that cannot be parsed gives a finding and does not throw.
  expect(validateMongoDbScript('db.createCollection(')).toMatchObject([{ type: 'error' }]);
});

it('writes a validator by itself, and checks its encryption', async () => {
  const model = modelOf([entity('orders', [field('secret', 'string', { encrypt: true })])]);
  const text = await scriptOf({ target, model, kindKey: 'MongoDB Script', format: '$jsonSchema' });

  expect(JSON.parse(text)).toMatchObject({ $jsonSchema: { title: 'orders', properties: { secret: { encrypt: {} } } } });
  expect(validateValidators(text)).toMatchObject([{ title: expect.stringContaining('needs a key id') }]);

  // With more than one collection, each validator gets a comment line with database and collection
  // above it. Only the first has an encrypted field, so the finding stays a single one.
  const several = { ...model, collections: [...model.collections!, entity('log', [])] };
  const texts = await scriptOf({ target, model: several, kindKey: 'MongoDB Script', format: '$jsonSchema' });
  expect(texts.match(/^\S.*\n\{$/gm)).toEqual(['// sales.orders\n{', '// sales.log\n{']);
  expect(validateValidators(texts)).toHaveLength(1);
});

// An empty key asks for nothing, even if it is hashed, so its absence is not worth a warning.
it.each([
  [{ key: 'count' }, ['The shard key of "orders" was left out, since sharding is not enabled for its database.']],
  [{ key: '', hashed: true }, []],
])('warns of a shard key in a database without sharding: %j', async (sharding, expected) => {
  const warnings: string[] = [];
  const warn = (text: string) => void warnings.push(text);
  const script = await scriptOf({ target, model: modelOf([orders({ sharding })]), kindKey: 'MongoDB Script', warn });
  expect([warnings, script.includes('shardCollection')]).toEqual([expected, false]);
});
