/*
 * Gives the reader short pieces of Mongoose source and compares the parts and warnings that it
 * returns. Most tests go through `read` and turn the parts into text with `outlineParts`: there
 * `!` marks a required field, `*` the key, `#` a shared definition, and a line with an arrow shows
 * a relationship. The test of discriminators goes further and imports several files into one
 * model, where the order of the files and the parts read so far matter.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { getFileParts } from '../importing/fileParts.ts';
import { type FileParts, importParts } from '../importing/importParts.ts';
import type { Reader } from '../reading/reader.ts';
import { readMongoose } from './readMongoose.ts';

/**
 * The path names the entity when a schema has neither a model nor a variable, which is why some
 * outlines start with `user`. `others` holds the files that an import or `require` can reach, and
 * `reader` can be replaced to pass the parts of earlier files.
 */
const read = (text: string, others?: Record<string, string>, reader: Reader = readMongoose) =>
  readText(reader, { text, target, path: 'user.js', others });

test('a model becomes an entity with its options, subschemas and indexes', async () => {
  // The import says `./address` while the file is `address.js`, so the extension has to be found.
  // That schema adds itself as a field, which only a definition referred to by name can express,
  // since copying it in place would have no end.
  const { parts } = await read(
    `import mongoose, { Schema as S } from 'mongoose';
     import { addressSchema } from './address';
     const roles = Object.freeze({ admin: 'a', guest: 'g' });
     const user = new S({
       mail: { type: String, required: [true, 'Needed'], match: /^[a-c_]+@\\w+\\.de$/i, unique: true },
       role: { type: 'String', enum: Object.values(roles), default: roles.guest },
       age: { type: Number, min: -1, max: [10 * 12, 'Too old'] },
       place: { type: { type: String }, at: [Number] },
       anything: [{ type: S.Types.Mixed }],
       homes: [addressSchema],
       boss: { type: mongoose.Types.ObjectId, ref: 'User' },
     }, { timestamps: { updatedAt: false } });
     user.index({ role: 1, age: -1 });
     export default mongoose.models.User || mongoose.model('User', user, 'people');`,
    {
      'address.js':
        'export const addressSchema = new Schema({ city: String }); addressSchema.add({ before: addressSchema });',
    },
  );
  const [entity] = parts.collections!;

  expect(outlineParts(parts)).toEqual([
    'User { _id!* objectId, mail! string, role string, age numeric, place document { type string, at array { numeric } }, anything array, homes array { #address }, boss objectId, createdAt date }',
    '#address document { _id objectId, city string, before #address }',
    'User.boss -> User._id (0..n)',
  ]);
  // The slice leaves out `_id` and takes `mail`, `role` and `age`. A model's pattern has no flags,
  // so `i` is spelled out: `[a-c_]` becomes `[a-cA-C_]` and `de` becomes `[dD][eE]`, while `\w`
  // covers both cases already. The maximum `[10 * 12, 'Too old']` is computed to 120 and loses its
  // message.
  expect(entity!.properties!.slice(1, 4)).toMatchObject([
    { pattern: String.raw`^[a-cA-C_]+@\w+\.[dD][eE]$` },
    { enum: ['a', 'g'], default: 'g' },
    { minimum: -1, maximum: 120 },
  ]);
  // The third argument of `model` gives the collection's name. `unique` on a field makes an index
  // just as `index()` does, and both names are built from fields and directions.
  expect(entity).toMatchObject({
    code: 'people',
    indexes: [{ name: 'mail_1', unique: true }, { name: 'role_1_age_-1' }],
  });
});

/**
 * A title, the source and its outline. In the second case `ref('A')` takes the default `required =
 * true`, hence `boss!`, but `aide` turns it off. In the third, `typeKey` makes `type: Date` a
 * plain field. In the last, `more` calls itself twice, so following it 20 levels deep would
 * already take about a million calls: a limit on depth alone isn't enough.
 */
