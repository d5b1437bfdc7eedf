/*
 * Adds to the changes of a table what its history needs. If the table gains or loses a history,
 * the statements for that go to the end or the start of the changes. If it keeps one and a change
 * can't be made meanwhile, the history is switched off first, altered after the table and
 * connected again last. Otherwise the changes pass through untouched. The history is altered by
 * describing it as a plain table in several states and comparing these with the same function that
 * compares ordinary tables.
 */
import { getText } from '../../../../../config/texts/getText.ts';
import type { Id } from '../../../../../model/ids.ts';
import { omit } from '../../../../../model/objects.ts';
import { isActive } from '../../lists.ts';
import type { Change, DdlJob, HistoryTable } from '../../provider.ts';
import type { Column, Table } from '../../sqlObjects.ts';
import type { ChangedTable, TableChanges } from './changeTable.ts';
import {
  type ColumnPair,
  getExpression,
  isComputedAnew,
  isToBeStored,
  type TableStates,
} from '../common/columnPairs.ts';
import type { KeyAndIndexChanges } from './changeKeysAndIndexes.ts';
import type { ColumnPlan } from './planColumns.ts';
import { nameFully } from '../../order.ts';

interface Pausing {
  readonly job: DdlJob;
  readonly changed: ChangedTable;
  readonly plan: ColumnPlan;
  readonly released: KeyAndIndexChanges['released'];
  readonly changes: TableChanges;
  /**
   * Only the `alter` part of its result is used, as a described history has no keys, checks or
   * indexes.
   */
  readonly changeHistory: (history: ChangedTable) => TableChanges;
}

/**
 * Pauses the history of a table where that is needed. While a history is kept, the server applies changes to both
 * tables. But it drops no key, adds no computed column, and gives old rows no required values. For these, the history
 * gets all changes by separate statements.
 */
export const pauseHistory = (pausing: Pausing): TableChanges => {
  const { job, changed, plan, released, changes } = pausing;
  const { provider } = job;
  const { existing, renamed, table } = changed;
  const history = provider.findHistory(existing);
  const wanted = provider.findHistory(table);
  if (Boolean(history) !== Boolean(wanted)) return beginOrEndHistory(pausing, wanted);
  // A column that becomes required only counts if the provider has statements to fill its old rows
  // in the history.
  const isDemanded = ({ old, new: column }: ColumnPair): boolean =>
    old !== undefined &&
    column?.isRequired === true &&
    !old.isRequired &&
    history !== undefined &&
    provider.fillHistory(column, history).length > 0;
  const needsPause =
    released.some(({ isPrimaryKey }) => isPrimaryKey) ||
    plan.steps.some(({ pair }) => comesComputed(pair) || isDemanded(pair)) ||
    plan.pairs.some(isToBeStored);
  if (!history || !needsPause) return changes;
  // Without a name, no statement can address the history table. An inactive change with the reason
  // then comes first, and the other changes stay as they are.
  if (!history.name) {
    const reason = getText('SCRIPTS___KEEPS_HISTORY', { table: nameFully(existing) });
    return { ...changes, release: [{ statement: reason, isActivated: false }, ...changes.release] };
  }
  // To fill a column would otherwise count as a change of each row, and what was valid until then would be in no table.
  const isRefilled = plan.pairs.some(isToBeStored);
  // The period is dropped before columns get their new names and added after that, hence
  // `existing` in one call and `renamed` in the other.
  const [endPeriod, beginPeriod] = isRefilled
    ? [provider.dropPeriod({ old: existing, new: table }), provider.addPeriod({ old: renamed, new: table })]
    : [[], []];
  // The history is off before keys are released, and comes back only after the keys and the period
  // are there again.
  return {
    ...changes,
    release: [...provider.switchHistory(existing, undefined, 'for now'), ...endPeriod, ...changes.release],
    alter: [...changes.alter, ...alterHistory(pausing, history)],
    constrain: [...changes.constrain, ...beginPeriod, ...provider.switchHistory(table, history, 'for now')],
  };
};

/** A history needs a key and a period, so it begins last and ends first. */
const beginOrEndHistory = (
  { job: { provider }, changed: { existing, renamed, table }, changes }: Pausing,
  history: HistoryTable | undefined,
): TableChanges => {
  const tables = { old: renamed, new: table };
  // Without options that can be altered for these tables, no statements for the history are added.
  if (provider.listAlterableOptions(tables).length === 0) return changes;
  if (history) {
    const begin = [...provider.addPeriod(tables), ...provider.switchHistory(table, history, 'for good')];
    return { ...changes, constrain: [...changes.constrain, ...begin] };
  }
  // The history ends before its period, and both before the primary key may be released.
  const end = [
    ...provider.switchHistory(existing, undefined, 'for good'),
    ...provider.dropPeriod({ old: existing, new: table }),
  ];
  return { ...changes, release: [...end, ...changes.release] };
};

