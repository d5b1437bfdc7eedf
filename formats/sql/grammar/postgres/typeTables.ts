/*
 * Maps PostgreSQL's type names to a general description that doesn't depend on the database: a
 * kind such as string or numeric, often with a descriptor for size or mode. A name is looked up in
 * the table here, then passed to the general SQL description, and ends as a plain string if
 * neither knows it. For CockroachDB the result may then be adjusted by the name that the script
 * used.
 */
import type { TypeData } from '../../parsedDdl.ts';
import { describeSqlType, floating, integer, moment } from '../../sqlTypes.ts';

/** Types that have several names in PostgreSQL. */
export const aliases: ReadonlyMap<string, string> = new Map([
  ['character', 'char'],
  ['bpchar', 'char'],
  ['character varying', 'varchar'],
  ['bit varying', 'varbit'],
  ['int2', 'smallint'],
  ['int', 'integer'],
  ['int4', 'integer'],
  ['int8', 'bigint'],
  ['int64', 'bigint'],
  ['decimal', 'numeric'],
  ['float4', 'real'],
  ['float8', 'double precision'],
  ['serial2', 'smallserial'],
  ['serial4', 'serial'],
  ['serial8', 'bigserial'],
  ['bool', 'boolean'],
]);

export const builtInShapes: ReadonlySet<string> = new Set([
  'point',
  'line',
  'lseg',
  'box',
  'path',
  'polygon',
  'circle',
]);
/**
 * `box2d` and `box3d` begin with `box`, and `geometry_dump` with `geometry`, so whoever compares
 * beginnings has to prefer the longest name.
 */
export const spatialTypes: ReadonlySet<string> = new Set(['box2d', 'box3d', 'geometry', 'geometry_dump', 'geography']);

/** A general description of a type, by which targets that don't know its name find a similar one. */
export const getQuorvelanTypeData = ({
  type,
  writtenType = type,
  appTarget,
}: {
  readonly type: string;
  /** The name in the script, before aliases were replaced. */
  readonly writtenType?: string;
  readonly appTarget?: string | undefined;
}): TypeData => {
  const data = typeData.get(type) ?? describeSqlType(type) ?? { type: 'string' };
  // Chosen by the written name, because aliases have merged the others by now: `int` and `integer`
  // get 8 bytes, while `int4`, whose type is `integer` as well, keeps 4.
  const adjust = appTarget?.toLowerCase() === 'cockroachdb' ? cockroachDbTypes[writtenType.toLowerCase()] : undefined;
  return adjust ? adjust(data) : data;
};

/** CockroachDB's INT has 8 bytes. */
const withEightBytes = (data: TypeData): TypeData => ({ ...data, descriptor: { ...data.descriptor, capacity: 8 } });

/**
 * These functions return copies. The descriptions in `typeData` are shared between calls, so
 * changing one in place would alter it for later columns.
 */
const cockroachDbTypes: Readonly<Record<string, (data: TypeData) => TypeData>> = {
  numeric: (data) => ({ ...data, mode: 'decimal' }),
  int: withEightBytes,
  integer: withEightBytes,
};

/**
 * Keyed by the names that remain once aliases are replaced: `integer` is here, `int4` isn't.
 */
const typeData: ReadonlyMap<string, TypeData> = new Map<string, TypeData>([
  ['char', { type: 'string', descriptor: { size: 1 } }],
  ['varchar', { type: 'string', descriptor: { mode: 'varying' } }],
  ['smallint', integer(2)],
  ['smallserial', integer(2)],
  ['integer', integer(4)],
  ['serial', integer(4)],
  ['bigint', integer(8)],
  ['bigserial', integer(8)],
  ['numeric', { type: 'numeric', descriptor: { mode: 'decimal' } }],
  ['money', { type: 'numeric', descriptor: { mode: 'decimal' } }],
  ['real', floating(4)],
  ['double precision', floating(8)],
  ['date', moment('YYYY-MM-DD')],
  ['time', moment('hh:mm:ss')],
  ['timestamp', moment('YYYY-MM-DD hh:mm:ss')],
  ['boolean', { type: 'boolean' }],
  ['bit', { type: 'binary' }],
  ['varbit', { type: 'binary' }],
  ['bytea', { type: 'binary' }],
  ['json', { type: 'jsonObject' }],
  ['jsonb', { type: 'jsonObject' }],
  ['vector', { type: 'array' }],
  ['halfvec', { type: 'array' }],
  ['sparsevec', { type: 'array' }],
  ['composite', { type: 'object' }],
]);