const outlines: readonly (readonly [string, string, readonly string[]])[] = [
  [
    'one name in two functions',
    `exports.a = () => { const schema = new Schema({ a: String }); return model('A', schema); };
     exports.b = function () { var schema; schema = new Schema({ b: String }); return model('B', schema); };`,
    ['A { _id!* objectId, a string }', 'B { _id!* objectId, b string }'],
  ],
  [
    'functions that make fields and schemas',
    `const ref = (name, { required = true } = {}) => ({ type: ObjectId, ref: () => name, required });
     function make(more) { return new Schema(Object.assign({}, { at: Date }, more)); }
     model('A', make({ boss: ref('A'), aide: ref('B', { required: false }) })); model('B', make({}));`,
    [
      'A { _id!* objectId, at date, boss! objectId, aide objectId }',
      'B { _id!* objectId, at date }',
      'A.boss -> A._id (0..n)',
      'A.aide -> B._id (0..n)',
    ],
  ],
  [
    'dotted paths, options that are set later, and a plugin of the project',
    `const a = new Schema({ 'meta.votes': Number, 'meta.type': { $type: String }, type: Date }, { typeKey: '$type' });
     a.set('timestamps', { updatedAt: false });
     a.plugin((schema, { name }) => { schema.add({ [name]: Date }); }, { name: 'gone' });`,
    ['a { _id!* objectId, meta document { votes numeric, type string }, type date, gone date, createdAt date }'],
  ],
  [
    'a ref in a subschema',
    `const line = new Schema({ of: { type: ObjectId, ref: 'A' } }); model('A', new Schema({ lines: [line] }));`,
    [
      'A { _id!* objectId, lines array { #line } }',
      '#line document { _id objectId, of objectId }',
      'A.lines.line.of -> A._id (0..n)',
    ],
  ],
  [
    'functions that call themselves twice',
    'const more = (n) => ({ ...more(n), ...more(n) }); new Schema({ a: Date, ...more(1) });',
    ['user { _id!* objectId, a date }'],
  ],
];

test.each(outlines)('%s', async (_, text, outline) => {
  expect(outlineParts((await read(text)).parts)).toEqual(outline);
});

// `Person` needs an irregular plural, and the `collection` option wins over the plural `logs`.
test('a model that names no collection has the one that Mongoose gives it', async () => {
  const { parts } = await read(`model('Person', new Schema({})); model('Log', new Schema({}, { collection: 'log' }));`);
  expect(parts.collections).toMatchObject([
    { collectionName: 'Person', code: 'people' },
    { collectionName: 'Log', code: 'log' },
  ]);
});

test('a type that the model lacks stores what Mongoose does', async () => {
  const { parts, warnings } = await read(
    `model('Event', new Schema({ key: Schema.Types.UUID, more: Schema.Types.Mixed }));`,
  );
  expect(parts.collections![0]!.properties).toMatchObject([
    { name: '_id' },
    { type: 'binary' },
    { type: 'document', quorvelanMeta: { untoldType: 'document' } },
  ]);
  // The whole list is compared, so `Mixed` must raise no warning, while a UUID stored as binary
  // must.
  expect(warnings!.map(({ message }) => message.split(' ')[0])).toEqual(['"key"']);
});

test('the discriminators of a model gather in its collection, whichever files they are in', async () => {
  // The order is part of the test: `all.js` comes before the model that it extends, and `event.js`
  // before the `User` that it refers to. `lost.js` extends a file that isn't there, so its schema
  // becomes an entity of its own.
  const files = {
    'all.js': `require('./event.js').discriminator('Any', new Schema({}))`,
    'event.js': `module.exports = model('Event', new Schema({ at: Date, user: { type: ObjectId, ref: 'User' } }))`,
    'click.js': `require('./event.js').discriminator('Click', new Schema({ url: { type: String, unique: true } }))`,
    'visit.js': `require('./event.js').discriminator('Visit', new Schema({ url: String, by: { type: ObjectId, ref: 'Click' } }))`,
    'stay.js': `require('./event.js').discriminator('Stay', new Schema({ url: String }))`,
    'user.js': `model('User', new Schema({}))`,
    'lost.js': `require('./unknown.js').discriminator('Lost', new Schema({ a: String }))`,
  };
  let model = getEmptyModel(target);
  const importAll = async () => {
    const parts: FileParts[] = [];
    for (const [path, text] of Object.entries(files)) {
      // `earlier` is collected when the reader is called, so it holds the files before this one in
      // the list, but not those after it.
      const reader: Reader = (request) => readMongoose({ ...request, earlier: parts.map((file) => file.parts) });
      const result = await readText(reader, { text, target, path, others: files });
      parts.push(getFileParts(target, model, { path, format: 'mongoose', result }));
    }
    // The first round starts with an empty model and has nothing to merge with. Later rounds meet
    // their own entities again.
    const choose = async () => (model.collections?.length ? 'merge' : 'keepBoth');
    return (await importParts({ target, model, files: parts, choose })).model;
  };
  for (const _round of [1, 2]) model = await importAll();

  // A further import of the same files must change nothing, neither doubling alternatives nor
  // adding relationships.
  expect(await importAll()).toEqual(model);
  // `by` refers to `Click`, whose documents are stored with the events, so the relationship leads
  // to `Event`.
  expect(outlineParts({ collections: model.collections!, relationships: model.relationships! })).toEqual([
    'Event { _id!* objectId, at date, user objectId, oneOf { document { __t! string }, document { __t! string, url string }, document { __t! string, url string, by objectId }, document { __t! string, url string }, document { not } } }',
    'User { _id!* objectId }',
    'Lost { _id!* objectId, a string }',
    'Event.by -> Event._id (0..n)',
    'Event.user -> User._id (0..n)',
  ]);
  // Only `Click` declares `url` unique. Without the filter, the index would also refuse equal
  // addresses in `Visit` and `Stay`, which share the collection.
  expect(model.collections![0]).toMatchObject({
    code: 'events',
    indexes: [{ name: 'url_1', unique: true, partialFilterExpression: '{"__t":"Click"}' }],
  });
});

