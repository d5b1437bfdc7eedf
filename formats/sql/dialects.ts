/*
 * Holds what is known of each SQL dialect as plain data: its title, the way it is read, its types
 * with their sizes, and the signs by which a script is recognized. Word lists and small helpers
 * come first, since the records are put together from them. `mysql` and `postgres` are constants
 * of their own because MariaDB and YugabyteDB spread them and add to them. The order of the
 * records matters: it decides between dialects with equally many signs.
 */
import type { DdlProperties } from './parsedDdl.ts';
import type { Sign } from './signs.ts';

/** Everything in which a dialect differs from the others, except for its clauses. */
export interface DialectRecord {
  /**
   * Dialects are sorted and found by this, and it is also searched for within the full name of a
   * database. "Microsoft SQL Server 2008" is simplified to `microsoftsqlserver2008`, which
   * contains `sqlserver` but not the key `mssql`, so a changed title can lose such a match.
   */
  readonly title: string;
  /** Whether its scripts are read by a grammar, or by a table of its clauses (`scanned/dialects/`). */
  readonly reader: 'grammar' | 'clauses';
  /** The schema of objects that are named without one. */
  readonly defaultSchemaName?: string;
  /** Other names that targets and people use. */
  readonly otherNames?: readonly string[];
  /** The first words of its types. */
  readonly types: string;
  /** What a type is without a written size. Where this says nothing of a decimal, it has a fraction of any length. */
  readonly sizes: Readonly<Record<string, DdlProperties>>;
  /** As what the server itself writes a type: with another name, and with the sizes that it has when none are written. */
  readonly stored?: Readonly<Record<string, DdlProperties>>;
  /** What tells its scripts from those of others. */
  readonly signs: readonly Sign[];
}

/**
 * Every dialect below takes these in, so a word added here becomes a type of all of them. Oracle
 * cuts out `bigint` by its text, which works as long as the word stands here just once.
 */
const numbers = 'smallint int integer bigint decimal dec numeric float real double';
/**
 * Oracle and Hive don't use this list, but write out the few of these words that they have.
 * `national` is here because a type is known by its first word, as in `NATIONAL CHARACTER`.
 */
const texts = 'char character varchar nchar nvarchar national';
/**
 * Only MySQL uses this list, and MariaDB through it. The others name their spatial types
 * themselves.
 */
const shapes = 'geometry point linestring polygon multipoint multilinestring multipolygon geometrycollection';

/**
 * The size of a decimal that is written without one: `decimals(18)` makes a bare `DECIMAL` a
 * `DECIMAL(18, 0)`. A dialect that leaves this out, like PostgreSQL, says that such a number may
 * have a fraction, and `numeric` is then read as 38 digits with 10 of them behind the point.
 */
const decimals = (precision: number): Readonly<Record<string, DdlProperties>> => ({
  decimal: { precision, scale: 0 },
  numeric: { precision, scale: 0 },
});
/**
 * Snowflake keeps its whole numbers and bare decimals as this one type, so `INT` and `NUMBER(38,
 * 0)` mean the same there. Nine entries of `stored` share this object, so a change to it would
 * reach all of them.
 */
const whole = { type: 'number', precision: 38, scale: 0 };
/**
 * Both properties get the same count. With `fractions(7)`, a bare `datetime2` of SQL Server counts
 * as `datetime2(7)`; Snowflake's times have 9 digits.
 */
const fractions = (digits: number): DdlProperties => ({ fractSecPrecision: digits, timePrecision: digits });
/**
 * For Snowflake and Hive, where `BINARY` without a length isn't a single byte. It replaces the
 * type as well as the size, so the column is read as a `varbinary` of the greatest length.
 */
const bytes = { type: 'varbinary', hasMaxLength: true };

/**
 * MariaDB inherits the reader and the sizes from here and extends the types and signs, so a change
 * affects both. Since this record comes first and wins when both have as many signs, a script
 * counts as MariaDB's only if it has one of the two signs that are added there. Without a default
 * schema, a table named without one belongs to none.
 */
