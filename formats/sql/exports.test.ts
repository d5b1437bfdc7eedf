/*
 * Reads short scripts in the manner of each dialect and compares the resulting model with what is
 * expected. The tests go from the whole to the detail: first the tables and views with their
 * columns, then the properties of a single column, then keys, indexes and names, and last the
 * warnings about what a model can't hold. `read` serves nearly all of them and returns only the
 * parts of the model, so the last test calls `readText` itself to get the warnings. Except in one
 * test, the target is the example plugin's.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { readText } from '../../testing/readText.ts';
import { readDdl } from './readDdl.ts';

// What the databases' own tools write, and what people add by hand.

const read = async (dialect: string, text: string, target: TargetConfigs = exampleTarget) =>
  (await readText(readDdl, { text, target, options: { dialect } })).parts;

/** "schema.name(columns)". A view's column that shows another has ">" and the place of that one's owner. */
const outline = async (dialect: string, text: string): Promise<readonly string[]> => {
  const { buckets = [], collections = [], views = [] } = await read(dialect, text);
  // Tables come before views, whatever their order in the script, and the places after ">" count
  // through both. With three tables, the first view has place 3, so `z(c>4)` shows a column of the
  // second view.
  const all = [...collections, ...views];
  return all.map(({ bucketId, code, properties = [] }) => {
    // The path begins with the id of the owner. If no table or view has that id, the place is -1,
    // so a broken reference shows up in the outline instead of passing for a plain column.
    const columns = properties.map(({ name, refIdPath }) =>
      refIdPath ? `${name}>${all.findIndex(({ id }) => id === refIdPath[0])}` : name,
    );
    // An object without a schema begins with the bare point, as in `.t(a)`. Dialects with a
    // default schema show its name there, as in `dbo.t(a)`.
    return `${buckets.find(({ id }) => id === bucketId)?.name ?? ''}.${code}(${columns.join(' ')})`;
  });
};

