/*
 * Merges several sources into one model in turn and checks what stays, goes or is named where they
 * disagree. The path given with an import tells the sources apart, and the model that comes out of
 * one import goes into the next, so the order of the calls matters. What the sources have said
 * before travels along in quorvelanMeta; a test that omits it continues without that past. Several
 * tests also read the same text twice, which must change nothing or name nothing more.
 */
import { expect, test } from 'vitest';
import { mapValues } from '../../common/records.ts';
import { jsonTarget } from '../../config/builtInTargets.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, omit, pick } from '../../model/objects.ts';
import { digestStatement, withSourceDigests } from '../../model/sourceDigest.ts';
import { listLostFunctions } from '../../modelling/items/lostFunctions.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { importFile, mergeFile } from '../../testing/mergeFile.ts';
import { readText } from '../../testing/readText.ts';
import { readJson } from '../documents/readFile.ts';
import { readDdl } from '../sql/readDdl.ts';
import { beginningOfHeader } from '../writing/scriptHeader.ts';

/**
 * The name becomes the path, so merging under the same name again counts as a new version of that
 * script, and another name as another source.
 */
const merge = async (model: Model, name: string, text: string): Promise<Model> => {
  const result = await readText(readDdl, { text, target, model, options: { dialect: 'postgres' } });
  return mergeFile(target, model, { path: `${name}.sql`, format: 'ddl', result });
};

/**
 * The check on id is in both variants. Only the rules of credit come and go, so a table without
 * them still has one check.
 */
const writeCustomers = (rules: string): string =>
  `CREATE TABLE customers (id int PRIMARY KEY CHECK (id > 0), credit int ${rules});`;
const rules = writeCustomers('NOT NULL DEFAULT 5 CHECK (credit > 0)');
const noRules = writeCustomers('');

/**
 * Reduces a model to the second column, which is credit, and the number of checks in its table.
 */
const listRules = ({ collections: [table] = [] }: Model) => [
  pick(table?.properties?.[1] ?? {}, ['required', 'default']),
  listRows(getProperty(table, 'chkConstr')).length,
];
/**
 * The two checks are id > 0 and credit > 0.
 */
const all = [{ required: true, default: 5 }, 2];
const none = [{ required: false }, 1];

test('a script takes back what it has said, unless another one says it, too', async () => {
  const core = await merge(getEmptyModel(target), 'core', rules);
  const both = await merge(core, 'crm', noRules);
  // The second script lacks the rules but has never said them, so it can't take them back.
  expect(both.collections).toEqual(core.collections);
  expect(await merge(both, 'core', rules)).toEqual(both);
  // Only core has said the rules, so they go as soon as its next version lacks them.
  expect(listRules(await merge(both, 'core', noRules))).toEqual(none);

  // Now both scripts say the rules. When core drops them, crm still holds them, and they go only
  // with the last script that says them.
  const agreeing = await merge(await merge(both, 'crm', rules), 'core', noRules);
  expect(listRules(agreeing)).toEqual(all);
  expect(listRules(await merge(agreeing, 'crm', noRules))).toEqual(none);
});

test('what a source lacks of what another has said is named once', async () => {
  const readCrm = async (model: Model) => {
    const result = await readText(readDdl, { text: noRules, target, model, options: { dialect: 'postgres' } });
    return importFile(target, model, { path: 'crm.sql', format: 'ddl', result });
  };
  // The check on id isn't among the names, since both scripts have it.
  const first = await readCrm(await merge(getEmptyModel(target), 'core', rules));
  expect(first.keptNames).toEqual([
    'customers.credit > 0',
    'customers.credit (Not null)',
    'customers.credit (Default)',
  ]);
  // The text and its path are the same as before, so the three names have been told already.
  expect((await readCrm(first.model)).keptNames).toEqual([]);
});

