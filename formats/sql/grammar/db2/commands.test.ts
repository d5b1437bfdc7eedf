/*
 * Runs Db2 scripts through parseDb2Ddl and compares the resulting commands with short expected
 * shapes. Most tests take the commands as plain JSON from read or readRow; those about whole dumps
 * and schema comments also pass them to foldCommands, which merges them into tables,
 * relationships, schemas and views. The comparisons use toMatchObject, which ignores extra
 * properties of an object but demands the same length of an array, so a lost or doubled command,
 * key or column fails where a whole list is compared.
 */
import { expect, test } from 'vitest';
import { foldCommands } from '../../commands/foldCommands.ts';
import { parseDb2Ddl } from './parseDb2Ddl.ts';

/**
 * Names without a schema land in MAIN here, unless the script itself chooses a schema.
 */
const read = (ddl: string) => {
  const commands = parseDb2Ddl({ ddl, typeOfDb: 'db2', defaultSchemaName: 'MAIN' });
  // As the window gets them: what isn't set is left out.
  return JSON.parse(JSON.stringify(commands));
};

/**
 * Takes the first command because the table comes before the relationships that its columns
 * declare.
 */
const readRow = (column: string) => read(`CREATE TABLE t (${column});`)[0].data.tableContent.rows[0];

// Unlike read, this passes no default schema and no JSON copy, so the schemas come from the script
// and foldCommands gets the commands just as the parser made them.
test('a dump has tables, keys, relationships, indexes, sequences, views and comments', () => {
  // The order matters in two places: the primary key is added before the foreign key that relies
  // on it, and SET CURRENT SCHEMA stands before the view, whose name has no schema of its own.
  const ddl = `CONNECT TO SAMPLE;
CREATE SCHEMA "APP";
CREATE SEQUENCE "APP"."IDS" AS BIGINT
  MINVALUE 1 MAXVALUE 9223372036854775807
  START WITH 5 INCREMENT BY 1
  CACHE 20 NO CYCLE NO ORDER;
CREATE TABLE "APP"."CUSTOMER"  (
  "ID" INTEGER NOT NULL ,
  "NAME" VARCHAR(80 OCTETS) WITH DEFAULT '' )
  IN "USERSPACE1"
  ORGANIZE BY ROW;
CREATE TABLE "APP"."ORDERS"  (
  "ID" INTEGER NOT NULL ,
  "CUSTOMER" INTEGER );
COMMENT ON TABLE "APP"."CUSTOMER" IS 'Who buys';
COMMENT ON COLUMN "APP"."CUSTOMER"."NAME" IS 'The customer''s';
ALTER TABLE "APP"."CUSTOMER"
  ADD CONSTRAINT "PK" PRIMARY KEY
    ("ID")
  ENFORCED;
CREATE INDEX "APP"."BY_NAME" ON "APP"."CUSTOMER" ("NAME" DESC) COMPRESS NO INCLUDE NULL KEYS ALLOW REVERSE SCANS;
ALTER TABLE "APP"."ORDERS"
  ADD CONSTRAINT "FK" FOREIGN KEY ("CUSTOMER") REFERENCES "APP"."CUSTOMER"
  ON DELETE SET NULL ON UPDATE NO ACTION ENFORCED ENABLE QUERY OPTIMIZATION;
SET CURRENT SCHEMA = "APP";
CREATE VIEW NAMES AS SELECT NAME FROM CUSTOMER;
TERMINATE;`;
  const { tableList, relationships, schemas, views } = foldCommands(parseDb2Ddl({ ddl, typeOfDb: 'db2' }));

  // The comments and the ALTER TABLE end up inside the table they name. The doubled quote in 'The
  // customer''s' becomes a single one, while the default '' keeps its quotes, because it is stored
  // as an expression. The unit in 80 OCTETS doesn't disturb the length.
  expect(tableList[0]).toMatchObject({
    schemaName: 'APP',
    tableName: 'CUSTOMER',
    data: {
      description: 'Who buys',
      tableProperties: 'IN "USERSPACE1" ORGANIZE BY ROW',
      primaryKey: [{ constraintName: 'PK', compositePrimaryKey: ['ID'] }],
      Indxs: [
        {
          indxName: 'BY_NAME',
          indxKey: [{ name: 'NAME', type: 'descending' }],
          index_attributes: 'COMPRESS NO INCLUDE NULL KEYS ALLOW REVERSE SCANS',
          indxCompress: false,
          indxNullKeys: 'include',
        },
      ],
    },
    tableContent: {
      rows: [
        { name: 'ID', type: 'integer', required: true },
        { name: 'NAME', type: 'varchar', length: 80, default: "''", description: "The customer's" },
      ],
    },
  });
  // REFERENCES "APP"."CUSTOMER" lists no columns, so the parent field ID can only come from the
  // primary key of CUSTOMER.
  expect(relationships).toMatchObject([
    {
      name: { constraintName: 'FK' },
      parentCollectionName: 'CUSTOMER',
      parentFieldNames: ['ID'],
      childCollectionName: 'ORDERS',
      childFieldNames: ['CUSTOMER'],
      relationshipInfo: { relationshipOnDelete: 'SET NULL', relationshipOnUpdate: 'NO ACTION' },
    },
  ]);
  // The start is a number, but 9223372036854775807 is beyond the integers that a JavaScript number
  // holds exactly, so it has to stay text.
  expect(schemas).toMatchObject([
    {
      name: 'APP',
      data: {
        sequences: [{ sequenceName: 'IDS', start: 5, maxValue: '9223372036854775807', cycle: 'no cycle' }],
      },
    },
  ]);
  expect(views).toMatchObject([{ schemaName: 'APP', name: 'NAMES', asSelect: 'SELECT NAME FROM CUSTOMER' }]);
});

