import type { LikeClause, ParsedIndex, ParsedRow, ParsedTable, TableProperties } from '../parsedDdl.ts';
import { getNewGuid } from '../../../model/ids.ts';
import type { Table } from './script.ts';

/**
 * `CREATE TABLE copy (LIKE original INCLUDING ALL, more int)`: the columns come from the original as it is at that
 * moment, and with INCLUDING also their defaults, keys, indexes or checks. Keys and indexes get names of their own.
 */
export const withColumnsOf = (
  original: ParsedTable,
  { options = '', place }: LikeClause,
  table: ParsedTable,
): ParsedTable => {
  const copied = { defaults: isIncluded(options, 'DEFAULTS'), keys: isIncluded(options, 'INDEXES') };
  const rows = original.tableContent.rows.map((row) => copyRow(row, { original, ...copied }));
  const { primaryKey = [], uniqueKey = [], chkConstr = [] } = original.data;
  const data: TableProperties = {
    ...table.data,
    ...(copied.keys && {
      primaryKey: [...(table.data.primaryKey ?? []), ...primaryKey.map(withoutName)],
      uniqueKey: [...(table.data.uniqueKey ?? []), ...uniqueKey.map(withoutName)],
    }),
    ...(isIncluded(options, 'CONSTRAINTS') && {
      chkConstr: [...(table.data.chkConstr ?? []), ...chkConstr.map((check) => ({ ...check, id: getNewGuid() }))],
    }),
  };
  return { ...table, data, tableContent: { rows: table.tableContent.rows.toSpliced(place, 0, ...rows) } };
};

export const getCopiedIndexes = (
  { indexes }: Table,
  { options = '' }: LikeClause,
  { schemaName, tableName }: ParsedTable,
): readonly ParsedIndex[] =>
  isIncluded(options, 'INDEXES')
    ? indexes.map(({ index }) => ({ schemaName, tableName, data: { ...index.data, indxName: '' } }))
    : [];

/**
 * Whether a part is included. The last option about it counts: INCLUDING ALL EXCLUDING INDEXES. Db2 writes INCLUDING
 * COLUMN DEFAULTS.
 */
const isIncluded = (options: string, part: string): boolean =>
  options.match(new RegExp(`(?:IN|EX)CLUDING(?= (?:COLUMN )?(?:ALL|${part})\\b)`, 'g'))?.at(-1) === 'INCLUDING';

interface Copied {
  readonly original: ParsedTable;
  readonly defaults: boolean;
  readonly keys: boolean;
}

/** Columns of a primary key take no NULL, and neither do their copies, even without the key. */
export const copyRow = (row: ParsedRow, { original, defaults, keys }: Copied): ParsedRow => {
  const { default: defaultValue, primaryKey, unique, primaryKeyOptions: _1, uniqueKeyOptions: _2, ...column } = row;
  const isInKey = original.data.primaryKey?.some(({ compositePrimaryKey }) => compositePrimaryKey.includes(row.name));
  return {
    ...column,
    ...((primaryKey || isInKey) && { required: true }),
    ...(defaults && defaultValue !== undefined && { default: defaultValue }),
    ...(keys && primaryKey !== undefined && { primaryKey }),
    ...(keys && unique !== undefined && { unique }),
  };
};

const withoutName = <Key extends object>(key: Key): Key => ({ ...key, id: getNewGuid(), constraintName: undefined });
