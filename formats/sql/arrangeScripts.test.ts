/*
 * Checks how arrangeScripts orders scripts, splits them by database and picks out those that undo
 * others. Each test gives SQL texts keyed by path; arrange parses them as Redshift scripts, hands
 * them over with their paths, and reduces the answer to paths. The first table of cases covers
 * order and grouping and expects nothing undone. The later tests look only at the undoing scripts,
 * first at those that must be found, then at near misses.
 */
import { expect, test } from 'vitest';
import { arrangeScripts } from './arrangeScripts.ts';
import { parseScript } from './parseDdl.ts';

/** The paths of each database's scripts as they run, and of those that undo them. */
const arrange = async (texts: Readonly<Record<string, string>>) => {
  const scripts = Object.entries(texts).map(async ([path, ddl]) => ({
    path,
    ...(await parseScript({ ddl, typeOfDb: 'redshift' })),
  }));
  // Promise.all keeps the order of the entries. That matters because scripts without a number stay
  // in the order given, as orders.sql and people.sql do below.
  const { databases, undoing } = arrangeScripts(await Promise.all(scripts));
  return { databases: databases.map((each) => each.map(({ path }) => path)), undoing: undoing.map(({ path }) => path) };
};

const create = 'CREATE TABLE a (a int);';
const change = 'ALTER TABLE a ADD b int;';
/**
 * The script drops and creates the table that it alters, so it needn't wait for another script
 * that creates it.
 */
const createAndChange = 'DROP TABLE IF EXISTS a; CREATE TABLE a (a int); ALTER TABLE a ADD b int;';

// Each row holds a title, the texts by path, and the expected paths of each database. In the row
// with two dumps, each dump shares one of its two tables, which is just within the half that
// separate databases may have in common. The files more.sql and users.sql create no table and go
// with the last dump.
test.each<[string, Readonly<Record<string, string>>, readonly (readonly string[])[]]>([
  [
    'migrations come in the order of their numbers, and what has none behind them',
    { 'db/R__v.sql': 'CREATE VIEW v AS SELECT 1;', 'db/V10__c.sql': change, 'db/V2__a.sql': create },
    [['db/V2__a.sql', 'db/V10__c.sql', 'db/R__v.sql']],
  ],
  [
    'migrations begin with the tables that were there before them',
    {
      '1.sql': 'DROP TABLE a; DROP VIEW v;',
      'all.sql': `${create} CREATE TABLE b (a int);`,
      'v.sql': 'CREATE VIEW v AS SELECT 1;',
    },
    [['all.sql', '1.sql', 'v.sql']],
  ],
  [
    'keys and indexes wait for their tables',
    {
      'INDEXES.sql': 'CREATE INDEX i ON s.a (a);',
      'KEYS.sql': 'ALTER TABLE s.a ADD PRIMARY KEY (a);',
      'TABLES.sql': 'CREATE TABLE s.a (a int);',
    },
    [['TABLES.sql', 'INDEXES.sql', 'KEYS.sql']],
  ],
  [
    'keys wait for the tables of all schemas',
    {
      'hr.sql': 'CREATE TABLE hr.a (a int);',
      'keys.sql': 'ALTER TABLE hr.a ADD b int; ALTER TABLE sales.a ADD b int;',
      'sales.sql': 'CREATE TABLE sales.a (a int);',
    },
    [['hr.sql', 'sales.sql', 'keys.sql']],
  ],
  [
    'what drops tables ahead of their creation makes room for them',
    { '0.sql': 'ALTER TABLE a DROP b; DROP TABLE a;', '1.sql': 'CREATE TABLE a (a int); CREATE TABLE b (a int);' },
    [['0.sql', '1.sql']],
  ],
  [
    'a project has a file for each table',
    { 'orders.sql': 'CREATE TABLE o (a int REFERENCES a (a));', 'people.sql': create },
    [['orders.sql', 'people.sql']],
  ],
  [
    'dumps of two databases stand for themselves',
    {
      'more.sql': change,
      'one.sql': `${createAndChange} CREATE TABLE one (a int);`,
      'two.sql': `${createAndChange} CREATE TABLE two (a int);`,
      'users.sql': 'CREATE USER u;',
    },
    [['one.sql'], ['two.sql', 'more.sql', 'users.sql']],
  ],
  [
    'a migration makes a table anew',
    { '1.sql': create, '2.sql': `${createAndChange} CREATE TABLE b (a int);` },
    [['1.sql', '2.sql']],
  ],
  [
    'a dump lies beside the migrations that made it',
    { 'dump/all.sql': create, 'steps/step1.sql': create, 'steps/step10.sql': change, 'steps/step2.sql': change },
    [['dump/all.sql', 'steps/step1.sql', 'steps/step2.sql', 'steps/step10.sql']],
  ],
])('%s', async (_, texts, databases) => {
  // Rows that drop a table also have a table b that stays. Without it, the drop would cover all
  // tables, and the script would count as undoing.
  expect(await arrange(texts)).toEqual({ databases, undoing: [] });
});

// Both names of a pair come down to the same subject once words of direction are gone: "000001 a"
// in the first row, and just "1" for V1__a and U1__b, whose text behind the version is ignored.
test.each([
  ['000001_drop_a.up.sql', '000001_drop_a.down.sql'],
  ['V1__a.sql', 'U1__b.sql'],
  ['1_a/up.ddl', '1_a/down.ddl'],
  ['deploy/a.sql', 'revert/a.sql'],
  ['changes/1_a.sql', 'rollback/1_a.sql'],
  ['a.sql', 'a_undo.sql'],
])('what %s does is taken back by %s', async (path, undoing) => {
  // The last script has "down" in its name too, but no other script has the subject "2 shut", so
  // it must not be found.
  const texts = { [path]: create, [undoing]: 'ALTER TABLE a DROP b;', '2_shut_down.sql': change };
  expect((await arrange(texts)).undoing).toEqual([undoing]);
});

test('what drops all, or only drops at no certain time, takes back the others', async () => {
  const tables = { '1.sql': 'CREATE TABLE a (a int); CREATE TABLE b (a int);' };
  // The number in the name doesn't matter here, since every table is dropped.
  expect((await arrange({ ...tables, '2.sql': 'DROP TABLE b, a;' })).undoing).toEqual(['2.sql']);
  // Table a remains, so this one counts only because its name has no number.
  expect((await arrange({ ...tables, 'drop_b.sql': 'DROP TABLE b;' })).undoing).toEqual(['drop_b.sql']);
});

// The first two have no counterpart by name and drop no table. The patch has a number and leaves b
// alone. The last two match a.sql by name, but create something that no other script creates.
test.each([
  ['V2__slow_down.sql', change],
  ['undo_b.sql', change],
  ['patch_2.sql', 'DROP TABLE a;'],
  ['a_rollback.sql', 'CREATE TABLE a_rollback (a int);'],
  ['rollback_a.sql', 'CREATE VIEW rollback_a AS SELECT 1;'],
])('%s only sounds like it', async (path, text) => {
  expect((await arrange({ 'a.sql': `${create} CREATE TABLE b (a int);`, [path]: text })).undoing).toEqual([]);
});
