/*
 * Checks how SQL files are joined into one script, how files that undo others are told apart, and
 * how folders are split into databases. Each case makes up its scripts in memory, as pairs of a
 * path and a text, so nothing is read from a disk. Names and contents both count: a path gives the
 * order or a hint, and the CREATE, ALTER and DROP statements confirm or overrule it. Joined texts
 * are compared exactly, with their line breaks, since the places of errors are counted from them.
 */
import { expect, test } from 'vitest';
import { findDatabases, findUndoingScripts, joinScripts } from './joinedScripts.ts';

/**
 * Scripts are given in the order in which a test writes the keys, so a wrong order there is
 * deliberate.
 */
const join = (texts: Readonly<Record<string, string>>) =>
  joinScripts(Object.entries(texts).map(([path, text]) => ({ path, text })));

test('migrations are one script, in the order of their numbers', () => {
  const joined = join({
    'db/V10__c.sql': 'ALTER TABLE a DROP b;',
    'db/V1__a.sql': 'CREATE TABLE a (\n  a int\n)',
    'db/V2__b.sql': 'ALTER TABLE a ADD b int;',
  });
  expect(joined?.text).toBe('CREATE TABLE a (\n  a int\n)\n;\nALTER TABLE a ADD b int;\nALTER TABLE a DROP b;');
  expect([3, 5, 6].map((line) => joined?.locate({ line }))).toEqual([
    { file: 'db/V1__a.sql', line: 3 },
    { file: 'db/V2__b.sql', line: 1 },
    { file: 'db/V10__c.sql', line: 1 },
  ]);
});

test('the tables of an export come before their keys and indexes', () => {
  const texts = {
    'INDEXES.sql': 'CREATE UNIQUE INDEX "HR"."I"\n  ON "HR"."EMP" ("A");',
    'KEYS.sql': 'ALTER TABLE "HR"."EMP" ADD PRIMARY KEY ("A");',
    'TABLES.sql': 'CREATE TABLE "HR"."EMP" ("A" NUMBER);',
  };
  expect(join(texts)?.text.split('\n')[0]).toBe(texts['TABLES.sql']);
});

test('keys wait for the tables of all schemas', () => {
  // Once `hr.sql` is placed, a table called `users` exists. Only the full path `sales.users` still
  // holds the keys back.
  const texts = {
    'hr.sql': 'CREATE TABLE hr.users (a int);',
    'keys.sql': 'ALTER TABLE [hr].[users] ADD b int;\nALTER TABLE [sales].[users] ADD b int;',
    'sales.sql': 'CREATE TABLE sales.users (a int);',
  };
  expect(join(texts)?.text).toBe([texts['hr.sql'], texts['sales.sql'], texts['keys.sql']].join('\n'));
});

test('scripts that stand for themselves are read by themselves', () => {
  // A script's changes of its own tables don't count, nor does DROP with IF EXISTS, so nothing
  // here ties one file to another.
  const dump = 'DROP TABLE IF EXISTS a; CREATE TABLE a (a int);\nALTER TABLE a ADD b int;';
  expect(
    join({ 'one.sql': dump, 'two.sql': `DROP TABLE IF EXISTS c; ${dump}`, 'c.sql': 'CREATE TABLE c (a int);' }),
  ).toBeUndefined();
});

test.each([
  ['000001_a.up.sql', '000001_a.down.sql'],
  ['V1__a.sql', 'U1__a.sql'],
  ['1_a/up.sql', '1_a/down.sql'],
  ['deploy/a.sql', 'revert/a.sql'],
  ['a.sql', 'a_undo.sql'],
  ['schema.sql', 'zero.sql'],
])('what %s does is taken back by %s', (path, undoing) => {
  // `zero.sql` has no telling name, and is found because it drops both `a` and `b`.
  // `2_shut_down.sql` has one, but brings table `c`, which no other script creates.
  const scripts = [
    { path, text: 'CREATE TABLE a (a int);\nCREATE TABLE b (a int);' },
    { path: undoing, text: 'DROP TABLE b, a;' },
    { path: '2_shut_down.sql', text: 'CREATE TABLE c (a int);\nDROP TABLE b;' },
  ];
  expect([...findUndoingScripts(scripts.slice(0, 2))]).toEqual([undoing]);
  expect([...findUndoingScripts(scripts)].includes('2_shut_down.sql')).toBe(false);
});

test('the words of a versioned migration may tell of something else', () => {
  const scripts = [
    { path: 'V1__a.sql', text: 'CREATE TABLE a (a int);' },
    { path: 'V2__slow_down.sql', text: 'ALTER TABLE a ADD b int;' },
  ];
  // With a version in front, `_down` doesn't count as a mark of undoing, and the script doesn't
  // drop `a` either.
  expect(findUndoingScripts(scripts).size).toBe(0);
});

test.each(['CREATE TABLE\n  rollback_log (a int);', 'CREATE OR REPLACE VIEW rollback_log AS SELECT 1;'])(
  'what only sounds like undoing keeps what it brings: %s',
  (text) => {
    const scripts = [
      { path: 'a.sql', text: 'CREATE TABLE a (a int);' },
      { path: 'rollback_log.sql', text },
    ];
    expect(findUndoingScripts(scripts).size).toBe(0);
  },
);

test('tables that are dropped ahead of their creation stay', () => {
  // The first file changes a table that only the second creates, but dropping it makes the file
  // ready at once.
  const texts = { '0.sql': 'DROP TABLE a;', '1.sql': 'CREATE TABLE a (a int); CREATE TABLE b (a int);' };
  expect(join(texts)?.text).toBe(Object.values(texts).join('\n'));
});

test('what has no version runs after all that have one', () => {
  const texts = {
    'R__v.sql': 'CREATE VIEW v AS SELECT 1;',
    'V10__a.sql': 'DROP TABLE a;',
    'V2__a.sql': 'CREATE TABLE a (a int);',
  };
  expect(join(texts)?.text).toBe([texts['V2__a.sql'], texts['V10__a.sql'], texts['R__v.sql']].join('\n'));
});

test.each([
  [['shop/1.sql', 'shop/2.sql', 'blog/1.sql', 'blog/2.sql'], 2],
  [['db/1.sql', 'db/2.sql', 'db/old/1.sql', 'db/old/2.sql'], 1],
  [['1/up.sql', '2/up.sql', '3/up.sql', '4/up.sql'], 1],
])('%j are of %i databases', (paths, count) => {
  // Files take turns in creating and changing `a`. In the last row folder `2/` changes a table
  // that it doesn't create, so the folders belong together.
  const texts = ['CREATE TABLE a (a int);', 'ALTER TABLE a ADD b int;'];
  expect(findDatabases(paths.map((path, index) => ({ path, text: texts[index % 2] ?? '' })))).toHaveLength(count);
});
