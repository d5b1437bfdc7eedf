/*
 * Checks the commands that come out of whole PostgreSQL scripts, from the text to the plain data
 * that the window receives. A helper parses a script with predictable ids and turns the result
 * into JSON and back, and a second one picks the rows of a single table. Most expectations use
 * toMatchObject, which ignores extra properties but compares the length and order of lists. Where
 * nothing else may appear, toEqual is used.
 */
import { expect, test } from 'vitest';
import { withIdSource } from '../../../../model/ids.ts';
import { parsePostgresDdl } from './parsePostgresDdl.ts';

const read = (ddl: string, settings: { readonly defaultSchemaName?: string; readonly appTarget?: string } = {}) => {
  // The count starts anew for each script, so the first id drawn is always id1, whichever tests
  // ran before.
  let count = 0;
  const drawId = () => `id${(count += 1)}`;
  // Ids are drawn while the parser runs, so the parsing has to happen inside the callback.
  const commands = withIdSource(drawId, () => parsePostgresDdl({ ddl, typeOfDb: 'postgres', ...settings }));
  // As the window gets them: what isn't set is left out.
  return JSON.parse(JSON.stringify(commands));
};

/**
 * Relies on the table being the first command. Relationships of its columns come after it and
 * aren't looked at.
 */
const readRows = (columns: string, settings = {}) =>
  read(`CREATE TABLE t (${columns});`, settings)[0].data.tableContent.rows;

// Mixes constraints of columns and of the table, because they reach the model by different ways:
// keys and checks end up inside addTable, while each foreign key becomes a command of its own.
test('a table comes with its keys and checks, and its foreign keys follow', () => {
  const [table, ...relationships] = read(
    `CREATE UNLOGGED TABLE s.t (
       a int PRIMARY KEY CHECK (a > 0),
       b int NOT NULL REFERENCES p (x) ON DELETE SET NULL,
       CONSTRAINT pair FOREIGN KEY (a, b) REFERENCES s."Q" MATCH FULL,
       CONSTRAINT range CHECK (a /* never more */ < 10),
       UNIQUE (b, a) INCLUDE (c) WITH (fillfactor = 90)
     ) PARTITION BY LIST (b, lower(c)) WITH (autovacuum_enabled = false);`,
    { defaultSchemaName: 'public' },
  );
  // The check of the table is listed before the one of column a, although it is written later. The
  // comment inside its expression survives, as the original text is taken. The partition key is
  // split: b is a plain column, and lower(c) goes to the expressions.
  expect(table.data).toMatchObject({
    schemaName: 's',
    tableName: 't',
    data: {
      unlogged: true,
      partitioning: [{ partitionMethod: 'LIST', partitionKey: ['b'], partitionExpressions: ['lower(c)'] }],
      storage_parameter: { autovacuum_enabled: false },
      uniqueKey: [{ compositeUniqueKey: ['b', 'a'], indexInclude: ['c'], indexStorageParameters: { fillfactor: 90 } }],
      chkConstr: [
        { chkConstrName: 'range', constrExpression: 'a /* never more */ < 10', noInherit: false },
        { constrExpression: 'a > 0', noInherit: false },
      ],
    },
    tableContent: {
      rows: [
        { name: 'a', type: 'integer', primaryKey: true },
        { name: 'b', required: true },
      ],
    },
  });
  // Foreign keys of the table come before those of columns. The first names no parent columns, so
  // parentFields is null rather than an empty list. The second names no schema and gets 'public'
  // from the settings, while its child keeps the schema s of the table. It has no name either, and
  // the round trip through JSON removes the undefined property, which toEqual then doesn't see.
  expect(relationships.map((command: { readonly data: object }) => command.data)).toEqual([
    {
      name: 'pair',
      parentDbName: 's',
      parentTableName: 'Q',
      parentFields: null,
      relationshipInfo: { relationshipMatch: 'FULL' },
      childDbName: 's',
      childTableName: 't',
      childFields: ['a', 'b'],
    },
    {
      parentDbName: 'public',
      parentTableName: 'p',
      parentFields: ['x'],
      relationshipInfo: { relationshipOnDelete: 'SET NULL' },
      childDbName: 's',
      childTableName: 't',
      childFields: ['b'],
    },
  ]);
});

