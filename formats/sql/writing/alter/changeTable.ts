import { memoize } from '../../../../common/memoize.ts';
import { getText } from '../../../../config/texts/getText.ts';
import type { Id } from '../../../../model/ids.ts';
import { findNames } from '../expressions.ts';
import { isActive } from '../lists.ts';
import type { Change, DdlJob } from '../provider.ts';
import type { Column, Table } from '../sqlObjects.ts';
import { changeColumn } from './changeColumn.ts';
import { findObstacle } from './columnObstacles.ts';
import { getExpression, isToBeStored } from './columnPairs.ts';
import { creating, expecting } from './expected.ts';
import { changeHeld, type HeldChanges } from './heldChanges.ts';
import { pauseHistory } from './pausedHistory.ts';
import { type ColumnPlan, listColumnsAfter, planColumns } from './planColumns.ts';
import { asComments, createComment, withDrops } from './steps.ts';
import { joinObstacles, type Obstacle } from './obstacles.ts';
import { nameFully } from '../order.ts';
import { changeOptions, withFixedOptions } from './tableOptions.ts';

/** A table that both models have. */
export interface ChangedTable {
  /** The table in the database. Its schema has the new name already. */
  readonly standing: Table;
  /** The name until the new one is free, if another table needs the old one first. */
  readonly interimName: string | undefined;
  /** The same table with the new names of the table and its columns. */
  readonly renamed: Table;
  readonly table: Table;
  /**
   * The old table as it is after all changes that delete nothing: statements that a person runs later find it by these
   * names. Nothing if they are part of the script.
   */
  readonly later?: Table | undefined;
  /** Whether some table is to have a key or check of this name. */
  readonly isNameTaken?: (name: string) => boolean;
  readonly needed?: NeededParts | undefined;
}

/**
 * What stays in a table until a person asks for deletions, since foreign keys would have to go for its change and
 * couldn't come back.
 */
export interface NeededParts {
  /** Keys by their columns. */
  readonly keys: ReadonlySet<string>;
  /** Columns that keep their types, by their new names in small letters. */
  readonly columns: ReadonlySet<string>;
}

/** The steps for a table. A script does each step for all tables before the next. */
export interface TableChanges {
  /** Removes keys, checks and indexes that aren't to stay, or that use a column which is about to change. */
  readonly release: readonly Change[];
  /** Renames the table so that another one can have its name. */
  readonly freeName: readonly Change[];
  readonly alter: readonly Change[];
  readonly constrain: readonly Change[];
  /** In small letters, the names of columns whose foreign keys have to be removed while they change. */
  readonly remadeColumns: ReadonlyMap<string, Obstacle>;
  readonly referableKeys: HeldChanges['referableKeys'];
  /** In small letters, the old names of columns that are dropped. */
  readonly lostColumns: ReadonlyMap<string, Obstacle>;
  /** In small letters, the names that columns only get once something is deleted. */
  readonly lateColumns: ReadonlySet<string>;
  /** Columns that will no longer allow rows without a value. */
  readonly filledColumns: readonly Column[];
  /**
   * In small letters, the names of columns that keep their type until a person asks for the new one, which may hold less,
   * or be in the way of a key.
   */
  readonly narrowedColumns: ReadonlySet<string>;
  /** Columns that no view may use while they change, by their old names in small letters. */
  readonly reshapedColumns: ReadonlyMap<string, Obstacle>;
  /** Set if the table gains or loses columns. A view that shows all columns has looked them up when it was created. */
  readonly otherColumns: Obstacle | undefined;
  /** Whether the history of the table begins, ends or pauses for changes that delete nothing. */
  readonly switchesHistory?: boolean;
}

