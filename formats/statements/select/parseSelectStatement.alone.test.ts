/*
 * Checks what `parseSelectStatement` returns for a single query: the tables it reads from and its
 * columns, led back to those tables where possible. The first groups cover queries that are read
 * without errors, the next ones what survives around a part that the grammar doesn't know. The
 * rest deals with backslashes, deep nesting, the reporting of errors and key words used as names.
 */
import { expect, test, vi } from 'vitest';
import { parseSelectStatement } from './parseSelectStatement.ts';

/**
 * Collects the errors, so that a test can compare them and none goes to the console.
 */
const parse = (text: string) => {
  const errors: string[] = [];
  const { from, selectItems } = parseSelectStatement(text, (message) => errors.push(message));
  return { from, selectItems, errors };
};
const t = { table: 't' };
const u = { table: 'u' };

// A table is listed once even if joined twice, and those in conditions or in a column's own
// subquery are left out. With UNION, the first query decides. PIVOT multiplies: two values and two
// aggregates give `c_total`, `c_n`, `2_total` and `2_n`, while `x` and `m` leave the star. Names
// behind the alias go by position: `p (d, e)` renames `a` and `'b'`, and `'c'` keeps its own name
// for lack of a third.
test.each([
  ['SELECT * FROM t, u', [t, u], [{ name: '*' }]],
  ['SELECT x.* FROM t x', [{ table: 't', alias: 'x' }], [{ name: '*', tableName: 'x' }]],
  ['SELECT a AS group FROM t', [t], [{ name: 'a', alias: 'group' }]],
  [
    'SELECT a AS b, s.t.c FROM t',
    [t],
    [
      { name: 'a', alias: 'b' },
      { name: 'c', tableName: 't' },
    ],
  ],
  ['SELECT 1 FROM db.s.t', [{ table: 't', schemaName: 's', databaseName: 'db' }], [{ expression: '1' }]],
  ['SELECT "a""b", [c]]d], `e` FROM [my t]', [{ table: 'my t' }], [{ name: 'a"b' }, { name: 'c]d' }, { name: 'e' }]],
  ['SELECT ((a))::text AS b, v:path[0] FROM t', [t], [{ name: 'a', alias: 'b', castTo: 'text' }, { name: 'v' }]],
  ['SELECT (a).b AS c, (f(a)).* FROM t', [t], [{ name: 'a', alias: 'c' }, { expression: '(f(a)).*' }]],
  ["SELECT 'AWS' AS cloud, a + 1 FROM t", [t], [{ expression: "'AWS'", alias: 'cloud' }, { expression: 'a + 1' }]],
  ['SELECT a FROM t; whatever follows', [t], [{ name: 'a' }]],
  ['SELECT a FROM t UNION SELECT b FROM u', [t], [{ name: 'a' }]],
  ['SELECT a FROM ((t LEFT JOIN u ON ((t.a = u.a))) JOIN t ON 1 IN (SELECT a FROM z))', [t, u], [{ name: 'a' }]],
  ['SELECT (SELECT a FROM u) FROM t', [t], [{ expression: '(SELECT a FROM u)' }]],
  ['TABLE t', [t], [{ name: '*' }]],
  [
    'SELECT * EXCEPT (a), t.* EXCLUDE b RENAME (c AS d) FROM t',
    [t],
    [
      { name: '*', except: ['a'] },
      { name: '*', tableName: 't', except: ['b', 'c'] },
      { name: 'c', tableName: 't', alias: 'd' },
    ],
  ],
  ['SELECT * EXCLUDE (a) FROM (SELECT a, b FROM t) x', [t], [{ name: 'b', tableName: 't' }]],
  [
    'SELECT * FROM t UNPIVOT (v FOR k IN (x, y))',
    [t],
    [
      { name: '*', except: ['x', 'y'] },
      { expression: 'v', alias: 'v' },
      { expression: 'k', alias: 'k' },
    ],
  ],
  [
    "SELECT * FROM t PIVOT (SUM(x) total, COUNT(*) AS n FOR m IN ('a,b' AS [c], 2)) p",
    [t],
    [
      { name: '*', except: ['x', 'm'] },
      ...['c_total', 'c_n', '2_total', '2_n'].map((name) => ({ expression: name, alias: name })),
    ],
  ],
  [
    "SELECT * FROM (SELECT a, x, m FROM t) PIVOT (SUM(x) FOR m IN ('b', 'c')) AS p (d, e)",
    [t],
    [
      { name: 'a', tableName: 't', alias: 'd' },
      { expression: "'b'", alias: 'e' },
      { expression: "'c'", alias: "'c'" },
    ],
  ],
  ['SELECT t.a FROM t MINUS (SELECT b FROM u)', [t], [{ name: 'a', tableName: 't' }]],
  ['SELECT p.a FROM t UNPIVOT (v FOR k IN (x, y)) AS p JOIN u ON 1', [t, u], [{ name: 'a' }]],
  [
    "SELECT j.a, j.* FROM t, JSON_TABLE(t.d, '$' COLUMNS (a INT PATH '$.a', NESTED PATH '$.b' COLUMNS (b INT PATH '$'))) j",
    [t],
    [
      { expression: 'a', alias: 'a' },
      { expression: 'a', alias: 'a' },
      { expression: 'b', alias: 'b' },
    ],
  ],
  [
    'SELECT f.value, v.a FROM TABLE(FLATTEN(x => y)) f, (VALUES (1, 2)) v (a, b)',
    [],
    [
      { expression: 'f.value', alias: 'value' },
      { expression: 'a', alias: 'a' },
    ],
  ],
  ['SELECT a, b, FROM t', [{ table: 't' }], [{ name: 'a' }, { name: 'b' }]],
  ['SELECT a, * EXCEPT (b) FROM t', [t], [{ name: 'a' }, { name: '*', except: ['b'] }]],
  ['SELECT u.a FROM sales..u', [{ table: 'u', databaseName: 'sales' }], [{ name: 'a', tableName: 'u' }]],
  [
    "SELECT end, t.filter, interval, INTERVAL '1 day' x, case FROM t WHERE div > 1 AND limit < 3 ORDER BY end, a LIMIT 4",
    [t],
    [
      { name: 'end' },
      { name: 'filter', tableName: 't' },
      { name: 'interval' },
      { expression: "INTERVAL '1 day'", alias: 'x' },
      { name: 'case' },
    ],
  ],
])('reads %s', (text, from, selectItems) => {
  // The empty list matters as much as the columns: unusual forms such as a comma before FROM must
  // not be reported.
  expect(parse(text)).toEqual({ from, selectItems, errors: [] });
});

