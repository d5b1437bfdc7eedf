import { appliesDrops } from '../../../writing/drops.ts';
import type { DdlJob, Table } from '../provider.ts';
import type { ChangedTable } from './changeTable.ts';
import { type Held, listHeld } from './held.ts';
import { withObstacles } from './planColumns.ts';
import { joinObstacles, type Obstacle } from './obstacles.ts';

export interface HeldChanges {
  /** Existing keys, checks and indexes that are removed, maybe only for a while. */
  readonly released: readonly ReleasedOne[];
  /** Keys, checks and indexes that are added, or added again. */
  readonly constrained: readonly ConstrainedOne[];
  /** The released ones that foreign keys may refer to, by their columns. */
  readonly releasedKeys: ReadonlyMap<string, Obstacle>;
  /** Those of them that the table no longer has afterwards, even if nothing is deleted. */
  readonly lostKeys: ReadonlySet<string>;
  /** Columns that only allow rows without a value once the primary key has been replaced. */
  readonly freed: ReadonlySet<string>;
  /** All changed columns. The freed ones wait with the primary key. */
  readonly remade: ColumnChanges['remade'];
  /** The keys that the table only gets later, by their columns. */
  readonly lateKeys: ReadonlyMap<string, Wait>;
}

/** Whether the change waits until something is deleted, or until a person has changed something by hand. */
export type Wait = 'deletion' | 'handwork';

interface ConstrainedOne {
  readonly held: Held;
  readonly wait: Wait | undefined;
  /** The existing one that this one replaces, which stays until then. */
  readonly replaced?: Held | undefined;
}

interface ReleasedOne extends Held {
  /** Finds it after all changes that delete nothing. */
  readonly dropLater: Held['drop'];
  /** The new names of its columns. */
  readonly newColumns: readonly string[];
  readonly obstacle: Obstacle;
}

/** What happens to columns, by their names in small letters. */
interface ColumnChanges {
  /** Changed columns, by their new names. */
  readonly remade: ReadonlyMap<string, Obstacle>;
  readonly lengthened: ReadonlySet<string>;
  /** Dropped columns by their old names, like `renamed`. */
  readonly lost: ReadonlyMap<string, Obstacle>;
  readonly renamed: ReadonlySet<string>;
  /** New names of columns that only get their final form once something is deleted. */
  readonly late: ReadonlySet<string>;
  /** New names of columns whose new type holds less. They have the old one until a person asks for the change. */
  readonly narrowed: ReadonlySet<string>;
  /** New names of columns that can't be made required, although a primary key needs that. */
  readonly unfilled: ReadonlySet<string>;
  /** Existing keys that foreign keys need until something is deleted, by their columns. */
  readonly neededKeys: ReadonlySet<string>;
}

/**
 * Changes keys, checks and indexes. Those on a column that will be dropped or hold less stay as long as the column
 * does, unless something replaces them.
 */
export const changeHeld = (job: DdlJob, changed: ChangedTable, columns: ColumnChanges): HeldChanges => {
  const [standing, old, wanted] = [changed.standing, changed.renamed, changed.table].map((each) =>
    listHeld(job, each),
  ) as [Held[], Held[], Held[]];
  const later = changed.later && listHeld(job, changed.later);
  const future = new Set(wanted.map(describe));
  const pairs = old.flatMap((each, place) => {
    if (!each.isActivated) return [];
    const successor = wanted.find((other) => isSuccessor(other, each));
    const standingOne = standing[place] ?? each;
    const versions = { each, standingOne, successor, dropLater: (later?.[place] ?? standingOne).drop };
    const isSame = future.has(describe(each));
    const isReplaced = !isSame && leavesBy(changed, versions, columns);
    const wait = isReplaced ? findWaitOfOld(each, successor, columns) : isSame ? undefined : 'deletion';
    return { ...versions, isReplaced, wait } as const;
  });
  const freed = findFreed(pairs, changed.table);
  const remade = new Map(
    [...columns.remade].map(([name, obstacle]) => [name, freed.has(name) ? 'deletion' : obstacle]),
  );
  const planned = pairs.map(({ isReplaced, ...pair }) => {
    const { each, standingOne, wait } = pair;
    const forced = findObstacle(each, standingOne, { ...columns, remade });
    // The table keeps the old key until the new one can be added.
    const chosen = isReplaced && wait !== 'handwork' ? (wait ?? 'change') : undefined;
    const comesBack = wait === 'deletion' && forced === 'change' && !appliesDrops(job);
    const stays = wait === 'handwork' && forced === undefined;
    return { ...pair, obstacle: joinObstacles([forced, chosen]), comesBack, stays };
  });
  const twins = Map.groupBy(planned, ({ each }) => each.twins);
  const going = planned.flatMap((one) => {
    const together = one.each.twins === undefined ? [one] : (twins.get(one.each.twins) ?? []);
    const obstacle = joinObstacles(together.map((each) => each.obstacle));
    return obstacle ? { ...one, obstacle } : [];
  });

  const gone = new Set(going.map(({ each }) => describe(each)));
  const before = new Set(old.map(describe));
  const late = going.filter(({ obstacle }) => obstacle === 'deletion');
  const waiting = new Set(late.flatMap(({ each, successor = each }) => [describe(each), describe(successor)]));
  // A check may get the name of a key that is still there, or the other way round.
  const heldNames = new Set(
    [...late, ...planned.filter(({ stays }) => stays)].map(({ each }) => each.name.toLowerCase()),
  );
  const constrained = wanted
    .filter((held) => !before.has(describe(held)) || gone.has(describe(held)))
    .flatMap((held): readonly ConstrainedOne[] => {
      const old = planned.find(({ successor }) => successor === held);
      const isSame = before.has(describe(held));
      // Such a one isn't removed either until its columns have their names.
      const isLate = isSame && held.columns.some((name) => columns.late.has(name));
      const wait = isSame ? (isLate ? 'deletion' : undefined) : (old?.wait ?? findWait(held, old?.each, columns));
      const isHeldUp = waiting.has(describe(held)) || (held.name !== '' && heldNames.has(held.name.toLowerCase()));
      const one = { held, wait: wait ?? (isHeldUp ? 'deletion' : undefined) };
      if (!old?.comesBack && !old?.stays) return [one];
      return [...(old.comesBack ? [{ held: old.each, wait: undefined }] : []), { ...one, replaced: old.each }];
    });
  const returning = planned.flatMap(({ each, successor, comesBack }): readonly ConstrainedOne[] =>
    comesBack && !successor ? [{ held: each, wait: undefined }] : [],
  );
  const releasedKeys = withObstacles(
    new Map(),
    going.flatMap(({ each, obstacle }) => findReferable(each).map((columns) => [columns, obstacle] as const)),
  );
  const addedKeys = new Set(
    [...constrained, ...returning].flatMap(({ held, wait }) => (wait ? [] : findReferable(held))),
  );
  return {
    released: going.map(({ each, standingOne, dropLater, obstacle }) => ({
      ...standingOne,
      dropLater,
      newColumns: each.columns,
      obstacle,
    })),
    constrained: [...constrained, ...returning],
    releasedKeys,
    lostKeys: new Set(
      [...releasedKeys].flatMap(([columns, obstacle]) =>
        obstacle === 'change' && !addedKeys.has(columns) ? columns : [],
      ),
    ),
    freed,
    remade,
    lateKeys: new Map(
      constrained.flatMap(({ held, wait }) =>
        wait && !before.has(describe(held)) ? [[toColumnsKey(held.columns), wait]] : [],
      ),
    ),
  };
};

