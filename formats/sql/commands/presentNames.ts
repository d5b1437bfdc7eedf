import type { ParsedView } from '../parsedDdl.ts';
import { quoteLike, replaceNames } from '../writing/expressions.ts';
import { findAliasesAfterAs, getDependentEntityNames } from '../writing/queries.ts';
import type { Script } from './script.ts';

/** A query that is older than a renaming reads its tables and columns under their new names. What is still there stays. */
export const withPresentNames = (script: Script, view: ParsedView): ParsedView => {
  const query = view.data['selectStatement'];
  if (typeof query !== 'string') return view;

  const newNames = new Map<string, string>();
  const present = new Set(findAliasesAfterAs(query));
  for (const source of getDependentEntityNames(query)) {
    const known = script.tablesByName.find(source);
    const table = known ?? script.tablesByFormerName.find(source);
    if (!table || !script.tables.has(table) || script.viewsByName.find(source)) continue;
    if (!known) newNames.set(source.name, table.current.tableName);
    for (const { name, formerNames = [] } of table.current.tableContent.rows) {
      present.add(name.toLowerCase());
      for (const former of formerNames) newNames.set(former.toLowerCase(), name);
    }
  }
  if (newNames.size === 0) return view;
  const selectStatement = replaceNames(query, (name) => {
    const newName = present.has(name) ? undefined : newNames.get(name);
    return newName && quoteLike(query, newName);
  });
  return { ...view, data: { ...view.data, selectStatement } };
};