test('a foreign key that a person has removed stays away, also where its ends are in two scripts and were renamed', async () => {
  // The foreign key in b leads to a table that only a creates, so a has to be merged first.
  // Object.entries keeps this order.
  const scripts = { a: 'CREATE TABLE a (id int PRIMARY KEY);', b: 'CREATE TABLE b (a int REFERENCES a (id));' };
  const readBoth = async (given: Model): Promise<Model> => {
    let model = given;
    for (const [name, text] of Object.entries(scripts)) model = await merge(model, name, text);
    return model;
  };
  const first = await readBoth(getEmptyModel(target));
  expect(first.relationships).toHaveLength(1);
  const collections = first.collections?.map((table) => ({ ...table, collectionName: `my ${table.collectionName}` }));
  // Tables and fields no longer have the names that the scripts use, so names can't tell that the
  // foreign key is the removed one. The notes stay in the model, as only collections and
  // relationships are replaced.
  const edited = mapFields({ ...first, collections, relationships: [] }, (field) => ({ ...field, name: 'my field' }));
  expect((await readBoth(edited)).relationships).toEqual([]);
});

test('notes of earlier versions belong to the script that they name', async () => {
  const { quorvelanMeta, ...model } = await merge(getEmptyModel(target), 'core', rules);
  const source = digestStatement({ place: '/ source', value: 'core.sql' });
  // Rebuilds the earlier form: the texts of an object are joined into one, with the digest of the
  // source at the end. Texts 'ab' and 'cd' become 'abcd' followed by that digest. The path in it
  // must be the one that merge makes of 'core'.
  const notes = mapValues(quorvelanMeta?.sourceDigests ?? {}, (texts) => `${Object.values(texts).join('')}${source}`);
  const earlier = withSourceDigests(model, notes);
  const both = await merge(earlier, 'crm', noRules);
  expect(both.collections).toEqual(model.collections);
  // Core can take back its rules only if the notes in the earlier form are recognized as its own.
  expect(listRules(await merge(both, 'core', noRules))).toEqual(none);
});

test('what has another name in another script is something else, and follows a script that renames it', async () => {
  // Two scripts from this differ only in the names. Columns and expressions are the same, so
  // nothing but the name can keep the objects apart.
  const write = (name: string): string => `CREATE SEQUENCE s_${name}; CREATE INDEX i_${name} ON t (a, b);
    CREATE TABLE t (a int, b int, CONSTRAINT k_${name} PRIMARY KEY (a, b), CONSTRAINT u_${name} UNIQUE (b, a),
      CONSTRAINT c_${name} CHECK (a > b));`;
  // The notes of a source may look like names.
  const listNames = (model: Model) =>
    [...new Set(JSON.stringify(omit(model, ['quorvelanMeta'])).match(/\b[sikuc]_\w+/g))].toSorted();
  const orders = await merge(getEmptyModel(target), 'orders', write('orders'));
  const both = await merge(orders, 'lines', write('lines'));
  // A table has one primary key.
  const expected = 'c_lines c_orders i_lines i_orders k_orders s_lines s_orders u_lines u_orders'.split(' ');
  // There is no k_lines, because the table keeps the primary key that it got from the first
  // script.
  expect(listNames(both)).toEqual(expected);
  expect(await merge(both, 'orders', write('orders'))).toEqual(both);
  // Only the names from this script change, and those of the other stay. They are sorted anew
  // since c_lines comes before c_orders, but c_rows after it.
  expect(listNames(await merge(both, 'lines', write('rows')))).toEqual(
    expected.map((name) => name.replace('lines', 'rows')).toSorted(),
  );
});

test('keys, indexes and checks that are renamed in the application’s own script get these names', async () => {
  const write = (name: string): string => `CREATE TABLE t (a int, b int, c int CONSTRAINT s_${name} UNIQUE,
    CONSTRAINT k_${name} PRIMARY KEY (a), CONSTRAINT u_${name} UNIQUE (b, a), CONSTRAINT c_${name} CHECK (a > b),
    CONSTRAINT f_${name} FOREIGN KEY (b) REFERENCES t (a)); CREATE INDEX i_${name} ON t (b);`;
  const listNames = (model: Model) =>
    [...new Set(JSON.stringify(omit(model, ['quorvelanMeta'])).match(/\b[sikucf]_\w+/g))].toSorted().join(' ');
  const dumped = await merge(getEmptyModel(target), 'dump', write('old'));
  // Without the notes, the model is like one that was designed by hand, and the names must follow
  // the script there, too.
  const designed = omit(dumped, ['quorvelanMeta']) as Model;
  for (const model of [dumped, designed]) {
    const renamed = await merge(model, 'script', `${beginningOfHeader}today\n${write('new')}`);
    expect(listNames(renamed)).toBe('c_new f_new i_new k_new s_new u_new');
    // Only the end of the header's line differs from the merge before, and this must not change
    // any table or foreign key.
    const again = await merge(renamed, 'script', `${beginningOfHeader}tomorrow\n${write('new')}`);
    expect([again.collections, again.relationships]).toEqual([renamed.collections, renamed.relationships]);
    // PostgreSQL folds names without quotes to lower case, so this dump says the same as before in
    // other letters. It must not bring the old names back. The designed model has no notes of the
    // dump and is left out.
    if (model === dumped)
      expect(listNames(await merge(renamed, 'dump', write('old').toUpperCase()))).toBe(listNames(renamed));
  }
});

