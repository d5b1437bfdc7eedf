import { isEqual } from '../common/records.ts';
import type { Id } from './ids.ts';
import { indexById } from './indexById.ts';
import { isBlank, isRecord, pick } from './objects.ts';
import { isGroup } from './referenceDiff.ts';

interface Versions<Value> {
  /** The common ancestor of both versions. */
  readonly base: Value | undefined;
  readonly ours: Value;
  readonly theirs: Value | undefined;
}

/**
 * Our version with the changes of theirs: records are merged key by key, fields and rows by their ids. Where both have
 * changed a value, ours wins.
 * @param keepsRows what only one side has removed stays
 */
export const mergeThreeWay = <Value>(versions: Versions<Value>, keepsRows = false): Value => {
  const merge = ({ base, ours, theirs }: Versions<unknown>): unknown => {
    if (isSame(ours, theirs)) return ours;
    // A list that is missing is an empty one.
    const [own, others] = [ours ?? [], theirs ?? []];
    if (isGroup(own) && isGroup(others))
      return mergeRows({ base: isGroup(base) ? base : [], ours: own, theirs: others });
    if (!isRecord(ours) || !isRecord(theirs)) return isSame(base, ours) ? theirs : ours;

    const before = isRecord(base) ? base : {};
    const mergeKey = (key: string) => merge({ base: before[key], ours: ours[key], theirs: theirs[key] });
    const merged = Object.keys({ ...ours, ...theirs }).map((key) => [key, mergeKey(key)]);
    // A place is one value: with x from one side and y from the other, a box would stand where nobody has put it.
    const isMoved = ours['x'] !== before['x'] || ours['y'] !== before['y'];
    return {
      ...Object.fromEntries(merged.filter(([, value]) => value !== undefined)),
      ...(isMoved && pick(ours, ['x', 'y'])),
    };
  };
  const mergeRows = ({ base, ours, theirs }: Rows): readonly unknown[] => {
    const [own, others] = [indexById(ours), indexById(theirs)];
    const before = keepsRows ? base.filter(({ id }) => own.has(id) && others.has(id)) : base;
    return mergeOrder({ base: before, ours, theirs }).map((id) =>
      merge({ base: indexById(before).get(id), ours: own.get(id), theirs: others.get(id) }),
    );
  };
  return merge(versions) as Value;
};

const isSame = (one: unknown, other: unknown): boolean => isEqual(one, other) || (isBlank(one) && isBlank(other));

interface Row {
  readonly id: Id;
}

type Rows = Readonly<Record<keyof Versions<unknown>, readonly Row[]>>;

/**
 * The ids of the rows that neither side has removed, in the order of theirs unless we have changed the order. A row
 * that only one side has stays behind the row that it follows there.
 */
export const mergeOrder = (rows: Rows): readonly Id[] => {
  const base = indexById(rows.base);
  const ours = indexById(rows.ours);
  const theirs = indexById(rows.theirs);
  const listStaying = (list: readonly Row[]): readonly Id[] =>
    list.map(({ id }) => id).filter((id) => !base.has(id) || (ours.has(id) && theirs.has(id)));
  const own = listStaying(rows.ours);
  const other = listStaying(rows.theirs);
  const isReordered = !isEqual(
    own.filter((id) => base.has(id)),
    listStaying(rows.base),
  );

  return isReordered || base.size === 0 ? weave(own, other) : weave(other, own);
};

/** One list of two, in the order of the first. What only the second one has follows what it follows there. */
export const weave = (leading: readonly Id[], others: readonly Id[]): readonly Id[] => {
  const known = new Set(leading);
  let last = '';
  const after = Map.groupBy(others, (id) => {
    if (!known.has(id)) return last;
    last = id;
    return undefined;
  });

  return [...(after.get('') ?? []), ...leading.flatMap((id) => [id, ...(after.get(id) ?? [])])];
};