// Each case has a title, a dialect, a script and the outline of the model after its last
// statement. Statements take effect one after the other. In "columns say where they go", `a b`
// becomes `c a b`, then `c d a b`, and `MODIFY a` moves that column to the end: `c d b a`. Hive's
// columns of partitions stay last, so `e` and `f` are added before `d`. A view keeps the name that
// its column had when it was created, even if the table's column is renamed later, and its
// reference still leads to that table.
test.each([
  [
    'a script of a whole database begins in another',
    'mssql',
    'USE master\nGO\nUSE shop\nGO\nCREATE TABLE dbo.t (a int)\nGO\nCREATE VIEW v AS SELECT b = a FROM dbo.t\nGO\nUSE master',
    ['dbo.t(a)', 'dbo.v(b>0)'],
  ],
  [
    'a view reads the schema of its own database',
    'snowflake',
    'use a.s; create table t (x int); use b.s; create table t (y int); create view v as select s.t.y, x from s.t, a.s.t',
    ['s.t(x)', 'b.s.t(y)', 'b.s.v(y>1 x>0)'],
  ],
  [
    'a view stands in quotes',
    'mssql',
    "IF NOT EXISTS (SELECT 1) EXEC dbo.sp_executesql @statement = N'CREATE VIEW v AS SELECT ''x'' AS k' EXEC('DROP VIEW v' + @n)",
    ['dbo.v(k)'],
  ],
  [
    'a view stands in quotes and brackets',
    'mssql',
    "IF NOT EXISTS (SELECT 1)\nBEGIN\nEXEC(N'CREATE VIEW v AS SELECT ''x'' AS k');\nEND",
    ['dbo.v(k)'],
  ],
  [
    'a migration tool fills in names',
    'mysql',
    'CREATE TABLE ${schema}.old_${name}s (${column} int); CREATE VIEW ${schema}.v AS SELECT ${column} FROM ${schema}.old_${name}s',
    ['${schema}.old_${name}s(${column})', '${schema}.v(${column}>0)'],
  ],
  ['another migration tool does it, too', 'snowflake', 'CREATE TABLE {{ db }}.s.{{name}}s (a int)', ['s.{{name}}s(a)']],
  [
    'sqlcmd does it in its own way',
    'mssql',
    'CREATE TABLE $(Schema).t (a int)\nGO\nALTER TABLE $(Schema).t ADD b int',
    ['$(Schema).t(a b)'],
  ],
  [
    'a name without a schema means that of the default schema first',
    'postgres',
    `CREATE TABLE log.a (x int); CREATE TABLE public.a (x int); ALTER TABLE a ADD y int;
     CREATE TABLE b (x int); DROP TABLE public.b; CREATE TABLE public.c (x int); ALTER TABLE a RENAME TO c;`,
    ['log.a(x)', 'public.c(x y)'],
  ],
  [
    'statements have no ends',
    'mssql',
    `CREATE TABLE t (a int, b int, c int) CREATE TABLE #work (a int)
     IF 1 = 1 BEGIN ALTER TABLE t DROP CONSTRAINT x, COLUMN b END EXEC sp_rename 'dbo.t.c', 'd', 'COLUMN'`,
    ['dbo.t(a d)'],
  ],
  [
    'a query may create a table, as long as it lasts',
    'mssql',
    `CREATE TABLE a (x int, y int)\nSELECT x, y AS z INTO b FROM a\nSELECT x INTO #c FROM a\nSELECT x FROM a
     IF 1 = 1 SELECT x INTO f FROM a INSERT INTO a VALUES (1, (SELECT 2)) SELECT y INTO g FROM a UNION SELECT x FROM a
     UPDATE a SET x = 1 SELECT y INTO h FROM a
     ;WITH w AS (SELECT x FROM a) SELECT * INTO d.e FROM w;WITH w AS (SELECT x FROM a) INSERT INTO b SELECT x, x FROM w`,
    ['dbo.a(x y)', 'dbo.b(x z)', 'dbo.f(x)', 'dbo.g(y)', 'dbo.h(y)', 'd.e(x)'],
  ],
  [
    'a query may create a table, or fill a variable',
    'mysql',
    'CREATE TABLE a (x int); SELECT x INTO @y FROM a; SELECT x INTO y FROM a;',
    ['.a(x)'],
  ],
  [
    'a table has the columns of its type',
    'oracle',
    `CREATE TYPE a AS OBJECT (x INT, y VARCHAR2(9)) NOT FINAL; CREATE TYPE b UNDER a (z INT);
     CREATE TABLE t OF b (x PRIMARY KEY, y DEFAULT 'n' NOT NULL, UNIQUE (z)) OBJECT IDENTIFIER IS PRIMARY KEY;`,
    ['.t(x y z)'],
  ],
  [
    'a table has the columns of its type',
    'db2',
    'CREATE TYPE a AS (x INT) MODE DB2SQL; CREATE TYPE b UNDER a AS (y INT) MODE DB2SQL; CREATE TABLE t OF b (REF IS id USER GENERATED, x WITH OPTIONS NOT NULL);',
    ['.t(x y id)'],
  ],
  [
    'views come by the alphabet, or in a circle',
    'mysql',
    'CREATE VIEW a AS SELECT * FROM b; CREATE VIEW b AS SELECT x FROM t; CREATE VIEW c AS SELECT x FROM c; CREATE TABLE t (x int)',
    ['.t(x)', '.a(x>2)', '.b(x>0)', '.c(x)'],
  ],
  [
    'a table gets other columns, but keeps those of its partitions',
    'hive',
    'CREATE TABLE t (a int, b int) PARTITIONED BY (d date); ALTER TABLE t REPLACE COLUMNS (b string, c int); ALTER TABLE t ADD COLUMNS (e int, f int)',
    ['.t(b c e f d)'],
  ],
  [
    'a migration may run twice',
    'mariadb',
    `CREATE TABLE t (a int, b int, c int); ALTER TABLE t ADD KEY IF NOT EXISTS k (a), CHANGE COLUMN IF EXISTS a d int,
     RENAME COLUMN IF EXISTS b TO e, DROP COLUMN IF EXISTS c, ADD COLUMN IF NOT EXISTS f int`,
    ['.t(d e f)'],
  ],
  [
    'labels have a word of their own',
    'teradata',
    "CREATE TABLE t (a int, b int); REPLACE VIEW v AS SEL a (FORMAT 'zz9') (NAMED c), b (TITLE 'B') FROM t;",
    ['.t(a b)', '.v(c>0 b>0)'],
  ],
  [
    'labels are written like texts',
    'mssql',
    "CREATE TABLE t (a int)\nGO\nCREATE VIEW v AS SELECT a AS N'the a', 'x' AS 'b' FROM t",
    ['dbo.t(a)', 'dbo.v(the a>0 b)'],
  ],
  [
    'one phrase serves a whole list',
    'snowflake',
    'CREATE TABLE t (a int, b int); ALTER TABLE t DROP COLUMN a, COLUMN b; ALTER TABLE t ADD COLUMN c int, d int',
    ['PUBLIC.t(c d)'],
  ],
  [
    'columns say where they go',
    'mysql',
    'CREATE TABLE t (a int, b int); ALTER TABLE t ADD c int FIRST, ADD d int AFTER c, MODIFY a int AFTER b',
    ['.t(c d b a)'],
  ],
  [
    'a frame, no semicolons, and one pair of quotes for two names',
    'hive',
    '+----+\n| createtab_stmt |\n+----+\n| CREATE TABLE `s.t`( |\n| `a` int) |\n+----+\n| CREATE VIEW `s.v` AS SELECT a FROM s.t |',
    ['s.t(a)', 's.v(a>0)'],
  ],
  [
    'locks, short words and attributes',
    'teradata',
    "CT s.t (a INT, b INT); REPLACE VIEW s.v AS LOCK ROW FOR ACCESS (SEL a (TITLE 'A'), b (NAMED c) FROM s.t);",
    ['s.t(a b)', 's.v(a>0 c>0)'],
  ],
  [
    'columns come, go and change their names',
    'db2',
    `CREATE TABLE t (a INT, b INT, c INT); ALTER TABLE t ADD COLUMN d INT ADD CONSTRAINT u UNIQUE (d) DROP COLUMN b;
     ALTER TABLE t RENAME COLUMN c TO e; CREATE VIEW v AS SELECT e FROM t;`,
    ['.t(a e d)', '.v(e>0)'],
  ],
  [
    'views and packages have no end, and names of their own',
    'oracle',
    `CREATE TABLE s.t (a INT, b INT);

  CREATE OR REPLACE FORCE EDITIONABLE VIEW "S"."V" ("C") AS
  SELECT a FROM s.t

  CREATE OR REPLACE NO FORCE EDITIONABLE EDITIONING VIEW "S"."W" ("D") AS
  SELECT b FROM s.t

  CREATE OR REPLACE EDITIONABLE PACKAGE "S"."P" AS
  PROCEDURE q;
  END p;
  /

  CREATE MATERIALIZED VIEW "S"."M" ("E", "F") BUILD IMMEDIATE AS SELECT a, b FROM s.t`,
    ['s.t(a b)', 's.V(C>0)', 's.W(D>0)', 's.M(E>0 F>0)'],
  ],
  [
    'columns change their names',
    'oracle',
    'CREATE TABLE t (a INT); ALTER TABLE t RENAME COLUMN a TO b; CREATE VIEW v AS SELECT b FROM t;',
    ['.t(b)', '.v(b>0)'],
  ],
  [
    'columns change their names',
    'postgres',
    'CREATE TABLE t (a int); CREATE VIEW w AS SELECT a FROM t; ALTER TABLE t RENAME a TO b; CREATE VIEW v AS SELECT b FROM t;',
    ['public.t(b)', 'public.w(a>0)', 'public.v(b>0)'],
  ],
  [
    'a comment stands in a query',
    'mysql',
    "CREATE TABLE t (a int, b int); CREATE VIEW v AS SELECT a, # it's\n b, concat(a, (b)) c FROM t",
    ['.t(a b)', '.v(a>0 b>0 c)'],
  ],
  [
    'a query adds columns to those of a table',
    'mysql',
    'CREATE TABLE t (a int, b int); CREATE TABLE u (c int, b bigint) AS SELECT a, b FROM t',
    ['.t(a b)', '.u(c b a)'],
  ],
  ['a new name ends a list', 'mysql', 'CREATE TABLE t (a int); ALTER TABLE t RENAME TO u, ADD b int', ['.u(a b)']],
  ['a database moves a table', 'mysql', 'CREATE TABLE t (a int); RENAME TABLE t TO s.u', ['s.u(a)']],
  [
    'tables get new names',
    'db2',
    'CREATE TABLE s.t (a INT); RENAME TABLE s.t TO "u v"; RENAME INDEX i TO j',
    ['s.u v(a)'],
  ],
  ['tables get new names', 'oracle', 'CREATE TABLE t (a INT); RENAME t TO u', ['.u(a)']],
  [
    'a table gets another name and schema behind those that use it, and a view its old name',
    'postgres',
    `CREATE TABLE s.t (a int) PARTITION BY HASH (a); CREATE TABLE s.p PARTITION OF s.t DEFAULT;
     CREATE VIEW v AS SELECT * FROM s.t; ALTER TABLE s.t RENAME TO u; ALTER TABLE s.u SET SCHEMA r;
     CREATE TABLE x (b int); ALTER TABLE x RENAME TO y; CREATE VIEW x AS SELECT b AS c FROM y; CREATE VIEW z AS SELECT * FROM x`,
    ['r.u(a)', 's.p(a)', 'public.y(b)', 'public.v(a>0)', 'public.x(c>2)', 'public.z(c>4)'],
  ],
  [
    'an update leaves out the name of the only schema',
    'mysql',
    'CREATE TABLE s.t (a int); CREATE TABLE s.u (a int); DROP TABLE u; CREATE TABLE v (a int REFERENCES t (a))',
    ['s.t(a)', 's.v(a)'],
  ],
  ['two minus signs', 'mysql', 'SELECT 5--3; CREATE TABLE t (a int --comment\n)', ['.t(a)']],
  ['nothing but a comment', 'postgres', '-- no table', []],
  ['CONNECT has no end', 'db2', 'CONNECT TO x CREATE TABLE t (a INT);', ['.t(a)']],
  ['a path is no comment', 'snowflake', 'list @files/*.csv; create table t (a int)', ['PUBLIC.t(a)']],
  [
    'Java is no SQL',
    'oracle',
    "CREATE OR REPLACE AND COMPILE JAVA SOURCE NAMED x AS\nclass X { char c = '\\''; }\n/\nCREATE TABLE t (a INT);",
    ['.t(a)'],
  ],
])('%s (%s)', async (_, dialect, text, expected) => {
  // The order of tables, views and columns counts here, too, and a table too many fails as much as
  // a missing one. That is how temporary tables like `#work` are shown to be left out.
  expect(await outline(dialect, text)).toEqual(expected);
});

