/*
 * Small scripts, schemas and documents run through the real readers, getFileParts and importParts,
 * and the tests compare the sentences and lists of names that come out with exact expectations.
 * Most tests pass the model of one reading on to the next, since what counts as gone, as new or as
 * already said depends on what earlier readings left in it. The order of the calls within a test
 * therefore matters. Only the first test does without a reader: it hands failures straight to
 * describeFailures.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import type { FailedFile } from './channels.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { readText } from '../../testing/readText.ts';
import { readJson } from '../documents/readFile.ts';
import { readMongoose } from '../mongoose/readMongoose.ts';
import type { Reader } from '../reading/reader.ts';
import { readDdl } from '../sql/readDdl.ts';
import type { ChooseStrategy, Conflict, Strategy } from './conflicts.ts';
import { describeFailures, describeImported, listWarnings } from './describeImport.ts';
import { getFileParts } from './fileParts.ts';
import type { SourceFormat } from './formats.ts';
import { importParts } from './importParts.ts';

const broken: FailedFile = {
  path: '/in/a.json',
  format: 'json',
  error: { message: 'Broken', place: { line: 2, column: 5 } },
};
/**
 * The type in the error makes this a warning. Without a place, its line has just the file name
 * before the colon.
 */
const empty: FailedFile = { path: '/in/b.yaml', format: 'yaml', error: { message: 'Empty', type: 'warning' } };
const heading = 'Reverse engineering finished with error for files(for more details please check log file):';

// The second number is how many files were chosen, not how many failed. The heading needs an error
// and more than one chosen file: the first row has an error but one file, the next two have three
// files but just warnings. In the last row one error makes the whole an error, so the warning
// among the lines gets its own mark, and two formats lead to the title for several types.
test.each([
  [[broken], 1, 'Error reading JSON Data file', '1) a.json, line 2, column 5: Broken'],
  [[empty], 3, 'Warning', '1) b.yaml: Empty'],
  [[{ ...empty, error: { ...empty.error, title: 'Nothing there' } }], 3, 'Nothing there', '1) b.yaml: Empty'],
  [
    [broken, empty],
    3,
    'Error reading YAML and JSON file types',
    `${heading}\n1) a.json, line 2, column 5: Broken\n2) b.yaml: [warning]: Empty`,
  ],
])('files that failed, %#', (failures, fileCount, title, message) => {
  expect(describeFailures(failures, fileCount)).toMatchObject({ title, message });
});

// Both click.js and buy.js require event.js, so reading them can come upon its trim again. Such a
// warning has event.js as its place, and the same file, line, column and message make it a
// repetition that is dropped. The getter in buy.js is news and stays.
test('what is said of a file that several others refer to is said once', async () => {
  const files = {
    'event.js': 'module.exports = mongoose.model("Event", new Schema({ email: { type: String, trim: true } }));',
    'click.js': 'require("./event").discriminator("Click", new Schema({ url: String }));',
    'buy.js': 'require("./event").discriminator("Buy", new Schema({ price: { type: Number, get: round } }));',
  };
  const read = Object.entries(files).map(async ([path, text]) => ({
    path,
    format: 'mongoose' as const,
    result: await readText(readMongoose, { text, target: mongoDbTarget, path, others: files }),
  }));
  // Promise.all returns the results in the order of the files, whichever is read first, so the
  // expected order is fixed.
  const warnings = listWarnings(await Promise.all(read));

  expect(warnings.map(({ names, place }) => [place.file, names])).toEqual([
    ['event.js', ['trim of email']],
    ['buy.js', ['get of price']],
  ]);
});

