import { isBlank, omit, ownValue, textOf } from '../../../model/objects.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { getWrittenDialect } from '../../../config/writtenDialect.ts';
import { getDialectRules } from '../../../modelling/columnTypes/dialectRules.ts';
import type { ParsedRow } from '../parsedDdl.ts';
import type { Conversion } from './conversion.ts';

/**
 * Whether a type of the script may mean another one in the target, although it has the same name. A plugin that writes
 * its scripts itself may be for the same database.
 */
export const hasOtherTypes = (target: TargetConfigs): boolean =>
  getWrittenDialect(target) !== undefined || !target.target.pluginPath;

/** A column whose type holds the same values in the target. Each database has other sizes for types without one. */
export const inWordsOfTarget = ({ dialect, target }: Conversion, row: ParsedRow): ParsedRow => {
  const written = getWrittenDialect(target);
  if (!hasOtherTypes(target) || written === dialect.key) return row;
  const larger = row['signed'] === false ? ownValue(largerThanUnsigned, row.type) : undefined;
  if (larger) return { ...withoutName(row), type: larger };
  // SQL Server's TINYINT has no negative numbers, unlike others.
  const isSigned = /^(?:tinyint|byteint)$/.test(row.type) && row['signed'] !== false && dialect.key !== 'mssql';
  if (isSigned && !(written && getDialectRules(written).hasNegativeTinyint)) {
    return { ...withoutName(row), type: 'smallint' };
  }

  const { sizes } = dialect;
  const own = sizes[textOf(row['synonym']) ?? ''] ?? sizes[row.type];
  const isSized = !isBlank(row['precision']) || !isBlank(row['length']);
  if (!own || (isSized && row.type !== 'decfloat')) return row;
  return { ...('type' in own ? withoutName(row) : row), ...own };
};

/** The numbers of `bigint unsigned` are ids, which never get so large. */
const largerThanUnsigned: Readonly<Record<string, string>> = {
  smallint: 'int',
  int: 'bigint',
  integer: 'bigint',
};

const withoutName = (row: ParsedRow): ParsedRow => omit(row, ['synonym', 'quorvelanTypeData']);
