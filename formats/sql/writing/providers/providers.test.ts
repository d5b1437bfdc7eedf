/*
 * Turns small models into scripts for SQL Server, Synapse, Snowflake and Redshift, and compares
 * these with the expected text. A test describes just the part of a table it is about; `write`
 * puts that into a model and asks writeDdl for the script, and `writeColumn` cuts one column's
 * definition out of it. Unless a test brings its own columns, the table has two that are active
 * and one that is off, so that the handling of deactivated parts shows everywhere. Whole scripts
 * are compared where order and layout matter, and fragments where one clause does.
 */
import { describe, expect, test } from 'vitest';
import type { Model } from '../../../../model/model.ts';
import { writeDdl } from '../../../../testing/exampleDdl.ts';

/**
 * The name is the id too, so that keys and relationships can point to a column by its name. `more`
 * comes last and may replace the type: `{ type: 'date' }` wins over `string`.
 */
const column = (name: string, childType: string, more = {}) => ({ id: name, name, type: 'string', childType, ...more });
/**
 * A key refers to a column by id, and the order given is the order written: `keys('b', 'c')`
 * becomes `[{ keyId: 'b' }, { keyId: 'c' }]`.
 */
const keys = (...names: readonly string[]) => names.map((keyId) => ({ keyId }));
const off = { isActivated: false };
/**
 * Since `c` is off, anything that names it has to be commented out or dropped, without leaving a
 * stray comma behind.
 */
const abc = [column('a', 'int'), column('b', 'int'), column('c', 'int', off)];

/** The script of a model with the table `t`, in no schema. */
const write = (format: string, table: object, more: object = {}): Promise<string> => {
  // The table is spread last, so its `properties` replace `abc`, and a `bucketId` moves it into a
  // schema.
  const collections = [{ id: 't', collectionName: 't', properties: abc, ...table }];
  // `more` can replace even `collections`, which the tests with several tables rely on; their
  // `table` argument then has no effect.
  return writeDdl({ id: 'model', appTarget: 'PLAINSQL', modelName: '', collections, ...more } as Model, { format });
};

/**
 * Takes the first line that starts with a tab, skips the name up to a space, and returns the rest
 * of that line. A definition that goes on behind a line break is therefore cut there, as in the
 * case with `C:\`. Without such a line the result is undefined.
 */
const writeColumn = async (format: string, childType: string, more: object): Promise<string | undefined> =>
  /^\t\S+ (.*)/m.exec(await write(format, { properties: [column('a', childType, more)] }))?.[1];

