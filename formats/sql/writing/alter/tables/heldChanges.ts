import type { DdlJob } from '../../provider.ts';
import type { ChangedTable } from './changeTable.ts';
import { type Held, listHeld } from './held.ts';
import type { ColumnPlan } from './planColumns.ts';

export interface HeldChanges {
  /** Existing keys, checks and indexes that are removed, maybe only for a while. */
  readonly released: readonly Held[];
  /** Those that are added, or added again. */
  readonly constrained: readonly ConstrainedOne[];
  /** Keys to which no foreign key can refer for a while, by their columns. */
  readonly awayKeys: ReadonlySet<string>;
  /** Keys that the table only gets once a person has changed something by hand, by their columns. */
  readonly unfinishedKeys: ReadonlySet<string>;
}

interface ConstrainedOne {
  readonly held: Held;
  /** Whether a person first has to change by hand what it needs. */
  readonly isLeft: boolean;
  /** The existing one that it replaces, which stays until then. */
  readonly replaced?: Held | undefined;
}

interface ColumnChanges extends Pick<ColumnPlan, 'remade' | 'lengthened' | 'lost' | 'renamed'> {
  /** New names of columns that can't be made required, although a primary key needs that. */
  readonly unfilled: ReadonlySet<string>;
}

/** Changes keys, checks and indexes. Those that use a column which changes make room for that. */
export const changeHeld = (job: DdlJob, changed: ChangedTable, columns: ColumnChanges): HeldChanges => {
  const standing = listHeld(job, changed.standing);
  const wanted = listHeld(job, changed.table);
  const isLeft = (held: Held): boolean =>
    held.isActivated && held.isPrimaryKey && held.columns.some((name) => columns.unfilled.has(name));
  const future = new Set(wanted.map(describe));
  const renamed = listHeld(job, changed.renamed);
  const old = renamed.flatMap((each, place) => {
    if (!each.isActivated) return [];
    const standingOne = standing[place] ?? each;
    const successor = wanted.find((other) => isSuccessor(other, each));
    const isAwaited = !future.has(describe(each)) && successor !== undefined && isLeft(successor);
    const isReplaced = !future.has(describe(each)) && !isAwaited;
    const hasToGo = isInTheWay(each, standingOne, columns);
    return { each, standingOne, successor, isAwaited, isAway: isReplaced || hasToGo };
  });
  // Checks on the same columns without names can only be removed together.
  const twins = new Set(old.flatMap(({ each, isAway }) => (isAway ? (each.twins ?? []) : [])));
  const away = old.filter(({ each, isAway }) => isAway || (each.twins !== undefined && twins.has(each.twins)));

  const before = new Set(renamed.map(describe));
  const goes = new Set(away.map(({ each }) => describe(each)));
  // A table keeps its old key until it can have the next one.
  const canReturn = ({ isAwaited, standingOne }: (typeof old)[number]): boolean =>
    isAwaited && !standingOne.columns.some((name) => columns.lost.has(name));
  const returning = away.filter(canReturn).map(({ each }) => ({ held: each, isLeft: false }));
  const added = wanted.flatMap((held): ConstrainedOne | readonly ConstrainedOne[] => {
    const text = describe(held);
    if (before.has(text) && !goes.has(text)) return [];
    const predecessor = old.find((one) => one.isAwaited && one.successor === held);
    return { held, isLeft: isLeft(held), replaced: predecessor?.each };
  });
  return {
    released: away.map(({ standingOne }) => standingOne),
    constrained: [...returning, ...added],
    awayKeys: new Set(away.flatMap(({ each }) => findReferable(each))),
    unfinishedKeys: new Set(added.flatMap((one) => (one.isLeft ? findReferable(one.held) : []))),
  };
};

/** Whether it has to be removed while a column changes. */
const isInTheWay = (each: Held, standingOne: Held, { remade, lengthened, lost, renamed }: ColumnChanges): boolean =>
  each.columns.some(
    (name) => remade.has(name) && (!lengthened.has(name) || each.isPrimaryKey || each.named.includes(name)),
  ) ||
  standingOne.columns.some((name) => lost.has(name)) ||
  standingOne.named.some((name) => renamed.has(name));

export const describe = ({ statement, isActivated }: Held): string => `${isActivated} ${statement}`;

export const isSuccessor = (held: Held, old: Held): boolean =>
  held.isActivated && ((held.isPrimaryKey && old.isPrimaryKey) || hasNameOf(held, old));

const hasNameOf = (held: Held, old: Held): boolean =>
  old.name !== '' && held.name.toLowerCase() === old.name.toLowerCase();

export const findReferable = ({ isActivated, referable }: Held): readonly string[] =>
  isActivated && referable ? [toColumnsKey(referable)] : [];

export const toColumnsKey = (columns: readonly string[]): string =>
  JSON.stringify(columns.map((name) => name.toLowerCase()).toSorted());
