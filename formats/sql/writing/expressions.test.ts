import { expect, test } from 'vitest';
import { inBrackets, replaceNames } from './expressions.ts';

test.each([
  ['((a > 1))', '((a > 1))'],
  [' (a > 1) ', '(a > 1)'],
  ['(a IS NOT NULL) AND (b > 1)', '((a IS NOT NULL) AND (b > 1))'],
  ["(a = ')' OR [b)] = 1)", "(a = ')' OR [b)] = 1)"],
  ['a > 1 -- why', '(a > 1 -- why\n)'],
])('%s stands in one pair of brackets', (expression, written) => {
  expect(inBrackets(expression)).toBe(written);
});

test.each([
  ['datepart(year, year) > 2020', 'datepart(year, season) > 2020'],
  ['EXTRACT( year FROM ordered)', 'EXTRACT( year FROM ordered)'],
  ['datediff(year, lower(a, b), [year])', 'datediff(year, lower(a, b), [season])'],
  // In MySQL, both are columns.
  ['datediff(year, trunc(ordered, 1))', 'datediff(season, trunc(ordered, 1))'],
  ["date_part('year', year) + year(year)", "date_part('year', season) + year(season)"],
  ['year + INTERVAL 1 year', 'season + INTERVAL 1 year'],
  ['coalesce(year, 0) - 1', 'coalesce(season, 0) - 1'],
])('in %s, parts of dates are no columns', (expression, renamed) => {
  expect(replaceNames(expression, (name) => (name === 'year' ? 'season' : undefined))).toBe(renamed);
});