const mysql = {
  title: 'MySQL',
  reader: 'clauses',
  types:
    `${numbers} ${texts} ${shapes} int1 int2 int3 int4 int8 tinyint mediumint middleint fixed serial bit bool boolean date ` +
    'datetime timestamp time year binary varbinary tinyblob blob mediumblob longblob tinytext text mediumtext longtext long ' +
    'enum set json vector',
  sizes: decimals(10),
  signs: [
    'mysqlDump',
    'mysqlComment',
    'phpMyAdmin',
    'backquotes',
    'autoIncrement',
    'engine',
    'delimiter',
    'mysqlTypes',
    'keyInTable',
    'defaultCharset',
    'timestamp',
    'boolean',
    'createSchema',
  ],
} satisfies DialectRecord;

/**
 * YugabyteDB differs from this only by its title and two more signs. Without those signs both have
 * equally many, and PostgreSQL wins because it comes first. The default schema also settles which
 * table a bare name means: with `log.a` and `public.a` in a script, `ALTER TABLE a` changes the
 * latter.
 */
const postgres = {
  title: 'PostgreSQL',
  reader: 'grammar',
  defaultSchemaName: 'public',
  types:
    `${numbers} ${texts} int2 int4 int8 float4 float8 smallserial serial bigserial serial2 serial4 serial8 money bpchar text ` +
    'name citext bytea timestamp timestamptz date time timetz interval boolean bool point line lseg box path polygon ' +
    'circle cidr inet macaddr macaddr8 bit varbit tsvector tsquery uuid xml json jsonb jsonpath hstore ltree lquery cube ' +
    'int4range int8range numrange tsrange tstzrange daterange int4multirange int8multirange nummultirange tsmultirange ' +
    'tstzmultirange datemultirange oid regclass regproc regtype pg_lsn xid geometry geography raster vector halfvec sparsevec',
  sizes: {},
  signs: [
    'postgresDump',
    'characterVarying',
    'doubleColon',
    'ownerTo',
    'serial',
    'postgresTypes',
    'withTimeZone',
    'postgresStatements',
    'rowType',
    'tableOfType',
    'postgresFunctions',
    'alterTableIfExists',
    'plpgsql',
    'partitionOf',
    'commentOn',
    'timestamp',
    'boolean',
    'createSchema',
  ],
} satisfies DialectRecord;