/**
 * True for an active computed column that is new, was taken away for a while, or is computed in
 * another way than before.
 */
const comesComputed = ({ old, renamed, new: column }: ColumnPair): boolean =>
  column !== undefined &&
  isActive(column) &&
  getExpression(column) !== '' &&
  (!old || !renamed || isComputedAnew(renamed, column));

/**
 * Applies the changes to the history table. Both tables must have the same columns in the same order, or the server
 * doesn't connect them again.
 */
const alterHistory = (
  { job: { provider }, changed, plan, changeHistory }: Pausing,
  history: HistoryTable,
): readonly Change[] => {
  const { existing, renamed, table } = changed;
  const computed = plan.steps.filter(({ pair }) => comesComputed(pair));
  const stored = plan.pairs.filter(isToBeStored);
  // In `plan.columns`, a column to be stored has a plain column without expression as its old
  // version. That is what the history holds once `storeValues` has run.
  const afterStoring = new Map(plan.columns.map((pair) => [pair.new?.properties.id, pair]));
  // Computed columns that the history must lose first. Those to be stored are left out, because
  // `storeValues` deals with them.
  const gone = plan.pairs.filter(
    (pair) =>
      !stored.includes(pair) &&
      getExpression(pair.old) !== '' &&
      (plan.away.has(pair) || !pair.new || !pair.renamed || isComputedAnew(pair.renamed, pair.new)),
  );
  const listIds = (columns: readonly (Column | undefined)[]) => new Set(columns.map((column) => column?.properties.id));
  const goneIds = listIds(gone.map(({ old }) => old));
  const computedIds = listIds(computed.map(({ pair }) => pair.new));
  const storedIds = listIds(stored.map(({ new: column }) => column));
  // Describes the history as it is after the first two steps below: computed columns in `gone` are
  // missing, and stored ones are already plain.
  const describeBefore = (state: Table, version: 'old' | 'renamed'): Table => {
    const columns = state.columns.map((column) => {
      const { id } = column.properties;
      return (storedIds.has(id) ? afterStoring.get(id)?.[version] : undefined) ?? column;
    });
    return describeHistory({ ...state, columns }, history, goneIds);
  };
  const [before, underNewNames] = [describeBefore(existing, 'old'), describeBefore(renamed, 'renamed')];
  const wanted = describeHistory(table, history, computedIds);
  const filledBefore = new Set(
    before.columns.flatMap(({ isRequired, properties }) => (isRequired ? properties.id : [])),
  );
  // Covers added columns too, since their ids aren't among those filled before.
  const demanded = table.columns.filter(
    ({ isRequired, properties: { id } }) => isRequired && !filledBefore.has(id) && !computedIds.has(id),
  );
  // A step in between, with all columns in their new form but not yet required where old rows may
  // lack values. If an optional column becomes required and gets a longer type, the first
  // comparison shows only the type, and the second, after filling, only the requirement.
  const unfilled = {
    ...wanted,
    columns: wanted.columns.map((column) =>
      filledBefore.has(column.properties.id) ? column : { ...column, isRequired: false },
    ),
  };
  const change = (states: TableStates): readonly Change[] => changeHistory({ ...states, interimName: undefined }).alter;

  // The order matters: computed columns go before the columns that they may use change, values are
  // filled between the two comparisons, and computed columns come last, when what they use has its
  // final form.
  return [
    ...gone.flatMap(({ old }) => (old ? provider.dropColumn(old, { ...existing, ...history }) : [])),
    ...stored.flatMap(({ old, new: column }) =>
      old && column ? provider.storeValues({ old, new: column }, { ...existing, ...history }) : [],
    ),
    ...change({ existing: before, renamed: underNewNames, table: unfilled }),
    ...demanded.flatMap((column) => provider.fillHistory(column, history)),
    ...change({ existing: unfilled, renamed: unfilled, table: wanted }),
    ...computed.flatMap(({ pair }) => (pair.new ? provider.addToHistory(pair.new, table, history) : [])),
  ];
};

/** The history table has the same columns with only their types, and none of the keys. */
const describeHistory = (table: Table, history: HistoryTable, without: ReadonlySet<Id | undefined>): Table => ({
  ...table,
  ...history,
  keys: [],
  checks: [],
  indexes: [],
  properties: { id: table.id },
  columns: table.columns
    .filter(({ properties }) => !without.has(properties.id))
    .map((column): Column => ({ ...column, description: '', properties: omit(column.properties, ownOfTheTable) })),
});

/**
 * Properties that a column of the history doesn't take over from the table. Without `expression`,
 * a computed column would be described here as a plain one, which is why such columns are added by
 * `addToHistory` instead.
 */
const ownOfTheTable = 'default defaultConstraintName refusal identity expression sparse maskedWithFunction'.split(' ');