export const changeTable = (job: DdlJob, given: ChangedTable, remadeTypes: ReadonlySet<Id>): TableChanges => {
  const { provider } = job;
  const changed = { ...given, table: withFixedOptions(job, given) };
  const { standing, table, interimName } = changed;
  const plan = planColumns(job, changed, remadeTypes);
  const { pairs, away, lost, late, narrowed, filled } = plan;
  const unfilled = new Set(provider.canRequireValues(table) ? [] : filled.map(({ name }) => name.toLowerCase()));
  const held = changeHeld(job, changed, {
    ...plan,
    isCopied: plan.anew === 'change' && changed.later !== undefined,
    unfilled,
    neededKeys: changed.needed?.keys ?? new Set(),
  });
  const waiting = interimName === undefined ? standing : { ...standing, name: interimName };
  const { released, freed } = held;
  const work = { job, changed, plan, waiting, freed };

  const changes: TableChanges = {
    release: release(work, released),
    freeName: expecting(provider.alterTable({ old: standing, new: waiting }), table.id),
    alter: [...remakeTable(work, alter(work)), ...changeOptions(job, given, late)],
    constrain: constrain(work, held.constrained),
    remadeColumns: held.remade,
    referableKeys: held.referableKeys,
    lostColumns: lost,
    lateColumns: late,
    filledColumns: provider.canRequireValues(table) ? filled : [],
    narrowedColumns: new Set([
      ...narrowed,
      ...freed,
      ...(plan.anew === 'deletion' ? filled.map(({ name }) => name.toLowerCase()) : []),
    ]),
    reshapedColumns: new Map(
      pairs.flatMap((pair) => {
        const obstacle = joinObstacles([plan.anew, away.get(pair) ?? findObstacle(job, pair, table)]);
        return pair.old && obstacle ? [[pair.old.name.toLowerCase(), obstacle] as const] : [];
      }),
    ),
    otherColumns: joinObstacles([
      ...lost.values(),
      ...plan.columns.flatMap(({ old, new: column }) => {
        const isThere = old && isActive(old);
        if (!column || (isThere ? old.name === column.name : !isActive(column))) return [];
        return late.has(column.name.toLowerCase()) ? 'deletion' : 'change';
      }),
    ]),
  };
  const changeHistory = (history: ChangedTable): TableChanges => changeTable(job, history, remadeTypes);
  return pauseHistory({ job, changed, plan, released, changes, changeHistory });
};

interface TableWork {
  readonly job: DdlJob;
  readonly changed: ChangedTable;
  readonly plan: ColumnPlan;
  /** The old table with the name that it has until it gets the new one. */
  readonly waiting: Table;
  readonly freed: HeldChanges['freed'];
}

/** Removes everything that uses columns which are about to change. */
const release = (
  { job: { provider }, changed: { standing, later }, plan: { columns, away } }: TableWork,
  released: HeldChanges['released'],
): readonly Change[] => [
  ...released.flatMap(({ drop, dropLater, obstacle }) => (obstacle === 'deletion' ? withDrops(dropLater) : drop)),
  ...[...away].flatMap(([pair, obstacle]) => {
    if (!pair.old) return [];
    if (pair.new && isToBeStored(pair)) return provider.storeValues({ old: pair.old, new: pair.new }, standing);
    const isLater = obstacle === 'deletion' && later !== undefined;
    const dropped = isLater
      ? provider.dropColumn(pair.renamed ?? pair.old, later)
      : provider.dropColumn(pair.old, standing);
    return withDrops(dropped, obstacle === 'deletion');
  }),
  ...columns.flatMap(({ typed, old }) =>
    typed && old ? provider.alterColumn(provider.hydrateAlterColumn({ old: typed, new: old }, standing), standing) : [],
  ),
];

/**
 * Adds new columns whose names are free, drops old ones, renames the table, and then changes its other columns. A table
 * can't lose its last column, so those that come are first.
 */
const alter = (work: TableWork): readonly Change[] => {
  const { job, changed, plan, waiting, freed } = work;
  const { provider } = job;
  const { table } = changed;
  const isMoved = nameFully(waiting) !== nameFully(table);
  const early = new Set(plan.steps.filter((step) => isFreeColumn(step, waiting, table)));
  return [
    ...[...early].flatMap(({ pair }) =>
      creating(
        changeColumn(job, pair, { ...table, name: waiting.name, schema: waiting.schema }),
        pair.new?.properties.id,
      ),
    ),
    ...plan.columns.flatMap((pair) =>
      pair.old && !pair.new
        ? expecting(
            provider.dropColumn(pair.old, getExpression(pair.old) ? waiting : (changed.later ?? waiting)),
            pair.old.properties.id,
          )
        : [],
    ),
    ...expecting(provider.alterTable({ old: waiting, new: table }), table.id, isMoved),
    ...plan.steps.flatMap(({ detour }) =>
      detour
        ? expecting(provider.alterColumn(provider.hydrateAlterColumn(detour, table), table), detour.old.properties.id)
        : [],
    ),
    ...plan.steps.flatMap((step) => {
      const { pair, needsDrop } = step;
      if (early.has(step)) return [];
      const isFreed = freed.has(pair.new?.name.toLowerCase() ?? '');
      const isRenamed = pair.old !== undefined && pair.old.name !== pair.new?.name;
      const isAdded = pair.new !== undefined && !(pair.old && isActive(pair.old));
      const leavesNoSign = !isMoved && !isAdded && !isRenamed && !getExpression(pair.new);
      const written = withDrops(changeColumn(job, { ...pair, isFreed }, table), needsDrop).map((change) => ({
        ...change,
        leavesNoSign,
      }));
      const changes = isAdded
        ? creating(written, pair.new.properties.id)
        : expecting(written, pair.old?.properties.id, isRenamed);
      return pair.new
        ? commentOnLostColumns(work, { changes, names: findNames(getExpression(pair.new)), needsDrop })
        : changes;
    }),
  ];
};

