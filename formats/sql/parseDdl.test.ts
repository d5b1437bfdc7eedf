/*
 * Feeds short scripts of many dialects to `parseDdl` and compares the tables, views, types,
 * relationships and warnings that come back. No case relies on the result of another, since each
 * parses a script of its own. Two questions run through them: whether later statements such as
 * ALTER, DROP and RENAME reach what earlier ones have made, and whether a statement or clause that
 * can't be read costs no more than itself. Many cases compare warnings word for word, so a new
 * wording in the parser has to be repeated here.
 */
import { expect, test } from 'vitest';
import { isRecord } from '../../model/objects.ts';
import { sqlDialects } from './dialectNames.ts';
import { parseDdl } from './parseDdl.ts';

const parse = (typeOfDb: string, ddl: string) => parseDdl({ typeOfDb, ddl });

/**
 * Gives each table as one string, such as `s.t(a,b)`. The schema is left away if there is none,
 * and a table without columns ends in `()`.
 */
const outline = async (typeOfDb: string, ddl: string) =>
  (await parse(typeOfDb, ddl)).tableList.map(
    ({ schemaName, tableName, tableContent }) =>
      `${schemaName ? `${schemaName}.` : ''}${tableName}(${tableContent.rows.map(({ name }) => name).join()})`,
  );

// A table that is dropped and made again has only its new columns, while IF NOT EXISTS keeps the
// first one. DROP without a schema leaves `s.t` alone. Later rows are about how statements end: by
// a semicolon, a slash or `@` on Db2, a comment behind the last one, or nothing.
test.each([
  ['postgres', 'CREATE TABLE t (a int); DROP TABLE t CASCADE; CREATE TABLE t (b int);', ['t(b)']],
  ['postgres', 'CREATE TABLE s."T" (a int); CREATE TABLE u (); DROP TABLE IF EXISTS u, s."T";', []],
  ['postgres', 'CREATE TABLE s.t (a int); DROP TABLE IF EXISTS t;', ['s.t(a)']],
  ['postgres', 'CREATE TABLE t (a int); CREATE TABLE IF NOT EXISTS t (b int);', ['t(a)']],
  ['postgres', '\uFEFFCREATE TABLE t (a int); ALTER TABLE t ADD COLUMN IF NOT EXISTS a int;', ['t(a)']],
  [
    'postgres',
    'SET search_path = s, x; CREATE TABLE t (a int); SET search_path TO r; CREATE TABLE t ();',
    ['s.t(a)', 'r.t()'],
  ],
  ['oracle', 'ALTER SESSION SET CURRENT_SCHEMA = hr; CREATE TABLE t (a INT);', ['hr.t(a)']],
  ...['postgres', 'redshift'].flatMap((dialect): [string, string, string[]][] => {
    // Redshift's tables without a schema are reported in `public`, those of PostgreSQL without
    // any.
    const main = dialect === 'redshift' ? 'public.' : '';
    // Goes from the default schema to `s`, then to `r`, and back in the given way. The last ALTER
    // must find the very first `t`, so `d` lands beside `a`. If the way back were missed, it would
    // land in `r.t`.
    const changes = (
      back: string,
    ) => `SET LOCAL search_path = s; CREATE TABLE t (b int); SET SESSION search_path TO 'r';
      CREATE TABLE t (c int); ${back}; ALTER TABLE t ADD COLUMN d int;`;
    return ['SET search_path TO DEFAULT', 'RESET search_path', 'RESET ALL'].map((back) => [
      dialect,
      `CREATE TABLE t (a int); ${changes(back)}`,
      [`${main}t(a,d)`, 's.t(b)', 'r.t(c)'],
    ]);
  }),
  ['postgres', "SET SCHEMA 's'; CREATE TABLE t (a int);", ['s.t(a)']],
  [
    'db2',
    `CREATE TABLE t (a INT); SET CURRENT SQLID = 'S'; CREATE TABLE t (b INT); SET SCHEMA r; CREATE TABLE t (c INT);
     SET SCHEMA USER; ALTER TABLE t ADD d INT;`,
    ['t(a,d)', 'S.t(b)', 'r.t(c)'],
  ],
  ['oracle', 'CREATE FUNCTION f BEGIN NULL; END;\n/\nCREATE TABLE t (a INT);', ['t(a)']],
  ['db2', 'CONNECT TO x\nCREATE TABLE t (DEFAULT INT);\nCONNECT TO y\n USER u;', ['t(DEFAULT)']],
  ['db2', 'SET CURRENT SCHEMA = s; CREATE TABLE t (a INT);', ['s.t(a)']],
  ['postgres', 'CREATE TABLE t (a int); CREATE TABLE u (b int) -- the last;', ['t(a)', 'u(b)']],
  ['postgres', '-- nothing', []],
  ['oracle', 'CREATE TABLE t (a INT)', ['t(a)']],
  ['oracle', 'CREATE TABLE t (a INT);\n/', ['t(a)']],
  ['db2', 'CREATE TABLE t (a INT);\n/* the\nend */', ['t(a)']],
  ['db2', 'CREATE TABLE t (a INT)@\nCREATE TABLE u (b INT)@\n', ['t(a)', 'u(b)']],
  ['db2', 'CREATE TABLE lib/t (a INT); CREATE VIEW lib/v AS SELECT a/b AS c FROM lib/t;', ['lib.t(a)']],
  ['db2', 'CREATE TABLE t (a INT);;\n;CREATE TABLE u (b INT)', ['t(a)', 'u(b)']],
  ['mssql', "BULK INSERT t FROM 't.csv'", []],
  [
    'mssql',
    "CREATE TABLE t (old int, b int)\nGO\nexec sp_rename '[t].[old]', 'new'\nGO\nexec sp_rename 'dbo.t.b', 'c'\nGO\nexec sp_rename 't', 'u'",
    ['dbo.u(new,c)'],
  ],
  ['db2', '--#SET TERMINATOR !\nCREATE TABLE t (a INT)!', ['t(a)']],
])('%s: %s', async (dialect, ddl, tables) => {
  expect(await outline(dialect, ddl)).toEqual(tables);
});

test.each(['postgres', 'redshift'])('%s: a table is found in any schema of the search path', async (dialect) => {
  const { tableList, relationships } = await parse(
    dialect,
    `CREATE TABLE public.users (id int PRIMARY KEY); SET search_path TO app, public;
     CREATE TABLE orders (a int REFERENCES users (id)); ALTER TABLE users ADD COLUMN b int;`,
  );
  // `orders` is made in `app`, the first schema of the path. `app` has no `users`, so the
  // reference goes on to `public`.
  expect(relationships).toMatchObject([{ dbName: 'public', childDbName: 'app' }]);
  // The ALTER also names `users` without a schema. The second column shows that it reached
  // `public.users`, and not nothing.
  expect(tableList[0]?.tableContent.rows).toHaveLength(2);
});

