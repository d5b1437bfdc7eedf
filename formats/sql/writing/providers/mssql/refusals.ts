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
  type ShapedColumn,
  type ShapedColumns,
} from '../../provider.ts';
import type { Column, Schema, Table } from '../../sqlObjects.ts';
import { clause, joinFilled, trimmedText, when } from '../../values.ts';
import { changesOf } from '../common.ts';
import { type Catalogue, countExpected } from '../expectedNames.ts';
import { getDefaultValue, getType, isConstant } from './columns.ts';
import { writeCondition } from './indexes.ts';
import { defaultSchemaName, findObject, inOwnBatch, quote, quoteText, standard, writeBatches } from './spelling.ts';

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

export const skipWhatHasRun: DdlProvider['skipWhatHasRun'] = (signs, columns) => {
  const { found, total } = countExpected(signs, catalogue);
  const write = (condition = ''): string =>
    joinFilled(
      [
        when(found !== '0', `EXISTS (SELECT * FROM (SELECT ${found} AS [count]) AS [found] WHERE [count] = ${total})`),
        ...columns.map((each) => `NOT EXISTS (SELECT * FROM ${findOtherColumns(each)}${condition})`),
      ],
      '\nAND ',
    );
  const end = [writeBatches('SET NOEXEC OFF'), stopIf(`NOT (${write(' WHERE name IS NOT NULL')})`, signs.message)];
  return [writeBatches(`IF ${write()} SET NOEXEC ON`), end.join('\n\n')];
};

/** The server looks up the columns of all batches, also of those that it skips, but not in texts. */
export const writeSkippable: DdlProvider['writeSkippable'] = (check) => {
  const end = `${skipRest}\nEND\nGO`;
  if (!check.endsWith(end)) return check;
  return writeBatches(`${inOwnBatch(`${check.slice(0, -end.length)}\nEND`)};\nIF @@ERROR <> 0 SET NOEXEC ON`);
};

export const refuseRows = (
  { table, column, wanted, mayExist, message }: RefusedRows,
  skip?: string,
): readonly Change[] => {
  if (isVersion(wanted, table)) return [];

  const name = standard.getFullName(table);
  const rows =
    name +
    when(column, ` WHERE ${quote(column?.name ?? '')} IS NULL`) +
    when(mayExist, ` WHERE ${isMissing(wanted, table)}`);
  return refuse(rows, message, skip);
};

const isMissing = ({ name }: Column, table: Table): string =>
  `NOT EXISTS (SELECT * FROM ${findObject(standard.getFullName(table), 'columns')} AND name = ${quoteText(name)})`;

/** Whether the server fills the column itself. */
const isVersion = (column: Column, { schema }: Table): boolean =>
  /^(?:timestamp|rowversion)$/i.test(getType(column, schema));

const skipRest = '\nSET NOEXEC ON;';

/** Many clients continue with the next batch after an error, so the server is told to `skip` it. */
export const refuse = (rows: string, message: string, skip = skipRest): readonly Change[] => {
  return changesOf([], [stopIf(`EXISTS (SELECT * FROM ${rows})`, message, skip)]);
};

const stopIf = (condition: string, message: string, skip = skipRest): string =>
  writeBatches(`IF ${condition}\nBEGIN\nRAISERROR(N'%s', 16, 1, ${quoteText(message)});${skip}\nEND`);

export const refuseOtherColumns: DdlProvider['refuseOtherColumns'] = (shaped, message) =>
  refuse(`${findOtherColumns(shaped)} WHERE name IS NOT NULL`, message);

/**
 * The columns that are missing, or are otherwise, to select from. The server describes both types, so that it doesn't
 * matter how they are written. If it doesn't know a type yet, it lists that without a name.
 */
export const findOtherColumns = ({ table, columns }: ShapedColumns): string => {
  // The type of an encrypted column is that of the encrypted value.
  const typed = columns.filter(({ column }) => listRows(column.properties.encryption).length === 0);
  const name = standard.getFullName(table);
  const hasOwnTypes = typed.some((each) => each.hasOwnType);
  const types = typed.map(({ column, hasOwnType }) => {
    const type = (hasOwnType ? getType : getPlainType)(column, table.schema);
    return `CAST(NULL AS ${type}) AS ${quote(column.name)}`;
  });
  const standing = `${typed.map(({ column }) => quote(column.name)).join(', ')} FROM ${name}`;
  const listed = `name, system_type_name${when(hasOwnTypes, ', user_type_name')}`;
  const [wanted, found] = [types.join(', '), standing].map(
    (query) => `SELECT ${listed} FROM sys.dm_exec_describe_first_result_set(${quoteText(`SELECT ${query}`)}, NULL, 0)`,
  );
  const list = (condition: string, isOther: (each: ShapedColumn) => boolean): string => {
    const names = columns.filter(isOther).map(({ column }) => quoteText(column.name));
    return when(names.length > 0, `${condition} AND name IN (${names.join(', ')})`);
  };
  const others = joinFilled(
    [
      list('is_nullable = 0', ({ column, isRequired }) => isRequired === false && !isVersion(column, table)),
      list('is_nullable = 1', ({ isRequired }) => isRequired === true),
      list('default_object_id <> 0', ({ hasDefault }) => hasDefault === false),
      list('default_object_id = 0', ({ hasDefault }) => hasDefault === true),
    ],
    ' OR ',
  );
  const rows = `SELECT N'' AS name, N'' AS system_type_name${when(hasOwnTypes, ", N'' AS user_type_name")} FROM ${findObject(name, 'columns')} AND (${others})`;
  return `(${joinFilled([when(typed.length > 0, `${wanted}\nEXCEPT ${found}`), when(others, rows)], '\nUNION ALL ')}) AS [others]`;
};

export const refuseMisfits = (misfits: Misfits): readonly Change[] | typeof onlyLate => {
  const rows = findMisfits(misfits);
  if (rows === undefined) return onlyLate;
  const { table, mayExist = [], message } = misfits;
  const conditions = mayExist.map((column) => isMissing(column, table));
  const found = conditions.length > 0 ? `(SELECT * FROM ${rows}) AS [misfits] WHERE ${conditions.join(' AND ')}` : rows;
  return rows ? refuse(found, message) : [];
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