/** Adds what changes a table by making it anew. */
const remakeTable = (
  { job, changed: { table, later }, plan, freed }: TableWork,
  changes: readonly Change[],
): readonly Change[] => {
  const { provider } = job;
  const needed = changes.filter((change) => change.needsNewTable && isActive(change));
  if (needed.length === 0) return changes;
  const remake = (isLast: boolean): readonly Change[] =>
    provider.remakeTable({ ...table, columns: listColumnsAfter(plan, freed, isLast) });
  // A table that waits as a whole is complete then.
  const isLate = ({ losesData }: Change): boolean =>
    plan.anew === 'change' && later !== undefined && losesData === true;
  // The new table has its texts in their new length. The rows still have to fit it.
  const others = changes.map((change) =>
    change.runsAlone && !isLate(change) ? { ...change, statement: '', runsAlone: false } : change,
  );
  if (plan.anew === 'deletion') return [...others, ...withDrops(remake(true))];

  return [
    ...others,
    ...(needed.every(isLate) ? [] : remake(later === undefined)),
    // A table that moves now has its keys again by then.
    ...(needed.some(isLate) ? createComment('SCRIPTS___UNALTERABLE_TABLE', provider.createTable(table, [])) : []),
  ];
};

const isFreeColumn = ({ pair, needsDrop }: ColumnPlan['steps'][number], waiting: Table, table: Table): boolean => {
  const { old, new: column } = pair;
  if (old || !column || needsDrop || !isActive(column) || getExpression(column)) return false;
  // A type may only exist in one of the schemas.
  const isTypeKnown = column.userType === undefined || waiting.schema.name === table.schema.name;
  return isTypeKnown && !indexByName(waiting.columns).has(column.name.toLowerCase());
};

/** Adds keys, checks and indexes, including those that were removed for the change. */
const constrain = (work: TableWork, constrained: HeldChanges['constrained']): readonly Change[] =>
  constrained.flatMap(({ held: { add, columns: names }, wait, replaced }) => {
    const needsDrop = wait !== undefined;
    const changes = [...(replaced?.drop ?? []), add];
    if (wait === 'handwork') return createComment('SCRIPTS___KEY_OF_EMPTY_COLUMNS', joinLines(changes));
    return commentOnLostColumns(work, { changes: withDrops(changes, needsDrop), names, needsDrop });
  });

const joinLines = (changes: readonly Change[]): string => changes.map(({ statement }) => statement).join('\n');

interface Naming {
  readonly changes: readonly Change[];
  /** The columns that the changes mention, in small letters. */
  readonly names: Iterable<string>;
  readonly needsDrop: boolean;
}

/** Turns the changes into comments if a check or a computed column still uses a dropped column. */
const commentOnLostColumns = (
  { job, changed: { standing, table }, plan: { lost } }: TableWork,
  { changes, names, needsDrop }: Naming,
): readonly Change[] => {
  if (lost.size === 0) return changes;
  const present = indexByName(table.columns);
  // An index may use a computed column that wasn't added again.
  const findUsed = (name: string) => [name, ...findNames(getExpression(present.get(name)))];
  const used = new Set([...names].flatMap(findUsed));
  const missing = standing.columns.flatMap(({ name }) => {
    const key = name.toLowerCase();
    return used.has(key) && lost.has(key) && !present.has(key) ? name : [];
  });
  const isMissing = needsDrop || missing.some((name) => lost.get(name.toLowerCase()) === 'change');
  if (missing.length === 0 || !isMissing) return changes;

  const reason = getText('SCRIPTS___LOST_COLUMNS', { names: missing.join(', ') });
  return asComments(job, changes, reason);
};

const indexByName = memoize(
  (columns: readonly Column[]): ReadonlyMap<string, Column> =>
    new Map(columns.map((column) => [column.name.toLowerCase(), column])),
);
