import type { DdlJob } from '../provider.ts';
import type { Table } from '../sqlObjects.ts';
import type { ChangedTable } from './changeTable.ts';
import { type Held, listHeld } from './held.ts';
import { type ColumnPlan, withObstacles } from './planColumns.ts';
import { joinObstacles, type Obstacle } from './obstacles.ts';

/** What becomes of a key, check or index that a table has. */
type HeldState =
  /** Nothing touches it. */
  | 'stays'
  /** It is removed, and added again after the change, or its successor is. */
  | 'goes'
  /** The same, once something is deleted. Until then, it stays. */
  | 'waits'
  /** It makes room for a change, and comes back after it. Its successor waits until something is deleted. */
  | 'comes back'
  /** It stays until a person has changed by hand what its successor needs. */
  | 'is left to a person';

export interface HeldChanges {
  /** Existing keys, checks and indexes that are removed, maybe only for a while. */
  readonly released: readonly ReleasedOne[];
  /** Keys, checks and indexes that are added, or added again. */
  readonly constrained: readonly ConstrainedOne[];
  /** What becomes of the keys to which foreign keys can refer, by their columns. Those that stay aren't listed. */
  readonly referableKeys: ReadonlyMap<string, ReferableKey>;
  /** Columns that only allow rows without a value once the primary key has been replaced. */
  readonly freed: ReadonlySet<string>;
  /** All changed columns. The freed ones wait with the primary key. */
  readonly remade: ColumnChanges['remade'];
}

interface ReferableKey {
  /** Why no foreign key can refer to it for a while. */
  readonly obstacle?: Obstacle | undefined;
  /** Whether the table has it afterwards, even if nothing is deleted. */
  readonly isKept: boolean;
  /** Why the table only gets it later. */
  readonly wait?: Wait | undefined;
  /** Whether it makes room once more for the deletions. */
  readonly goesLater: boolean;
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
  readonly obstacle: Obstacle;
}

/** What happens to columns, by their names in small letters. */
interface ColumnChanges extends Pick<ColumnPlan, 'remade' | 'lengthened' | 'lost' | 'renamed' | 'late' | 'narrowed'> {
  /** Whether a new table gets the rows before anything is deleted. It has no keys from the old one. */
  readonly isCopied: boolean;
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
  const [old, wanted] = [listHeld(job, changed.renamed), listHeld(job, changed.table)];
  const pairs = pairHeld(job, changed, { old, wanted, columns });
  const freed = findFreed(pairs, changed.table);
  const remade = new Map(
    [...columns.remade].map(([name, obstacle]) => [name, freed.has(name) ? 'deletion' : obstacle]),
  );
  const planned = planHeld(pairs, { ...columns, remade });

  const before = new Set(old.map(describe));
  const isNew = (held: Held): boolean => !before.has(describe(held));
  const returning = planned.flatMap(({ returning: held, state }) =>
    state === 'comes back' ? { held, wait: undefined } : [],
  );
  const added = wanted.flatMap((held) => addHeld(held, planned, { ...columns, isNew: isNew(held) }));
  // What comes back is there before its successor replaces it.
  const constrained = [...returning, ...added];
  const late = added.filter(({ held }) => isNew(held));
  const again = added.filter(({ held, wait }) => !wait && changesLater(held, { ...columns, remade }));
  // Whatever is deleted later needs the place of those that are there again by then.
  const displaced = [...returning, ...again].map(({ held }) => held);
  return {
    released: [
      ...planned.flatMap(({ state, standingOne, dropLater }) => {
        const obstacle = removals[state];
        return obstacle ? { ...standingOne, dropLater, obstacle } : [];
      }),
      ...displaced.map((held) => ({ ...held, dropLater: held.drop, obstacle: 'deletion' as const })),
    ],
    constrained: [...constrained, ...again.map(({ held }) => ({ held, wait: 'deletion' as const }))],
    referableKeys: findReferableKeys(planned, added, { late, displaced }),
    freed,
    remade,
  };
};

interface Pairing {
  readonly old: readonly Held[];
  readonly wanted: readonly Held[];
  readonly columns: ColumnChanges;
}

