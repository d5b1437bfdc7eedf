import { isEqual } from '../../common/records.ts';
import type { ErdLayout } from '../../model/layout.ts';
import { isRecord, pick } from '../../model/objects.ts';

/**
 * Takes each value from the side that has changed it, and from the first where both have. What one side has deleted and
 * the other changed stays.
 */
export const mergeLayoutByBase = (base: ErdLayout, first: ErdLayout, second: ErdLayout): ErdLayout =>
  mergeByBase(base, first, second) as ErdLayout;

const mergeByBase = (base: unknown, first: unknown, second: unknown): unknown => {
  if (isListWithIds(first) || isListWithIds(second)) return mergeListsByBase(base, first, second);
  if (!isRecord(first) || !isRecord(second)) return isEqual(first, base) ? second : first;

  const before = isRecord(base) ? base : {};
  const keys = new Set([...Object.keys(first), ...Object.keys(second)]);
  const entries = [...keys].map((key) => [key, mergeByBase(before[key], first[key], second[key])]);
  // A place is one value: with x from one side and y from the other, the box would stand where nobody has put it.
  const isMoved = first['x'] !== before['x'] || first['y'] !== before['y'];
  return {
    ...Object.fromEntries(entries.filter(([, value]) => value !== undefined)),
    ...(isMoved && pick(first, ['x', 'y'])),
  };
};

interface WithId {
  readonly id: string;
}

const isListWithIds = (value: unknown): value is readonly WithId[] =>
  Array.isArray(value) && value.length > 0 && value.every((item) => isRecord(item) && typeof item['id'] === 'string');

const mergeListsByBase = (base: unknown, first: unknown, second: unknown): readonly unknown[] => {
  const [before, own, others] = [base, first, second].map(
    (list) => new Map((isListWithIds(list) ? list : []).map((item) => [item.id, item])),
  );
  return [...new Set([...(own?.keys() ?? []), ...(others?.keys() ?? [])])].map((id) => {
    const item = own?.get(id);
    const other = others?.get(id);
    return item && other ? mergeByBase(before?.get(id), item, other) : (item ?? other);
  });
};
