/*
 * Checks `isEqual` on nested data, odd numbers and keys, and empty values.
 */
import { expect, test } from 'vitest';
import { isEqual } from './records.ts';

test.each([
  [{ a: [1, { b: NaN }], c: 0 }, { c: -0, a: [1, { b: NaN }] }, true],
  [{ constructor: { valueOf: 1 } }, { constructor: { valueOf: 1 } }, true],
  [{ a: undefined }, { b: undefined }, false],
  [{ a: 1 }, { a: 1, b: 2 }, false],
  [[1, 2], [2, 1], false],
  [[], {}, false],
  [null, {}, false],
])('%j beside %j', (one, other, expected) => {
  // Both ways round, so that neither side's keys decide alone.
  expect([isEqual(one, other), isEqual(other, one)]).toEqual([expected, expected]);
});
