/*
 * Checks Mongoose modules by running them with the real library, but without a database. The tests
 * read a module or a JSON Schema, or build a model, and run the Mongoose module that is written
 * from it. `createSaver` gives a document as it would be stored, with its BSON types, and
 * `createJudge` applies the validator of the written MongoDB script with Ajv. A module that was
 * read and written again has to behave like the one it came from.
 */
import { Ajv } from 'ajv';
import mongoose, { type Error as MongooseError, type Model as MongooseModel } from 'mongoose';
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { readText } from '../../testing/readText.ts';
import { scriptOf } from '../../testing/scriptOf.ts';
import { readJson } from '../documents/readFile.ts';
import type { Reader } from '../reading/reader.ts';
import { readMongoose } from './readMongoose.ts';

type Document = Readonly<Record<string, unknown>>;

const { BSON } = mongoose.mongo;

// oxlint-disable-next-line no-new-func, no-implied-eval
const run = (script: string, values: object) => new Function(...Object.keys(values), script)(...Object.values(values));

/** What the first model of a module would store. */
const createSaver = (script: string) => {
  // Each script gets its own instance of Mongoose, since defining a second model `User` in the
  // same one would throw. There is no connection on which to create collections or indexes, so
  // both are switched off.
  const library = new mongoose.Mongoose({ autoIndex: false, autoCreate: false });
  const module = {} as { exports: MongooseModel<Document> };
  // `require` returns this library for whatever name the script asks for, and the script leaves
  // its model in `module.exports`.
  run(script, { require: () => library, module });
  return async (document: Document): Promise<Document> => {
    const saved = new module.exports(document);
    await saved.validate();
    // The way through BSON gives the types that a database would hold. `promoteValues: false`
    // keeps the number wrappers, so an `Int32` 5 and a `Double` 5 stay apart, and `flattenMaps`
    // turns a `Map` into a plain object first.
    return BSON.deserialize(BSON.serialize(saved.toObject({ flattenMaps: true })), { promoteValues: false });
  };
};

/**
 * Gives the name that `bsonType` uses for a value. `Double` and `Long` only need lower case, while
 * names such as `Int32` come from the table. Null has to be handled first, since reading a member
 * of it would throw.
 */
const getBsonType = (value: unknown): string => {
  if (value === null) return 'null';
  const { _bsontype: name } = value as { readonly _bsontype?: string };
  if (name)
    return { Int32: 'int', Decimal128: 'decimal', Binary: 'binData', ObjectId: 'objectId' }[name] ?? name.toLowerCase();
  if (value instanceof Date) return 'date';
  return Array.isArray(value) ? 'array' : typeof value === 'boolean' ? 'bool' : typeof value;
};

/** The validator of a collection, as the server would apply it. */
const createJudge = (script: string) => {
  const ajv = new Ajv({ strict: false });
  // `number` covers the four numeric types, as in MongoDB. Other names have to match exactly, so a
  // stored int 5 is no `double`.
  const isOfType = (type: string, value: unknown): boolean =>
    type === 'number' ? /^(?:int|long|double|decimal)$/.test(getBsonType(value)) : getBsonType(value) === type;
  ajv.addKeyword({
    keyword: 'bsonType',
    validate: (types: string | readonly string[], value: unknown) =>
      [types].flat().some((type) => isOfType(type, value)),
  });
  const created: object[] = [];
  // Plays the part of the shell's `db`: instead of creating a collection, it keeps the schema of
  // the validator, and indexes are ignored.
  const createCollection = (_name: string, options: { readonly validator: { readonly $jsonSchema: object } }) =>
    created.push(options.validator.$jsonSchema);
  run(script, { db: { createCollection, getCollection: () => ({ createIndex: () => {} }) } });
  return ajv.compile(created[0]!);
};

/**
 * Goes from text to a model, and from there to a Mongoose module and a MongoDB script. Both are
 * written for the first collection, so an example has to begin with the model it is about.
 */
const readModule = async (text: string, reader: Reader = readMongoose) => {
  const { parts, warnings } = await readText(reader, { text, target, model: { id: 'model' } });
  const { collections = [], definitions = [], relationships } = parts;
  const model = modelOf(collections, { relationships, definitions: { id: 'definitions', properties: definitions } });
  const write = (kindKey: string) => scriptOf({ target, model, kindKey }, { level: 'entity', id: collections[0]!.id });
  return { model, warnings, module: await write('Mongoose Schema'), script: await write('MongoDB Script') };
};