/** The existing ones, each in all states of the table, and with what replaces it. */
const pairHeld = (job: DdlJob, changed: ChangedTable, { old, wanted, columns }: Pairing): readonly HeldPair[] => {
  const standing = listHeld(job, changed.standing);
  const later = changed.later && listHeld(job, changed.later);
  const forNow = listHeld(job, nameKeysForNow(changed, columns));
  const future = new Set(wanted.map(describe));
  return old.flatMap((each, place): HeldPair | readonly HeldPair[] => {
    if (!each.isActivated) return [];
    const successor = wanted.find((other) => isSuccessor(other, each));
    const standingOne = standing[place] ?? each;
    const dropLater = (later?.[place] ?? standingOne).drop;
    const versions = { each, standingOne, successor, dropLater, returning: forNow[place] ?? each };
    const isSame = future.has(describe(each));
    const isReplaced = !isSame && leavesBy(changed, versions, columns);
    const isFinal = isSame && !(columns.isCopied && hasLateName(each, columns));
    const wait = isReplaced ? findWaitOfOld(each, successor, columns) : isFinal ? undefined : 'deletion';
    return { ...versions, isReplaced, wait };
  });
};

/** The old table under its new name. Columns that only get their new names once something is deleted have the old ones. */
const nameKeysForNow = ({ standing, renamed }: ChangedTable, { late }: ColumnChanges): Table => ({
  ...renamed,
  keys: renamed.keys.map((key, place) => ({
    ...key,
    parts: key.parts.map((part, index) =>
      late.has(part.name.toLowerCase()) ? (standing.keys[place]?.parts[index] ?? part) : part,
    ),
  })),
});

const planHeld = (pairs: readonly HeldPair[], columns: ColumnChanges): readonly PlannedOne[] => {
  const planned = pairs.map((pair) => ({ ...pair, state: findState(pair, columns) }));
  return planned.map((one) => {
    const { twins } = one.each;
    if (twins === undefined || removals[one.state] === 'change') return one;
    // They can only be removed together.
    const states = planned.flatMap(({ each, state }) => (each.twins === twins ? state : []));
    if (states.some((state) => removals[state] === 'change')) return { ...one, state: 'goes' };
    return states.includes('waits') ? { ...one, state: 'waits' } : one;
  });
};

/** Adds what the new model has, unless the table keeps it. */
const addHeld = (
  held: Held,
  planned: readonly PlannedOne[],
  { isNew, ...columns }: ColumnChanges & { readonly isNew: boolean },
): readonly ConstrainedOne[] => {
  const isSame = (other: Held): boolean => describe(other) === describe(held);
  if (!isNew && !planned.some(({ each, state }) => removals[state] && isSame(each))) return [];

  const old = planned.find(({ successor }) => successor === held);
  const wait = old?.wait ?? (isNew ? findWait(held, old?.each, columns) : undefined);
  const isHeldUp = planned.some(({ each, successor = each, state }) => {
    if (state === 'waits' && (isSame(each) || isSame(successor))) return true;
    // A check may get the name of a key that is still there, or the other way round.
    return (state === 'waits' || state === 'is left to a person') && hasNameOf(held, each);
  });
  const replaced = old?.state === 'is left to a person' ? old.each : undefined;
  return [{ held, wait: wait ?? (isHeldUp ? 'deletion' : undefined), replaced }];
};

const findReferableKeys = (
  planned: readonly PlannedOne[],
  constrained: readonly ConstrainedOne[],
  { late, displaced }: { readonly late: readonly ConstrainedOne[]; readonly displaced: readonly Held[] },
): HeldChanges['referableKeys'] => {
  const added = new Set([
    ...planned.flatMap(({ each, state }) => (state === 'comes back' ? findReferable(each) : [])),
    ...constrained.flatMap(({ held, wait }) => (wait ? [] : findReferable(held))),
  ]);
  const away = withObstacles(
    new Map(),
    planned.flatMap(({ each, state }) => {
      const obstacle = removals[state];
      return obstacle ? findReferable(each).map((key) => [key, obstacle] as const) : [];
    }),
  );
  const goesLater = new Set(displaced.flatMap(findReferable));
  const waits = new Map(late.flatMap(({ held, wait }) => (wait ? [[toColumnsKey(held.columns), wait] as const] : [])));
  return new Map(
    [...away.keys(), ...waits.keys()].map((key) => {
      const obstacle = away.get(key);
      const isKept = obstacle !== 'change' || added.has(key);
      return [key, { obstacle, isKept, wait: waits.get(key), goesLater: goesLater.has(key) }];
    }),
  );
};

