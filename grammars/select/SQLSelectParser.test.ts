/*
 * Checks which statements the generated lexer and parser for SELECT accept, and where they stop in
 * those that they refuse. Both tables go through firstError, which parses a text and gives the
 * rest of it from the first error on, or undefined if there is none. The first table expects
 * undefined, the second an exact rest. Just the syntax is tested: tables and columns in the texts
 * don't exist anywhere, and the statements mix the syntax of several SQL dialects.
 */
import { BaseErrorListener, CharStream, CommonTokenStream } from 'antlr4ng';
import { expect, test } from 'vitest';
import { SQLSelectLexer } from '../../build/parsers/select/SQLSelectLexer.js';
import { SQLSelectParser } from '../../build/parsers/select/SQLSelectParser.js';

/** The text from the first error on. */
const firstError = (text: string): string | undefined => {
  // Collects errors in the order in which they are reported. The parser recovers from an error and
  // goes on, so later entries may be mere consequences of the first.
  const errors: string[] = [];
  // The base class ignores all reports. Overriding just this method keeps notes about ambiguities
  // in the grammar from counting as errors.
  const listener = new (class extends BaseErrorListener {
    /**
     * The column counts from the start of its line, and the line is ignored here. The rest is
     * therefore right for texts of a single line, which all refused ones must be. The accepted
     * text with line breaks is no problem, since it expects no error at all.
     */
    override syntaxError(_recognizer: unknown, _symbol: unknown, _line: number, column: number) {
      // In "SELECT t. FROM t" the error is at column 10, which leaves "FROM t". At the end of the
      // input nothing would be left, so a readable text takes the place of the empty one.
      errors.push(text.slice(column) || 'the end');
    }
  })();
  // Creating the stream reads no tokens yet. They are fetched while the parser runs, so listeners
  // that are added below still hear of errors in the lexer.
  const lexer = new SQLSelectLexer(CharStream.fromString(text));
  const parser = new SQLSelectParser(new CommonTokenStream(lexer));
  // Both can fail: the lexer at characters that form no token, the parser at tokens in the wrong
  // place. With one listener for both, their errors end up in the same list.
  for (const recognizer of [lexer, parser]) {
    // Removes the default listener, which prints errors to the console. This has to come first, as
    // it would remove the new listener, too.
    recognizer.removeErrorListeners();
    recognizer.addErrorListener(listener);
  }
  // The tree that this returns isn't needed. The rule covers the whole input, so anything after a
  // complete statement is an error, as in "SELECT 1 SELECT 2".
  parser.query();
  return errors[0];
};