// Each case is a dialect, the text that follows the name of column `a`, and the properties that
// must come of it. A text may close the bracket and go on with another statement: the template
// adds the last `);`, which ends the list after `START 5`, or is hidden by `--`. The types are
// those of the example target: MySQL's signed `tinyint` needs a `smallint` to hold -1, and only
// the unsigned one stays a `tinyint`. An `enum` becomes a text as long as its longest value, so
// `'long'` gives 4. Brackets tell the function `(USER)` from the text `USER`.
test.each([
  ['mysql', "bit(1) DEFAULT b'1'", { childType: 'bit', default: true }],
  ['mysql', "point NOT NULL SRID 4326 COMMENT 'here'", { childType: 'geometry', required: true, description: 'here' }],
  ['mysql', "json DEFAULT (json_array(_utf8mb4'a'))", { default: "json_array('a')" }],
  ['mysql', 'bit(8)', { childType: 'varbinary' }],
  ['mysql', "varchar(9) DEFAULT 'NULL'", { default: "'NULL'" }],
  ['mysql', "enum('a', 'long')", { childType: 'varchar', length: 4 }],
  ['mssql', 'AS CASE WHEN 1 = 1 THEN 1 END + 1 PERSISTED', { expression: 'CASE WHEN 1 = 1 THEN 1 END + 1' }],
  ['mysql', 'int KEY', { primaryKey: true }],
  ['redshift', `int DEFAULT "identity"(108, 0, '5,2'::text)`, { identity: { identitySeed: 5, identityIncrement: 2 } }],
  ['teradata', 'VARCHAR(5)); ALTER TABLE t ADD a VARCHAR(50), ADD a NOT NULL; --', { length: 50, required: true }],
  ['teradata', 'CLOB(2097088000)', { childType: 'varchar', hasMaxLength: true }],
  ['postgres', 'timestamp with time zone', { childType: 'datetimeoffset' }],
  ['oracle', 'TIMESTAMP (6) WITH TIME ZONE', { childType: 'datetimeoffset' }],
  ['postgres', 'int[]', { childType: 'json', subtype: 'array', properties: [{ type: 'jsonNumber', arrayItem: true }] }],
  ['postgres', 'character varying', { childType: 'varchar', hasMaxLength: true }],
  ['postgres', 'numeric DEFAULT (0)::numeric', { default: 0, precision: 38, scale: 10 }],
  ['postgres', "int DEFAULT nextval('s'::regclass)", { identity: { identitySeed: 1, identityIncrement: 1 } }],
  ['oracle', 'NUMBER(*,0)', { childType: 'decimal', precision: 38, scale: 0 }],
  ['oracle', 'DATE', { childType: 'datetime2' }],
  ['oracle', 'TIMESTAMP(6)', { childType: 'datetime2' }],
  ['mysql', 'datetime(6)', { childType: 'datetime2' }],
  ['mysql', 'tinyint DEFAULT -1', { childType: 'smallint', default: -1 }],
  ['mysql', 'tinyint unsigned', { childType: 'tinyint' }],
  ['oracle', 'VARCHAR2(9) DEFAULT USER', { default: '(USER)' }],
  ['mysql', "varchar(9) AS (concat(_utf8mb4'it\\'s', `b`))", { expression: "concat('it''s', `b`)" }],
  ['postgres', "text DEFAULT E'it\\'s\\n'::text", { default: "it's\n" }],
  ['postgres', 'text DEFAULT USER', { default: '(USER)' }],
  ['teradata', "VARCHAR(9) DEFAULT 'USER'", { default: 'USER' }],
  ['postgres', "text DEFAULT $$it's$$", { default: "it's" }],
  ['oracle', "VARCHAR2(9) DEFAULT q'[it's]'", { default: "it's" }],
  ['postgres', 'int GENERATED ALWAYS AS (1 + 1) STORED', { expression: '1 + 1', persisted: true }],
  ['postgres', 'int GENERATED ALWAYS AS IDENTITY (START 5)', { identity: { identitySeed: 5 } }],
  [
    'postgres',
    'int); ALTER TABLE t ALTER a ADD GENERATED BY DEFAULT AS IDENTITY (START 5',
    { identity: { identitySeed: 5 } },
  ],
  ['db2', 'CHAR(16) FOR BIT DATA', { childType: 'varbinary', length: 16 }],
  ['db2', 'BOOLEAN', { childType: 'bit' }],
  ['db2', 'DECFLOAT(16)', { childType: 'decimal', precision: 38, scale: 10 }],
  ['snowflake', 'DECFLOAT', { childType: 'decimal', precision: 38, scale: 10 }],
  ['db2', 'NUM(5,2)', { childType: 'decimal', precision: 5, scale: 2 }],
  ['db2', 'INT8', { childType: 'bigint' }],
  ['db2', 'FLOAT8', { childType: 'float' }],
  ['db2', 'RAW(16)', { childType: 'varbinary', length: 16 }],
  ['db2', 'DECIMAL(5,2) NOT NULL WITH DEFAULT', { default: 0 }],
  ['db2', 'CHAR(3) NOT NULL WITH DEFAULT', { default: "''" }],
  ['db2', 'DATE NOT NULL WITH DEFAULT', { default: 'CURRENT DATE' }],
  [
    'db2',
    'TIMESTAMP NOT NULL GENERATED ALWAYS FOR EACH ROW ON UPDATE AS ROW CHANGE TIMESTAMP',
    { required: true, default: 'CURRENT TIMESTAMP' },
  ],
  ['oracle', 'DEC(5,2)', { childType: 'decimal', precision: 5, scale: 2 }],
  ['oracle', 'INT DEFAULT s.NEXTVAL', { default: 's.NEXTVAL' }],
  ['mysql', 'tinyint(1) NOT NULL DEFAULT TRUE', { default: 1 }],
  ['mssql', 'int DEFAULT datepart(year, getdate())', { default: 'datepart(year, getdate())' }],
  ['snowflake', 'BINARY', { childType: 'varbinary', hasMaxLength: true }],
  ['snowflake', 'NUMBER', { childType: 'decimal', precision: 38, scale: 0 }],
  ['teradata', 'NUMBER', { childType: 'decimal', precision: 38, scale: 10 }],
  ['teradata', 'BYTEINT', { childType: 'smallint' }],
  ['teradata', 'DATE DEFAULT DATE', { default: 'CURRENT_DATE' }],
  ['db2', 'INT GENERATED ALWAYS AS IDENTITY (START WITH +5)', { identity: { identitySeed: 5 } }],
  ['oracle', 'INT GENERATED ALWAYS AS (1 + 1) VIRTUAL', { expression: '1 + 1' }],
  ['hive', 'array<int>', { childType: 'json', subtype: 'array' }],
])('%s: a column of %s', async (dialect, type, field) => {
  // Only the properties that a case names are compared, but the list must have exactly one column.
  // So Teradata's `ADD a`, which changes a column that exists, must not create a second one.
  expect((await read(dialect, `CREATE TABLE t (a ${type});`)).collections?.[0]?.properties).toMatchObject([field]);
});

