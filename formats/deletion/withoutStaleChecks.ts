import type { Entity } from '../../model/entity.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, withChanges } from '../../model/objects.ts';
import { getName, getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { asOwnItem } from '../../modelling/polyglot/asOwnItem.ts';
import { withoutChecksNaming } from './withoutChecks.ts';

/**
 * The checks and filtered indexes of derived tables go with the columns that an update has removed, as they do with
 * columns that a person deletes.
 */
export const withoutStaleChecks = (
  model: Model,
  before: Model,
): { readonly model: Model; readonly gone: readonly string[] } => {
  const gone: string[] = [];
  const known = indexById(before.collections);
  const fit = (table: Entity): Entity => {
    const old = known.get(table.id);
    const rows = listWritten(table);
    if (!old || old === table || rows.length === 0) return table;

    // A column that is still there follows its new name by itself, and so does one in the place of another.
    const { properties: present = [] } = asOwnItem(model, table);
    const names = new Set(present.map(getNameInDatabase));
    const lost = (asOwnItem(before, old).properties ?? [])
      .filter(({ id }) => !indexById(present).has(id))
      .map(getNameInDatabase)
      .filter((name) => !names.has(name));
    if (lost.length === 0) return table;

    const own = withoutChecksNaming(table, lost);
    const { referenceDiff } = own;
    const fitting = referenceDiff ? withChanges(own, { referenceDiff: withoutChecksNaming(referenceDiff, lost) }) : own;
    const left = new Set(listWritten(fitting));
    gone.push(...rows.filter((row) => !left.has(row)).map((row) => `${getName(table)}: ${row}`));
    return fitting;
  };
  return { model: withChanges(model, { collections: mapList(model.collections ?? [], fit) }), gone };
};

/** What the table itself, and its differences, say in expressions. */
const listWritten = (table: Entity): readonly string[] =>
  [table, table.referenceDiff].flatMap((holder) =>
    [
      ...listRows(getProperty(holder, 'chkConstr')).map((row) => row['constrExpression']),
      ...listRows(getProperty(holder, 'Indxs')).map((row) => row['indxFilterExpression']),
    ].flatMap((expression) => (typeof expression === 'string' && expression ? expression : [])),
  );
