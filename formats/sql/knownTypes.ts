import type { DdlCommand } from './commands/commands.ts';
import type { ParsedRow } from './parsedDdl.ts';
import { describeSqlType } from './sqlTypes.ts';

/** Whether a dialect has a type, or another one for which it could be mistaken. A user's own type belongs to none. */
export type TypeOrigin = 'own' | 'foreign' | 'unknown';

export const getTypeOrigin = (dialect: string, { type, synonym }: ParsedRow): TypeOrigin => {
  // Of types with several words, the first one is telling.
  const [word = ''] = String(synonym || type)
    .toLowerCase()
    .split(/[ (]/, 1);
  if (word === '' || typesOf.get(dialect)?.has(word)) return 'own';
  return allTypes.has(word) || describeSqlType(word) ? 'foreign' : 'unknown';
};

/** The columns that a script's commands define. */
export const listColumns = (commands: readonly DdlCommand[]): readonly ParsedRow[] =>
  commands.flatMap((command) => {
    if (command.type === 'addTable') return command.data.tableContent.rows;
    return command.type === 'addColumn' || command.type === 'replaceColumn' ? command.data : [];
  });

const numbers = 'smallint int integer bigint decimal dec numeric float real double';
const texts = 'char character varchar nchar nvarchar national';
const postgres =
  `${numbers} ${texts} int2 int4 int8 float4 float8 smallserial serial bigserial serial2 serial4 serial8 money bpchar text ` +
  'name citext bytea timestamp timestamptz date time timetz interval boolean bool point line lseg box path polygon ' +
  'circle cidr inet macaddr macaddr8 bit varbit tsvector tsquery uuid xml json jsonb jsonpath hstore ltree lquery cube ' +
  'int4range int8range numrange tsrange tstzrange daterange int4multirange int8multirange nummultirange tsmultirange ' +
  'tstzmultirange datemultirange oid regclass regproc regtype pg_lsn xid geometry geography raster vector halfvec sparsevec';
const shapes = 'geometry point linestring polygon multipoint multilinestring multipolygon geometrycollection';
const mysql =
  `${numbers} ${texts} ${shapes} int1 int2 int3 int4 int8 tinyint mediumint middleint fixed serial bit bool boolean date ` +
  'datetime timestamp time year binary varbinary tinyblob blob mediumblob longblob tinytext text mediumtext longtext long ' +
  'enum set json vector';

const typesOf: ReadonlyMap<string, ReadonlySet<string>> = new Map(
  Object.entries({
    postgres,
    'yugabytedb-ysql': postgres,
    mysql,
    mariadb: `${mysql} uuid inet4 inet6`,
    redshift:
      `${numbers} ${texts} int2 int4 int8 float4 float8 boolean bool bpchar text date timestamp timestamptz time timetz ` +
      'interval geometry geography hllsketch super varbyte varbinary binary',
    mssql:
      `${numbers} ${texts} tinyint bit money smallmoney date datetime datetime2 smalldatetime datetimeoffset time text ` +
      'ntext binary varbinary image rowversion timestamp hierarchyid uniqueidentifier sql_variant xml geometry geography ' +
      'sysname json vector',
    oracle:
      `${numbers.replace('bigint', '')} char character varchar varchar2 nchar nvarchar2 national number binary_float ` +
      'binary_double date timestamp interval clob nclob blob bfile long raw rowid urowid json xmltype sdo_geometry ' +
      'boolean vector',
    db2:
      `${numbers} ${texts} num number decfloat int2 int4 int8 float4 float8 varchar2 nvarchar2 bpchar clob nclob dbclob ` +
      'graphic vargraphic long binary varbinary blob raw date time timestamp xml boolean row st_geometry',
    snowflake:
      `${numbers} ${texts} number tinyint byteint float4 float8 nvarchar2 string text binary varbinary boolean date ` +
      'datetime time timestamp timestamp_ltz timestamp_ntz timestamp_tz timestampltz timestampntz timestamptz variant ' +
      'object array map geography geometry vector',
    teradata:
      `${numbers} ${texts} number byteint long clob byte varbyte blob date time timestamp interval period json xml ` +
      'dataset st_geometry mbr mbb graphic vargraphic mediumtext mediumblob',
    hive: `${numbers} char varchar tinyint timestamp date interval string boolean binary array map struct uniontype`,
  }).map(([dialect, names]) => [dialect, new Set(names.split(' '))]),
);
const allTypes = new Set([...typesOf.values()].flatMap((names) => [...names]));
