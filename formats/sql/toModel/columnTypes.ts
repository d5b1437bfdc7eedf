import type { DdlProperties, ParsedRow, TargetType, TypeData } from '../parsedDdl.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { omit, ownValue, textOf } from '../../../model/objects.ts';
import { getChildType, getDefaultType, getParentType } from '../../../modelling/fieldTypes/fieldTypes.ts';
import type { FieldValues } from '../../../modelling/items/newFields.ts';
import { findTypeByName, getModes } from '../../../modelling/typeMapping/findType.ts';
import { findTypeByDescriptor } from '../../../modelling/typeMapping/typeDescriptors.ts';
import { getWrittenDialect } from '../../../config/writtenDialect.ts';
import { describeSqlType } from '../sqlTypes.ts';
import { hasOtherTypes } from './wordsOfTarget.ts';

/** The target's type for a column: one with the same name, with the same content, or of the same family. */
export const findColumnType = (target: TargetConfigs, row: ParsedRow): TargetType => {
  if (row.targetType) return row.targetType;
  const general = describeType(row);
  const byName = (name: unknown) => findNamedType({ target, name: textOf(name) ?? '', general });
  const named =
    isWideBit(row) || losesTime(target, row) || (row['isBitData'] && hasOtherTypes(target))
      ? undefined
      : (byName(row['synonym']) ?? byName(row.type) ?? byName(ownValue(twins, row.type)));
  if (named && (named.values['mode'] || getModes(target, named.type).length === 0)) return named;

  const alike = [findDescribedType(target, general), ...getLikeNames(general).map(byName)];
  // A type that has modes needs one of them, even if its name matches the column's.
  const found = alike.find((candidate) => candidate && (!named || candidate.type === named.type));
  return found ?? named ?? findTypeOfFamily(target, general) ?? { type: getDefaultType(target), values: {} };
};

/** Gives a whole number its size in bytes, where Oracle counts its digits. */
const describeType = (row: ParsedRow): TypeData => {
  const { type, descriptor } = row.quorvelanTypeData ?? describeSqlType(row.type) ?? { type: 'string' };
  if (largeTexts.has(row.type)) return { type: 'string' };
  if (row.type === 'boolean' || (row.type === 'bit' && !isWideBit(row))) return { type: 'boolean' };
  if (row.type === 'decfloat') return { type, descriptor: { mode: 'decimal' } };
  if (isWideBit(row) || row['isBitData']) return { type: 'binary' };
  if (row.type === 'timestamp' && descriptor?.['fractSecPrecision'] && !hasTimeZone(row)) {
    return describeSqlType('timestamp') ?? { type };
  }
  if (hasTimeZone(row)) return describeSqlType('timestamptz') ?? { type };
  if (type !== 'numeric' || descriptor?.['mode'] === undefined || isFraction(descriptor)) return { type, descriptor };
  const digits = Number(descriptor['capacity'] ?? (descriptor['mode'] === 'smallint' ? 4 : 9));
  return { type, descriptor: { capacity: digits <= 4 ? 2 : digits <= 9 ? 4 : 8 } };
};

/** Types that match a column better than its general description would: letters of all scripts, a currency. */
const twins: Readonly<Record<string, string>> = {
  sysname: 'nvarchar',
  graphic: 'nchar',
  dbclob: 'nvarchar',
  ntext: 'nvarchar',
  nclob: 'nvarchar',
  nvarchar2: 'nvarchar',
  vargraphic: 'nvarchar',
  smallmoney: 'money',
  xmltype: 'xml',
  ...Object.fromEntries(
    ['point', 'linestring', 'polygon', 'multipoint', 'multilinestring', 'multipolygon', 'geometrycollection']
      .concat('st_geometry', 'sdo_geometry')
      .map((shape) => [shape, 'geometry']),
  ),
};

export const isWideBit = (row: ParsedRow): boolean => row.type === 'bit' && Number(row['length']) > 1;

/**
 * Whether a type of the same name would cut off a time: Oracle's DATE has one, and MySQL's DATETIME(6) has
 * microseconds.
 */
export const losesTime = (target: TargetConfigs, row: ParsedRow): boolean =>
  hasOtherTypes(target) &&
  ((row.type === 'date' && String(row.quorvelanTypeData?.descriptor?.['format']).includes('hh')) ||
    (row.type === 'datetime' && Number(row['fractSecPrecision']) > 3));

export const hasTimeZone = ({ type, timezone, withTimeZone }: ParsedRow): boolean =>
  type === 'timestamp' && (withTimeZone === true || /^with /i.test(String(timezone)));

/** Whether the column has a time zone, and its type in the target has none of itself. */
export const needsTimeZone = (row: ParsedRow, { type, childType = type }: FieldValues): boolean =>
  childType.endsWith('_ntz') && String(describeType(row).descriptor?.['format']).endsWith('Z');

