/*
 * Tests that queries still mean the same after columns get new names. The first test compares the
 * rewritten text of single cases, the second runs old and rewritten queries in Postgres and
 * compares their rows. Both build two models with equal ids but different names, and give the
 * renamed one to renameInQueries before the old one.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../model/model.ts';
import { startPostgres } from '../../../testing/postgres.ts';
import { renameInQueries } from './renameInQueries.ts';

const table = (name: string, ...columns: readonly string[]) => ({
  id: name,
  collectionName: name,
  properties: columns.map((column) => {
    // `dept:unit` gives the id `people.dept` and the name `unit`, while a plain `dept` serves as
    // both. The id thus stays equal in both models when the name changes.
    const [id = '', now = id] = column.split(':');
    return { id: `${name}.${id}`, name: now, type: 'string' };
  }),
});

/**
 * The bare `dept` is the column that USING merges. Once people calls it `unit`, the two sides
 * differ, so the join needs an ON condition and the bare uses need a table in front.
 */
const people = 'SELECT dept, p.name, d.title FROM people p JOIN depts d USING (dept) WHERE dept > 1';

// After the query and the expected text come the new columns of people behind `id` and `dept`.
// Without them, `dept` becomes `unit` instead. The last case renames nothing but adds a `title` to
// people, which makes the bare `title` of depts ambiguous.
test.each([
  [people, 'SELECT p.unit, p.name, d.title FROM people p JOIN depts d ON (p.unit = d.dept) WHERE p.unit > 1'],
  [
    'SELECT dept FROM depts RIGHT JOIN people USING (dept, id) JOIN rooms r USING (dept)',
    'SELECT people.unit FROM depts RIGHT JOIN people ON (depts.dept = people.unit AND depts.id = people.id) JOIN rooms r ON (people.unit = r.dept)',
  ],
  // `SELECT *` would show the column twice, and nobody has the values of a full join.
  ['SELECT * FROM people JOIN depts USING (dept)', 'SELECT * FROM people JOIN depts USING (dept)'],
  ['SELECT dept FROM people FULL JOIN depts USING (dept)', 'SELECT dept FROM people FULL JOIN depts USING (dept)'],
  // Both tables have a title then.
  ['SELECT name, title FROM people, depts d', 'SELECT people.title, d.title FROM people, depts d', 'name:title'],
  [
    'SELECT name FROM people WHERE EXISTS (SELECT title FROM depts)',
    'SELECT title FROM people WHERE EXISTS (SELECT title FROM depts)',
    'name:title',
  ],
  ['SELECT title FROM people, depts', 'SELECT depts.title FROM people, depts', 'name', 'title'],
])('%s', (selectStatement, expected, ...columns) => {
  const others = [table('depts', 'id', 'dept', 'title'), table('rooms', 'dept')];
  const before: Model = {
    id: 'm',
    appTarget: 'PLAINSQL',
    modelName: 'm',
    collections: [table('people', 'id', 'dept', 'name'), ...others],
    views: [{ id: 'v', name: 'v', selectStatement }],
  };
  const now = table('people', 'id', ...(columns.length > 0 ? ['dept', ...columns] : ['dept:unit', 'name']));
  const { views } = renameInQueries({ ...before, collections: [now, ...others] }, before);
  expect(views?.[0]?.selectStatement).toBe(expected);
});

/**
 * people and depts share `dept`, depts and cities share `city`, so queries can join both pairs
 * with USING.
 */
const columns = { people: ['id', 'dept', 'name'], depts: ['dept', 'title', 'city'], cities: ['city', 'land'] };
/**
 * New column names by table and old name. A column that isn't listed keeps its name.
 */
type Names = Readonly<Record<string, Readonly<Record<string, string>>>>;

const writeTables = (names: Names): string =>
  Object.entries(columns)
    .map(([name, own]) => {
      // Only the names change, not the order of the columns, so the same values land in the same
      // columns under each renaming.
      const listed = own.map((column) => `${names[name]?.[column] ?? column} int`).join(', ');
      // In people, values grow with the column: row 1 is (1,2,3), so `name` is always `dept` plus
      // 1 and a mix-up of the two shows. Other tables repeat the row number, as in (1,1,1).
      // Department 1 therefore has no people, and the person with department 4 has no match, which
      // sets outer joins apart from inner ones.
      const rows = [1, 2, 3].map((row) => `(${own.map((_, place) => row + (name === 'people' ? place : 0)).join()})`);
      return `CREATE TABLE ${name} (${listed}); INSERT INTO ${name} VALUES ${rows.join()};`;
    })
    .join('\n');