test('what a model has no place for is named', async () => {
  const { warnings } = await read(
    `new Schema({
       key: { type: String, default: () => nanoid(), required: function () { return this.old; } },
       list: { type: [Number], default: [1] },
       home: { type: new Schema({ city: String }), default: () => ({}) },
       ...{ now: { type: Date, default: () => new Date() }, none: { type: [String], default: [] } },
       secret: { type: String, select: false, trim: false, lowercase: true, label: 'Secret' },
       open: { type: String, select: true, get: undefined, validate: [] },
       born: { type: Date, min: '1900-01-01', max: Date.now },
       year: { type: Number, min: 1900, max: new Date().getFullYear() },
       state: { type: String, enum: ['new', states.old] },
     }, { strict: 'throw', versionKey: false, id: true, timestamps: { updatedAt: 'changed' } })
       .set('toJSON', { transform: (_, { secret, ...shown }) => shown });`,
  );
  // Lost options come with `names`, but a value known only at run time is quoted in the message
  // after the colon. One such value, `states.old`, makes the whole `enum` unknown. Options that
  // repeat a default, such as `trim: false` or `id: true`, are absent, and so is the default of
  // `now`, since a model can express the current time.
  expect(warnings!.flatMap(({ names, message }) => names ?? message.split(': ')[1])).toEqual([
    'timestamps of Schema',
    'strict of Schema',
    'versionKey of Schema',
    'toJSON of Schema',
    'default of key',
    'required of key',
    'default of list',
    'default of home',
    'select of secret',
    'lowercase of secret',
    'min of born',
    'max of born',
    'new Date().getFullYear()',
    "['new', states.old]",
  ]);
});

test('nothing is run, and what only a run would tell is named', async () => {
  // `const a = a` refers to itself, so looking up its value must end without an answer. A field
  // whose type stays unknown is kept as a string with a warning, but the unknown spread has no
  // field names to keep.
  const { parts, warnings } = await read(
    'globalThis.wasRun = true;\nconst a = a;\nmodule.exports = new Schema({ ...more(), b: pick(), a });',
  );

  // The reader shares this global object, so running the text would leave a trace here.
  expect(globalThis).not.toHaveProperty('wasRun');
  expect(outlineParts(parts)).toEqual(['user { _id!* objectId, b string, a string }']);
  expect(warnings).toMatchObject([
    { skipped: 'field group', place: { line: 3 } },
    { skipped: 'type' },
    { skipped: 'type' },
  ]);
});

test('a document may have no parent by a reference that it may lack', async () => {
  const { parts } = await read(
    `const ref = { type: ObjectId, ref: 'User' };
     model('User', new Schema({ boss: { ...ref, required: true }, aide: ref, home: { type: { host: { ...ref, required: true } } } }));`,
  );

  // The order is `boss`, `aide`, `host`. `host` is required, but only within `home`, which a
  // document may lack, so its parent stays optional.
  expect(parts.relationships).toMatchObject([
    { parentCardinality: '1', childCardinality: '0..n' },
    { parentCardinality: '0..1', childCardinality: '0..n' },
    { parentCardinality: '0..1', childCardinality: '0..n' },
  ]);
});

test('a field finds the model of a file that is read after its own', async () => {
  const post = await read(`model('Post', new Schema({ by: { type: ObjectId, ref: 'User' } }))`);
  const { parts } = await read(`model('User', new Schema({}))`, {}, (request) =>
    readMongoose({ ...request, earlier: [post.parts] }),
  );

  // The relationships come from the second read alone: reading `User` has to complete the
  // reference that `Post` left open.
  expect(outlineParts({ ...parts, collections: [...post.parts.collections!, ...parts.collections!] })).toContain(
    'Post.by -> User._id (0..n)',
  );
});

test.each([
  ['\nnew Schema({ a: })', /Invalid Mongoose Schema/, { line: 2 }],
  ['const a = 1;', /no "new Schema/, undefined],
])('%j is refused', async (text, message, place) => {
  await expect(read(text)).rejects.toMatchObject({ message: expect.stringMatching(message), ...(place && { place }) });
});
