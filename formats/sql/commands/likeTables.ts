import type { LikeClause, ParsedIndex, ParsedRow, ParsedTable, TableProperties } from '../parsedDdl.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { isRecord, omit } from '../../../model/objects.ts';
import { isSameName } from './namedObjects.ts';
import type { Table } from './script.ts';

/**
 * `CREATE TABLE copy (LIKE original INCLUDING ALL, more int)`: the columns come from the original as it is at that
 * moment, and with INCLUDING also what fills them, keys, indexes or checks. Keys and indexes get names of their own.
 * `CREATE TABLE t OF a_type (id NOT NULL)` says more about columns that it gets.
 */
export const withColumnsOf = (
  original: ParsedTable,
  { options = '', place }: LikeClause,
  table: ParsedTable,
): ParsedTable => {
  const copied = {
    defaults: isIncluded(options, 'DEFAULTS'),
    counters: isIncluded(options, 'IDENTITY'),
    expressions: isIncluded(options, 'GENERATED'),
    keys: isIncluded(options, 'INDEXES'),
  };
  const own = table.tableContent.rows;
  const changes = new Set<ParsedRow>();
  const rows = original.tableContent.rows.map((row) => {
    const change = own.find(({ name, type }) => !type && isSameName(name, row.name));
    if (change) changes.add(change);
    return { ...copyRow(row, { original, ...copied }), ...omit(change ?? {}, ['name', 'type']) };
  });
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
  return {
    ...table,
    data,
    tableContent: { rows: own.toSpliced(place, 0, ...rows).filter((row) => !changes.has(row)) },
  };
};

export const describeMissing = (owner: string, source: string): string =>
  `${owner} lacks the columns of "${source}", which the script doesn't create.`;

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
  readonly counters: boolean;
  readonly expressions: boolean;
  readonly keys: boolean;
}

/** Columns of a primary key take no NULL, and neither do their copies, even without the key. */
export const copyRow = (row: ParsedRow, { original, ...copied }: Copied): ParsedRow => {
  const isInKey = original.data.primaryKey?.some(({ compositePrimaryKey }) => compositePrimaryKey.includes(row.name));
  // In PostgreSQL, this is a name for a whole number with a default.
  const isSerial = row.type.endsWith('serial');
  const isCounted = isRecord(row['generatedDefaultValue']) && row['generatedDefaultValue']['asIdentity'] === true;
  return {
    ...omit(row, [
      'primaryKeyOptions',
      'uniqueKeyOptions',
      ...(copied.keys ? [] : ['primaryKey', 'unique']),
      ...(copied.defaults ? [] : ['default', 'defaultConstraintName']),
      ...(copied.counters ? [] : ['identity', 'autoincrement']),
      ...(copied.expressions ? [] : ['expression', 'persisted']),
      ...((isCounted ? copied.counters : copied.expressions) ? [] : ['generatedDefaultValue']),
    ]),
    ...((row['primaryKey'] || isInKey || isSerial) && { required: true }),
    ...(isSerial && !copied.defaults && { type: wholeNumbers[row.type] ?? 'integer' }),
  };
};

/** The types of PostgreSQL's serial columns, but for `integer`. */
export const wholeNumbers: Readonly<Record<string, string>> = { smallserial: 'smallint', bigserial: 'bigint' };

const withoutName = <Key extends object>(key: Key): Key => ({ ...key, id: getNewGuid(), constraintName: undefined });
