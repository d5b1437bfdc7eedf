import { isBlank, listRows } from '../../../../../model/objects.ts';
import { areAlike, canConvertSilently } from '../../alter/narrowing.ts';
import { inBrackets } from '../../expressions.ts';
import {
  type Change,
  type DdlProvider,
  type ExpectedNames,
  type Misfits,
  onlyLate,
  type RefusedRows,
  type RowValue,
} from '../../provider.ts';
import type { Column, Schema, Table } from '../../sqlObjects.ts';
import { clause, trimmedText, when } from '../../values.ts';
import { changesOf } from '../common.ts';
import { type Catalogue, countExpected } from '../expectedNames.ts';
import { getDefaultValue, getType, isConstant } from './columns.ts';
import { writeCondition } from './indexes.ts';
import { defaultSchemaName, findObject, quote, quoteText, standard, writeBatches } from './spelling.ts';

const catalogue: Catalogue = {
  write: quoteText,
  currentSchema: quoteText(defaultSchemaName),
  schemas: ['INFORMATION_SCHEMA.SCHEMATA', 'SCHEMA_NAME'],
  findIndex: ({ table, name }) => `${findObject(standard.getFullName(table), 'indexes')} AND name = ${quoteText(name)}`,
};

export const refuseOtherDatabase = (expected: ExpectedNames, skip?: string): readonly Change[] => {
  const { found, total } = countExpected(expected, catalogue);
  return refuse(`(SELECT ${found} AS [count]) AS [found] WHERE [count] < ${total}`, expected.message, skip);
};

export const skipWhatHasRun: DdlProvider['skipWhatHasRun'] = (signs) => {
  const { found, total } = countExpected(signs, catalogue);
  const rows = `(SELECT ${found} AS [count]) AS [found] WHERE [count] = ${total}`;
  return [writeBatches(`IF EXISTS (SELECT * FROM ${rows}) SET NOEXEC ON`), writeBatches('SET NOEXEC OFF')];
};

export const refuseRows = (
  { table, column, wanted, mayExist, message }: RefusedRows,
  skip?: string,
): readonly Change[] => {
  // The server fills columns of these types itself.
  if (/^(?:timestamp|rowversion)$/i.test(getType(wanted, table.schema))) return [];

  const name = standard.getFullName(table);
  const existing = `${findObject(name, 'columns')} AND name = ${quoteText(wanted.name)}`;
  const rows =
    name +
    when(column, ` WHERE ${quote(column?.name ?? '')} IS NULL`) +
    when(mayExist, ` WHERE NOT EXISTS (SELECT * FROM ${existing})`);
  return refuse(rows, message, skip);
};

/** Many clients continue with the next batch after an error, so the server is told to `skip` it. */
export const refuse = (rows: string, message: string, skip = '\nSET NOEXEC ON;'): readonly Change[] => {
  const stop = `RAISERROR(N'%s', 16, 1, ${quoteText(message)});${skip}`;
  return changesOf([], [writeBatches(`IF EXISTS (SELECT * FROM ${rows})\nBEGIN\n${stop}\nEND`)]);
};

/** The server describes both types, so that it doesn't matter how they are written. */
export const refuseOtherType: DdlProvider['refuseOtherType'] = (column, table, message) => {
  // Its type is that of the encrypted value.
  if (listRows(column.properties.encryption).length > 0) return [];

  const type = `CAST(NULL AS ${getPlainType(column, table.schema)})`;
  const query = `SELECT ${quote(column.name)} AS [old], ${type} AS [new] FROM ${standard.getFullName(table)}`;
  const rows = `sys.dm_exec_describe_first_result_set(${quoteText(query)}, NULL, 0)`;
  return refuse(
    `(SELECT COUNT(DISTINCT system_type_name) AS [count] FROM ${rows}) AS [found] WHERE [count] > 1`,
    message,
  );
};

export const refuseMisfits = (misfits: Misfits): readonly Change[] | typeof onlyLate => {
  const rows = findMisfits(misfits);
  if (rows === undefined) return onlyLate;
  return rows ? refuse(rows, misfits.message) : [];
};

/** The rows that don't fit, to select from. Nothing if no query can tell beforehand, and empty if all rows fit. */
const findMisfits = (misfits: Misfits): string | undefined => {
  const { kind, table } = misfits;
  if (kind === 'type') return findUnconvertible(misfits);
  // Generated numbers are unique.
  if (kind === 'key' && misfits.values.some((value) => !value.old && isCounted(value.new))) return '';

  const values = misfits.values.map((value) => readValue(value, table, kind === 'foreign key' ? '[child].' : ''));
  if (!values.every((value) => value !== undefined)) return undefined;
  if (kind === 'key') return findRepeated(misfits, values);
  return kind === 'check' ? findRefused(misfits, values) : findOrphans(misfits, values);
};

