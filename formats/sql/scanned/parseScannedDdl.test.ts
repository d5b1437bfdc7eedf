/*
 * Runs short DDL scripts of several dialects through `parseDdl` and compares the finished model:
 * tables, columns, options, keys, indexes, routines, schemas and warnings. Tables of cases cover
 * single statements and columns, while the separate tests follow scripts whose later statements
 * depend on earlier ones. Most expectations use `toMatchObject`, which ignores properties that
 * aren't listed but still requires arrays to have the same length. An extra row, table or index
 * therefore fails a test, an extra property doesn't.
 */
import { expect, test } from 'vitest';
import { parseDdl } from '../parseDdl.ts';
import { dialectTable } from './dialects/dialectTable.ts';

const parse = (typeOfDb: string, ddl: string) => parseDdl({ typeOfDb, ddl });

/**
 * Wraps one column definition in a table `t` and gives back the first row of the first table. If
 * no table or row was read, the result is undefined, which then fails the comparison in the test.
 */
const readRow = async (dialect: string, column: string) =>
  (await parse(dialect, `CREATE TABLE t (${column})`)).tableList[0]?.tableContent.rows[0];

test.each([
  [
    'mysql',
    "CREATE TABLE `a;b` (c int COMMENT 'x; \\' -- y'); # CREATE TABLE no (c int);\nCREATE TABLE d (`e)` int)",
    ['a;b', 'd'],
  ],
  ['mysql', '/*!50001 CREATE TABLE a (b int) */; /* CREATE TABLE no (c int); */', ['a']],
  [
    'mysql',
    'DELIMITER $$\nCREATE PROCEDURE p() BEGIN CREATE TABLE no (a int); END$$\nDELIMITER ;\nCREATE TABLE a (b int);',
    ['a'],
  ],
  [
    'mysql',
    'CREATE PROCEDURE p() BEGIN IF 1 THEN SELECT CASE 1 WHEN 1 THEN 1 END; END IF; CREATE TABLE no (a int); END; CREATE TABLE a (b int)',
    ['a'],
  ],
  [
    'mssql',
    "PRINT 'C:\\'\nIF NOT EXISTS (SELECT 1) BEGIN CREATE TABLE [a]]b] (c int) END CREATE TABLE d (e int)",
    ['a]b', 'd'],
  ],
  [
    'mssql',
    'CREATE PROC p AS SELECT 1; CREATE TABLE #no (a int);\r\ngo\r\nGRANT CREATE TABLE TO x\r\nCREATE TABLE a (go int)',
    ['a'],
  ],
  [
    'snowflake',
    'CREATE FUNCTION f() RETURNS int AS $$ ; CREATE TABLE no (a int); $$; PUT file://x @s; CREATE TABLE a (b int) // ;',
    ['a'],
  ],
  [
    'teradata',
    '.logon x\nREPLACE MACRO m AS (SELECT 1; CREATE TABLE no (a int);); CREATE SET TABLE a, NO FALLBACK (b int);',
    ['a'],
  ],
])('%s ends statements only where nothing is open: %s', async (dialect, ddl, names) => {
  // The whole list is compared in order, so a table `no` that slips through fails the test just as
  // a missing table does.
  expect((await parse(dialect, ddl)).tableList.map(({ tableName }) => tableName)).toEqual(names);
});

