import { expect, test } from 'vitest';
import { type Dialect, startDatabase } from './standInDatabase.ts';

// Its start takes longer than a test may.
await startDatabase('mssql');

/**
 * The lines share one batch, so an error in them leads to CATCH. THROW passes it on after the
 * ROLLBACK, which makes `run` reject.
 */
const frame = (...lines: readonly string[]): string =>
  `SET XACT_ABORT ON;
BEGIN TRY
BEGIN TRANSACTION;
${lines.join('\n')}
END TRY
BEGIN CATCH
IF @@TRANCOUNT > 0 ROLLBACK;
THROW;
END CATCH
GO`;

const added = 'ALTER TABLE s.t ADD b int;';
const shown = "EXEC(N'CREATE VIEW s.v AS SELECT b FROM s.t');";

// The values are the dialect, the title, the script, a part of the expected error or '' for
// success, and the names that are left, with `v` for the view.
test.each<[Dialect, string, string, string, string]>([
  ['mssql', 'a whole batch', frame(added, shown, 'COMMIT;'), '', 'a, b, v'],
  ['mssql', 'nothing after an error', frame(added, 'DROP TABLE s.missing;', 'COMMIT;'), 'missing', 'a'],
  ['mssql', 'what comes before it is committed', frame(added, 'COMMIT;', 'DROP TABLE s.x;'), 'x', 'a, b'],
  ['mssql', 'no query of a column that comes', frame(added, 'UPDATE s.t SET b = 1;', 'COMMIT;'), '"b"', 'a'],
  ['mssql', 'such a query as a text', frame(added, "EXEC(N'UPDATE s.t SET b = 1');", 'COMMIT;'), '', 'a, b'],
  ['mssql', 'no view behind something else', frame(added, 'CREATE VIEW s.v AS SELECT a FROM s.t;'), 'first', 'a'],
  ['mssql', 'no table in memory', frame('ALTER TABLE s.m ADD b int;', 'COMMIT;'), '12331', 'a'],
  [
    'mssql',
    'nothing where a question has another answer',
    frame("IF EXISTS (SELECT * FROM s.t) THROW 50000, N'No; here', 1;", added, 'COMMIT;'),
    '',
    'a, b',
  ],
  ['redshift', 'nothing after an error', 'BEGIN;\nALTER TABLE s.t ADD b int;\nDROP TABLE s.x;\nCOMMIT;', 'x', 'a'],
  [
    'redshift',
    'no other length in a transaction',
    'BEGIN;\nALTER TABLE s.t ALTER COLUMN a TYPE VARCHAR(20);\nCOMMIT;',
    'transaction',
    'a',
  ],
  [
    'redshift',
    'no deletion of what a table is sorted by',
    'ALTER TABLE s.t ALTER SORTKEY (a);\nALTER TABLE s.t ADD b int;\nALTER TABLE s.t DROP COLUMN a;',
    'sorted',
    'a, b',
  ],
])('the %s stand-in runs %s', async (dialect, _what, script, problem, names) => {
  const database = await startDatabase(dialect);
  await database.run(
    'CREATE SCHEMA s; CREATE TABLE s.t (a varchar(9)); CREATE TABLE s.m (a int) WITH (autovacuum_enabled = off);',
  );
  const run = database.run(script);
  if (problem) await expect(run).rejects.toThrow(problem);
  else await run;
  const columns = (await database.readValues()).map(({ name }) => name);
  // An imitated view is listed twice, by its query and as a table, so one entry is kept below.
  const views = (await database.describe()).filter(({ name }) => name === 's.v');
  expect([...columns.filter((name) => name.startsWith('s.t')), ...views.slice(0, 1).map(({ name }) => name)]).toEqual(
    names.split(', ').map((name) => (name === 'v' ? 's.v' : `s.t.${name}`)),
  );
  await database.clear();
});