// Names are followed through subqueries and WITH: `r.x` leads to `x` of `q`, which is `a` of `t`,
// so the result is `a` with the alias `x`. The alias `o` means `t` inside `q` but `u` outside, and
// the two must not be confused.
test.each([
  ['SELECT d.* FROM (SELECT a, b AS c FROM t) d', [t], ['a', 'b c']],
  ['SELECT d.c, c AS x FROM (SELECT a, b AS c FROM t) d', [t], ['b c', 'b x']],
  ['SELECT * FROM (SELECT * FROM t) d JOIN u', [t, u], ['t.*', 'u.*']],
  ['SELECT d.x FROM (SELECT a FROM t) AS d (x)', [t], ['a x']],
  ['SELECT a FROM (SELECT * FROM t) d', [t], ['a']],
  ['WITH q AS (SELECT o.a FROM t o) SELECT q.a, o.b FROM u o JOIN q', [{ table: 'u', alias: 'o' }, t], ['t.a', 'o.b']],
  ['WITH q (x) AS (SELECT a FROM t), r AS (SELECT x FROM q) SELECT r.x FROM r', [t], ['a x']],
])('leads columns back to their tables in %s', (text, from, columns) => {
  const { from: tables, selectItems } = parse(text);
  expect(tables).toEqual(from);
  // The expected columns are in short form: `b c` is column `b` with the alias `c`, and `u.*` is
  // the star of `u`.
  expect(selectItems).toEqual(
    columns.map((column) => {
      const [path = '', alias] = column.split(' ');
      // Reversed, the name comes first, so a path without a table falls back to `t`.
      const [name, tableName = 't'] = path.split('.').toReversed();
      return { name, tableName, ...(alias && { alias }) };
    }),
  );
});