// Each case gives only the properties that its syntax decides. Sizes with a unit are multiplied
// out: `CLOB(2K)` is 2 * 1024 = 2048, and `CLOB(5 K)` with a space is 5 * 1024 = 5120. Brackets
// around a default go away, so `((0))` becomes `0`. A missing size may be filled in, as with 256
// for `character varying` in Redshift. The same syntax can differ by dialect: the brackets behind
// `XML` hold a length in Teradata and a schema collection in SQL Server. Words such as `index` and
// `key` must still work as column names.
test.each([
  [
    'mysql',
    'a DECIMAL(10,2) UNSIGNED ZEROFILL NOT NULL DEFAULT -1.5',
    { precision: 10, scale: 2, signed: false, zerofill: true, required: true, default: '-1.5' },
  ],
  [
    'mysql',
    "a ENUM('x','it''s') CHARACTER SET utf8 COLLATE utf8_bin",
    { enum: ['x', "it's"], characterSet: 'utf8', collation: 'utf8_bin' },
  ],
  [
    'mysql',
    'a timestamp(3) DEFAULT now(3) ON UPDATE now(3) COMMENT "b"',
    { fractSecPrecision: 3, default: 'now(3)', description: 'b' },
  ],
  ['mssql', '[a] [varchar](MAX) SPARSE NULL', { type: 'varchar', hasMaxLength: true, sparse: true, required: false }],
  [
    'mssql',
    'a int IDENTITY(5, 2) NOT FOR REPLICATION CONSTRAINT d DEFAULT ((0))',
    { identity: { start_num: 5, step_num: 2 }, default: '0', defaultConstraintName: 'd' },
  ],
  ['mssql', 'a timestamp', { type: 'rowversion' }],
  ['mssql', 'a AS b * (c + 1) PERSISTED', { type: 'decimal', scale: 6, expression: 'b * (c + 1)', persisted: true }],
  [
    'snowflake',
    'index NUMBER(38,0) AUTOINCREMENT START 3 INCREMENT 4',
    { name: 'index', autoincrement: { start_num: 3, step_num: 4 } },
  ],
  ['snowflake', `"a" STRING COLLATE 'en-US-ci'`, { isCaseSensitive: true, locale: 'en-US', caseSensitivity: 'ci' }],
  [
    'teradata',
    'a INTERVAL DAY(4) TO SECOND(6)',
    { subtype: 'day', precision: 4, toPrecision: 'SECOND', fractSecPrecision: 6 },
  ],
  [
    'teradata',
    'a PERIOD(TIME(3) WITH TIME ZONE)',
    { childValueType: 'time', fractSecPrecision: 3, timezone: 'WITH TIME ZONE' },
  ],
  [
    'teradata',
    'a CLOB(2K) CHARACTER SET latin NOT CASESPECIFIC',
    { length: 2048, characterSet: 'LATIN', caseSpecific: false },
  ],
  [
    'redshift',
    'key character varying ENCODE lzo DISTKEY',
    { name: 'key', length: 256, encoding: 'lzo', distKey: true },
  ],
  [
    'hive',
    'a ARRAY<STRUCT<b: MAP<string, int>, c: decimal(5,2)>>',
    { itemType: { properties: { rows: [{ keyType: 'string' }, { name: 'c', scale: 2 }] } } },
  ],
  ['teradata', 'a CLOB(5 K)', { type: 'clob', length: 5120 }],
  ['teradata', 'a XML(20)', { type: 'xml', length: 20 }],
  ['mssql', 'a XML(CONTENT [s].c)', { type: 'xml', XMLconstraint: 'CONTENT', xml_schema_collection: 's.c' }],
  ['mysql', 'a NATIONAL CHARACTER(4)', { type: 'nchar', length: 4, national: true }],
])('%s: the column %s', async (dialect, column, row) => {
  expect(await readRow(dialect, column)).toMatchObject(row);
});

// A length equal to the type's maximum says no more than a missing one, so the column is expected
// without it.
test("Snowflake's largest length is none", async () => {
  expect(await readRow('snowflake', 'a VARCHAR(16777216)')).not.toHaveProperty('length');
  // The same number stays in Redshift, which shows that the dialect decides and not the size of
  // the number.
  expect(await readRow('redshift', 'a VARCHAR(16777216)')).toHaveProperty('length', 16_777_216);
});