/**
 * Each entry has a name, the module's text without its `require` line, documents that have to be
 * accepted, and documents that have to be refused.
 */
const modules: readonly (readonly [string, string, readonly Document[], readonly Document[]])[] = [
  [
    'discriminators',
    `const Event = mongoose.model('Event', new Schema({ at: Date, n: Number }, { discriminatorKey: 'kind' }));
     Event.discriminator('Click', new Schema({ url: { type: String, required: true, unique: true }, n: String }));
     Event.discriminator('Purchase', new Schema({ price: Number, of: { a: Number } }), 'buy');
     module.exports = Event;`,
    [{ at: 1 }, { kind: 'Click', url: 'a', n: 'b' }, { kind: 'buy', price: 1.5, of: { a: 1 } }],
    [{ kind: 'Click' }],
  ],
  [
    'discriminators by a field of the schema, which other documents have, too',
    `const pet = new Schema({ kind: String });
     pet.discriminator('cat', new Schema({ lives: Number }));
     module.exports = mongoose.model('Pet', pet);`,
    [{ kind: 'fish' }, { kind: 'cat', lives: 9 }],
    [],
  ],
  [
    'discriminators among the items of a list',
    `const item = new Schema({ sku: String }); const cart = new Schema({ items: [item] });
     cart.path('items').discriminator('Book', new Schema({ pages: Number }));
     cart.path('items').discriminator('Song', new Schema({ pages: String }));
     module.exports = mongoose.model('Cart', cart);`,
    [{ items: [{ sku: 'a' }, { __t: 'Book', pages: 5 }, { __t: 'Song', pages: 'b' }] }],
    [],
  ],
  [
    'paths of all types',
    `const place = new Schema({ city: String, at: { type: { type: String, default: 'Point' }, coordinates: [Number] } }, { _id: false });
     module.exports = mongoose.model('User', new Schema({
       name: { first: { type: String, required: true }, last: String },
       int: Schema.Types.Int32, double: Schema.Types.Double, long: BigInt, decimal: Schema.Types.Decimal128, age: Number,
       bytes: Buffer, mixed: {}, object: Object, any: Schema.Types.Mixed, list: [], matrix: [[Number]],
       role: { type: String, enum: ['a', 'b', null], default: 'a' },
       gone: { type: Date, default: null },
       former: { type: place, default: null },
       friends: { type: [{ type: Schema.Types.ObjectId, ref: 'User' }], default: null },
       places: [place], lines: [{ count: { type: Number, min: 1 } }], keyless: [{ _id: false, a: Number }],
       scores: { type: Map, of: Number }, byName: { type: Map, of: place },
     }));`,
    [
      { name: { first: 'a' } },
      {
        name: { first: 'a', last: 'b' },
        int: 5,
        double: 5,
        long: 5n,
        decimal: '5',
        age: 5,
        bytes: Buffer.from('a'),
        mixed: 5,
        object: 'a',
        any: true,
        list: [1, 'a'],
        matrix: [[1], [2.5]],
        role: null,
        gone: 0,
        former: { city: 'a', at: { coordinates: [1.5, 2] } },
        friends: [new mongoose.Types.ObjectId()],
        places: [{}],
        lines: [{ count: 1 }],
        keyless: [{ a: 1 }],
        scores: { ann: 1 },
        byName: { ann: { city: 'a' } },
      },
    ],
    [{ name: {} }],
  ],
];

test.each(modules)(
  'what a module with %s saves is valid, and saved alike when it was read',
  async (_, text, good, bad) => {
    const original = `const mongoose = require('mongoose'); const { Schema } = mongoose;\n${text}`;
    const { module, script, warnings } = await readModule(original);
    const [save, saveAgain, isValid] = [createSaver(original), createSaver(module), createJudge(script)];

    expect(warnings).toEqual([]);
    for (const document of good) {
      const withId = { _id: new mongoose.Types.ObjectId(), ...document };
      const saved = await save(withId);
      expect(isValid(saved), JSON.stringify([saved, isValid.errors])).toBe(true);
      // The stored document goes through the module that was written again. `toMatchObject` lets
      // that module add something, but nothing that was stored may change or go missing.
      expect(await saveAgain(saved)).toMatchObject(saved);
    }
    for (const document of bad) {
      // No model adds an `_id` here, so it is given by hand. Otherwise its absence could be the
      // reason for the refusal.
      expect(isValid({ _id: new mongoose.Types.ObjectId(), ...document })).toBe(false);
      await expect(saveAgain(document)).rejects.toThrow();
    }
  },
);

