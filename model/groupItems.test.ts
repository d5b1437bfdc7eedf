/*
 * Checks that a change to one nested row copies what lies on the way to it and leaves its
 * neighbours alone.
 */
import { expect, test } from 'vitest';
import { changeGroupItem } from './groupItems.ts';

test('changes a row inside of groups and blocks, and shares the others', () => {
  const other = { id: 'other' };
  const table = { partition: { keys: [{ id: 'city', order: 'ascending' }, other] } };
  const descend = (row: object) => ({ ...row, order: 'descending' });

  const changed = changeGroupItem(table, [{ key: 'partition' }, { key: 'keys', id: 'city' }], descend);

  expect(changed).toEqual({ partition: { keys: [{ id: 'city', order: 'descending' }, other] } });
  // `toBe` compares identity: the untouched row must be the very same object, which `toEqual`
  // would not tell from a copy.
  expect(changed.partition.keys[1]).toBe(other);
  expect(changeGroupItem(table, [{ key: 'indexes', id: 'gone' }], descend)).toEqual({ ...table, order: 'descending' });
});
