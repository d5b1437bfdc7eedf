/*
 * Describes for three dialects which type names they know and what may follow each name: nothing,
 * a length, `max`, a scale or a precision. Names that a dialect lacks are mapped to substitutes,
 * some of which bring their own arguments. A name can be in several sets at once, such as
 * `varchar` with a length or `max`.
 */
import { setOf, type TypeTable } from './columnTypes.ts';

/**
 * For example, `all('image, rowversion', 'binary')` gives `{ image: 'binary', rowversion: 'binary'
 * }`. The results are spread into `substitutes`, where a later entry for the same name would win.
 */
const all = (names: string, substitute: string): Record<string, string> =>
  Object.fromEntries([...setOf(names)].map((name) => [name, substitute]));

/**
 * A name that is added here gets a substitute in all three tables: `nvarchar(max)`, `variant` and
 * `super`.
 */
const documents = 'json, jsonb, document, jsonobject, jsonarray';

/**
 * `char`, `nchar` and `binary` are missing from `withMaximum` because SQL Server allows `max` only
 * for the varying types.
 */
export const mssqlTypes: TypeTable = {
  plain: setOf(
    `bigint, int, smallint, tinyint, bit, money, smallmoney, real, date, datetime, smalldatetime, text, ntext, image, xml,
    uniqueidentifier, hierarchyid, geography, geometry, sql_variant, rowversion, timestamp, sysname`,
  ),
  withLength: setOf('char, varchar, nchar, nvarchar, binary, varbinary'),
  withMaximum: setOf('varchar, nvarchar, varbinary'),
  withScale: setOf('decimal, numeric'),
  withPrecision: setOf('float, time, datetime2, datetimeoffset'),
  substitutes: {
    ...all(`${documents}, object, array`, 'nvarchar(max)'),
    string: 'nvarchar',
    integer: 'int',
    number: 'decimal',
    boolean: 'bit',
  },
};

/**
 * The numbers keep the full range of the replaced types: `money` reaches 922337203685477.5807,
 * which is 15 digits before the point and 4 after it, hence `number(19,4)`. `smallmoney` ends at
 * 214748.3647, hence 10 and 4. A `uniqueidentifier` as text has 32 digits and 4 hyphens, so 36
 * characters.
 */
export const snowflakeTypes: TypeTable = {
  plain: setOf(
    `int, integer, bigint, smallint, tinyint, byteint, float, float4, float8, double, double precision, real, boolean,
    date, time, binary, varbinary, variant, object, array, geography, geometry`,
  ),
  withLength: setOf('varchar, string, text, char, character'),
  withMaximum: new Set(),
  withScale: setOf('number, decimal, numeric'),
  withPrecision: setOf('timestamp, timestamp_ntz, timestamp_ltz, timestamp_tz, datetime'),
  substitutes: {
    ...all(`${documents}, xml, sql_variant`, 'variant'),
    ...all('nvarchar, ntext, hierarchyid, sysname', 'varchar'),
    ...all('datetime2, smalldatetime', 'timestamp_ntz'),
    ...all('image, rowversion', 'binary'),
    nchar: 'char',
    bit: 'boolean',
    money: 'number(19,4)',
    smallmoney: 'number(10,4)',
    datetimeoffset: 'timestamp_tz',
    uniqueidentifier: 'varchar(36)',
  },
};

/**
 * Redshift has no integer of one byte, so `tinyint` widens to `smallint`. A `uniqueidentifier`
 * fits into CHAR despite its limit to single bytes, since it consists of hexadecimal digits and
 * hyphens.
 */
export const redshiftTypes: TypeTable = {
  plain: setOf(
    `smallint, int2, int, integer, int4, bigint, int8, real, float4, float, float8, double precision, boolean, bool, date,
    time, timetz, text, super, geometry, geography, hllsketch`,
  ),
  withLength: setOf('varchar, char, character, varbyte'),
  withMaximum: setOf('varchar, char, character'),
  withScale: setOf('number, decimal, numeric'),
  withPrecision: setOf('timestamp, timestamptz'),
  substitutes: {
    ...all(`${documents}, object, array, variant, sql_variant`, 'super'),
    // Its CHAR holds only characters of one byte.
    ...all('nvarchar, nchar, string, hierarchyid, sysname', 'varchar'),
    ...all('xml, ntext', 'varchar(max)'),
    ...all('datetime, datetime2, smalldatetime', 'timestamp'),
    ...all('binary, varbinary, image, rowversion', 'varbyte'),
    tinyint: 'smallint',
    bit: 'boolean',
    money: 'decimal(19,4)',
    smallmoney: 'decimal(10,4)',
    datetimeoffset: 'timestamptz',
    uniqueidentifier: 'char(36)',
  },
};