// The broken item keeps its place without a name, and its neighbours and the tables behind a
// broken join condition are still found.
test.each([
  ['SELECT a, b ?? 1 AS x, c FROM t', ['a', undefined, 'c'], ['t']],
  ['SELECT a, listagg(b ON OVERFLOW ERROR) WITHIN GROUP (ORDER BY b) FROM t', ['a', undefined], ['t']],
  ['SELECT a FROM t JOIN u ON t.a ?? u.a LEFT JOIN v ON t.a = v.a, w', ['a'], ['t', 'u', 'v', 'w']],
  ['SELECT a FROM t SAMPLE (10) JOIN u ON 1', ['a'], ['t', 'u']],
  ['SELECT a FROM t LEFT JOIN u ON a ?? b LEFT JOIN v ON 1', ['a'], ['t', 'u', 'v']],
  ['SELECT a FROM ((SELECT ?? 1, a FROM t) x JOIN u ON 1), v', ['a'], ['t', 'u', 'v']],
  ['SELECT a, (SELECT b c d FROM u) FROM t', ['a', undefined], ['t']],
])('something unknown costs only itself in %s', (text, names, tables) => {
  const { from, selectItems, errors } = parse(text);
  // How many errors one unknown part causes is left open.
  expect(errors).not.toEqual([]);
  // Items that are expressions have no `name`, hence the check before reading it.
  expect(selectItems.map((item) => ('name' in item ? item.name : undefined))).toEqual(names);
  expect(from.map(({ table }) => table)).toEqual(tables);
});

// The alias is found although the expression before it can't be read. `"Y"` loses its quotes but
// keeps its capital letter, and `c ?? d` has no alias to find.
test('a column keeps its name when its expression has something unknown in it', () => {
  const { selectItems } = parse('SELECT f(a ON OVERFLOW ERROR) x, b ?? 1 AS "Y", c ?? d FROM t');
  expect(selectItems.map(({ alias }) => alias)).toEqual(['x', 'Y', undefined]);
});

// In some dialects a backslash escapes the quote, in others it's an ordinary character. Read as an
// escape, the first query would end inside an open string, and so would the second if read the
// other way. Each has just one reading that works.
test.each([
  ["SELECT '\\' AS a, b, 'c' AS d FROM t", ['a', undefined, 'd']],
  ["SELECT 'it\\'s' AS a, b FROM t", ['a', undefined]],
])('reads the backslash of every dialect in %s', (text, aliases) => {
  const { from, selectItems, errors } = parse(text);
  expect({ from, errors }).toEqual({ from: [t], errors: [] });
  expect(selectItems.map(({ alias }) => alias)).toEqual(aliases);
});

// Parentheses are 3000 deep, on either side of the conditions, where a parser that calls itself
// for each pair could run out of stack.
test.each([
  ['from the left', '('.repeat(3000), " OR b = 'x')".repeat(3000)],
  ['from the right', 'a = 1 OR ('.repeat(3000), ')'.repeat(3000)],
])('conditions nest as deep as an old dump nests them, %s', (_side, before, after) => {
  // The innermost parentheses enclose a list and a query, so unlike those around them they can't
  // be ignored.
  const text = `SELECT a FROM t WHERE ${before}(a, b) IN ((SELECT 1, 2))${after}`;
  expect(parse(text)).toEqual({ from: [t], selectItems: [{ name: 'a' }], errors: [] });
});

test('an error goes to the console when nobody asks for it', () => {
  const log = vi.spyOn(console, 'error').mockReturnValue(undefined);
  expect(parseSelectStatement('SELECT a FROM t\nWHERE a IS').selectItems).toEqual([{ name: 'a' }]);
  // Exactly one error is logged, and its place is the `IS` that lacks its operand, on the second
  // line.
  expect(log.mock.calls).toEqual([[expect.objectContaining({ message: expect.stringMatching(/^line 2:8 /) })]]);
  // Gives the console back, so that errors in later tests are visible again.
  log.mockRestore();

  // An empty text is an error, too, and what the callback throws reaches the caller instead of
  // being swallowed by the parser.
  const stop = new Error('stop');
  const throwStop = () => {
    throw stop;
  };
  expect(() => parseSelectStatement('', throwStop)).toThrow(stop);
});

// Such names also keep their letters as written: `Group` for the column, `group` for the table.
test('behind a dot, a key word is a name', () => {
  expect(parseSelectStatement('SELECT t.Group, t.end FROM s.group t')).toEqual({
    from: [{ schemaName: 's', table: 'group', alias: 't' }],
    selectItems: [
      { tableName: 't', name: 'Group' },
      { tableName: 't', name: 'end' },
    ],
  });
});

// The expressions in parentheses only choose rows, so `btrim(a)` must not turn up among the
// columns.
test('DISTINCT ON takes expressions', () => {
  expect(parseSelectStatement('SELECT DISTINCT ON ((btrim(a))) e.a, e.b FROM e')).toEqual({
    from: [{ table: 'e' }],
    selectItems: [
      { tableName: 'e', name: 'a' },
      { tableName: 'e', name: 'b' },
    ],
  });
});