// Empty options count as absent, but a precision of 0 is kept: `TIME(0)`. What exceeds the
// server's limits is brought within them: a VARCHAR of 8001 becomes MAX, and of precision 65 with
// scale 30 remains 38 with 10, while a scale of 2 stays. A default that the database can't take
// turns into a comment with the reason. A type or default that contains SQL ends up as one quoted
// name or text. For bytes, `né` becomes `0x6ec3a9`, since é takes two bytes in UTF-8.
test.each([
  ['mssql', 'decimal', { precision: '', scale: '', identity: { identitySeed: '', identityIncrement: 0 } }, 'DECIMAL'],
  [
    'mssql',
    'int',
    { identity: { identitySeed: 0, identityIncrement: -1 }, primaryKey: true },
    'INT IDENTITY(0, -1) PRIMARY KEY',
  ],
  ['mssql', 'time', { precision: 0 }, 'TIME(0)'],
  ['mssql', 'json', { type: 'jsonObject' }, 'NVARCHAR(MAX)'],
  ['mssql', 'nvarchar', { type: 'jsonObject', length: 9 }, 'NVARCHAR(MAX)'],
  ['mssql', 'decimal', { scale: 2 }, 'DECIMAL(18,2)'],
  ['mssql', 'varchar', { default: 'C:\\\nb' }, "VARCHAR(8000) DEFAULT N'C:\\\\"],
  ['mssql', 'int) DROP TABLE t --', {}, '[int) DROP TABLE t --]'],
  ['mssql', 'xml', { XMLconstraint: 'CONTENT', xml_schema_collection: 'hr.[a.b]' }, 'XML(CONTENT [hr].[a.b])'],
  [
    'mssql',
    'char',
    { length: '2) --', sparse: true, maskedWithFunction: "f(')" },
    "CHAR SPARSE MASKED WITH (FUNCTION='f('')')",
  ],
  [
    'mssql',
    'int',
    { encryption: { COLUMN_ENCRYPTION_KEY: 'k', ENCRYPTION_TYPE: 'deterministic' } },
    "INT ENCRYPTED WITH (COLUMN_ENCRYPTION_KEY = [k], ENCRYPTION_TYPE = DETERMINISTIC, ALGORITHM = 'AEAD_AES_256_CBC_HMAC_SHA_256')",
  ],
  ['snowflake', 'date', { type: 'date', default: '2024-01-01' }, "DATE DEFAULT '2024-01-01'::DATE"],
  ['snowflake', 'date', { type: 'date', default: 'getdate()' }, 'DATE DEFAULT getdate()::DATE'],
  [
    'snowflake',
    'timestamp_ntz',
    { type: 'date', default: 'now()' },
    'TIMESTAMP_NTZ DEFAULT CURRENT_TIMESTAMP::TIMESTAMP_NTZ',
  ],
  ['snowflake', 'varchar', { default: 'now()' }, 'VARCHAR DEFAULT CURRENT_TIMESTAMP::VARCHAR'],
  ['snowflake', 'binary', { type: 'binary', default: "''" }, "BINARY /* No DEFAULT '': the database refuses it. */"],
  ...['mssql', 'snowflake', 'redshift'].map((format): [string, string, object, string] => [
    format,
    'int',
    { default: "nextval('lot')" },
    "INT /* No DEFAULT nextval('lot'): the database has no nextval. */",
  ]),
  ['mssql', 'int', { default: 'a * 2' }, 'INT /* No DEFAULT a * 2: the database refuses it. */'],
  ['mssql', 'varchar', { length: 8001 }, 'VARCHAR(MAX)'],
  ['mssql', 'nchar', { length: 4001 }, 'NVARCHAR(MAX)'],
  ['mssql', 'decimal', { precision: 65, scale: 30 }, 'DECIMAL(38,10)'],
  ['mssql', 'decimal', { precision: 40, scale: 2 }, 'DECIMAL(38,2)'],
  ['mssql', 'datetime2', { precision: 9 }, 'DATETIME2(7)'],
  ['redshift', 'varchar', { length: 70_000 }, 'VARCHAR(MAX)'],
  ['mssql', 'varbinary', { type: 'binary', length: 9, default: "''" }, 'VARBINARY(9) DEFAULT 0x'],
  ['mssql', 'varbinary', { type: 'binary', length: 9, default: 'né' }, 'VARBINARY(9) DEFAULT 0x6ec3a9'],
  ['snowflake', 'number', { precision: '', scale: '' }, 'NUMBER'],
  [
    'snowflake',
    'decimal',
    { precision: 10, scale: 2, autoincrement: { start_num: 0, step_num: 2 } },
    'DECIMAL(10,2) AUTOINCREMENT START 0 INCREMENT 2',
  ],
  ['snowflake', 'varchar', { length: 0, identity: { identitySeed: 1 } }, 'VARCHAR'],
  ['snowflake', 'int', { identity: { start: 0 } }, 'INT IDENTITY START 0'],
  ['snowflake', 'int', { identity: { step: 5 } }, 'INT IDENTITY INCREMENT 5'],
  ['snowflake', 'number', { precision: 10 }, 'NUMBER(10,0)'],
  ['snowflake', 'decfloat', { type: 'numeric' }, 'DECFLOAT'],
  ['snowflake', 'int', { default: 'f([1)); DROP TABLE t; --])' }, "INT DEFAULT 'f([1)); DROP TABLE t; --])'::INT"],
  ['redshift', 'timestamp with time zone', { type: 'date' }, 'TIMESTAMPTZ'],
  ['snowflake', 'datetime2', { precision: 3 }, 'TIMESTAMP_NTZ(3)'],
  ['snowflake', 'time', { precision: 3 }, 'TIME(3)'],
  ['snowflake', 'binary', { length: 16 }, 'BINARY(16)'],
  ['snowflake', 'bit', { type: 'boolean', default: false }, 'BOOLEAN DEFAULT FALSE'],
  ['snowflake', 'nvarchar', { length: 9, default: "a\\' b" }, "VARCHAR(9) DEFAULT 'a\\\\'' b'"],
  ['redshift', 'varbinary', { length: 8, encoding: 'lzo' }, 'VARBYTE(8) ENCODE LZO'],
  ['redshift', 'tinyint', { identity: { identitySeed: 1, identityIncrement: 1 } }, 'INT IDENTITY(1, 1)'],
])('%s: a column of type %s with %j', async (format, childType, more, written) => {
  // The whole rest of the line has to match, so an option too many fails as much as a missing one.
  expect(await writeColumn(format, childType, more)).toBe(written);
});

