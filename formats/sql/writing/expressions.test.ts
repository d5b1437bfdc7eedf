import { expect, test } from 'vitest';
import { inBrackets } from './expressions.ts';

test.each([
  ['((a > 1))', '((a > 1))'],
  [' (a > 1) ', '(a > 1)'],
  ['(a IS NOT NULL) AND (b > 1)', '((a IS NOT NULL) AND (b > 1))'],
  ["(a = ')' OR [b)] = 1)", "(a = ')' OR [b)] = 1)"],
  ['a > 1 -- why', '(a > 1 -- why\n)'],
])('%s stands in one pair of brackets', (expression, written) => {
  expect(inBrackets(expression)).toBe(written);
});
