/*
 * Passes both texts of a pair through toPlainExpression or toPlainQuery and compares only the
 * results, so no test fixes what the plain form looks like. Pairs that must meet show that enough
 * is stripped, pairs that must differ that not too much is.
 */
import { expect, test } from 'vitest';
import { toPlainExpression, toPlainQuery } from './plainExpression.ts';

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

// These pairs would meet if brackets that carry meaning, or the case and brackets within a
// literal, were dropped.
test.each([
  ['a * (b + c) > 0', 'a * b + c > 0'],
  ['a > 0 AND (b > 0 OR c > 0)', 'a > 0 AND b > 0 OR c > 0'],
  [`a = 'X (y)'`, `a = 'x y'`],
  ['NOT (a > 0 AND b > 0)', 'NOT a > 0 AND b > 0'],
  ['f(a)', 'f a'],
])('%s is something else than %s', (one, other) => {
  expect(toPlainExpression(one)).not.toBe(toPlainExpression(other));
});

const query = `SELECT id, name AS n FROM shop.people WHERE id > 1 AND name <> 'x'`;

test('a server names the table before each column of a query', () => {
  const stored = `SELECT people.id, people.name AS n FROM shop.people WHERE ((people.id > 1) AND (people.name <> 'x'::text));`;
  expect(toPlainQuery(stored)).toBe(toPlainQuery(query));
});

// A string pattern replaces its first match only, so each variant differs in one spot. A join, a
// list of tables or an ORDER BY doesn't fit the pattern of toPlainQuery, which then returns the
// text unchanged.
test.each([
  [query, query.replace('id >', 'id::date >')],
  [query, query.replace('id,', 'CAST(id AS date) AS id,')],
  [query, query.replace('people', 'buyers')],
  ['SELECT a.id FROM a JOIN b ON a.id = b.a', 'SELECT b.id FROM a JOIN b ON a.id = b.a'],
  ['SELECT a.id FROM a, b', 'SELECT b.id FROM a, b'],
  ['SELECT id FROM a ORDER BY id', 'SELECT id FROM a'],
])('%s is something else than %s', (one, other) => {
  expect(toPlainQuery(one)).not.toBe(toPlainQuery(other));
});