// The types are created before the table, because a column gets the implied default of its type
// when the column itself is read. `ALTER TABLE` must do the same as `CREATE TABLE`.
test("Db2's default without a value is that of the type, also of one that the script creates", async () => {
  // `s.day` is a `DATE`, so its default is the current date, and `s.money` is a decimal, so its
  // default is 0. Column `b` writes a 5 of its own, which must win over that 0.
  const text = `CREATE TYPE s.day AS DATE WITH COMPARISONS; CREATE DISTINCT TYPE s.money AS DECIMAL(9,2) WITH COMPARISONS;
    CREATE TABLE s.t (a s.day NOT NULL WITH DEFAULT, b s.money DEFAULT 5); ALTER TABLE s.t ADD c s.money WITH DEFAULT;`;
  const [{ properties = [] } = {}] = (await read('db2', text)).collections ?? [];
  // A column must still refer to its type in the model while it gets a default, so both are
  // compared together.
  expect(properties.map((field) => [field.refType, field.default])).toEqual([
    ['model', 'CURRENT DATE'],
    ['model', 5],
    ['model', 0],
  ]);
});

// In the first script, an index and a foreign key are both named `k`, and dropping the key must
// leave the index. In the second, the index names no columns and takes the one it is written at.
// In the third, no semicolon ends `CREATE INDEX`, so the `WHERE` of the `UPDATE` could be mistaken
// for the filter of the index.
test.each([
  [
    'mysql',
    'CREATE TABLE t (a int, KEY k (a), CONSTRAINT k FOREIGN KEY (a) REFERENCES t (a)); ALTER TABLE t DROP FOREIGN KEY k',
  ],
  ['mssql', 'CREATE TABLE t (a int INDEX k)'],
  ['mssql', 'CREATE TABLE t (a int) CREATE INDEX k ON t (a) UPDATE t SET a = 1 WHERE a = 0'],
])('%s: one plain index comes of %s', async (dialect, text) => {
  // Wrapping and flattening gives a list in either case. A table without indexes yields a single
  // `undefined`, which fails the next line instead of throwing here.
  const [index, ...others] = [(await read(dialect, text)).collections?.[0]?.Indxs].flat();
  // The empty list at the end matches only if there is no second index, and `[{}]` asks for
  // exactly one column in the key.
  expect([index, others]).toMatchObject([{ indxName: 'k', indxKey: [{}] }, []]);
  // The comparison above ignores properties that it doesn't name, so a filter taken from the
  // `UPDATE` has to be ruled out separately.
  expect(index).not.toHaveProperty('indxFilterExpression', 'a = 0');
});

