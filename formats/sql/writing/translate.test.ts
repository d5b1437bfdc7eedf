/*
 * Checks how SQL written for one database comes out for another, along two paths. The short one
 * hands a single expression or query to a provider's `translate` and compares the text that comes
 * back. The long one reads a script into a model with `modelOfDdl` and has `writeDdl` write it for
 * a format, which is needed wherever the result depends on column types, on the case of names or
 * on the schema of a view. Where no format is given, the expected scripts are those of SQL Server.
 * The tests share no state, so they can run in any order.
 */
import { expect, test } from 'vitest';
import { modelOfDdl, writeDdl } from '../../../testing/exampleDdl.ts';
import { mssqlProvider } from './providers/mssql/mssqlProvider.ts';
import { redshiftProvider } from './providers/redshift.ts';
import { snowflakeProvider } from './providers/snowflake.ts';

// Each row holds the given SQL and what SQL Server should get. It has no boolean values, so a bare
// `paid` as a condition becomes `paid = 1`, while a comparison in a SELECT list becomes `CASE WHEN
// … THEN 1 ELSE 0 END`. `+` would add numbers, so operands of `||` that may not be texts get a
// CONVERT first. A cast to numeric before a division becomes `* 1.0`, since 1 / 2 is 0 for
// integers, but 1 * 1.0 / 2 is 0.5. The rows made by `[own, own]` must come back unchanged, though
// they contain comparisons and aliases too.
test.each([
  // As mysqldump writes them.
  ["(`my ``note` <> 'a `b`') and json_valid(`doc`)", "([my `note] <> 'a `b`') and ISJSON([doc]) = 1"],
  ['uuid()', 'NEWID()'],
  [
    "if(`a`,json_unquote(json_extract(`b`,'$.c')),now() - interval 7 day)",
    "IIF([a] = 1,JSON_VALUE([b], '$.c'),DATEADD(day, -7, CURRENT_TIMESTAMP))",
  ],
  // As pg_dump writes them.
  [
    "((status)::text = ANY ((ARRAY['new'::character varying, 'paid'::character varying])::text[]))",
    "(status IN ('new', 'paid'))",
  ],
  ["(name ~~ 'a::b || now()%'::text)", "(name LIKE 'a::b || now()%')"],
  ["a > '2000-01-01 00:00:00+00'::timestamp with time zone", "a > '2000-01-01 00:00:00+00:00'"],
  ["(a !~~* 'b'::text)", "(a NOT LIKE 'b')"],
  ["(email OPERATOR(public.~~) '%@%'::public.citext)", "(email LIKE '%@%')"],
  ['("left"(a, 3) > (CURRENT_DATE - 30))', '(left(a, 3) > (DATEADD(DAY, -30, CONVERT(DATE, GETDATE()))))'],
  ['lower((a.b)::text) || (c)::numeric(9,2)', 'lower(a.b) + CONVERT(NVARCHAR(4000), c)'],
  ["((a || '-'::text) || (b)::text) <> 'x'::text", "((a + '-') + CONVERT(NVARCHAR(4000), b)) <> 'x'"],
  [
    'a || 5 || (b + 1)::text || upper(c)::text',
    'a + CONVERT(NVARCHAR(4000), 5) + CONVERT(NVARCHAR(4000), b + 1) + upper(c)',
  ],
  ["('now'::text)::date", 'CONVERT(DATE, GETDATE())'],
  ["timezone('utc'::text, now())", "SYSDATETIMEOFFSET() AT TIME ZONE 'utc'"],
  ['((due >= (placed)::date) AND (x = 1))', '((due >= CONVERT(DATE, placed)) AND (x = 1))'],
  ['((count(*))::numeric / (total)::numeric)', '(count(*) * 1.0 / total)'],
  ['((a)::numeric(9,2) / (b)::integer)', '(a * 1.0 / b)'],
  ['date_trunc(\'day\'::text, "a ]b")::date > b', 'CONVERT(DATE, DATEADD(day, DATEDIFF(day, 0, [a ]]b]), 0)) > b'],
  ['((NOT a.gone) AND a.paid) OR (a.b IS NOT NULL)', '((a.gone = 0) AND a.paid = 1) OR (a.b IS NOT NULL)'],
  ['((paid IS TRUE) OR (b IS FALSE))', '((paid = 1) OR (b = 0))'],
  [
    'SELECT CASE WHEN paid THEN 1 END FROM t ON t.actor = 1',
    'SELECT CASE WHEN paid = 1 THEN 1 END FROM t ON t.actor = 1',
  ],
  ['SELECT t.key, EXTRACT(year FROM d) FROM public.t', 'SELECT t.[key], DATEPART(year, d) FROM [public].t'],
  ["((unit)::text = ANY ((ARRAY['Day'::character varying])::text[]))", "(unit IN ('Day'))"],
  ['(COALESCE(a, false) OR (b IS NULL))', '(COALESCE(a, 0) = 1 OR (b IS NULL))'],
  ['(((a IS NOT NULL))::integer + (b)::integer)', '(IIF(a IS NOT NULL, 1, 0) + CAST(b AS INT))'],
  ["to_char(a, 'YYYY-MM-DD HH24:MI'::text) || to_char(b, '999')", "FORMAT(a, 'yyyy-MM-dd HH:mm') + to_char(b, '999')"],
  // As Oracle and Db2 have them.
  ['TRUNC(SYSDATE)', 'CONVERT(DATE, GETDATE())'],
  ['SELECT a FROM t\nWITH READ ONLY', 'SELECT a FROM t\n'],
  ["DATE '2000-01-01'", "'2000-01-01'"],
  [
    "SELECT ((state)::text = 'paid'::text) AS paid, ((a > 1) AND (b IN (1, 2))) AS c, (EXISTS (SELECT 1 FROM u)) AS d",
    "SELECT CASE WHEN state = 'paid' THEN 1 ELSE 0 END AS paid, CASE WHEN (a > 1) AND (b IN (1, 2)) THEN 1 ELSE 0 END AS c, CASE WHEN EXISTS (SELECT 1 FROM u) THEN 1 ELSE 0 END AS d",
  ],
  [
    "SELECT a > 1 AND b IS NULL AS c, (d ~~ 'x%'::text) AS e FROM t AS u",
    "SELECT CASE WHEN a > 1 AND b IS NULL THEN 1 ELSE 0 END AS c, CASE WHEN d LIKE 'x%' THEN 1 ELSE 0 END AS e FROM t AS u",
  ],
  [
    'SELECT COALESCE((a > 1), false) AS c, sum((b = 1)) + max(((b = 2))::integer) AS d, sum(a) AS e',
    'SELECT COALESCE(CASE WHEN a > 1 THEN 1 ELSE 0 END, 0) AS c, sum(CASE WHEN b = 1 THEN 1 ELSE 0 END) + max(CASE WHEN (b = 2) THEN 1 ELSE 0 END) AS d, sum(a) AS e',
  ],
  ...[
    'SELECT x = a & ~b, ~a AS c FROM t, u AS v JOIN w AS y ON v.i = y.i CROSS APPLY f(y.i) AS z',
    'WITH q AS (SELECT a FROM t WHERE a = 1), r AS (SELECT a FROM q) SELECT COUNT(a) OVER (ORDER BY a) AS n FROM r AS s',
  ].map((own) => [own, own]),
  [
    'SELECT (CASE WHEN a > 1 THEN b END) AS c, (SELECT max(a) FROM u WHERE a > 1) AS d',
    'SELECT (CASE WHEN a > 1 THEN b END) AS c, (SELECT max(a) FROM u WHERE a > 1) AS d',
  ],
  ['max((a)::integer) + sum((b)::numeric)', 'max(CAST(a AS INT)) + sum(b * 1.0)'],
  ["date_part('week'::text, a) + week(b)", 'DATEPART(ISO_WEEK, a) + DATEPART(week, b)'],
  ["date_trunc('week'::text, a)", 'DATEADD(DAY, DATEDIFF(DAY, 0, a) / 7 * 7, 0)'],
  [
    'timestampdiff(YEAR, born, now())',
    '(DATEDIFF(YEAR, born, CURRENT_TIMESTAMP) - IIF(DATEADD(YEAR, DATEDIFF(YEAR, born, CURRENT_TIMESTAMP), born) > CURRENT_TIMESTAMP, 1, 0))',
  ],
  ["a = '9999-12-31-00.00.00.000000'", "a = '9999-12-31 00:00:00.000000'"],
  ["code || '-' || CAST(n AS text)", "code + '-' + CAST(n AS VARCHAR(MAX))"],
  [
    'CAST(a AS VARCHAR2(9)) || CAST(b AS NUMBER(9,2)) || CAST(c AS DATE)',
    'CAST(a AS VARCHAR(9)) + CONVERT(NVARCHAR(4000), CAST(b AS DECIMAL(9,2))) + CONVERT(NVARCHAR(4000), CAST(c AS DATE), 121)',
  ],
  ["CURRENT DATE || ' current date'", "CONVERT(NVARCHAR(4000), CONVERT(DATE, GETDATE()), 121) + ' current date'"],
  ["a CONCAT ' ' CONCAT b", "a + ' ' + b"],
  ['a CONCAT CHAR(id) CONCAT VARCHAR(b + 1)', 'a + CONVERT(NVARCHAR(4000), id) + CONVERT(NVARCHAR(4000), b + 1)'],
  ['CAST(a AS VARCHAR(9)) || CHAR(10)', 'CAST(a AS VARCHAR(9)) + CHAR(10)'],
  ['a + CHAR(b)', 'a + CHAR(b)'],
  [
    "TO_DATE(a, 'YYYY-MM-DD') > TRUNC(b, 'MM') OR SUBSTR(c, -2) = LPAD(d, 2, '0')",
    "CONVERT(DATE, a) > DATEADD(MONTH, DATEDIFF(MONTH, 0, b), 0) OR RIGHT(c, 2) = RIGHT(REPLICATE('0', 2) + CONVERT(VARCHAR(4000), d), 2)",
  ],
  // Its own.
  ['[geography]::Point(1, 2, 4326)', '[geography]::Point(1, 2, 4326)'],
  ['[dbo].uuid() + [now()] + getdate()', '[dbo].uuid() + [now()] + getdate()'],
])('SQL Server says %s in its own words', (sql, written) => {
  // The comparison is exact, so spaces and line breaks count: `WITH READ ONLY` goes, but the line
  // break before it stays. Two of the expected formulas need some arithmetic. Day 0 is a Monday
  // (1900-01-01), so a date 10 days later gives 10 / 7 * 7 = 7, the Monday of its week. DATEDIFF
  // counts turns of the year, not full years: from 2000-12-31 to 2001-01-01 it gives 1, and the
  // IIF takes 1 off, because 2001-12-31 is still to come.
  expect(mssqlProvider.translate(sql)).toBe(written);
});