test.each([
  ['db2', 'WITH LOCAL CHECK OPTION', { withCheckOption: true, checkTestingScope: 'LOCAL' }, []],
  ['db2', 'WITH CASCADED CHECK OPTION WITH NO ROW MOVEMENT', { checkTestingScope: 'CASCADED' }, []],
  ['oracle', 'WITH CHECK OPTION CONSTRAINT c', { withCheckOption: true }, []],
  ['oracle', 'WITH READ ONLY', {}, ['The option WITH READ ONLY of view "v" is left out.']],
])('%s: %s is no part of the query', async (dialect, options, data, messages) => {
  const { views, warnings } = await parse(dialect, `CREATE VIEW v AS SELECT a FROM t WHERE a > 1 ${options};`);
  const selectStatement = 'SELECT a FROM t WHERE a > 1';
  // The query stands in two places, `asSelect` and `selectStatement`, and must end before the
  // options in both of them.
  expect(views).toMatchObject([{ asSelect: selectStatement, data: { ...data, selectStatement } }]);
  // Of these options, only WITH READ ONLY is reported. WITH NO ROW MOVEMENT and the name of the
  // check's constraint go without a word.
  expect(warnings.map(({ message }) => message)).toEqual(messages);
});

test('Db2: ADD may also mean something else than a column', async () => {
  // OVERFLOW and `CLONE u` add no column, but `clone INT` does, because a type follows the name.
  // The word alone doesn't decide.
  const script = `CREATE TABLE t (a INT); ALTER TABLE t ADD OVERFLOW; ALTER TABLE t ADD CLONE u; ALTER TABLE t ADD clone INT;`;
  expect(await outline('db2', script)).toEqual(['t(a,clone)']);
});

// A prefix such as N, q or E belongs to the literal and not to the text. The E strings are written
// with `String.raw` so that the backslash reaches the parser. In the last row, two literals with a
// line break between them are one text.
test.each([
  ...['oracle', 'db2', 'mssql', 'postgres'].map((dialect) => [dialect, "N'Löhne'", 'Löhne']),
  ['oracle', "q'[it's]'", "it's"],
  ['oracle', "'it''s'", "it's"],
  ...['postgres', 'redshift'].map((dialect) => [dialect, String.raw`E'it\'s'`, "it's"]),
  ['postgres', "'it''s\t'\n  'long'", "it's\tlong"],
])('%s: COMMENT … IS %s', async (dialect = '', literal, text) => {
  const { tableList } = await parse(dialect, `CREATE TABLE emp (a INT);\nCOMMENT ON TABLE emp IS ${literal};`);
  expect(tableList[0]?.data['description']).toBe(text);
});

test('a schema of Db2 is one, however it is padded and spelt', async () => {
  const { tableList, relationships } = await parse(
    'db2',
    `CREATE TABLE "S       ".t (a INT); CREATE TABLE s.u (a INT); CREATE INDEX i ON s.t (a);
     ALTER TABLE "S       ".u ADD FOREIGN KEY (a) REFERENCES s.t (a);`,
  );
  // The index names its table as `s.t`, and must still land on the one that was created as `"S
  // ".t`. A name without quotes is put in capitals, and the blanks behind a quoted schema don't
  // count.
  expect(tableList).toMatchObject([{ schemaName: 'S', data: { Indxs: [{ indxName: 'i' }] } }, { schemaName: 'S' }]);
  expect(relationships).toMatchObject([{ dbName: 'S', childDbName: 'S' }]);
});

test('types and queries of Db2 find what is in a schema, however that is padded', async () => {
  const { tableList, userDefinedTypes, views } = await parse(
    'db2',
    `CREATE DISTINCT TYPE "S       "."EURO" AS DECIMAL(9,2); CREATE TABLE s.t (a "S       "."EURO");
     CREATE VIEW s.v AS SELECT "a b " FROM "S       ".t;`,
  );
  // Only the schema loses its padding. The blank at the end of `"a b "` belongs to a column's name
  // and has to stay.
  expect(views).toMatchObject([{ asSelect: 'SELECT "a b " FROM "S".t' }]);
  expect(userDefinedTypes).toMatchObject([{ schemaName: 'S' }]);
  // The column refers to its type by the trimmed schema, the same that the type itself is listed
  // under. Otherwise the two wouldn't meet.
  expect(tableList[0]?.tableContent.rows).toMatchObject([{ schema: 'S' }]);
});

test('a schema lies in the database that its objects name, and not in one that is only tidied up', async () => {
  const script = 'DROP TABLE IF EXISTS tempdb.dbo.x; CREATE TABLE dbo.t (a int); CREATE TABLE shop.s.u (a int);';
  const { schemas } = await parse('mssql', script);
  // `shop` comes from the table that is created there. The `tempdb` of the DROP leaves no trace,
  // and `dbo` gets no entry of its own.
  expect(schemas).toEqual([{ name: 's', data: { databaseName: 'shop' } }]);
});

test("a view's real query replaces its placeholder, and the comments on its columns stay", async () => {
  // The comment on `v.a` is read while the view still has its first query. Replacing the query
  // must not throw away what is already known of its columns.
  const { views } = await parse(
    'postgres',
    `CREATE VIEW v AS SELECT NULL::integer AS a; COMMENT ON COLUMN v.a IS 'first';
     CREATE OR REPLACE VIEW v AS SELECT a FROM t;`,
  );
  expect(views).toMatchObject([{ asSelect: 'SELECT a FROM t', columnDescriptions: { a: 'first' } }]);
});

test('an enumeration gets new values, and loses some when another type takes its place', async () => {
  const { userDefinedTypes, tableList } = await parse(
    'postgres',
    `CREATE TYPE s.role AS ENUM ('user', 'old'); CREATE TYPE mood AS ENUM ('sad', 'ok'); CREATE TABLE t (r s.role);
     ALTER TYPE mood ADD VALUE 'bad' BEFORE 'ok'; ALTER TYPE mood ADD VALUE 'fine'; ALTER TYPE mood RENAME VALUE 'sad' TO 'blue';
     CREATE TYPE role_new AS ENUM ('user'); ALTER TABLE t ALTER r TYPE role_new USING r::text::role_new;
     ALTER TYPE s.role RENAME TO role_old; ALTER TYPE role_new RENAME TO role; DROP TYPE role_old;`,
  );
  // `mood` goes from sad, ok to sad, bad, ok, then gets fine at its end, and at last sad becomes
  // blue. Of the roles, only the later type is left, under the name of the one that it replaces.
  expect(userDefinedTypes.map(({ name, enum: values }) => [name, values])).toEqual([
    ['mood', ['blue', 'bad', 'ok', 'fine']],
    ['role', ['user']],
  ]);
  // The column was given `role_new`, so it has to follow when that type is renamed to `role`.
  expect(tableList[0]?.tableContent.rows).toMatchObject([{ name: 'r', type: 'role' }]);
});

