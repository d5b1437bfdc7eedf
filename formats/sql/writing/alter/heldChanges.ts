import type { DdlJob } from '../provider.ts';
import type { ChangedTable } from './changeTable.ts';
import { type Held, listHeld } from './held.ts';
import { joinObstacles, type Obstacle } from './viewChanges.ts';

export interface HeldChanges {
  /** Those that go, be it only for a while, as they stand. */
  readonly released: readonly ReleasedOne[];
  /** Those that come, or come back. */
  readonly constrained: readonly { readonly held: Held; readonly waits: boolean }[];
  /** By their columns, the keys that the table gets only once it has lost others. */
  readonly lateKeys: ReadonlySet<string>;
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
}

/** What holds a column that is to go, or to hold less, stays as long as that, unless something else follows it. */
export const changeHeld = (
  job: DdlJob,
  changed: ChangedTable,
  { remade, lengthened, lost, renamed }: ColumnChanges,
): HeldChanges => {
  const { isNameTaken = () => false } = changed;
  const [standing, old, wanted] = [changed.standing, changed.renamed, changed.table].map((each) =>
    listHeld(job, each),
  ) as [Held[], Held[], Held[]];
  const future = new Set(wanted.map(describe));

  const findObstacle = (each: Held, standingOne: Held, successor: Held | undefined): Obstacle | undefined => {
    const lostOnes = standingOne.columns.map((name) => lost.get(name));
    const left = standingOne.columns.flatMap((name, place) => (lost.has(name) ? [] : each.columns[place]));
    const isOnlyReduced = successor?.columns.join() === left.join();
    const isFollowed = !isOnlyReduced && (successor !== undefined || isNameTaken(each.name));
    const isReplaced = !future.has(describe(each)) && (isFollowed || !lostOnes.includes('deletion'));
    const isRenamed = standingOne.named.some((name) => renamed.has(name));
    return joinObstacles([
      ...each.columns.map((name) =>
        lengthened.has(name) && !each.isPrimaryKey && !each.named.includes(name) ? undefined : remade.get(name),
      ),
      ...lostOnes,
      isReplaced || isRenamed ? 'change' : undefined,
    ]);
  };
  const going = old.flatMap((each, place) => {
    const standingOne = standing[place] ?? each;
    const successor = wanted.find((other) => isSuccessor(other, each));
    const obstacle = each.isActivated ? findObstacle(each, standingOne, successor) : undefined;
    return obstacle ? { each, standingOne, successor, obstacle } : [];
  });

  const gone = new Set(going.map(({ each }) => describe(each)));
  const kept = new Set(old.map(describe).filter((text) => !gone.has(text)));
  const late = going.filter(({ obstacle }) => obstacle === 'deletion');
  const waiting = new Set(late.flatMap(({ each, successor = each }) => [describe(each), describe(successor)]));
  return {
    released: going.map(({ each, standingOne, obstacle }) => ({ ...standingOne, newColumns: each.columns, obstacle })),
    constrained: wanted
      .filter((held) => !kept.has(describe(held)))
      .map((held) => ({ held, waits: waiting.has(describe(held)) })),
    lateKeys: new Set(
      late.flatMap(({ each, successor }) =>
        successor && describe(successor) !== describe(each) ? toColumnsKey(successor.columns) : [],
      ),
    ),
  };
};

const describe = ({ statement, isActivated }: Held): string => `${isActivated} ${statement}`;

const isSuccessor = (held: Held, old: Held): boolean =>
  held.isActivated &&
  ((held.isPrimaryKey && old.isPrimaryKey) || (old.name !== '' && held.name.toLowerCase() === old.name.toLowerCase()));

export const toColumnsKey = (columns: readonly string[]): string =>
  JSON.stringify(columns.map((name) => name.toLowerCase()).toSorted());
