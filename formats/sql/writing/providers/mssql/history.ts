import type { Versions } from '../../../../delta/delta.ts';
import { splitPath } from '../../expressions.ts';
import type { Change, Column, DdlProvider, HistoryTable, Table } from '../../provider.ts';
import { trimmedText, when } from '../../values.ts';
import { changesOf } from '../common.ts';
import { getDefaultValue } from './columns.ts';
import { defaultSchemaName, quote, quoteText, standard, writeBatches } from './spelling.ts';

/** Nothing where the server has made up its name. */
const findHistory = ({ properties, schema }: Table): HistoryTable | undefined => {
  const { temporal, systemVersioning, historyTable } = properties;
  const path = splitPath(trimmedText(historyTable));
  const [name, schemaName = schema.name || defaultSchemaName] = path.toReversed();
  return (temporal || systemVersioning) && name ? { name, schema: { ...schema, name: schemaName } } : undefined;
};

const switchHistory = (table: Table, history: HistoryTable | undefined): readonly Change[] => {
  const state = history ? `ON (HISTORY_TABLE = ${standard.getFullName(history)})` : 'OFF';
  return changesOf(
    [table],
    [writeBatches(`ALTER TABLE ${standard.getFullName(table)} SET (SYSTEM_VERSIONING = ${state})`)],
  );
};

const fillHistory = ({ old, new: column }: Versions<Column>, history: HistoryTable): readonly Change[] => {
  const [name, value] = [quote(old.name), getDefaultValue(column)];
  const statement = `UPDATE ${standard.getFullName(history)} SET ${name} = ${value} WHERE ${name} IS NULL`;
  return changesOf([column], [when(value, writeBatches(statement))]);
};

/** There, a computed column is a plain one. Only the server knows its type. */
const addToHistory = (column: Column, table: Table, history: HistoryTable): readonly Change[] => {
  const name = quote(column.name);
  const start = quoteText(`ALTER TABLE ${standard.getFullName(history)} ADD ${name} `);
  const query = quoteText(`SELECT ${name} FROM ${standard.getFullName(table)}`);
  const statement = [
    `DECLARE @statement NVARCHAR(MAX) = (SELECT ${start} + system_type_name + ISNULL(N' COLLATE ' + collation_name, N'')`,
    `FROM sys.dm_exec_describe_first_result_set(${query}, NULL, 0));`,
    'EXEC(@statement)',
  ].join('\n');
  return changesOf([table, column], [writeBatches(statement)]);
};

export const historyOperations = {
  findHistory,
  switchHistory,
  fillHistory,
  addToHistory,
} satisfies Partial<DdlProvider>;
