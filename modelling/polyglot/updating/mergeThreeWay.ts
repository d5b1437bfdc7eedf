import { isEqual } from '../../../common/records.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { isBlank, isRecord } from '../../../model/objects.ts';
import { isGroup } from '../../../model/referenceDiff.ts';

interface Versions<Value> {
  /** The common ancestor of both versions. */
  readonly base: Value | undefined;
  readonly ours: Value;
  readonly theirs: Value | undefined;
}

/**
 * Our version with the changes of theirs: records are merged key by key, fields and rows by their ids. Where both have
 * changed a value, ours wins.
 */
export const mergeThreeWay = <Value>(versions: Versions<Value>): Value => merge(versions) as Value;

const merge = ({ base, ours, theirs }: Versions<unknown>): unknown => {
  if (isSame(base, theirs)) return ours;
  if (isSame(base, ours)) return theirs;
  if (isGroup(ours) && isGroup(theirs)) return mergeRows({ base: isGroup(base) ? base : [], ours, theirs });
  if (!isRecord(ours) || !isRecord(theirs)) return ours;

  const before = isRecord(base) ? base : {};
  const merged = Object.keys({ ...ours, ...theirs }).map((key) => [
    key,
    merge({ base: before[key], ours: ours[key], theirs: theirs[key] }),
  ]);
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined));
};

const isSame = (one: unknown, other: unknown): boolean => isEqual(one, other) || (isBlank(one) && isBlank(other));

interface Row {
  readonly id: Id;
}

type Rows = Readonly<Record<keyof Versions<unknown>, readonly Row[]>>;

const mergeRows = (rows: Rows): readonly unknown[] => {
  const base = indexById(rows.base);
  const ours = indexById(rows.ours);
  const theirs = indexById(rows.theirs);

  return mergeOrder(rows).map((id) => merge({ base: base.get(id), ours: ours.get(id), theirs: theirs.get(id) }));
};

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

const weave = (leading: readonly Id[], others: readonly Id[]): readonly Id[] => {
  const known = new Set(leading);
  let last = '';
  const after = Map.groupBy(others, (id) => {
    if (!known.has(id)) return last;
    last = id;
    return undefined;
  });

  return [...(after.get('') ?? []), ...leading.flatMap((id) => [id, ...(after.get(id) ?? [])])];
};