test.each([
  ['postgres', 'RENAME id TO old'],
  ['mysql', 'CHANGE id old INT'],
])('%s: keys and indexes stay with their column when another one gets its name', async (dialect, change) => {
  // Once `id` is called `old`, a new `id` is added. Keys that still held the old name would
  // silently point to the new column, which is of another type.
  const { tableList, indexes, relationships } = await parse(
    dialect,
    `CREATE TABLE t (id INT, b INT, UNIQUE (b, id)); CREATE INDEX i ON t (id);
     CREATE TABLE u (t INT, FOREIGN KEY (t) REFERENCES t (id)); ALTER TABLE t ${change}; ALTER TABLE t ADD id CHAR(36);`,
  );
  expect(tableList[0]?.data.uniqueKey).toMatchObject([{ compositeUniqueKey: ['b', 'old'] }]);
  // MySQL's indexes list their columns in `indxKey`, those of PostgreSQL in `columns`.
  expect(indexes[0]?.data).toMatchObject(
    dialect === 'mysql' ? { indxKey: [{ name: 'old' }] } : { columns: [{ name: 'old' }] },
  );
  expect(relationships).toMatchObject([{ parentFieldNames: ['old'] }]);
});

test('SQL Server: an index still holds a renamed column when another one gets its name', async () => {
  // `b` is only an included column of the index, not one of its keys. It must be renamed there as
  // well, before the new `b` could be taken for it.
  const { indexes } = await parse(
    'mssql',
    `CREATE TABLE t (a int, b int)\nGO\nCREATE INDEX i ON t (a) INCLUDE (b)\nGO
     EXEC sp_rename 't.b', 'c', 'COLUMN'\nGO\nALTER TABLE t ADD b date`,
  );
  expect(indexes[0]?.data).toMatchObject({ indxInclude: ['c'] });
});

test('a constraint that is dropped and added again is there once', async () => {
  const { relationships } = await parse(
    'postgres',
    `CREATE TABLE t (a int, b int, CONSTRAINT f FOREIGN KEY (a) REFERENCES p (x), CONSTRAINT g FOREIGN KEY (b) REFERENCES q (x));
     ALTER TABLE t DROP CONSTRAINT f, DROP CONSTRAINT g; ALTER TABLE t ADD CONSTRAINT f FOREIGN KEY (b) REFERENCES p (x);`,
  );
  // The length of the array is compared too, so this also shows that `g` is gone. `f` is now on
  // column `b`, not on `a` as at first.
  expect(relationships).toMatchObject([{ name: { constraintName: 'f' }, childFieldNames: ['b'] }]);
});

// In the Oracle row the type stays NUMBER and only its sizes change: (9,2) becomes (5), and the
// scale of 2 must not survive. The Db2 row changes the type and NOT NULL in one statement.
test.each([
  ['postgres', 'CREATE TABLE t (a varchar(9) NOT NULL); ALTER TABLE t ALTER a TYPE text;', 'length'],
  ['oracle', 'CREATE TABLE t (a NUMBER(9,2) NOT NULL); ALTER TABLE t MODIFY a NUMBER(5);', 'scale'],
  ['db2', 'CREATE TABLE t (a DECIMAL(9,2)); ALTER TABLE t ALTER a SET DATA TYPE BIGINT ALTER a SET NOT NULL;', 'scale'],
])('%s: a new type takes the old sizes away', async (dialect, ddl, size) => {
  const row = (await parse(dialect, ddl)).tableList[0]!.tableContent.rows[0];
  // NOT NULL is no part of the type, so a new type must not take it away.
  expect(row).toMatchObject({ required: true });
  expect(row).not.toHaveProperty(size);
});

test('an index becomes the key that uses it', async () => {
  const { tableList, indexes } = await parse(
    'postgres',
    'CREATE TABLE t (a int, b int); CREATE UNIQUE INDEX i ON t (b, a); ALTER TABLE t ADD PRIMARY KEY USING INDEX i;',
  );
  // The key takes its name and its columns from the index, in the order of the index: `b` before
  // `a`, unlike in the table. The index itself then leaves the list, or it would be there twice.
  expect(tableList[0]?.data.primaryKey).toMatchObject([{ constraintName: 'i', compositePrimaryKey: ['b', 'a'] }]);
  expect(indexes).toEqual([]);
});

test('Oracle: falling sequences, and indexes on columns and expressions together', async () => {
  const { tableList, schemas } = await parse(
    'oracle',
    'CREATE SEQUENCE q INCREMENT BY -1; CREATE TABLE t (a INT, b CHAR); CREATE INDEX i ON t (a DESC, UPPER(b));',
  );
  // The minus sign belongs to the number. Without it, the sequence would rise.
  expect(schemas[0]?.data).toMatchObject({ sequences: [{ increment: -1 }] });
  // An expression keeps its text as its name and is marked by `isExpression`, so that nobody looks
  // for a column called `UPPER(b)`.
  expect(tableList[0]?.data['Indxs']).toMatchObject([
    {
      indxKey: [
        { name: 'a', type: 'descending' },
        { name: 'UPPER(b)', isExpression: true },
      ],
    },
  ]);
});

test('keys that only another dialect can read are missed', async () => {
  // ONLY is PostgreSQL's word, which SQL Server doesn't know. The table would arrive without its
  // key, so the warning asks to check the dialect.
  const key = 'ALTER TABLE ONLY t\n  ADD CONSTRAINT t_pkey PRIMARY KEY (a);';
  const { warnings } = await parse('mssql', `CREATE TABLE t (a INT);\n${key}`);
  expect(warnings.map(({ message }) => message)).toEqual([
    'ALTER TABLE … ADD is left out. Keys are missing now: check the dialect.',
  ]);

  // CHECK CONSTRAINT only switches a constraint on here. It must neither be reported nor keep the
  // key behind it from being read.
  const check = 'ALTER TABLE t CHECK CONSTRAINT c\nGO\nALTER TABLE t ADD CONSTRAINT p PRIMARY KEY (a)\nGO';
  const checked = await parse('mssql', `CREATE TABLE t (a INT)\nGO\n${check}`);
  expect(checked.warnings).toEqual([]);
});

test.each(['postgres', 'oracle', 'mysql'])('%s: what is left out is named once, and counted', async (dialect) => {
  const { warnings } = await parse(
    dialect,
    'CREATE TABLE t (a INT); COMMIT;\nCREATE ROLE r;\nCREATE ROLE s;\nALTER TABLE u ADD b INT;',
  );
  // Both CREATE ROLE share one warning, with the place of the first and a count. COMMIT isn't
  // mentioned, and the change of an unknown table names that table in `missingEntity`.
  expect(warnings).toEqual([
    { message: 'CREATE ROLE is left out, 2 times.', place: { line: 2 }, skipped: 'statement', count: 2 },
    {
      message: 'A change of "u" is left out: the script doesn\'t create that table.',
      skipped: 'change',
      missingEntity: 'u',
    },
  ]);
});