test('a script that is merged into an existing schema tells also which functions that lacks', async () => {
  const table = 'CREATE TABLE a (id int);';
  const pad = "CREATE FUNCTION pad(n int) RETURNS text AS $$ SELECT 'x' $$ LANGUAGE sql;";
  const model = await merge(getEmptyModel(target), 'core', table);
  // The table a is known already; the function comes only with this script, and the default of b.t
  // calls it.
  const both = await merge(model, 'crm', `${table} ${pad} CREATE TABLE b (t text DEFAULT pad(3));`);
  // The script gives no schema for the function, but the name is listed with public.
  expect(listLostFunctions(both)).toEqual(['public.pad']);
});

test('tables and views that people have removed are named when their source brings them back', async () => {
  const script = 'CREATE TABLE s.a (id int); CREATE TABLE s.b (id int); CREATE VIEW s.v AS SELECT id FROM s.b;';
  const readAgain = async (model: Model) => {
    const result = await readText(readDdl, { text: script, target, model, options: { dialect: 'postgres' } });
    return importFile(target, model, { path: 'dump.sql', format: 'ddl', result });
  };
  const { model } = await readAgain(getEmptyModel(target));
  const back = await readAgain({ ...model, collections: model.collections?.slice(1) ?? [], views: [] });
  // Table b was never removed, so only a and v are named. The next import finds both in the model
  // and names nothing.
  expect([back.returnedNames, (await readAgain(back.model)).returnedNames]).toEqual([['a', 'v'], []]);
});

test.each(['schema', 'documents'])(
  'of one name, a schema and documents are two sources, the %s first',
  async (first) => {
    const refer = { $ref: '#/definitions/address' };
    const address = { type: 'object', properties: { street: { type: 'string' }, zip: { type: 'string' } } };
    const schema = { $schema: 'http://json-schema.org/draft-07/schema#', type: 'object', properties: { home: refer } };
    // Both files are called order.json, and only the folder differs. The documents also have a
    // field floor, which the definition of address lacks.
    const sources = [
      { path: 'schema/order.json', text: JSON.stringify({ ...schema, definitions: { address } }) },
      { path: 'documents/order.json', text: JSON.stringify([{ home: { street: 'a', zip: '1', floor: 1 } }]) },
    ].toSorted((one) => (one.path.startsWith(first) ? -1 : 1));
    const readBoth = async (given: Model) => {
      const kept: string[] = [];
      let model = given;
      for (const { path, text } of sources) {
        const result = await readText(readJson, { text, target: jsonTarget, model, path });
        const read = await importFile(jsonTarget, model, { path, format: 'json', result });
        // Warnings are collected with the kept names, so the empty list expected below rules out
        // both.
        kept.push(...read.keptNames, ...read.warnings);
        // Without the parentheses, the braces would begin a block instead of an assignment to the
        // outer variable.
        ({ model } = read);
      }
      return { model, kept };
    };
    const { model } = await readBoth(getEmptyModel(jsonTarget));
    const edited = mapFields(model, (field) => (field.name === 'zip' ? { ...field, name: 'postcode' } : field));
    // Both sources still say zip. The renamed field must stay as it is, without a second one
    // beside it.
    expect(await readBoth(edited)).toEqual({ model: edited, kept: [] });
  },
);
