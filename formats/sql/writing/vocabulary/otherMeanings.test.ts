/*
 * Checks which columns of a view's query `writeDdl` warns about, because a function of the same
 * name gives other values in the target database. Each test reads a small model from DDL, replaces
 * the view's query or the source dialect, writes the script and looks for one kind of warning
 * among those collected.
 */
import { expect, test } from 'vitest';
import { modelOfDdl, writeDdl } from '../../../../testing/exampleDdl.ts';

const query = `SELECT avg(n) AS mean, avg(price) AS cost, avg((n)::numeric) AS exact, log(price) AS size,
  concat(a, b) AS both, n / 2 AS half, (a)::text AS c FROM t GROUP BY a, b, n, price`;

// The second value only labels the test, so the query itself has to show its origin. In the first
// case, `::` keeps `half (/)` off the list, and in the second, `[a]` does so for both `avg` and
// `/`.
test.each([
  ['mssql', 'postgres', query, 'mean (avg), size (log)'],
  [
    'redshift',
    'mssql',
    query.replace('(a)::text', '[a]').replace('(n)::numeric', 'n * 1.0'),
    'size (log), both (concat)',
  ],
  [
    'snowflake',
    'mysql',
    'SELECT timestampdiff(YEAR, `day`, now()) AS age, week(`day`), concat(a, b) FROM t',
    'age (timestampdiff), 2 (week)',
  ],
  ['redshift', 'mysql', 'SELECT avg(`n`) AS mean, n / 2 AS half, price / 2 AS part FROM t', 'mean (avg), half (/)'],
  // What nobody has translated may be written for this database.
  ['mssql', 'mssql', 'SELECT avg(n) AS mean, log([price]) AS size FROM t', undefined],
])(
  '%s: a query from %s names the columns that may hold something else',
  async (format, _source, selectStatement, columns) => {
    const read = await modelOfDdl(
      'CREATE TABLE t (n int, price decimal(9, 2), a varchar(9), b varchar(9), day date); CREATE VIEW v AS SELECT n FROM t;',
      'mysql',
    );
    const warnings: string[] = [];
    // The query is put in after reading, so it needn't be in the MySQL dialect of the table.
    const views = read.views!.map((view) => ({ ...view, selectStatement }));
    const script = await writeDdl({ ...read, views }, { format, warn: (warning) => warnings.push(warning) });
    const told =
      columns === undefined
        ? []
        : [
            `The query of the view v comes from another database. Functions of the same name may give other values here: ${columns}.`,
          ];
    expect(warnings.filter((warning) => warning.includes('another database'))).toEqual(told);
    expect(script.includes('another database')).toBe(columns !== undefined);
  },
);

test('where the model was read from another database, that counts, whatever else a query needs', async () => {
  const read = await modelOfDdl(
    'CREATE TABLE t (n int, a text); CREATE VIEW v AS SELECT avg(n) AS mean, n / 2 AS half, concat(a, a) AS c FROM t GROUP BY n, a;',
    'postgres',
  );
  const tell = async (dialect: string) => {
    const warnings: string[] = [];
    const model = { ...read, quorvelanMeta: { dialect } };
    await writeDdl(model, { format: 'redshift', warn: (warning) => warnings.push(warning) });
    return warnings.flatMap((warning) => /here: (.*)\.$/.exec(warning)?.[1] ?? []);
  };
  // Whole numbers divide alike in Postgres and Redshift, so `half` is missing here. For MySQL it's
  // `concat` that agrees.
  expect(await tell('postgres')).toEqual(['mean (avg), c (concat)']);
  expect(await tell('mysql')).toEqual(['mean (avg), half (/)']);
  expect(await tell('redshift')).toEqual([]);
});
