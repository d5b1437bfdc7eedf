/*
 * Holds the type tables for SQL Server, Snowflake and Redshift that `decorateType` reads to write
 * a column's type. A name is first looked up in `substitutes`; the result then decides, by the set
 * it is in, which sizes of the field are written. Everything is keyed in small letters, because
 * names are lowered before the lookup and raised again only in the result. A substitute that has
 * its sizes in its text is in none of the sets, so it is written as it stands and the field's own
 * sizes are ignored.
 */
import { setOf, type TypeTable } from './columnTypes.ts';

/**
 * Names must be separated by a comma and white space, which may be a line break. Without the
 * space, two names become one key that no type matches.
 */
const all = (names: string, substitute: string): Record<string, string> =>
  Object.fromEntries([...setOf(names)].map((name) => [name, substitute]));

/**
 * A type without an entry counts as unlimited, so its length or precision is written as given.
 */
const limit = (names: string, most: number): Record<string, number> =>
  Object.fromEntries([...setOf(names)].map((name) => [name, most]));

/**
 * Spliced into longer lists below, so it must not end in a comma.
 */
const documents = 'json, jsonb, document, jsonobject, jsonarray';

/**
 * A `char` of 9000 is over 8000, becomes `varchar`, is still too long and ends as `VARCHAR(MAX)`.
 * For types in `withShortDefault` the limit is also the default: `nvarchar` without a length gives
 * `NVARCHAR(4000)`.
 */
export const mssqlTypes: TypeTable = {
  plain: setOf(
    `bigint, int, smallint, tinyint, bit, money, smallmoney, real, date, datetime, smalldatetime, text, ntext, image, xml,
    uniqueidentifier, hierarchyid, geography, geometry, sql_variant, rowversion, timestamp, sysname`,
  ),
  withLength: setOf('char, varchar, nchar, nvarchar, binary, varbinary'),
  withMaximum: setOf('varchar, nvarchar, varbinary'),
  withShortDefault: setOf('varchar, nvarchar, varbinary'),
  withScale: setOf('decimal, numeric'),
  defaultPrecision: 18,
  withPrecision: setOf('float, time, datetime2, datetimeoffset'),
  limits: {
    ...limit('char, varchar, binary, varbinary', 8000),
    ...limit('nchar, nvarchar', 4000),
    ...limit('decimal, numeric', 38),
    ...limit('time, datetime2, datetimeoffset', 7),
    float: 53,
  },
  longer: { char: 'varchar', nchar: 'nvarchar', binary: 'varbinary' },
  substitutes: {
    ...all(`${documents}, object, array`, 'nvarchar(max)'),
    string: 'nvarchar',
    integer: 'int',
    number: 'decimal',
    boolean: 'bit',
  },
};

/**
 * With `withMaximum` empty, a text that is too long loses its length: `varchar` of 20,000,000
 * gives `VARCHAR`. A `number` with only a scale of 2 gives `NUMBER(38,2)`.
 */
export const snowflakeTypes: TypeTable = {
  plain: setOf(
    `int, integer, bigint, smallint, tinyint, byteint, float, float4, float8, double, double precision, real, boolean,
    date, variant, object, array, geography, geometry`,
  ),
  withLength: setOf('varchar, string, text, char, character, binary, varbinary'),
  withMaximum: new Set(),
  withShortDefault: new Set(),
  withScale: setOf('number, decimal, numeric'),
  defaultPrecision: 38,
  withPrecision: setOf('time, timestamp, timestamp_ntz, timestamp_ltz, timestamp_tz, datetime'),
  limits: {
    ...limit('varchar, string, text', 16_777_216),
    ...limit('number, decimal, numeric', 38),
    ...limit('time, timestamp, timestamp_ntz, timestamp_ltz, timestamp_tz, datetime', 9),
  },
  longer: {},
  substitutes: {
    ...all(`${documents}, xml, sql_variant`, 'variant'),
    ...all('nvarchar, nvarchar2, char varying, character varying, ntext, hierarchyid, sysname', 'varchar'),
    ...all('datetime2, smalldatetime, timestampntz, timestamp without time zone', 'timestamp_ntz'),
    ...all('timestampltz, timestamp with local time zone', 'timestamp_ltz'),
    ...all('datetimeoffset, timestamptz, timestamp with time zone', 'timestamp_tz'),
    ...all('image, rowversion', 'binary'),
    nchar: 'char',
    bit: 'boolean',
    money: 'number(19,4)',
    smallmoney: 'number(10,4)',
    uniqueidentifier: 'varchar(36)',
  },
};

/**
 * A `char` of 5000 is over 4096 and becomes `VARCHAR(5000)`, while a `datetime2` with 7 digits is
 * cut to `TIMESTAMP(6)`. `varbyte` isn't in `withMaximum`, so a field with `hasMaxLength` gets it
 * without a length.
 */
export const redshiftTypes: TypeTable = {
  plain: setOf(
    `smallint, int2, int, integer, int4, bigint, int8, real, float4, float, float8, double precision, boolean, bool, date,
    time, timetz, text, super, geometry, geography, hllsketch, interval year to month, interval day to second`,
  ),
  withLength: setOf('varchar, char, character, varbyte'),
  withMaximum: setOf('varchar, char, character'),
  withShortDefault: new Set(),
  withScale: setOf('number, decimal, numeric'),
  defaultPrecision: 18,
  withPrecision: setOf('timestamp, timestamptz'),
  limits: {
    ...limit('char, character', 4096),
    varchar: 65_535,
    ...limit('number, decimal, numeric', 38),
    ...limit('timestamp, timestamptz', 6),
  },
  longer: { char: 'varchar', character: 'varchar' },
  substitutes: {
    ...all(`${documents}, object, array, variant, sql_variant`, 'super'),
    // In this database, CHAR only holds characters of one byte.
    ...all('nvarchar, nchar, character varying, string, hierarchyid, sysname', 'varchar'),
    ...all('xml, ntext', 'varchar(max)'),
    ...all('datetime, datetime2, smalldatetime, timestamp without time zone', 'timestamp'),
    ...all('datetimeoffset, timestamp with time zone', 'timestamptz'),
    ...all('binary, varbinary, binary varying, image, rowversion', 'varbyte'),
    tinyint: 'smallint',
    bit: 'boolean',
    money: 'decimal(19,4)',
    smallmoney: 'decimal(10,4)',
    'time with time zone': 'timetz',
    'time without time zone': 'time',
    uniqueidentifier: 'char(36)',
  },
};
