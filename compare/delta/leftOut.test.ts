/*
 * Compares two small models, mostly read from DDL, writes the update script for a given format and
 * checks what its author is told about everything the script can't simply do. One helper returns
 * the script, its live changes and its warnings for two DDL texts. Another takes a finished
 * comparison and returns just the warnings for mssql. Warnings reach the tests through a callback
 * that collects them in order, so a test can also check that there are exactly so many, or none.
 */
import { expect, test } from 'vitest';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { modelOfDdl, writeDdl } from '../../testing/exampleDdl.ts';
import { activate, compareModels, listChanges } from '../../testing/writeAlter.ts';

/** The statements of an update with deletions, and all that its author is told. */
const update = async (format: string, from: string, to: string) => {
  const warnings: string[] = [];
  const script = await writeDdl(compareModels(await modelOfDdl(from), await modelOfDdl(to)), {
    format,
    additionalOptions: { applyDropStatements: true },
    // The warnings come while the script is written, so the list is complete once the call above
    // has been awaited.
    warn: (warning) => warnings.push(warning),
  });
  return { script, changes: listChanges(script), warnings };
};

const people = 'CREATE TABLE s.people (id int IDENTITY PRIMARY KEY, name varchar(50) NOT NULL);';
const visits = 'CREATE TABLE s.visits (person int, CONSTRAINT fk FOREIGN KEY (person) REFERENCES s.people (id));';

test('values that a person has yet to copy outlast a script with deletions', async () => {
  // The NOT NULL after the replaced text now belongs to last_name, so both new columns are
  // required. The new version also lacks the table visits, which gives the script something more
  // to delete.
  const split = people.replace('name varchar(50)', 'first_name varchar(50) NOT NULL, last_name varchar(50)');
  const { script, changes, warnings } = await update('redshift', people + visits, split);
  // Although deletions are asked for, the live part just adds the columns, and without NOT NULL,
  // since present rows have no values for them.
  expect(changes).toEqual([
    'ALTER TABLE s.people ADD COLUMN first_name VARCHAR(50);',
    'ALTER TABLE s.people ADD COLUMN last_name VARCHAR(50);',
  ]);
  // The deletion is in the script as a comment: it appears among the statements once the comments
  // are activated.
  expect(activate(script)).toContain('ALTER TABLE s.people DROP COLUMN name;');
  expect(warnings).toEqual([
    expect.stringMatching(
      /^Rows have no values in these new columns yet: s\.people\.first_name, s\.people\.last_name\./,
    ),
    expect.stringMatching(/: s\.people: first_name VARCHAR\(50\) NOT NULL$/),
    expect.stringMatching(/: s\.people: last_name VARCHAR\(50\) NOT NULL$/),
  ]);
});

test('a column follows the key that it refers to only if that changes', async () => {
  const visitors = 'CREATE TABLE s.visitors (person int, note int);';
  const all = people + visits + visitors;
  // All four columns become bigint, those in the key and the foreign key as well as two that
  // merely sit in another table.
  const { changes, warnings } = await update('redshift', all, all.replaceAll(/\b(id|person|note) int\b/g, '$1 bigint'));
  // The column person of visitors has the same name as that of visits but no foreign key, so it
  // gets its new type by way of a new column. No line may add one to people or visits.
  expect(changes.filter((line) => line.includes('ADD'))).toEqual([
    'ALTER TABLE s.visitors ADD COLUMN new_person BIGINT;',
    'ALTER TABLE s.visitors ADD COLUMN new_note BIGINT;',
  ]);
  // The referring column waits for its key: people.id gets no new column, so visits.person stays
  // int and this is told last.
  expect(warnings.at(-1)).toMatch(/^These columns keep their types.*: s\.visits\.person$/);
});

test.each([
  ['snowflake', 'a default', ' DEFAULT 1', ' DEFAULT 2', / SET DEFAULT 2;$/],
  ['snowflake', 'an index', '); CREATE INDEX i ON s.t (a);', '); CREATE INDEX j ON s.t (a, b);', /^No INDEX s\.t\.j: /],
  ['redshift', 'an index', ');', '); CREATE INDEX i ON s.t (a);', /^No INDEX s\.t\.i: the database has no indexes\.$/],
  ['redshift', 'a check', ');', ', CONSTRAINT c CHECK (a > 0));', /^s\.t: No CHECK c: the database has no checks\.$/],
])('%s: who asks for %s that a script leaves out is told', async (format, _what, before, after, warning) => {
  // An ending with a bracket closes the statement itself, others get the closing here: " DEFAULT
  // 1" gives "a int DEFAULT 1);", while ");" stays as it is.
  const write = (end: string): string => `CREATE TABLE s.t (b int, a int${end}${end.includes(')') ? '' : ');'}`;
  const { changes, warnings } = await update(format, write(before), write(after));
  expect(changes).toEqual([]);
  expect(warnings).toEqual([expect.stringMatching(warning)]);
});