// Square brackets are ambiguous here: they quote names in SQL Server, but Snowflake has arrays.
// `[a]` loses them in a plain query, yet everything stays as it is if the query also has something
// like `c[0]` or `['x']`. Names get double quotes only where they need them, such as `"Unit
// Price"`, `"order"` or `"2002"`. `[sum] = a + b` in a SELECT list names a column, so it turns
// into an alias. A bare `::numeric` has no decimal places in Snowflake and would round 2.345 to 2
// before `round(…, 2)` sees it, so the cast is dropped.
test.each([
  ["isnull([Qty] * [Unit Price], N'0')", `NVL(Qty * "Unit Price", '0')`],
  ['SELECT [a] FROM [dbo].[t]', 'SELECT a FROM dbo.t'],
  ['SELECT [day], name AS [value] FROM t', 'SELECT day, name AS value FROM t'],
  ["SELECT [day] FROM t WHERE [state] = 'new'", "SELECT day FROM t WHERE state = 'new'"],
  ['SELECT id, [day], name FROM t', 'SELECT id, day, name FROM t'],
  ['SELECT nvl(id, 0) AS id, [unit price] FROM t', 'SELECT nvl(id, 0) AS id, "unit price" FROM t'],
  ['SELECT id FROM t WHERE [key] = id', 'SELECT id FROM t WHERE key = id'],
  ['SELECT nvl([order], 0) AS a FROM t', 'SELECT nvl("order", 0) AS a FROM t'],
  ['SELECT [sum] = a + b, most = max([a]) FROM t', 'SELECT a + b AS sum, max(a) AS most FROM t'],
  [
    'SELECT a = b, c[i], f(a, [b], c) AS d, [a] AS e, c[1] FROM t WHERE c[0] = 1',
    'SELECT a = b, c[i], f(a, [b], c) AS d, [a] AS e, c[1] FROM t WHERE c[0] = 1',
  ],
  ["SELECT [a] AS list, b[0], ['x'] FROM t", "SELECT [a] AS list, b[0], ['x'] FROM t"],
  ['a::text || now()', 'a::text || CURRENT_TIMESTAMP'],
  ["date_format(a,'%d.%m.%Y')", "TO_CHAR(a,'DD.MM.YYYY')"],
  ['SELECT p.[2002], CONVERT([varchar](8), [a], (112)) FROM [p]', `SELECT p."2002", TO_CHAR(a, 'YYYYMMDD') FROM p`],
  [
    "round((avg((a + b)))::numeric, 2) > ((b + c))::numeric / 2 AND c = 'x'::s.kind AND d = 'y'::character varying",
    "round(avg((a + b)), 2) > (b + c) * 1.0 / 2 AND c = 'x' AND d = 'y'::varchar",
  ],
  [`"left"(a, 3) = 'x' AND "position"(a, 'x') = 1`, `left(a, 3) = 'x' AND "position"(a, 'x') = 1`],
  ['SELECT t.start FROM t START WITH a = 1', 'SELECT t."start" FROM t START WITH a = 1'],
  ['NEXT VALUE FOR s.lot', 's.lot.NEXTVAL'],
])('Snowflake says %s in its own words', (sql, written) => {
  expect(snowflakeProvider.translate(sql)).toBe(written);
});

