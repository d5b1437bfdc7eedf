/*
 * Finds a general description for the name of an SQL type in a map that is filled once, when the
 * module loads. The groups in kinds give one description to a list of names, and the map gets an
 * entry per name. The small builders make the descriptions that differ in just a number or a
 * format. They are constants that kinds calls at once, so they have to stand above it.
 */
import type { TypeData } from './parsedDdl.ts';

/** A general description of an SQL type, for targets that don't know its name. Nothing for a user's own type. */
export const describeSqlType = (name: string): TypeData | undefined => types.get(name);

/**
 * The capacity counts bytes, so int has 4 and bigint has 8.
 */
export const integer = (capacity: number): TypeData => ({ type: 'numeric', descriptor: { capacity } });
export const floating = (capacity: number): TypeData => ({
  type: 'numeric',
  descriptor: { capacity, mode: 'floating' },
});
export const moment = (format: string): TypeData => ({ type: 'datetime', descriptor: { format } });

/**
 * Names are in small letters and without sizes, as the lookup compares them exactly: VARCHAR or
 * varchar(9) would find nothing.
 */
const kinds: readonly (readonly [TypeData, string])[] = [
  [{ type: 'string', descriptor: { size: 1 } }, 'char, character, nchar, bpchar, graphic'],
  [
    { type: 'string', descriptor: { mode: 'varying' } },
    'varchar, nvarchar, varchar2, nvarchar2, character varying, vargraphic, sysname, enum, set',
  ],
  [
    { type: 'string' },
    'string, text, ntext, tinytext, mediumtext, longtext, clob, nclob, dbclob, long, xml, uuid, uniqueidentifier, ' +
      'hierarchyid, sql_variant, inet4, inet6, interval, period, geometry, geography, point, linestring, polygon, ' +
      'multipoint, multilinestring, multipolygon, geometrycollection, st_geometry, mbr, mbb, hllsketch, dataset',
  ],
  [integer(1), 'tinyint, byteint'],
  [integer(2), 'smallint, int2, year, smallserial'],
  [integer(4), 'int, integer, int4, mediumint'],
  [integer(8), 'bigint, int8, serial, bigserial'],
  [{ type: 'numeric', descriptor: { mode: 'decimal' } }, 'decimal, dec, fixed, numeric, number, money, smallmoney'],
  [floating(4), 'real, float4'],
  [floating(8), 'float, float8, double, double precision'],
  [floating(16), 'decfloat'],
  [{ type: 'boolean' }, 'boolean, bool, bit'],
  [moment('YYYY-MM-DD'), 'date'],
  [moment('hh:mm:ss'), 'time, timetz'],
  [moment('YYYY-MM-DD hh:mm:ss'), 'datetime, datetime2, smalldatetime, timestamp, timestamp_ntz'],
  [moment('YYYY-MM-DD hh:mm:ss.nnnZ'), 'datetimeoffset, timestamptz, timestamp_tz, timestamp_ltz'],
  [
    { type: 'binary' },
    'binary, varbinary, blob, tinyblob, mediumblob, longblob, image, byte, varbyte, bytea, rowversion',
  ],
  [{ type: 'jsonObject' }, 'json, jsonb, variant, super, uniontype'],
  [{ type: 'object' }, 'object, struct, map, table'],
  [{ type: 'array' }, 'array, vector'],
];

/**
 * Splitting at a comma and a space keeps names of two words whole, such as double precision. The
 * names of a group share one object, so whoever gets it must not change it.
 */
const types: ReadonlyMap<string, TypeData> = new Map(
  kinds.flatMap(([data, names]) => names.split(', ').map((name) => [name, data] as const)),
);
