/*
 * A style prefix is cut off and filtered by name; brackets without a colon stay text.
 */
import { expect, test } from 'vitest';
import { getStyle } from './messageStyle.ts';

test.each([
  ['[color:red, position:fixed]Failed [1]', 'Failed [1]', { color: 'red' }],
  ['[dbo].[orders]: done', '[dbo].[orders]: done', {}],
])('%s', (message, text, styleObject) => {
  expect(getStyle(message)).toEqual({ text, styleObject });
});
