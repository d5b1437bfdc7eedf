/*
 * Checks which pasted texts `readPastedNumber` turns into plain numbers with a decimal point, and
 * which it refuses with `undefined`.
 */
import { expect, test } from 'vitest';
import { readPastedNumber } from './pastedNumber.ts';

test.each([
  ['12,5', '12.5'],
  ['0,125', '0.125'],
  ['-1.234,56', '-1234.56'],
  [' 1,234,567.8\n', '1234567.8'],
  ['10 000', '10000'],
  ['1e-7', '1e-7'],
  ['12,5,1', undefined],
  ['12 apples', undefined],
  ['0x10', undefined],
])('"%s" is pasted as %s', (text, pasted) => {
  expect(readPastedNumber(text)).toBe(pasted);
});