// These options stand behind the columns or take their place. A lag of 90 minutes is 1.5 hours and
// is expected as 2 whole hours. In the MariaDB case the inner brackets must be split off, so that
// the partition and its subpartition arrive as two texts. The Redshift case has two options with
// column lists in a row, and `INTERLEAVED` belongs to the second.
test.each([
  [
    'snowflake',
    "CREATE DYNAMIC TABLE t TARGET_LAG = '90 minutes' AS SELECT 1",
    { dynamic: true, targetLagAmount: 2, targetLagTimeSpan: 'hours', asSelect: 'SELECT 1' },
  ],
  ['snowflake', 'CREATE DYNAMIC TABLE t TARGET_LAG = DOWNSTREAM AS SELECT 1', { targetLagDownstream: true }],
  [
    'mysql',
    'CREATE TABLE t (a int) ENGINE=InnoDB PARTITION BY LINEAR KEY ALGORITHM=2 (a) PARTITIONS 4',
    {
      ENGINE: 'InnoDB',
      partitioning: [{ partitionType: 'KEY', LINEAR: true, ALGORITHM: 2, partitioning_columns: 'a', partitions: 4 }],
    },
  ],
  [
    'mariadb',
    'CREATE TABLE t (a int) PARTITION BY SYSTEM_TIME INTERVAL 1 month (PARTITION p HISTORY (SUBPARTITION s))',
    {
      partitioning: [
        {
          interval: 1,
          time_unit: 'MONTH',
          partition_definitions: [
            { partitionDefinition: 'PARTITION p HISTORY', subpartitionDefinition: 'SUBPARTITION s' },
          ],
        },
      ],
    },
  ],
  [
    'hive',
    "CREATE TABLE t (a int) PARTITIONED BY (b date) STORED AS ORC TBLPROPERTIES ('k'='v')",
    {
      compositePartitionKey: ['b'],
      storedAsTable: 'ORC',
      tableProperties: [{ tablePropKey: 'k', tablePropValue: 'v' }],
    },
  ],
  [
    'redshift',
    'CREATE TABLE t (a int) DISTKEY(a) INTERLEAVED SORTKEY(a)',
    { distKey: ['a'], sortStyle: 'INTERLEAVED', sortKey: ['a'] },
  ],
])('%s: the options of %s', async (dialect, ddl, data) => {
  expect((await parse(dialect, ddl)).tableList[0]?.data).toMatchObject(data);
});

// The result type has no closing sign of its own, so it ends where a known option begins. If
// `API_INTEGRATION` weren't recognised as one, the type in the Snowflake case would run on up to
// `AS` instead of being just `int`.
test.each([
  ['redshift', 'CREATE PROCEDURE p () NONATOMIC SECURITY DEFINER AS $$ BEGIN END $$', { securityMode: 'DEFINER' }],
  [
    'snowflake',
    'CREATE PROCEDURE p () RETURNS int API_INTEGRATION = i MAX_BATCH_ROWS = 3 AS $$ 1 $$',
    { returnType: 'int' },
  ],
])('%s: the options of a routine: %s', async (dialect, ddl, data) => {
  // The array around the expected data also requires that exactly one procedure was read.
  expect((await parse(dialect, ddl)).procedures).toMatchObject([data]);
});

// The word `date` is a column, a type and the name of a key here, so only its position can tell
// which is meant.
test('keys without a name stay apart, and indexes keep their options', async () => {
  const { tableList, indexes, relationships } = await parse(
    'mysql',
    `CREATE TABLE t (a int, b int, date date, d text, UNIQUE (a, b), UNIQUE (date, d(9)), KEY date (date DESC),
       FULLTEXT KEY f (d), FOREIGN KEY (a) REFERENCES p (x) ON DELETE SET NULL, FOREIGN KEY (a) REFERENCES P (x));
     CREATE UNIQUE INDEX i USING BTREE ON t (a, (b + 1)) USING HASH WAIT 5`,
  );
  // Two keys without a name must not be merged into one of four columns. The prefix length in
  // `d(9)` isn't part of the column's name.
  expect(tableList[0]?.data.uniqueKey?.map((key) => key.compositeUniqueKey)).toEqual([
    ['a', 'b'],
    ['date', 'd'],
  ]);
  // Both foreign keys lead from `a` to the same column, as `p` and `P` differ only in case. One
  // relationship is expected, with the `ON DELETE` of the first.
  expect(relationships).toMatchObject([{ relationshipInfo: { relationshipOnDelete: 'SET NULL' } }]);
  // The keys inside the table come first, then the index of its own statement. That one names a
  // method twice, and the later `HASH` wins over `BTREE`. The brackets around `b + 1` mark it as
  // an expression and aren't kept.
  expect(indexes.map(({ data }) => data)).toMatchObject([
    { indxName: 'date', indxKey: [{ name: 'date', type: 'descending' }] },
    { indxName: 'f', indexType: 'FULLTEXT' },
    {
      unique: true,
      indexCategory: 'HASH',
      waitValue: 5,
      indxKey: [{ name: 'a' }, { name: 'b + 1', isExpression: true }],
    },
  ]);
});

// Without a comma the constraint looks like a part of column `b`. Its own list of columns shows
// that it belongs to the table.
test('SQL Server needs no comma before the key of a table', async () => {
  const { tableList } = await parse('mssql', 'CREATE TABLE t (a int, b int CONSTRAINT k PRIMARY KEY CLUSTERED (a, b))');
  expect(tableList[0]?.data.primaryKey).toMatchObject([{ constraintName: 'k', compositePrimaryKey: ['a', 'b'] }]);
});