// `+` has two meanings in the last row. Before `'7 days'` it adds an interval to a day and stays,
// whereas `a + ' ' + b` joins texts and becomes `||`. `tag` gets quotes as a column, but `value`
// and `date` don't.
test.each([
  ['ifnull(a, now() - interval 7 day)', "NVL(a, GETDATE() - INTERVAL '7 day')"],
  ["timezone('cet'::text, now())", "CONVERT_TIMEZONE('cet', GETDATE())"],
  ['SELECT tag FROM t', 'SELECT "tag" FROM t'],
  ['SELECT [date], name [value] FROM t', 'SELECT date, name value FROM t'],
  ["day + '7 days' || a + ' ' + b", "day + '7 days' || a || ' ' || b"],
])('Redshift says %s in its own words', (sql, written) => {
  expect(redshiftProvider.translate(sql)).toBe(written);
});

// The counterpart of the tables above: SQL that is already right for its database must survive
// `translate` untouched, even if parts of it look foreign. Such parts are function names inside
// texts and comments, `sysdate` as an alias, `[now()]` as a quoted name, and calls of a person's
// own functions such as `dbo.uuid()`. The AND of a BETWEEN is no logical operator, so what follows
// it is no condition that would need `= 1`, even with twenty nested calls in between.
test('what a person wrote for the database itself comes out as it is', async () => {
  const own = {
    mssql: [
      "dbo.uuid() <> [a] AND [b] IN ('now', 'now()', 'a || b')",
      'SELECT {fn NOW()}, x AS sysdate FROM t -- uuid()',
      'SELECT[Key],COUNT(*)[Plan],geometry::Point (1, 2, 0)FROM[File]',
      'SELECT TOP(9)PERCENT a FROM t JOIN u ON t.actor = u.a WHERE a BETWEEN b AND c OR NOT EXISTS (SELECT 1)',
      `a BETWEEN ${'DATEADD(DAY, 1, '.repeat(20)}b${')'.repeat(20)} AND c`,
      "CURRENT_TIMESTAMP AT TIME ZONE 'UTC'",
      "SELECT date 'Placed on' FROM t",
      'SELECT CAST(a AS char), CAST(b AS timestamp), (NULL) AS c, (d + 1) AS e FROM t',
      "SELECT j.x FROM t CROSS APPLY OPENJSON(t.d) WITH (x int '$.x', y nvarchar(max) AS JSON) j",
      "SELECT STUFF((SELECT ',' + n FROM u FOR XML PATH(''), TYPE).value('.', 'nvarchar(max)'), 1, 1, '') AS l FROM t",
    ],
    snowflake: [
      String.raw`'it\'s now()' || $$it's newid()$$`,
      "SELECT [a] AS c, v:now FROM t // it's\n, LOCALTIMESTAMP(3)",
      'sum(nvl(a, 0))::numeric + SYSDATE ()',
      'SELECT CAST(a AS datetime), b FROM t FETCH FIRST 5 ROWS ONLY',
    ],
    redshift: [
      String.raw`'it\'s now()' || util.uuid()`,
      "SELECT c.now[0], 'now' FROM t c WHERE a = 'now()'",
      'SELECT t.tag AS tag, (sum(a) / sum(b))::numeric, round((a)::numeric + b::numeric(9, 2)) FROM t',
      // As it prints them itself.
      "((a)::text ~~ 'x%'::text) OR (b < (('now'::text)::date - '7 days'::interval)) OR (c > ((1)::numeric)::numeric(18,0))",
      "'2000-01-01 00:00:00+00'::timestamp with time zone",
      "SELECT CAST(a AS varchar(max)), getdate() + '1 day' FROM t",
    ],
  };
  // The keys must be those of `own`, since they select the samples and name the results.
  const providers = { mssql: mssqlProvider, snowflake: snowflakeProvider, redshift: redshiftProvider };
  // `translate` is taken out of its provider and called on its own, so it mustn't depend on
  // `this`.
  const translated = Object.entries(providers).map(([name, { translate }]) => [
    name,
    own[name as keyof typeof own].map((sql) => translate(sql)),
  ]);
  // One comparison of all results shows every changed sample of all three databases in a single
  // failure.
  expect(Object.fromEntries(translated)).toEqual(own);

  // `translate` gets only a text, so it can't know that `sysdate` is a column. The model does, and
  // the check must keep that name while `SYSTIMESTAMP` beside it is still replaced.
  const model = await modelOfDdl('CREATE TABLE t (sysdate date, CHECK (sysdate < SYSTIMESTAMP))');
  expect(await writeDdl(model)).toContain('CHECK (sysdate < CURRENT_TIMESTAMP)');
});

