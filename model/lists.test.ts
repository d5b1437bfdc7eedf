/*
 * Checks that list edits return the same list when nothing changes, and how `move` counts places.
 */
import { expect, test } from 'vitest';
import { changeById, mapList, move } from './lists.ts';

test('a list in which nothing changes stays the same list', () => {
  const list = [
    { id: 'a', size: 1 },
    { id: 'b', size: 2 },
  ];

  expect(mapList(list, (item) => item)).toBe(list);
  expect(mapList(list, (item) => (item.id === 'b' ? { ...item, size: 3 } : item))).toEqual([
    { id: 'a', size: 1 },
    { id: 'b', size: 3 },
  ]);
  expect(changeById(list, 'c', () => ({ id: 'c', size: 0 }))).toBe(list);
  expect(changeById(list, 'a', (item) => ({ ...item, size: 9 }))).toEqual([{ id: 'a', size: 9 }, list[1]]);
});

test('moves an element up and down', () => {
  // The target place counts after the removal: without 'a' the list is b, c, and inserting at 2
  // puts it last.
  expect(move(['a', 'b', 'c'], 0, 2)).toEqual(['b', 'c', 'a']);
  expect(move(['a', 'b', 'c'], 2, 0)).toEqual(['c', 'a', 'b']);
});
