/*
 * Writes the statements that start, pause, resume and end the system versioning of a table, and
 * that change its period and its history table. findHistory decides whether a table has a history
 * at all, and the other operations take its result or ask it themselves. A pause leaves the
 * retention period in the session, where the resumption looks for it, so both have to run over the
 * same connection.
 */
import { splitPath } from '../../expressions.ts';
import type { Change, DdlProvider, HistoryTable } from '../../provider.ts';
import type { Column, Table } from '../../sqlObjects.ts';
import { trimmedText, when } from '../../values.ts';
import { changesOf } from '../common.ts';
import { getDefaultValue, getPeriodColumns, getType, writeExpression } from './columns.ts';
import { defaultSchemaName, quote, standard, writeBatches } from './spelling.ts';
import { quoteText } from './texts.ts';

/**
 * The path is read from its end: audit.PriceLog gives the name PriceLog and the schema audit,
 * while PriceLog alone falls back to the table's schema. The name stays empty if none is given,
 * and the table still counts as versioned.
 */
const findHistory = ({ properties, schema }: Table): HistoryTable | undefined => {
  const { temporal, systemVersioning, historyTable } = properties;
  const path = splitPath(trimmedText(historyTable));
  const [name = '', schemaName = schema.name || defaultSchemaName] = path.toReversed();
  return temporal || systemVersioning ? { name, schema: { ...schema, name: schemaName } } : undefined;
};

/** The model doesn't know how long the server keeps old rows. So that is read before a history pauses. */
const switchHistory: DdlProvider['switchHistory'] = (table, history, duration) => {
  const name = standard.getFullName(table);
  const set = (state: string): string => `ALTER TABLE ${name} SET (SYSTEM_VERSIONING = ${state}`;
  const named = when(history?.name, ` (HISTORY_TABLE = ${history ? standard.getFullName(history) : ''})`);
  const simple = `${set(history ? `ON${named}` : 'OFF')})`;
  // The key contains the object's id, so that several tables can be paused in one session without
  // overwriting each other's retention.
  const key = `DECLARE @key SYSNAME = CONCAT(N'retention of ', OBJECT_ID(${quoteText(name)}));`;
  const pause = [
    key,
    "DECLARE @retention NVARCHAR(99) = (SELECT CONCAT(N', HISTORY_RETENTION_PERIOD = ', NULLIF(history_retention_period, -1), N' ', history_retention_period_unit_desc)",
    `FROM sys.tables WHERE object_id = OBJECT_ID(${quoteText(name)}) AND temporal_type = 2);`,
    // After a run that has stopped halfway, it is known already.
    'IF @retention IS NOT NULL EXEC sp_set_session_context @key, @retention;',
    simple,
  ];
  // The closing bracket of the named history is cut off, so that the retention fits inside: ON
  // (HISTORY_TABLE = x, then for instance HISTORY_RETENTION_PERIOD = 6 MONTHS, then both brackets.
  // ALTER TABLE takes no variable there, hence the EXEC.
  const resume = [
    key,
    "DECLARE @retention NVARCHAR(99) = ISNULL(CAST(SESSION_CONTEXT(@key) AS NVARCHAR(99)), N'');",
    `EXEC(${quoteText(set(`ON${named.slice(0, -1)}`))} + @retention + N'))')`,
  ];
  // For good, a history means ON and none means OFF. Otherwise, a history means that a pause ends,
  // and none that it begins.
  const statement = duration === 'for good' ? simple : (history ? resume : pause).join('\n');
  return changesOf([table], [writeBatches(statement)]);
};

/** The columns of the period may have been ordinary ones before. */
const addPeriod: DdlProvider['addPeriod'] = ({ old, new: table }) => {
  const alter = `ALTER TABLE ${standard.getFullName(table)}`;
  const parts = getPeriodColumns(table);
  const existing = new Set(old.columns.map(({ properties }) => properties.id));
  const columns = parts.flatMap(({ name }) => table.columns.find((column) => column.name === name) ?? []);
  // The order matters: the server only accepts columns that are NOT NULL for a period, and only
  // columns of a period can be hidden.
  const statements = [
    ...columns.flatMap((column) =>
      existing.has(column.properties.id) && !column.isRequired
        ? `${alter} ALTER COLUMN ${quote(column.name)} ${getType(column, table.schema)} NOT NULL`
        : [],
    ),
    `${alter} ADD PERIOD FOR SYSTEM_TIME (${parts.map(({ name }) => quote(name)).join(', ')})`,
    ...parts.flatMap(({ name, type }) => (type === 'hidden' ? `${alter} ALTER COLUMN ${quote(name)} ADD HIDDEN` : [])),
  ];
  return changesOf(
    [table],
    statements.map((statement) => writeBatches(statement)),
  );
};

const dropPeriod: DdlProvider['dropPeriod'] = ({ old, new: table }) => {
  const kept = new Set(table.columns.map(({ properties }) => properties.id));
  const names = new Set(getPeriodColumns(old).map(({ name }) => name));
  // Columns are compared by id, so a period column that was merely renamed doesn't count as lost.
  const losesData = old.columns.some(({ name, properties }) => names.has(name) && !kept.has(properties.id));
  const statement = `ALTER TABLE ${standard.getFullName(old)} DROP PERIOD FOR SYSTEM_TIME`;
  return changesOf([old], [when(names.size > 0, writeBatches(statement))], { losesData });
};

/** Whether people see the columns of the period can change at any time. */
const alterOptions: DdlProvider['alterOptions'] = ({ old, new: table }) => {
  if (!findHistory(old) || !findHistory(table)) return [];
  const before = getPeriodColumns(old);
  return changesOf(
    [table],
    getPeriodColumns(table).map(({ name, type }, place) => {
      const isHidden = type === 'hidden';
      const action = isHidden ? 'ADD' : 'DROP';
      // The start is compared with the start and the end with the end, by their place in the list.
      // A column that was hidden and still is gives no statement.
      const isOther = (before[place]?.type === 'hidden') !== isHidden;
      const statement = `ALTER TABLE ${standard.getFullName(table)} ALTER COLUMN ${quote(name)} ${action} HIDDEN`;
      return when(isOther, writeBatches(statement));
    }),
  );
};

/** A ledger is there from the beginning or never. */
const listAlterableOptions: DdlProvider['listAlterableOptions'] = ({ old, new: table }) =>
  Boolean(findHistory(old)) === Boolean(findHistory(table)) || old.properties.ledger || table.properties.ledger
    ? []
    : ['temporal', 'systemVersioning', 'historyTable', 'dataConsistencyCheck', 'periodForSystemTime'];

/**
 * Gives old rows the default of a column, but leaves values that are there already. Without a
 * default, there is nothing to write.
 */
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
  // The table must have the column already, since its type is read from a query on it. The history
  // gets the column as NULL first, because its rows have no value yet, then the values, and only
  // then the final nullability. Each step has its own EXEC, as a batch that names a column before
  // it exists wouldn't compile.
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
  addPeriod,
  dropPeriod,
  switchHistory,
  alterOptions,
  listAlterableOptions,
  fixedOptions: ['memory_optimized'],
  alterableOptionsOfColumns: ['maskedWithFunction', 'sparse', 'persisted'],
  fillHistory,
  addToHistory,
} satisfies Partial<DdlProvider>;