test('an import tells what has changed, and names what would go with a schema and what only the model has', async () => {
  // Each call of read below starts from this model and replaces it, so the calls have to be
  // awaited one after the other.
  let model = getEmptyModel(target);
  const asked: Conflict[] = [];
  const read = async (text: string, strategy: Strategy = 'merge', readAs?: readonly string[]) => {
    const result = await readText(readDdl, { text, target, options: { dialect: 'postgres' } });
    const files = [getFileParts(target, model, { path: 'a.sql', format: 'ddl', result })];
    // The same answer goes for conflicts of every level, but only those of containers are
    // collected for the last expectation.
    const choose = async (conflict: Conflict): Promise<Strategy> => {
      if (conflict.level === 'container') asked.push(conflict);
      return strategy;
    };
    // Has to be taken before the assignment below, or the model would be compared with itself and
    // nothing would ever be new.
    const before = model;
    const imported = await importParts({ target, model, files, choose });
    model = imported.model;
    return describeImported(target, { before, after: model, ...imported, readAs }).split('\n');
  };
  const tables = 'CREATE TABLE a (id int PRIMARY KEY, n int); CREATE TABLE b (a int REFERENCES a (id));';

  expect(await read(tables)).toEqual(['Imported. Tables: 2, Relationships: 1']);
  expect(await read(tables)).toEqual(['Nothing has changed: the model has all of this already.']);
  // The second script lacks b and a.n, brings c, and turns a.id from int to bigint. What it lacks
  // stays in the model, and so still matters to the readings that follow.
  expect(await read('CREATE TABLE a (id bigint PRIMARY KEY); CREATE TABLE c (id int);')).toEqual([
    'Gone from the source since it was last read, and kept in the model: b, a.n',
    'Imported. Tables: 1',
    'Changed. Tables: 1 (a)',
  ]);
  // This time a is gone for the first time and is named, while b was named by the reading before
  // and is now only counted. Oracle is passed twice and printed once.
  const more = 'CREATE TABLE c (id int); CREATE TABLE d (id int);';
  expect(await read(more, 'merge', ['Oracle', 'Oracle'])).toEqual([
    'Gone from the source since it was last read, and kept in the model: a',
    'Imported. Tables: 1 (read as Oracle)',
    'Only in the model, as was said before: 1',
  ]);
  // By now the model has a, b, c and d. The script has just a, so replacing the schema would take
  // the other three with it, and the question has to name them.
  await read('CREATE TABLE a (id int PRIMARY KEY);', 'replace');
  expect(asked.at(-1)).toEqual({ level: 'container', name: 'public', onlyInModel: ['b', 'c', 'd'] });
});

test('what has gone since the last reading is named with its schema, and is a number from then on', async () => {
  // Unlike in the test above, the model comes in as an argument and goes out with the result, so
  // several readings can branch off from the same state.
  const read = async (model: Model, text: string) => {
    const result = await readText(readDdl, { text, target, model, options: { dialect: 'postgres' } });
    const files = [getFileParts(target, model, { path: 'a.sql', format: 'ddl', result })];
    const imported = await importParts({ target, model, files, choose: async () => 'merge' });
    const told = describeImported(target, { before: model, after: imported.model, ...imported });
    return {
      model: imported.model,
      text: told.replace('Gone from the source since it was last read, and kept in the model', 'Gone'),
    };
  };
  // A second table called orders, in another schema, is in all the scripts. It shows why the
  // schema has to be part of the name that is reported.
  const before = 'CREATE TABLE staging.orders (id int);';
  const orders = 'CREATE TABLE core.orders (id int PRIMARY KEY, a int, b int, UNIQUE (a, b));';
  const { model } = await read(getEmptyModel(target), before + orders);
  const dropped = await read(model, before);
  expect(dropped.text).toBe('Gone: core.orders\nNothing else has changed.');
  const again = await read(dropped.model, before);
  expect(again.text).toContain(
    'Nothing has changed: the model has all of this already.\nOnly in the model, as was said before: 1',
  );
  // Reading the same script again must leave no trace in the model, not even a new note of what is
  // gone.
  expect(again.model).toEqual(dropped.model);
  // Once the source has the table again, the earlier notice no longer counts: when it disappears a
  // second time, it is named again and not just counted.
  const back = await read(again.model, before + orders);
  expect((await read(back.model, before)).text).toContain('Gone: core.orders\n');

  // The same table under another schema counts as one that is gone and one that is new, not as a
  // move.
  const moved = await read(model, before + orders.replace('core', 'sales'));
  expect(moved.text).toBe('Gone: core.orders\nImported. Tables: 1');
  // What is left is "core.orders (id int, a int, b int)". The table and its fields are still
  // there, so the keys are named with their holder: the unique key at the table with its fields,
  // the primary key at the column.
  const keyless = await read(model, before + orders.replace(' PRIMARY KEY', '').replace(', UNIQUE (a, b)', ''));
  expect(keyless.text).toBe(
    'Gone: core.orders (Unique key: a, b), core.orders.id (Primary key)\nNothing else has changed.',
  );
  // The model has kept both keys, so getting them back from the source changes nothing.
  expect((await read(keyless.model, before + orders)).text).toContain('Nothing has changed');

  // People may have taken over the comment of a database, so it stays.
  const described = await read(model, `${before}${orders} COMMENT ON COLUMN core.orders.a IS 'Amount';`);
  // The script has the column but no comment on it any more. That is reported once by name, and
  // the next reading turns it into a number.
  const silent = await read(described.model, before + orders);
  expect(silent.text).toBe('Gone: core.orders.a (Description)\nNothing else has changed.');
  expect((await read(silent.model, before + orders)).text).toContain('as was said before: 1');
  // Going through text gives a copy, and replace changes the first "Amount" in it. The description
  // then differs from what the script had said, so it counts as a person's own and isn't reported
  // as gone.
  const byHand = JSON.parse(JSON.stringify(described.model).replace('Amount', 'What is paid')) as Model;
  expect((await read(byHand, before + orders)).text).toContain('Nothing has changed');
});

