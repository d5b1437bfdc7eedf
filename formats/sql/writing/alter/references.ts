import { indexById } from '../../../../model/indexById.ts';
import { shortenList } from '../../../../common/shortenList.ts';
import { getText } from '../../../../config/texts/getText.ts';
import type { Change } from '../provider.ts';
import { isActive } from '../lists.ts';
import { describeStanding } from './foreignKeyStates.ts';
import { describeOne, findKey, type Jobs } from './jobs.ts';
import { at, type Step } from './steps.ts';
import { nameFully } from '../order.ts';

/**
 * Stops the script before its first change if the database has foreign keys that the model doesn't know, and that would
 * keep it from dropping a key or a table. They are left from an earlier script that has deleted nothing: a column or a
 * table that is gone from the model has stayed there, with its foreign keys.
 */
export const refuseReferences = ({ old, present }: Jobs, changes: readonly Change[]): readonly Step[] => {
  const standing = (old.model.relationships ?? []).flatMap(({ id }) => findKey(old, id) ?? []);
  const known = [
    ...changes.flatMap(({ dropsForeignKey }) => dropsForeignKey ?? []),
    ...standing.filter(isActive).map(describeStanding),
  ];
  const parents = changes.flatMap(({ dropsParent }) => {
    // The script itself may have created it.
    if (!dropsParent || !indexById(old.model.collections).has(dropsParent.tableId)) return [];
    const { tableId, columnIds } = dropsParent;
    const table = describeOne(old, tableId);
    const columns = columnIds && table.columns.filter(({ properties }) => columnIds.includes(properties.id));
    const names = columns?.map(({ name }) => name);
    return { table, columns: names, name: nameFully(table) + (names ? ` (${names.join(', ')})` : '') };
  });
  const distinct = [...new Map(parents.map((parent) => [parent.name, parent])).values()];
  return [...Map.groupBy(distinct, ({ table }) => table.schema.databaseName).values()].flatMap((own) => {
    const references = {
      tables: own.flatMap(({ table, columns }) => (columns ? [] : table)),
      keys: own.flatMap(({ table, columns }) => (columns ? { table, columns } : [])),
      known: known.filter(({ parentId }) => own.some(({ table }) => table.id === parentId)),
      message: getText('SCRIPTS___UNKNOWN_KEYS', { names: shortenList(own.map(({ name }) => name)).join(', ') }),
    };
    return own.slice(0, 1).flatMap(({ table }) => at(table.schema, present.provider.refuseReferences(references)));
  });
};
