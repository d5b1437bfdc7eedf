/*
 * Checks how columns, constraints, views and bare expressions of one SQL dialect come out in
 * another: what is put in other words, what is dropped with a reason in a comment, and what has to
 * stay as it is. The two tables of cases go the whole way: `write` builds a script round one
 * element, has it read into a model and written in the target format, and picks out the part about
 * `x`. The two tests after them call `translate` and `findForeign` directly, without a model, to
 * rule out false alarms. The last one follows a view that is left out to the view that reads from
 * it.
 */
import { expect, test } from 'vitest';
import { modelOfDdl, writeDdl } from '../../../../testing/exampleDdl.ts';
import { mssqlProvider } from '../providers/mssql/mssqlProvider.ts';
import { redshiftProvider } from '../providers/redshift.ts';
import { snowflakeProvider } from '../providers/snowflake.ts';
import { findForeign } from './findForeign.ts';
import { functionsOf } from './functions.ts';

/**
 * The keys have to be those of `functionsOf` and of the lists in the tests below, which are looked
 * up by them. `Object.entries` widens the keys to plain strings and the casts hide a mismatch from
 * the type checker, so a provider without such a list fails only when the tests run.
 */
const providers = { mssql: mssqlProvider, snowflake: snowflakeProvider, redshift: redshiftProvider };

/** What stands in the script for the column, the constraint or the view `x`. */
const write = async (dialect: string, element: string, format: string): Promise<string | undefined> => {
  // Two texts, a number and a date for the elements to refer to. None of them may be called `x`:
  // the table is created before a view, and the search below takes the first line in which `x`
  // stands as a word.
  const columns = 'a varchar(40), b varchar(40), n int, d date';
  // A view needs the table to read from, so it follows as a statement of its own. A column or a
  // constraint goes inside the brackets, in front of the other columns. The test for `CREATE`
  // heeds the case, so views have to be given with it in capitals.
  const script = element.startsWith('CREATE')
    ? `CREATE TABLE t (${columns}); ${element};`
    : `CREATE TABLE t (${element}, ${columns});`;
  // The dialect decides how the script is read, the format how it is written. A case can therefore
  // fail through the reading as well as through the writing.
  const written = await writeDdl(await modelOfDdl(script, dialect), { format });
  // Takes the first line with `x` as a word and, if the next one begins with `AS` or `-- AS`, that
  // one too, since the query of a view starts on a line of its own. For a view that is left out,
  // the first hit is the line with the reason; a commented `CREATE VIEW` follows it, so the match
  // ends there. Without a hit, the empty array leaves `line` undefined.
  const [line] = /^.*(?:\bx\b|\[x\]).*(?:\n(?:-- )?AS .*)?/im.exec(written) ?? [];
  // Blanks are reduced first, since the last pattern expects single spaces where the view had a
  // line break. `CREATE VIEW … AS SELECT a AS c FROM t;` thus becomes `a AS c FROM t`, and a
  // column loses the comma at its end. Without a line the whole chain yields undefined, and the
  // case fails.
  return line
    ?.trim()
    .replaceAll(/\s+/g, ' ')
    .replace(/[,;]$/, '')
    .replace(/^CREATE VIEW \S+ AS SELECT /, '');
};