// A default without a counterpart becomes a comment behind the column's type, and the column
// stays. The comma follows the comment, so the list of columns remains valid. `CHAR(36)` has room
// for an id as text: 32 digits and 4 hyphens. `sysdatetime()` has a counterpart and is translated
// as usual.
test('Redshift makes no ids of its own, so its tables go without such a default', async () => {
  const model = await modelOfDdl(
    'CREATE TABLE t (a uniqueidentifier DEFAULT newid(), b datetime DEFAULT sysdatetime());',
  );
  expect(await writeDdl(model, { format: 'redshift' })).toContain(
    '\ta CHAR(36) /* No DEFAULT newid(): the database has no newid. */,\n\tb TIMESTAMP DEFAULT GETDATE()\n',
  );
});

// SQL Server refuses ORDER BY in a view unless TOP or OFFSET comes with it, so `OFFSET 0 ROWS` is
// added, which skips nothing. LIMIT 5 becomes FETCH NEXT 5 ROWS, which in turn needs an ORDER BY,
// and `(SELECT NULL)` provides one without choosing an order. An ORDER BY inside OVER, a text or a
// comment isn't that of the query, so nothing is added for it.
test.each([
  ['SELECT a FROM t ORDER BY lower(a)', '\nOFFSET 0 ROWS'],
  ['SELECT a FROM t ORDER BY a LIMIT 5', '\nOFFSET 0 ROWS FETCH NEXT 5 ROWS ONLY'],
  ['SELECT a FROM t LIMIT 5', '\nORDER BY (SELECT NULL)\nOFFSET 0 ROWS FETCH NEXT 5 ROWS ONLY'],
  ['SELECT rank() OVER (ORDER BY a) AS a FROM t', ''],
  ['SELECT TOP 5 a FROM t ORDER BY a', ''],
  ["SELECT 'order by' AS a FROM t /* ORDER BY a */", ''],
])('SQL Server takes the view %s', async (query, end) => {
  const model = await modelOfDdl(`CREATE TABLE t (a text); CREATE VIEW v AS SELECT a FROM t;`, 'postgres');
  // The query is put into the finished model, because `TOP 5` isn't PostgreSQL, the dialect in
  // which the script above is read.
  const views = model.views?.map((view) => ({ ...view, selectStatement: query }));
  // LIMIT and what follows it are cut from the expected text. `GO` directly behind `end` proves
  // that nothing else was added, which matters most where `end` is empty.
  expect(await writeDdl({ ...model, views })).toContain(`AS ${query.replace(/ LIMIT.*/, '')}${end}\nGO`);
});

