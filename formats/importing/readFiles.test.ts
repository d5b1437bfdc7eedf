/*
 * Runs readFiles on short texts that openFile supplies by path, and checks the outcomes: a result
 * with its parts and warnings, or an error. Several tests read the same files together, alone or
 * in another order, because one file may refer to what another defines. The test of the view goes
 * on through getFileParts and importParts to the merged model.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { createTextFile } from '../reading/sourceFile.ts';
import { describeWarning, listWarnings } from './describeImport.ts';
import { getFileParts } from './fileParts.ts';
import { importParts } from './importParts.ts';
import { readFiles } from './readFiles.ts';

const texts: Readonly<Record<string, string>> = {
  'post.js': "model('Post', new Schema({ by: { type: ObjectId, ref: 'User' } }))",
  'user.js': "model('User', new Schema({}))",
};

test('nobody is told of an entity that a later file of the import brings', async () => {
  const countWarnings = async (...paths: readonly string[]) => {
    // In a variable of its own, the format would widen to string without the const assertion.
    const files = paths.map((path) => ({ path, format: 'mongoose' }) as const);
    const model = { id: 'model', appTarget: 'MONGODB', modelName: '', definitions: { id: 'block', properties: [] } };
    const openFile = async (path: string) => createTextFile(path, texts[path] ?? '');
    const outcomes = await readFiles(
      { files, target, model, options: {} },
      { openFile, report: () => {}, ask: async () => true },
    );
    // A file that failed gives false here, which can't equal an expected count.
    return outcomes.map((outcome) => 'result' in outcome && outcome.result.warnings?.length);
  };
  expect(await countWarnings('post.js')).toEqual([1]);
  // post.js still comes first, so its reference to User has to be judged with user.js known as
  // well.
  expect(await countWarnings('post.js', 'user.js')).toEqual([0, 0]);
});

test('a view of a dump finds its collection in a later file, and in the model', async () => {
  const options = { viewOn: 'people', pipeline: [] };
  // The view knows its collection by name only, and its file is read before the one that brings
  // people.
  const dump: Readonly<Record<string, object>> = {
    'adults.metadata.json': { options, indexes: [], uuid: '', collectionName: 'adults' },
    'people.metadata.json': { options: {}, indexes: [], uuid: 'a1', collectionName: 'people' },
  };
  // Each call is an import of its own into the model it is given, so a later call can build on
  // what an earlier one returned.
  const merge = async (before: Model, ...paths: readonly string[]) => {
    const outcomes = await readFiles(
      { files: paths.map((path) => ({ path, format: 'json' })), target, model: before, options: {} },
      {
        openFile: async (path) => createTextFile(path, JSON.stringify(dump[path])),
        report: () => {},
        ask: async () => true,
      },
    );
    const files = outcomes.flatMap((outcome) =>
      'result' in outcome ? getFileParts(target, before, outcome, true) : [],
    );
    return (await importParts({ target, model: before, files, choose: async () => 'merge' })).model;
  };
  const first = await merge(getEmptyModel(target), 'adults.metadata.json', 'people.metadata.json');
  // The name from the file has become the id of the collection in the model.
  expect(first.views).toMatchObject([{ name: 'adults', viewOn: first.collections![0]!.id }]);
  // Only the view is read this time, so its collection has to come from the model. Equal views
  // also mean that no second view and no new id came about.
  expect((await merge(first, 'adults.metadata.json')).views).toEqual(first.views);
});

test('Avro schemas find each other’s types in the files of the same import, in any order', async () => {
  const record = (name: string, namespace: string, type: unknown) =>
    JSON.stringify({ type: 'record', name, namespace, fields: [{ name: 'value', type }] });
  // Order needs geo.Address, which in turn needs State. That name stands without a namespace and
  // is found in geo, the one of the schema that uses it.
  const schemas: Readonly<Record<string, string>> = {
    'order.avsc': record('Order', 'shop', ['null', 'geo.Address']),
    'address.avsc': record('Address', 'geo', 'State'),
    'state.avsc': JSON.stringify({ type: 'enum', name: 'State', namespace: 'geo', symbols: ['OLD', 'NEW'] }),
  };
  const read = async (...paths: readonly string[]) => {
    const model = { id: 'model', appTarget: 'MONGODB', modelName: '', definitions: { id: 'block', properties: [] } };
    const outcomes = await readFiles(
      { files: paths.map((path) => ({ path, format: 'json' })), target, model, options: {} },
      { openFile: async (path) => createTextFile(path, schemas[path]!), report: () => {}, ask: async () => true },
    );
    return outcomes.map((outcome) => {
      if (!('result' in outcome)) return outcome.error.message;
      const [entity] = outcome.result.parts.collections ?? [];
      const definitions = entity?.definitions?.properties ?? [];
      // A schema without definitions gives the names of its own fields instead. Sorting keeps the
      // order in which types were found out of the comparison.
      return (definitions.length > 0 ? definitions : (entity?.properties ?? [])).map(({ name }) => name).toSorted();
    });
  };
  const needed = ['geo.Address', 'geo.State'];
  // Order gets geo.State too, though it mentions only geo.Address: types are followed from file to
  // file. The outcomes keep the order of the paths, and so the next line expects the same lists
  // reversed.
  expect(await read('order.avsc', 'address.avsc', 'state.avsc')).toEqual([needed, ['geo.State'], ['state']]);
  expect(await read('state.avsc', 'address.avsc', 'order.avsc')).toEqual([['state'], ['geo.State'], needed]);
  // Without state.avsc the read function returns a message in place of a list of names.
  expect(await read('address.avsc')).toEqual([expect.stringContaining('uses the type "State"')]);
});

test('scripts that belong together arrive without those that fail or undo them', async () => {
  // Table a keeps both columns only if the part of 1.sql behind migrate:down and the whole of
  // 2.down.sql are left out. Otherwise the table, or its column b, would be dropped again.
  const scripts: Readonly<Record<string, string>> = {
    '1.sql':
      '-- migrate:up\nALTER TABLE IF EXISTS a ALTER a DROP DEFAULT; DROP TABLE IF EXISTS a; CREATE TABLE a (a int);\n-- migrate:down\nDROP TABLE a;',
    '2.sql': 'ALTER TABLE a ADD COLUMN b int;',
    '2.down.sql': 'ALTER TABLE a DROP COLUMN b;',
    '3.sql': 'CREATE TABLE c int;',
    'rights.sql': 'CREATE POLICY p ON a SOMEHOW;',
  };
  // Adds a path that has no text, and one that is already in the list.
  const files = [...Object.keys(scripts), 'gone.sql', '1.sql'].map((path) => ({ path, format: 'ddl' }) as const);
  const model = { id: 'model', appTarget: 'MONGODB', modelName: '', definitions: { id: 'block', properties: [] } };
  const openFile = async (path: string) => {
    const text = scripts[path];
    // Stands for a file that can't be opened. readFiles has to turn this into an outcome with the
    // path, not fail as a whole.
    if (text === undefined) throw new Error('It is gone.');
    return createTextFile(path, text);
  };
  const outcomes = await readFiles(
    { files, target, model, options: { dialect: 'postgres' } },
    { openFile, report: () => {}, ask: async () => true },
  );
  const read = outcomes.flatMap((outcome) => ('result' in outcome ? [outcome.result] : []));
  const fields = read.flatMap(({ parts }) => parts.collections?.map(({ properties }) => properties?.length));
  // One table with two fields, a from 1.sql and b from 2.sql, so the scripts were applied to each
  // other and the repeated 1.sql added nothing.
  expect(fields).toEqual([2]);
  // The list is exact: the statements of 1.sql with IF EXISTS, which run before there is a table
  // a, cause no warning.
  expect(read[0]?.warnings?.map(({ place }) => place?.file)).toEqual(['2.down.sql', 'rights.sql']);
  expect(outcomes.flatMap((outcome) => ('error' in outcome ? outcome.path : []))).toEqual(['3.sql', 'gone.sql']);
});

// In the first three cases only b.sql has the type, the key or the index in question, so the first
// warning must name it. In the last, both scripts have the same TABLESPACE clause, and the warning
// names the folder that they share.
test.each([
  ['CREATE TABLE b (id a_type);', 'b.sql'],
  ['CREATE TABLE b (id int, FOREIGN KEY (id) REFERENCES lost (id));', 'b.sql'],
  ['CREATE INDEX i ON lost (id);', 'b.sql'],
  ['CREATE TABLE b (id int) TABLESPACE t;', 'in'],
])('of two scripts, a warning names the right one, or their folder: %s', async (text, expected) => {
  const texts: Readonly<Record<string, string>> = {
    '/in/a.sql': 'CREATE TABLE a (id int) TABLESPACE t;',
    '/in/b.sql': text,
  };
  const model = { id: 'model', appTarget: 'MONGODB', modelName: '', definitions: { id: 'block', properties: [] } };
  const outcomes = await readFiles(
    {
      files: Object.keys(texts).map((path) => ({ path, format: 'ddl' })),
      target: exampleTarget,
      model,
      options: { dialect: 'postgres' },
    },
    { openFile: async (path) => createTextFile(path, texts[path] ?? ''), report: () => {}, ask: async () => true },
  );
  const warnings = listWarnings(outcomes.flatMap((outcome) => ('result' in outcome ? outcome : [])));
  // The anchor and the colon make the place the whole beginning of the text, so "in: " doesn't
  // match a warning that starts with a path below that folder.
  expect(describeWarning(warnings[0]!)).toMatch(new RegExp(`^${expected}: `));
});

// The third value is how the text of the file begins. The workbook and the zip file begin alike
// but expect different sentences, so the text alone can't decide what is said.
test.each([
  ['a.sql.gz', 'ddl', '\u001F\uFFFD\b', 'Unpack it'],
  ['a.xlsx', 'json', 'PK\u0003\u0004', 'is a workbook'],
  ['a.zip', 'ddl', 'PK\u0003\u0004', 'Unpack it'],
  ['a.parquet', 'json', 'PAR1\u0015', 'Parquet'],
  ['a.avro', 'json', 'Obj\u0001', 'Avro'],
  ['a.png', 'yaml', '\u2030PNG\0', 'is not a text'],
] as const)('%s says what it is, and what to do', async (path, format, text, sentence) => {
  const model = { id: 'model', appTarget: 'MONGODB', modelName: '', definitions: { id: 'block', properties: [] } };
  const openFile = async () => createTextFile(path, text);
  const [outcome] = await readFiles(
    { files: [{ path, format }], target, model, options: {} },
    { openFile, report: () => {}, ask: async () => true },
  );
  // Such a file doesn't make readFiles reject. Its message arrives in the outcome, whatever format
  // was asked for.
  expect(outcome).toMatchObject({ error: { message: expect.stringContaining(sentence) } });
});
