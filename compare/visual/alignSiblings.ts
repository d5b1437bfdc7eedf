import type { Id } from '../../model/ids.ts';

/** An item as both sides have it, at its place among its siblings. */
export interface Aligned<Item> {
  /** The item of the right side, or else of the left one. */
  readonly item: Item;
  readonly left?: Item;
  readonly right?: Item;
  /** `true` where the item stands now, `'left'` where it stood before. */
  readonly isMoved?: true | 'left';
}

/**
 * One list of two, in the order of the right side. What only the left side has follows what it followed there. An item
 * counts as moved when it is outside of the longest order that both sides have in common.
 */
export const alignSiblings = <Item extends { readonly id: Id }>(
  left: readonly Item[] = [],
  right: readonly Item[] = [],
): readonly Aligned<Item>[] => {
  const places = new Map(right.map(({ id }, place) => [id, place]));
  const inOrder = new Set(findLongestOrder(left.flatMap(({ id }) => places.get(id) ?? [])));
  const leftById = new Map(left.map((item) => [item.id, item]));

  const aligned: Aligned<Item>[] = [];
  let reached = 0;
  const takeUpTo = (end: number): void => {
    for (const item of right.slice(reached, end)) {
      const own = leftById.get(item.id);
      const isMoved = own !== undefined && !inOrder.has(places.get(item.id) ?? 0);
      aligned.push({ item, right: item, ...(own && { left: own }), ...(isMoved && { isMoved }) });
    }
    reached = Math.max(reached, end);
  };
  for (const item of left) {
    const place = places.get(item.id);
    if (place === undefined) aligned.push({ item, left: item });
    else if (inOrder.has(place)) takeUpTo(place + 1);
    else aligned.push({ item, left: item, isMoved: 'left' });
  }
  takeUpTo(right.length);
  return aligned;
};

/** The longest ascending selection from a list of different numbers. */
const findLongestOrder = (numbers: readonly number[]): readonly number[] => {
  // By length: where the selection of that length ends that ends lowest, and what comes before each number in its own.
  const ends: number[] = [];
  const before = new Map<number, number | undefined>();
  for (const number of numbers) {
    let low = 0;
    let high = ends.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((ends[middle] ?? Infinity) < number) low = middle + 1;
      else high = middle;
    }
    before.set(number, ends[low - 1]);
    ends[low] = number;
  }

  const order: number[] = [];
  for (let number = ends.at(-1); number !== undefined; number = before.get(number)) order.push(number);
  return order.toReversed();
};
