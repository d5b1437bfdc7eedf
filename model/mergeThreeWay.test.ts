/*
 * Covers the three-way merge of records and id-keyed rows, where ours wins a conflict.
 */
import { expect, test } from 'vitest';
import { mergeThreeWay } from './mergeThreeWay.ts';

test('their changes come, and ours stay', () => {
  const base = { a: 1, b: 1, both: 1, gone: 1 };

  expect(
    mergeThreeWay<object>({ base, ours: { ...base, a: 2, both: 2 }, theirs: { a: 1, b: 3, both: 3, added: 3 } }),
  ).toEqual({
    a: 2,
    b: 3,
    both: 2,
    added: 3,
  });
});

// In the third case theirs drops b and moves c first. X followed b in ours, so it now follows a,
// the last row before it that stays: c, a, X.
test.each([
  ['abc', 'aXbc', 'abYc', 'aXbYc'],
  ['abc', 'ac', 'abcY', 'acY'],
  ['abc', 'abXc', 'ca', 'caX'],
  ['abc', 'cab', 'aYbc', 'caYb'],
])('rows %s, ours %s and theirs %s give %s', (...lists) => {
  const [base, ours, theirs, expected] = lists.map((ids) => ids.split('').map((id) => ({ id })));
  expect(mergeThreeWay({ base, ours, theirs })).toEqual(expected);
});

test('a place comes from one side, and what one side has removed can stay', () => {
  const a = { id: 'a', x: 0, y: 0 };
  const b = { ...a, id: 'b' };
  const base = { boxes: [a, b], notes: [b] };
  const theirs = { ...base, boxes: [{ ...a, y: 2, color: 'red' }, b] };

  // Ours moved x, so its y of 0 comes along and their 2 is dropped, while color still arrives.
  expect(mergeThreeWay<object>({ base, ours: { boxes: [{ ...a, x: 1 }] }, theirs }, true)).toEqual({
    boxes: [{ id: 'a', x: 1, y: 0, color: 'red' }, b],
    notes: [b],
  });
});