// The rows follow the fallbacks of readSchema: the written name, then the owner, then the current
// schema, which is MAIN here. Without an owner, authorizationName is an empty text rather than
// absent.
test.each([
  ['CREATE SCHEMA sales AUTHORIZATION admin DATA CAPTURE CHANGES', 'sales', 'admin'],
  ['CREATE SCHEMA AUTHORIZATION admin', 'admin', 'admin'],
  ['CREATE SCHEMA', 'MAIN', ''],
])('%s: what follows belongs to the schema', (statement, name, authorizationName) => {
  const commands = read(`${statement}; CREATE TABLE t (a INTEGER);`);
  // The table names no schema, so it shows which one was current after CREATE SCHEMA.
  expect([commands.at(0), commands.at(-1)]).toMatchObject([
    { type: 'addSchema', data: { name, data: { authorizationName } } },
    { type: 'addTable', data: { schemaName: name } },
  ]);
});

// The padded "SALES   " and the plain SALES must fold into one schema; two entries would fail the
// comparison.
test('a schema has the description that a comment gives it, however its name is padded', () => {
  const { schemas } = foldCommands(read(`CREATE SCHEMA "SALES   "; COMMENT ON SCHEMA SALES IS 'Who buys what';`));
  expect(schemas).toMatchObject([{ name: 'SALES', data: { description: 'Who buys what' } }]);
});

// The name may stand bare, in double quotes or in single quotes, with or without the equals sign.
// Its lower case is kept even without quotes.
test.each(['SET CURRENT SCHEMA sales', 'SET CURRENT SCHEMA = "sales"', "SET SCHEMA = 'sales'"])(
  '%s: what has no schema belongs to this one',
  (command) => {
    // Looks at the last command, so it doesn't matter whether the SET statement yields one of its
    // own.
    expect(read(`${command}; CREATE TABLE t (a INTEGER);`).at(-1)).toMatchObject({ data: { schemaName: 'sales' } });
  },
);

