/*
 * Checks `renameInQuery` by itself: that it copes with very long queries, and that it tells the
 * names a query gives to its results from the columns it reads.
 */
import { expect, test } from 'vitest';
import { renameInQuery } from './renameInQuery.ts';

// A window renames while a person waits.
test('names change in a query of some hundred kilobytes, too', { timeout: 15_000 }, () => {
  const union = (query: string) => Array.from({ length: 10_000 }, () => query).join(' UNION ALL ');
  const columns = new Map([
    ['a', 'c'],
    ['b', 'b'],
  ]);
  const source = { old: { name: 't' }, now: { name: 'u' }, columns };
  // `replace` changes only the first match, so just the first SELECT expects `c AS a`: it names
  // the columns of the whole union. The query has 10,000 parts of 20 characters and the words
  // between them, about 310,000 in all.
  const renamed = union('SELECT c, u.b FROM u').replace('c', 'c AS a');
  expect(renameInQuery(union('SELECT a, t.b FROM t'), [source])).toBe(renamed);
});

const columns = new Map(['id', 'tax', 'total'].map((name) => [name, name === 'total' ? 'amount' : name]));
// Only `total` gets a new name. After `o.tax` it is a label and stays; after DISTINCT or `TOP 5`
// it is the column and becomes `amount`.
test.each([
  ['SELECT o.tax total FROM o', 'SELECT o.tax total FROM o'],
  ['SELECT total, o.tax "total" FROM o', 'SELECT amount, o.tax "total" FROM o'],
  ['SELECT sum(total) total, id FROM o', 'SELECT sum(amount) total, id FROM o'],
  ['SELECT DISTINCT total FROM o', 'SELECT DISTINCT amount FROM o'],
  ['SELECT TOP 5 total FROM o', 'SELECT TOP 5 amount FROM o'],
  [
    'SELECT CASE WHEN id > 1 THEN total ELSE total END total FROM o',
    'SELECT CASE WHEN id > 1 THEN amount ELSE amount END total FROM o',
  ],
  ['SELECT tax + total FROM o WHERE total > 1', 'SELECT tax + amount FROM o WHERE amount > 1'],
])('a name that a query gives to a column without an AS stays: %s', (query, expected) => {
  expect(renameInQuery(query, [{ old: { name: 'o' }, now: { name: 'o' }, columns }])).toBe(expected);
});