// The statements build on each other: the key is declared on `a`, which `CHANGE` renames to `id`,
// and the last statement renames the table itself. The table names no schema and gets `s` from
// `USE`.
test('later statements change a table, and its key follows a renamed column', async () => {
  const { tableList } = await parse(
    'mysql',
    `USE s; CREATE TABLE t (a int PRIMARY KEY, b char(3) NOT NULL, c int);
     ALTER TABLE t CHANGE a id bigint, MODIFY b text, DROP COLUMN c, ADD d int AFTER b, COMMENT = 'new'; RENAME TABLE t TO u`,
  );
  // `MODIFY b text` replaces the whole definition, so the earlier `NOT NULL` must be gone. Column
  // `c` is dropped and `d` follows `b`, which leaves three rows.
  expect(tableList).toMatchObject([
    {
      schemaName: 's',
      tableName: 'u',
      data: { description: 'new', primaryKey: [{ compositePrimaryKey: ['id'] }] },
      tableContent: {
        rows: [{ name: 'id', type: 'bigint' }, expect.not.objectContaining({ required: true }), { name: 'd' }],
      },
    },
  ]);
});

// The brackets are nested three deep. `DATA_COMPRESSION` stands behind the ledger's brackets and
// must still be read as an option of the table.
test('a ledger of SQL Server has a view, whose columns may have other names', async () => {
  const { tableList } = await parse(
    'mssql',
    `CREATE TABLE t (a int) WITH (LEDGER = ON (
       LEDGER_VIEW = [dbo].[changes] (TRANSACTION_ID_COLUMN_NAME = [tx], OPERATION_TYPE_COLUMN_NAME = kind),
       APPEND_ONLY = ON), DATA_COMPRESSION = PAGE)`,
  );
  expect(tableList[0]?.data).toMatchObject({
    ledger: true,
    ledger_view: 'dbo.changes',
    transaction_id_column_name: 'tx',
    operation_type_id_column_name: 'kind',
    append_only: true,
    DATA_COMPRESSION: 'PAGE',
  });
});

// No semicolon or `GO` separates these statements, so each ends where the next verb begins. The
// table is created as `t` and later called `dbo.t`, which only match through the default schema.
test('SQL Server adds defaults, keys and descriptions afterwards', async () => {
  const { tableList, indexes } = await parse(
    'mssql',
    `CREATE TABLE t (a int, b int)
     ALTER TABLE dbo.t WITH CHECK ADD CONSTRAINT k PRIMARY KEY NONCLUSTERED (a DESC), DEFAULT (1) FOR b
     CREATE INDEX i ON t (a) INCLUDE (b) WHERE b > 0 WITH (FILLFACTOR = 80) ON [PRIMARY]
     EXEC sys.sp_addextendedproperty @name=N'MS_Description', @value=N'why', @level0type=N'SCHEMA', @level0name=N'dbo',
       @level1type=N'TABLE', @level1name=N't', @level2type=N'COLUMN', @level2name=N'b'`,
  );
  // The empty object stands for column `a`, about which nothing is claimed. It keeps the
  // expectation for `b` at the second place.
  expect(tableList[0]).toMatchObject({
    data: { primaryKey: [{ constraintName: 'k', clustered: false, descending: ['a'] }] },
    tableContent: { rows: [{}, { default: '1', description: 'why' }] },
  });
  expect(indexes[0]?.data).toMatchObject({ indxInclude: ['b'], indxFilterExpression: 'b > 0', FILLFACTOR: 80 });
});

