/*
 * Checks which warnings a materialized view raises for Snowflake, Redshift and SQL Server. Each
 * case puts its query into a model read from DDL, writes that model as a script and compares the
 * collected warnings.
 */
import { expect, test } from 'vitest';
import { modelOfDdl, writeDdl } from '../../../testing/exampleDdl.ts';

test.each([
  ['snowflake', 'SELECT a FROM t JOIN u ON a = b ORDER BY a', 'JOIN, ORDER BY'],
  ['snowflake', 'SELECT a, max(a) OVER (ORDER BY a) AS m FROM t', ''],
  ['redshift', 'SELECT a FROM t JOIN u ON a = b', ''],
  ['redshift', 'SELECT a FROM plain ORDER BY a', 'plain, ORDER BY'],
  ['mssql', 'SELECT a FROM t JOIN u ON a = b', ''],
  ['mssql', 'SELECT a FROM t LEFT JOIN u ON a = b', 'OUTER JOIN'],
])('%s: a materialized view of %s says what its database refuses', async (format, selectStatement, parts) => {
  const model = await modelOfDdl(
    'CREATE TABLE t (a int); CREATE TABLE u (b int); CREATE VIEW plain AS SELECT a FROM t; CREATE VIEW v AS SELECT a FROM t;',
    'redshift',
  );
  const [plain, view] = model.views!;
  const warnings: string[] = [];
  // Without an index, it is like any other view in SQL Server.
  const Indxs = [{ id: 'i', indxName: 'i', uniqueIndx: true, indxKey: [{ keyId: view!.properties![0]!.id }] }];
  // The spread keeps the id and name of the parsed view, so the warning still calls it v.
  const views = [plain!, { ...view!, materialized: true, selectStatement, Indxs }];
  await writeDdl({ ...model, views }, { format, warn: (warning) => warnings.push(warning) });
  // The whole array is compared, so a second warning fails the case too.
  expect(warnings).toEqual(
    parts ? [`The database refuses the materialized view v. Its query can’t have these: ${parts}.`] : [],
  );
});