/** What a program finds in a new document, and which of the values that it fills in are refused. */
const useNewDocument = async (script: string) => {
  const library = new mongoose.Mongoose({ autoIndex: false, autoCreate: false });
  const module = {} as { exports: MongooseModel<Document> };
  run(script, { require: () => library, module });
  const created = new module.exports({});
  // Both outcomes become a list, empty or with the paths that failed, so that two modules can be
  // compared by value.
  const listRefused = (values: Document) =>
    new module.exports(values).validate().then(
      () => [],
      (error: MongooseError.ValidationError) => Object.keys(error.errors),
    );
  // Has the two required values, so that a variant fails only for what it changes. `title: ''` is
  // one of them, since Mongoose counts an empty text as missing.
  const full = { title: 'a', name: { first: 'a' } };
  // `minimize: false` keeps empty objects, which Mongoose would leave out, so a nested `name: {}`
  // shows up. Sorting makes the order of the paths irrelevant.
  return {
    created: Object.keys(created.toObject({ minimize: false })).toSorted(),
    isNamed: created['name'] !== undefined,
    refused: await Promise.all(
      [{}, full, { ...full, title: '' }, { ...full, lines: [{}] }, { ...full, sub: {} }].map(listRefused),
    ),
  };
};

test('a nested document that may have other fields keeps them when it is saved', async () => {
  const inner = [field('size', 'string')];
  const free = field('free', 'document', { properties: inner, additionalProperties: true });
  const closed = field('closed', 'document', { properties: [field('length', 'string')] });
  const model = modelOf([entity('items', [free, closed])]);
  const module = await scriptOf({ target, model, kindKey: 'Mongoose Schema' }, { level: 'entity', id: 'items' });
  // `free` declares only `size`, `closed` only `length`, and neither declares `color`. So `free`
  // has to keep two attributes that its schema doesn't contain, for which `writeSchemas` gives it
  // `strict: false`.
  const attributes = { size: 'M', length: 'long', color: 'red' };
  expect(await createSaver(module)({ free: attributes, closed: attributes })).toMatchObject({
    free: attributes,
    closed: { length: 'long' },
  });
});

test('a module that was read and written again gives a program the same new documents', async () => {
  // The lists differ in what a new document gets: `tags` is empty, `off` is missing, and `some` is
  // `['a']`. Writing the module again must not blur this.
  const text = `const mongoose = require('mongoose'); const { Schema } = mongoose;
    module.exports = mongoose.model('User', new Schema({
      title: { type: String, required: true }, name: { first: { type: String, required: true }, last: String },
      'meta.votes': Number, tags: [String], off: { type: [String], default: undefined },
      some: { type: [String], default: ['a'] },
      lines: [{ part: { a: { type: String, required: true } } }],
      sub: { type: { first: { type: String, required: true } } },
    }));`;
  const { module } = await readModule(text);

  expect(await useNewDocument(module)).toEqual(await useNewDocument(text));
});

// 3,000,000,000 is beyond 2,147,483,647, the largest 32-bit integer, so a whole number has to be
// accepted with a wider type, too.
test.each<[string, object, readonly unknown[], readonly unknown[]]>([
  ['a whole number', { type: 'integer' }, [5, 3_000_000_000, -1], [1.5, 'a']],
  ['a long number', { type: 'integer', format: 'int64' }, [5, 3_000_000_000], [1.5]],
  ['a whole number or nothing', { type: ['integer', 'null'] }, [5, 3_000_000_000, null], [1.5]],
  ['an alternative for anything', { anyOf: [{}, { type: ['null', 'string'] }] }, [5, 'a', null], []],
  ['a first item', { type: 'array', prefixItems: [{ type: 'string' }] }, [['a'], ['a', 5]], [[5]]],
])('MongoDB and a module take %s as its schema does', async (_, a, good, bad) => {
  const schema = { $schema: 'https://json-schema.org/draft/2020-12/schema', type: 'object', properties: { a } };
  const { module, script } = await readModule(JSON.stringify(schema), readJson);
  const [save, isValid] = [createSaver(module), createJudge(script)];

  // Good values go through the module first, so the validator sees the types that would be stored.
  for (const value of good) expect(isValid(await save({ a: value })), JSON.stringify(value)).toBe(true);
  // Wrong values go to the validator directly, so this line checks the script and not the module.
  for (const value of bad) expect(isValid({ a: value }), JSON.stringify(value)).toBe(false);
});