test("a schema's objects arrive without their secrets", async () => {
  const parsed = await parse(
    'snowflake',
    `USE SCHEMA d.s; CREATE STAGE g URL='s3://x' CREDENTIALS=(AWS_SECRET_KEY='hush'); CREATE USER u PASSWORD='hush';
     CREATE FILE FORMAT f TYPE=json STRIP_OUTER_ARRAY=TRUE NULL_IF=('a','b'); ALTER SCHEMA s SET TAG t = 'v';
     CREATE PROCEDURE p(a int) RETURNS int LANGUAGE SQL AS $$ x; $$; CREATE TABLE other.s.t (a int)`,
  );
  // The search covers the complete result as text, so a password that turned up in a warning or an
  // unexpected property would be found, too.
  expect(JSON.stringify(parsed)).not.toContain('hush');
  // The script works in `d.s`, so the plain name `s` belongs to database `d`. The table in the
  // equally named schema of another database therefore gets the longer name `other.s`.
  expect(parsed).toMatchObject({
    tableList: [{ schemaName: 'other.s' }],
    procedures: [{ schemaName: 's', name: 'p', args: 'a int', returnType: 'int', language: 'sql', body: ' x; ' }],
    schemas: [
      {
        name: 's',
        data: {
          databaseName: 'd',
          stages: [{ name: 'g', url: 's3://x' }],
          schemaTags: [{ tagName: 't', tagValue: 'v' }],
          fileFormats: [
            {
              type: 'JSON',
              formatTypeOptions: { STRIP_OUTER_ARRAY: true, NULL_IF: [{ NULL_IF_item: 'a' }, { NULL_IF_item: 'b' }] },
            },
          ],
        },
      },
    ],
  });
});

test('a bracket that stays open costs only its statement, and is named', async () => {
  const { tableList, warnings } = await parse('mysql', '\nCREATE TABLE t (a int; CREATE TABLE u (b int)');
  expect(tableList).toHaveLength(2);
  expect(warnings).toMatchObject([{ place: { line: 2 } }]);
});

// A reading that goes back over a text would take hours here, not a second.
test.each(['a ', '(', ',', 'a.', '1', '$', "''", 'ARRAY<', 'go ', '-'])(
  'a long run of "%s" hangs no dialect',
  async (piece) => {
    // The text is about 200,000 characters long for each piece: `a ` is repeated 100,000 times,
    // and `repeat` cuts the fraction for `ARRAY<` to 33,333. Its outer bracket is never closed
    // either. A dialect may reject the text with a `DdlParsingError`, but any other error, such as
    // an overflowing stack, fails the test.
    const ddl = `CREATE TABLE t (a int DEFAULT ${piece.repeat(200_000 / piece.length)}`;
    for (const dialect of dialectTable.keys())
      await parse(dialect, ddl).catch((error: Error) => expect(error.name).toBe('DdlParsingError'));
  },
);

// In Snowflake a new name with a schema moves the table. SQL Server may put the class `OBJECT::`
// before the name, which isn't part of the path.
test.each([
  ['mssql', 'ALTER SCHEMA crm TRANSFER OBJECT::s.t'],
  ['mssql', 'ALTER SCHEMA crm TRANSFER s.t'],
  ['snowflake', 'ALTER TABLE s.t RENAME TO crm.t'],
  ['redshift', 'ALTER TABLE s.t SET SCHEMA crm'],
])('%s moves a table to another schema: %s', async (dialect, statement) => {
  const { tableList } = await parse(dialect, `CREATE TABLE s.t (a int);\n${statement};`);
  // Exactly one table may remain, so a move that left `s.t` behind would fail.
  expect(tableList.map(({ schemaName, tableName }) => `${schemaName}.${tableName}`)).toEqual(['crm.t']);
});

test('mssql takes descriptions away', async () => {
  // These arguments are given by position. They follow the text when a description is added, but
  // directly follow the property's name when it is dropped, as there is no text then.
  const place = "N'SCHEMA', N's', N'TABLE', N't'";
  const { tableList } = await parse(
    'mssql',
    `CREATE TABLE s.t (a int)
GO
EXEC sp_addextendedproperty N'MS_Description', N'old', ${place}
GO
EXEC sp_dropextendedproperty N'MS_Description', ${place}`,
  );
  expect(tableList[0]?.data['description']).toBe('');
});

// The values reach the call only through `SET`. One is a text with a doubled quote, the other the
// result of `SCHEMA_NAME()`, which must lead to the schema of a table created without one.
test('SQL Server: a migration comments through variables', async () => {
  const { tableList } = await parse(
    'mssql',
    `CREATE TABLE [T] ([A] int); DECLARE @s sysname; SET @s = SCHEMA_NAME(); DECLARE @d sql_variant; SET @d = N'it''s';
     EXEC sp_addextendedproperty 'MS_Description', @d, 'SCHEMA', @s, 'TABLE', N'T';`,
  );
  expect(tableList).toMatchObject([{ data: { description: "it's" } }]);
});