// Each row is one column definition and the part of its row that matters. Sizes with a unit are
// multiplied out: 2 M is 2 * 1024 * 1024 = 2097152. A default runs up to the next column option,
// so 'a' || 'b' stays whole and NOT NULL still makes the column required. The sign in START WITH
// +5 is dropped, as the start is read as a number.
test.each([
  ['a FLOAT(24)', { type: 'float', precision: 24 }],
  ['a DEC(10,2)', { type: 'decimal', synonym: 'dec', precision: 10, scale: 2 }],
  ['a CHARACTER VARYING(9)', { type: 'varchar', quorvelanTypeData: { descriptor: { mode: 'varying' } } }],
  ['a BLOB(2 M)', { type: 'blob', length: 2_097_152 }],
  ['a TIMESTAMP(6) WITH TIME ZONE', { fractSecPrecision: 6, withTimeZone: true, localTimeZone: false }],
  ['a INTERVAL DAY TO SECOND(3)', { type: 'interval day', fractSecPrecision: 3 }],
  ['a JSON', { type: 'json', quorvelanTypeData: { type: 'jsonObject' } }],
  ['a VECTOR(3, FLOAT32)', { type: 'vector', dimension: 3, vectorFormat: 'float32' }],
  ['a s.money', { type: 'money', schema: 's' }],
  ['a INTEGER DEFAULT 0 PRIMARY KEY', { default: '0', primaryKey: true }],
  ["a VARCHAR(9) DEFAULT 'a' || 'b' NOT NULL", { default: "'a' || 'b'", required: true }],
  ['a TIMESTAMP NOT NULL WITH DEFAULT CURRENT TIMESTAMP', { default: 'CURRENT TIMESTAMP', required: true }],
  [
    'a INTEGER NOT NULL GENERATED ALWAYS AS IDENTITY (START WITH +5, INCREMENT BY 1, NO CYCLE)',
    {
      required: true,
      identity: { generatedType: 'ALWAYS', identity: { identityStart: 5, increment: 1, cycle: 'NO CYCLE' } },
    },
  ],
  ['a INTEGER GENERATED ALWAYS AS (b * 2)', { generatedDefaultValue: { expression: 'b * 2' } }],
])('a column %s', (column, expected) => {
  expect(readRow(column)).toMatchObject(expected);
});

// Checks stay with the table, whereas each reference becomes a relationship command behind it.
test('all checks and references of a column are kept', () => {
  const [table, ...relationships] = read(
    'CREATE TABLE t (a INTEGER CHECK (a > 0) CHECK (a < 9) REFERENCES p (x) REFERENCES q (y));',
  );
  expect(table.data.data.chkConstr).toMatchObject([{ constrExpression: 'a > 0' }, { constrExpression: 'a < 9' }]);
  // The rest of the commands must be exactly these two, in the order written.
  expect(relationships).toMatchObject([{ data: { parentTableName: 'p' } }, { data: { parentTableName: 'q' } }]);
});

test('no option of a table is lost beside another', () => {
  // The outer data describes the table as a whole, and the data within it holds the properties
  // compared below.
  const [{ data }] = read('CREATE GLOBAL TEMPORARY TABLE t (a INTEGER) PCTFREE 10 ON COMMIT PRESERVE ROWS;');
  expect(data.data).toMatchObject({ temporary: true, tableProperties: 'ON COMMIT PRESERVE ROWS' });
});

// The base table is in schema s although the auxiliary table itself names none, so the column must
// carry the schema and table of STORES.
test('an auxiliary table knows the column that it holds', () => {
  const [{ data }] = read('CREATE AUX TABLE a IN db.ts STORES s.t APPEND YES COLUMN c;');
  expect(data.data).toMatchObject({
    auxiliary: true,
    auxiliaryBaseTable: ['s', 't'],
    auxiliaryAppend: 'yes',
    auxiliaryBaseColumn: [{ name: 'c', containerName: 's', entityName: 't' }],
  });
});

// A second level turns hash into composite hash, but the key lists only the columns of the first
// level: a and b, not c. The key columns needn't be declared in the table, as d shows.
test.each([
  ['PARTITION BY RANGE (d) (STARTING (1) ENDING (9) EVERY (1))', 'range', ['d']],
  ['PARTITION BY HASH (a, b) SUBPARTITION BY LIST (c) PARTITIONS 4', 'composite hash', ['a', 'b']],
])('%s', (clause, partitionBy, partitionKey) => {
  const [{ data }] = read(`CREATE TABLE t (a INTEGER) ${clause};`);
  expect(data.data.partitioning).toMatchObject([{ partitionBy, partitionKey }]);
});

// The first view has no semicolon; the slash alone on its line ends it and must stay out of the
// SELECT text.
test('a view ends before the line that runs it, or with a semicolon', () => {
  const ddl = `CREATE VIEW v AS SELECT 1 FROM t
/
CREATE MATERIALIZED VIEW w AS SELECT 2 FROM t;
CREATE TABLE u (a INT);`;
  expect(read(ddl)).toMatchObject([
    { type: 'addView', data: { name: 'v', asSelect: 'SELECT 1 FROM t' } },
    { type: 'addView', data: { name: 'w', asSelect: 'SELECT 2 FROM t', data: { materialized: true } } },
    { type: 'addTable', data: { tableName: 'u' } },
  ]);
});

