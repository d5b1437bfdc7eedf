/*
 * Writes CREATE TABLE for SQL Server, with its options and the statements that complete it.
 * Columns, the period, constraints and, in memory, indexes become elements between the
 * parentheses. Named defaults and descriptions follow as statements of their own, and writeBatches
 * joins them all, behind a check for the table if the model asks for one. Whatever is deactivated
 * travels along with its flag, so that it ends up as a comment instead of vanishing.
 */
import { getProperty } from '../../../../../model/objects.ts';
import { hasOtherOrder } from '../../describeTable.ts';
import { isActive, writeElements, writeOptions } from '../../lists.ts';
import type { Column, Constraint, Key, Statement, Table } from '../../sqlObjects.ts';
import { clause, joinFilled, trimmedText, when, wordOf } from '../../values.ts';
import {
  convertColumnDefinition,
  getDefaultConstraintName,
  getDefaultValue,
  getPeriodColumns,
  isPeriodOff,
} from './columns.ts';
import { createMemoryOptimizedIndex, writeCondition, writeIndexKey } from './indexes.ts';
import { describe, findObject, quote, quotePath, standard, writeBatches } from './spelling.ts';

/** Without a period, a table has no history. */
export const hydrateTable = (table: Table): Table => ({
  ...table,
  columns: markPeriod(table),
  ...(isPeriodOff(table) && { properties: { ...table.properties, temporal: false, systemVersioning: false } }),
  checks: table.checks.map((check) => ({ ...check, expression: writeCondition(check.expression) })),
});

const markPeriod = (table: Table): readonly Column[] => {
  // A period that is off gives an empty set, so its columns remain ordinary ones.
  const names = new Set(
    table.properties.temporal && !isPeriodOff(table) ? getPeriodColumns(table).map(({ name }) => name) : [],
  );
  return names.size === 0
    ? table.columns
    : table.columns.map((column) => (names.has(column.name) ? { ...column, isFilled: true } : column));
};

/**
 * Other options can be handed in. An empty text means none, and only a missing argument falls back
 * to those of the table.
 */
export const createTable = (
  table: Table,
  constraints: readonly Statement[],
  options = getTableOptions(table),
): string => {
  const { columns, indexes, schema, properties } = table;
  const name = standard.getFullName(table);
  const elements = [
    ...columns.map((column) => ({
      statement: convertColumnDefinition(column, table),
      isActivated: column.isActivated,
    })),
    ...createPeriod(table),
    ...constraints,
    ...(properties.memory_optimized ? indexes.flatMap(createMemoryOptimizedIndex) : []),
  ];
  // Each description takes over the flag of its column: a statement that describes a column which
  // is only a comment would fail.
  const descriptions = columns.flatMap(({ description, isActivated, name: column }) =>
    describe(description, schema, ['TABLE', table.name, 'COLUMN', column]).map((each) => ({ ...each, isActivated })),
  );

  return writeBatches(
    `CREATE TABLE ${name} ${writeElements(elements)}${clause(' ', options)}`,
    [
      ...createDefaultConstraints(table),
      ...describe(properties.description, schema, ['TABLE', table.name]),
      ...descriptions,
    ],
    when(properties.ifNotExist, findObject(name)),
  );
};

export const createKeyConstraint = (key: Key, table: Table): Constraint => {
  // A table has room for one clustered index. If something else orders the rows, the primary key
  // has to step back.
  const isBehind = key.keyType === 'PRIMARY KEY' && hasOtherOrder(table);
  // This has three outcomes: true writes CLUSTERED, false writes NONCLUSTERED for a primary key,
  // and undefined writes neither and leaves it to the server.
  const isClustered = table.properties.memory_optimized || isBehind ? false : key.properties['clustered'];
  // By default, only a primary key is clustered.
  const kind = isClustered
    ? ' CLUSTERED'
    : when(isClustered === false && key.keyType === 'PRIMARY KEY', ' NONCLUSTERED');
  const columns = standard.listKeys(key.parts, key.isActivated && table.isActivated, writeIndexKey);
  return standard.nameConstraint(key, table, `${key.keyType}${kind} ${columns}`);
};