/** The rows whose values the server would cut silently, or stop at. */
const findUnconvertible = ({ table, values: [value] }: Misfits): string => {
  if (!value?.old) return '';

  const [old, type] = [value.old, value.new].map((column) => getPlainType(column, table.schema)) as [string, string];
  const name = quote(value.old.name);
  if (!canConvertSilently({ old, new: type })) return `${standard.getFullName(table)} WHERE ${name} IS NOT NULL`;
  const [, family = '', size] = /^(N?(?:VAR)?CHAR|(?:VAR)?BINARY)(?:\((\d+|MAX)\))?$/.exec(type) ?? [];
  const isCutDay = type === 'DATE' && /^(?:SMALL)?DATETIME/.test(old);
  if (size === 'MAX' || isCutDay) return '';
  const text = /^N?(?:VAR)?CHAR/.test(old) ? name : `CONVERT(NVARCHAR(MAX), ${name})`;
  const length = family.endsWith('BINARY') ? `DATALENGTH(${name})` : `LEN(${text})`;
  const condition = family
    ? `${length} > ${size ?? 1}`
    : `TRY_CONVERT(${type}, ${name}) IS NULL AND ${name} IS NOT NULL`;
  return `${standard.getFullName(table)} WHERE ${condition}`;
};

const findRepeated = (
  { table, values, filter }: Misfits & { readonly kind: 'key' },
  written: readonly string[],
): string | undefined => {
  const columns = written.filter((_, place) => values[place]?.old);
  const groups = when(columns.length > 0, ` GROUP BY ${columns.join(', ')}`);
  // If columns have other names or types by then, the rows can't be found beforehand.
  const isKnown = filter?.values.every((value) => readValue(value, table, '') === quote(value.new.name)) ?? true;
  if (!isKnown) return undefined;
  const rows = `${standard.getFullName(table)}${clause(' WHERE ', writeCondition(filter?.expression ?? ''))}`;
  return `(SELECT COUNT(*) AS [count] FROM ${rows}${groups} HAVING COUNT(*) > 1) AS [repeated]`;
};

const findRefused = (
  { table, values, expression }: Misfits & { readonly kind: 'check' },
  written: readonly string[],
): string | undefined => {
  // The function may be created by the script itself.
  if (/\.\s*(?:\w+|\[[^\]]*\])\s*\(/.test(expression)) return undefined;

  const columns = values.map(({ old, new: column }, place) => {
    const value = written[place] ?? '';
    return `${old ? value : `CAST(${value} AS ${getPlainType(column, table.schema)})`} AS ${quote(column.name)}`;
  });
  const isAsItStands = values.every(({ new: column }, place) => written[place] === quote(column.name));
  const rows = standard.getFullName(table);
  const source = isAsItStands ? rows : `(SELECT ${columns.join(', ')} FROM ${rows}) AS [standing]`;
  return `${source} WHERE NOT ${inBrackets(expression)}`;
};

const findOrphans = (
  { table, values, parent }: Misfits & { readonly kind: 'foreign key' },
  written: readonly string[],
): string | undefined => {
  // A foreign key ignores rows that lack a part of it.
  if (written.includes('NULL')) return '';

  const conditions = written.flatMap((value, place) => (values[place]?.old ? `${value} IS NOT NULL` : []));
  if (parent) {
    const pairs = parent.values.map((other, place) => {
      const value = other.old && readValue(other, parent.table, '[parent].');
      return value && `${value} = ${written[place]}`;
    });
    if (pairs.includes(undefined)) return undefined;
    const source = `${standard.getFullName(parent.table)} AS [parent]`;
    conditions.push(`NOT EXISTS (SELECT * FROM ${source} WHERE ${pairs.join(' AND ')})`);
  }
  return `${standard.getFullName(table)} AS [child]${clause(' WHERE ', conditions.join(' AND '))}`;
};

/** The future value of a row in a column. Nothing if the server generates it. */
const readValue = ({ old, new: column }: RowValue, { schema }: Table, owner: string): string | undefined => {
  if (!old) return getConstant(column);

  const types = { old: getPlainType(old, schema), new: getPlainType(column, schema) };
  if (!canConvertSilently(types)) return undefined;
  const name = owner + quote(old.name);
  return areAlike(types) ? name : `TRY_CONVERT(${types.new}, ${name})`;
};

const getPlainType = (column: Column, schema: Schema): string => getType({ ...column, userType: undefined }, schema);

/** The value that all rows get in a new column. Nothing if each gets its own. */
const getConstant = (column: Column): string | undefined => {
  if (trimmedText(column.properties.expression) || isCounted(column)) return undefined;
  if (!column.isRequired) return 'NULL';
  const value = getDefaultValue(column);
  return isConstant(value) ? value : undefined;
};

const isCounted = ({ properties }: Column): boolean => !isBlank(properties.identity);
