import type { ParsedRow, ParsedTable } from '../parsedDdl.ts';
import type { ObjectName } from './namedObjects.ts';
import { findColumn } from './relationships.ts';

/** A list of columns in front of a query names its columns, and may say more about them. */
export const withColumnsOfQuery = (table: ParsedTable): ParsedTable => {
  const { asSelect: query, tableContent } = table;
  if (!query) return table;
  const listed = tableContent.rows.map((row, column) => (row.type ? row : { ...row, ofQuery: { query, column } }));
  return { ...table, tableContent: { rows: [...listed, allOf(query, listed.length)] } };
};

export const allColumnsOf = ({ schemaName, name }: ObjectName): ParsedRow => {
  const path = [schemaName, name].flatMap((part) => (part ? `"${part.replaceAll('"', '""')}"` : []));
  return allOf(`SELECT * FROM ${path.join('.')}`);
};

const allOf = (query: string, listed = 0): ParsedRow => ({
  name: '*',
  type: '',
  ofQuery: { query, listed },
});

/** Gives a column that comes from a query its own row, so that it can be changed. */
export const withOwnRow = (rows: readonly ParsedRow[], name: string): readonly ParsedRow[] =>
  findColumn(rows, name) || !rows.some(isForAll)
    ? rows
    : [...rows, { name, type: '', ofQuery: { query: '', column: name } }];

export const withoutColumnOfQuery = (rows: readonly ParsedRow[], { ofQuery }: ParsedRow): readonly ParsedRow[] =>
  rows.map((row) => {
    const { column } = ofQuery ?? {};
    if (typeof column !== 'string' || !row.ofQuery || !isForAll(row)) return row;
    return { ...row, ofQuery: { ...row.ofQuery, except: [...(row.ofQuery.except ?? []), column] } };
  });

/** The queries that give a table its columns. */
export const listQueries = ({ tableContent: { rows } }: ParsedTable): readonly string[] => [
  ...new Set(rows.flatMap(({ ofQuery }) => ofQuery?.query || [])),
];

const isForAll = ({ ofQuery }: ParsedRow): boolean => ofQuery !== undefined && ofQuery.column === undefined;
