import type { DdlJob } from '../../provider.ts';
import type { ChangedTable } from './changeTable.ts';
import { createFillCheck, type KeyOrIndex, listKeysAndIndexes } from './keysAndIndexes.ts';
import type { ColumnPlan } from './planColumns.ts';

export interface KeyAndIndexChanges {
  /** Existing keys, checks and indexes that are removed, maybe only for a while. */
  readonly released: readonly KeyOrIndex[];
  /** Those that are added, or added again. */
  readonly constrained: readonly ConstrainedOne[];
  /** Keys to which no foreign key can refer for a while, by their columns. */
  readonly awayKeys: ReadonlySet<string>;
  /** Keys that the table only gets once a person has changed something by hand, by their columns. */
  readonly unfinishedKeys: ReadonlySet<string>;
}

interface ConstrainedOne {
  readonly item: KeyOrIndex;
  /** Whether a person first has to change by hand what it needs. */
  readonly isLeft: boolean;
  /** The existing one that it replaces, which stays until then. */
  readonly replaced?: KeyOrIndex | undefined;
}

/** Changes keys, checks and indexes. Those that use a column which changes make room for that. */
export const changeKeysAndIndexes = (job: DdlJob, changed: ChangedTable, plan: ColumnPlan): KeyAndIndexChanges => {
  const existing = listKeysAndIndexes(job, changed.existing);
  const wanted = listKeysAndIndexes(job, changed.table);
  const isLeft = createFillCheck(job, changed.table, plan.columns);
  const future = new Set(wanted.map(describe));
  const renamed = listKeysAndIndexes(job, changed.renamed);
  const old = renamed.flatMap((each, place) => {
    if (!each.isActivated) return [];
    const existingOne = existing[place] ?? each;
    const successor = wanted.find((other) => isSuccessor(other, each));
    const isAwaited = !future.has(describe(each)) && successor !== undefined && isLeft(successor);
    const isReplaced = !future.has(describe(each)) && !isAwaited;
    const hasToGo = isInTheWay(each, existingOne, plan);
    return { each, existingOne, successor, isAwaited, isAway: isReplaced || hasToGo };
  });
  // Checks on the same columns without names can only be removed together.
  const twins = new Set(old.flatMap(({ each, isAway }) => (isAway ? (each.twins ?? []) : [])));
  const away = old.filter(({ each, isAway }) => isAway || (each.twins !== undefined && twins.has(each.twins)));

  const before = new Set(renamed.map(describe));
  const goes = new Set(away.map(({ each }) => describe(each)));
  // A table keeps its old key until it can have the next one.
  const canReturn = ({ isAwaited, existingOne }: (typeof old)[number]): boolean =>
    isAwaited && !existingOne.columns.some((name) => plan.lost.has(name));
  const returning = away.filter(canReturn).map(({ each }) => ({ item: each, isLeft: false }));
  const added = wanted.flatMap((item): ConstrainedOne | readonly ConstrainedOne[] => {
    const text = describe(item);
    if (before.has(text) && !goes.has(text)) return [];
    const predecessor = old.find((one) => one.isAwaited && one.successor === item);
    return { item, isLeft: isLeft(item), replaced: predecessor?.each };
  });
  return {
    released: away.map(({ existingOne }) => existingOne),
    constrained: [...returning, ...added],
    awayKeys: new Set(away.flatMap(({ each }) => findReferable(each))),
    unfinishedKeys: new Set(added.flatMap((one) => (one.isLeft ? findReferable(one.item) : []))),
  };
};

/** Whether it has to be removed while a column changes. */
const isInTheWay = (
  each: KeyOrIndex,
  existingOne: KeyOrIndex,
  { remade, lengthened, lost, renamed }: ColumnPlan,
): boolean =>
  each.columns.some(
    (name) => remade.has(name) && (!lengthened.has(name) || each.isPrimaryKey || each.named.includes(name)),
  ) ||
  existingOne.columns.some((name) => lost.has(name)) ||
  existingOne.named.some((name) => renamed.has(name));

export const describe = ({ statement, isActivated }: KeyOrIndex): string => `${isActivated} ${statement}`;

export const isSuccessor = (item: KeyOrIndex, old: KeyOrIndex): boolean =>
  item.isActivated && ((item.isPrimaryKey && old.isPrimaryKey) || hasNameOf(item, old));

const hasNameOf = (item: KeyOrIndex, old: KeyOrIndex): boolean =>
  old.name !== '' && item.name.toLowerCase() === old.name.toLowerCase();

export const findReferable = ({ isActivated, referable }: KeyOrIndex): readonly string[] =>
  isActivated && referable ? [toColumnsKey(referable)] : [];

export const toColumnsKey = (columns: readonly string[]): string =>
  JSON.stringify(columns.map((name) => name.toLowerCase()).toSorted());
