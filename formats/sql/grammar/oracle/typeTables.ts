/*
 * Holds what is known about the names of Oracle's types. `aliases` leads from other spellings to
 * the name that models use, and `getQuorvelanTypeData` describes the type found in general terms.
 * The alias has to be replaced first, because the description is looked up by the final name in
 * lower case. For example, `bit` becomes `number` with the mode `integer`, and is then described
 * as `numeric` with that mode.
 */
import type { DdlProperties, TypeData } from '../../parsedDdl.ts';
import { describeSqlType, floating } from '../../sqlTypes.ts';

/** Types that have another name in Oracle, or in scripts for it. */
export const aliases: ReadonlyMap<string, { readonly type: string; readonly mode?: string }> = new Map([
  ['character', { type: 'char' }],
  ['uniqueidentifier', { type: 'char' }],
  ['character varying', { type: 'varchar2' }],
  ['char varying', { type: 'varchar2' }],
  ['national char', { type: 'nchar' }],
  ['national character', { type: 'nchar' }],
  ['nchar varying', { type: 'nvarchar2' }],
  ['national char varying', { type: 'nvarchar2' }],
  ['national character varying', { type: 'nvarchar2' }],
  ['string', { type: 'nvarchar2' }],
  ['tinyint', { type: 'number', mode: 'tinyint' }],
  ['int', { type: 'number' }],
  ['integer', { type: 'number' }],
  ['small int', { type: 'number' }],
  ['smallint', { type: 'number' }],
  ['numeric', { type: 'number' }],
  ['int8', { type: 'number' }],
  ['bit', { type: 'number', mode: 'integer' }],
  ['shortinteger', { type: 'number', mode: 'long' }],
  ['shortdecimal', { type: 'decimal', mode: 'decimal' }],
  ['longinteger', { type: 'decimal', mode: 'decimal' }],
  ['bigint', { type: 'decimal', mode: 'decimal' }],
  ['decimal', { type: 'decimal' }],
  ['dec', { type: 'decimal' }],
  ['real', { type: 'float' }],
  ['double precision', { type: 'float' }],
  ['small money', { type: 'float' }],
  ['money', { type: 'float' }],
  ['long varchar', { type: 'long' }],
  ['text', { type: 'long' }],
  ['ntext', { type: 'long' }],
  ['datetime', { type: 'date' }],
  ['small datetime', { type: 'date' }],
  ['image', { type: 'long raw' }],
  ['binary', { type: 'raw' }],
  ['varbinary', { type: 'raw' }],
  ['bool', { type: 'boolean' }],
]);

/** A general description of a type, by which targets that don't know its name find a similar one. */
export const getQuorvelanTypeData = (row: DdlProperties & { readonly type: string }): TypeData =>
  row.type === 'number'
    ? describeNumber(row)
    : (typeData.get(row.type) ?? describeSqlType(row.type) ?? { type: 'string' });

/**
 * A mode that is already set wins. Otherwise a scale above 0 means `floating`: precision 1 and
 * scale 2 give capacity 1 and `floating`. A missing scale becomes NaN, which isn't above 0, so the
 * mode is then empty.
 */
const describeNumber = ({ precision, scale, mode }: DdlProperties): TypeData => ({
  type: 'numeric',
  descriptor: { capacity: precision, mode: mode ?? (Number(scale) > 0 ? 'floating' : '') },
});

/**
 * These share one description without size or mode, so a further name needs only an entry here.
 */
const binaryTypes = ['blob', 'clob', 'nclob', 'bfile', 'long', 'long raw', 'raw', 'rowid', 'urowid'];

/**
 * Has no entry for `number`, whose description depends on the precision and scale of the row. An
 * entry here goes before what `describeSqlType` would say, and a name that neither knows is
 * described as a string, so an unknown type is no error.
 */
const typeData: ReadonlyMap<string, TypeData> = new Map<string, TypeData>([
  ['char', { type: 'string', descriptor: { size: 1 } }],
  ['varchar2', { type: 'string', descriptor: { mode: 'varying' } }],
  ['nchar', { type: 'string', descriptor: { size: 1, encoding: 'utf-8' } }],
  ['nvarchar2', { type: 'string', descriptor: { encoding: 'utf-8' } }],
  ['decimal', { type: 'numeric', descriptor: { mode: 'decimal' } }],
  ['float', floating(4)],
  ['binary_float', floating(4)],
  ['binary_double', floating(8)],
  ['date', { type: 'datetime', descriptor: { format: 'YYYY-MM-DD hh:mm:ss' } }],
  [
    'timestamp',
    {
      type: 'datetime',
      descriptor: { format: 'YYYY-MM-DD hh:mm:ss.nnn', mode: 'timestamp', fractSecPrecision: 3 },
    },
  ],
  ['interval day', { type: 'string', descriptor: { format: 'DnHnMnS' } }],
  ['interval year', { type: 'string', descriptor: { format: 'YnMn' } }],
  ...binaryTypes.map((name): [string, TypeData] => [name, { type: 'binary' }]),
  ['json', { type: 'jsonObject' }],
  ['object_udt', { type: 'object' }],
  ['collection_udt', { type: 'array' }],
  ['boolean', { type: 'boolean' }],
]);
