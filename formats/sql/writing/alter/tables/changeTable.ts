import type { Id } from '../../../../../model/ids.ts';
import { getText } from '../../../../../config/texts/getText.ts';
import { without } from '../../../../../model/lists.ts';
import { findNames } from '../../expressions.ts';
import { isActive } from '../../lists.ts';
import type { Change, DdlJob } from '../../provider.ts';
import type { Column, Table } from '../../sqlObjects.ts';
import { changeColumn } from './changeColumn.ts';
import { getExpression, isToBeStored, type TableStates } from '../common/columnPairs.ts';
import { changeKeysAndIndexes, type KeyAndIndexChanges } from './changeKeysAndIndexes.ts';
import { pauseHistory } from './pausedHistory.ts';
import { type ColumnPlan, listColumnsAfter, planColumns } from './planColumns.ts';
import { leaveOut } from '../../providers/common.ts';
import { asComments } from '../common/steps.ts';
import { changeOptions, withFixedOptions } from './tableOptions.ts';

/** A table that both models have. */
export interface ChangedTable extends TableStates {
  /** The name until the new one is free, if another table needs the old one first. */
  readonly interimName: string | undefined;
}

/** The steps for a table. A script does each step for all tables before the next. */
export interface TableChanges extends Pick<KeyAndIndexChanges, 'awayKeys' | 'unfinishedKeys'> {
  /** Removes keys, checks and indexes that aren't to stay, or that use a column which is about to change. */
  readonly release: readonly Change[];
  /** Renames the table so that another one can have its name. */
  readonly freeName: readonly Change[];
  readonly alter: readonly Change[];
  readonly constrain: readonly Change[];
  /** In small letters, the names of columns whose foreign keys have to be removed while they change. */
  readonly remadeColumns: ReadonlySet<string>;
  /** In small letters, the old names of columns that are dropped. */
  readonly lostColumns: ReadonlySet<string>;
  /** Columns that will no longer allow rows without a value. */
  readonly filledColumns: readonly Column[];
  /** Columns that no view may use while they change, by their old names in small letters. */
  readonly reshapedColumns: ReadonlySet<string>;
  /** The same for columns that only change after the transaction, by their old and new names. */
  readonly columnsAfterCommit: ReadonlySet<string>;
  /** The old names of columns that get other ones, in small letters. */
  readonly renamedColumns: ReadonlySet<string>;
  /** Whether the table gains or loses columns. A view that shows all columns has looked them up when it was created. */
  readonly hasOtherColumns: boolean;
}

export const changeTable = (job: DdlJob, given: ChangedTable, remadeTypes: ReadonlySet<Id>): TableChanges => {
  const { provider } = job;
  const changed = { ...given, table: withFixedOptions(job, given) };
  const { existing, table, interimName } = changed;
  const plan = planColumns(job, changed, remadeTypes);
  const { lost, filled } = plan;
  const keys = changeKeysAndIndexes(job, changed, plan);
  const interim = interimName === undefined ? existing : { ...existing, name: interimName };
  const work = { job, changed, plan, interim };

  const mark = (listed: readonly Change[]): readonly Change[] =>
    provider.changesAlone(existing) ? listed.map((change) => ({ ...change, runsAlone: true })) : listed;
  const changes: TableChanges = {
    release: mark(release(work, keys.released)),
    freeName: mark(provider.alterTable({ old: existing, new: interim })),
    alter: mark([...remakeTable(work, alter(work)), ...changeOptions(job, given)]),
    constrain: mark(constrain(work, keys.constrained)),
    remadeColumns: plan.remade,
    awayKeys: keys.awayKeys,
    unfinishedKeys: keys.unfinishedKeys,
    lostColumns: lost,
    filledColumns: provider.canRequireValues(table) ? filled : [],
    reshapedColumns: new Set([...plan.reshaped].flatMap(({ old }) => old?.name.toLowerCase() ?? [])),
    columnsAfterCommit: new Set(
      [...plan.afterCommit].flatMap((pair) =>
        [pair.old, pair.new].flatMap((column) => column?.name.toLowerCase() ?? []),
      ),
    ),
    renamedColumns: plan.renamed,
    hasOtherColumns:
      lost.size > 0 ||
      plan.columns.some(
        ({ old, new: column }) => column && (old && isActive(old) ? old.name !== column.name : isActive(column)),
      ),
  };
  const changeHistory = (history: ChangedTable): TableChanges => changeTable(job, history, remadeTypes);
  return pauseHistory({ job, changed, plan, released: keys.released, changes, changeHistory });
};

