/*
 * Checks the assignment of rows to columns at the lowest total cost, and two scores for names, the
 * second of which relies on such an assignment.
 */
import { expect, test } from 'vitest';
import { assignCheapest } from './assignment.ts';
import { getTokenShareRatio, getTpcSimilarity } from './similarity.ts';

// A row that is left without a column gets -1.
test.each([
  ['1 2, 1 9', [1, 0]],
  ['4 1 3, 2 0 5, 3 2 2', [1, 0, 2]],
  ['5, 1, 3', [-1, 0, -1]],
  ['7 7 1 2, 7 7 1 7', [3, 2]],
])('the cheapest assignment of %s is %j', (rows, columns) =>
  expect(assignCheapest(rows.split(', ').map((row) => row.split(' ').map(Number)))).toEqual(columns),
);

// `dep` has 3 of the 6 letters of `depart`, which gives (0.5 + 1) / 2 = 0.75 and (0.75 + 1) / 2 =
// 0.875.
test.each([
  ['po id', 'id', 'purchase order', [1, 1]],
  ['order order id', 'id', 'order', [1, 2 / 3]],
  ['dep id', 'depart id', 'unit', [0.75, 0.875]],
])('%s beside the key %s of %s', (column, key, keyTable, shares) => {
  const words = { column: column.split(' '), key: key.split(' '), keyTable: keyTable.split(' ') };
  expect([getTokenShareRatio(words), getTpcSimilarity(words)]).toEqual(shares);
});