interface HeldVersions {
  readonly each: Held;
  /** The existing one, with the old names of its columns. */
  readonly standingOne: Held;
  readonly successor: Held | undefined;
}

const findFreed = (
  pairs: readonly { readonly each: Held; readonly wait: Wait | undefined }[],
  { columns }: Table,
): ReadonlySet<string> => {
  const required = new Set(columns.flatMap(({ name, isRequired }) => (isRequired ? name.toLowerCase() : [])));
  const filled = pairs.flatMap(({ each, wait }) => (each.isPrimaryKey && wait ? each.columns : []));
  return new Set(filled.filter((name) => !required.has(name)));
};

/** The change of a column for which it has to be removed. */
const findObstacle = (
  each: Held,
  standingOne: Held,
  { remade, lengthened, lost, renamed }: ColumnChanges,
): Obstacle | undefined =>
  joinObstacles([
    ...each.columns.map((name) =>
      lengthened.has(name) && !each.isPrimaryKey && !each.named.includes(name) ? undefined : remade.get(name),
    ),
    ...standingOne.columns.map((name) => lost.get(name)),
    standingOne.named.some((name) => renamed.has(name)) ? 'change' : undefined,
  ]);

/** Whether the new model replaces or drops it. If it only loses a column, it waits for that. */
const leavesBy = (
  { isNameTaken = () => false }: ChangedTable,
  { each, standingOne, successor }: HeldVersions,
  { lost }: ColumnChanges,
): boolean => {
  const left = standingOne.columns.flatMap((name, place) => (lost.has(name) ? [] : each.columns[place]));
  const isOnlyReduced = successor?.columns.join() === left.join();
  const hasSuccessor = !isOnlyReduced && (successor !== undefined || isNameTaken(each.name));
  return hasSuccessor || !standingOne.columns.some((name) => lost.get(name) === 'deletion');
};

/** The reason why the table keeps an old one that the new model replaces or drops. */
const findWaitOfOld = (old: Held, successor: Held | undefined, columns: ColumnChanges): Wait | undefined => {
  const wait = successor && findWait(successor, old, columns);
  return wait ?? (findReferable(old).some((key) => columns.neededKeys.has(key)) ? 'deletion' : undefined);
};

/** The reason why a table can't have a new one yet. Columns that the `old` one had are fine as they are. */
const findWait = (held: Held, old: Held | undefined, { late, narrowed, unfilled }: ColumnChanges): Wait | undefined => {
  if (held.isPrimaryKey && held.columns.some((name) => unfilled.has(name))) return 'handwork';
  const isNew = (name: string): boolean => !old?.columns.includes(name) || (held.isPrimaryKey && !old.isPrimaryKey);
  return held.columns.some((name) => late.has(name) || (narrowed.has(name) && isNew(name))) ? 'deletion' : undefined;
};

const describe = ({ statement, isActivated }: Held): string => `${isActivated} ${statement}`;

const isSuccessor = (held: Held, old: Held): boolean =>
  held.isActivated &&
  ((held.isPrimaryKey && old.isPrimaryKey) || (old.name !== '' && held.name.toLowerCase() === old.name.toLowerCase()));

/** The columns of a key or a unique index, to which foreign keys can refer. */
const findReferable = ({ isActivated, add: { demand } }: Held): readonly string[] =>
  isActivated && demand?.kind === 'key' && !demand.filter ? [toColumnsKey(demand.columns)] : [];

export const toColumnsKey = (columns: readonly string[]): string =>
  JSON.stringify(columns.map((name) => name.toLowerCase()).toSorted());
