import { isBlank, omit, textOf } from '../../../model/objects.ts';
import { getWrittenDialect } from '../../../config/writtenDialect.ts';
import { getDialectRules } from '../../../modelling/columnTypes/dialectRules.ts';
import type { ParsedRow } from '../parsedDdl.ts';
import type { Conversion } from './conversion.ts';

/**
 * A column as the database understands it that its scripts are generated for. Without a written size, a type has
 * another one in each database.
 */
export const inWrittenDialect = ({ dialect, target }: Conversion, row: ParsedRow): ParsedRow => {
  const written = getWrittenDialect(target);
  if (!written || written === dialect.key) return row;
  // SQL Server's TINYINT has no negative numbers, unlike others.
  const isSigned = /^(?:tinyint|byteint)$/.test(row.type) && row['signed'] !== false;
  if (isSigned && !getDialectRules(written).hasNegativeTinyint) return { ...withoutName(row), type: 'smallint' };

  const { sizes } = dialect;
  const own = sizes[textOf(row['synonym']) ?? ''] ?? sizes[row.type];
  const isSized = !isBlank(row['precision']) || !isBlank(row['length']);
  if (!own || (isSized && row.type !== 'decfloat')) return row;
  return { ...('type' in own ? withoutName(row) : row), ...own };
};

const withoutName = (row: ParsedRow): ParsedRow => omit(row, ['synonym', 'quorvelanTypeData']);
