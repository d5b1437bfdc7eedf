/*
 * Checks that marked lines become comments and that no text can end the comment it is in.
 */
import { expect, test } from 'vitest';
import { commentDeactivatedItems, commentInline, commentLines, markers } from './comments.ts';

const signs: Readonly<Record<string, string>> = {
  '(': markers.start,
  ')': markers.end,
  '[': markers.wrappingStart,
  ']': markers.wrappingEnd,
};
/**
 * Each character becomes a line of its own, and a bracket becomes a marker written as a JSON key.
 */
const scriptOf = (lines: string) =>
  [...lines].map((line) => (signs[line] ? `  "${signs[line]}": true,` : line)).join('\n');

// In `ab[c]de`, the wrapping pair also takes `b` above and `d` below. Nested pairs still give one
// prefix per line.
test.each([
  ['a(b)c', 'a\n// b\nc\n'],
  ['ab[c]de', 'a\n// b\n// c\n// d\ne\n'],
  ['a[b[c]d]ef', '// a\n// b\n// c\n// d\n// e\nf\n'],
  ['a[b]', '// a\n// b\n'],
  ['a[b]c[d]e', '// a\n// b\n// c\n// d\n// e\n'],
])('the marked lines of %s become comments, once', (lines, commented) => {
  expect(commentDeactivatedItems(scriptOf(lines))).toBe(commented);
});

test('where the whole script becomes a comment later, the markers only go', () => {
  expect(commentDeactivatedItems(scriptOf('a[b]c'), false)).toBe('a\nb\nc\n');
});

test('no name gets out of a comment', () => {
  expect(commentLines('a\r\nb\rc\u2028d\n', '-- ')).toBe('-- a\r\n-- b\r-- c\u2028-- d\n');
  expect(commentInline('a*/b/*/c**/').slice(2, -2)).not.toMatch(/\*\/|\/\*/);
});
