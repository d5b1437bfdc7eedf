/*
 * Turns keys that are marked on single columns into keys of the table, and removes a primary key
 * wherever it was written. Removal lifts the marks first, so it has one list to clear. Both
 * replace `table.current`, so callers must read it again afterwards.
 */
import type { ParsedRow, TableProperties } from '../parsedDdl.ts';
import { isRecord, omit } from '../../../model/objects.ts';
import { matchColumns } from './relationships.ts';
import type { Table } from './script.ts';

/** Moves the keys of single columns to those of their table, which have names. */
export const liftKeysOfColumns = (table: Table): void => {
  const { data, tableContent } = table.current;
  // Options may be one object or a list, of which the first object counts. Without any, spreading
  // the result adds nothing.
  const getOptions = (row: ParsedRow, keyword: string) => [row[keyword]].flat().find(isRecord);
  const lifted: TableProperties = {
    primaryKey: tableContent.rows
      .filter((row) => row['primaryKey'])
      .map((row) => ({ ...getOptions(row, 'primaryKeyOptions'), compositePrimaryKey: [row.name] })),
    uniqueKey: tableContent.rows
      .filter((row) => row['unique'])
      .map((row) => ({ ...getOptions(row, 'uniqueKeyOptions'), compositeUniqueKey: [row.name] })),
  };
  if (!lifted.primaryKey?.length && !lifted.uniqueKey?.length) return;
  // Without the marks a second call finds nothing to lift, so no key is added twice.
  const rows = tableContent.rows.map((row) =>
    omit(row, ['primaryKey', 'primaryKeyOptions', 'unique', 'uniqueKeyOptions']),
  );
  table.current = {
    ...table.current,
    data: {
      ...data,
      primaryKey: [...(lifted.primaryKey ?? []), ...(data.primaryKey ?? [])],
      uniqueKey: [...(lifted.uniqueKey ?? []), ...(data.uniqueKey ?? [])],
    },
    tableContent: { rows },
  };
};

/** The columns still take no NULL, as in most databases. */
export const removePrimaryKey = (table: Table): void => {
  liftKeysOfColumns(table);
  const { data, tableContent } = table.current;
  // Must be read before the keys are cleared below.
  const columns = (data.primaryKey ?? []).flatMap((key) => matchColumns(key.compositePrimaryKey, tableContent.rows));
  const rows = tableContent.rows.map((row) => (columns.includes(row.name) ? { ...row, required: true } : row));
  table.current = { ...table.current, data: { ...data, primaryKey: [] }, tableContent: { rows } };
};
