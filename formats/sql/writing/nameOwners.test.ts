import { expect, test } from 'vitest';
import type { Model } from '../../../model/model.ts';
import { renameInQueries } from './renameInQueries.ts';

const table = (name: string, ...columns: readonly string[]) => ({
  id: name,
  collectionName: name,
  properties: columns.map((column) => {
    const [id = '', now = id] = column.split(':');
    return { id: `${name}.${id}`, name: now, type: 'string' };
  }),
});

const people = 'SELECT dept, p.name, d.title FROM people p JOIN depts d USING (dept) WHERE dept > 1';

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
