/*
 * Checks that minified output with bare keys unquotes only keys that are identifiers, and that
 * text resembling members inside strings stays untouched.
 */
import { expect, test } from 'vitest';
import { printJson } from './jsonTexts.ts';

test('object notation leaves quotes where they are needed, and texts as they are', () => {
  const value = { id: 1, 'first name': 'a\n "b": c', tags: ['x: y', { _at: true }] };

  expect(printJson(value, { isMinified: true, hasLiterals: false, hasBareKeys: true })).toBe(
    String.raw`{id:1,"first name":"a\n \"b\": c",tags:["x: y",{_at:true}]}`,
  );
});