// Rows, rights, owners, locks and settings of a session have no place in a model. Neither has a
// temporary table such as `#u`, though SELECT INTO creates it. The statements for SQL Server
// partly follow each other without semicolons.
test.each([
  [
    'postgres',
    `INSERT INTO t VALUES (1); SELECT setval('q', 1); GRANT ALL ON t TO a; ALTER TABLE ONLY t OWNER TO b;
     DROP FUNCTION IF EXISTS f; COMMENT ON EXTENSION e IS 'E'; RESET search_path;
     ALTER INDEX i ATTACH PARTITION j;`,
  ],
  [
    'mysql',
    `LOCK TABLES t WRITE; ALTER TABLE t DISABLE KEYS; REPLACE INTO t VALUES (1); DROP TRIGGER x;
     ALTER TABLE t ADD b point SRID 4326 COMMENT 'here';`,
  ],
  [
    'mssql',
    "SELECT a INTO #u FROM t SELECT 1 INSERT INTO t SELECT 1 CREATE DATABASE d\nGO\nIF 1 = 1 PRINT 'x'\nGO\nALTER TABLE [t] NOCHECK CONSTRAINT ALL\nGO\nDECLARE @x int\nGO\nDENY ALL TO a",
  ],
])('%s: what takes nothing from a model is not named', async (dialect, statements) => {
  // One readable table stands in front, so that the script is never empty.
  expect((await parse(dialect, `CREATE TABLE t (a int);\n${statements}`)).warnings).toEqual([]);
});

test('an index that its script disables is named, since it would come back as one that works', async () => {
  const script = 'CREATE TABLE t (a int)\nGO\nCREATE INDEX i ON t (a)\nGO\nALTER INDEX [i] ON [dbo].[t] DISABLE\nGO\n';
  const { warnings } = await parse('mssql', script);
  expect(warnings).toMatchObject([{ message: 'ALTER INDEX … DISABLE is left out.', place: { line: 5 } }]);
});

test('what may hold a table, or changes one, is named beside it', async () => {
  const { warnings } = await parse(
    'mysql',
    'CREATE TABLE t (a int); SELECT * INTO u FROM t; SELECT a INTO @b FROM t; CREATE TRIGGER x AFTER INSERT ON t FOR EACH ROW SET @c = 1',
  );
  expect(warnings.map(({ message }) => message)).toEqual(['SELECT is left out.', 'CREATE TRIGGER is left out.']);
});

test.each([
  ['oracle', 'CREATE TRIGGER x BEFORE UPDATE ON t SOMETIMES BEGIN a := 1; b := 2; END;\n/\n'],
  ['db2', 'CREATE VIEW v SOMETIMES;'],
  ['postgres', 'CREATE VIEW v AS SELECT a FROM t SOMEHOW ORDERED;'],
])('%s: a statement that can not be read costs no table beside it', async (dialect, unread) => {
  // The same statement stands before and behind the table. Reading has to recover in both places,
  // and the two failures become one warning with a count of 2.
  const { tableList, warnings } = await parse(dialect, `${unread} CREATE TABLE t (a int); ${unread}`);
  expect(tableList).toHaveLength(1);
  expect(warnings).toMatchObject([
    { message: expect.stringMatching(/^CREATE .* is left out/), skipped: 'statement', count: 2 },
  ]);

  // Alone, the same statement is an error: there is nothing else that would be worth returning.
  await expect(parse(dialect, unread)).rejects.toThrow('Line 1');
});

// Many of these bodies hold semicolons, nested ends such as END IF and END CASE, or a name like
// `n.end`. If a body were taken to end too early, a `DROP TABLE a` within it would run and remove
// the first table. One row uses `function` as the name of a table, where no body may begin.
test.each([
  ['db2', 'BEGIN IF 1 = 1 THEN DELETE FROM t; END IF; SIGNAL x; END;', 'BEGIN'],
  ['db2', 'DECLARE x INT; BEGIN x := 1; END;', 'DECLARE'],
  ['db2', 'CREATE PROCEDURE p () LANGUAGE SQL BEGIN DELETE FROM a WHERE b IS NULL; END;', 'CREATE PROCEDURE'],
  ['db2', 'CREATE PROCEDURE p () DELETE FROM a WHERE b IS NULL;', 'CREATE PROCEDURE'],
  ['db2', 'CREATE PROCEDURE p () BEGIN SET x = n.end; DROP TABLE a; END;', 'CREATE PROCEDURE'],
  ['db2', 'ALTER MODULE m ADD PROCEDURE p () BEGIN SET x = 1; DROP TABLE a; END;', 'ALTER MODULE'],
  [
    'oracle',
    'CREATE TABLE function AS SELECT 1 FROM a; DROP TABLE function;\nCREATE PROCEDURE p IS BEGIN NULL; END;',
    'CREATE PROCEDURE',
  ],
  ...[
    'SELECT SUM(CASE WHEN a = 1 THEN 2 END), b INTO n, m FROM a;',
    "$IF $$debug $THEN log('x'); $ELSE NULL; $END",
    'FOR i IN 1..CASE n WHEN 1 THEN 2 END LOOP CASE n WHEN 1 THEN IF m = 1 THEN NULL; END IF; END CASE; END LOOP;',
  ].map((statement) => [
    'oracle',
    `CREATE PROCEDURE p IS BEGIN ${statement} NULL; BEGIN EXECUTE IMMEDIATE 'DROP TABLE a'; END; END;`,
    'CREATE PROCEDURE',
  ]),
  ['db2', 'BACKUP DATABASE d TO x;', "BACKUP can't be read, and"],
  ['db2', 'RELEASE SAVEPOINT s;', "RELEASE can't be read, and"],
  ['oracle', 'CREATE HIERARCHY h USING d (m CHILD OF q);', "CREATE HIERARCHY can't be read, and"],
  ['postgres', 'SOMETHING (new);', "SOMETHING can't be read, and"],
  ...['postgres', 'oracle', 'db2'].map((dialect) => [dialect, 'CREATE TABEL u (a int);', 'CREATE TABEL']),
])('%s: %s costs neither the table before it nor the one behind it', async (dialect = '', statement, name = '') => {
  const { tableList, warnings } = await parse(dialect, `CREATE TABLE a (a int); ${statement} CREATE TABLE b (b int);`);
  expect(tableList.map(({ tableName }) => tableName)).toEqual(['a', 'b']);
  // The expected name is the beginning of a pattern, so a row may ask for just `CREATE PROCEDURE`
  // or also for the words that say it can't be read.
  expect(warnings).toMatchObject([{ message: expect.stringMatching(`^${name}.* is left out`), skipped: 'statement' }]);
});