describe('SQL Server', () => {
  test('of two options that exclude each other, only one is written', async () => {
    // Each column has two settings that can't stand together. The identity wins over the default,
    // NOT NULL and the default both win over SPARSE, and the expression wins over the default with
    // its constraint name. The clustered index `i` makes the primary key nonclustered, and `j`
    // loses IGNORE_DUP_KEY because it isn't unique.
    const table = {
      temporal: true,
      properties: [
        column('a', 'int', { identity: { identitySeed: 1, identityIncrement: 1 }, default: 5 }),
        column('b', 'int', { sparse: true, required: true }),
        column('c', 'int', { sparse: true, default: 5 }),
        column('d', 'int', { expression: 'a * 2', default: 5, defaultConstraintName: 'df' }),
        column('e', 'int', { primaryKey: true }),
      ],
      Indxs: [
        { indxName: 'i', clusteredIndx: true, indxKey: keys('a') },
        { indxName: 'j', uniqueIndx: false, IGNORE_DUP_KEY: true, indxKey: keys('a') },
      ],
    };
    // The id differs from the name here, so the index key `va` only becomes `[a]` if it is looked
    // up among the columns of the view.
    const shown = [{ id: 'va', name: 'a' }];
    const Indxs = [{ indxName: 'k', indxKey: keys('va') }];
    const views = [{ id: 'v', name: 'v', selectStatement: 'SELECT a FROM t', properties: shown, Indxs }];
    // The view isn't bound to its tables, so its index can't be created. It stays in the script as
    // a comment that gives the reason, with its GO commented out too.
    expect(await write('mssql', table, { views })).toBe(`\
SET QUOTED_IDENTIFIER ON
GO

CREATE TABLE [t] (
	[a] INT IDENTITY(1, 1),
	[b] INT NOT NULL,
	[c] INT DEFAULT 5,
	[d] AS (a * 2),
	[e] INT PRIMARY KEY NONCLUSTERED
)
GO

CREATE CLUSTERED INDEX [i] ON [t] ([a])
GO
CREATE INDEX [j] ON [t] ([a])
GO

CREATE VIEW [v]
AS SELECT a FROM t
GO

-- Only a view with SCHEMABINDING can have an index:
-- CREATE INDEX [k] ON [v] ([a])
-- GO`);
  });

  // Nobody asks for a clustered index here. In `v`, the unique `j` has to overtake `i`, because
  // the server accepts other indexes on a view only after a unique clustered one. `w` has no
  // unique index to start with, so `k` is a comment.
  test('the first index of a materialized view is unique and clustered', async () => {
    const shown = [{ id: 'va', name: 'a' }];
    const createView = (id: string, ...Indxs: readonly object[]) => {
      const selectStatement = 'SELECT a FROM dbo.t';
      return { id, name: id, materialized: true, selectStatement, properties: shown, Indxs };
    };
    const index = (indxName: string, more: object = {}) => ({ indxName, indxKey: keys('va'), ...more });
    const views = [createView('v', index('i'), index('j', { uniqueIndx: true })), createView('w', index('k'))];
    const script = await write('mssql', { properties: [column('a', 'int')] }, { views });
    // The pattern picks the lines about indexes from the whole script, so the comparison covers
    // their order and the reason above `k`.
    expect(script.match(/^.*INDEX.*$|^.*first index.*$/gm)).toEqual([
      'CREATE UNIQUE CLUSTERED INDEX [j] ON [v] ([a])',
      'CREATE INDEX [i] ON [v] ([a])',
      '-- The first index of a view has to be unique:',
      '-- CREATE INDEX [k] ON [w] ([a])',
    ]);
  });

  test('a materialized view names the schema of each table', async () => {
    // Binding to a schema demands names of two parts. `Old`, `t` and `[u v]` get `[dbo]`, even
    // within the CTE and behind JOIN. What must stay as it is: `s.t`, which has a schema, the CTE
    // `w`, the aliases, and the words `from t` inside a text.
    const selectStatement =
      "WITH w AS (SELECT a FROM Old) SELECT t.a, 'from t' AS b FROM t JOIN [u v] x ON x.a = t.a JOIN (SELECT a FROM s.t) y ON y.a = t.a, w";
    const view = { id: 'v', name: 'v', materialized: true, selectStatement };
    expect(await write('mssql', { properties: [column('a', 'int')] }, { views: [view] })).toContain(
      "WITH w AS (SELECT a FROM [dbo].Old) SELECT t.a, 'from t' AS b FROM [dbo].t JOIN [dbo].[u v] x ON x.a = t.a JOIN (SELECT a FROM s.t) y ON y.a = t.a, w",
    );
  });

  test('a type with columns is one of rows, unless a column has it', async () => {
    // Both definitions have the same columns and differ only in their use. No column has the type
    // `IdList`, so it becomes a table type. `Used` is the type of a column, which can't hold rows,
    // so it becomes an alias of NVARCHAR(MAX).
    const properties = [column('id', 'int', { required: true }), column('note', 'nvarchar', { length: 20 })];
    const list = { id: 'list', name: 'IdList', type: 'document', childType: 'json', properties };
    const used = { ...list, id: 'used', name: 'Used' };
    const reference = { id: 'r', name: 'r', type: 'reference', refType: 'model', ref: 'used' };
    // The last step of the path is the id of the definition, and this is what marks `Used` as
    // used.
    const refIdPath = ['model', 'definitions', 'used'];
    const script = await write(
      'mssql',
      { properties: [{ ...reference, refIdPath }] },
      { definitions: { id: 'definitions', properties: [list, used] } },
    );
    // `Used` comes first although the model lists it second. Splitting at GO gives one batch for
    // each type.
    expect(script.split('\nGO')[0]).toBe('CREATE TYPE [Used] FROM NVARCHAR(MAX)');
    expect(script.split('\nGO')[1]?.trim()).toBe(
      'CREATE TYPE [IdList] AS TABLE (\n\t[id] INT NOT NULL,\n\t[note] NVARCHAR(20)\n)',
    );
  });

  test('a foreign key whose name is made of long ones gets one that the server takes', async () => {
    // The name has 3 + 72 + 7 + 60 + 3 = 145 characters, and SQL Server allows 128.
    const name = `fk_${'parent'.repeat(12)}_id_to_${'child'.repeat(12)}_id`;
    const relationships = [
      {
        id: 'r',
        name,
        parentCollection: 't',
        childCollection: 't',
        parentField: [['t', 'a']],
        childField: [['t', 'b']],
      },
    ];
    // If no constraint is found, `written` is empty and the comparison below shows a length of 0
    // instead of the test breaking off here.
    const [, written = ''] = /CONSTRAINT \[(\w+)\]/.exec(await write('mssql', {}, { relationships })) ?? [];
    // The written name has 127 characters, of which the first 118 are those of the original. The
    // last nine are left open, so the test doesn't depend on how they are made.
    expect([written.length, written.slice(0, 118)]).toEqual([127, name.slice(0, 118)]);
  });

  test('a table without columns is a comment, with the views that read it', async () => {
    const views = [{ id: 'v', name: 'v', selectStatement: 'SELECT * FROM t' }];
    const script = await write('mssql', { properties: [] }, { views });
    // Blank lines and comments are filtered out, and nothing may remain. The view has to be a
    // comment too, since `SELECT * FROM t` would fail without the table.
    expect(script.split('\n').filter((line) => line && !line.startsWith('-- '))).toEqual([]);
  });

  test('what is only created where it is missing', async () => {
    // The named default becomes a statement behind CREATE TABLE. It has to stand inside the same
    // condition, or a second run would try to add it to the existing table.
    const table = {
      bucketId: 's',
      ifNotExist: true,
      properties: [column('a', 'int', { default: 0, defaultConstraintName: 'df' })],
      Indxs: [{ indxName: 'i', indxKey: keys('a') }],
    };
    // The quote in the name `s'` tells names and texts apart: it stays single within brackets, as
    // in `[s'].[t]`, and is doubled inside a text, as in `N'[s''].[t]'`.
    const buckets = [
      {
        id: 's',
        name: "s'",
        databaseName: 'd',
        ifNotExist: true,
        sequences: [
          { name: 'next', start: 0, increment: 5, dataType: 'integer', maxValue: 99, cycle: true, cacheValue: 7 },
        ],
      },
    ];
    // The semicolon at the end of the query is dropped, and its own quotes are doubled, because
    // the whole view becomes a text for EXEC.
    const views = [
      { id: 'v', name: 'v', bucketId: 's', ifNotExist: true, materialized: true, selectStatement: "SELECT 'x' a;" },
    ];
    // Within BEGIN and END, statements end with a semicolon, since a GO there would tear the block
    // apart. CREATE SCHEMA and CREATE VIEW must be the first of their batch, so behind a condition
    // they only work through EXEC.
    expect(await write('mssql', table, { buckets, views })).toMatchInlineSnapshot(`
      "SET QUOTED_IDENTIFIER ON
      GO

      IF NOT EXISTS (SELECT * FROM sys.databases WHERE name = N'd')
      BEGIN
      CREATE DATABASE [d];
      END
      GO
      USE [d]
      GO

      IF NOT EXISTS (SELECT * FROM sys.schemas WHERE name = N's''')
      BEGIN
      EXEC(N'CREATE SCHEMA [s'']');
      END
      GO

      IF NOT EXISTS (SELECT * FROM sys.objects WHERE object_id = OBJECT_ID(N'[s''].[next]'))
      BEGIN
      CREATE SEQUENCE [s'].[next] AS INT START WITH 0 INCREMENT BY 5 MAXVALUE 99 CYCLE CACHE 7;
      END
      GO

      IF NOT EXISTS (SELECT * FROM sys.objects WHERE object_id = OBJECT_ID(N'[s''].[t]'))
      BEGIN
      CREATE TABLE [s'].[t] (
      	[a] INT
      );

      ALTER TABLE [s'].[t] ADD CONSTRAINT [df] DEFAULT 0 FOR [a];
      END
      GO

      IF NOT EXISTS (SELECT * FROM sys.indexes WHERE object_id = OBJECT_ID(N'[s''].[t]') AND name = N'i')
      BEGIN
      CREATE INDEX [i] ON [s'].[t] ([a]);
      END
      GO

      IF NOT EXISTS (SELECT * FROM sys.objects WHERE object_id = OBJECT_ID(N'[s''].[v]'))
      BEGIN
      EXEC(N'CREATE VIEW [s''].[v]
      WITH SCHEMABINDING
      AS SELECT ''x'' a');
      END
      GO"
    `);
  });

  test('temporal tables, with a ledger or in memory', async () => {
    // `historyTable` brings its own schema and is split into `[old].[t]`, while the plain name
    // `changes` gets `[dbo]`. Only the start of the period is hidden, so HIDDEN must not spread to
    // its end.
    const table = {
      properties: [column('id', 'int', { primaryKey: true }), column('from', 'datetime2'), column('to', 'datetime2')],
      periodForSystemTime: [{ startTime: [{ keyId: 'from', type: 'hidden' }], endTime: keys('to') }],
      temporal: true,
      systemVersioning: true,
      historyTable: 'old.t',
      ledger: true,
      ledger_view: 'changes',
      transaction_id_column_name: 'tx',
      append_only: true,
    };
    // The ledger settings are inherited on purpose: a table in memory has to leave them out.
    const inMemory = {
      ...table,
      memory_optimized: true,
      durability: 'SCHEMA_AND_DATA',
      Indxs: [{ indxName: 'i', indxKey: keys('to') }],
    };
    expect(await write('mssql', table)).toMatchInlineSnapshot(`
      "CREATE TABLE [t] (
      	[id] INT PRIMARY KEY,
      	[from] DATETIME2 GENERATED ALWAYS AS ROW START HIDDEN,
      	[to] DATETIME2 GENERATED ALWAYS AS ROW END,
      	PERIOD FOR SYSTEM_TIME([from], [to])
      ) WITH (
      	SYSTEM_VERSIONING=ON (HISTORY_TABLE=[old].[t]),
      	LEDGER=ON (
      		LEDGER_VIEW=[dbo].[changes] (
      			TRANSACTION_ID_COLUMN_NAME=[tx]
      		),
      		APPEND_ONLY=ON
      	)
      )
      GO"
    `);
    // In memory, the index moves into the table instead of following as CREATE INDEX, and both it
    // and the primary key are nonclustered.
    expect(await write('mssql', inMemory)).toMatchInlineSnapshot(`
      "CREATE TABLE [t] (
      	[id] INT PRIMARY KEY NONCLUSTERED,
      	[from] DATETIME2 GENERATED ALWAYS AS ROW START HIDDEN,
      	[to] DATETIME2 GENERATED ALWAYS AS ROW END,
      	PERIOD FOR SYSTEM_TIME([from], [to]),
      	INDEX [i] NONCLUSTERED ([to])
      ) WITH (
      	MEMORY_OPTIMIZED=ON,
      	DURABILITY=SCHEMA_AND_DATA,
      	SYSTEM_VERSIONING=ON (HISTORY_TABLE=[old].[t])
      )
      GO"
    `);
  });

  test('a period is off as a whole, and the history with it', async () => {
    // The period ends with `c`, which is off. So the period becomes a comment, `b` is a plain INT
    // without GENERATED ALWAYS, and no SYSTEM_VERSIONING follows, because a history needs a
    // period. The comma behind `b` goes as well, since only comments come after it.
    const periodForSystemTime = [{ startTime: keys('b'), endTime: keys('c') }];
    expect(await write('mssql', { temporal: true, periodForSystemTime })).toBe(
      'CREATE TABLE [t] (\n\t[a] INT,\n\t[b] INT\n\t-- [c] INT\n\t-- PERIOD FOR SYSTEM_TIME([b], [c])\n)\nGO',
    );
  });

  test('a primary key that says nothing but that it is not clustered', async () => {
    // The options hold no name and a value of false, which is easily mistaken for having no
    // options at all. NONCLUSTERED shows that false was told apart from undefined.
    const properties = [column('a', 'int', { primaryKey: true, primaryKeyOptions: { clustered: false } })];
    expect(await write('mssql', { properties })).toContain('PRIMARY KEY NONCLUSTERED ([a])');
  });

  test('has one primary key: beside it, another column that says it is one is unique', async () => {
    // Column `a` calls itself the primary key, but the table also has a key of `b` and `c`. The
    // composite one wins, and `a` keeps its uniqueness as UNIQUE.
    const properties = [column('a', 'int', { primaryKey: true }), column('b', 'int'), column('c', 'int')];
    const script = await write('mssql', { properties, primaryKey: [{ compositePrimaryKey: keys('b', 'c') }] });
    expect(script).toContain('[a] INT UNIQUE,');
    // The global match returns each occurrence, so this also proves that there is no second
    // primary key.
    expect(script.match(/PRIMARY KEY.*/g)).toEqual(['PRIMARY KEY ([b], [c])']);
  });

  test('indexes', async () => {
    // The first index mixes active columns with `c`, both as a key and as an included column.
    // `plain` includes nothing but `c`, so its INCLUDE has to go entirely. `without keys` has
    // nothing to index, and the only key of `off` is deactivated. `store` and `map` carry options
    // of which some don't suit their kind.
    const Indxs = [
      {
        indxName: 'all',
        uniqueIndx: true,
        indxKey: [{ keyId: 'c' }, { keyId: 'a', type: 'Descending' }],
        indxInclude: keys('b', 'c'),
        indxFilterExpression: '(a > 0) AND (b > 1)',
        FILLFACTOR: 80,
        ALLOW_ROW_LOCKS: false,
        DATA_COMPRESSION: 'NONE',
      },
      { indxName: 'plain', indxKey: keys('a'), indxInclude: keys('c'), indxFilterExpression: '(a > 0)' },
      { indxName: 'without keys', indxKey: [] },
      { indxName: 'off', indxKey: keys('c') },
      { indxName: 'store', indxType: 'Columnstore', clusteredIndx: true, COMPRESSION_DELAY: 5, FILLFACTOR: 80 },
      {
        indxName: 'map',
        indxType: 'Spatial',
        indxKey: keys('a'),
        using: 'GEOMETRY_GRID',
        grids: { LEVEL_2: 'low' },
        boundingBox: { XMIN: 0, YMIN: 0, XMAX: 9, YMAX: 9 },
        MAXDOP: 2,
        PAD_INDEX: true,
      },
    ];
    // `(a > 0)` loses its parentheses, but `(a > 0) AND (b > 1)` keeps them, since there the first
    // and the last don't belong together. `off` is a comment, `without keys` leaves no trace, and
    // `store` is written without FILLFACTOR, which a columnstore index doesn't take.
    expect(await write('mssql', { Indxs })).toMatchInlineSnapshot(`
      "SET QUOTED_IDENTIFIER ON
      GO

      CREATE TABLE [t] (
      	[a] INT,
      	[b] INT
      	-- [c] INT
      )
      GO

      CREATE UNIQUE INDEX [all] ON [t] ([a] DESC /* , [c] */)
      	INCLUDE ([b] /* ,[c] */)
      	WHERE (a > 0) AND (b > 1)
      	WITH (
      		FILLFACTOR = 80,
      		ALLOW_ROW_LOCKS = OFF
      	)
      GO
      CREATE INDEX [plain] ON [t] ([a])
      	WHERE a > 0
      GO
      -- CREATE INDEX [off] ON [t] ([c])
      -- GO
      CREATE CLUSTERED COLUMNSTORE INDEX [store] ON [t]
      	WITH (
      		COMPRESSION_DELAY = 5
      	)
      GO
      CREATE SPATIAL INDEX [map] ON [t] ([a])
      USING GEOMETRY_GRID
      WITH (
      	GRIDS = (
      		LEVEL_2 = LOW
      	),
      	BOUNDING_BOX = (
      		XMIN=0,YMIN=0,XMAX=9,YMAX=9
      	),
      	MAXDOP = 2,
      	PAD_INDEX = ON
      )
      GO"
    `);
  });
});

