import type { DdlProperties, TypeData } from '../../parsedDdl.ts';
import { describeSqlType, floating, integer } from '../../sqlTypes.ts';

/** Types that have another name in Db2, or in scripts for it. */
export const aliases: ReadonlyMap<string, string> = new Map([
  ['character', 'char'],
  ['character varying', 'varchar'],
  ['char varying', 'varchar'],
  ['varchar2', 'varchar'],
  ['national char', 'nchar'],
  ['national character', 'nchar'],
  ['nchar varying', 'nvarchar'],
  ['national char varying', 'nvarchar'],
  ['national character varying', 'nvarchar'],
  ['national varchar', 'nvarchar'],
  ['nvarchar2', 'nvarchar'],
  ['int', 'integer'],
  ['dec', 'decimal'],
  ['numeric', 'decimal'],
  ['num', 'decimal'],
  ['number', 'decimal'],
  ['int2', 'smallint'],
  ['int4', 'integer'],
  ['int8', 'bigint'],
  ['float4', 'real'],
  ['float8', 'double'],
  ['double precision', 'double'],
  ['binary varying', 'varbinary'],
  ['binary large object', 'blob'],
  ['character large object', 'clob'],
  ['char large object', 'clob'],
  ['national character large object', 'nclob'],
  ['nchar large object', 'nclob'],
]);

const momentAsText = (format: string): TypeData => ({ type: 'string', descriptor: { format } });
const binaryTypes = ['binary', 'varbinary', 'blob', 'raw', 'long raw', 'xml', 'xmlschema', 'rowid', 'urowid'];

/** A general description of a type, by which targets that don't know its name find a similar one. */
export const getQuorvelanTypeData = (type: string): TypeData =>
  typeData.get(type) ?? describeSqlType(type) ?? { type: 'string' };

const typeData: ReadonlyMap<string, TypeData> = new Map<string, TypeData>([
  ['char', { type: 'string', descriptor: { size: 1 } }],
  ['varchar', { type: 'string', descriptor: { mode: 'varying' } }],
  ['nchar', { type: 'string', descriptor: { size: 1, encoding: 'utf-8' } }],
  ['nvarchar', { type: 'string', descriptor: { encoding: 'utf-8' } }],
  ['smallint', integer(2)],
  ['integer', integer(4)],
  ['bigint', integer(8)],
  ['decimal', { type: 'numeric', descriptor: { mode: 'decimal' } }],
  ['float', floating(4)],
  ['real', floating(4)],
  ['double', floating(8)],
  ['decfloat', floating(16)],
  ['date', momentAsText('YYYY-MM-DD')],
  ['time', momentAsText('hh:mm:ss')],
  ['timestamp', momentAsText('YYYY-MM-DD hh:mm:ss')],
  ...binaryTypes.map((name): [string, TypeData] => [name, { type: 'binary' }]),
  ['json', { type: 'jsonObject' }],
  ['object_udt', { type: 'object' }],
  ['collection_udt', { type: 'array' }],
]);

/** The default of `WITH DEFAULT` without a value, which depends on the column's type. */
export const getImpliedDefault = ({ type, isBitData }: DdlProperties): string | undefined => {
  if (isBitData) return "X''";
  if (type === 'date' || type === 'time' || type === 'timestamp') return `CURRENT ${type.toUpperCase()}`;
  if (type === 'boolean') return 'FALSE';
  const family = typeData.get(String(type))?.type;
  if (family === 'numeric') return '0';
  if (family === 'binary') return type === 'xml' ? undefined : "X''";
  return family === 'string' || /^(?:long |db)?(?:varchar|clob|(?:var)?graphic)$/.test(String(type)) ? "''" : undefined;
};