test('what a source has no more is named, and kept, unless it was replaced', async () => {
  // The function read looks this up at each call, so the assignment near the end changes the
  // strategy for the readings after it.
  let choose: ChooseStrategy = async () => 'merge';
  const read = async (model: Model, text: string, reader: Reader = readDdl, format: SourceFormat = 'ddl') => {
    const result = await readText(reader, { text, target, options: { dialect: 'postgres' } });
    const files = [getFileParts(target, model, { path: 'a.sql', format, result })];
    return importParts({ target, model, files, choose });
  };
  const parent = 'CREATE TABLE a (id int PRIMARY KEY);';
  const script = `${parent} CREATE TABLE b (a int REFERENCES a (id)); CREATE INDEX by_a ON b (a);`;
  const { model } = await read(getEmptyModel(target), script);
  // Table b is still in the script, so the index and the relationship it lost are named one by
  // one. Where b itself is gone, as in the next expectation, its name stands for all that belongs
  // to it.
  expect((await read(model, `${parent} CREATE TABLE b (a int);`)).keptNames).toEqual(['b.by_a', 'b.fk_a_id_to_b_a']);
  expect((await read(model, parent)).keptNames).toEqual(['b']);
  // The key covers the same columns with or without a name for its constraint, so losing just that
  // name is no loss to report.
  const lines = (constraint: string): string => `CREATE TABLE c (a int, b int, ${constraint} PRIMARY KEY (a, b));`;
  const named = await read(getEmptyModel(target), lines('CONSTRAINT c_key'));
  expect((await read(named.model, lines(''))).keptNames).toEqual([]);

  const withMargin = (table: Entity): Entity => ({
    ...table,
    properties: [...(table.properties ?? []), { id: 'margin', name: 'margin', type: 'numeric' }],
  });
  const drawn = { ...model, collections: model.collections?.map(withMargin) };
  // A person has added this column, so no source has lost it.
  expect((await read(drawn, script)).keptNames).toEqual([]);

  const describe = (address: object): string =>
    JSON.stringify({ $schema: 'http://json-schema.org/draft-07/schema#', properties: { address } });
  const street = describe({ type: 'object', properties: { zip: {}, street: {} } });
  const known = await read(getEmptyModel(target), street, readJson, 'json');
  const zip = describe({ type: 'object', properties: { zip: {} } });
  // A schema is taken to describe the whole object, so a property it lacks is gone.
  expect((await read(known.model, zip, readJson, 'json')).keptNames).toEqual(['example.address.street']);
  // Some documents of a server's collection don't show what the others have.
  expect((await read(known.model, '{"address": {"zip": 1}}', readJson, 'instance')).keptNames).toEqual([]);

  // With this strategy nothing that the source lacks is kept, so there is nothing to name, neither
  // parts of a table nor a whole one.
  choose = async () => 'replace';
  expect((await read(model, `${parent} CREATE TABLE b (a int);`)).keptNames).toEqual([]);
  expect((await read(model, parent)).keptNames).toEqual([]);
});