test('Snowflake: clustering, and names whose case counts', async () => {
  const city = { id: 'city', name: 'city', type: 'jsonString' };
  // `city` lies two levels down, inside an item of the array `doc`. `home` has no fields of its
  // own and gets `street` from the definition it refers to.
  const properties = [
    ...abc,
    column('doc', 'json', { properties: [{ id: 'item', type: 'jsonObject', arrayItem: true, properties: [city] }] }),
    { id: 'home', name: 'home', type: 'reference', ref: 'address', refIdPath: ['model', 'definitions', 'address'] },
  ];
  const street = { id: 'street', name: 'street', type: 'jsonString' };
  const definitions = {
    id: 'definitions',
    properties: [column('address', 'json', { type: 'jsonObject', properties: [street] })],
  };
  // The keys cover a column that is off, one within an expression, a nested field, a field of a
  // definition, and an id that doesn't exist. `${name}` is in plain quotes, so it reaches the
  // writer as a placeholder and becomes `"a"`.
  const clusteringKey = [
    { clusteringKey: keys('c') },
    { clusteringKey: keys('a'), expression: 'TRUNC(${name}, -5)' },
    { clusteringKey: keys('city') },
    { clusteringKey: keys('street') },
    { clusteringKey: keys('gone') },
  ];
  const primaryKey = [{ compositePrimaryKey: keys('a', 'c') }];
  // Case counts, so each name is quoted, including those in the paths. The deactivated `c` moves
  // behind the active keys, where its comma can be commented out with it, and `gone` is left out.
  // Both nested fields are addressed from their top column, as in `"doc":"city"`.
  expect(await write('snowflake', { isCaseSensitive: true, properties, clusteringKey, primaryKey }, { definitions }))
    .toMatchInlineSnapshot(`
      "CREATE TABLE "t" (
      	"a" INT,
      	"b" INT,
      	-- "c" INT,
      	"doc" VARIANT,
      	"home" VARIANT,
      	PRIMARY KEY ("a" /* , "c" */)
      )
      CLUSTER BY (TRUNC("a", -5), ("doc":"city"::string), ("home":"street"::string) /* , "c" */);"
    `);
});