// Snowflake turns names without quotes into capitals, so a query finds a column only if both are
// written in the same way. The tables here lose their quotes, and so must `"createdAt"` in the
// query. `"order"` keeps them as a reserved word, and the text `'createdAt'` is no name and stays.
test('a query for Snowflake finds the tables of its script', async () => {
  const script =
    'CREATE TABLE "user" ("createdAt" date, "order" int);' +
    `CREATE VIEW v AS SELECT "createdAt", "order", 'createdAt' AS a, "left"('b', 1) AS b FROM "user";`;
  const model = await modelOfDdl(script, 'postgres');
  expect(await writeDdl(model, { format: 'snowflake' })).toContain(
    `AS SELECT createdAt, "order", 'createdAt' AS a, left('b', 1) AS b FROM user;`,
  );
  // With tables that are case-sensitive, the quotes must stay in the query too. `left` still loses
  // them, since it is a function and not a name of the model.
  const cased = { ...model, collections: model.collections?.map((each) => ({ ...each, isCaseSensitive: true })) };
  expect(await writeDdl(cased, { format: 'snowflake' })).toContain(
    `AS SELECT "createdAt", "order", 'createdAt' AS a, left('b', 1) AS b FROM "user";`,
  );
});

// The query says only `t`, without a schema. The search path is therefore set to the schema of the
// view before the statement and reset after it, so that later statements don't inherit it.
test('a query for Redshift finds the tables of its own schema', async () => {
  const model = await modelOfDdl(
    'CREATE DATABASE shop; USE shop; CREATE TABLE t (a int); CREATE VIEW v AS SELECT a FROM t;',
    'mysql',
  );
  expect(await writeDdl(model, { format: 'redshift' })).toContain(`
SET search_path TO shop, public;
CREATE VIEW shop.v
AS SELECT a FROM t;
RESET search_path;`);
});

