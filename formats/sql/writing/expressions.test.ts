/*
 * Checks two helpers that edit SQL expressions as text. One puts an expression in brackets unless
 * a single pair already encloses it, and the other renames columns without touching the same word
 * where it is a keyword, unit, type or alias.
 */
import { expect, test } from 'vitest';
import { inBrackets, replaceNames } from './expressions.ts';

// It isn't enough that the text starts and ends with brackets, since in the third case these
// belong to different pairs. Brackets within strings or quoted names don't count. After a line
// comment, the closing bracket needs a new line, or it would be part of the comment.
test.each([
  ['((a > 1))', '((a > 1))'],
  [' (a > 1) ', '(a > 1)'],
  ['(a IS NOT NULL) AND (b > 1)', '((a IS NOT NULL) AND (b > 1))'],
  ["(a = ')' OR [b)] = 1)", "(a = ')' OR [b)] = 1)"],
  ['a > 1 -- why', '(a > 1 -- why\n)'],
])('%s stands in one pair of brackets', (expression, written) => {
  expect(inBrackets(expression)).toBe(written);
});

// Many cases use one word in two roles, so that replacing both or neither fails. The number of
// arguments can decide: datediff with three starts with a unit, with two it starts with a column.
test.each([
  ['datepart(year, year) > 2020', 'datepart(year, new) > 2020'],
  ['EXTRACT( year FROM ordered)', 'EXTRACT( year FROM ordered)'],
  ['datediff(year, lower(a, b), [year])', 'datediff(year, lower(a, b), [new])'],
  // In MySQL, both are columns.
  ['datediff(year, trunc(ordered, 1))', 'datediff(new, trunc(ordered, 1))'],
  ["date_part('year', year) + year(year)", "date_part('year', new) + year(new)"],
  ["year + INTERVAL 1 year + INTERVAL '1' year", "new + INTERVAL 1 year + INTERVAL '1' year"],
  ['a - INTERVAL year DAY', 'a - INTERVAL new DAY'],
  ['coalesce(year, 0) - 1', 'coalesce(new, 0) - 1'],
  ['CAST(date AS date) > CAST(placed AS [date])', 'CAST(new AS date) > CAST(placed AS [date])'],
  ['date::date > placed::date', 'new::date > placed::date'],
  ['CONVERT(date, date) = CONVERT([date], placed)', 'CONVERT(date, new) = CONVERT([date], placed)'],
  ['CONVERT(varchar(10), date, 112)', 'CONVERT(varchar(10), new, 112)'],
  ['CONVERT(total, date)', 'CONVERT(total, date)'],
  ['placed AT TIME ZONE zone', 'placed AT TIME ZONE new'],
  ["'a' = rows AND time IS NOT NULL", "'a' = new AND new IS NOT NULL"],
  ['data:date::int + o.date', 'data:date::int + o.new'],
  ["JSON_OBJECT('date':date) || JSON_OBJECT('a' VALUE date)", "JSON_OBJECT('date':new) || JSON_OBJECT('a' VALUE new)"],
  ['SELECT TOP 10 PERCENT percent, rows FROM o', 'SELECT TOP 10 PERCENT new, new FROM o'],
  ['SELECT TOP (5) date, total date FROM o', 'SELECT TOP (5) new, total date FROM o'],
  ['SELECT percent FROM o ORDER BY last DESC NULLS LAST', 'SELECT new FROM o ORDER BY new DESC NULLS LAST'],
  ['SELECT rows FROM o ORDER BY rows OFFSET 5 ROWS', 'SELECT new FROM o ORDER BY new OFFSET 5 ROWS'],
  ['sum(rows) OVER (ORDER BY date ROWS 5 PRECEDING)', 'sum(new) OVER (ORDER BY new ROWS 5 PRECEDING)'],
])('in %s, a word is a column only where one can stand', (expression, renamed) => {
  // Names outside this set give undefined and must stay as written, such as placed or total.
  const columns = new Set(['year', 'date', 'zone', 'time', 'rows', 'percent', 'last']);
  expect(replaceNames(expression, (name) => (columns.has(name) ? 'new' : undefined))).toBe(renamed);
});