// For Redshift, the inactive `c` moves behind `b` in the sort key, and as the only distribution
// key it takes DISTSTYLE KEY with it. EVEN and REPLICATE leave no place for a key, so the one
// given is ignored.
test.each([
  [
    'redshift',
    { distKey: keys('a'), sortStyle: 'interleaved', sortKey: keys('c', 'b') },
    'DISTSTYLE KEY\nDISTKEY (a)\nINTERLEAVED SORTKEY (b /* , c */);',
  ],
  ['redshift', { DISTSTYLE: 'KEY', distKey: keys('c') }, '\n);'],
  ['redshift', { DISTSTYLE: 'EVEN', distKey: keys('a') }, '\nDISTSTYLE EVEN;'],
  [
    'synapse',
    {
      indexing: 'clustered index',
      clusteringColumn: keys('a', 'b'),
      distribution: 'hash',
      hashColumn: keys('a'),
      forAppend: true,
    },
    'WITH (\n\tCLUSTERED INDEX([a], [b]),\n\tDISTRIBUTION = HASH([a]),\n\tFOR_APPEND\n)',
  ],
  ['synapse', { distribution: 'replicate', hashColumn: keys('a') }, 'WITH (\n\tDISTRIBUTION = REPLICATE\n)'],
])('%s: how a table with %j is distributed', async (format, table, written) => {
  // Many of the expected texts include the end of the statement or of the parentheses. `\n);` thus
  // says that nothing at all follows the columns.
  expect(await write(format, table)).toContain(written);
});