test.each(sqlDialects.map(({ key }) => key))(
  '%s: a statement begins in its line, also behind one without an end',
  async (dialect) => {
    // Only the last statement has a semicolon. Each of the others has to end where the next line
    // begins a new one.
    const script = [
      'CREATE TABLE a (id int)',
      'GRANT SELECT ON a TO r',
      'CREATE TABLE b (id int)',
      'CREATE EXTENSION e',
      'ALTER TABLE a ADD c int',
      'ALTER TABLE a ADD d int',
      'INSERT INTO a VALUES (1)',
      'CREATE VIEW v AS SELECT id FROM a',
      'CREATE VIEW w AS SELECT id FROM b',
      'DROP TABLE b',
      'CREATE TABLE c (id int);',
    ].join('\n');
    const { tableList, views } = await parse(dialect, script);
    const columns = tableList.map(({ tableName, tableContent: { rows } }) => [tableName, rows.map(({ name }) => name)]);
    // Table `a` has both added columns, and `b` is gone, so the ALTER and DROP statements were
    // each read by themselves.
    expect(columns).toEqual([
      ['a', ['id', 'c', 'd']],
      ['c', ['id']],
    ]);
    // Each query stops at the end of its line instead of running on into the next statement. The
    // second view stays although its table is dropped later.
    expect(views.map(({ asSelect }) => asSelect)).toEqual(['SELECT id FROM a', 'SELECT id FROM b']);
  },
);

test('Teradata: nobody misses how much room a database has', async () => {
  // The sizes and journals have no place in a model, and they are many. None of them may lead to a
  // warning, or keep the table behind them from being read.
  const { warnings } = await parse(
    'teradata',
    'CREATE DATABASE a FROM DBC AS PERM = 100 BYTES, SPOOL = 1e6, NO FALLBACK, DUAL AFTER JOURNAL; CREATE TABLE a.t (b INT);',
  );
  expect(warnings).toEqual([]);
});

test('PostgreSQL: a table whose rows are on another server is one', async () => {
  // The server and the options, even those within a column, must not disturb the columns. Table
  // `c` is dropped by DROP FOREIGN TABLE and so missing from the result.
  const { tableList } = await parse(
    'postgres',
    `CREATE TABLE a (id int) PARTITION BY LIST (id);
    CREATE FOREIGN TABLE b (id int OPTIONS (column_name 'ID') NOT NULL) SERVER s OPTIONS (table_name 'x');
    CREATE FOREIGN TABLE a1 PARTITION OF a FOR VALUES IN (1) SERVER s;
    CREATE FOREIGN TABLE c (id int) SERVER s; DROP FOREIGN TABLE c;`,
  );
  expect(tableList.map(({ tableName, tableContent: { rows } }) => [tableName, rows.length])).toEqual([
    ['a', 1],
    ['b', 1],
    // The column of its parent comes later.
    ['a1', 0],
  ]);
});

// In the first row, CREATE is a right that GRANT lists. In the second, CREATE EXTERNAL DATABASE is
// an option of the schema. Cutting the statement there would leave two halves that can't be read.
test.each([
  ['postgres', 'GRANT USAGE,\nCREATE ON SCHEMA s TO r'],
  ['redshift', "CREATE EXTERNAL SCHEMA s FROM DATA CATALOG DATABASE 'd'\nCREATE EXTERNAL DATABASE IF NOT EXISTS"],
])('%s: a line may look like the beginning of a statement in %j', async (dialect, statement) => {
  const { tableList, warnings } = await parse(dialect, `${statement};\nCREATE TABLE t (id int);`);
  expect(tableList).toMatchObject([{ tableName: 't' }]);
  expect(warnings).toEqual([]);
});

test.each(['postgres', 'redshift'])(
  '%s: a change of a table that means nothing is named beside others',
  async (dialect) => {
    // Of the three changes, SET NOT NULL is applied and the owner is passed over in silence. Only
    // DROP IDENTITY is named, and it doesn't hide the others.
    const { warnings } = await parse(
      dialect,
      'CREATE TABLE t (a int, b int); ALTER TABLE t ALTER a DROP IDENTITY, ALTER b SET NOT NULL, OWNER TO u;',
    );
    expect(warnings).toMatchObject([{ message: 'ALTER TABLE … ALTER is left out.' }]);
  },
);

test('what other tools and databases write makes neither a column nor costs a table', async () => {
  // `{$prefix}` is filled in by a tool and stays as a part of the table's name. PROJECTION begins
  // like a column, but what follows is no type, so the first table has just one.
  const { tableList, warnings } = await parse(
    'mysql',
    'CREATE TABLE {$prefix}log (id int, PROJECTION p (SELECT id ORDER BY id)); CREATE TABLE t (id int);',
  );
  expect(tableList.map(({ tableName, tableContent: { rows } }) => [tableName, rows.length])).toEqual([
    ['{$prefix}log', 1],
    ['t', 1],
  ]);
  expect(warnings).toMatchObject([
    { message: "The clause PROJECTION p (SELECT id ORDER BY id) can't be read, and is left out." },
  ]);
});

test.each(['postgres', 'oracle', 'db2'])('%s: a statement without an end takes no table along', async (dialect) => {
  // GRANT has no semicolon. If it ran on to the next one, the primary key would be lost with it.
  const { tableList } = await parse(
    dialect,
    'CREATE TABLE t (a int);\nGRANT SELECT ON t TO u\nALTER TABLE t ADD PRIMARY KEY (a);',
  );
  expect(tableList).toMatchObject([{ data: { primaryKey: [{ compositePrimaryKey: ['a'] }] } }]);
});

// In the rows that keep `t`, the second line belongs to the statement: an extension drops a
// member, EXPLAIN shows a plan, AUDIT and a trigger list events. In those that lose it, the first
// line can't go on like that, and DROP TABLE is a statement of its own.
test.each([
  ['postgres', 'ALTER PUBLICATION p\nDROP TABLE t;', ['t', 'u']],
  ['postgres', 'ALTER EXTENSION e -- ours\nDROP TABLE t;', ['t', 'u']],
  ['postgres', 'EXPLAIN\nCREATE TABLE x AS SELECT * FROM t;', ['t', 'u']],
  ['redshift', 'EXPLAIN\nCREATE TABLE x AS SELECT * FROM t;', ['t', 'u']],
  ['oracle', 'EXPLAIN PLAN FOR\nCREATE TABLE x AS SELECT * FROM t;', ['t', 'u']],
  ['oracle', 'AUDIT DROP TABLE,\nCREATE TABLE BY scott;', ['t', 'u']],
  ['oracle', 'CREATE TRIGGER c AFTER\nCREATE OR ALTER ON SCHEMA\nBEGIN\nx := 1; y := 2; END;\n/', ['t', 'u']],
  // The end of these is missing.
  ['postgres', 'GRANT SELECT ON t TO p\nDROP TABLE t;', ['u']],
  ['postgres', 'CREATE VIEW v AS\nDROP TABLE t;', ['u']],
  ['oracle', 'CREATE VIEW v AS\nDROP TABLE t;', ['u']],
])('%s: a statement goes on in a line that begins like another one only if it needs that: %s', async (...row) => {
  const [dialect, statement, names] = row;
  const { tableList, warnings } = await parse(
    dialect,
    `CREATE TABLE t (a int);\n${statement}\nCREATE TABLE u (a int);`,
  );
  // `x` is missing from each list, because EXPLAIN creates nothing.
  expect(tableList.map(({ tableName }) => tableName)).toEqual(names);
  // The warning must not say that the statement can't be read: it was understood as a whole and
  // then left out.
  if (names.includes('t')) expect(warnings).toMatchObject([{ message: expect.not.stringContaining("can't be read") }]);
});