/** By their keys. If a script has as many signs of several, the first one wins. */
export const dialectRecords = {
  postgres,
  'yugabytedb-ysql': { ...postgres, title: 'YugabyteDB', signs: [...postgres.signs, 'ysqlDump', 'splitIntoTablets'] },
  mysql,
  mariadb: {
    ...mysql,
    title: 'MariaDB',
    types: `${mysql.types} uuid inet4 inet6`,
    signs: [...mysql.signs, 'mariadbComment', 'alterTableIfExists'],
  },
  mssql: {
    title: 'SQL Server',
    reader: 'clauses',
    defaultSchemaName: 'dbo',
    otherNames: ['mssqlserver', 'synapse'],
    types:
      `${numbers} ${texts} tinyint bit money smallmoney date datetime datetime2 smalldatetime datetimeoffset time text ` +
      'ntext binary varbinary image rowversion timestamp hierarchyid uniqueidentifier sql_variant xml geometry geography ' +
      'sysname json vector',
    sizes: decimals(18),
    stored: { ...decimals(18), datetime2: fractions(7), datetimeoffset: fractions(7), time: fractions(7) },
    signs: [
      'objectHeader',
      'go',
      'bracketNames',
      'clustered',
      'mssqlTypes',
      'identity',
      'getdate',
      'varcharMax',
      'mssqlStatements',
      'createSchema',
    ],
  },
  redshift: {
    title: 'Redshift',
    reader: 'clauses',
    defaultSchemaName: 'public',
    types:
      `${numbers} ${texts} int2 int4 int8 float4 float8 boolean bool bpchar text date timestamp timestamptz time timetz ` +
      'interval geometry geography hllsketch super varbyte varbinary binary',
    sizes: decimals(18),
    stored: { ...decimals(18), varchar: { length: 65_535 } },
    signs: [
      'characterVarying',
      'doubleColon',
      'ownerTo',
      'distkey',
      'sortkey',
      'encode',
      'identity',
      'getdate',
      'varcharMax',
      'commentOn',
      'timestamp',
      'boolean',
      'createSchema',
    ],
  },
  db2: {
    title: 'Db2',
    reader: 'grammar',
    types:
      `${numbers} ${texts} num number decfloat int2 int4 int8 float4 float8 varchar2 nvarchar2 bpchar clob nclob dbclob ` +
      'graphic vargraphic long binary varbinary blob raw date time timestamp xml boolean row st_geometry',
    sizes: { ...decimals(5), number: {}, decfloat: { precision: undefined, length: undefined } },
    signs: [
      'db2Header',
      'rowType',
      'tableOfType',
      'sizedBlob',
      'db2Words',
      'db2Defaults',
      'atSign',
      'commentOn',
      'timestamp',
      'boolean',
      'createSchema',
    ],
  },
  oracle: {
    title: 'Oracle',
    reader: 'grammar',
    types:
      `${numbers.replace('bigint', '')} char character varchar varchar2 nchar nvarchar2 national number binary_float ` +
      'binary_double date timestamp interval clob nclob blob bfile long raw rowid urowid json xmltype sdo_geometry ' +
      'boolean vector',
    sizes: {},
    signs: [
      'oracleHeader',
      'tableOfType',
      'varchar2',
      'number',
      'remark',
      'slash',
      'oracleWords',
      'sizedBlob',
      'commentOn',
      'timestamp',
    ],
  },
  snowflake: {
    title: 'Snowflake',
    reader: 'clauses',
    defaultSchemaName: 'PUBLIC',
    types:
      `${numbers} ${texts} number tinyint byteint float4 float8 nvarchar2 string text binary varbinary boolean date ` +
      'datetime time timestamp timestamp_ltz timestamp_ntz timestamp_tz timestampltz timestampntz timestamptz variant ' +
      'object array map geography geometry vector decfloat',
    sizes: {
      ...decimals(38),
      number: { precision: 38, scale: 0 },
      decfloat: { precision: 38, scale: 10 },
      binary: bytes,
      // It is as exact as TIMESTAMP there.
      datetime: { type: 'timestamp' },
    },
    stored: {
      ...Object.fromEntries(
        'tinyint byteint smallint int integer bigint number decimal numeric'.split(' ').map((type) => [type, whole]),
      ),
      char: { type: 'varchar' },
      datetime: { type: 'timestamp_ntz', ...fractions(9) },
      ...Object.fromEntries(
        'timestamp_ntz timestamp_ltz timestamp_tz time'.split(' ').map((type) => [type, fractions(9)]),
      ),
      double: { type: 'float' },
      real: { type: 'float' },
    },
    signs: [
      'doubleColon',
      'alterTableIfExists',
      'identity',
      'number',
      'snowflakeTypes',
      'snowflakeObjects',
      'replacedTable',
      'snowflakeWords',
      'string',
      'commentOn',
      'timestamp',
      'boolean',
      'createSchema',
    ],
  },
  teradata: {
    title: 'Teradata',
    reader: 'clauses',
    types:
      `${numbers} ${texts} number byteint long clob byte varbyte blob date time timestamp interval period json xml ` +
      'dataset st_geometry mbr mbb graphic vargraphic mediumtext mediumblob',
    sizes: decimals(5),
    signs: ['sizedBlob', 'multisetTable', 'primaryIndex', 'teradataWords', 'commentOn', 'timestamp'],
  },
  hive: {
    title: 'Hive',
    reader: 'clauses',
    types: `${numbers} char varchar tinyint timestamp date interval string boolean binary array map struct uniontype`,
    sizes: { ...decimals(10), binary: bytes },
    signs: [
      'backquotes',
      'rowFormat',
      'tableProperties',
      'partitionedBy',
      'angleTypes',
      'string',
      'timestamp',
      'boolean',
    ],
  },
} satisfies Readonly<Record<string, DialectRecord>>;
