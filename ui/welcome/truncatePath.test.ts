/*
 * Checks paths around the limit of 100 characters, with either separator.
 */
import { expect, test } from 'vitest';
import { truncatePath } from './truncatePath.ts';

test('a long path keeps the names at its end that fit whole', () => {
  // The fixed parts take 13 characters, so the result is exactly as long as asked.
  const path = (length: number) => `/${'a'.repeat(length - 13)}/models/shop`;
  expect(truncatePath(path(100))).toBe(path(100));
  expect(truncatePath(path(101))).toBe('.../models/shop');
  expect(truncatePath(`C:\\${'a'.repeat(90)}\\models\\shop`)).toBe('...\\models\\shop');
  expect(truncatePath(`/models/${'a'.repeat(100)}`)).toBe('...');
});
