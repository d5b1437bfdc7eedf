import type { Field } from '../../model/field.ts';
import { ownValue } from '../../model/objects.ts';
import { decorateType, getFamily, getTypeNames, type TypeTable } from './columnTypes.ts';
import { mssqlTypes, redshiftTypes, snowflakeTypes } from './typeTables.ts';

/** The type of a column as the dialect writes it: `VARCHAR(36)`. An unknown type may be newer than the table. */
export const spellType = (dialect: string, field: Field): string => {
  const names = getTypeNames(field);
  return decorateType(names, field, ownValue(tables, dialect) ?? mssqlTypes) ?? (names[0] ?? '').toUpperCase();
};

/** Whether a foreign key may join a column with one of the parent's key. */
export const canRefer = (dialect: string, child: Field, parent: Field): boolean => {
  const [own, other] = [child, parent].map((field) => spellType(dialect, field)) as [string, string];
  // SQL Server also wants the same length and scale.
  if (isStrict(dialect)) return writeSizes(own) === writeSizes(other);

  const [ownFamily, otherFamily] = [getFamily(own, child), getFamily(other, parent)];
  if (ownFamily === 'numeric' && otherFamily === 'numeric') return rankNumber(own) <= rankNumber(other);
  const hasFamily = ['string', 'moment', 'binary'].includes(ownFamily);
  return hasFamily ? ownFamily === otherFamily : withoutSizes(own) === withoutSizes(other);
};

const tables: Readonly<Record<string, TypeTable>> = {
  snowflake: snowflakeTypes,
  redshift: redshiftTypes,
};

const isStrict = (dialect: string): boolean => !Object.hasOwn(tables, dialect);

/** A decimal without sizes has 18 digits, and without a scale no fraction. */
const writeSizes = (type: string): string =>
  type.replace(/^(DECIMAL|NUMERIC)$/, '$1(18)').replace(/^((?:DECIMAL|NUMERIC)\(\d+)\)$/, '$1,0)');

/** A whole number can refer to one with a fraction, and not the other way round. */
const rankNumber = (type: string): number => {
  if (/^(?:FLOAT|DOUBLE|REAL)/.test(type)) return 2;
  return /^(?:NUM|DEC)/.test(type) ? 1 : 0;
};

const withoutSizes = (type: string): string => type.replace(/\(.*/, '');