// This is the one test here that reads for MongoDB, whose collections have `indexes` in place of
// `Indxs` and of unique constraints.
test('a target without unique keys gets them as indexes, each once', async () => {
  // The index `i` and the constraint `u` cover the same columns in the same order, so only `i`
  // remains. The key of `a` alone is another one and stays.
  const text = `CREATE TABLE t (a INT UNIQUE, b INT); CREATE UNIQUE INDEX i ON t (a, b);
    ALTER TABLE t ADD CONSTRAINT u UNIQUE (a, b);`;
  // The unnamed key gets its name from its table and column, `t_a_key`, and comes after the index,
  // although the script has it first.
  expect((await read('oracle', text, mongoDbTarget)).collections?.[0]?.indexes).toMatchObject([
    { name: 'i', unique: true, key: [{}, {}] },
    { name: 't_a_key', unique: true, key: [{}] },
  ]);
});

// In SQL Server, constraints share the names of a schema with its tables, so a key `a` can't stand
// beside a table `a`. MySQL has no such rule, which is why scripts like this one exist.
test('a name that two keys have stays with the first, since SQL Server has it once in a schema', async () => {
  const text =
    'CREATE TABLE a (a int, UNIQUE KEY a (a)); CREATE TABLE b (a int, c int, UNIQUE KEY a (a, c), CHECK (c > 0))';
  const { collections = [] } = await read('mysql', text);
  // Searching the text of the whole model finds a name at any depth and in any kind of constraint.
  // Two results also mean that the unnamed `CHECK` brings no `constraintName` with it.
  expect(JSON.stringify(collections).match(/(?<="constraintName":")\w+/g)).toEqual(['a_a', 'b_a']);
});

// PostgreSQL allows the same name for constraints of different tables, so the script is valid
// there. The first one keeps `fk`, and the second gets the name of its table in front: `b_fk`.
test('so do the names of foreign keys', async () => {
  const text = ['a', 'b'].map((name) => `CREATE TABLE ${name} (a int, CONSTRAINT fk FOREIGN KEY (a) REFERENCES t);`);
  const { relationships } = await read('postgres', `CREATE TABLE t (a int PRIMARY KEY); ${text.join('')}`);
  // `code` must stay unset, also for the key whose name was changed.
  expect(relationships?.map(({ name, code }) => [name, code])).toEqual([
    ['fk', undefined],
    ['b_fk', undefined],
  ]);
});

// Column `b` has neither a type nor the name of the column it refers to. Both follow from the
// primary key of `t`, so `b` gets the type and the size of `NUMBER(8, 2)`.
test('a foreign key may leave its type to its parent', async () => {
  const text = 'CREATE TABLE t (a NUMBER(8, 2) PRIMARY KEY); CREATE TABLE u (b REFERENCES t);';
  const { collections } = await read('oracle', text);
  expect(collections?.[1]?.properties).toMatchObject([{ childType: 'decimal', precision: 8, scale: 2 }]);
});

// Guards against scripts whose stars would fill the memory. The columns are cut off at a limit,
// and the script is still read to its end.
test('stars that multiply come to an end', async () => {
  // Each step selects everything from the step before it twice, which doubles the columns: `c1`
  // has 2, `c12` has 4096, and `c30` would have 2 to the power of 30, more than a billion.
  const steps = Array.from({ length: 30 }, (_, step) => `, c${step + 1} AS (SELECT * FROM c${step} a, c${step} b)`);
  const { views } = await read(
    'mssql',
    `CREATE TABLE t (a int); CREATE VIEW v AS WITH c0 AS (SELECT a FROM t)${steps.join('')} SELECT * FROM c30;
     CREATE VIEW w AS SELECT * FROM v a, v b`,
  );
  // `c13` would be the first to pass the limit, with 8192 columns. The second view doubles the
  // 5000 of the first, so the limit must hold across views as well as within one query.
  expect(views?.map(({ properties }) => properties?.length)).toEqual([5000, 5000]);
});

// The index is created on `V` while the view is called `v`, so the two are found to be the same
// only if case doesn't count. The statement is like that for a table, yet the index must end up
// with the view.
test.each(['mssql', 'postgres', 'oracle'])('%s: a view keeps its index', async (dialect) => {
  const text = 'CREATE TABLE t (a INT); CREATE MATERIALIZED VIEW v AS SELECT a FROM t; CREATE UNIQUE INDEX i ON V (a);';
  const [view] = (await read(dialect, text)).views ?? [];
  // The key must hold the id of the view's own column, not that of the column in `t` that it
  // shows.
  expect(view?.Indxs).toMatchObject([
    { indxName: 'i', uniqueIndx: true, isActivated: true, indxKey: [{ keyId: view?.properties?.[0]?.id }] },
  ]);
});

// Each case lists what a person is told, in order. Options are counted together: two columns with
// `UNSIGNED` and one `ENGINE` make "3 options (UNSIGNED 2 times, ENGINE)", while two different
// ones are simply named. What a model can express isn't mentioned, like `AUTO_INCREMENT` in the
// first case. Some warnings tell of a change instead of a loss: a text in a key gets a limited
// length, and of two counters in a table, the one outside the primary key is reported. A
// constraint with an unknown column is explained by that column's name.
test.each([
  [
    'mysql',
    'CREATE TABLE t (a int unsigned AUTO_INCREMENT, b int unsigned) ENGINE=InnoDB',
    ['3 options (UNSIGNED 2 times, ENGINE)'],
  ],
  [
    'postgres',
    'CREATE TABLE t (a int, EXCLUDE (a WITH =)); CREATE TRIGGER r AFTER INSERT ON t EXECUTE FUNCTION f();',
    ['the trigger r', 'the option EXCLUDE'],
  ],
  ['postgres', 'CREATE TABLE t (a jsonb); CREATE INDEX i ON t USING gin (a);', ['the GIN index i']],
  ['postgres', 'CREATE TABLE t (a text UNIQUE);', ['t.a (length now 900)']],
  [
    'postgres',
    'CREATE TABLE t (a int GENERATED ALWAYS AS IDENTITY, id serial PRIMARY KEY);',
    ['1 second counter of a table (t.a)'],
  ],
  [
    'mysql',
    'CREATE TABLE t (a text, KEY i (a(9)), CHECK (1 = 1) NOT ENFORCED);',
    ['1 index on the beginning of a text (i)', 'the options NOT ENFORCED and prefix length of a key'],
  ],
  ['mssql', 'CREATE TABLE t (a timestamp NOT NULL)', ['the option ROWVERSION']],
  [
    'db2',
    'CREATE TABLE t (a INT, b INT, PRIMARY KEY (a, BUSINESS_TIME WITHOUT OVERLAPS)); CREATE UNIQUE INDEX i ON t (a, BUSINESS_TIME WITHOUT OVERLAPS);',
    ["a model can't say that periods of time don't overlap.", "a model can't say that periods of time don't overlap."],
  ],
  [
    'postgres',
    `CREATE TABLE t (a int, b daterange, PRIMARY KEY (a, b WITHOUT OVERLAPS));
     CREATE TABLE u (a int, b daterange, FOREIGN KEY (a, PERIOD b) REFERENCES t (a, PERIOD b));`,
    ['its columns don\'t match those of "t".', 'the option WITHOUT OVERLAPS', 't.b (length now 900)'],
  ],
  ['snowflake', 'CREATE TABLE t (a int, UNIQUE (a, b))', ['its table has no column "b".']],
  [
    'mysql',
    'CREATE TABLE t AS SELECT * FROM u; CREATE TABLE v AS TABLE t; CREATE VIEW w AS SELECT * FROM u;',
    ['Table "t"', 'View "w"'].map((each) => `${each} lacks the columns of "u", which the script doesn't create.`),
  ],
  [
    'mssql',
    'CREATE TABLE t (a int) AS NODE WITH (LEDGER = ON (APPEND_ONLY = ON))',
    ['the options AS NODE and APPEND ONLY'],
  ],
  ['snowflake', 'CREATE TEMPORARY TABLE t (a timestamp_ltz)', ['the options TIMESTAMP_LTZ and TEMPORARY']],
  [
    'snowflake',
    'CREATE TABLE t (a ARRAY, b OBJECT, c MAP(VARCHAR, NUMBER), d VECTOR(FLOAT, 3), e DECFLOAT, f VARIANT)',
    ['5 options (ARRAY, OBJECT, MAP, VECTOR, DECFLOAT)'],
  ],
  ['snowflake', "CREATE DYNAMIC TABLE t (a int) TARGET_LAG='1 day' WAREHOUSE=w AS SELECT 1", ['the option DYNAMIC']],
  ['snowflake', 'CREATE TABLE t (a varchar(9) WITH MASKING POLICY s.p USING (a))', ['the option MASKING POLICY']],
])('%s: what is told of %s', async (dialect, text, told) => {
  // The warnings stand beside the parts in the result, so `read`, which passes on only the parts,
  // is of no use here.
  const { warnings } = await readText(readDdl, { text, target: exampleTarget, options: { dialect } });
  // Only the words after the last colon and space are compared, so the beginning of a message may
  // change freely. The number of warnings and their order count, and a script without any gives
  // `undefined`, which fails.
  expect(warnings?.map(({ message }) => message.split(': ').at(-1))).toEqual(told);
});
