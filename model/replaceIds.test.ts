/*
 * Checks that ids are replaced as values, in paths and as record keys, while untouched parts keep
 * their identity.
 */
import { expect, test } from 'vitest';
import { replaceIdsByMap } from './replaceIds.ts';

test('replaces ids wherever they stand, and shares the rest', () => {
  // The value of `name` is never looked up as an id, so it stays whatever the map holds.
  const other = { id: 'other', name: 'toString' };
  const model = { collections: [{ id: 'old', keys: [{ path: ['old', 'field'] }] }, other], names: { old: 'Order' } };

  const replaced = replaceIdsByMap({ old: 'new' }, model);

  expect(replaced).toEqual({
    collections: [{ id: 'new', keys: [{ path: ['new', 'field'] }] }, other],
    names: { new: 'Order' },
  });
  expect(replaced.collections[1]).toBe(other);
  expect(replaceIdsByMap({ gone: 'new' }, model)).toBe(model);
});
