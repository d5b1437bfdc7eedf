import { isEqual, isRecordOrList } from '../../common/records.ts';
import type { ErdLayout } from '../../model/layout.ts';
import { isRecord } from '../../model/objects.ts';
import { joinBoxes } from './mergeLayouts.ts';

/** How both sides have it together: each box where it was put by whoever moved it, and by both, where the left has it. */
export const followLayout = (base: ErdLayout, left: ErdLayout, right: ErdLayout): ErdLayout => {
  const followed = follow(base, left, right) as ErdLayout;
  // What the right side has deleted may stay.
  return {
    ...followed,
    erd: joinBoxes(followed.erd, left.erd),
    buckets: joinBoxes(followed.buckets, left.buckets),
    decorativeSymbols: joinBoxes(followed.decorativeSymbols, left.decorativeSymbols),
  };
};

const follow = (base: unknown, left: unknown, right: unknown): unknown => {
  if (isEqual(left, base)) return right;
  if (isEqual(right, base) || !isRecordOrList(left) || !isRecordOrList(right)) return left;
  if (isListWithIds(left) && isListWithIds(right)) return followLists(isListWithIds(base) ? base : [], left, right);
  if (!isRecord(left) || !isRecord(right)) return left;

  const before = isRecord(base) ? base : {};
  const keys = new Set([...Object.keys(left), ...Object.keys(right)]);
  const entries = [...keys].map((key) => [key, follow(before[key], left[key], right[key])]);
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined));
};

interface WithId {
  readonly id: string;
}

const isListWithIds = (value: unknown): value is readonly WithId[] =>
  Array.isArray(value) && value.every((item) => isRecord(item) && typeof item['id'] === 'string');

const followLists = (
  base: readonly WithId[],
  left: readonly WithId[],
  right: readonly WithId[],
): readonly unknown[] => {
  const index = (list: readonly WithId[]) => new Map(list.map((item) => [item.id, item]));
  const [before, others] = [index(base), index(right)];
  const own = new Set(left.map(({ id }) => id));
  return [
    ...left.map((item) => follow(before.get(item.id), item, others.get(item.id) ?? item)),
    ...right.filter(({ id }) => !own.has(id) && !before.has(id)),
  ];
};
