/*
 * Looks up the sources of a view's query among the present and former table names, and gives
 * `renameInQuery` their new names with a map of old to present columns. The script itself isn't
 * changed.
 */
import type { ParsedView } from '../parsedDdl.ts';
import { getDependentEntityNames } from '../writing/queries.ts';
import { renameInQuery } from '../writing/renameInQuery.ts';
import type { Script } from './script.ts';

/**
 * Replaces names of tables and columns in a query that were renamed after it was written. Names that still exist stay.
 */
export const withPresentNames = (script: Script, view: ParsedView): ParsedView => {
  const query = view.data['selectStatement'];
  if (typeof query !== 'string') return view;

  const sources = getDependentEntityNames(query).flatMap((source) => {
    const known = script.tablesByName.find(source);
    const table = known ?? script.tablesByFormerName.find(source);
    // The index of former names still holds tables that were removed later, so the set decides.
    if (!table || !script.tables.has(table) || script.viewsByName.find(source)) return [];
    const { tableName: name, schemaName, tableContent } = table.current;
    const former = tableContent.rows.flatMap((row) => row.formerNames?.map((each) => [each, row.name]) ?? []);
    // Comes last in the map and so wins: if `a` was once `b` and a new `b` exists, `b` stays `b`.
    const present = tableContent.rows.map((row) => [row.name, row.name]);
    return {
      old: source,
      now: known ? source : { name, schemaName: source.schemaName && (schemaName ?? source.schemaName) },
      columns: new Map([...former, ...present].map(([old = '', now = '']) => [old.toLowerCase(), now])),
    };
  });
  return { ...view, data: { ...view.data, selectStatement: renameInQuery(query, sources) } };
};