interface TableWork {
  readonly job: DdlJob;
  readonly changed: ChangedTable;
  readonly plan: ColumnPlan;
  /** The old table with the name that it has until it gets the new one. */
  readonly interim: Table;
}

/** Removes everything that uses columns which are about to change. */
const release = (
  { job: { provider }, changed: { existing }, plan: { columns, away } }: TableWork,
  released: KeyAndIndexChanges['released'],
): readonly Change[] => [
  ...released.flatMap(({ drop }) => drop),
  ...[...away].flatMap((pair) => {
    if (!pair.old) return [];
    return pair.new && isToBeStored(pair)
      ? provider.storeValues({ old: pair.old, new: pair.new }, existing)
      : provider.dropColumn(pair.old, existing);
  }),
  ...columns.flatMap(({ typed, old }) =>
    typed && old ? provider.alterColumn(provider.hydrateAlterColumn({ old: typed, new: old }, existing), existing) : [],
  ),
];

/** A table can't lose its last column, so new ones come before old ones go, unless they take their names. */
const alter = (work: TableWork): readonly Change[] => {
  const { job, changed, plan, interim } = work;
  const { existing, table } = changed;
  const { provider } = job;
  const taken = new Set(existing.columns.map(({ name }) => name.toLowerCase()));
  const isFree = ({ pair: { old, new: column } }: ColumnPlan['steps'][number]): boolean =>
    !old && column !== undefined && !getExpression(column) && !taken.has(column.name.toLowerCase());
  const change = ({ pair }: ColumnPlan['steps'][number]) =>
    commentOnLostColumns(work, changeColumn(job, pair, table), findNames(getExpression(pair.new)));
  return [
    ...provider.alterTable({ old: interim, new: table }),
    ...plan.steps.filter(isFree).flatMap(change),
    ...plan.columns.flatMap((pair) => (pair.old && !pair.new ? provider.dropColumn(pair.old, table) : [])),
    ...plan.steps.flatMap(({ detour }) =>
      detour ? provider.alterColumn(provider.hydrateAlterColumn(detour, table), table) : [],
    ),
    ...without(plan.steps, isFree).flatMap(change),
  ];
};

/** Adds what changes a table by making it anew. */
const remakeTable = ({ job, changed: { table }, plan }: TableWork, changes: readonly Change[]): readonly Change[] => {
  if (!changes.some((change) => change.needsNewTable && isActive(change))) return changes;
  // The new table has its texts in their new length. The rows still have to fit it.
  const others = changes.map((change) => (change.runsAlone ? { ...change, statement: '', runsAlone: false } : change));
  return [...others, ...job.provider.remakeTable({ ...table, columns: listColumnsAfter(plan) })];
};

/** Adds keys, checks and indexes, including those that were removed for the change. */
const constrain = (work: TableWork, constrained: KeyAndIndexChanges['constrained']): readonly Change[] =>
  constrained.flatMap(({ item: { add, columns: names }, isLeft, replaced }) =>
    isLeft
      ? leaveOut('SCRIPTS___KEY_OF_EMPTY_COLUMNS', joinLines([...(replaced?.drop ?? []), add]))
      : commentOnLostColumns(work, [add], names),
  );

const joinLines = (changes: readonly Change[]): string => changes.map(({ statement }) => statement).join('\n');

/**
 * Turns the changes into comments if a check or a computed column still uses a dropped column.
 * @param names the columns that the changes mention, in small letters
 */
const commentOnLostColumns = (
  { job, changed: { existing, table }, plan: { lost } }: TableWork,
  changes: readonly Change[],
  names: Iterable<string>,
): readonly Change[] => {
  if (lost.size === 0) return changes;
  const present = new Map(table.columns.map((column) => [column.name.toLowerCase(), column]));
  // An index may use a computed column that wasn't added again.
  const used = new Set([...names].flatMap((name) => [name, ...findNames(getExpression(present.get(name)))]));
  const missing = existing.columns.flatMap(({ name }) => {
    const key = name.toLowerCase();
    return used.has(key) && lost.has(key) && !present.has(key) ? name : [];
  });
  const reason = getText('SCRIPTS___LOST_COLUMNS', { names: missing.join(', ') });
  return missing.length > 0 ? asComments(job, changes, reason) : changes;
};
