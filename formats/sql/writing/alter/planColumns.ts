import type { Id } from '../../../../model/ids.ts';
import { omit } from '../../../../model/objects.ts';
import type { Versions } from '../../../delta/delta.ts';
import { isActive } from '../lists.ts';
import { sortByNames } from '../order.ts';
import type { DdlJob } from '../provider.ts';
import type { Column } from '../sqlObjects.ts';
import { changeColumn } from './changeColumn.ts';
import type { ChangedTable } from './changeTable.ts';
import { findComputedAbove, findLost, findRemade, isLengthened } from './columnObstacles.ts';
import {
  type ColumnPair,
  getExpression,
  isNarrowed,
  isToBeStored,
  losesValues,
  nameColumns,
  needsValues,
  pairColumns,
  withoutType,
} from './columnPairs.ts';
import { joinObstacles, type Obstacle } from './obstacles.ts';

/** The planned changes of columns. All names are in small letters. */
export interface ColumnPlan {
  readonly pairs: readonly ColumnPair[];
  /** Set if the whole table is made anew, and with it everything that uses its columns. */
  readonly anew: Obstacle | undefined;
  /** Computed columns that are dropped, maybe only for a while, because a column that they use changes. */
  readonly away: ReadonlyMap<ColumnPair, Obstacle>;
  /** The same as `pairs`, but columns in `away` have no old version. */
  readonly columns: readonly ColumnPair[];
  readonly steps: readonly ColumnStep[];
  /** New names of columns that get another type, or are added again. */
  readonly remade: ReadonlyMap<string, Obstacle>;
  /** The columns of `remade` whose texts only get longer. */
  readonly lengthened: ReadonlySet<string>;
  /** Old names of dropped columns. */
  readonly lost: ReadonlyMap<string, Obstacle>;
  /** Old names of renamed columns. */
  readonly renamed: ReadonlySet<string>;
  /** New names that columns only get once something is deleted. */
  readonly late: ReadonlySet<string>;
  /** New names of columns whose new type holds less. They keep the old one until a person asks for the change. */
  readonly narrowed: ReadonlySet<string>;
  /** Columns that will no longer allow rows without a value. */
  readonly filled: readonly Column[];
}

interface ColumnStep {
  readonly pair: ColumnPair;
  /** A temporary name, so that the next column can have the old one. */
  readonly detour?: Versions<Column>;
  readonly needsDrop: boolean;
}

export const planColumns = (job: DdlJob, changed: ChangedTable, remadeTypes: ReadonlySet<Id>): ColumnPlan => {
  const holdsColumns = job.provider.holdsColumns !== 'never';
  const given = pairColumns(changed).map((pair) => {
    const isNeeded = changed.needed?.columns.has(pair.new?.name.toLowerCase() ?? '') === true;
    return { ...withoutType(pair, remadeTypes), isNeeded };
  });
  const anew = findNewTable(job, changed, given);
  // Otherwise, keys and views would have to make room twice.
  const pairs = anew === 'deletion' ? given.map((pair) => ({ ...pair, isNeeded: true })) : given;
  const retyped = withObstacles(
    new Map(holdsColumns ? pairs.flatMap((pair) => findRemade(job, pair, changed.table)) : []),
    anew ? pairs.flatMap((pair) => (pair.old ? [[(pair.new ?? pair.old).name.toLowerCase(), anew] as const] : [])) : [],
  );
  const away = new Map([
    ...(holdsColumns ? findComputedAbove(pairs, retyped) : []),
    ...pairs.filter(isToBeStored).map((pair) => [pair, 'change'] as const),
  ]);
  const columns = pairs.flatMap((pair): ColumnPair | readonly ColumnPair[] => {
    const obstacle = away.get(pair);
    if (!obstacle) return pair;
    if (pair.old && pair.new && isToBeStored(pair)) {
      const stored = { ...pair.new, isRequired: false, properties: omit(pair.new.properties, ['default']) };
      return { old: { ...stored, name: pair.old.name }, renamed: stored, new: pair.new };
    }
    return pair.new ? { new: pair.new, waits: obstacle === 'deletion' } : [];
  });
  const lost = findLost(pairs);
  const steps = sortSteps(columns, lost);
  return {
    pairs,
    anew,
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

const findNewTable = (
  job: DdlJob,
  { standing, table, needed }: ChangedTable,
  pairs: readonly ColumnPair[],
): Obstacle | undefined => {
  if (job.provider.holdsColumns !== 'always') return undefined;
  if (standing.schema.name !== table.schema.name) return 'change';
  const changes = pairs.flatMap((pair) => changeColumn(job, pair, table)).filter(({ needsNewTable }) => needsNewTable);
  if (changes.length === 0) return undefined;
  // There is one new table, so it waits for all of them, and for foreign keys that would be gone for good.
  return needed || changes.some(({ losesData }) => losesData) ? 'deletion' : 'change';
};

const findRenamed = ({ old, new: column }: ColumnPair): string | readonly [] =>
  old && column && old.name !== column.name ? old.name.toLowerCase() : [];

/**
 * Sorts columns so that each comes after the one whose name it gets, and computed ones after those that they use. New
 * names come first: if the script stops halfway, they tell that it has run.
 */
const sortSteps = (columns: readonly ColumnPair[], lost: ReadonlyMap<string, Obstacle>): readonly ColumnStep[] => {
  const deleted = [...lost].flatMap(([name, obstacle]) => (obstacle === 'deletion' ? name : []));
  const known = new Set(columns.map((pair) => nameColumns(pair).old));
  const {
    free = [],
    taken = [],
    computed = [],
  } = Object.groupBy(columns, (pair) =>
    getExpression(pair.new) ? 'computed' : known.has(nameColumns(pair).new) ? 'taken' : 'free',
  );
  return sortByNames([...free, ...taken, ...computed], nameColumns, deleted).map(({ item, interimName, needsDrop }) => {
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

/**
 * The columns that the table has before the deletions, or after them. Those that are only deactivated stay in any case.
 * @param freed the columns that only allow rows without a value after them
 */
export const listColumnsAfter = (
  { pairs, late, narrowed }: ColumnPlan,
  freed: ReadonlySet<string>,
  isLast: boolean,
): readonly Column[] =>
  pairs.flatMap(({ old, new: column }) => {
    const standing = old && isActive(old) ? old : undefined;
    const name = column?.name.toLowerCase() ?? '';
    const isWaiting = !isLast && (!column || late.has(name));
    if (!column || isWaiting) return isWaiting ? (standing ?? []) : [];
    const keepsType = !isLast && (narrowed.has(name) || freed.has(name));
    if (isActive(column) && !(standing && keepsType)) return column;
    return standing ? { ...standing, name: column.name } : [];
  });