/** SQL Server fills such a column itself. A plain column that is required would refuse every new row. */
export const losesRowVersion = ({ type }: ParsedRow, { childType = '' }: FieldValues): boolean =>
  type === 'rowversion' && !/^(?:rowversion|timestamp)$/.test(childType);

/**
 * Whether the model's own database has the type, but the target doesn't: the column becomes another one there. Scripts for
 * Snowflake have one type for all documents.
 */
export const losesOwnType = (
  { target, dialect }: { readonly target: TargetConfigs; readonly dialect: { readonly key: string } },
  { type }: ParsedRow,
  { childType = '' }: FieldValues,
): boolean =>
  childType !== type &&
  (type === 'timestamp_ltz' ||
    (special.has(type) && getWrittenDialect(target) === dialect.key) ||
    (ofSnowflake.has(type) && dialect.key === 'snowflake' && getWrittenDialect(target) !== undefined));

/** Types of SQL Server that no other one replaces. */
const special = new Set(['smalldatetime', 'smallmoney', 'sql_variant']);

const ofSnowflake = new Set(['array', 'object', 'map', 'vector', 'decfloat']);

const isFraction = ({ mode }: DdlProperties): boolean => mode === 'floating' || mode === 'decimal';

export const largeTexts: ReadonlySet<string> = new Set([
  'text',
  'ntext',
  'mediumtext',
  'longtext',
  'clob',
  'nclob',
  'dbclob',
  'long',
  'xml',
]);

const findNamedType = ({
  target,
  name,
  general,
}: {
  readonly target: TargetConfigs;
  readonly name: string;
  readonly general: TypeData;
}): TargetType | undefined => {
  // Names can mislead: Oracle's LONG is a text.
  const isOfFamily = (type: string): boolean =>
    getParentType(target, type) !== 'numeric' || general.type === 'numeric' || general.type === 'boolean';
  const found = findTypeByName(target, name, (type) => isOffered(target, type) && isOfFamily(type));
  if (!found) return undefined;
  const mode = found.mode ?? getModes(target, found.type).find((each) => each === name);
  return { type: found.type, values: mode ? { mode } : {} };
};

const findDescribedType = (target: TargetConfigs, { type, descriptor }: TypeData): TargetType | undefined => {
  if (!descriptor) return undefined;
  // By its size alone, a whole number could become a floating one.
  const candidates = (target.fieldConfiguration.typeDescriptors ?? []).filter(
    ({ mode, capacity }) => type !== 'numeric' || (mode === descriptor['mode'] && (mode || capacity)),
  );
  const found = findTypeByDescriptor(descriptor, candidates);
  const name = textOf(found?.schema['childType'] ?? found?.schema['type']);
  if (!found || !name || !isOffered(target, name)) return undefined;
  return { type: name, values: omit({ ...found.defaultValues, ...found.schema }, ['type', 'childType']) };
};

const getLikeNames = ({ type, descriptor = {} }: TypeData): readonly string[] => {
  const { mode, capacity, format, size } = descriptor;
  if (type === 'numeric' && mode) return ownValue(likeNames, String(mode)) ?? [];
  if (type === 'numeric') return wholeNumbers.flatMap(([bytes, names]) => (bytes >= Number(capacity) ? names : []));
  if (typeof format === 'string' && /^(?:YYYY|hh)/.test(format)) {
    return format.startsWith('hh') ? ['time'] : [...(format.includes('hh') ? [] : ['date']), ...moments];
  }
  return size ? ['char', 'varchar'] : (ownValue(likeNames, type) ?? []);
};

const wholeNumbers = [
  [1, ['tinyint']],
  [2, ['smallint']],
  [4, ['int', 'integer']],
  [8, ['bigint', 'long', 'integer', 'int']],
] as const;

const moments = ['datetime2', 'datetime', 'timestamp', 'date'];

const likeNames: Readonly<Record<string, readonly string[]>> = {
  string: ['string', 'varchar'],
  decimal: ['decimal', 'numeric', 'number'],
  floating: ['double', 'double precision', 'float'],
  boolean: ['boolean', 'bool', 'bit'],
  binary: ['varbinary', 'binary', 'blob', 'bytes'],
  jsonObject: ['json', 'variant'],
};

const findTypeOfFamily = (target: TargetConfigs, { type }: TypeData): TargetType | undefined => {
  const family = type === 'object' || type === 'jsonObject' ? 'document' : type;
  // Without a type for arrays, a column of JSON can hold one.
  const names = [getChildType(target, family), family, ...(family === 'array' ? ['json', 'variant'] : [])];
  const found = names.find((name) => name && isOffered(target, name));
  return found
    ? { type: found, values: family === 'array' && found === 'json' ? { subtype: 'array' } : {} }
    : undefined;
};

export const isOffered = ({ fieldConfiguration }: TargetConfigs, type: string): boolean =>
  Object.hasOwn(fieldConfiguration.options, type) &&
  !fieldConfiguration.fieldTypesDescriptions?.[type]?.isNotSelectable;
