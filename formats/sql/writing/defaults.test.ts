/*
 * Checks how `writeDefault` tells values from expressions. Each row gives a default, the family of
 * its column's type and the expected SQL. Angle brackets stand for quoting, so they show at once
 * that something was taken for a text, while expressions appear bare or in round brackets.
 */
import { expect, test } from 'vitest';
import { writeDefault } from './defaults.ts';

// `(none) - (all)` flattens to `0 - 0`, which has no call, quoted text or constant and so stays a
// text. `getdate()-(30)` flattens to `¤-0` and counts as an expression.
test.each([
  [0, 'numeric', '0'],
  ['9223372036854775807', 'numeric', '9223372036854775807'],
  ['12', 'string', '<12>'],
  [false, 'boolean', 'no'],
  ['1', 'boolean', 'yes'],
  [null, 'string', 'NULL'],
  ['', 'string', ''],
  ["N'it''s'", 'string', "<it's>"],
  ['(none)', 'string', '<(none)>'],
  ['CURRENT_TIMESTAMP', 'string', 'CURRENT_TIMESTAMP'],
  ['(USER)', 'string', '(USER)'],
  ["CONCAT('a;', [dbo].[f]())", 'string', "CONCAT('a;', [dbo].[f]())"],
  ['NEXT VALUE FOR [s].[next]', 'numeric', 'NEXT VALUE FOR [s].[next]'],
  ["(now() AT TIME ZONE 'utc')", 'string', "(now() AT TIME ZONE 'utc')"],
  ["('now'::text)::date", 'string', "('now'::text)::date"],
  ['(now())::timestamp without time zone', 'date', '(now())::timestamp without time zone'],
  ['(CURRENT_USER)::character varying(30)', 'string', '(CURRENT_USER)::character varying(30)'],
  ['CURRENT_TIMESTAMP::TIMESTAMP_NTZ', 'date', 'CURRENT_TIMESTAMP::TIMESTAMP_NTZ'],
  ["'a'::character varying", 'string', "'a'::character varying"],
  ['geography::Point(0, 0, 4326)', 'string', 'geography::Point(0, 0, 4326)'],
  ['(a)::b DROP TABLE t', 'string', '<(a)::b DROP TABLE t>'],
  ["DATE '2020-01-01'", 'string', "DATE '2020-01-01'"],
  ['date x', 'string', '<date x>'],
  ['getdate()-(30)', 'string', '(getdate()-(30))'],
  ["upper('a b') + ' z'", 'string', "(upper('a b') + ' z')"],
  ["CASE WHEN f(1) = 2 THEN 'a' ELSE 'b' END", 'string', "(CASE WHEN f(1) = 2 THEN 'a' ELSE 'b' END)"],
  ['555-123 (45)', 'string', '<555-123 (45)>'],
  ['(none) - (all)', 'string', '<(none) - (all)>'],
  ['f() + 1) DROP TABLE t SELECT (f() + 1', 'string', '<f() + 1) DROP TABLE t SELECT (f() + 1>'],
  ['f([a); DROP TABLE t; f(b]) + 1', 'string', '<f([a); DROP TABLE t; f(b]) + 1>'],
  ["'a\\\\' || f('); DROP TABLE t; --')", 'string', "<'a\\\\' || f('); DROP TABLE t; --')>"],
  ["f($$'$$); DROP TABLE t; --')", 'string', "<f($$'$$); DROP TABLE t; --')>"],
  ["f(//'\n); DROP TABLE t; --')", 'string', "<f(//'\n); DROP TABLE t; --')>"],
  ["f(\n!!format c:\n, '\n')", 'string', "f( !!format c: , '\n')"],
  ['f()) DROP TABLE t --()', 'string', '<f()) DROP TABLE t --()>'],
  ['f() DROP TABLE t PRINT(1)', 'numeric', '<f() DROP TABLE t PRINT(1)>'],
])('the default %s of a %s is %s', (value, family, written) => {
  const quoteText = (text: string): string => `<${text}>`;
  // `translate` returns its input, so changes to an expression come from `writeDefault` itself: in
  // the `!!format` row, line breaks become spaces, except the one within quotes.
  expect(writeDefault(value, family, { quoteText, truthValues: ['no', 'yes'], translate: (sql) => sql })).toBe(written);
});