/** What the author of an update is told. */
const tell = async (changes: Model, additionalOptions: Readonly<Record<string, unknown>> = {}) => {
  const warnings: string[] = [];
  await writeDdl(changes, { format: 'mssql', additionalOptions, warn: (warning) => void warnings.push(warning) });
  return warnings;
};

test('who gives a key the name of another one is told, also if the table of that one stays as it is', async () => {
  const old = await modelOfDdl(
    'CREATE TABLE s.a (x int CONSTRAINT p PRIMARY KEY); CREATE TABLE s.b (x int CONSTRAINT q PRIMARY KEY);',
  );
  // The replacement works on a copy in text form, so the old model keeps q. Table a is the same in
  // both versions, and p of table b still has to be noticed as taken.
  const present = JSON.parse(JSON.stringify(old).replace('"constraintName":"q"', '"constraintName":"p"')) as Model;
  expect(await tell(compareModels(old, present))).toEqual([expect.stringContaining(': s.p ("a", "b").')]);
});

/**
 * The foreign key refers to id alone whatever the primary key is, so "id, shelf" leaves it without
 * a key that matches its column.
 */
const bin = (key: string): string =>
  `CREATE TABLE s.bin (id int NOT NULL, shelf int NOT NULL, CONSTRAINT pk PRIMARY KEY (${key}));
   CREATE TABLE s.stock (bin int, CONSTRAINT fk FOREIGN KEY (bin) REFERENCES s.bin (id));`;

test('who makes a key longer is told which foreign keys that costs, and which stay until then', async () => {
  const [old, present] = await Promise.all([modelOfDdl(bin('id')), modelOfDdl(bin('id, shelf'))]);
  const changes = compareModels(old, present);
  expect(await tell(changes, { applyDropStatements: true })).toEqual([
    expect.stringMatching(/^The script leaves out the foreign key s\.stock\.fk: /),
  ]);
  // The first warning isn't judged here. The others must tell that the foreign key goes for good
  // once the comments are run, and that it stays until then.
  expect((await tell(changes, { applyDropStatements: false })).slice(1)).toEqual([
    expect.stringMatching(/^Some changes are comments.* for good: s\.stock\.fk$/),
    expect.stringMatching(/^The foreign key fk stays as it is in the database, since the new one isn't finished: /),
  ]);
});

test('who activates a table is told to look whether it lacks a column, and who deletes a column what a key lacks', async () => {
  const model = await modelOfDdl(bin('id, shelf'));
  // The collections come in the order of the statements: bin first, then stock.
  const [table, stock] = model.collections as [Entity, Entity];
  const off = { ...model, collections: [table, { ...stock, isActivated: false }] };
  expect(await tell(compareModels(off, model, 'id'))).toContainEqual(
    expect.stringMatching(/^These tables are activated again.*: s\.stock$/),
  );
  // Just the column id is left, while the rest of the table, with its key over id and shelf, is
  // taken over unchanged.
  const shorter = { ...model, collections: [{ ...table, properties: table.properties!.slice(0, 1) }, stock] };
  expect(await tell(compareModels(model, shorter, 'id'))).toContainEqual(
    expect.stringMatching(/^s\.bin: No PRIMARY KEY pk\. /),
  );
});

test.each([
  ['a view that is made anew', 'redshift', 'a int', 'a bigint'],
  ['an index that was left out before', 'snowflake', 'b int', 'b int, c int'],
])('a mere note on %s is no warning', async (_what, format, before, after) => {
  // Each replacement hits the first match, which is in the table: "a int" changes a column that
  // the view reads, "b int, c int" adds one that the index doesn't need.
  const script =
    'CREATE TABLE s.t (a int, b int); CREATE INDEX i ON s.t (b);\nGO\nCREATE VIEW s.v AS SELECT a FROM s.t;';
  expect((await update(format, script, script.replace(before, after))).warnings).toEqual([]);
});