// Each text is a test of its own, with the text in its title. Several lock in that the grammar is
// lenient: subqueries may lack their parentheses, "SELECT AS FROM t" passes, and words like
// "group" and "order" are valid after AS. Stricter rules in the grammar would make these fail.
test.each([
  // Statements
  'WITH a AS (SELECT 1) SELECT * FROM a',
  'WITH a AS (SELECT 1) WITH b AS (SELECT 2) SELECT * FROM b',
  'WITH RECURSIVE r AS (SELECT 1) SELECT * FROM r',
  'WITH w (c1, c2) AS (SELECT 1, 2) SELECT c1 FROM w',
  'SELECT 1; SELECT 2',
  '(SELECT a FROM t)',
  '((SELECT a FROM t))',
  '(SELECT a FROM t) UNION SELECT b FROM u',
  'SELECT a FROM t UNION ALL SELECT b FROM u',
  'SELECT a FROM SELECT b FROM t WHERE a IN SELECT 1',
  'SELECT a INTO x FROM t',
  'SELECT a FROM t INTO x, @y',
  "SELECT a FROM t INTO OUTFILE 'f' CHARACTER SET utf8 FIELDS ESCAPED BY '' TERMINATED BY x'2c' LINES STARTING BY '>'",
  "SELECT a FROM t INTO OUTFILE 'f' COLUMNS OPTIONALLY ENCLOSED BY '\"'",
  "SELECT a FROM t INTO DUMPFILE 'f'",
  "VALUES ROW(1, 'a'), ROW(2, DEFAULT), ROW()",
  'TABLE s.t',
  'SELECT DISTINCT ON (t.a) t.a FROM t',
  'SELECT SQL_NO_CACHE DISTINCT MAX_STATEMENT_TIME = 10 a FROM t',
  'SELECT MAX_STATEMENT_TIME = 0x0A a FROM t',
  'SELECT TOP (10) PERCENT a FROM t',

  // Clauses
  "SELECT q'[it's]' AS a, Q'{}}' b",
  'SELECT a LIMIT 10, 20',
  'SELECT a LIMIT 20 OFFSET 10',
  'SELECT a LIMIT n',
  'SELECT a LIMIT ?',
  'SELECT a FROM t PROCEDURE ANALYSE()',
  'SELECT a FROM t GROUP BY a DESC WITH ROLLUP',
  'SELECT a FROM t GROUP BY a WITH CUBE',
  'SELECT a FROM t ORDER BY a NULLS LAST, b DESC NULLS FIRST, c',
  'SELECT a FROM t GROUP BY a, GROUPING SETS ((b, c), ROLLUP (b), ()), CUBE (a)',
  'SELECT a FROM t WHERE a > 1 QUALIFY b = 1',
  'SELECT a FROM t UNPIVOT (v FOR k IN (c1, c2)) WHERE v > 0 WHERE k',
  'SELECT a FROM t UNPIVOT (v IN (c1))',
  'SELECT a FROM t FOR UPDATE OF s.t, u NOWAIT LOCK IN SHARE MODE',
  'SELECT a FROM t FOR SHARE SKIP LOCKED',
  'SELECT a FROM t WINDOW w AS ()',
  'SELECT a FROM t WINDOW w AS (ROWS BETWEEN UNBOUNDED PRECEDING AND CURRENT ROW), x AS (w GROUPS CURRENT ROW)',
  'SELECT a FROM t WINDOW w AS (RANGE BETWEEN INTERVAL 1 DAY PRECEDING AND INTERVAL 1 DAY_HOUR FOLLOWING)',
  'SELECT a FROM t WINDOW w AS (ROWS 2 PRECEDING EXCLUDE NO OTHERS), x AS (ROWS 1.5 PRECEDING EXCLUDE TIES)',

  // Tables
  'SELECT 1 FROM DUAL',
  'SELECT 1 FROM DUAL d',
  'SELECT 1 FROM a, b JOIN c ON a.x = c.x',
  'SELECT 1 FROM a JOIN b JOIN c',
  'SELECT 1 FROM a JOIN b ON x JOIN c USING (x, y)',
  'SELECT 1 FROM a LEFT JOIN b JOIN c ON x',
  'SELECT 1 FROM a CROSS JOIN b ON x',
  'SELECT 1 FROM a STRAIGHT_JOIN b',
  'SELECT 1 FROM a NATURAL FULL OUTER JOIN b',
  'SELECT 1 FROM t AS x, t x, t = x',
  'SELECT 1 FROM db.sch.t PARTITION (p1, p2) AS x USE INDEX FOR JOIN (i1, PRIMARY), IGNORE KEY (i2)',
  'SELECT 1 FROM t USE INDEX (), u',
  'SELECT 1 FROM (t x)',
  'SELECT 1 FROM ((t))',
  'SELECT 1 FROM (a, b), ((a, b)), (t JOIN u ON c)',
  'SELECT 1 FROM (SELECT 1) AS d (c1)',
  'SELECT 1 FROM ((SELECT 1) UNION SELECT 2) d',
  'SELECT 1 FROM t, LATERAL (SELECT * FROM u WHERE u.k = t.k) AS x',
  "SELECT 1 FROM t, LATERAL FLATTEN(INPUT => t.v, PATH = 'a', OUTER = TRUE, RECURSIVE = FALSE, MODE = 'ARRAY') f",
  'SELECT 1 FROM t, LATERAL FLATTEN(INPUT = t.v)',
  "SELECT c.a FROM crosstab('SELECT 1') AS c (a int, b text), f() AS (a varchar(3))",
  'SELECT 1 FROM { OJ a LEFT OUTER JOIN b ON a.x = b.x }',
  `SELECT 1 FROM JSON_TABLE(doc, '$[*]' COLUMNS (id FOR ORDINALITY, name VARCHAR(40) PATH '$.name' DEFAULT 'none'
   ON EMPTY NULL ON ERROR, flag INT EXISTS PATH '$.x', NESTED PATH '$.items[*]' COLUMNS (item VARCHAR(10) PATH '$'
   ERROR ON ERROR NULL ON EMPTY))) AS jt`,

  // Select items
  'SELECT *, a, * FROM t',
  'SELECT t.*, a, s.t.b, db.s.t.c.x, db..t.a FROM s.t, db..t',
  "SELECT a b, c AS d, e 'f' FROM t",
  'SELECT a + 1 AS n, b * 2 x FROM t',
  'SELECT a AS group, b AS order, c AS end FROM t',
  'SELECT v:a.b[0]:c::T COLLATE x, t.v:a, c::varchar name FROM t',
  'SELECT v[0] AS x, `a b`, "a b", [a b], {order}, [order], _utf8mb4 FROM t',
  "SELECT 'a' 'b', _id FROM t",
  'SELECT AS FROM t',
  'SELECT @@GLOBAL.x, @@x.y, @@x, @x, @"x y"',

  // Expressions
  'SELECT a OR b XOR c && d || e',
  'SELECT a = b = c, a < b IS NULL, a IS NOT NULL IS TRUE, NOT a = b',
  'SELECT a > ALL (SELECT b FROM t), a = ANY (SELECT b FROM t)',
  "SELECT a NOT IN (1, 2), a IN (SELECT b FROM t), a NOT BETWEEN 1 AND 5, a NOT LIKE 'x!%' ESCAPE '!'",
  "SELECT a NOT REGEXP '^x', a SOUNDS LIKE b, a MEMBER OF (b), a MEMBER (b), x IGNORE NULLS",
  'SELECT a BETWEEN b AND c BETWEEN d AND e',
  "SELECT now() - '1 day'::interval",
  'SELECT ARRAY[1, 2], ARRAY(SELECT a FROM t ORDER BY a), (t.a).b.c, (f(x)).*',
  "SELECT a->'$.a' = 1, a->>'$.a'",
  'SELECT GROUPING(a, b), f() OVER w, f() OVER (PARTITION BY a ASC ORDER BY b NULLS LAST)',
  'SELECT LAG(a, 1) OVER w, LEAD(a, ?, 0) IGNORE NULLS OVER w',
  "SELECT MATCH (a, b) AGAINST ('x' IN BOOLEAN MODE)",
  "SELECT MATCH a AGAINST ('x' IN NATURAL LANGUAGE MODE WITH QUERY EXPANSION)",
  "SELECT a ~ 'x', a !~* 'x', a @> b, a #>> b",
  'SELECT f(), f(a AS x, b), db.f(a, b), db.f(), db.f(a AS x), COUNT(*), COUNT(DISTINCT a)',
  'SELECT JSON_ARRAYAGG(ALL x) OVER w, JSON_OBJECTAGG(k, v) OVER (PARTITION BY g)',
  "SELECT TRIM(s), TRIM('x' FROM s), TRIM(LEADING FROM s), TRIM(BOTH 'x' FROM s)",
  'SELECT SUBSTRING(s, 2), SUBSTR(s, 2, 3), SUBSTRING(s FROM 2), SUBSTRING(s FROM 2 FOR 3)',
  'SELECT POINT(1, 2), LINESTRING(POINT(0, 0), POINT(1, 1)), GEOMETRYCOLLECTION(), NOW(6)',
  'SELECT WEIGHT_STRING(a AS CHAR(4) LEVEL 1 - 3), WEIGHT_STRING(a AS CHAR LEVEL 1 ASC REVERSE, 2 DESC, 3 REVERSE, 4)',
  "SELECT CAST(a AS decimal(10, 2)), CONVERT(a USING utf8), EXTRACT(YEAR FROM a), LEFT(a, 2), POSITION('a' IN b)",
  'SELECT CAST(a AS UNSIGNED INTEGER), CAST(a AS CHAR(4) CHARACTER SET latin1 BINARY), a::timestamp with time zone',
  "SELECT CASE WHEN a THEN 1 END, CASE a WHEN 1 THEN 2 ELSE 3 END, a + INTERVAL 1 DAY, INTERVAL '1 day'",
  `SELECT 'a' "b" 'c' = 1, 1 + _utf8mb4'a' 'b', N'a' 'b', x'0A', 0x0A, b'01', _latin1 x'41', \\N, -1, 1.5e3`,
  "SELECT DATE '2024-01-31', TIME '10:00:00', TIMESTAMP '2024-01-31 10:00:00'",
  'SELECT EXISTS (SELECT 1), (SELECT 1), (1, 2) = (a, b), !a, ~a',
])('accepts %s', (text) => {
  // Comparing the rest, instead of a mere yes or no, makes a failing test show where the parser
  // stopped.
  expect(firstError(text)).toBeUndefined();
});

