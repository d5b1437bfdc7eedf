/*
 * Checks that rewritten XML Schema patterns accept the fitting texts and refuse the others, and
 * that patterns without an equivalent give nothing.
 */
import { expect, test } from 'vitest';
import { toExpression } from './patterns.ts';

test.each([
  [[String.raw`[\i-[:]][\c-[:]]*`], ['GET', '_a.b-9'], ['a:b', '9a', '']],
  [[String.raw`\i\c*`, '9+'], ['a:b', '99'], ['-a']],
  [[String.raw`[a-z-[aeiou]]{2}`], ['xy'], ['xa']],
  [[String.raw`[^\s\-]+\-\d`], ['ab-1'], ['a b-1']],
  [[String.raw`\C[.\]]`], ['+]'], ['a.']],
  [[String.raw`$\d+^`], ['$15^'], ['15']],
  [['[$^]|[^$]x'], ['$', '^', 'ax'], ['$x']],
])('the patterns %j', (patterns, fitting, others) => {
  // An empty expression fits every text, so a missing result fails on the others.
  const expression = toExpression(patterns) ?? '';
  // Unicode mode refuses an escaped hyphen outside a class.
  for (const flags of ['', 'u']) {
    const fits = (text: string) => new RegExp(expression, flags).test(text);
    expect([fitting.filter(fits), others.filter(fits)]).toEqual([fitting, []]);
  }
});

test.each([String.raw`[\I\d]`, String.raw`\p{IsBasicLatin}+`, '[a-[b]'])('%s is no expression', (pattern) => {
  expect(toExpression([pattern])).toBe(undefined);
});