// The third value is just the part that can't be read. It ends before PARTITION BY, which has to
// be understood although it comes behind.
test.each([
  ['postgres', 'DISTRIBUTED BY (b) PARTITION BY RANGE (b)', 'DISTRIBUTED BY (b)'],
  ['oracle', 'STORED (SOMEHOW) PARTITION BY RANGE (b) (PARTITION p VALUES LESS THAN (1))', 'STORED (SOMEHOW)'],
  ['db2', 'KEPT FOR EVER PARTITION BY RANGE (b) (PARTITION p VALUES LESS THAN (1))', 'KEPT FOR EVER'],
])('%s: a clause of a table that can not be read is left out, and named', async (dialect, clauses, name) => {
  const { tableList, warnings } = await parse(dialect, `CREATE TABLE t (a int, b int) ${clauses};`);
  expect(tableList).toMatchObject([{ data: { partitioning: [{ partitionKey: ['b'] }] } }]);
  const message = `The clause ${name} can't be read, and is left out.`;
  expect(warnings).toEqual([{ message, place: { line: 1 }, skipped: 'clause', count: 1 }]);

  const index = await parse(dialect, 'CREATE TABLE t (a int); CREATE UNIQUE INDEX i ON t (a) SOMEHOW;');
  // PostgreSQL's indexes are in a list of their own, those of Oracle and Db2 in `Indxs` of the
  // table. Both are counted together, so the check is the same for all three.
  expect([index.indexes, index.tableList[0]?.data['Indxs'] ?? []].flat()).toHaveLength(1);
});

test.each(['postgres', 'oracle', 'db2'])('%s: a clause in a column costs nothing else', async (dialect) => {
  // The clauses stand at the start of the table, between a type and NOT NULL, inside a DEFAULT and
  // between two columns. Each must be cut out without taking a neighbour along.
  const { tableList, warnings } = await parse(
    dialect,
    `CREATE TABLE t (FOREIGN KEY (a) TO b, a int SOMEHOW (x, y) NOT NULL, b char(9) DEFAULT (a b) NOT NULL, UNIQUE (a),
       CONSTRAINT c SOMETHING (a, b), d date);`,
  );
  const { tableContent, data } = tableList[0]!;
  // `a` and `b` keep the NOT NULL that stands behind what was cut out of them.
  expect(tableContent.rows.map(({ name, required }) => [name, required])).toEqual([
    ['a', true],
    ['b', true],
    ['d', undefined],
  ]);
  expect(data.uniqueKey).toMatchObject([{ compositeUniqueKey: ['a'] }]);
  const names = ['FOREIGN KEY (a) TO b', 'SOMEHOW (x, y)', 'DEFAULT (a b)', 'CONSTRAINT c SOMETHING (a, b)'];
  expect(warnings.map(({ message }) => message)).toEqual(
    names.map((name) => `The clause ${name} can't be read, and is left out.`),
  );

  // Twenty clauses in one statement have to be cut out one by one. Recovery that gives up after a
  // few would lose columns, or the table.
  const columns = Array.from({ length: 20 }, (_, place) => `c${place} int SOMEHOW ODD`);
  const wide = await parse(dialect, `CREATE TABLE t (${columns.join(', ')});`);
  expect(wide.tableList[0]?.tableContent.rows).toHaveLength(20);
});

// The third value lists the clauses that can't be read, in the order of the script and separated
// by `|`. `b` has NOT NULL behind its odd clause, while `c` has nothing but the odd one.
test.each([
  [
    'postgres',
    'ADD COLUMN b int SOMEHOW (x, y) NOT NULL, ADD CONSTRAINT k SOMETHING (a), ADD c int ODD',
    'SOMEHOW (x, y)|CONSTRAINT k SOMETHING (a)|ODD',
  ],
  ['postgres', 'ADD CONSTRAINT k SOMETHING (a), ADD b int NOT NULL, ADD c int', 'CONSTRAINT k SOMETHING (a)'],
  ['oracle', 'ADD (b int SOMEHOW (x, y) NOT NULL, c int ODD)', 'SOMEHOW (x, y)|ODD'],
  ['oracle', 'ADD b int SOMEHOW NOT NULL ADD c int', 'SOMEHOW'],
  [
    'db2',
    'ADD COLUMN b INT SOMEHOW NOT NULL ADD CONSTRAINT k SOMETHING (a) ADD COLUMN c INT ODD',
    'SOMEHOW|CONSTRAINT k SOMETHING (a)|ODD',
  ],
])('%s: ALTER TABLE t %s keeps the columns', async (dialect, change, names) => {
  const { tableList, warnings } = await parse(dialect, `CREATE TABLE t (a int); ALTER TABLE t ${change};`);
  // `b` is required only if reading goes on behind the clause that was cut out.
  expect(tableList[0]?.tableContent.rows.map(({ name, required }) => [name, Boolean(required)])).toEqual([
    ['a', false],
    ['b', true],
    ['c', false],
  ]);
  expect(warnings.map(({ message }) => message)).toEqual(
    names.split('|').map((name) => `The clause ${name} can't be read, and is left out.`),
  );
});

/**
 * `loadParser` gives these to the scanned parser, while postgres, oracle and db2 have grammars.
 * The tests below expect the same of both kinds.
 */
const otherDialects = ['mysql', 'mariadb', 'mssql', 'redshift', 'snowflake', 'hive', 'teradata'];

test.each(['postgres', 'oracle', 'db2', ...otherDialects])(
  '%s: what can not be read of a table is named with its line, and costs nothing else',
  async (dialect) => {
    // The comma behind `a int` is missing, and the line of a merge conflict stands between two
    // columns. The lines of this text are counted below, so adding one shifts the expected
    // numbers.
    const { tableList, warnings } = await parse(
      dialect,
      `CREATE TABLE t (
         a int
         lost char(9) NOT NULL,
         b int DEFUALT 3 NOT NULL,
         c int NOT NUL,
       <<<<<<< HEAD
         d int,
         e int,
         CONSTRAINT k FORIEGN KEY (a) REFERENCES p (id)
       );`,
    );
    // `a` isn't required: the NOT NULL in the next line belongs to `lost`. `d` is missing because
    // it runs together with the conflict mark up to the next comma. NOT NUL leaves `c` without a
    // constraint.
    expect(tableList[0]?.tableContent.rows.map(({ name, required }) => [name, Boolean(required)])).toEqual([
      ['a', false],
      ['b', true],
      ['c', false],
      ['e', false],
    ]);
    // The text of a clause is given on one line, so the break between HEAD and `d int` becomes a
    // blank. Its place is the line on which it begins.
    const named = [
      [3, 'lost char(9) NOT NULL'],
      [4, 'DEFUALT 3'],
      [5, 'NOT NUL'],
      [6, '<<<<<<< HEAD d int'],
      [9, 'FORIEGN KEY (a) REFERENCES p (id)'],
    ];
    // Only the end of each text is compared here, so it doesn't matter whether the message for the
    // key also has `CONSTRAINT k` in front.
    expect(warnings).toMatchObject(
      named.map(([line, clause]) => ({ place: { line }, message: expect.stringContaining(`${clause} can't be read`) })),
    );
  },
);

