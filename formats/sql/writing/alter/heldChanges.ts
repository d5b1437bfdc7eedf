import { appliesDrops } from '../../../writing/drops.ts';
import type { DdlJob } from '../provider.ts';
import type { ChangedTable } from './changeTable.ts';
import { type Held, listHeld } from './held.ts';
import { joinObstacles, type Obstacle } from './viewChanges.ts';

export interface HeldChanges {
  /** Those that go, be it only for a while, as they stand. */
  readonly released: readonly ReleasedOne[];
  /** Those that come, or come back. */
  readonly constrained: readonly ConstrainedOne[];
  /** By their columns, the keys that the table doesn't get at once. */
  readonly lateKeys: ReadonlyMap<string, Wait>;
}

/** Until something is deleted, or until a person has changed by hand what no statement does. */
export type Wait = 'deletion' | 'handwork';

interface ConstrainedOne {
  readonly held: Held;
  readonly wait: Wait | undefined;
  /** What stands in its place until then, and goes only with it. */
  readonly replaced?: Held | undefined;
}

interface ReleasedOne extends Held {
  /** Its columns under their new names. */
  readonly newColumns: readonly string[];
  readonly obstacle: Obstacle;
}

/** What happens to the columns, by their names in small letters. */
interface ColumnChanges {
  /** New names. */
  readonly remade: ReadonlyMap<string, Obstacle>;
  readonly lengthened: ReadonlySet<string>;
  /** Old ones, as all that follow. */
  readonly lost: ReadonlyMap<string, Obstacle>;
  readonly renamed: ReadonlySet<string>;
  /** New names of columns that are what they are to be only once something is deleted. */
  readonly late: ReadonlySet<string>;
  /** New names of those that get a type which holds less, and have the old one until a person asks for that. */
  readonly narrowed: ReadonlySet<string>;
  /** New names of those that can't be made to need a value, which a primary key asks of its columns. */
  readonly unfilled: ReadonlySet<string>;
  /** By their columns, keys that foreign keys can refer to only once something is deleted. */
  readonly awaited: ReadonlySet<string>;
}

/** What holds a column that is to go, or to hold less, stays as long as that, unless something else follows it. */
export const changeHeld = (job: DdlJob, changed: ChangedTable, columns: ColumnChanges): HeldChanges => {
  const [standing, old, wanted] = [changed.standing, changed.renamed, changed.table].map((each) =>
    listHeld(job, each),
  ) as [Held[], Held[], Held[]];
  const future = new Set(wanted.map(describe));
  const judged = old.flatMap((each, place) => {
    if (!each.isActivated) return [];
    const standingOne = standing[place] ?? each;
    const successor = wanted.find((other) => isSuccessor(other, each));
    const isSame = future.has(describe(each));
    const wait = successor && !isSame ? findWait(successor, each, columns) : undefined;
    const forced = findObstacle(each, standingOne, columns);
    const isReplaced = !isSame && leavesBy(changed, { each, standingOne, successor }, columns);
    // Until the new one can come, the table keeps the old one.
    const chosen = isReplaced && wait !== 'handwork' ? (wait ?? 'change') : undefined;
    const comesBack = wait === 'deletion' && forced === 'change' && !appliesDrops(job);
    const stays = wait === 'handwork' && forced === undefined;
    return { each, standingOne, successor, wait, obstacle: joinObstacles([forced, chosen]), comesBack, stays };
  });
  const twins = Map.groupBy(judged, ({ each }) => each.twins);
  const going = judged.flatMap((one) => {
    const together = one.each.twins === undefined ? [one] : (twins.get(one.each.twins) ?? []);
    const obstacle = joinObstacles(together.map((each) => each.obstacle));
    return obstacle ? { ...one, obstacle } : [];
  });

  const gone = new Set(going.map(({ each }) => describe(each)));
  const before = new Set(old.map(describe));
  const late = going.filter(({ obstacle }) => obstacle === 'deletion');
  const waiting = new Set(late.flatMap(({ each, successor = each }) => [describe(each), describe(successor)]));
  const constrained = wanted
    .filter((held) => !before.has(describe(held)) || gone.has(describe(held)))
    .flatMap((held): readonly ConstrainedOne[] => {
      const old = judged.find(({ successor }) => successor === held);
      const wait = before.has(describe(held)) ? undefined : findWait(held, old?.each, columns);
      const one = { held, wait: wait ?? (waiting.has(describe(held)) ? 'deletion' : undefined) };
      if (!old?.comesBack && !old?.stays) return [one];
      return [...(old.comesBack ? [{ held: old.each, wait: undefined }] : []), { ...one, replaced: old.each }];
    });
  return {
    released: going.map(({ each, standingOne, obstacle }) => ({ ...standingOne, newColumns: each.columns, obstacle })),
    constrained,
    lateKeys: new Map(
      constrained.flatMap(({ held, wait }) =>
        wait && !before.has(describe(held)) ? [[toColumnsKey(held.columns), wait]] : [],
      ),
    ),
  };
};

interface HeldVersions {
  readonly each: Held;
  /** Under its old names. */
  readonly standingOne: Held;
  readonly successor: Held | undefined;
}

/** What happens to its columns lets none of it stand. */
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

/** The new model has another one in its place, or none. One that only loses a column waits for that. */
const leavesBy = (
  { isNameTaken = () => false }: ChangedTable,
  { each, standingOne, successor }: HeldVersions,
  { lost }: ColumnChanges,
): boolean => {
  const left = standingOne.columns.flatMap((name, place) => (lost.has(name) ? [] : each.columns[place]));
  const isOnlyReduced = successor?.columns.join() === left.join();
  const isFollowed = !isOnlyReduced && (successor !== undefined || isNameTaken(each.name));
  return isFollowed || !standingOne.columns.some((name) => lost.get(name) === 'deletion');
};

/** Why a table can't have a new one yet. Columns that the `old` one had are good enough as they are. */
const findWait = (
  held: Held,
  old: Held | undefined,
  { late, narrowed, unfilled, awaited }: ColumnChanges,
): Wait | undefined => {
  if (held.isPrimaryKey && held.columns.some((name) => unfilled.has(name))) return 'handwork';
  // What refers to the old one would have to go without a successor.
  if (old && awaited.has(toColumnsKey(held.columns))) return 'deletion';
  const isNew = (name: string): boolean => !old?.columns.includes(name) || (held.isPrimaryKey && !old.isPrimaryKey);
  return held.columns.some((name) => late.has(name) || (narrowed.has(name) && isNew(name))) ? 'deletion' : undefined;
};

const describe = ({ statement, isActivated }: Held): string => `${isActivated} ${statement}`;

const isSuccessor = (held: Held, old: Held): boolean =>
  held.isActivated &&
  ((held.isPrimaryKey && old.isPrimaryKey) || (old.name !== '' && held.name.toLowerCase() === old.name.toLowerCase()));

export const toColumnsKey = (columns: readonly string[]): string =>
  JSON.stringify(columns.map((name) => name.toLowerCase()).toSorted());
