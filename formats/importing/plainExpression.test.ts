import { expect, test } from 'vitest';
import { toPlainExpression } from './plainExpression.ts';

test.each([
  ['total > 0', '(total > 0)'],
  ['credit >= 0', '(credit >= (0)::numeric)'],
  [
    `state IN ('new', 'paid')`,
    `((state)::text = ANY ((ARRAY['new'::character varying, 'paid'::character varying])::text[]))`,
  ],
  ['a > 0 AND lower(b) <> c', '((a > 0) AND (lower((b)::text) <> (c)::text))'],
])('%s is what a database writes as %s', (written, stored) => {
  expect(toPlainExpression(stored)).toBe(toPlainExpression(written));
});

test.each([
  ['a * (b + c) > 0', 'a * b + c > 0'],
  ['a > 0 AND (b > 0 OR c > 0)', 'a > 0 AND b > 0 OR c > 0'],
  [`a = 'X (y)'`, `a = 'x y'`],
  ['NOT (a > 0 AND b > 0)', 'NOT a > 0 AND b > 0'],
  ['f(a)', 'f a'],
])('%s is something else than %s', (one, other) => {
  expect(toPlainExpression(one)).not.toBe(toPlainExpression(other));
});