// Covers aliases, sizes and arrays. Several names lead to one type: int4 gives integer, and
// timestamptz gives timestamp with its zone in words. Bounds in brackets become a list, so
// int[3][4] gives [3, 4] and text[] gives ['[]'], while ARRAY[4] gives the bare number 4. The pair
// box2d and box shows that similar names keep their own modes, and line_status that a type which
// merely begins like a geometric one stays as it is. A schema before geometry or vector is
// dropped, and balance%TYPE leaves the column's name as the type.
test.each([
  ['int4', { type: 'integer', quorvelanTypeData: { type: 'numeric', descriptor: { capacity: 4 } } }],
  ['double precision', { type: 'double precision' }],
  ['national character varying(10)', { type: 'varchar', length: 10 }],
  ['numeric(3, -6)', { type: 'numeric', precision: 3, scale: -6 }],
  ['timestamptz(3)', { type: 'timestamp', timePrecision: 3, timezone: 'WITH TIME ZONE' }],
  ['timestamp(3) without time zone', { type: 'timestamp', timePrecision: 3, timezone: 'WITHOUT TIME ZONE' }],
  ['interval day to second(2)', { type: 'interval', timePrecision: 2, intervalOptions: 'DAY TO SECOND' }],
  ['text', { type: 'text', array_type: [] }],
  ['text[]', { type: 'text', array_type: ['[]'] }],
  ['int[3][4]', { type: 'integer', array_type: [3, 4] }],
  ['int ARRAY[4]', { type: 'integer', array_type: 4 }],
  ['public.geometry(Point, 4326)', { type: 'geometry', mode: 'geometry', typeModifier: 'POINT', srid: '4326' }],
  ['box2d', { type: 'geometry', mode: 'box2d', typeModifier: '' }],
  ['box', { type: 'geometry', mode: 'box' }],
  ['line_status', { type: 'line_status' }],
  ['public.vector(20)', { type: 'vector', dimension: 20 }],
  ['accounts.balance%TYPE', { type: 'balance' }],
])('a column of the type %s', (type, expected) => {
  // The column is always called a, so only its type differs between the cases.
  expect(readRows(`a ${type}`)[0]).toMatchObject(expected);
});

// A default that is a plain string loses its quotes, and the doubled one inside becomes single.
// 'now()' keeps them, as it would look like a call of the function without them. Expressions are
// put together without spaces, so a + 1 gives a+1. A bare NULL is recorded as required false,
// which differs from saying nothing.
test.each([
  ["DEFAULT 'new'::character varying NOT NULL", { default: "'new'::character varying", required: true }],
  ["DEFAULT 'it''s'", { default: "it's" }],
  ["DEFAULT 'now()'", { default: "'now()'" }],
  ['DEFAULT a + 1', { default: 'a+1' }],
  ['CONSTRAINT u UNIQUE', { unique: true }],
  [
    'CONSTRAINT u UNIQUE NULLS NOT DISTINCT',
    { unique: true, uniqueKeyOptions: [{ constraintName: 'u', nullsDistinct: 'NULLS NOT DISTINCT' }] },
  ],
  ['COLLATE "C" NULL', { collationRule: 'C', required: false }],
])('a column with %s', (constraints, expected) => {
  // The base type is text, which takes a collation as well as a default.
  expect(readRows(`a text ${constraints}`)[0]).toMatchObject(expected);
});

// The target changes what INT means, and nothing else in the row's definition tells the two cases
// apart. The reader of columns keeps definitions between calls, so this also depends on the target
// being part of its key.
test('CockroachDB has an INT of 8 bytes; other names of the type keep their size', () => {
  const rows = readRows('a INT, b int4, c numeric', { appTarget: 'CockroachDB' });
  // INT gets 8 bytes and int4 keeps 4. The numeric column has no size, only the decimal mode.
  expect(rows.map((row: { readonly quorvelanTypeData: object }) => row.quorvelanTypeData)).toEqual([
    { type: 'numeric', descriptor: { capacity: 8 } },
    { type: 'numeric', descriptor: { capacity: 4 } },
    { type: 'numeric', mode: 'decimal', descriptor: { mode: 'decimal' } },
  ]);
});

// Tables and views nested in CREATE SCHEMA are commands of their own and take over its name.
test('what is created together with a schema belongs to it', () => {
  // The semicolon after the view ends the schema's statement, so p stands outside of it.
  const commands = read(`
    CREATE SCHEMA sales CREATE TABLE o (id int) CREATE VIEW v AS SELECT id FROM o;
    CREATE TABLE p ();`);
  expect(commands).toMatchObject([
    { type: 'addTable', data: { schemaName: 'sales', tableName: 'o' } },
    { type: 'addView', data: { schemaName: 'sales', name: 'v', asSelect: 'SELECT id FROM o' } },
    { type: 'addTable', data: { tableName: 'p' } },
  ]);
  // toMatchObject would accept an extra property, so the absence of the schema's name needs its
  // own check. It also shows that sales isn't carried over to the next statement.
  expect(commands[2].data.schemaName).toBeUndefined();
});

