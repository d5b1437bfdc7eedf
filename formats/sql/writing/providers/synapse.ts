import { getProperty, omit } from '../../../../model/objects.ts';
import { isActive, writeKeyList, writeOptions } from '../lists.ts';
import type { DdlProvider } from '../provider.ts';
import type { Column, Key, Table } from '../sqlObjects.ts';
import { clause, oneOf, when } from '../values.ts';
import { refuseDefault, refuseExpression, withoutChecks } from './common.ts';
import { alterTable } from './mssql/alterations.ts';
import { getDefaultValue, isConstant } from './mssql/columns.ts';
import { hydrateIndex } from './mssql/indexes.ts';
import { refuseOtherDatabase, refuseRows } from './mssql/refusals.ts';
import { mssqlProvider } from './mssql/mssqlProvider.ts';
import { quote, standard, writeBatches } from './mssql/spelling.ts';
import { createTable } from './mssql/tables.ts';
import { joinBatches, writeWhole } from './mssql/wholeBatch.ts';

const endBatch = '\nRETURN;';

/** One batch, which ends at a check that fails, since this server can't skip those that follow. */
const guardScript: DdlProvider['guardScript'] = (statements) => {
  const isCheck = (part: string): boolean => part.startsWith('IF EXISTS ') && part.endsWith(`${endBatch}\nEND`);
  return [writeBatches(joinBatches(statements, isCheck).join('\n\n'))];
};

/**
 * SQL Server's dialect for tables that are spread over many machines. Keys aren't enforced, and there are no other
 * constraints, computed columns or computed defaults.
 */
export const synapseProvider: DdlProvider = {
  ...mssqlProvider,
  hydrateColumn: (column) => {
    const properties = refuseExpression(column.properties, 'computed columns');
    const plain: Column = { ...column, userType: undefined, properties };
    const value = getDefaultValue(plain);
    return value && !isConstant(value) ? { ...plain, properties: refuseDefault(plain.properties) } : plain;
  },
  hydrateIndex: (index) =>
    hydrateIndex({ ...index, include: [], filterExpression: '', properties: omit(index.properties, ['uniqueIndx']) }),
  hydrateTable: (table) => ({
    ...withoutChecks(table),
    properties: omit(table.properties, ['memory_optimized']),
    columns: table.columns.map((column) => ({ ...column, isPrimaryKey: false, isUnique: false })),
    keys: [...getKeysOfColumns(table), ...table.keys],
  }),
  createTable: (table, constraints) => createTable(table, constraints, getTableOptions(table)),
  createUdt: () => '',
  createTableType: () => '',
  alterTable: (tables) => alterTable(tables, (fullName, newName) => `RENAME OBJECT ${fullName} TO ${quote(newName)}`),
  refuseOtherDatabase: (expected) => refuseOtherDatabase(expected, endBatch),
  refuseRows: (rows) => refuseRows(rows, endBatch),
  enforcesKeys: false,
  refuseLostValues: () => [],
  guardScript,
  undoesFailures: false,
  // The server refuses such statements inside of a transaction.
  keepTogether: (statements) => [writeWhole(statements, { canUndo: false })],
  createSchemaObjects: () => [],
  createKeyConstraint: (key, table) => {
    const columns = standard.listKeys(key.parts, key.isActivated, ({ name }) => quote(name));
    return standard.nameConstraint(key, table, `${key.keyType} NONCLUSTERED ${columns} NOT ENFORCED`);
  },
  createForeignKeyConstraint: (key) => ({ ...standard.createForeignKeyConstraint(key), isActivated: false }),
  dropConstraint: (constraint, table) =>
    constraint.kind === 'FOREIGN KEY' ? [] : mssqlProvider.dropConstraint(constraint, table),
  dropPossibleKey: () => [],
  createForeignKey: (key) => ({ ...mssqlProvider.createForeignKey(key), isActivated: false }),
};

const getKeysOfColumns = ({ columns }: Table): readonly Key[] =>
  columns
    .filter(({ isPrimaryKey, isUnique }) => isPrimaryKey || isUnique)
    .map((column) => ({
      ...column,
      name: '',
      keyType: column.isPrimaryKey ? 'PRIMARY KEY' : 'UNIQUE',
      parts: [column],
    }));

const getTableOptions = ({ properties, findKeys }: Table): string => {
  /** A kind that needs columns is left out if none remain. */
  const writeKind = (value: unknown, kinds: Readonly<Record<string, string>>): string => {
    const kind = oneOf(value, Object.keys(kinds));
    const list = kinds[kind];
    if (!list) return kind;
    const columns = findKeys(getProperty(properties, list));
    return when(columns.some(isActive), `${kind}(${writeKeyList(columns, { write: ({ name }) => quote(name) })})`);
  };

  return writeOptions([
    writeKind(properties.indexing, indexings),
    clause('DISTRIBUTION = ', writeKind(properties.distribution, distributions)),
    when(properties.forAppend, 'FOR_APPEND'),
  ]);
};

// The kinds, each with the property that lists its columns.
const indexings = {
  'CLUSTERED COLUMNSTORE INDEX ORDER': 'indexingOrderColumn',
  'CLUSTERED INDEX': 'clusteringColumn',
  'CLUSTERED COLUMNSTORE INDEX': '',
  HEAP: '',
};
const distributions = { HASH: 'hashColumn', ROUND_ROBIN: '', REPLICATE: '' };
