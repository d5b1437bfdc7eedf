import { getText } from '../../../../../config/texts/getText.ts';
import { canConvertSilently } from '../../alter/narrowing.ts';
import { nameFully } from '../../order.ts';
import { type Change, type DdlProvider, type ExpectedNames, type RefusedRows } from '../../provider.ts';
import type { Column, Schema, Table } from '../../sqlObjects.ts';
import { when } from '../../values.ts';
import { changesOf } from '../common.ts';
import { type Catalogue, countExpected } from '../expectedNames.ts';
import { getType } from './columns.ts';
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
const refuse = (rows: string, message: string, skip = skipRest): readonly Change[] => {
  return changesOf([], [stopIf(`EXISTS (SELECT * FROM ${rows})`, message, skip)]);
};

const stopIf = (condition: string, message: string, skip = skipRest): string =>
  writeBatches(`IF ${condition}\nBEGIN\nRAISERROR(N'%s', 16, 1, ${quoteText(message)});${skip}\nEND`);

/** Values that the server would cut, or leave behind with the old column. */
export const refuseLostValues: DdlProvider['refuseLostValues'] = ({ old, new: column }, table) => {
  const types = { old: getPlainType(old, table.schema), new: getPlainType(column, table.schema) };
  const name = quote(old.name);
  const [, family = '', size = 1] = /^(N?(?:VAR)?CHAR|(?:VAR)?BINARY)(?:\((\d+)\))?$/.exec(types.new) ?? [];
  const length = family.endsWith('BINARY') ? `DATALENGTH(${name})` : `LEN(CONVERT(NVARCHAR(MAX), ${name}))`;
  // It says itself that a text is too long.
  const isCut = family !== '' && !/CHAR|TEXT|BINARY/.test(types.old);
  const condition = canConvertSilently(types) ? when(isCut, `${length} > ${size}`) : `${name} IS NOT NULL`;
  const message = getText('SCRIPTS___LOST_VALUES', { column: `${nameFully(table)}.${column.name}` });
  const statement = `IF EXISTS (SELECT * FROM ${standard.getFullName(table)} WHERE ${condition}) THROW 50000, ${quoteText(message)}, 1`;
  return changesOf([table, column], [when(condition, writeBatches(statement))]);
};

const getPlainType = (column: Column, schema: Schema): string => getType({ ...column, userType: undefined }, schema);