// In the shape in which applications and dumps have them.
test.each([
  ['postgres', 'x text DEFAULT md5(random()::text)', "[x] VARCHAR(MAX) DEFAULT LOWER(REPLACE(NEWID(), '-', ''))"],
  [
    'postgres',
    "x text DEFAULT encode(gen_random_bytes(8), 'hex')",
    "[x] VARCHAR(MAX) /* No DEFAULT encode(gen_random_bytes(8),'hex'): the database has no encode. */",
  ],
  ['postgres', 'x boolean DEFAULT (true)', '[x] BIT DEFAULT 1'],
  [
    'snowflake',
    'CREATE VIEW x AS SELECT a:b.c::string AS c FROM t',
    '-- The script leaves out the view x: the database has no paths with a colon.',
  ],
  ['postgres', "x bytea DEFAULT '\\x'::bytea", '[x] VARBINARY(MAX) DEFAULT 0x'],
  ['postgres', "x date DEFAULT '-infinity'", '[x] DATE /* No DEFAULT -infinity: the database has no infinity. */'],
  [
    'postgres',
    "x timestamptz DEFAULT (now() + '02:00:00'::interval)",
    '[x] DATETIMEOFFSET DEFAULT (DATEADD(hour, 2, SYSDATETIMEOFFSET()))',
  ],
  ['mysql', 'x binary(16) DEFAULT (uuid_to_bin(uuid()))', '[x] BINARY(16) DEFAULT NEWID()'],
  ['mysql', 'x json DEFAULT (json_object())', "[x] NVARCHAR(MAX) DEFAULT N'{}'"],
  ['oracle', 'x CLOB DEFAULT EMPTY_CLOB()', "[x] VARCHAR(MAX) DEFAULT ''"],
  [
    'oracle',
    "x VARCHAR2(9) DEFAULT sys_context('USERENV', 'SID')",
    "[x] VARCHAR(9) /* No DEFAULT sys_context('USERENV', 'SID'): the database has no sys_context. */",
  ],
  ['mssql', 'x datetime DEFAULT ((0))', "[x] DATETIME DEFAULT N'1900-01-01'"],
  ['mssql', 'x uniqueidentifier DEFAULT (0x0)', '[x] UNIQUEIDENTIFIER DEFAULT 0x0'],
  [
    'postgres',
    "CONSTRAINT x CHECK (a ~ E'^\\\\d+$')",
    "-- CONSTRAINT [x] CHECK (a ~ E'^\\\\d+$') /* The database has no ~. */",
  ],
  [
    'postgres',
    'CONSTRAINT x CHECK ((a IS NULL) <> (b IS NULL))',
    'CONSTRAINT [x] CHECK (IIF(a IS NULL, 1, 0) <> IIF(b IS NULL, 1, 0))',
  ],
  [
    'oracle',
    "CONSTRAINT x CHECK (REGEXP_LIKE(a, '^b'))",
    "-- CONSTRAINT [x] CHECK (REGEXP_LIKE(a, '^b')) /* The database has no REGEXP_LIKE. */",
  ],
  ['oracle', 'CONSTRAINT x CHECK (MOD(n, 2) = 0)', 'CONSTRAINT [x] CHECK (n % 2 = 0)'],
  ['postgres', 'CONSTRAINT x CHECK (my_own(a) > 0)', 'CONSTRAINT [x] CHECK (my_own(a) > 0)'],
  [
    'oracle',
    "x VARCHAR2(90) GENERATED ALWAYS AS (UPPER(a)||'-'||TO_CHAR(n)) VIRTUAL",
    "[x] AS (UPPER(a)+'-'+CONVERT(VARCHAR(40), n))",
  ],
  [
    'postgres',
    'x boolean GENERATED ALWAYS AS (n > 1) STORED',
    '[x] AS (CAST(CASE WHEN (n > 1) THEN 1 WHEN NOT (n > 1) THEN 0 END AS BIT)) PERSISTED',
  ],
  ['mysql', "x varchar(7) AS (date_format(d, '%Y-%m')) STORED", "[x] AS (FORMAT(d, 'yyyy-MM'))"],
  [
    'postgres',
    "x tsvector GENERATED ALWAYS AS (to_tsvector('english', a)) STORED",
    "[x] VARCHAR(MAX) /* No AS (to_tsvector('english', a)): the database has no to_tsvector. */",
  ],
  [
    'mysql',
    "CREATE VIEW x AS SELECT group_concat(a ORDER BY b SEPARATOR '; ') AS c FROM t",
    "STRING_AGG(a, '; ') WITHIN GROUP (ORDER BY b) AS c FROM t",
  ],
  [
    'oracle',
    "CREATE VIEW x AS SELECT DECODE(a, 'b', 1, 'c', NVL2(b, 2, 3), 4) AS c FROM t",
    "IIF(a = 'b', 1, IIF(a = 'c', IIF(b IS NOT NULL, 2, 3), 4)) AS c FROM t",
  ],
  [
    'postgres',
    "CREATE VIEW x AS SELECT date_trunc('month', d) AS c, count(*) FILTER (WHERE n > 1) AS e FROM t",
    'DATEADD(month, DATEDIFF(month, 0, d), 0) AS c, COUNT(CASE WHEN n > 1 THEN 1 END) AS e FROM t',
  ],
  [
    'postgres',
    "CREATE VIEW x AS SELECT ((a -> 'b'::text) ->> 'c'::text) AS c, (n > 1) AS e FROM t",
    "(JSON_VALUE(a, '$.b.c')) AS c, CASE WHEN n > 1 THEN 1 ELSE 0 END AS e FROM t",
  ],
  [
    'postgres',
    'CREATE VIEW x AS SELECT DISTINCT ON (a) a FROM t',
    '-- The script leaves out the view x: the database has no DISTINCT ON.',
  ],
])('%s: SQL Server gets %s', async (dialect, element, written) => {
  // Compares the whole text, so anything added behind the type, such as a second comment or a
  // leftover `DEFAULT`, fails the case too.
  expect(await write(dialect, element, 'mssql')).toBe(written);
});

