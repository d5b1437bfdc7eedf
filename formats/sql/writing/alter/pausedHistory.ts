import { omit } from '../../../../model/objects.ts';
import { appliesDrops } from '../../../writing/drops.ts';
import { isActive } from '../lists.ts';
import type { Change, Column, DdlJob, HistoryTable, Table } from '../provider.ts';
import type { ChangedTable, TableChanges } from './changeTable.ts';
import { getExpression } from './columnPairs.ts';
import type { HeldChanges } from './heldChanges.ts';
import type { ColumnPlan } from './planColumns.ts';

interface Pausing {
  readonly job: DdlJob;
  readonly changed: ChangedTable;
  readonly plan: ColumnPlan;
  readonly released: HeldChanges['released'];
  readonly changes: TableChanges;
  readonly changeHistory: (history: ChangedTable) => TableChanges;
}

/**
 * While a table keeps its history, the server changes both alike. But it takes no key away, adds no computed column, and
 * gives old rows no values that they must have. For these, the history pauses, and gets all changes in statements of its own.
 */
export const pauseHistory = ({ job, changed, plan, released, changes, changeHistory }: Pausing): TableChanges => {
  const { provider } = job;
  const { standing, renamed, table } = changed;
  const [before, history] = [standing, table].map(provider.findHistory);
  const computed = plan.columns.flatMap(({ old, new: column }) =>
    !old && column && isActive(column) && getExpression(column) ? column : [],
  );
  const losesKey = released.some(
    ({ isPrimaryKey, obstacle }) => isPrimaryKey && (obstacle === 'change' || appliesDrops(job)),
  );
  if (!before || !history || nameOf(before) !== nameOf(history) || !canFollow(plan)) return changes;
  const filled = plan.pairs.flatMap(({ old, new: column }) =>
    old && column && column.isRequired && !old.isRequired ? provider.fillHistory({ old, new: column }, history) : [],
  );
  if (!losesKey && computed.length + filled.length === 0) return changes;

  const describe = (each: Table): Table => describeHistory(each, history, renamed);
  const own = changeHistory({
    ...changed,
    standing: describeHistory(standing, history, standing),
    renamed: describe(renamed),
    table: describe(table),
    interimName: undefined,
  });
  return {
    ...changes,
    release: [...provider.switchHistory(standing, undefined), ...changes.release],
    alter: [
      ...changes.alter,
      ...filled,
      // What the rows must fit is asked of the table.
      ...own.alter.map((change): Change => omit(change, ['demand', 'expects'])),
      ...computed.flatMap((column) => provider.addToHistory(column, table, history)),
    ],
    constrain: [...changes.constrain, ...provider.switchHistory(table, history)],
  };
};

const nameOf = ({ schema, name }: HistoryTable): string => `${schema.name}.${name}`.toLowerCase();

/** What the history has in these columns can stay as it is. */
const canFollow = ({ pairs, away, narrowed }: ColumnPlan): boolean =>
  away.size === 0 &&
  narrowed.size === 0 &&
  pairs.every(({ old, new: column }) => {
    if (!column) return getExpression(old) === '';
    return old !== undefined || !isActive(column) || !column.isRequired || getExpression(column) !== '';
  });

/** It has the same columns, with nothing but their types, and none of the keys. */
const describeHistory = (table: Table, history: HistoryTable, known: Table): Table => ({
  ...table,
  ...history,
  keys: [],
  checks: [],
  indexes: [],
  properties: { id: table.id },
  columns: table.columns
    .filter((column) => !getExpression(column) || known.columns.some(({ name }) => name === column.name))
    .map((column): Column => ({ ...column, description: '', properties: omit(column.properties, ownOfTheTable) })),
});

const ownOfTheTable =
  'default defaultConstraintName refusedDefault identity expression sparse maskedWithFunction'.split(' ');