test.each(['postgres', 'oracle', 'db2', ...otherDialects])('%s: a misspelt key is no column', async (dialect) => {
  // Each of these could pass for a column, such as one called FORIEGN of a type called KEY. The
  // list in brackets must not mislead either.
  for (const key of ['FORIEGN KEY (a) REFERENCES p (id)', 'PRIMRY KEY (a)', 'UNIQE (a)']) {
    const { tableList, warnings } = await parse(dialect, `CREATE TABLE t (a int, ${key}, b int);`);
    expect(tableList[0]?.tableContent.rows.map(({ name }) => name)).toEqual(['a', 'b']);
    expect(warnings).toMatchObject([{ message: `The clause ${key} can't be read, and is left out.` }]);
  }
});

test.each([
  ['oracle', ['function', 'procedure'], ['case', 'end', 'json_value']],
  ['db2', ['order', 's.select'], ['from', 'p@q', 'default']],
])('%s: words that the server does not reserve are names', async (dialect, [parent, child], names) => {
  const [a, b, c] = names;
  // The words stand wherever a name can: in tables, columns, keys, references, comments and
  // indexes. SOMEHOW makes the parser cut out a clause right behind such a word, which must still
  // be taken for a name afterwards.
  const { tableList, relationships, warnings } = await parse(
    dialect,
    `CREATE TABLE ${parent} (${a} INT NOT NULL, ${b} INT SOMEHOW NOT NULL, ${c} INT, PRIMARY KEY (${a}, ${b}));
     CREATE TABLE ${child} (${a} INT, ${b} INT, FOREIGN KEY (${a}, ${b}) REFERENCES ${parent} (${a}, ${b}));
     COMMENT ON COLUMN ${parent}.${c} IS 'x';
     CREATE INDEX i ON ${child} (${a}, ${b});`,
  );
  expect(tableList).toMatchObject([
    {
      data: { primaryKey: [{ compositePrimaryKey: [a, b] }] },
      tableContent: { rows: [{ name: a }, { name: b }, { name: c, description: 'x' }] },
    },
    { data: { Indxs: [{ indxKey: [{ name: a }, { name: b }] }] }, tableContent: { rows: [{ name: a }, { name: b }] } },
  ]);
  expect(relationships).toMatchObject([{ parentCollectionName: parent, parentFieldNames: [a, b] }]);
  // There is just this one warning, so none of the words was taken for a keyword that is out of
  // place.
  expect(warnings).toMatchObject([{ message: "The clause SOMEHOW can't be read, and is left out." }]);
});

test('SQL Server: a misspelt statement without a semicolon before it is named', async () => {
  // Nothing but a line break separates the two statements. The second must neither vanish into the
  // ON clause of the first nor go unmentioned.
  const { tableList, warnings } = await parse('mssql', 'CREATE TABLE a (x int) ON [PRIMARY]\nCRAETE TABLE b (x int)');
  expect(tableList).toHaveLength(1);
  expect(warnings).toMatchObject([{ message: expect.stringContaining('CRAETE TABLE b (x int)'), place: { line: 2 } }]);
});

test('another change of a table is no clause of the column before it', async () => {
  // PostgreSQL wants ADD before each column. `c int` is therefore not cut out as a clause of `b`:
  // the whole statement is left out and named.
  const { warnings } = await parse('postgres', 'CREATE TABLE t (a int); ALTER TABLE t ADD b int, c int;');
  expect(warnings).toMatchObject([{ message: "ALTER TABLE … ADD can't be read, and is left out." }]);
});

test.each([
  ['oracle', 'PARTITIONED BY (c int)'],
  ['postgres', "DEFAULT CHARSET=utf8 COMMENT='x'"],
  ['db2', 'ON [PRIMARY]'],
  [
    'oracle',
    '; CREATE TABLE `u` (`a` int unsigned auto_increment); CREATE TABLE `v` (`a` int unsigned auto_increment)',
  ],
])('%s: %s is the mark of another database', async (dialect, clause) => {
  // Other clauses that can't be read only lead to a warning. These tell that the wrong dialect was
  // chosen, so the script is refused, even where its first table could be read.
  await expect(parse(dialect, `CREATE TABLE t (a int, b int) ${clause};`)).rejects.toThrow('Line 1');
});

// Keys without a name in the script are found by the one that the server gives them, such as
// `t_pkey`, `t_b_c_fkey` or `t_ibfk_1`. Renaming comes first in some rows, and the DROP behind it
// uses the new name. `t_c_idx` belongs to no index here, so dropping it changes nothing.
test.each([
  [
    'postgres',
    'ALTER TABLE t DROP CONSTRAINT t_pkey, DROP CONSTRAINT t_b_key, DROP CONSTRAINT t_b_c_fkey',
    ['c > 0', 'named'],
  ],
  ['postgres', 'ALTER TABLE t DROP CONSTRAINT t_c_check; DROP INDEX CONCURRENTLY IF EXISTS named', ['a', 'b', 'b,c']],
  [
    'postgres',
    'ALTER TABLE t RENAME CONSTRAINT t_pkey TO k; ALTER TABLE t DROP CONSTRAINT k; ALTER INDEX named RENAME TO i',
    ['b', 'b,c', 'c > 0', 'i'],
  ],
  [
    'postgres',
    'ALTER INDEX t_pkey RENAME TO k; ALTER TABLE t DROP CONSTRAINT k; DROP INDEX t_c_idx',
    ['b', 'b,c', 'c > 0', 'named'],
  ],
  ['mysql', 'ALTER TABLE t DROP INDEX b', ['a', 'b,c', 'c > 0', 'named']],
  ['oracle', 'ALTER TABLE t DROP PRIMARY KEY; ALTER INDEX named RENAME TO i', ['b', 'b,c', 'c > 0', 'i']],
  [
    'db2',
    'ALTER TABLE t ADD CONSTRAINT u UNIQUE (c); ALTER TABLE t DROP UNIQUE u',
    ['a', 'b', 'b,c', 'c > 0', 'named'],
  ],
  ['oracle', 'ALTER TABLE t DROP UNIQUE (B)', ['a', 'b,c', 'c > 0', 'named']],
  ['db2', 'RENAME INDEX named TO i; DROP INDEX i', ['a', 'b', 'b,c', 'c > 0']],
  ['mysql', 'ALTER TABLE t DROP FOREIGN KEY t_ibfk_1, RENAME INDEX named TO i', ['a', 'b', 'c > 0', 'i']],
  ['mssql', "EXEC sp_rename 't.named', 'i', 'INDEX'", ['a', 'b', 'b,c', 'c > 0', 'i']],
])('%s: %s finds what it means', async (dialect, changes, left) => {
  const { tableList, relationships, indexes } = await parse(
    dialect,
    `CREATE TABLE t (a int PRIMARY KEY, b int UNIQUE, c int CHECK (c > 0), FOREIGN KEY (b, c) REFERENCES u (b, c));
     CREATE INDEX named ON t (b); ${changes};`,
  );
  const { data, tableContent } = tableList[0]!;
  const { primaryKey = [], uniqueKey = [], chkConstr = [] } = data;
  // Some dialects list indexes by themselves and others within the table. What isn't a record,
  // such as a missing `Indxs`, is filtered out.
  const listed = [data['Indxs']].flat().filter(isRecord);
  // The order is fixed: columns that are keys by themselves, keys of several columns, foreign
  // keys, checks and then indexes. The expected lists follow it, so `b,c` comes from the foreign
  // key.
  expect([
    ...tableContent.rows.filter((row) => row['primaryKey'] || row['unique']).map(({ name }) => name),
    ...primaryKey.map((key) => key.compositePrimaryKey.join()),
    ...uniqueKey.map((key) => key.compositeUniqueKey.join()),
    ...relationships.map(({ childFieldNames }) => childFieldNames.join()),
    ...chkConstr.map((check) => check['constrExpression']),
    ...[...indexes.map((index) => index.data), ...listed].map((index) => index['indxName']),
  ]).toEqual(left);
});