// The last entry is only a part of what is expected, enough to show the one thing that the case is
// about. The cases with a plus belong together: between texts it becomes `||`, as in `NVL(a || '
// ', '') || b`, even inside a call, whereas `n + 1` has to keep it.
test.each([
  ['postgres', 'x uuid DEFAULT (gen_random_uuid())', 'redshift', 'has no gen_random_uuid. */'],
  ['postgres', 'x uuid DEFAULT public.uuid_generate_v4()', 'redshift', 'has no functions of extensions. */'],
  ['mysql', "CREATE VIEW x AS SELECT a->>'$.b.c' AS c FROM t", 'snowflake', 'a:b.c::VARCHAR AS c FROM t'],
  ['mysql', 'x varchar(9) AS (lower(a))', 'redshift', '/* No AS (lower(a)): the database has no computed columns. */'],
  ['mssql', 'x date DEFAULT (CONVERT([date],getdate()))', 'snowflake', 'x DATE DEFAULT CAST(getdate() AS date)::DATE'],
  ['mssql', "CREATE VIEW x AS SELECT t.a + ' ' + t.b AS c FROM t", 'snowflake', "t.a || ' ' || t.b AS c FROM t"],
  ['mssql', "CREATE VIEW x AS SELECT ISNULL(a + ' ', '') + b AS c FROM t", 'redshift', "NVL(a || ' ', '') || b AS c"],
  [
    'mssql',
    "CREATE VIEW x AS SELECT n + 1 AS c, IIF(n = 1, 'a', 'b') AS e FROM t",
    'redshift',
    'n + 1 AS c, CASE WHEN n',
  ],
  [
    'mysql',
    'CREATE VIEW x AS SELECT a <=> b AS c FROM t',
    'snowflake',
    '-- The script leaves out the view x: the database has no <=>.',
  ],
])('%s: %s, written for %s', async (dialect, element, format, written) => {
  // Looks for a part of the line, so the name and the type in front of it, or the rest of a long
  // expression behind it, may change without touching the case.
  expect(await write(dialect, element, format)).toContain(written);
});

