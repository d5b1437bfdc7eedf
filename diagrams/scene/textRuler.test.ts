/*
 * With every letter 10 wide, checks that fitting names stay whole and that longer ones lose
 * letters from their middle.
 */
import { expect, test } from 'vitest';
import { createTextRuler } from './textRuler.ts';

test.each([
  ['fk_room_to_type', 150, 'fk_room_to_type'],
  ['fk_room_to_type', 140, 'fk_room…o_type'],
  ['Billing lines', 70, 'Bil…nes'],
  ['Billing lines', 10, '…'],
])('"%s" in a room of %i keeps both its ends: "%s"', (name, room, expected) => {
  expect(createTextRuler(() => 10).cutInside(name, 'title', room)).toBe(expected);
});