// One statement for each kind of object. A few expected values are less obvious: an index without
// a name gets an empty one; a direction after a group of columns applies to each of them, so (a,
// b) HASH gives two entries; INSTEAD OF is written as one word. The MAXVALUE 9223372036854775807
// stays a string, since it is above 9007199254740991, the largest integer that a number holds
// exactly, whereas COST 5 becomes a number. The function's body contains a semicolon between
// dollar quotes, which mustn't end the statement.
test.each([
  [
    'CREATE UNIQUE INDEX ix ON ONLY s.t USING btree (a DESC NULLS LAST, (b + c)) INCLUDE (d) WHERE a > 0;',
    {
      type: 'addTableIndex',
      schemaName: 's',
      tableName: 't',
      data: {
        indxName: 'ix',
        index_method: 'btree',
        unique: true,
        only: true,
        columns: [
          { name: 'a', sortOrder: 'DESC', nullsOrder: 'NULLS LAST' },
          { name: 'b + c', isExpression: true },
        ],
        include: ['d'],
        where: 'a > 0',
      },
    },
  ],
  [
    'CREATE INDEX ON t (a) USING HASH WITH (BUCKET_COUNT = 8) NOT VISIBLE;',
    { data: { indxName: '', using_hash: { bucketCount: 8 }, visibility: 'NOT VISIBLE' } },
  ],
  [
    'CREATE OR REPLACE TEMP RECURSIVE VIEW v (a, b) AS SELECT 1, 2 WITH LOCAL CHECK OPTION;',
    {
      type: 'addView',
      data: {
        aliases: ['a', 'b'],
        asSelect: 'SELECT 1, 2',
        data: { orReplace: true, temporary: true, recursive: true, withCheckOption: true, checkTestingScope: 'LOCAL' },
      },
    },
  ],
  [
    'CREATE MATERIALIZED VIEW IF NOT EXISTS mv AS SELECT 1 WITH NO DATA;',
    { data: { name: 'mv', data: { materialized: true, ifNotExist: true, withDataOption: 'WITH NO DATA' } } },
  ],
  [
    `CREATE FUNCTION "a.b".f(x int, OUT y text DEFAULT 'z') RETURNS SETOF double precision
       LANGUAGE 'sql' NOT LEAKPROOF SET search_path = public COST 5 AS $body$ SELECT ';' $body$;`,
    {
      type: 'addFunction',
      data: {
        schemaName: 'a.b',
        name: 'f',
        functionArguments: [
          { argumentName: 'x', argumentType: 'int' },
          { argumentMode: 'OUT', argumentName: 'y', argumentType: 'text', defaultExpression: "'z'" },
        ],
        functionReturnsSetOf: true,
        functionReturnType: 'double precision',
        functionLanguage: 'sql',
        functionLeakProof: false,
        functionConfigurationParameters: 'search_path=public',
        functionExecutionCost: 5,
        functionBody: " SELECT ';' ",
      },
    },
  ],
  [
    'CREATE PROCEDURE p() BEGIN ATOMIC INSERT INTO t VALUES (1); END;',
    { type: 'addProcedure', data: { name: 'p', inputArgs: [], body: 'BEGIN ATOMIC INSERT INTO t VALUES (1); END' } },
  ],
  [
    "CREATE TYPE s.mood AS ENUM ('sad', 'o''k');",
    { type: 'addUserDefinedType', data: { name: 'mood', type: 'enum', enum: ['sad', "o'k"] } },
  ],
  [
    'CREATE TYPE pair AS (a int, b text COLLATE "C");',
    { data: { type: 'composite', properties: { rows: [{ name: 'a', type: 'integer' }, { collationRule: 'C' }] } } },
  ],
  ['CREATE TYPE r AS RANGE (SUBTYPE = float8);', { data: { name: 'r', type: 'range_udt', subtype: 'float8' } }],
  [
    "CREATE DOMAIN d AS varchar(20) NOT NULL CONSTRAINT filled CHECK (VALUE <> '');",
    {
      data: {
        type: 'domain',
        underlyingType: 'varchar(20)',
        required: true,
        checkConstraints: [{ name: 'filled', expression: "VALUE <> ''" }],
      },
    },
  ],
  [
    `CREATE CONSTRAINT TRIGGER tr AFTER INSERT OR UPDATE OF a ON public."Order" DEFERRABLE INITIALLY DEFERRED
       FOR EACH ROW EXECUTE FUNCTION f(1, x);`,
    {
      type: 'updateEntityGroupItem',
      groupKeyword: 'triggers',
      schemaName: 'public',
      entityName: 'Order',
      data: {
        name: 'tr',
        triggerConstraint: true,
        triggerType: 'AFTER',
        triggerEvents: [{ triggerEvent: 'INSERT' }, { triggerEvent: 'UPDATE', triggerUpdateColumns: ['a'] }],
        triggerUpdateColumns: ['a'],
        triggerDeferrable: true,
        triggerTimeConstraintCheck: 'INITIALLY DEFERRED',
        triggerEachRowStatement: 'FOR EACH ROW',
        triggerFunction: 'f(1,x)',
      },
    },
  ],
  [
    'CREATE TRIGGER tr INSTEAD OF INSERT ON v REFERENCING NEW TABLE AS n FOR STATEMENT EXECUTE FUNCTION f();',
    {
      data: {
        triggerType: 'INSTEADOF',
        triggerReferencedTable: [''],
        triggerReferencing: true,
        triggerAfterImageTransitionRelation: 'n',
        triggerEachRowStatement: 'FOR STATEMENT',
      },
    },
  ],
  [
    'CREATE SEQUENCE s.q AS bigint INCREMENT BY 2 NO MINVALUE MAXVALUE 9223372036854775807 OWNED BY s.t.c;',
    {
      type: 'addSequence',
      data: {
        schemaName: 's',
        sequenceName: 'q',
        dataType: 'bigint',
        increment: 2,
        maxValue: '9223372036854775807',
        ownedByColumn: [{ entity: 't', name: 'c' }],
        ownedByNone: false,
      },
    },
  ],
  [
    'CREATE INDEX i ON t ((a, b) HASH, c HASH, d ASC);',
    {
      type: 'addTableIndex',
      data: {
        columns: [
          { name: 'a', sortOrder: 'HASH' },
          { name: 'b', sortOrder: 'HASH' },
          { name: 'c', sortOrder: 'HASH' },
          { name: 'd', sortOrder: 'ASC' },
        ],
      },
    },
  ],
  ['CREATE SEQUENCE q OWNED BY NONE;', { data: { ownedByColumn: [], ownedByNone: true } }],
  [
    "COMMENT ON TABLE s.t IS 'It''s ours';",
    { type: 'updateTable', schemaName: 's', tableName: 't', data: { description: "It's ours" } },
  ],
  [
    `COMMENT ON COLUMN s."T.1".c IS E'it\\'s\\na''b\\\\';`,
    { type: 'modifyColumn', schemaName: 's', tableName: 'T.1', columnName: 'c', data: { description: "it's\na'b\\" } },
  ],
  ['ALTER TABLE s.t RENAME TO "U";', { type: 'renameTable', schemaName: 's', tableName: 't', newName: 'U' }],
  ['ALTER SCHEMA a RENAME TO "B";', { type: 'renameSchema', name: 'a', newName: 'B' }],
  ['ALTER VIEW v RENAME TO w;', { type: 'renameView', viewName: 'v', newName: 'w' }],
  [
    'CREATE TABLE p1 PARTITION OF p FOR VALUES IN (1, 2);',
    {
      type: 'addTable',
      data: { data: { partitionOfParentTableData: { parentTableName: 'p' }, partitionBounds: 'FOR VALUES IN (1, 2)' } },
    },
  ],
  [
    'CREATE TEMP TABLE c AS SELECT 1 WITH NO DATA;',
    { type: 'addTable', data: { tableName: 'c', asSelect: 'SELECT 1', data: { temporary: true } } },
  ],
])('%s', (ddl, expected) => {
  // The list around the expected command also asserts that there is exactly one.
  expect(read(ddl)).toMatchObject([expected]);
});