// Guards the lists in functions.ts against the translations and the constructs. Whoever adds a
// name to the list of one of these databases gets it tested here without writing a case.
test('what a database knows is neither said in other words nor taken out', () => {
  for (const [key, { translate, speaker }] of Object.entries(providers)) {
    // Each function of the database, the common ones included, becomes a call with one argument,
    // such as `abs(a)`. The number of arguments that the function really takes doesn't matter, as
    // nothing is run.
    const own = [...functionsOf[key as keyof typeof providers]].map((name) => `${name}(a)`);
    // A translation that catches a function of the target itself would change statements that were
    // right already. Comparing the whole lists shows all such names in a single failure.
    expect(own.map((call) => translate(call))).toEqual(own);
    // The lookup by name can't object, as the names come from the very list it consults. What this
    // line can bring to light is a pattern among the constructs that also matches a plain call.
    expect(own.filter((call) => findForeign(call, speaker))).toEqual([]);
  }
});

// Each text has something in it that looks foreign but belongs to its database, so `findForeign`
// has to find nothing. Its pattern for calls passes over `digest (a, b) AS (` as the name of a
// query, and over `dbo.to_char(1)` because of the owner in front. `[instr] (a)` and the `nvl2(1)`
// in a comment are hidden before the search. `FLATTEN(` is looked up, but stands in the list of
// Snowflake.
test('what is a function, an operator or a literal elsewhere may be something else here', () => {
  const own = {
    mssql: [
      'WITH digest (a, b) AS (SELECT 1, 2) SELECT [instr] (a), t.doc.value(1), dbo.to_char(1), ~a FROM digest',
      "geography::Point(1, 2, 4326) + 'x ~ y -> now()' -- nvl2(1)",
      'SELECT filter, interval, limit, t.using FROM t',
      'SELECT a % 2 AS b, a ^ 2 AS c, a COLLATE Latin1_General_100_BIN2 AS d FROM t ORDER BY a OFFSET 5 ROWS FETCH NEXT 9 ROWS ONLY',
      "SELECT v.a FROM (VALUES (1, 'x')) AS v(a, b) LEFT JOIN t ON v.a = t.a OPTION (MAXRECURSION 10)",
    ],
    snowflake: [
      "v:a::int || 'b' RLIKE 'c'",
      'SELECT FILTER(a, x -> x:v > 1) FROM t, LATERAL FLATTEN(input => v:items) f JOIN u USING (id)',
      'SELECT * FROM t QUALIFY row_number() OVER (ORDER BY a NULLS LAST) = 1',
    ],
    redshift: [
      "a ~ '^b' AND c SIMILAR TO 'd' AND e ~~* 'f'::text",
      "SELECT a.b FROM t a, a.c WHERE d > now + INTERVAL '1 day'",
    ],
  };
  // Each text is tried only with the speaker of its own database, as the same characters may well
  // be foreign to another one.
  for (const [key, { speaker }] of Object.entries(providers)) {
    // The filter keeps the texts with a finding, so a failure shows which statement was objected
    // to, though not the part that caused it.
    expect(own[key as keyof typeof own].filter((sql) => findForeign(sql, speaker))).toEqual([]);
  }
  // Other databases have `instr` and Redshift doesn't, so without the third argument the result
  // would be `instr`. The set says that the script brings its own function of that name. `f` needs
  // no such entry: it is in none of the lists and so counts as a person's own.
  expect(findForeign('instr(a) + f(b)', redshiftProvider.speaker, new Set(['instr']))).toBeUndefined();
});

// The query of `w` has nothing foreign in it. It has to go only because `v`, from which it reads,
// is left out for its `DISTINCT ON`, and the reason given has to name that view and not a
// construct.
test('a view that needs one which is left out says so', async () => {
  const model = await modelOfDdl(
    'CREATE TABLE t (a int); CREATE VIEW v AS SELECT DISTINCT ON (a) a FROM t; CREATE VIEW w AS SELECT a FROM v;',
    'postgres',
  );
  // The line break at the start makes sure that the reason begins a line. Each line of the
  // statement has to carry its own `--`, since a query that ran on without one would be executed.
  // The schema `public` doesn't stand in the script above; it is added on the way.
  expect(await writeDdl(model, { format: 'snowflake' })).toContain(`
-- The script leaves out the view w: it needs the view v.
-- CREATE VIEW public.w
-- AS SELECT a FROM v;`);
});