// Pairs of a text and the rest at which it is refused. That place is where parsing can't go on,
// which may be before the actual mistake: "USING (a,)" is refused from USING on, but "PARTITION
// ()" at the closing parenthesis. A change to the grammar can move a place although the text is
// still refused. Some texts are counterparts of accepted ones: JOIN works without a condition,
// LEFT JOIN doesn't.
test.each([
  ['', 'the end'],
  ['SELECT 1 SELECT 2', 'SELECT 2'],
  ['SELECT a LIMIT 1 + 1', '+ 1'],
  ['SELECT a FROM t PROCEDURE ANALYSE(1, 2, 3)', ', 3)'],
  ['SELECT a FROM t WINDOW w AS (ROWS UNBOUNDED FOLLOWING)', 'FOLLOWING)'],
  ['SELECT a FROM t WINDOW w AS (ROWS 0x0A PRECEDING)', '0x0A PRECEDING)'],
  ['SELECT MAX_STATEMENT_TIME = 1.5 a', '1.5 a'],
  ['VALUES (1, 2)', '(1, 2)'],
  ['SELECT t. FROM t', 'FROM t'],
  ['SELECT t., a FROM t', ', a FROM t'],
  ['SELECT t.*.a FROM t', '.a FROM t'],
  ['SELECT a FROM t FOR KEY', 'KEY'],
  ['SELECT a FROM t LOCK IN MODE', 'MODE'],
  ['SELECT a FROM t FOR UPDATE SKIP', 'the end'],
  ['SELECT a FROM t UNPIVOT (v IN ())', '))'],
  ['SELECT 1 FROM a LEFT JOIN b', 'LEFT JOIN b'],
  ['SELECT 1 FROM a NATURAL JOIN b ON x', 'ON x'],
  ['SELECT 1 FROM a JOIN b USING ()', 'USING ()'],
  ['SELECT 1 FROM a JOIN b USING (a,)', 'USING (a,)'],
  ['SELECT 1 FROM t FORCE INDEX ()', ')'],
  ['SELECT 1 FROM t USE INDEX FOR WHERE (i)', 'WHERE (i)'],
  ['SELECT 1 FROM (t) x', 'x'],
  ['SELECT 1 FROM t PARTITION ()', ')'],
  ['SELECT 1 FROM t, LATERAL FLATTEN(INPUT => t.v, OUTER => TRUE)', '> TRUE)'],
  ['SELECT 1 FROM t, LATERAL FLATTEN(t.v)', 't.v)'],
  ['SELECT 1 FROM FLATTEN(INPUT => t.v)', 'FLATTEN(INPUT => t.v)'],
  ["SELECT 1 FROM JSON_TABLE(d, '$' COLUMNS (a INT PATH '$' NULL ON EMPTY NULL ON EMPTY))", 'EMPTY))'],
  ["SELECT 1 FROM JSON_TABLE(d, '$' COLUMNS (a INT PATH '$' DEFAULT 0 ON EMPTY))", '0 ON EMPTY))'],
  ["SELECT 1 FROM JSON_TABLE(d, '$' COLUMNS (NESTED '$.a' COLUMNS (b INT PATH '$')))", "COLUMNS (b INT PATH '$')))"],
  ['SELECT a IS TRUE IS NULL', 'IS NULL'],
  ['SELECT a NOT MEMBER OF (b)', 'MEMBER OF (b)'],
  ['SELECT a NOT SOUNDS LIKE b', 'SOUNDS LIKE b'],
  ['SELECT a IN (1) IN (2)', 'IN (2)'],
  ['SELECT a IN (1,)', 'IN (1,)'],
])('refuses %s at %s', (text, place) => {
  // Fails for a wrong place, and also if the text is accepted, since the result is undefined then.
  expect(firstError(text)).toBe(place);
});
