import { isBlank } from '../../../../../model/objects.ts';
import { inBrackets } from '../../expressions.ts';
import {
  type Change,
  type Column,
  type Misfits,
  onlyLate,
  type RefusedRows,
  type RowValue,
  type Schema,
  type Table,
} from '../../provider.ts';
import { clause, trimmedText, when } from '../../values.ts';
import { changesOf } from '../common.ts';
import { getDefaultValue, getType } from './columns.ts';
import { quote, quoteText, standard, writeBatches } from './spelling.ts';

export const refuseRows = ({ table, column, wanted, message }: RefusedRows, skip?: ''): readonly Change[] => {
  // The server fills these itself.
  if (/^(?:timestamp|rowversion)$/i.test(getType(wanted, table.schema))) return [];

  const rows = standard.getFullName(table) + when(column, ` WHERE ${quote(column?.name ?? '')} IS NULL`);
  return refuse(rows, message, skip);
};

/** Many clients go on with the next batch after an error, so the server is told to `skip` it. */
const refuse = (rows: string, message: string, skip = '\nSET NOEXEC ON;'): readonly Change[] => {
  const stop = `RAISERROR(N'%s', 16, 1, ${quoteText(message)});${skip}`;
  return changesOf([], [writeBatches(`IF EXISTS (SELECT * FROM ${rows})\nBEGIN\n${stop}\nEND`)]);
};

export const refuseMisfits = (misfits: Misfits): readonly Change[] | typeof onlyLate => {
  const rows = findMisfits(misfits);
  if (rows === undefined) return onlyLate;
  return rows ? refuse(rows, misfits.message) : [];
};

/** Rows to select from. Nothing where no query tells beforehand. Empty where all rows fit. */
const findMisfits = (misfits: Misfits): string | undefined => {
  const constants = misfits.values.map((value) => (value.old ? '' : getConstant(value.new)));
  if (!constants.every((constant) => constant !== undefined)) return undefined;
  if (misfits.kind === 'key') return findRepeated(misfits);
  return misfits.kind === 'check' ? findRefused(misfits, constants) : findOrphans(misfits, constants);
};

const findRepeated = ({ table, values }: Misfits): string => {
  const columns = values.flatMap(({ old }) => (old ? quote(old.name) : []));
  const groups = when(columns.length > 0, ` GROUP BY ${columns.join(', ')}`);
  return `(SELECT COUNT(*) AS [count] FROM ${standard.getFullName(table)}${groups} HAVING COUNT(*) > 1) AS [repeated]`;
};

const findRefused = (
  { table, values, expression }: Misfits & { readonly kind: 'check' },
  constants: readonly string[],
): string | undefined => {
  // A function may only be created by the script.
  if (values.some((value) => isConverted(value, table)) || /\.\s*(?:\w+|\[[^\]]*\])\s*\(/.test(expression))
    return undefined;

  const columns = values.map(({ old, new: column }, place) => {
    const value = old ? quote(old.name) : `CAST(${constants[place]} AS ${getPlainType(column, table.schema)})`;
    return `${value} AS ${quote(column.name)}`;
  });
  const isCalledAlike = values.every(({ old, new: column }) => old?.name === column.name);
  const rows = standard.getFullName(table);
  const source = isCalledAlike ? rows : `(SELECT ${columns.join(', ')} FROM ${rows}) AS [standing]`;
  return `${source} WHERE NOT ${inBrackets(expression)}`;
};

const findOrphans = (
  { table, values, parent }: Misfits & { readonly kind: 'foreign key' },
  constants: readonly string[],
): string | undefined => {
  // A foreign key lets rows pass that lack a part of it.
  if (constants.includes('NULL')) return '';

  const own = values.map(({ old }, place) => (old ? `[child].${quote(old.name)}` : (constants[place] ?? '')));
  const conditions = own.flatMap((value, place) => (values[place]?.old ? `${value} IS NOT NULL` : []));
  if (parent) {
    const getFamily = (column: Column, { schema }: Table): string => getPlainType(column, schema).replace(/\(.*/, '');
    const pairs = values.map((value, place) => {
      const other = parent.values[place];
      if (!other?.old) return undefined;
      // The two ends have one type when the script is through, and had one before, unless it changes that of one end.
      const isAlike =
        (!isConverted(value, table) && !isConverted(other, parent.table)) ||
        (value.old && getFamily(value.old, table) === getFamily(other.old, parent.table));
      return isAlike ? `[parent].${quote(other.old.name)} = ${own[place]}` : undefined;
    });
    if (pairs.includes(undefined)) return undefined;
    const source = `${standard.getFullName(parent.table)} AS [parent]`;
    conditions.push(`NOT EXISTS (SELECT * FROM ${source} WHERE ${pairs.join(' AND ')})`);
  }
  return `${standard.getFullName(table)} AS [child]${clause(' WHERE ', conditions.join(' AND '))}`;
};

const isConverted = ({ old, new: column }: RowValue, { schema }: Table): boolean =>
  old !== undefined && getPlainType(old, schema) !== getPlainType(column, schema);

const getPlainType = (column: Column, schema: Schema): string => getType({ ...column, userType: undefined }, schema);

/** What all rows get in a new column. Nothing where each gets a value of its own, or the server makes it up. */
const getConstant = (column: Column): string | undefined => {
  const { expression, identity } = column.properties as Readonly<Record<string, unknown>>;
  if (trimmedText(expression) || !isBlank(identity)) return undefined;
  if (!column.isRequired) return 'NULL';
  const value = getDefaultValue(column);
  return /^(?:N?'(?:[^']|'')*'|-?[\d.]+)$/.test(value) ? value : undefined;
};