test('queries show the same rows, whatever their columns are called now', async () => {
  // Each query sorts its result, because the comparison depends on the order of rows.
  const queries = [
    'SELECT dept, count(*) AS n FROM people JOIN depts USING (dept) GROUP BY dept HAVING dept > 0 ORDER BY dept',
    'SELECT p.name, dept FROM people p LEFT JOIN depts d USING (dept) JOIN cities USING (city) WHERE city > 0 ORDER BY dept',
    'SELECT name, title, land FROM people JOIN depts ON people.dept = depts.dept JOIN cities ON depts.city = cities.city ORDER BY name',
    'SELECT name FROM people WHERE dept IN (SELECT dept FROM depts WHERE title < name) ORDER BY 1',
    'WITH x AS (SELECT dept, name FROM people JOIN depts USING (dept)) SELECT dept, name FROM x ORDER BY dept',
    'WITH a AS (SELECT dept FROM people), b AS (SELECT dept, title FROM depts) SELECT title FROM a JOIN b USING (dept) ORDER BY 1',
    'SELECT title, n FROM depts JOIN (SELECT dept, count(*) AS n FROM people GROUP BY dept) x USING (dept) ORDER BY 1',
    'WITH x AS (SELECT dept, max(name) AS n FROM people GROUP BY dept) SELECT dept, title, n FROM x LEFT JOIN depts USING (dept) ORDER BY dept',
    'SELECT title, x.name FROM depts d JOIN (SELECT dept, name FROM people) x ON x.dept = d.dept ORDER BY 1',
    'SELECT dept FROM people RIGHT OUTER JOIN depts USING (dept) UNION SELECT dept FROM depts ORDER BY 1',
    'SELECT x.dept AS dept, name AS name FROM (SELECT dept, name FROM people) x ORDER BY dept',
    'SELECT name AS dept FROM (SELECT dept, name FROM people ORDER BY dept LIMIT 2) x ORDER BY dept',
    'WITH a AS (SELECT dept, name FROM people) SELECT a.dept AS dept, (SELECT max(title) FROM depts d WHERE d.dept = a.dept) AS title FROM a ORDER BY dept',
    'SELECT x.title AS title FROM (SELECT name AS title FROM people UNION SELECT title FROM depts) x ORDER BY title',
    'SELECT x.name AS dept FROM (SELECT name FROM people UNION SELECT title AS name FROM depts) x ORDER BY dept',
  ];
  // Most of these make names collide across tables. The last one swaps two names within people: a
  // query left as it was would still run there, and only its rows would give it away.
  const renames: readonly Names[] = [
    { people: { dept: 'unit' } },
    { people: { name: 'title' } },
    { people: { dept: 'city' }, depts: { title: 'id' } },
    { depts: { title: 'name', dept: 'nr' } },
    { cities: { land: 'name', city: 'dept' } },
    { people: { name: 'dept', dept: 'name' } },
  ];
  const database = await startPostgres();
  const show = async (names: Names, written: readonly string[]) => {
    // Tables are built anew for each set of names, so no renaming builds on the one before.
    await database.exec(`DROP TABLE IF EXISTS people, depts, cities; ${writeTables(names)}`);
    const results = [];
    // Rows as arrays hold values without column names, so a heading that changes with a rename
    // doesn't count as a difference.
    for (const query of written) results.push((await database.query(query, [], { rowMode: 'array' })).rows);
    return results;
  };
  const expected = await show({}, queries);
  for (const names of renames) {
    // Both models get the old query texts and differ only in the names of their columns.
    const write = (given: Names): Model => ({
      id: 'm',
      appTarget: 'PLAINSQL',
      modelName: 'm',
      collections: Object.entries(columns).map(([name, own]) =>
        table(name, ...own.map((column) => `${column}:${given[name]?.[column] ?? column}`)),
      ),
      views: queries.map((selectStatement, place) => ({ id: `v${place}`, name: `v${place}`, selectStatement })),
    });
    const { views = [] } = renameInQueries(write(names), write({}));
    expect(
      await show(
        names,
        views.map(({ selectStatement }) => String(selectStatement)),
      ),
    ).toEqual(expected);
  }
  await database.close();
});
