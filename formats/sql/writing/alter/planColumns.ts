import type { Id } from '../../../../model/ids.ts';
import type { Versions } from '../../../delta/delta.ts';
import { sortByNames } from '../order.ts';
import type { Column, DdlJob } from '../provider.ts';
import type { ChangedTable } from './changeTable.ts';
import { findComputedAbove, findLost, findRemade, isLengthened } from './columnObstacles.ts';
import {
  type ColumnPair,
  getExpression,
  isNarrowed,
  losesValues,
  nameColumns,
  needsValues,
  pairColumns,
  withoutType,
} from './columnPairs.ts';
import { joinObstacles, type Obstacle } from './viewChanges.ts';

/** What becomes of the columns. All names are in small letters. */
export interface ColumnPlan {
  readonly pairs: readonly ColumnPair[];
  /** Computed columns that go, be it only for a while, because one that they are computed from changes. */
  readonly away: ReadonlyMap<ColumnPair, Obstacle>;
  /** As `pairs`, where those that are away have no old column. */
  readonly columns: readonly ColumnPair[];
  readonly steps: readonly ColumnStep[];
  /** New names of columns that get another type, or come back. */
  readonly remade: ReadonlyMap<string, Obstacle>;
  /** Those of them that only hold longer texts. */
  readonly lengthened: ReadonlySet<string>;
  /** Old names. */
  readonly lost: ReadonlyMap<string, Obstacle>;
  /** Old names. */
  readonly renamed: ReadonlySet<string>;
  /** New names that columns get only once something is deleted. */
  readonly late: ReadonlySet<string>;
  /** New names of columns whose new type holds less. They keep the old one until a person asks for that. */
  readonly narrowed: ReadonlySet<string>;
  /** Columns that are no longer to take rows without a value. */
  readonly filled: readonly Column[];
}

interface ColumnStep {
  readonly pair: ColumnPair;
  /** It takes another name first, so that the next column can have its old one. */
  readonly detour?: Versions<Column>;
  readonly needsDrop: boolean;
}

export const planColumns = (job: DdlJob, changed: ChangedTable, remadeTypes: ReadonlySet<Id>): ColumnPlan => {
  const { holdsColumns } = job.provider;
  const pairs = pairColumns(changed).map((pair) => withoutType(pair, remadeTypes));
  const retyped = new Map(holdsColumns ? pairs.flatMap((pair) => findRemade(job, pair, changed.table)) : []);
  const away = new Map(holdsColumns ? findComputedAbove(pairs, retyped) : []);
  const columns = pairs.flatMap((pair): ColumnPair | readonly ColumnPair[] => {
    const obstacle = away.get(pair);
    if (!obstacle) return pair;
    return pair.new ? { new: pair.new, waits: obstacle === 'deletion' } : [];
  });
  const lost = findLost(pairs);
  const steps = sortSteps(columns, lost);
  return {
    pairs,
    away,
    columns,
    steps,
    remade: withObstacles(
      retyped,
      [...away].flatMap(([pair, obstacle]) => (pair.new ? [[pair.new.name.toLowerCase(), obstacle] as const] : [])),
    ),
    lengthened: new Set(
      columns.flatMap((pair) =>
        pair.new && isLengthened(job, pair, changed.table) ? pair.new.name.toLowerCase() : [],
      ),
    ),
    lost,
    renamed: new Set(holdsColumns ? columns.flatMap(findRenamed) : []),
    late: new Set(steps.flatMap(({ pair, needsDrop }) => (needsDrop ? (nameColumns(pair).new ?? []) : []))),
    narrowed: new Set(
      columns.flatMap((pair) => (isNarrowed(job, pair, changed.table) ? (nameColumns(pair).new ?? []) : [])),
    ),
    filled: columns.flatMap((pair) => (needsValues(pair, job.provider) ? (pair.new ?? []) : [])),
  };
};

const findRenamed = ({ old, new: column }: ColumnPair): string | readonly [] =>
  old && column && old.name !== column.name ? old.name.toLowerCase() : [];

/** Each column behind the one whose name it is to have, and the computed ones behind those that they read. */
const sortSteps = (columns: readonly ColumnPair[], lost: ReadonlyMap<string, Obstacle>): readonly ColumnStep[] => {
  const deleted = [...lost].flatMap(([name, obstacle]) => (obstacle === 'deletion' ? name : []));
  const [plain, computed] = [false, true].map((isComputed) =>
    columns.filter((pair) => Boolean(getExpression(pair.new)) === isComputed),
  ) as [ColumnPair[], ColumnPair[]];
  return sortByNames([...plain, ...computed], nameColumns, deleted).map(({ item, interimName, needsDrop }) => {
    if (!item.old || interimName === undefined) {
      return { pair: item, needsDrop: needsDrop || item.waits === true || losesValues(item) };
    }
    const old = { ...item.old, name: interimName };
    return { pair: { ...item, old }, detour: { old: item.old, new: old }, needsDrop };
  });
};

export const withObstacles = (
  known: ReadonlyMap<string, Obstacle>,
  more: readonly (readonly [string, Obstacle])[],
): ReadonlyMap<string, Obstacle> => {
  const all = new Map(known);
  for (const [name, obstacle] of more) all.set(name, joinObstacles([all.get(name), obstacle]) ?? obstacle);
  return all;
};
