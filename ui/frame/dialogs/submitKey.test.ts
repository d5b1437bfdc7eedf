/*
 * Checks by table that Enter needs Control or Meta to submit, and that Control with another letter
 * doesn't do so.
 */
import { expect, test } from 'vitest';
import { isSubmitKey } from './submitKey.ts';

const none = { ctrlKey: false, metaKey: false };

test.each([
  [{ ...none, key: 'Enter', ctrlKey: true }, true],
  [{ ...none, key: 'Enter', metaKey: true }, true],
  [{ ...none, key: 'Enter' }, false],
  [{ ...none, key: 'v', ctrlKey: true }, false],
])('%j sends a long text: %s', (pressed, expected) => {
  expect(isSubmitKey(pressed)).toBe(expected);
});