// The same function is written in three ways: SQL Server takes the body as it is, while the other
// two put it between `$$`, with the language before it in Snowflake and behind it in Redshift.
test.each([
  ['mssql', 'CREATE OR ALTER FUNCTION [s].[f](x int)\nRETURNS int\nAS SELECT $1\nGO'],
  ['snowflake', 'CREATE OR REPLACE FUNCTION s.f(x int)\nRETURNS int\nLANGUAGE SQL\nAS $$\nSELECT $1\n$$;'],
  ['redshift', 'CREATE OR REPLACE FUNCTION s.f(x int)\nRETURNS int\nVOLATILE\nAS $$\nSELECT $1\n$$ LANGUAGE SQL;'],
])('%s: a function of a schema', async (format, written) => {
  // `$1` is in the body because replacing text in JavaScript gives `$1` and `$$` a meaning of
  // their own. It has to arrive unchanged.
  const buckets = [{ id: 's', name: 's', UDFs: [{ name: 'f', args: 'x int', result: 'int', body: 'SELECT $1' }] }];
  expect(await write(format, { bucketId: 's' }, { buckets })).toContain(written);
});

test.each([
  ['mssql', 'TABLE', true],
  ['mssql', 'int', false],
  ['snowflake', 'int', true],
])('%s: a function that returns %s waits for its table: %s', async (format, result, waits) => {
  // The body reads `t` in each case, so only the format and the type of the result decide about
  // the order.
  const buckets = [{ id: 's', name: 's', UDFs: [{ name: 'f', result, body: 'RETURN (SELECT a FROM t)' }] }];
  const script = await write(format, { bucketId: 's' }, { buckets });
  // The positions in the script are compared: true means that the function comes behind the table
  // it reads.
  expect(script.indexOf('FUNCTION') > script.indexOf('CREATE TABLE')).toBe(waits);
});

