/*
 * Checks the renaming of columns in SQL against PostgreSQL itself. Each seed gives a random check
 * constraint and query over one table. The database stores both, renames a column and prints what
 * it then holds. After that the table is built afresh from the texts that `renameInSql` and
 * `renameInQuery` wrote, and its stored forms have to match. The cases share one database and the
 * names `t`, `c` and `v`, so each store first clears away the previous one.
 */
import { expect, test } from 'vitest';
import type { Entity } from '../../../model/entity.ts';
import { createPicker, listSeeds } from '../../../testing/edits/chance.ts';
import { startPostgres } from '../../../testing/postgres.ts';
import { renameInSql } from './renameInExpressions.ts';
import { renameInQuery } from './renameInQuery.ts';

const postgres = await startPostgres();

/** Words of the language that a column may have as its name, too. */
const words = ['date', 'time', 'year', 'day', 'zone', 'rows', 'last', 'percent', 'text', 'first', 'next', 'value'];
const types = ['timestamp', 'int', 'text'];

const write = (pick: ReturnType<typeof createPicker>) => {
  // The types go round in turn, which gives each of them four columns: places 0, 3, 6 and 9 make
  // `date`, `day`, `last` and `first` timestamps, while `time` at place 1 is an int.
  const columns = new Map(words.map((name, place) => [name, types[place % 3]!]));
  const column = (type: string): string => pick([...columns].filter((each) => each[1] === type))[0];
  // The branches are functions, so that only the picked one is built and draws further names.
  // Nested calls lower the depth, and at 0 just a column is left, which ends the recursion.
  const time = (depth = 2): string =>
    pick<() => string>(
      depth === 0
        ? [() => column('timestamp')]
        : [
            () => column('timestamp'),
            () => `date_trunc('year', ${time(depth - 1)})`,
            () => `(${time(depth - 1)} - INTERVAL '1' day)`,
            () => `(${time(depth - 1)} AT TIME ZONE 'UTC')::timestamp without time zone`,
            () => `CAST(CAST(${time(depth - 1)} AS date) AS timestamp)`,
          ],
    )();
  const number = (depth = 2): string =>
    pick<() => string>(
      depth === 0
        ? [() => column('int')]
        : [
            () => column('int'),
            () => `EXTRACT(year FROM ${time(depth - 1)})::int`,
            () => `(${time(depth - 1)}::date - date '2020-01-01')`,
            () => `CAST(CAST(${number(depth - 1)} AS text) AS int)`,
            () => `CASE WHEN ${test(depth - 1)} THEN ${number(depth - 1)} ELSE ${column('int')} END`,
            () => `length(${column('text')} || ${column('text')})`,
          ],
    )();
  // Hides vitest's `test` inside `write`. It hands on its depth unchanged, which still ends, as
  // `number` lowers the depth before it comes back here.
  const test = (depth = 2): string =>
    pick<() => string>([
      () => `${number(depth)} > ${number(depth)}`,
      () => `${column('text')} LIKE 'a%' AND NOT ${column('text')} IS NULL`,
      () => `${number(depth)} BETWEEN ${column('int')} AND ${column('int')}`,
      () => `${column('int')} IN (${number(depth)}, 1) OR ${time(depth)} IS DISTINCT FROM ${time(depth)}`,
    ])();
  const check = test();
  // ROWS, LAST and NEXT are keywords here although columns have these names, too: renaming `rows`
  // must not touch `ROWS 1 PRECEDING`.
  const query = `SELECT ${number()} AS a, ${time()} AS b, ${column('int')} c, max(${column('int')}) OVER (PARTITION BY
    ${column('text')} ORDER BY ${column('int')} ROWS 1 PRECEDING) AS d FROM t WHERE ${test()}
    ORDER BY ${column('int')} DESC NULLS LAST OFFSET 1 ROWS FETCH NEXT 5 ROWS ONLY`;
  return { columns, check, query };
};

/** The check and the query as the database stores them. */
const store = async (
  columns: Iterable<readonly [string, string]>,
  { check, query }: Record<'check' | 'query', string>,
) => {
  const list = [...columns].map((column) => column.join(' ')).join(', ');
  // CASCADE also drops the view `v` of the previous store, which reads `t` and would block the
  // drop.
  await postgres.exec(`DROP TABLE IF EXISTS t CASCADE; CREATE TABLE t (${list}, CONSTRAINT c CHECK (${check}));
    CREATE VIEW v AS ${query};`);
};
const readStored = async () =>
  (
    await postgres.query(`SELECT pg_get_viewdef('v'::regclass) AS query,
      (SELECT pg_get_constraintdef(oid) FROM pg_constraint WHERE conname = 'c') AS check`)
  ).rows[0];

test.each(listSeeds(60))('a renamed column is renamed where the database would do so (seed %i)', async (seed) => {
  const pick = createPicker(seed);
  const { columns, check, query } = write(pick);
  const renamed = pick(words);
  const rename = (name: string): string => (name === renamed ? 'other' : name);

  await store(columns, { check, query });
  // PostgreSQL ties stored expressions to the column and not to its name, so they show the new
  // one. They have to be read before the next store drops them.
  await postgres.exec(`ALTER TABLE t RENAME ${renamed} TO other`);
  const wanted = await readStored();

  // The ids stay the old words in both versions, since `renameInSql` pairs columns by id.
  const createTable = (change = (name: string) => name): Entity => ({
    id: 't',
    collectionName: 't',
    properties: words.map((id) => ({ id, name: change(id), type: 'string' })),
  });
  const names = new Map(words.map((name) => [name, rename(name)]));
  const written = {
    check: renameInSql(check, { old: createTable(), now: createTable(rename) }).text,
    query: renameInQuery(query, [{ old: { name: 't' }, now: { name: 't' }, columns: names }]),
  };
  await store(
    [...columns].map(([name, type]) => [rename(name), type] as const),
    written,
  );
  expect(await readStored(), JSON.stringify({ renamed, check, query, written })).toEqual(wanted);
});