test('a view for Snowflake calls its columns as a person has written them', async () => {
  const views = 'CREATE VIEW v AS SELECT total AS "Total" FROM t;\nCREATE VIEW w AS SELECT "Total" FROM v;';
  const model = await modelOfDdl(`CREATE TABLE t (total int);\n${views}`, 'snowflake');
  // `[^]*` also matches line breaks, so this demands both views in this order. If either lost its
  // quotes, `w` would look for a column that `v` doesn't have.
  expect(await writeDdl(model, { format: 'snowflake' })).toMatch(
    /AS SELECT total AS "Total" FROM t;[^]*AS SELECT "Total" FROM v;/,
  );
});

// Only what SQL Server has no words for is lost, and the table is still created. The same word may
// be harmless elsewhere: `interval` and `trunc` are columns here, `s.trunc(1)` is a function of a
// schema, and `'an interval'` is a text, so those checks stay active. `trunc(1.5)` calls a
// function that is missing, so its check becomes a comment.
test('SQL Server gets a table also where it lacks words for a default or a check', async () => {
  const model = await modelOfDdl(
    `CREATE TABLE t (a date DEFAULT now() + age(b), CHECK (b ~ '^x'), b text CHECK (b <> 'an interval'),
      interval int CHECK (interval > 0), trunc int CHECK (trunc > s.trunc(1)), CHECK (trunc(1.5) = 1));`,
    'postgres',
  );
  // The checks of the table come before those of its columns, whatever their order in the source.
  // A deactivated check takes its comma into the comment, so the active lines still form a valid
  // list.
  expect(await writeDdl(model)).toMatchInlineSnapshot(`
    "CREATE SCHEMA [public]
    GO

    CREATE TABLE [public].[t] (
    	[a] DATE /* No DEFAULT now()+age(b): the database has no age. */,
    	[b] VARCHAR(MAX),
    	[interval] INT,
    	[trunc] INT,
    	-- CHECK (b ~ '^x') /* The database has no ~. */,
    	-- CHECK (trunc(1.5) = 1) /* The database has no trunc. */,
    	CHECK (b <> 'an interval'),
    	CHECK (interval > 0),
    	CHECK (trunc > s.trunc(1))
    )
    GO"
  `);
});

