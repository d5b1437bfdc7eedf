/*
 * Turns the type lists of several dialects into one `CREATE TABLE` script each and follows the
 * columns along two paths. `readColumns` reads the script straight into a target, while
 * `deriveColumns` takes the columns read for the polyglot target and derives a model of the target
 * from them. Both results are spelled as text and compared place by place, so the order of the
 * columns must survive both paths. A second test names the expected SQL Server type for some
 * columns, because the comparison alone can't notice when both paths go wrong in the same way.
 */
import { expect, test } from 'vitest';
import { jsonTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { spellType } from '../../modelling/columnTypes/spellType.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { deriveOrUpdate, table } from '../../testing/polyglotShop.ts';
import { readText } from '../../testing/readText.ts';
import { readDdl } from './readDdl.ts';

// A script can be read into a model of a database, or into a polyglot one from which that is derived. Both have columns
// that hold the same values.

const types = {
  mysql: `
    tinyint, tinyint unsigned, smallint, smallint unsigned, mediumint, int, int(10) unsigned, bigint, year, serial, decimal,
    dec(5,1), numeric, float(7,4), real, double, char, char(5), varchar(9), nchar(3), national varchar(9), tinytext, text,
    longtext, enum('a','bcd'), set('a','bcd'), binary, binary(16), varbinary(9), tinyblob, blob, longblob, bit, bit(9), bool,
    date, datetime, datetime(3), datetime(6), timestamp, timestamp(6), time(3), json, point`,
  postgres: `
    smallint, int, bigint, serial, numeric, numeric(10,2), real, double precision, money, char(5), bpchar, varchar, varchar(9), text,
    citext, bytea, bit, bit(9), varbit(9), timestamp, timestamp(3), timestamptz, timestamp with time zone, timestamptz(3),
    date, time(3), timetz, interval, boolean, uuid, xml, jsonb, inet, int[]`,
  oracle: `
    int, number, number(5), number(18), number(38), number(10,2), number(*,2), float, binary_float, binary_double, char(5),
    varchar2(9 char), nvarchar2(9), date, timestamp, timestamp(3), timestamp with time zone, timestamp(3) with time zone,
    timestamp with local time zone, interval day to second, clob, nclob, blob, long, raw(16), rowid, xmltype`,
  db2: `
    smallint, int, bigint, decimal, decimal(9,2), decfloat, decfloat(16), real, double, char, char(5), char(5) for bit data,
    varchar(9), varchar(9) for bit data, clob(1M), dbclob, graphic(5), binary(9), blob(2M), date, time, timestamp, timestamp(6),
    xml, boolean`,
  snowflake: `
    tinyint, byteint, smallint, int, number, number(10,2), decimal, float, float4, varchar, varchar(9), string, binary,
    binary(16), boolean, date, datetime, time(3), timestamp, timestamp_ltz, timestamp_ntz, timestamp_tz(3), timestamptz, variant,
    geography`,
  redshift: `
    int2, int, int8, decimal, decimal(9,2), real, float4, boolean, char, bpchar, varchar, varchar(max), text, date, timestamp,
    timestamptz, timetz, super, varbyte(9)`,
  teradata: `
    byteint, int, decimal, number, number(9,2), real, char, varchar(9), clob(1M), byte(5), varbyte(9), blob, date, timestamp(0),
    timestamp(3) with time zone, interval day, period(date), json, vargraphic(9)`,
  hive: `
    tinyint, smallint, int, bigint, decimal, decimal(9,2), float, double, char(5), string, boolean, binary, date, timestamp,
    timestamp with local time zone`,
  mssql: `
    tinyint, smallint, bigint, bit, decimal, decimal(9,2), money, smallmoney, float, real, char, varchar, varchar(max),
    nvarchar(9), date, datetime, datetime2(3), smalldatetime, datetimeoffset(3), time, ntext, binary(16), image, rowversion,
    uniqueidentifier, sql_variant, xml, geography, sysname`,
};

/** Where the roads end in different types, these hold the same values. */
const others: readonly string[] = [
  'MONEY, DECIMAL(19,4)',
  // This is a SMALLMONEY in SQL Server.
  'MONEY, DECIMAL(10,4)',
  'DECIMAL, DECIMAL(18,0)',
  'INT, DECIMAL(5)',
  'BIGINT, DECIMAL(18)',
  'REAL, FLOAT',
];

test.each(Object.entries(types))('%s', async (dialect, list) => {
  // Only a comma with white space behind it parts two types. So `dec(5,1)` and `enum('a','bcd')`
  // stay whole, and a type added to the lists must have no blank after its inner commas.
  const columns = list.split(/,\s+/).map((type) => type.trim());
  // The polyglot columns don't depend on the target, so one reading serves both comparisons below.
  const general = await readColumns(polyglotTarget, dialect, columns);
  const compare = async (target: TargetConfigs, spell: (field: Field) => string) => {
    const derived = deriveColumns(target, general);
    const direct = await readColumns(target, dialect, columns);
    // Without this check, a column that is missing on both paths would be `undefined` twice and
    // count as equal.
    expect(derived).toHaveLength(columns.length);
    // Collects the types that differ instead of stopping at the first, so a failure lists them all
    // with both spellings.
    return columns.flatMap((type, place) => {
      const [one, another] = [direct[place], derived[place]].map((field) => field && spell(field));
      // The order in the pair matters: the direct type comes first, the derived one second.
      // `MONEY` read directly and `DECIMAL(19,4)` derived pass as "MONEY, DECIMAL(19,4)", but the
      // reverse would be reported.
      return one === another || others.includes(`${one}, ${another}`) ? [] : [`${type}: ${one}, ${another}`];
    });
  };
  expect(await compare(exampleTarget, (field) => spellType('mssql', field))).toEqual([]);
  expect(await compare(jsonTarget, spellJson)).toEqual([]);
});

// These types change their name or need a size, since the same word has another range elsewhere.
// `int unsigned` reaches 4294967295, beyond the 2147483647 of `INT`, so `BIGINT` is expected.
// `bpchar` without a length is unlimited in PostgreSQL but has 256 characters in Redshift.
test.each([
  ['mysql', 'smallint(5) unsigned', 'INT'],
  ['mysql', 'int unsigned', 'BIGINT'],
  ['mysql', 'tinyint', 'SMALLINT'],
  ['postgres', 'bpchar', 'VARCHAR(MAX)'],
  ['postgres', 'bpchar(5)', 'CHAR(5)'],
  ['redshift', 'bpchar', 'CHAR(256)'],
  ['oracle', 'date', 'DATETIME2'],
  ['db2', 'char(5) for bit data', 'VARBINARY(5)'],
  ['snowflake', 'datetime', 'DATETIME2'],
])('%s: %s is %s in SQL Server', async (dialect, type, expected) => {
  const [column] = await readColumns(exampleTarget, dialect, [type]);
  expect(spellType('mssql', column!)).toBe(expected);
});

const readColumns = async (target: TargetConfigs, dialect: string, columns: readonly string[]) => {
  // The place in the list makes the column names unique, as in `c0 tinyint, c1 tinyint unsigned`,
  // so that a type can occur in any number of columns.
  const text = `CREATE TABLE t (${columns.map((type, place) => `c${place} ${type}`).join(', ')});`;
  const { parts } = await readText(readDdl, { text, target, options: { dialect } });
  // If no table was read, the list is empty, and the tests fail on missing columns.
  return parts.collections?.[0]?.properties ?? [];
};

const deriveColumns = (target: TargetConfigs, properties: readonly Field[]): readonly Field[] => {
  // The columns are put into an otherwise empty polyglot model as its only collection, so the
  // first derived definition below can only come from them.
  const polyglotModel = { ...getEmptyModel(polyglotTarget), collections: [table('t', properties)], buckets: [] };
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  return model.vodaravoDefinitions?.properties?.[0]?.properties ?? [];
};

/** A size would refuse all values of a type that is written with a format. */
const spellJson = ({ type, childType, format, maxLength }: Field): string =>
  [type, childType, format, format && format !== 'uuid' && maxLength].filter(Boolean).join(' ');