// These statements parse but have no counterpart in a model, so they must give an empty list
// rather than fail or touch another object. The first is the riskiest: if its column were
// overlooked, the view itself would be renamed to a.
test.each([
  'ALTER VIEW v RENAME COLUMN a TO b;',
  'ALTER TABLE ALL IN TABLESPACE a SET TABLESPACE b;',
  'CREATE TYPE t (INPUT = a, OUTPUT = b);',
  'EXPLAIN CREATE TABLE x AS SELECT 1;',
  "COMMENT ON SEQUENCE s IS 'quick';",
])('%s changes nothing in a model', (ddl) => {
  expect(read(ddl)).toEqual([]);
});

// Both columns have the same text after their names, which would let them share a stored
// definition. Their options hold a record with an id, so each has to be read anew.
test('columns that are written alike share no id', () => {
  const [{ uniqueKeyOptions: first }, { uniqueKeyOptions: second }] = readRows(
    'a int UNIQUE WITH (fillfactor = 90), b int UNIQUE WITH (fillfactor = 90)',
  );
  // Everything but the id must be equal. The pattern is anchored at both ends, as id1 would
  // otherwise also match an id such as id12 and fail the test for no reason.
  expect(second).toEqual([{ ...first[0], id: expect.not.stringMatching(`^${first[0].id}$`) }]);
});
