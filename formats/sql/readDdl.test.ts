/*
 * Feeds DDL scripts of many dialects to `readDdl` and compares the parts of a model and the
 * warnings that come back. `read` names the dialect; tests that let the dialect be guessed, or
 * that read into an open model, call `readText` themselves. Where the effect on SQL counts,
 * `modelOfDdl` builds a whole model and `writeDdl` turns it into a script again. Where a second
 * import must meet the first, `mergeFile` puts a result into a model that the next read is given.
 * Tables and columns are largely compared by position, so the order of statements in a script is
 * part of the expectation.
 */
import { expect, test } from 'vitest';
import { dynamoDbTarget, jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import { mergePluginTrees } from '../../config/plugins/mergePluginTrees.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { examplePluginTree, exampleTarget } from '../../testing/examplePlugin.ts';
import { findViolations } from '../../workers/sampleWorker/findViolations.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { convertEntityToJsonSchema } from '../jsonSchema/writeSchema.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { findNameFaults } from '../../modelling/checks/namesInDatabase.ts';
import { modelOfDdl, writeDdl } from '../../testing/exampleDdl.ts';
import { mergeFile } from '../../testing/mergeFile.ts';
import { readText } from '../../testing/readText.ts';
import { readDdl } from './readDdl.ts';

/**
 * The dialect is handed over as a choice, so a script is read as that one even where it looks like
 * another. Tests of the guess must not use this helper.
 */
const read = (target: TargetConfigs, dialect: string, text: string) =>
  readText(readDdl, { text, target, options: { dialect } });

/**
 * Joins what tells a type apart into one text: `numeric` with the mode `integer64` gives "numeric
 * integer64", and a string with the format `date` gives "string date". A `childType` wins over
 * `type`, and absent parts are filtered out, so that no stray spaces get into the comparison.
 */
const describeType = ({ type, childType, mode, format }: Field) =>
  [childType ?? type, mode, format].filter(Boolean).join(' ');

// The same kind of column ends differently by target, and size decides as well. Oracle's
// NUMBER(12) has no decimals but more digits than a 32-bit integer holds (2147483647 has ten), so
// it becomes `bigint`, while NUMBER(8,2) becomes `decimal`.
test.each([
  [
    'mysql',
    'a bigint, b double, c datetime, d longblob, e json',
    mongoDbTarget,
    ['numeric integer64', 'numeric double', 'date', 'binary', 'document'],
  ],
  [
    'postgres',
    'a int, b numeric(5,2), c date, d text[], e bool',
    jsonTarget,
    ['integer', 'number', 'string date', 'array', 'boolean'],
  ],
  [
    'postgres',
    'a int2, b uuid, c timestamp, d bytea, e bool',
    exampleTarget,
    ['smallint', 'uniqueidentifier', 'datetime2', 'varbinary', 'bit'],
  ],
  [
    'oracle',
    'a NUMBER(12), b NUMBER(8,2), c CLOB, d VARCHAR2(9)',
    exampleTarget,
    ['bigint', 'decimal', 'varchar', 'varchar'],
  ],
  ['hive', 'a ARRAY<int>, b STRUCT<c: int>, d float', dynamoDbTarget, ['list', 'map', 'number']],
])('%s: the types of %s', async (dialect, columns, target, types) => {
  const { parts } = await read(target, dialect, `CREATE TABLE t (${columns});`);
  expect(parts.collections?.[0]?.properties?.map(describeType)).toEqual(types);
});

// BIGSERIAL, jsonb and float8 are PostgreSQL's names. Scripts mix dialects, so a name that the
// chosen one lacks must still lead to a number or an object and not fall back to a text.
test.each(['oracle', 'db2', 'mysql', 'mssql', 'hive'])(
  '%s: types that only other databases have are no texts for that',
  async (dialect) => {
    const { parts } = await read(jsonTarget, dialect, 'CREATE TABLE t (a BIGSERIAL PRIMARY KEY, b jsonb, c float8);');
    expect(parts.collections?.[0]?.properties?.map(describeType)).toEqual(['integer', 'object', 'number']);
  },
);

test.each([exampleTarget, mongoDbTarget])('in $target.link, a column of JSON takes any object', async (target) => {
  const { parts } = await read(target, 'postgres', 'CREATE TABLE t (data jsonb)');
  const request = { target, model: getEmptyModel(target), collection: parts.collections![0]! };
  const schema = convertEntityToJsonSchema({ ...request, schemaType: 'standard' });
  // The outer `data` is the argument, the inner one the column. The sample holds an array inside
  // of an object, which a schema with a fixed list of fields or with plain values alone would
  // refuse.
  expect(findViolations({ schema, data: { data: { a: [1] } } })).toEqual([]);
});

test('a key that migrations write again, with less words, is one', async () => {
  const dump = 'CREATE TABLE public.a (id int PRIMARY KEY); CREATE TABLE public.b (a int REFERENCES public.a (id));';
  // The second `b` has no schema and its key names no column. Both gaps have to be filled before
  // the comparison: `b` is `public.b`, and `REFERENCES a` means the primary key `id`. Then both
  // statements describe b.a to a.id.
  const { parts } = await read(exampleTarget, 'postgres', `${dump} CREATE TABLE IF NOT EXISTS b (a int REFERENCES a);`);
  expect(parts.relationships).toHaveLength(1);
});

test('the result of a query has the types of what it sums up', async () => {
  // Each column takes another path: `max` keeps the type of its argument, `sum` of a numeric stays
  // one, `count(*)` has no argument and is a `bigint`, and `t.b` is a plain column. In the view,
  // this last one becomes a reference instead of a copy of the type.
  const query = 'SELECT max(a) AS a, t.b, sum("t"."c") AS c, count(*) AS d FROM t GROUP BY b';
  const script = `CREATE TABLE t (a date, b int, c numeric(5,2)); CREATE TABLE u AS ${query}; CREATE VIEW v AS ${query};`;
  const { parts } = await read(exampleTarget, 'postgres', script);
  expect(parts.collections?.[1]?.properties?.map(describeType)).toEqual(['date', 'int', 'decimal', 'bigint']);
  expect(parts.views?.[0]?.properties?.map(describeType)).toEqual(['date', 'reference', 'decimal', 'bigint']);
});

test.each(['postgres', 'oracle', 'db2', 'mysql', 'mssql'])(
  '%s: keys, indexes and checks arrive in a relational target',
  async (dialect) => {
    // The script keeps to syntax that all five dialects share. It also hides two lookups:
    // `REFERENCES s.p` leaves out the column, which is then the primary key, and the index writes
    // PRICE for the column `price`.
    const { parts, warnings } = await read(
      exampleTarget,
      dialect,
      `CREATE TABLE s.p (id INT, CONSTRAINT pk_p PRIMARY KEY (id));
     CREATE TABLE s.c (p INT NOT NULL, n VARCHAR(9) DEFAULT 'x', price DECIMAL(5,2) DEFAULT 10,
       CONSTRAINT pk_c PRIMARY KEY (p, n), UNIQUE (n, price), CONSTRAINT cheap CHECK (price < 9),
       CONSTRAINT fk FOREIGN KEY (p) REFERENCES s.p ON DELETE CASCADE);
     CREATE UNIQUE INDEX i ON s.c (PRICE DESC);`,
    );
    const [parent, child] = parts.collections!;
    // Ids are new in each import, so the expected keys are built from the columns that came back.
    // Their order is that of the table: p, n, price.
    const [p, n, price] = child!.properties!.map(({ id }) => ({ keyId: id }));

    expect(warnings).toEqual([]);
    // `toMatchObject` compares the length of arrays, so this also says that there is one schema
    // and no second one for the foreign key or the index.
    expect(parts.buckets).toMatchObject([{ id: child!.bucketId, name: 's' }]);
    // A key of one column is kept at that column, with its name in `primaryKeyOptions`, and the
    // table's own list stays empty. A key of several columns, as in the child, is an entry of the
    // table's list, and its columns are marked as composite.
    expect(parent).toMatchObject({
      primaryKey: [],
      properties: [{ primaryKey: true, primaryKeyOptions: { constraintName: 'pk_p' } }],
    });
    expect(child).toMatchObject({
      properties: [
        { name: 'p', required: true, compositePrimaryKey: true },
        { length: 9, default: 'x', compositeUniqueKey: true },
        { precision: 5, scale: 2, default: 10, required: false },
      ],
      primaryKey: [{ constraintName: 'pk_c', compositePrimaryKey: [p, n] }],
      uniqueKey: [{ compositeUniqueKey: [n, price] }],
      chkConstr: [{ chkConstrName: 'cheap', constrExpression: 'price < 9' }],
      Indxs: [{ indxName: 'i', uniqueIndx: true, indxKey: [{ ...price, type: 'descending' }] }],
    });
    // Both ends are lists with one path for each column of the key, and a path runs from the id of
    // the table to the id of the column.
    expect(parts.relationships).toMatchObject([
      {
        name: 'fk',
        relationshipOnDelete: 'CASCADE',
        parentField: [[parent!.id, parent!.properties![0]!.id]],
        childField: [[child!.id, p!.keyId]],
      },
    ]);
  },
);

test("a view's columns lead to those of its tables, also through another view", async () => {
  // `t.*` has to be expanded through the alias to `id` and `x` of table a, and `b.ID` has to find
  // `id`. `x + 1` is no column, so it becomes a field of its own. The comment on `w.renamed` uses
  // the name from the view's list, not the one in its query.
  const { parts } = await read(
    mongoDbTarget,
    'postgres',
    `CREATE TABLE public.a (id int, x int); CREATE TABLE b (id int);
     CREATE VIEW v AS SELECT t.*, b.ID AS other, x + 1 AS next FROM a t JOIN b ON true;
     CREATE VIEW w (renamed) AS SELECT other FROM v; COMMENT ON COLUMN w.renamed IS 'why';`,
  );
  const [a, b] = parts.collections!;
  // Expected twice: `other` in v leads to b.id, and so does `renamed` in w, which selects `other`
  // from v. A view on a view is followed down to the table.
  const toB = { refType: 'collectionReference', refIdPath: [b!.id, b!.properties![0]!.id] };

  // `a` is created with its schema and `b` without. Both must be in `public`, or the views would
  // join tables of two containers.
  expect(parts.buckets).toHaveLength(1);
  expect(parts.views).toMatchObject([
    {
      viewOn: a!.id,
      properties: [
        { $ref: '#collection/definitions/a/id' },
        { name: 'x' },
        { name: 'other', ...toB },
        { name: 'next', type: 'string' },
      ],
    },
    { properties: [{ name: 'renamed', refDescription: 'why', ...toB }] },
  ]);
});

test('a duality view shows the columns of its tables as documents', async () => {
  const { parts } = await read(
    mongoDbTarget,
    'oracle',
    `CREATE TABLE team (id INT); CREATE TABLE driver (name CHAR, team INT);
     CREATE JSON RELATIONAL DUALITY VIEW v AS SELECT JSON {'_id': t.id,
       'drivers': [SELECT JSON {'name': d.name} FROM driver d WHERE d.team = t.id]} FROM TEAM t;`,
  );
  // The square brackets around the inner SELECT make an array, whose single item is the document
  // of a driver. The condition that joins the two tables leaves no field behind.
  expect(parts.views?.[0]?.properties).toMatchObject([
    { name: '_id', $ref: '#collection/definitions/team/id' },
    { type: 'array', properties: [{ arrayItem: true, properties: [{ $ref: '#collection/definitions/driver/name' }] }] },
  ]);
});

test('a duality view keeps its condition elsewhere, and no column of another table takes the place of one', async () => {
  // Both tables have a column `name`, which is what makes w hard: inside of the document for a
  // team, `d.name` belongs to the driver outside. Looking up the name in the inner table alone
  // would give the team's name twice.
  const model = await modelOfDdl(
    `CREATE TABLE team (id INT, name CHAR(9)); CREATE TABLE driver (name CHAR(9), team INT);
     CREATE JSON DUALITY VIEW v AS SELECT JSON {'_id': t.id, 'name': t.name} FROM team t WHERE t.id > 5;
     CREATE JSON DUALITY VIEW w AS SELECT JSON {'_id': d.team,
       'team': (SELECT JSON {'name': t.name, 'driver': d.name} FROM team t WHERE t.id = d.team)} FROM driver d;`,
    'oracle',
  );
  const [driver] = model.collections!.filter(({ collectionName }) => collectionName === 'driver');
  expect(model.views?.[1]?.properties?.[1]?.properties).toMatchObject([
    { name: 'name', $ref: '#collection/definitions/team/name' },
    { name: 'driver', refIdPath: [driver?.id, driver?.properties?.[0]?.id] },
  ]);
  // v is flat, so it can be written as a SELECT with its condition. w has a document inside, so
  // its view is written below a remark that says what is missing.
  const written = await writeDdl(model);
  expect(written).toContain('SELECT t.[id] AS [_id], t.[name] AS [name] FROM [team] t WHERE t.id > 5');
  expect(written).toMatch(/-- .* any conditions and grouping are missing\.\n[^]*CREATE VIEW \[w\]/);
});

test('types of the script become definitions, and a table made of a query gets its columns', async () => {
  const { parts } = await read(
    jsonTarget,
    'postgres',
    `CREATE TYPE mood AS ENUM ('sad'); CREATE DOMAIN year AS integer;
     CREATE TABLE t (id int PRIMARY KEY, m mood); CREATE TABLE u AS SELECT id AS n FROM t;`,
  );
  expect(parts.definitions).toMatchObject([
    { name: 'mood', enum: ['sad'] },
    { name: 'year', childType: 'integer' },
  ]);
  // A column of a type from the script holds no copy of it, but a path to the definition. It must
  // use the id that the definition has in this very result.
  expect(parts.collections?.[0]?.properties?.[1]?.refIdPath).toEqual([
    'model',
    'definitions',
    parts.definitions?.[0]?.id,
  ]);
  expect(parts.collections?.[1]?.properties).toMatchObject([{ name: 'n', childType: 'integer' }]);
  // `n` takes its type from `id`, but not the key: CREATE TABLE AS copies no constraints.
  expect(parts.collections?.[1]?.properties?.[0]?.primaryKey).toBeFalsy();
});

// The fields of the supertype come first, then the own ones, so b has x and y. The member function
// in Oracle's script must not turn up as a third field `f`, nor keep the type from being read.
test.each([
  ['db2', 'CREATE TYPE a AS (x INT) MODE DB2SQL; CREATE TYPE b UNDER a AS (y INT) MODE DB2SQL;'],
  ['oracle', 'CREATE TYPE a AS OBJECT (x INT, MEMBER FUNCTION f RETURN INT PIPELINED); CREATE TYPE b UNDER a (y INT);'],
])('%s: a type has the fields of its supertype, and any method', async (dialect, script) => {
  const { parts } = await read(jsonTarget, dialect, script);
  expect(parts.definitions?.map(({ properties }) => properties?.map(({ name }) => name))).toEqual([['x'], ['x', 'y']]);
});

// The ways to ask for the next number differ, and so does the schema that a bare `q` gets:
// `public` in PostgreSQL, `PUBLIC` in Snowflake, none in MariaDB. PUBLIC is a reserved word in
// T-SQL, hence its brackets in the expected names.
test.each([
  ['postgres', "CREATE SEQUENCE q START 5; CREATE TABLE t (a int DEFAULT nextval('q') PRIMARY KEY);", '[public].q'],
  ['snowflake', 'CREATE SEQUENCE q; CREATE TABLE t (a int DEFAULT q.NEXTVAL);', '[PUBLIC].q'],
  ['mariadb', 'CREATE SEQUENCE q; CREATE TABLE t (a int DEFAULT NEXTVAL(q));', 'q'],
  ['oracle', 'CREATE SEQUENCE s.q; CREATE TABLE s.t (a INT DEFAULT s.q.NEXTVAL);', 's.q'],
])(
  '%s: a column that takes its numbers from a common sequence does so in SQL Server',
  async (dialect, script, name) => {
    expect(await writeDdl(await modelOfDdl(script, dialect))).toContain(`DEFAULT NEXT VALUE FOR ${name}`);
  },
);

test('SQL Server numbers one column of a table, and gives the others the next number of their sequences', async () => {
  // SQL Server allows one IDENTITY for a table, but here four columns count and a fifth tries to.
  // `id`, the primary key, gets it. `y` needs a sequence of its own, `t_y_seq`, because
  // `bigserial` creates none by name in the script. `gone` isn't created at all, so `w` loses its
  // default and says so.
  const script = `CREATE SCHEMA a; CREATE SCHEMA b; CREATE SEQUENCE b.q START 5; CREATE SEQUENCE own;
    CREATE TABLE a.t (x int DEFAULT nextval('b.q'::regclass), id serial PRIMARY KEY, y bigserial,
      z int DEFAULT nextval('own'), w int DEFAULT nextval('gone'));
    ALTER SEQUENCE own OWNED BY a.t.z;`;
  const written = await writeDdl(await modelOfDdl(script, 'postgres'));
  // The pattern takes the CREATE lines of sequences and tables and every line that begins with a
  // tab. The order counts: a sequence has to be there before the table whose default uses it.
  expect(written.match(/^(?:CREATE (?:SEQ|TAB)|\t).*$/gm)).toEqual([
    'CREATE SEQUENCE [b].[q] START WITH 5',
    'CREATE SEQUENCE [public].[own]',
    'CREATE SEQUENCE [a].[t_y_seq]',
    'CREATE TABLE [a].[t] (',
    '\t[x] INT DEFAULT NEXT VALUE FOR b.q,',
    '\t[id] INT IDENTITY(1, 1) NOT NULL PRIMARY KEY,',
    '\t[y] BIGINT NOT NULL DEFAULT NEXT VALUE FOR a.t_y_seq,',
    '\t[z] INT DEFAULT NEXT VALUE FOR [public].own,',
    "\t[w] INT /* No DEFAULT nextval('gone'): the database has no nextval. */",
  ]);
});

test("Db2's indexes without empty keys have a condition, and SQL Server gets no OR in it", async () => {
  // Db2 leaves a row out if all columns of the key are null. For (a) this is `a IS NOT NULL`; for
  // (a, b) it takes an OR, which filtered indexes of SQL Server don't allow, so the index is
  // written as a comment. In (a, c), c is never null, so no row is left out and no condition is
  // needed.
  const script = `CREATE TABLE t (a INT, b INT, c INT NOT NULL); CREATE UNIQUE INDEX i ON t (a) EXCLUDE NULL KEYS;
    CREATE UNIQUE INDEX j ON t (a, b) EXCLUDE NULL KEYS; CREATE UNIQUE INDEX k ON t (a, c) EXCLUDE NULL KEYS;`;
  const written = await writeDdl(await modelOfDdl(script, 'db2'));
  expect(written.match(/^.*(?:INDEX|WHERE).*$/gm)).toEqual([
    'CREATE UNIQUE INDEX [i] ON [t] ([a])',
    '\tWHERE a IS NOT NULL',
    '-- CREATE UNIQUE INDEX [j] ON [t] ([a], [b])',
    '-- \tWHERE a IS NOT NULL OR b IS NOT NULL',
    'CREATE UNIQUE INDEX [k] ON [t] ([a], [c])',
  ]);
});

// Bits are padded to whole bytes of the column: b'101' is 5, so bit(8) gives 0x05, while nine bits
// need two bytes and give 0x0001. Digits keep their case, as in 0x0A0b. The doubled backslashes
// are for JavaScript; the script has '\x0a' and E'\\x0c', which mean the same kind of value.
test.each([
  ['mysql', "a bit(8) DEFAULT b'101', b binary(2) DEFAULT x'0A0b'", ['0x05', '0x0A0b']],
  [
    'postgres',
    `a bit(9) DEFAULT '000000001'::"bit", b bytea DEFAULT '\\x0a'::bytea, c bytea DEFAULT '\\x0b', d bytea DEFAULT E'\\\\x0c'`,
    ['0x0001', '0x0a', '0x0b', '0x0c'],
  ],
  ['db2', "a binary(2) DEFAULT BX'0a0b', b varchar(2) FOR BIT DATA DEFAULT X'0c'", ['0x0a0b', '0x0c']],
])('%s: bits and bytes stay such as defaults', async (dialect, columns, defaults) => {
  const { parts } = await read(exampleTarget, dialect, `CREATE TABLE t (${columns});`);
  expect(parts.collections?.[0]?.properties?.map((field) => field.default)).toEqual(defaults);
});

test('SQL Server: a table made of a query has the types that this one converts to', async () => {
  // CONVERT has its type in front and CAST has it behind AS. The 120 is no length: the 10 comes
  // from `char(10)`. The two statements below have no semicolon between them, which T-SQL permits.
  const casts = ['CONVERT(char(10), a, 120)', 'TRY_CAST(a AS decimal(9, 2))', 'CAST(a AS varchar)'];
  const columns = casts.map((value, place) => `${value} AS c${place}`).join(', ');
  const { parts } = await read(exampleTarget, 'mssql', `CREATE TABLE t (a int)\nSELECT ${columns} INTO u FROM t`);
  expect(parts.collections?.[1]?.properties).toMatchObject([
    { childType: 'char', length: 10 },
    { childType: 'decimal', precision: 9, scale: 2 },
    { childType: 'varchar', hasMaxLength: true },
  ]);
});

// SQL Server converts '' to 0 for a number, with or without brackets around it. Kept as a text, it
// would be no value of an int or a bit.
test('SQL Server: an empty text as the default of a number is 0', async () => {
  const { parts } = await read(
    exampleTarget,
    'mssql',
    "CREATE TABLE t (a int NOT NULL DEFAULT (''), b bit DEFAULT '')",
  );
  expect(parts.collections?.[0]?.properties?.map((field) => field.default)).toEqual([0, false]);
});

test('the default of a list and the check of a domain are missed', async () => {
  const script = "CREATE DOMAIN d AS int CHECK (VALUE > 0); CREATE TABLE t (a text[] DEFAULT '{}'::text[], b d);";
  // What can't be kept must not vanish silently. The table and the type arrive, and each lost part
  // has a warning with its kind.
  const { warnings } = await read(exampleTarget, 'postgres', script);
  expect(warnings?.map(({ skipped }) => skipped)).toEqual(['check', 'default']);
});

test('MySQL: the day 0 is no default elsewhere', async () => {
  // The same zeros stand in both columns. They are no date outside of MySQL, so `a` loses its
  // default with a warning, but in a varchar they are an ordinary text and stay.
  const script = "CREATE TABLE t (a datetime DEFAULT '0000-00-00 00:00:00', b varchar(10) DEFAULT '0000-00-00');";
  const { parts, warnings } = await read(exampleTarget, 'mysql', script);
  expect(parts.collections?.[0]?.properties?.map((field) => field.default)).toEqual([undefined, '0000-00-00']);
  expect(warnings?.map(({ skipped }) => skipped)).toEqual(['default']);
});

test("MySQL: what an index has no place for is missed, and texts in checks are everyone's", async () => {
  // `String.raw` leaves the backslash for MySQL to see. The check then has to be rewritten to what
  // other databases understand: without the character set `_utf8mb4`, and with the quote doubled
  // instead of escaped. `a(5)` indexes a prefix, whose length is the one thing that is lost here.
  const script = String.raw`CREATE TABLE t (a varchar(9), KEY k (a(5)) COMMENT 'fast', CHECK (a <> _utf8mb4'it\'s'));`;
  const { parts, warnings } = await read(exampleTarget, 'mysql', script);
  expect(parts.collections).toMatchObject([
    { Indxs: [{ indxDescription: 'fast' }], chkConstr: [{ constrExpression: "a <> 'it''s'" }] },
  ]);
  expect(warnings).toMatchObject([{ message: expect.stringContaining('prefix length of a key') }]);
});

test('what only a table can hold, and no type of rows, is named', async () => {
  // The primary key is (b, a) while the columns stand as a, b, so it is the order that gets lost.
  // The UNIQUE at `b` alone is not in the list of losses, in contrast to the one over two columns.
  const elements = 'a int CHECK (a > 0), b int UNIQUE, PRIMARY KEY (b, a), UNIQUE (a, b), INDEX i (a)';
  const script = `CREATE TYPE dbo.pairs AS TABLE (${elements}); CREATE TABLE t (a int);`;
  const { warnings } = await read(exampleTarget, 'mssql', script);
  expect(warnings?.map(({ skipped, names }) => [skipped, ...(names ?? [])])).toEqual([
    ['column order of a primary key', 'pairs'],
    ['unique key', 'pairs (a, b)'],
    ['check', 'pairs'],
    ['index', 'i'],
  ]);
});

test("a table's text is not cut off for an index that searches its words", async () => {
  // A `varchar(max)` can't be the key of an ordinary index in SQL Server. As this index is left
  // out, the column has no reason to be shortened and keeps `hasMaxLength`.
  const script = 'CREATE TABLE t (a CLOB); CREATE INDEX i ON t (a) INDEXTYPE IS CTXSYS.CONTEXT;';
  const { parts, warnings } = await read(exampleTarget, 'oracle', script);
  expect(parts.collections).toMatchObject([{ Indxs: [], properties: [{ hasMaxLength: true }] }]);
  expect(warnings).toMatchObject([{ message: expect.stringContaining('domain index') }]);
});

test('the index that a key uses is no second one', async () => {
  // The indexes come first and the keys later, with T_PK in other letters than t_pk. The
  // comparison has to ignore case and to work backwards on indexes that are already there;
  // otherwise the key and its index would both be created.
  const script = `CREATE TABLE t (a INT, b INT); CREATE UNIQUE INDEX t_pk ON t (a); CREATE UNIQUE INDEX t_uk ON t (a, b);
     CREATE INDEX other ON t (b); ALTER TABLE t ADD CONSTRAINT T_PK PRIMARY KEY (a); ALTER TABLE t ADD CONSTRAINT t_uk UNIQUE (a, b);`;
  const { parts } = await read(exampleTarget, 'oracle', script);
  expect(parts.collections?.[0]?.Indxs).toMatchObject([{ indxName: 'other' }]);
});

// Turning it into an ordinary index would change what it is for. The example target gets none and
// a warning, while MongoDB has a kind `text` for the key and keeps it.
test('a full-text index arrives as such, or not at all', async () => {
  const script = 'CREATE TABLE t (a text, FULLTEXT KEY words (a));';
  const plain = await read(exampleTarget, 'mysql', script);
  expect(plain.parts.collections?.[0]?.Indxs).toEqual([]);
  expect(plain.warnings?.map(({ skipped }) => skipped)).toContain('full-text index');
  const { parts } = await read(mongoDbTarget, 'mysql', script);
  expect(parts.collections?.[0]?.indexes).toMatchObject([{ name: 'words', key: [{ type: 'text' }] }]);
});

test('an index is missed where a target has no place for its columns', async () => {
  const name = { propertyKeyword: 'name', propertyType: 'text' };
  // The indexes of this target have a name and nothing else. An index without columns says
  // nothing, so the whole index is left out, and the table doesn't even get an empty list.
  const entityLevelConfig = { structure: [{ propertyKeyword: 'indexes', propertyType: 'group', structure: [name] }] };
  const target = buildTarget({ package: { name: 'plain' }, properties_pane: { entity_level: { entityLevelConfig } } });
  const { parts, warnings } = await read(target, 'mysql', 'CREATE TABLE t (a int, KEY i (a));');
  expect(parts.collections?.[0]).not.toHaveProperty('indexes');
  expect(warnings?.map(({ skipped }) => skipped)).toEqual(['index']);
});

test('a default that is no value of its type stays only where the target takes expressions', async () => {
  const script = "CREATE TABLE t (a date DEFAULT now(), b text DEFAULT f(), c text DEFAULT 'f()');";
  const readDefaults = async (target: TargetConfigs) =>
    (await read(target, 'postgres', script)).parts.collections?.[0]?.properties?.map((field) => field.default);

  expect(await readDefaults(mongoDbTarget)).toEqual([undefined, undefined, 'f()']);
  // Where expressions are allowed, a text has to keep its quotes, or `'f()'` would become a call.
  // MongoDB takes values alone, so there the text stands without quotes and both calls are
  // dropped.
  expect(await readDefaults(exampleTarget)).toEqual(['now()', 'f()', "'f()'"]);
});

// `p` isn't in the script but in the open model, so the foreign key must use the ids from there,
// and the primary key stands in for the column that it doesn't name. `lost` is in neither, so its
// key is reported. The dialect is given by its display name here, not by its key.
test('a foreign key may lead into the open model; what arrives nowhere is named', async () => {
  const { parts, warnings } = await readText(readDdl, {
    target: jsonTarget,
    options: { dialect: 'MySQL' },
    model: {
      collections: [
        { id: 'p', collectionName: 'p', properties: [{ id: 'id', name: 'id', type: 'string', primaryKey: true }] },
      ],
    },
    text: 'CREATE TABLE c (a int REFERENCES p, b int REFERENCES lost (x), KEY i (a)); CREATE VIEW v AS SELECT 1',
  });
  // The script gives the key no name, so one is built from both ends: table and column of the
  // parent, then those of the child.
  expect(parts.relationships).toMatchObject([{ name: 'fk_p_id_to_c_a', parentField: [['p', 'id']] }]);
  expect(warnings?.map(({ skipped }) => skipped)).toEqual(['foreign key', 'view', 'index']);
});

// Places count from 1. In the first case "CREATE TABLE t " takes 15 characters, so the unexpected
// `a` is at column 16. PGDMP begins the binary archives of `pg_dump`, which hold no SQL text, and
// the message names the command that makes a script of one.
test.each([
  ['postgres', '\nCREATE TABLE t a;', "can't be read as PostgreSQL", { line: 2, column: 16 }],
  ['postgres', '\n', 'File is empty', undefined],
  ['postgres', 'PGDMP\u0001\u000E', 'pg_restore --schema-only', undefined],
  ['mssql', '\n{"a": 1}', "no statement begins with '{'", { line: 2, column: 1 }],
])('%s: a wrong file gives a sentence with the place', async (dialect, text, sentence, place) => {
  // Without an expected place, the spread adds nothing and the place isn't compared, as for an
  // empty file.
  await expect(read(jsonTarget, dialect, text)).rejects.toMatchObject({
    message: expect.stringContaining(sentence),
    ...(place && { place }),
  });
});

test('a script of another dialect is noticed by its tables', async () => {
  // `$$` means nothing to SQL Server, and the function in front swallows the rest. Both tables are
  // in the text but not in the result, and this difference is what gives the wrong dialect away.
  const script = 'CREATE FUNCTION f() RETURNS int AS $$ SELECT 1 $$;\nCREATE TABLE t (a int);\nCREATE TABLE u (a int);';
  const { warnings } = await read(exampleTarget, 'mssql', script);
  expect(warnings?.[0]?.message).toBe(
    'The script creates 2 tables, but read as SQL Server it has 0. Read as PostgreSQL, it has 2.',
  );
  // The counter-example: one table is created and none is left, but because the script drops it.
  // Comparing the text with the final tables alone would raise a false alarm.
  const migration = await read(exampleTarget, 'mssql', 'CREATE TABLE t (a int);\nDROP TABLE t;');
  expect(migration.warnings ?? []).toEqual([]);
});

// Each script has a word that speaks for the wrong dialect: a column called `timestamp`, VARCHAR2
// in SQLite, a table called `warehouse`. One such word must not win over a reading that brings all
// tables.
test.each([
  [
    'SQL Server with a column "timestamp"',
    'CREATE TABLE dbo.a (timestamp datetime NOT NULL, b varbinary(max), c money)\nCREATE TABLE dbo.b (a bit)',
  ],
  [
    'SQLite',
    'CREATE TABLE IF NOT EXISTS "a" (id INTEGER PRIMARY KEY AUTOINCREMENT, "b" VARCHAR2(9) COLLATE NOCASE);\nCREATE TABLE b (a);',
  ],
  [
    'H2',
    `CREATE CACHED TABLE "PUBLIC"."A"("ID" BIGINT NOT NULL, "B" CHARACTER VARYING(9));
     CREATE MEMORY TABLE "PUBLIC"."B"("ID" BIGINT);
     ALTER TABLE "PUBLIC"."A" ADD CONSTRAINT "PUBLIC"."K" PRIMARY KEY("ID");`,
  ],
  ['a table "warehouse"', 'create table warehouse (w_id int not null);\ncreate table district (d_id int);'],
])('%s: where nobody has chosen a dialect, all tables are read', async (_, text) => {
  const { parts } = await readText(readDdl, { text, target: exampleTarget, options: {} });
  expect(parts.collections).toHaveLength(2);
});

test('a table that stands inside of another statement is named', async () => {
  // In SQL Server a procedure goes on until the batch ends, so `b` belongs to the body of `p`, and
  // `c` is behind GO and free again. Since the author may have forgotten a GO, `b` is named rather
  // than passed over.
  const script = `CREATE TABLE a (id int)\nGO\nCREATE PROCEDURE p AS SELECT 1\nCREATE TABLE b (id int)\nGO\nCREATE TABLE c (id int)`;
  const { warnings } = await read(exampleTarget, 'mssql', script);
  expect(warnings?.[0]).toMatchObject({ message: expect.stringContaining("can't be read: b."), skipped: 'table' });
});

test('a table in the default schema of another database is read, and not named as lost', async () => {
  // The two dots leave out the schema. A search for names that expects one between them would miss
  // `orders` in the result and report it.
  const { parts, warnings } = await read(exampleTarget, 'mssql', 'CREATE TABLE sales..orders (id int)');
  expect([parts.collections?.map(({ code }) => code), warnings]).toEqual([['orders'], []]);
});

// The cases differ in what ends a routine: GO, a changed delimiter, or the END of its block.
// Teradata's is the hardest, as BEGIN and END are also the start and end of a transaction there,
// and even functions, so that counting these words would find the wrong end.
test.each([
  ['mssql', 'GO\nCREATE PROCEDURE p AS\nBEGIN\n@\nEND\nGO\n'],
  ['mysql', 'DELIMITER $$\nCREATE PROCEDURE p()\n@\n$$\nDELIMITER ;\n'],
  ['db2', 'CREATE TRIGGER r AFTER INSERT ON a BEGIN\n@\nEND;'],
  ['snowflake', 'CREATE TASK k AS BEGIN\n@\nEND;\n'],
  [
    'teradata',
    'CREATE PROCEDURE p () BEGIN BEGIN TRANSACTION; SELECT BEGIN(v) FROM a WHERE END(v) IS NULL; END TRANSACTION;\n@\nEND;',
  ],
])('%s: what a routine creates when it runs is no table of the script', async (dialect, routine) => {
  // The tables around the routine check both sides: `b` would show that its start was missed, and
  // a missing `c` that its end was. `replace` with a text changes the first `@`, and each routine
  // has one.
  const script = `CREATE TABLE a (id int);\n${routine.replace('@', 'CREATE TABLE b (id int);')}\nCREATE TABLE c (id int);`;
  const { parts, warnings = [] } = await read(exampleTarget, dialect, script);
  expect(parts.collections?.map(({ code }) => code)).toEqual(['a', 'c']);
  // Other warnings are allowed, for instance about the routine itself. What must not come is the
  // sentence that counts the tables which the script creates.
  expect(warnings.filter(({ message }) => message.includes('creates'))).toEqual([]);
});

// `bigserial`, `bytea` and `gen_random_uuid` speak for PostgreSQL. Table b lacks its opening
// bracket and can't be read there, but that is no reason to switch. Table c has a comma before its
// closing bracket, with a comment between them, and is read all the same.
test('a dialect that less speaks for takes no script over for a single table', async () => {
  const text = `CREATE TABLE a (id bigserial, b jsonb);
CREATE TABLE b id uuid DEFAULT gen_random_uuid();
CREATE TABLE c (a bytea, b text, -- the last one
);`;
  const { parts, warnings } = await readText(readDdl, { text, target: exampleTarget, options: {} });
  const types = parts.collections?.map(({ properties }) => properties?.map(describeType));
  expect(types).toEqual([
    ['bigint', 'json'],
    ['varbinary', 'varchar'],
  ]);
  expect(warnings?.[0]).toMatchObject({ message: expect.stringContaining('Table b is left out'), place: { line: 2 } });
});

test.each(['postgres', 'oracle', 'db2', 'mssql', 'mariadb', 'snowflake'])(
  '%s: a sequence keeps its limits, or they are missed',
  async (dialect) => {
    const start = 'START WITH 5 INCREMENT BY 2 MINVALUE 3 MAXVALUE 100';
    // The second sequence denies the cycle, which Oracle writes as one word and the others as two.
    // Reading CYCLE without the word before it would turn it into the opposite.
    const script = `CREATE SEQUENCE s.a ${start} CYCLE CACHE 7; CREATE SEQUENCE s.b ${dialect === 'oracle' ? 'NOCYCLE' : 'NO CYCLE'}; CREATE TABLE s.t (a int);`;
    const { parts, warnings } = await read(exampleTarget, dialect, script);
    expect(parts.buckets).toMatchObject([
      {
        sequences: [{ start: 5, increment: 2, minValue: 3, maxValue: 100, cycle: true, cacheValue: 7 }, { name: 'b' }],
      },
    ]);
    // `toMatchObject` ignores properties that it isn't told about, so a wrong `cycle` at `b` would
    // pass above. Counting it in the whole text makes sure that `a` alone has one.
    expect(JSON.stringify(parts.buckets).match(/"cycle":true/g)).toHaveLength(1);
    expect(warnings).toEqual([]);

    // A target whose sequences have just a name, so that each limit has to show up among the
    // warnings. The pattern at the end also fixes their order.
    const named = { propertyKeyword: 'name', propertyType: 'text' };
    const containerLevelConfig = [
      { structure: [{ propertyKeyword: 'sequences', propertyType: 'group', structure: [named] }] },
    ];
    const target = buildTarget({
      package: { name: 'plain' },
      properties_pane: { container_level: { containerLevelConfig } },
    });
    const lost = (await read(target, dialect, script)).warnings?.map(({ message }) => message).join();
    expect(lost).toMatch(/MINVALUE of a sequence.*MAXVALUE of a sequence.*CYCLE of a sequence.*CACHE of a sequence/);
  },
);

test('tables without a schema go to the one that the target has by itself', async () => {
  const { containerName } = await read(exampleTarget, 'mysql', 'CREATE TABLE t (a int);');
  expect(containerName).toBe('dbo');
  // Tables alone need no container in the result, as `containerName` tells where they go. A
  // sequence is kept inside of its schema, so here `dbo` has to be created to hold it.
  const { parts } = await read(exampleTarget, 'oracle', 'CREATE SEQUENCE s; CREATE TABLE t (a INT);');
  expect(parts.buckets).toMatchObject([{ name: 'dbo', sequences: [{ name: 's' }] }]);
});

// Each expected text has the columns of one table. A bare name means the table in the current
// schema, so after USE, `t` is a new table and `ALTER TABLE t ADD e` changes that one, "c e". If
// the current schema has no such table, as in the last case, the one that exists elsewhere is
// meant, and `b` is added to it.
test.each([
  ['hive', 'CREATE TABLE t (a INT); USE sales; CREATE TABLE t (b INT);', ['a', 'b']],
  ['db2', 'SET SCHEMA sales; CREATE TABLE t (a INT); SET SCHEMA DEFAULT; CREATE TABLE t (b INT);', ['a', 'b']],
  ['mysql', 'CREATE TABLE sales.t (a INT); ALTER TABLE t ADD b INT;', ['a b']],
  [
    'mssql',
    'CREATE TABLE t (a INT); USE sales; CREATE TABLE u (b INT); CREATE TABLE t (c INT); ALTER TABLE u ADD d INT; ALTER TABLE t ADD e INT;',
    ['a', 'b d', 'c e'],
  ],
  ['mssql', 'CREATE TABLE t (a INT); USE sales; ALTER TABLE t ADD b INT;', ['a b']],
])('%s: a table without a schema is none of that name in another', async (dialect, script, expected) => {
  const { parts } = await read(exampleTarget, dialect, script);
  expect(parts.collections?.map(({ properties = [] }) => properties.map(({ name }) => name).join(' '))).toEqual(
    expected,
  );
});

test('a sequence keeps its name in a target that calls it "name"', async () => {
  const { parts } = await read(
    exampleTarget,
    'oracle',
    'CREATE SEQUENCE s.ids START WITH 7; CREATE TABLE s.t (a DATE);',
  );
  expect(parts.buckets).toMatchObject([{ sequences: [{ name: 'ids', start: 7 }] }]);
});

test('a script tells its dialect, and who wants it read as another one is told', async () => {
  // Backquotes, AUTO_INCREMENT and KEY inside of the table speak for MySQL, so no dialect is given
  // at first. The three reads below then choose one against this evidence.
  const text = 'CREATE TABLE `t` (`a` int AUTO_INCREMENT, `b` timestamp, KEY `k` (`b`));';
  const { parts, warnings } = await readText(readDdl, { text, target: exampleTarget, options: {} });
  expect(parts.collections?.[0]?.properties?.map(describeType)).toEqual(['int', 'datetime2']);
  expect(warnings).toEqual([]);

  // A choice is respected as long as the script can be read: SQL Server gives a result with a
  // warning, PostgreSQL fails and adds the guess to its error. MariaDB is close enough to MySQL to
  // need no remark.
  const asked = await read(exampleTarget, 'mssql', text);
  const message = 'The script looks like MySQL, but was read as SQL Server. Check the dialect.';
  expect(asked.warnings).toContainEqual(expect.objectContaining({ message }));
  expect((await read(exampleTarget, 'mariadb', text)).warnings).toEqual([]);
  await expect(read(exampleTarget, 'postgres', text)).rejects.toThrow('It looks like MySQL.');
});

// Inherited columns come before own ones, hence id, a, b. The child needs copies of them: if it
// shared the columns of its parent, SET DEFAULT and SET NOT NULL would change the parent, too.
test.each([
  ['CREATE TABLE child (b int) INHERITS (parent)', ['id', 'a', 'b']],
  ['CREATE TABLE child PARTITION OF parent FOR VALUES IN (1)', ['id', 'a']],
])('%s: what it changes of inherited columns holds for it alone', async (child, names) => {
  const { parts } = await read(
    exampleTarget,
    'postgres',
    `CREATE TABLE parent (id int PRIMARY KEY, a numeric(5,2)); ${child};
     ALTER TABLE ONLY child ALTER COLUMN a SET DEFAULT 4, ALTER COLUMN a SET NOT NULL;
     COMMENT ON COLUMN child.a IS 'why';
     CREATE TABLE grandchild () INHERITS (child);
     ALTER TABLE grandchild ALTER COLUMN a SET DEFAULT 5;`,
  );
  // The grandchild is created after the changes, so its `a` starts as the child's, with NOT NULL,
  // and then gets 5 in place of 4. The parent must still have neither a default nor NOT NULL.
  const [parent, changed, below] = parts.collections!.map(({ properties }) => properties ?? []);
  const a = { childType: 'decimal', precision: 5, scale: 2, required: true };
  expect(parent).toMatchObject([{ primaryKey: true }, { name: 'a', required: false }]);
  expect(parent?.[1]?.default).toBeFalsy();
  expect(changed?.map(({ name }) => name)).toEqual(names);
  expect(changed?.[1]).toMatchObject({ ...a, default: 4, description: 'why' });
  expect(below?.map(({ name }) => name)).toEqual(names);
  expect(below?.[1]).toMatchObject({ ...a, default: 5 });
});

test.each(['mssql', 'postgres', 'mysql', 'oracle', 'db2'])(
  '%s: tables that name no schema are in the one that their foreign keys name',
  async (dialect) => {
    // The key asks for `sales.a`, but the script creates a bare `a`. Taken literally, the key
    // would lead nowhere; so the reference shows which schema the bare names mean, and both tables
    // go there. Case is ignored in the name of the schema.
    const script = `CREATE TABLE a (id int PRIMARY KEY); CREATE TABLE b (a int, FOREIGN KEY (a) REFERENCES sales.a (id));`;
    const { parts, warnings } = await read(exampleTarget, dialect, script);
    const [sales] = parts.buckets!;
    expect(parts.buckets).toMatchObject([{ name: expect.stringMatching(/^sales$/i) }]);
    expect(parts.collections).toMatchObject([{ bucketId: sales?.id }, { bucketId: sales?.id }]);
    expect(parts.relationships).toHaveLength(1);
    expect(warnings).toEqual([]);
  },
);

test('a foreign key that is only added where it is missing is one in PostgreSQL, too', async () => {
  // PostgreSQL has no IF NOT EXISTS for constraints, but scripts contain it. It has to be skipped
  // as words, so that the name of the constraint is still `k`.
  const script = `CREATE TABLE a (id int PRIMARY KEY); CREATE TABLE b (a int);
    ALTER TABLE b ADD CONSTRAINT IF NOT EXISTS k FOREIGN KEY (a) REFERENCES a;`;
  expect((await read(exampleTarget, 'postgres', script)).parts.relationships).toHaveLength(1);
});

test('checks need no brackets, and keys may only be added where they are missing', async () => {
  // Without brackets, the end of a check has to be found from its expression. After `role IN ('x',
  // 'y')` it is complete, so NOT NULL belongs to the column; after `lower(role)`, IS NOT NULL is
  // still part of it.
  const script = `CREATE TABLE a (id int PRIMARY KEY, role varchar(9) CHECK role IN ('x', 'y') NOT NULL, CHECK lower(role) IS NOT NULL);
    CREATE TABLE b (a int, [check] varchar(9));
    ALTER TABLE b ADD CONSTRAINT IF NOT EXISTS k FOREIGN KEY (a) REFERENCES a;`;
  const { parts } = await read(exampleTarget, 'mssql', script);
  const [first, second] = parts.collections!;
  expect(first?.properties?.map(({ name, required }) => [name, required])).toEqual([
    ['id', true],
    ['role', true],
  ]);
  expect(first?.chkConstr).toMatchObject([
    { constrExpression: "role IN ('x', 'y')" },
    { constrExpression: 'lower(role) IS NOT NULL' },
  ]);
  // `[check]` in brackets is a name. Taken for the keyword, it would leave this table with one
  // column.
  expect(second?.properties).toHaveLength(2);
  expect(parts.relationships).toHaveLength(1);
});

test('a comment ends the statements of some exports for Oracle', async () => {
  // The same `--/` stands inside of the routine, followed by `NULL;`, where it has to stay a
  // comment. It counts as an end if the next line begins with a word such as CREATE; otherwise the
  // procedure would be cut in two.
  const routine = 'CREATE PROCEDURE p AS\nBEGIN\n  NULL;\n  --/\n  NULL;\nEND;';
  const script = ['CREATE TABLE a (id NUMBER)', routine, 'CREATE TABLE b (id NUMBER)'].join('\n--/\n');
  expect((await read(exampleTarget, 'oracle', script)).parts.collections).toHaveLength(2);
});

// A partition lists columns without types, so `v` and `a` have to take theirs from `m` and add the
// rest to it. None of this may reach back: `v` of the parent stays without NOT NULL.
test('a partition keeps what it says of its columns, and its own keys', async () => {
  const { parts } = await read(
    exampleTarget,
    'postgres',
    `CREATE TABLE a (id int PRIMARY KEY); CREATE TABLE m (id int, v numeric(5,2), a int) PARTITION BY RANGE (id);
     CREATE TABLE m1 PARTITION OF m (v DEFAULT 9 NOT NULL CHECK (v > 1), a REFERENCES a, PRIMARY KEY (id))
       FOR VALUES FROM (1) TO (9);`,
  );
  const [, parent, partition] = parts.collections!;
  expect(parent?.properties?.[1]).toMatchObject({ name: 'v', required: false });
  expect(partition?.properties).toMatchObject([
    { name: 'id', childType: 'int', primaryKey: true },
    { name: 'v', childType: 'decimal', precision: 5, default: 9, required: true },
    { name: 'a', childType: 'int' },
  ]);
  expect(partition?.chkConstr).toMatchObject([{ constrExpression: 'v > 1' }]);
  // Only the partition has the reference, so the one relationship starts there and not at `m`,
  // which has a column of the same name.
  expect(parts.relationships).toMatchObject([{ childCollection: partition?.id }]);
});

test('a partition has the keys of its table once, also where a dump creates them for both', async () => {
  // `n` has the keys from its own statement and would get them again from `m` when it is attached.
  // The unique key has the columns of the primary key in another order and has to survive as a
  // separate one, so each table ends with one of each.
  const keys = 'PRIMARY KEY (a, b), UNIQUE (b, a)';
  const { collections } = await modelOfDdl(
    `CREATE TABLE m (a int, b int, ${keys}) PARTITION BY RANGE (a); CREATE TABLE n (a int, b int, ${keys});
     ALTER TABLE m ATTACH PARTITION n FOR VALUES FROM (1) TO (9);`,
    'postgres',
  );
  expect(collections?.map(({ primaryKey, uniqueKey }) => [primaryKey, uniqueKey])).toEqual([
    [[expect.anything()], [expect.anything()]],
    [[expect.anything()], [expect.anything()]],
  ]);
});

test('a text that refers to a number leaves the key a number', async () => {
  const { collections } = await modelOfDdl(
    `CREATE TABLE users (id serial PRIMARY KEY); CREATE TABLE a (u varchar(20) REFERENCES users);
     CREATE TABLE b (u bigint REFERENCES users);`,
    'postgres',
  );
  // `serial` alone would be an int. The `bigint` that refers to it widens the key, because both
  // ends need one type in SQL Server. The `varchar` must not do the same, or the key would lose
  // its numbering.
  expect(collections?.map(({ properties: [field] = [] }) => field?.childType)).toEqual(['bigint', 'varchar', 'bigint']);
});

test.each(['postgres', 'mysql', 'db2', 'snowflake'])('%s: a schema without tables stays', async (dialect) => {
  const { parts } = await read(exampleTarget, dialect, 'CREATE SCHEMA empty; CREATE TABLE s.t (a int);');
  // Sorted, because the order of the schemas doesn't matter here, just that the empty one is
  // there.
  expect(parts.buckets?.map(({ name }) => name).toSorted()).toEqual(['empty', 's']);
});

// NOT NULL decides the parent's side: with it each child has a parent, "1", without it "0..1". The
// child's side is "0..1" if the column alone is unique. In the last case p is unique just together
// with b, so several rows may share a parent, and it stays "1..n".
test.each([
  ['p int NOT NULL', '1', '1..n'],
  ['p int', '0..1', '1..n'],
  ['p int PRIMARY KEY', '1', '0..1'],
  ['p int UNIQUE', '0..1', '0..1'],
  ['p int NOT NULL, b int NOT NULL, PRIMARY KEY (p, b)', '1', '1..n'],
])('a foreign key of a table with %s joins %s to %s', async (columns, parentCardinality, childCardinality) => {
  const target = exampleTarget;
  const tables = `CREATE TABLE p (id int PRIMARY KEY); CREATE TABLE c (${columns});`;
  const key = 'ALTER TABLE c ADD CONSTRAINT k FOREIGN KEY (p) REFERENCES p (id);';
  for (const dialect of ['postgres', 'mysql']) {
    const { parts } = await read(target, dialect, tables + key);
    expect(parts.relationships).toMatchObject([{ parentCardinality, childCardinality }]);

    // The same key again, but in a later script that knows the tables from the model alone. The
    // cardinality then has to be worked out from the model's fields, and must not differ from the
    // first way.
    const result = await read(target, dialect, tables);
    const model = await mergeFile(target, getEmptyModel(target), { path: 'tables.sql', format: 'ddl', result });
    const later = await readText(readDdl, { text: key, target, model, options: { dialect } });
    expect(later.parts.relationships).toMatchObject([{ parentCardinality, childCardinality }]);
  }
});

test('names with spaces are no lost tables, and CR alone ends a line', async () => {
  // A lone `\r` has to end the comment `-- b`. If it didn't, the comment would run on over GO and
  // the second table. The names in brackets have spaces, which a search for created tables must
  // not cut at.
  const script = 'CREATE TABLE [Order Details] (a int) -- b\rGO\rCREATE TABLE dbo.[c d] (a int)';
  const { parts, warnings } = await read(exampleTarget, 'mssql', script);
  expect(parts.collections?.map(({ collectionName }) => collectionName)).toEqual(['Order Details', 'c d']);
  expect(warnings).toEqual([]);
});

test('a dialect that skips more is no better guess', async () => {
  // NOT NUL is a misspelling in a script that is otherwise PostgreSQL's. Other dialects might get
  // through it by skipping more, so what was left out has to count against them. Here not even
  // `options` is given.
  const script = 'CREATE TABLE t (id serial PRIMARY KEY, a text NOT NUL, b boolean, c jsonb);';
  const { readAs, warnings } = await readText(readDdl, { text: script, target: exampleTarget });
  expect([readAs, warnings?.map(({ message }) => message)]).toEqual([
    'PostgreSQL',
    ["The clause NOT NUL can't be read, and is left out."],
  ]);
});

test('PostgreSQL: functions in quotes are the same functions, and tables with such names stay tables', async () => {
  // Three things look alike and must be told apart: `"now"()` is a call, `'"now"()'` is a text
  // whose quotes belong to it, and `"public"."rank"("id")` is a table with its column, though
  // `rank` is also a function.
  const script = `CREATE SEQUENCE "public"."t_id_seq"; CREATE TABLE "public"."rank" ("id" integer PRIMARY KEY);
    CREATE TABLE "public"."t" (
      "id" integer DEFAULT "nextval"('"public"."t_id_seq"'::"regclass") NOT NULL,
      "at" timestamp DEFAULT "now"(), "n" "text" DEFAULT '"now"()'::"text", CONSTRAINT "c" CHECK (("length"("n") > 0)));
    ALTER TABLE ONLY "public"."t" ADD CONSTRAINT "f" FOREIGN KEY ("id") REFERENCES "public"."rank"("id");`;
  const written = await writeDdl(await modelOfDdl(script, 'postgres'));
  // The pattern picks the lines that show each case: the sequence has become IDENTITY, the call
  // CURRENT_TIMESTAMP, the text is unchanged, `length` is translated to LEN, and the key still
  // leads to `rank`.
  expect(written.match(/^\t\[(?:id|at|n)\].*DEFAULT.*$|IDENTITY|CHECK.*|REFERENCES.*$/gm)).toEqual([
    'IDENTITY',
    '\t[at] DATETIME2 DEFAULT CURRENT_TIMESTAMP,',
    '\t[n] VARCHAR(MAX) DEFAULT N\'"now"()\',',
    'CHECK (LEN([n]) > 0),',
    'REFERENCES [public].[rank] ([id])',
  ]);
});

test("Redshift: keys at columns are the table's", async () => {
  // A table has one DISTKEY, so the ALTER replaces `a` with `c` instead of adding to it. SORTKEY
  // at two columns is different: both are collected into one key, in the order of the columns.
  const script = 'CREATE TABLE t (a int DISTKEY, b int SORTKEY, c date SORTKEY); ALTER TABLE t ALTER DISTKEY c;';
  const written = await writeDdl(await modelOfDdl(script, 'redshift'), { format: 'redshift' });
  expect(written).toContain('DISTSTYLE KEY\nDISTKEY (c)\nSORTKEY (b, c)');
});

test('Redshift: what a target can’t keep of how a table is stored is named', async () => {
  const script = `CREATE TABLE t (a int ENCODE az64 DISTKEY, b int ENCODE raw SORTKEY, c int ENCODE auto);
    CREATE TABLE u (a int) DISTSTYLE ALL;`;
  const { warnings } = await read(mongoDbTarget, 'redshift', script);
  // One warning covers both tables. Options that occur more than once are counted, and ENCODE
  // three times gives 2, since `auto` leaves the choice to the database and is no loss.
  expect(warnings).toMatchObject([{ skipped: 'option', names: ['ENCODE 2 times', 'DISTKEY', 'SORTKEY', 'DISTSTYLE'] }]);
});

test('two databases may both have a schema dbo, also after the next import, and after one of only the second', async () => {
  const second = 'USE B\nGO\nCREATE TABLE dbo.t (a int, b int)';
  const both = `USE A\nGO\nCREATE TABLE dbo.t (a int)\nGO\n${second}`;
  let model = getEmptyModel(exampleTarget);
  // The second round must change nothing. The third has database B alone and a new column `c`, and
  // its `dbo` has to find `B.dbo` from the first round; going by the name of the schema, it would
  // change the table of A.
  for (const text of [both, both, second.replace('b int', 'b int, c int')]) {
    const result = await readText(readDdl, { text, target: exampleTarget, model, options: { dialect: 'mssql' } });
    model = await mergeFile(exampleTarget, model, { path: 'a.sql', format: 'ddl', result });
  }
  expect(model.buckets?.map(({ name }) => name)).toEqual(['dbo', 'B.dbo']);
  expect(model.collections?.map(({ properties }) => properties?.map(getNameInDatabase))).toEqual([
    ['a'],
    ['a', 'b', 'c'],
  ]);
  // Both tables are called `dbo.t` in their databases. The prefix `B.` is for the model, so it
  // must neither count as a clash of names nor appear in the script, where USE separates them.
  expect(findNameFaults({ target: exampleTarget, model }).repeated).toEqual([]);
  expect((await writeDdl(model)).match(/^(?:USE|CREATE (?:TABLE|SCHEMA)) .*$/gm)).toEqual([
    'USE [A]',
    'CREATE TABLE [dbo].[t] (',
    'USE [B]',
    'CREATE TABLE [dbo].[t] (',
  ]);
});

// Both scripts put the same table and view into two databases. A change of user, as in `\connect -
// alice`, keeps the database, so `notes` is still in crm. In Db2's script, the blanks at the end
// of "PUBLIC  " are padding and must not make another schema.
test.each([
  [
    'postgres',
    String.raw`\connect shop
      @
      \connect -reuse-previous=on "dbname='crm'"
      @
      CREATE TABLE public.orders (b int REFERENCES public.users);
      \connect - alice
      CREATE TABLE public.notes (d int);`,
  ],
  [
    'db2',
    `CONNECT TO shop;
      @
      CONNECT RESET;
      CONNECT TO crm USER alice;
      @
      CREATE TABLE "PUBLIC  ".orders (b int REFERENCES public.users);
      CREATE TABLE public.notes (d int);`,
  ],
])('%s: the export of a server keeps its databases apart', async (dialect, script) => {
  const users = 'CREATE TABLE public.users (a int PRIMARY KEY); CREATE VIEW public.v AS SELECT * FROM public.users;';
  const { parts, warnings } = await read(exampleTarget, dialect, script.replaceAll('@', users));
  const { buckets = [], collections = [], relationships = [] } = parts;
  const nameOf = (id: unknown) => buckets.find((bucket) => bucket.id === id)?.name;
  expect(collections.map(({ code, bucketId }) => [nameOf(bucketId), code])).toEqual([
    ['public', 'users'],
    ['crm.public', 'users'],
    ['crm.public', 'orders'],
    ['crm.public', 'notes'],
  ]);
  expect(buckets).toMatchObject([{ databaseName: 'shop' }, { databaseName: 'crm', code: 'public' }]);
  // There are two tables `users`, and the key of `orders` has to lead to the one in its own
  // database, the second.
  expect(relationships.map(({ parentCollection }) => parentCollection)).toEqual([collections[1]?.id]);
  expect(parts.views?.map(({ bucketId }) => nameOf(bucketId))).toEqual(['public', 'crm.public']);
  expect(warnings).toEqual([]);
});

test('Snowflake: names that need their quotes keep them, as do TRANSIENT and SECURE', async () => {
  // Snowflake stores names without quotes in upper case, so "id" needs its quotes and "ID"
  // doesn't. Beside a column that needs them, the others are written as they are stored, also in
  // quotes: `name` becomes "NAME". In `orders` no name needs quotes, so `c` stays as it was.
  const script = `create table S.RAW."customers" ("id" number, name varchar); create table orders ("ID" number, c number);
    create transient table "low".t (a int); create table mixed ("b" int, c int); create secure view "v" as select 1 as x;
    create view w ("a", b) as select 1, 2;`;
  const written = await writeDdl(await modelOfDdl(script, 'snowflake'), { format: 'snowflake' });
  // The lookahead leaves out CREATE DATABASE, which the `S` in front of the first table would
  // otherwise bring into the list.
  expect(written.match(/^(?:CREATE (?!DATABASE).*|\t.*)$/gm)).toEqual([
    'CREATE SCHEMA RAW;',
    'CREATE TABLE RAW."customers" (',
    '\t"id" DECIMAL(38,0),',
    '\t"NAME" VARCHAR',
    'CREATE SCHEMA IF NOT EXISTS PUBLIC;',
    'CREATE TABLE PUBLIC.orders (',
    '\tID DECIMAL(38,0),',
    '\tc DECIMAL(38,0)',
    'CREATE TABLE PUBLIC."MIXED" (',
    '\t"b" INT,',
    '\t"C" INT',
    'CREATE SECURE VIEW PUBLIC."v"',
    'CREATE VIEW PUBLIC."W" (',
    '\t"a",',
    '\t"B"',
    'CREATE SCHEMA "low";',
    'CREATE TRANSIENT TABLE "low".t (',
    '\ta INT',
  ]);
});

test('SQL Server: what a model has no place for is named, and a view keeps the attribute that its index needs', async () => {
  // The start value is the least `bigint`. It has to be kept as text, because JavaScript would
  // print it as a number with rounded last digits.
  const script = `CREATE TABLE dbo.t (id bigint IDENTITY(-9223372036854775808, 1) NOT NULL, at smalldatetime, CONSTRAINT c CHECK (id > 0))
    ON [FG] WITH (DATA_COMPRESSION = PAGE)
GO
ALTER TABLE dbo.t NOCHECK CONSTRAINT c
GO
CREATE VIEW dbo.v WITH SCHEMABINDING, VIEW_METADATA AS SELECT id FROM dbo.t`;
  const { warnings } = await read(exampleTarget, 'mssql', script);
  // One warning gathers everything that is lost. SCHEMABINDING is not among it, since SQL Server
  // demands it for a view with an index.
  const options = ['SMALLDATETIME', 'NOT ENFORCED', 'ON another filegroup', 'DATA_COMPRESSION', 'VIEW_METADATA'];
  expect(warnings).toMatchObject([{ skipped: 'option', names: options }]);
  const written = await writeDdl(await modelOfDdl(script));
  expect(written).toContain('IDENTITY(-9223372036854775808, 1)');
  expect(written).toContain('WITH SCHEMABINDING');
});

test('a property and a key can lead to another table, wherever the script creates it', async () => {
  // Two properties that the example target lacks: one takes a table and the other a list of
  // columns. They are merged into its configuration, so that the rest of it works as before.
  const structure = [
    {
      propertyName: 'Base table',
      propertyKeyword: 'auxiliaryBaseTable',
      propertyType: 'selecthashed',
      template: 'entities',
    },
    {
      propertyName: 'Base column',
      propertyKeyword: 'auxiliaryBaseColumn',
      propertyType: 'fieldList',
      template: 'orderedList',
    },
  ];
  const own = { properties_pane: { entity_level: { entityLevelConfig: { structure } } } };
  const target = buildTarget(mergePluginTrees(own, examplePluginTree));
  const store = (table: string) =>
    `CREATE AUXILIARY TABLE hr.photos_of_${table} IN db.ts STORES hr.${table} COLUMN photo;`;
  // The auxiliary table comes before `hr.emp`, so its references can't be resolved when its
  // statement is read, but only when all tables are known. `hr.lost` is never created.
  const result = await read(
    target,
    'db2',
    `${store('emp')} ${store('lost')} CREATE TABLE hr.emp (id INTEGER, photo BLOB(1M));`,
  );
  const { warnings } = result;
  const model = await mergeFile(target, getEmptyModel(target), { path: 'a.sql', format: 'ddl', result });
  const [photos, lost, emp] = model.collections!;
  const column = emp!.properties![1]!.id;
  // The names in the script have been replaced by ids: that of the table, and for the column an
  // entry with its id and the path to it.
  expect(photos).toMatchObject({
    auxiliaryBaseTable: emp!.id,
    auxiliaryBaseColumn: [{ keyId: column, path: [emp!.id, column] }],
  });
  // A reference that leads nowhere is left empty instead of keeping the name, which would stand
  // where an id is expected. The first warning names the table.
  expect(lost).toMatchObject({ auxiliaryBaseTable: '', auxiliaryBaseColumn: [] });
  expect(warnings?.map(({ message }) => message)).toEqual([
    expect.stringContaining('"hr.lost", which isn'),
    expect.stringContaining('AUXILIARY'),
  ]);
});

test('a migration changes a column that people have renamed, also where it has renamed the table before', async () => {
  const migrate = async (model: Model, path: string, text: string) => {
    const result = await readText(readDdl, { text, target: exampleTarget, model, options: { dialect: 'postgres' } });
    return mergeFile(exampleTarget, model, { path, format: 'ddl', result });
  };
  const first = await migrate(getEmptyModel(exampleTarget), 'V1.sql', 'CREATE TABLE a (n int);');
  // Stands for a person who renames the column in the model. The database still calls it `n`, and
  // so does the next migration.
  const renamed = mapFields(first, (field) => ({ ...field, name: 'amount' }));
  // The second statement uses the new name of the table and the old one of the column, so both
  // changes have to be followed at once. If either were missed, there would be a second table or a
  // second column, or `amount` would stay an int.
  const script = 'ALTER TABLE a RENAME TO b; ALTER TABLE b ALTER COLUMN n TYPE bigint;';
  const { collections } = await migrate(renamed, 'V2.sql', script);
  expect(collections).toMatchObject([{ collectionName: 'b', properties: [{ name: 'amount', childType: 'bigint' }] }]);
});
