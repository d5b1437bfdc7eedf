import type { Field } from '../../model/field.ts';
import type { WrittenDialect } from '../../config/writtenDialect.ts';
import { decorateType, getFamily, getTypeNames } from './columnTypes.ts';
import { getDialectRules } from './dialectRules.ts';

/** The type of a column as the dialect writes it: `VARCHAR(36)`. An unknown type may be newer than the table. */
export const spellType = (dialect: WrittenDialect, field: Field): string => {
  const names = getTypeNames(field);
  return decorateType(names, field, getDialectRules(dialect).types) ?? (names[0] ?? '').toUpperCase();
};

/** Whether a foreign key may join a column with one of the parent's key. */
export const canRefer = (dialect: WrittenDialect, child: Field, parent: Field): boolean => {
  const [own, other] = [child, parent].map((field) => spellType(dialect, field)) as [string, string];
  // SQL Server also wants the same length and scale.
  if (getDialectRules(dialect).joinsSameSizes) return writeSizes(own) === writeSizes(other);

  const [ownFamily, otherFamily] = [getFamily(own, child), getFamily(other, parent)];
  if (ownFamily === 'numeric' && otherFamily === 'numeric') return rankNumber(own) <= rankNumber(other);
  const hasFamily = ['string', 'moment', 'binary'].includes(ownFamily);
  return hasFamily ? ownFamily === otherFamily : withoutSizes(own) === withoutSizes(other);
};

/** A decimal without sizes has 18 digits, and without a scale no fraction. */
const writeSizes = (type: string): string =>
  type.replace(/^(DECIMAL|NUMERIC)$/, '$1(18)').replace(/^((?:DECIMAL|NUMERIC)\(\d+)\)$/, '$1,0)');

/** A whole number can refer to one with a fraction, and not the other way round. */
const rankNumber = (type: string): number => {
  if (/^(?:FLOAT|DOUBLE|REAL)/.test(type)) return 2;
  return /^(?:NUM|DEC)/.test(type) ? 1 : 0;
};

const withoutSizes = (type: string): string => type.replace(/\(.*/, '');
