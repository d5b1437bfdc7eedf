import { splitPath } from '../../expressions.ts';
import type { Change, Column, DdlProvider, HistoryTable, Table } from '../../provider.ts';
import { trimmedText, when } from '../../values.ts';
import { changesOf } from '../common.ts';
import { getDefaultValue, writeExpression } from './columns.ts';
import { defaultSchemaName, quote, quoteText, standard, writeBatches } from './spelling.ts';

const findHistory = ({ properties, schema }: Table): HistoryTable | undefined => {
  const { temporal, systemVersioning, historyTable } = properties;
  const path = splitPath(trimmedText(historyTable));
  const [name = '', schemaName = schema.name || defaultSchemaName] = path.toReversed();
  return temporal || systemVersioning ? { name, schema: { ...schema, name: schemaName } } : undefined;
};

const switchHistory = (table: Table, history: HistoryTable | undefined): readonly Change[] => {
  const state = history ? `ON (HISTORY_TABLE = ${standard.getFullName(history)})` : 'OFF';
  return changesOf(
    [table],
    [writeBatches(`ALTER TABLE ${standard.getFullName(table)} SET (SYSTEM_VERSIONING = ${state})`)],
  );
};

const fillHistory = (column: Column, history: HistoryTable): readonly Change[] => {
  const name = quote(column.name);
  const value = getDefaultValue(column);
  const statement = `UPDATE ${standard.getFullName(history)} SET ${name} = ${value} WHERE ${name} IS NULL`;
  return changesOf([column], [when(value, writeBatches(statement))]);
};

/**
 * Adds a computed column to the history, as a plain one. Only the server knows its type, and whether it can be empty.
 */
const addToHistory = (column: Column, table: Table, history: HistoryTable): readonly Change[] => {
  const name = quote(column.name);
  const historyName = standard.getFullName(history);
  const query = quoteText(`SELECT ${name} FROM ${standard.getFullName(table)}`);
  const alter = (action: string): string => quoteText(`ALTER TABLE ${historyName} ${action} ${name} `);
  const statement = [
    'DECLARE @type NVARCHAR(MAX), @end NVARCHAR(9);',
    "SELECT @type = system_type_name + ISNULL(N' COLLATE ' + collation_name, N''), @end = IIF(is_nullable = 0, N' NOT NULL', N' NULL')",
    `FROM sys.dm_exec_describe_first_result_set(${query}, NULL, 0);`,
    `EXEC(${alter('ADD')} + @type + N' NULL');`,
    `EXEC(${quoteText(`UPDATE ${historyName} SET ${name} = ${writeExpression(column)}`)});`,
    `EXEC(${alter('ALTER COLUMN')} + @type + @end)`,
  ].join('\n');
  return changesOf([table, column], [writeBatches(statement)]);
};

export const historyOperations = {
  findHistory,
  switchHistory,
  fillHistory,
  addToHistory,
} satisfies Partial<DdlProvider>;
