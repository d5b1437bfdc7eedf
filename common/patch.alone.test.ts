/*
 * Checks that a patch leads from one value to another and that a second patch leads back. This has
 * to hold while somebody still has the second value, and also where it must be rebuilt from the
 * first one. `dropWeakReferences` therefore comes before the patches are made.
 */
import { expect, test, vi } from 'vitest';
import { dropWeakReferences } from '../testing/dropWeakReferences.ts';
import { applyPatch, createPatch } from './patch.ts';

const [a, b, c] = ['a', 'b', 'c'].map((id) => ({ id, inner: { list: [id] } })) as [object, object, object];

test.each([
  ['a value deep inside', { list: [a, b, c] }, { list: [a, { ...b, inner: { list: ['b', 'new'] } }, c] }],
  ['entries that came, went and moved', [a, b, c], [c, { id: 'new' }, a, { ...b, name: 'b' }, a]],
  ['one between two', [a, b], [a, { id: 'new' }, b]],
  ['entries without ids', [['x', 'y'], ['z']], [['x'], ['z', 'y'], []]],
  ['texts and numbers', ['a', 1, 'b', 2], [2, 'b', 'b', 'c', 1]],
  ['keys that came, went and moved', { one: 1, two: 2, three: 3 }, { three: 3, zero: undefined, one: 1 }],
  ['a list in place of a record', { value: {} }, { value: [{}] }],
  ['nothing', { a }, undefined],
])('a patch leads there and back: %s', (_, from, to) => {
  dropWeakReferences();
  const there = applyPatch<unknown>(from, createPatch(from, to));
  expect(there).toStrictEqual(to);
  // `toStrictEqual` doesn't look at the order of keys, which the two texts show.
  expect(JSON.stringify(there)).toBe(JSON.stringify(to));
  expect(applyPatch<unknown>(to, createPatch(to, from))).toStrictEqual(from);
  vi.unstubAllGlobals();
});

test('what somebody still has comes back as the same object, and so does what both share', () => {
  const from = { a, list: [b] };
  const to = { a, list: [b, c] };
  // The `WeakRef` in the patch still reaches `to`, so nothing is rebuilt.
  expect(applyPatch(from, createPatch(from, to))).toBe(to);

  dropWeakReferences();
  const copy = applyPatch(from, createPatch(from, to));
  expect(copy).not.toBe(to);
  // By identity: what didn't change is taken from `from` itself.
  expect([copy.a, copy.list[0]].map((each, place) => each === [a, b][place])).toEqual([true, true]);
  vi.unstubAllGlobals();
});
