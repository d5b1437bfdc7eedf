/*
 * Feeds texts with line breaks and comment signs to both functions, expecting unbroken comments.
 */
import { expect, test } from 'vitest';
import { commentInline, commentLines } from './comments.ts';

test('no name gets out of a comment', () => {
  expect(commentLines('a\r\nb\rc\u2028d\n', '-- ')).toBe('-- a\r\n-- b\r-- c\u2028-- d\n');
  expect(commentInline('a*/b/*/c**/').slice(2, -2)).not.toMatch(/\*\/|\/\*/);
});