// NOT NULL stays although the default goes, so an INSERT has to give a value for the column.
test.each([
  ['snowflake', 'a VARIANT /* No DEFAULT {}: the database refuses it. */ NOT NULL'],
  ['redshift', 'a SUPER /* No DEFAULT {}: the database refuses it. */ NOT NULL'],
])('%s: no text stands in for a document', async (format, column) => {
  const model = await modelOfDdl("CREATE TABLE t (a jsonb DEFAULT '{}'::jsonb NOT NULL);", 'postgres');
  expect(await writeDdl(model, { format })).toContain(column);
});

// The same `now()` is written in two ways, depending on the type of its column. CURRENT_TIMESTAMP
// has a time zone in Snowflake, so it is cast for a column without one.
test('Snowflake gets a day as the default of a day', async () => {
  const model = await modelOfDdl('CREATE TABLE t (a date DEFAULT now(), b timestamp DEFAULT now());', 'postgres');
  expect(await writeDdl(model, { format: 'snowflake' })).toContain(
    '\ta DATE DEFAULT CURRENT_DATE,\n\tb TIMESTAMP_NTZ DEFAULT CURRENT_TIMESTAMP::TIMESTAMP_NTZ\n',
  );
});

// `year(d)` gives a number, but the column is declared as VARCHAR, so the expression is cast to
// the declared type.
test('Snowflake computes columns of their own types', async () => {
  const model = await modelOfDdl('CREATE TABLE t (d date, n varchar(9), y AS (year(d)), z AS (n)); ', 'mssql');
  expect(await writeDdl(model, { format: 'snowflake' })).toContain('y VARCHAR AS ((year(d))::VARCHAR)');
});

// A constant default such as 1 stays, while `getdate()` becomes a comment and the computed column
// an ordinary one. The index loses its WHERE and with it UNIQUE: over all rows, that would refuse
// two rows with `b` = 1, which the filter `b > 1` leaves out.
test('Synapse works nothing out for a row', async () => {
  const model = await modelOfDdl(
    'CREATE TABLE t (a date DEFAULT getdate(), b int DEFAULT 1, c AS (b * 2)); CREATE UNIQUE INDEX i ON t (b) WHERE b > 1;',
  );
  expect(await writeDdl(model, { format: 'synapse' })).toBe(`\
SET QUOTED_IDENTIFIER ON
GO

CREATE TABLE [dbo].[t] (
	[a] DATE /* No DEFAULT getdate(): the database refuses it. */,
	[b] INT DEFAULT 1,
	[c] DECIMAL(38,6) /* No AS (b * 2): the database has no computed columns. */
)
GO

CREATE INDEX [i] ON [dbo].[t] ([b])
GO`);
});

// Unclosed brackets, quotes and comments, and keywords without their second half, make a pattern
// search to the end of the text in vain. If it does so from each position, 200,000 characters cost
// about 20 billion steps.
test.each([
  'a',
  '::a ',
  '(a',
  '[',
  'from ',
  "'a' ",
  'a.',
  '/*',
  '" ',
  'now(',
  '()',
  'a and ',
  ' between ',
  'select [a] ',
])('a long run of "%s" hangs nobody', (part) => {
  // `repeat` drops the fraction of a count: `' between '` has 9 characters, so it comes 22,222
  // times.
  const sql = part.repeat(200_000 / part.length);
  // The result only has to be something. The point is that both calls return in reasonable time.
  expect([mssqlProvider, snowflakeProvider].map((provider) => provider.translate(sql) !== '')).toEqual([true, true]);
});

// Types come from the model here. `code` is a varchar and is joined without a CONVERT, though the
// source casts it, whereas `n` and `"order"` need one.
test('SQL Server joins numbers and dates as texts, and leaves columns that are texts as they are', async () => {
  const columns = `code varchar(9), n int, "order" date,
    a text GENERATED ALWAYS AS ((((code)::text || '-'::text) || (n)::text)) STORED, b text GENERATED ALWAYS AS (code || n || "order") STORED`;
  const model = await modelOfDdl(`CREATE TABLE public.t (${columns});`, 'postgres');
  const script = await writeDdl(model);
  expect(script).toContain("[a] AS ((code + '-') + CONVERT(NVARCHAR(4000), n))");
  // Style 121 writes the date with the year first, as in 2000-01-31.
  expect(script).toContain('[b] AS (code + CONVERT(NVARCHAR(4000), n) + CONVERT(NVARCHAR(4000), [order], 121))');
});