/** Whether one of its columns only gets its type together with the deletions. Then it makes room for that, too. */
const changesLater = ({ columns, isActivated }: Held, { remade, narrowed }: ColumnChanges): boolean =>
  isActivated && columns.some((name) => remade.has(name) && (narrowed.has(name) || remade.get(name) === 'deletion'));

/** Why the old one is removed, if it is. */
const removals: Readonly<Partial<Record<HeldState, Obstacle>>> = {
  goes: 'change',
  'comes back': 'change',
  waits: 'deletion',
};

const findState = ({ each, standingOne, wait, isReplaced }: HeldPair, columns: ColumnChanges): HeldState => {
  const obstacle = findObstacle(each, standingOne, columns);
  // The change of a column waits for its new name, unless the table is copied.
  const isLate = !columns.isCopied && hasLateName(each, columns);
  const forced = obstacle && isLate ? 'deletion' : obstacle;
  if (forced === 'change') return wait === 'deletion' ? 'comes back' : 'goes';
  if (isReplaced && wait === undefined) return 'goes';
  // The table keeps the old one until the new one can be added.
  if (forced || (isReplaced && wait === 'deletion')) return 'waits';
  return wait === 'handwork' ? 'is left to a person' : 'stays';
};

const hasLateName = (held: Held, { late }: ColumnChanges): boolean => held.columns.some((name) => late.has(name));

interface HeldPair extends Pick<ReleasedOne, 'dropLater'> {
  readonly each: Held;
  /** The existing one, with the old names of its columns. */
  readonly standingOne: Held;
  readonly successor: Held | undefined;
  /** The existing one as it comes back, with the names that its columns have by then. */
  readonly returning: Held;
  /** Whether the new model replaces or drops it. */
  readonly isReplaced: boolean;
  readonly wait: Wait | undefined;
}

interface PlannedOne extends HeldPair {
  readonly state: HeldState;
}

const findFreed = (pairs: readonly HeldPair[], { columns }: Table): ReadonlySet<string> => {
  const required = new Set(columns.flatMap(({ name, isRequired }) => (isRequired ? name.toLowerCase() : [])));
  const filled = pairs.flatMap(({ each, wait }) => (each.isPrimaryKey && wait ? each.columns : []));
  return new Set(filled.filter((name) => !required.has(name)));
};

/** The change of a column for which it has to be removed. */
const findObstacle = (
  each: Held,
  standingOne: Held,
  { remade, lengthened, lost, renamed, isCopied }: ColumnChanges,
): Obstacle | undefined =>
  joinObstacles([
    isCopied ? 'change' : undefined,
    ...each.columns.map((name) =>
      lengthened.has(name) && !each.isPrimaryKey && !each.named.includes(name) ? undefined : remade.get(name),
    ),
    ...standingOne.columns.map((name) => lost.get(name)),
    standingOne.named.some((name) => renamed.has(name)) ? 'change' : undefined,
  ]);

/** Whether the new model replaces or drops it. If it only loses a column, it waits for that. */
const leavesBy = (
  { isNameTaken = () => false }: ChangedTable,
  { each, standingOne, successor }: Omit<HeldPair, 'isReplaced' | 'wait'>,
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
  held.isActivated && ((held.isPrimaryKey && old.isPrimaryKey) || hasNameOf(held, old));

const hasNameOf = (held: Held, old: Held): boolean =>
  old.name !== '' && held.name.toLowerCase() === old.name.toLowerCase();

/** The columns of a key or a unique index, to which foreign keys can refer. */
const findReferable = ({ isActivated, add: { demand } }: Held): readonly string[] =>
  isActivated && demand?.kind === 'key' && !demand.filter ? [toColumnsKey(demand.columns)] : [];

export const toColumnsKey = (columns: readonly string[]): string =>
  JSON.stringify(columns.map((name) => name.toLowerCase()).toSorted());