test('a view without a statement selects its columns, and joins by the foreign keys', async () => {
  // Makes a column of a view that refers to one of a table. The path holds the ids of the table
  // and the column, while the name is the one to show, so `who` becomes `"user".id AS who`.
  const show = (name: string, ...refIdPath: readonly string[]) => ({
    id: name,
    name,
    type: 'reference',
    refType: 'collectionReference',
    refIdPath,
  });
  // The id `u` differs from the name `user`, so an id that slipped into the script would show.
  // Redshift reserves that name, which is why it appears in quotes.
  const collections = [
    { id: 't', collectionName: 't', properties: abc },
    { id: 'u', collectionName: 'user', properties: [column('id', 'int')] },
  ];
  const relationships = [
    {
      id: 'r',
      name: '',
      parentCollection: 'u',
      parentField: [['u', 'id']],
      childCollection: 't',
      childField: [['t', 'b']],
    },
  ];
  // `v` has no query, so one is made from its columns; `c` is off and ends as a comment behind
  // them. The query of `w` ends with a line comment, so the semicolon needs a line of its own, or
  // it would be part of that comment. `p` puts its tables together with UNION ALL.
  const views = [
    { id: 'v', name: 'v', viewOn: 't', properties: [show('a', 't', 'a'), show('c', 't', 'c'), show('who', 'u', 'id')] },
    { id: 'w', name: 'w', selectStatement: 'SELECT a FROM t -- all', properties: [show('other', 't', 'a')] },
    { id: 'p', name: 'p', partitioned: true, partitionedTables: [{ table: 't' }, { table: 'u' }] },
  ];
  const script = await write('redshift', {}, { collections, relationships, views });
  // The tables come first and aren't the subject, so the script is compared from the first remark
  // on a view.
  expect(script.slice(script.indexOf('-- The model'))).toMatchInlineSnapshot(`
    "-- The model has no query for this view.
    -- Its joins are guessed from relationships.
    CREATE VIEW v
    AS SELECT
    	t.a,
    	"user".id AS who
    	/* t.c */
    FROM t
    LEFT JOIN "user" ON t.b = "user".id;

    CREATE VIEW w (
    	other
    )
    AS SELECT a FROM t -- all
    ;

    CREATE VIEW p
    AS SELECT * FROM t
    UNION ALL SELECT * FROM "user";"
  `);
});

