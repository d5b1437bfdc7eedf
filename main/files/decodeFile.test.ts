/*
 * Passes `decodeFile` a small limit, so that short texts can stand for files that are too long.
 */
import { expect, test } from 'vitest';
import { decodeFile } from './decodeFile.ts';

test('a model that was saved longer than any text can be is read without its indentation', () => {
  const model = { name: 'a   b', lists: [[1], ['\n  ']] };
  const text = JSON.stringify(model, undefined, 4);
  expect(JSON.parse(decodeFile(Buffer.from(text), text.length - 1))).toEqual(model);
  expect(() => decodeFile(Buffer.from(text), 20)).toThrow('too large');
  // Without blanks these 7 bytes would fit, but only text that starts with a brace loses them.
  expect(() => decodeFile(Buffer.from('a\n    b'), 6)).toThrow('too large');
});
