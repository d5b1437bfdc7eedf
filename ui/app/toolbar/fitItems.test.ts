/*
 * Checks that widths add up to the very pixel, and that unranked items outlast any lack of room.
 */
import { expect, test } from 'vitest';
import { fitItems } from './fitItems.ts';

const item = (name: string, rank?: number) => ({ name, rank, width: 10 });
const groups = [[item('undo')], [item('up', 2), item('down', 2)], [item('save', 1), item('add')]];

// Five items and two gaps need 50 + 26 = 76.
test.each([
  [76, 'undo | up down | save add'],
  [75, 'undo | save add'],
  [0, 'undo | add'],
])('in %d pixels stand %s', (room, shown) => {
  const fitted = fitItems(groups, room).map((group) => group.map(({ name }) => name).join(' '));
  expect(fitted.join(' | ')).toBe(shown);
});
