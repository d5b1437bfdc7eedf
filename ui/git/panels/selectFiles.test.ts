/*
 * Checks what a press leaves selected, with one-letter paths so that each case fits on one row.
 */
import { expect, test } from 'vitest';
import { selectFiles, type FilePress } from './selectFiles.ts';

/**
 * Joining keeps the order, so 'edcb' also proves that the pressed file ends up last, where the
 * next range begins.
 */
const press = (selected: string, pressed: string, how: FilePress['how']) =>
  selectFiles([...selected], { files: [...'abcde'], pressed, how }).join('');

test.for<[selected: string, pressed: string, how: FilePress['how'], result: string]>([
  ['', 'b', 'only', 'b'],
  ['b', 'b', 'only', ''],
  ['bc', 'b', 'only', 'b'],
  ['bc', 'd', 'toggle', 'bcd'],
  ['bcd', 'c', 'toggle', 'bd'],
  ['b', 'd', 'range', 'bcd'],
  ['ed', 'b', 'range', 'edcb'],
  ['bcd', 'c', 'range', 'bd'],
  // The last one was selected in the other list.
  ['bx', 'd', 'range', 'bxd'],
])('with %s selected, a press on %s (%s) selects %s', ([selected, pressed, how, result]) => {
  expect(press(selected, pressed, how)).toBe(result);
});