// The three forms take their body from different places. BEGIN to END is one token, a lone RETURN
// is cut from the text of the statement, and behind IS the declarations count as body while IS
// doesn't. The comma in DECIMAL(5, 2) doesn't split the argument.
test.each([
  [
    'CREATE FUNCTION s.f (x INTEGER, y DECIMAL(5, 2)) RETURNS INTEGER LANGUAGE SQL BEGIN RETURN x; END',
    {
      functionArguments: 'x INTEGER, y DECIMAL(5, 2)',
      functionReturnType: 'INTEGER',
      functionBody: 'BEGIN RETURN x; END',
    },
  ],
  ['CREATE FUNCTION s.f (x INTEGER) RETURNS INTEGER RETURN x + 1', { functionBody: 'RETURN x + 1' }],
  [
    'CREATE FUNCTION s.f RETURN INTEGER IS y INTEGER; BEGIN RETURN y; END',
    { functionReturnType: 'INTEGER', functionBody: 'y INTEGER; BEGIN RETURN y; END' },
  ],
])('%s', (statement, expected) => {
  // The language is sql even where the statement doesn't name one.
  expect(read(`${statement};`)).toMatchObject([
    { type: 'addFunction', data: { schemaName: 's', name: 'f', functionLanguage: 'sql', ...expected } },
  ]);
});

// ROW and OBJECT both give an object type with rows, while ARRAY[5] gives a collection with limit
// 5 whose item type is read like that of a column.
test.each([
  ['CREATE DISTINCT TYPE money AS DECIMAL(9,2) WITH COMPARISONS', { type: 'decimal', precision: 9, scale: 2 }],
  ['CREATE TYPE money AS ROW (x INTEGER)', { type: 'object_udt', properties: { rows: [{ name: 'x' }] } }],
  ['CREATE TYPE money AS OBJECT (x INTEGER)', { type: 'object_udt', properties: { rows: [{ type: 'integer' }] } }],
  ['CREATE TYPE money AS VARCHAR(9) ARRAY[5]', { collectionType: 'varray', limit: 5, itemType: { type: 'varchar' } }],
])('%s', (statement, expected) => {
  expect(read(`${statement};`)).toMatchObject([{ type: 'addUserDefinedType', data: { name: 'money', ...expected } }]);
});

// A public synonym has no schema of its own, so its command goes to the schema of the target. A
// private one goes to the schema before its own name.
test.each([
  ['CREATE PUBLIC SYNONYM y FOR s.t', 's', { synonymPublic: true, synonymEntityId: 't' }],
  ['CREATE SYNONYM a.y FOR t', 'a', { synonymPublic: false }],
])('%s', (statement, schemaName, data) => {
  expect(read(`${statement};`)).toMatchObject([{ type: 'updateBucketGroupItem', schemaName, data }]);
});

// A comma and a repeated ADD both lead to the next constraint, and the order is kept.
test('ALTER TABLE adds constraints', () => {
  const ddl = 'ALTER TABLE t ADD CONSTRAINT a PRIMARY KEY (x), CONSTRAINT b UNIQUE (y) ADD CHECK (z > 0);';
  expect(read(ddl)).toMatchObject([
    { type: 'addTableConstraint', data: { kind: 'primaryKey', data: { constraintName: 'a' } } },
    { type: 'addTableConstraint', data: { kind: 'uniqueKey', data: { compositeUniqueKey: ['y'] } } },
    { type: 'addTableConstraint', data: { kind: 'chkConstr', data: { constrExpression: 'z > 0' } } },
  ]);
});

// SET ECHO ON has no semicolon and stands between equal comments. It must neither swallow the
// comment behind it nor yield a command, so only the three comments count.
test('what stands between statements of the same kind is read for itself', () => {
  const comment = "COMMENT ON TABLE a IS 'x';";
  const ddl = [comment, comment, 'SET ECHO ON', comment, 'SHOW ERRORS'].join('\n');
  expect(read(ddl)).toHaveLength(3);
});