/**
 * Both are needed here: a name without a value has nothing to add.
 */
const createDefaultConstraints = (table: Table): readonly Statement[] =>
  table.columns
    .filter((column) => getDefaultConstraintName(column) && getDefaultValue(column))
    .map((column) => ({ statement: createDefaultConstraint(column, table), isActivated: column.isActivated }));

export const createDefaultConstraint = (column: Column, table: Table): string => {
  const name = getDefaultConstraintName(column);
  const constraint = `${name && `CONSTRAINT ${quote(name)} `}DEFAULT ${getDefaultValue(column)} FOR ${quote(column.name)}`;
  return `ALTER TABLE ${standard.getFullName(table)} ADD ${constraint}`;
};

const createPeriod = (table: Table): readonly Statement[] => {
  const columns = getPeriodColumns(table);
  const statement = `PERIOD FOR SYSTEM_TIME(${columns.map(({ name }) => quote(name)).join(', ')})`;
  // The server wants exactly a start and an end. If one of the two columns is off, the period is a
  // comment as well, since it would name a missing column.
  return columns.length === 2 ? [{ statement, isActivated: columns.every(isActive) }] : [];
};

const getTableOptions = (table: Table): string => {
  const { memory_optimized, durability, systemVersioning, temporal, ledger } = table.properties;
  // In memory, the history depends on `systemVersioning` and a ledger is left out. On disk,
  // `temporal` alone decides, and the ledger is written beside the history.
  if (memory_optimized) {
    return writeOptions([
      'MEMORY_OPTIMIZED=ON',
      clause('DURABILITY=', wordOf(durability)),
      when(systemVersioning, getSystemVersioning(table)),
    ]);
  }
  return temporal ? writeOptions([getSystemVersioning(table), when(ledger, getLedger(table))]) : '';
};

const getSystemVersioning = ({ properties, schema }: Table): string => {
  const history = trimmedText(properties.historyTable);
  const options = [
    `HISTORY_TABLE=${quotePath(history, schema)}`,
    when(properties.dataConsistencyCheck, 'DATA_CONSISTENCY_CHECK=ON'),
  ];
  // The consistency check belongs to a named history table. Without a name, both go and
  // `SYSTEM_VERSIONING=ON` stands alone.
  return `SYSTEM_VERSIONING=ON${when(history, ` (${joinFilled(options, ', ')})`)}`;
};

const getLedger = (table: Table): string => {
  const options = [getLedgerView(table), when(table.properties.append_only, 'APPEND_ONLY=ON')];
  // Without a view or APPEND_ONLY there are no parentheses to write, but the ledger itself must
  // still be turned on.
  return writeOptions(options, { opening: 'LEDGER=ON', depth: 1 }) || 'LEDGER=ON';
};

const getLedgerView = ({ properties, schema }: Table): string => {
  const name = trimmedText(properties.ledger_view);
  const opening = `LEDGER_VIEW=${quotePath(name, schema)}`;
  const columns = Object.entries(ledgerColumns).map(([keyword, option]) => {
    const column = trimmedText(getProperty(properties, keyword));
    return column && `${option}=${quote(column)}`;
  });
  // Column names count only if the view has a name. A view without them is written as its opening
  // alone, such as `LEDGER_VIEW=[dbo].[changes]`.
  return name && (writeOptions(columns, { opening, depth: 2 }) || opening);
};

/**
 * The keys are the model's and the values the server's. They can't be derived by changing the
 * case: `operation_type_id_column_name` becomes an option without ID.
 */
const ledgerColumns = {
  transaction_id_column_name: 'TRANSACTION_ID_COLUMN_NAME',
  sequence_number_column_name: 'SEQUENCE_NUMBER_COLUMN_NAME',
  operation_type_id_column_name: 'OPERATION_TYPE_COLUMN_NAME',
  operation_type_desc_column_name: 'OPERATION_TYPE_DESC_COLUMN_NAME',
};