// The view is on `a` but shows none of its columns. With `b` alone, `a` isn't needed and falls
// away. With `b` and `c`, it is the only link between them and comes back, with inner joins. If
// the query was lost, `a` stays in any case, and LEFT JOIN keeps its rows that have no match.
test.each([
  ['the selected one, which it needs for nothing', ['b'], {}, 'FROM b'],
  [
    'the selected one, which joins the others',
    ['b', 'c'],
    {},
    'FROM a\nINNER JOIN b ON a.b = b.id\nINNER JOIN c ON a.c = c.id',
  ],
  ['the one of its lost query', ['b'], { hasLostQuery: true }, 'FROM a\nLEFT JOIN b ON a.b = b.id'],
])('a view reads the tables that it shows, and %s', async (_, shown, quorvelanMeta, from) => {
  const collections = [
    { id: 'a', collectionName: 'a', properties: [column('b', 'int'), column('c', 'int')] },
    ...['b', 'c'].map((name) => ({ id: name, collectionName: name, properties: [column('id', 'int')] })),
  ];
  // The column of `a` has the name of the table it points to, so `b` gives the join `a.b = b.id`.
  // There is no relationship between `b` and `c`.
  const relationships = ['b', 'c'].map((name) => ({
    id: `to ${name}`,
    name: '',
    parentCollection: name,
    parentField: [[name, 'id']],
    childCollection: 'a',
    childField: [['a', name]],
  }));
  const properties = shown.map((name) => ({
    id: `shown ${name}`,
    name,
    type: 'reference',
    refType: 'collectionReference',
    refIdPath: [name, 'id'],
  }));
  const views = [{ id: 'v', name: 'v', viewOn: 'a', quorvelanMeta, properties }];
  const script = await write('redshift', {}, { collections, relationships, views });
  // The semicolon belongs to the check: it shows that no further join follows.
  expect(script).toContain(`${from};`);
});

// The columns come from the outer SELECT, not from the CTE, and the commas in `f(a, b)` and in
// `'x, y'` don't separate any. Where the query names its columns, its order counts and not that of
// the model: `b, d, a`. With a star over an unknown table, nothing is certain, so the list is left
// out.
test.each([
  ["WITH q AS (SELECT 1, 2) SELECT f(a, b) AS a, 'x, y' b FROM t", "v (\n\ta COMMENT 'first',\n\tb\n)\nAS"],
  ['SELECT * FROM t', "v (\n\ta COMMENT 'first',\n\tb\n)\nAS"],
  ['SELECT b, 1 AS d, a FROM t', "v (\n\tb,\n\td,\n\ta COMMENT 'first'\n)\nAS"],
  ['SELECT * FROM unknown', 'v\nAS'],
])('snowflake: of the columns of %s is said what can be', async (selectStatement, written) => {
  // Only `a` has a description. It has to stay with that column even where the query puts it last.
  const properties = [column('a', 'int', { refDescription: 'first' }), column('b', 'int')];
  const script = await write('snowflake', {}, { views: [{ id: 'v', name: 'v', selectStatement, properties }] });
  expect(script).toContain(written);
});

// The word `gone` turns a view off only where it is a table: not as a column, behind FROM in
// EXTRACT, or as the name of a CTE. It must be found behind a table hint and within parentheses,
// though. Using `c` as an alias does no harm, but reading `[C]` does, in spite of the brackets and
// the other case.
test.each([
  ['SELECT a FROM t', true],
  ['SELECT a, gone FROM t', true],
  ['SELECT a AS c FROM t', true],
  ['SELECT EXTRACT(YEAR FROM gone) FROM t', true],
  ['WITH gone AS (SELECT a FROM t) SELECT a FROM gone', true],
  ['SELECT a FROM t WHERE [C] > 0', false],
  ['SELECT a FROM t WITH (NOLOCK), gone', false],
  ['SELECT a FROM (t JOIN gone ON 1 = 1)', false],
  ['SELECT a FROM t WHERE a IN (SELECT a FROM far)', false],
])('with the table gone and the column c off, the view %s is on: %s', async (selectStatement, isOn) => {
  const collections = [
    { id: 't', collectionName: 't', properties: abc },
    { id: 'gone', collectionName: 'gone', ...off },
  ];
  // `far` reads `near`, which reads `gone`, so being off has to pass through two views. The two
  // also read each other, and the search must come to an end all the same.
  const views = [
    { id: 'v', name: 'v', selectStatement },
    { id: 'far', name: 'far', selectStatement: 'SELECT * FROM near' },
    { id: 'near', name: 'near', selectStatement: 'SELECT * FROM gone, far' },
  ];
  // A view that is off is still in the script, but behind `-- `. Anchoring the pattern to the
  // start of a line tells the two apart.
  expect(/^CREATE VIEW \[v\]/m.test(await write('mssql', {}, { collections, views }))).toBe(isOn);
});