// Each block makes the same table `b`, whose defaults hold a semicolon that ends nothing. Within
// EXECUTE, doubled quotes have to become single ones first. The `drop table b` in a comment
// doesn't count, and the ALTER whose text depends on a variable is passed over in silence.
test.each([
  [
    'postgres',
    `DO $$ BEGIN
       IF NOT EXISTS (SELECT 1 FROM done WHERE id = ';') THEN CREATE TABLE b (t text DEFAULT 'x;y'); END IF; -- ; drop table b;
       EXECUTE 'ALTER TABLE b ADD u text DEFAULT ''z'''; EXECUTE 'ALTER TABLE b ADD ' || name;
     EXCEPTION WHEN duplicate_object THEN null; END $$`,
  ],
  [
    'oracle',
    "BEGIN EXECUTE IMMEDIATE 'CREATE TABLE b (t CHAR(3) DEFAULT ''x;y'', u CHAR(1) DEFAULT ''z'')'; END;\n/\n",
  ],
  ['db2', "BEGIN EXECUTE IMMEDIATE 'CREATE TABLE b (t CHAR(3) DEFAULT ''x;y'', u CHAR(1) DEFAULT ''z'')'; END"],
  [
    'mysql',
    `\nDELIMITER //\nCREATE PROCEDURE p() BEGIN CREATE TABLE b (t CHAR(3) DEFAULT 'x;y', u CHAR(1) DEFAULT 'z'); END //
DELIMITER ;\nCALL p()`,
  ],
])('%s: a block changes tables, too', async (dialect, block) => {
  const { tableList, warnings } = await parse(dialect, `CREATE TABLE a (a int); ${block};`);
  // Quotes around a default are removed, since only the text matters here. Column `a` has no
  // default and gives an empty string.
  const defaults = tableList.flatMap(({ tableContent }) => tableContent.rows.map((row) => row['default']));
  expect([defaults.map((text) => String(text ?? '').replaceAll("'", '')), warnings]).toEqual([['', 'x;y', 'z'], []]);
});

test.each(['DROP TABLE t IF EXISTS @', 'CREATE COLLECTION c @', 'SET SOMETHING ELSE @'])(
  'db2: the tables stay where this is no statement of its own: %s',
  async (statement) => {
    // The `@` ends each statement without being declared. The one table must be read whatever
    // comes before it.
    expect((await parse('db2', `${statement}\nCREATE TABLE u (a int) @\n`)).tableList).toHaveLength(1);
  },
);

test('a table that can not be read is left out beside others, and refused alone', async () => {
  const unread = 'CREATE TABLE s.odd NUMBER; ';
  const { tableList, warnings } = await parse('oracle', `${unread}CREATE TABLE t (a NUMBER);`);
  // The warning gives the table's name with its schema, and `skipped` tells that a whole table is
  // missing, not just a clause or a statement.
  expect([tableList.length, warnings]).toEqual([
    1,
    [{ message: expect.stringContaining('Table s.odd is left out'), place: { line: 1 }, skipped: 'table' }],
  ]);
  // Without another table, the same text is refused, and the message quotes the word that doesn't
  // fit.
  await expect(parse('oracle', unread)).rejects.toThrow('NUMBER');
});

test('comments on constraints and indexes arrive with them', async () => {
  // Both comments come after what they describe and name it with its schema, the constraint by its
  // table and the index by itself.
  const { tableList, indexes } = await parse(
    'postgres',
    `CREATE TABLE s.t (a int CONSTRAINT c CHECK (a > 0)); CREATE INDEX i ON s.t (a);
     COMMENT ON CONSTRAINT c ON s.t IS 'positive'; COMMENT ON INDEX s.i IS 'fast';`,
  );
  expect(tableList).toMatchObject([{ data: { chkConstr: [{ constrDescription: 'positive' }] } }]);
  expect(indexes).toMatchObject([{ data: { indxDescription: 'fast' } }]);
});

test('PostgreSQL: names of constraints and indexes have no quotes, wherever they are written', async () => {
  // Three constraints are named within a single column, and the index in a statement of its own.
  // All four names must lose their quotes, or later statements would look for them in vain.
  const { tableList, relationships, indexes } = await parse(
    'postgres',
    `CREATE TABLE t (a int CONSTRAINT "PK" PRIMARY KEY CONSTRAINT "CK" CHECK (a > 0) CONSTRAINT "FK" REFERENCES p);
     CREATE INDEX "IX" ON t (a);`,
  );
  expect(tableList).toMatchObject([
    {
      data: { chkConstr: [{ chkConstrName: 'CK' }] },
      tableContent: { rows: [{ primaryKeyOptions: [{ constraintName: 'PK' }] }] },
    },
  ]);
  expect(relationships).toMatchObject([{ name: { constraintName: 'FK' } }]);
  expect(indexes).toMatchObject([{ data: { indxName: 'IX' } }]);
});

test.each(['postgres', 'oracle', 'mysql', 'mssql'])(
  '%s: of two indexes with one name, the later one holds, and that is said',
  async (dialect) => {
    const indexes = ['i ON t (a)', 'i ON t (b)', 'j ON t (a)', 'j ON t (a)'].map((each) => `CREATE INDEX ${each};`);
    const { warnings } = await parse(dialect, `CREATE TABLE t (a int, b int); ${indexes.join(' ')}`);
    // Only `i` is reported, because its two versions are on different columns. The second `j` is
    // the same as the first, so nothing is lost.
    expect(warnings).toEqual([{ message: 'Index "i" of "t" is created twice: the later one holds.' }]);
  },
);
