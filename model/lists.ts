import type { Sliced } from '../common/breathe.ts';
import type { Id } from './ids.ts';
import { inheritIndex } from './indexById.ts';

// The language has the rest: `with`, `toSpliced`, `toReversed`, spreading, and `for … await` to do things in turn.

/** `Array.isArray` for data that never change: it tells `readonly` lists from records, too. */
export const isList = <Value>(value: Value): value is Extract<Value, readonly unknown[]> => Array.isArray(value);

/** `map` for lists that are kept: the same list comes back when no element changed. */
export const mapList = <Item>(list: readonly Item[], change: (item: Item, index: number) => Item): readonly Item[] => {
  let changed: Item[] | undefined;

  list.forEach((item, index) => {
    const result = change(item, index);
    if (result !== item) changed ??= [...list];
    if (changed) changed[index] = result;
  });

  return changed ?? list;
};

/** `mapList` in slices, for thousands of items that each take a while. */
export function* mapListInSlices<Item>(
  list: readonly Item[],
  change: (item: Item, index: number) => Item,
): Sliced<readonly Item[]> {
  const results: Item[] = [];
  for (const [index, item] of list.entries()) {
    results.push(change(item, index));
    yield;
  }
  return results.every((result, index) => result === list[index]) ? list : results;
}

/** `filter` for lists that are kept: the same list comes back when no element goes. */
export const without = <Item>(list: readonly Item[], isGone: (item: Item) => boolean): readonly Item[] => {
  const rest = list.filter((item) => !isGone(item));
  return rest.length === list.length ? list : rest;
};

/** Whether two lists have the same objects in the same order. */
export const haveSameItems = <Item>(one: readonly Item[] | undefined, other: readonly Item[]): boolean =>
  one === other || (one?.length === other.length && one.every((item, index) => item === other[index]));

/** Changes the item with this id, if the list has it. */
export const changeById = <Item extends { readonly id: Id }>(
  list: readonly Item[],
  id: Id,
  change: (item: Item) => Item,
): readonly Item[] => {
  const index = list.findIndex((item) => item.id === id);
  const item = list[index];
  if (!item) return list;

  const changed = change(item);
  if (changed === item) return list;
  const result = list.with(index, changed);
  inheritIndex(result, list);

  return result;
};

/** The same for many, in one pass. */
export const changeByIds = <Item extends { readonly id: Id }>(
  list: readonly Item[],
  ids: ReadonlySet<Id>,
  change: (item: Item) => Item,
): readonly Item[] => {
  const result = mapList(list, (item) => (ids.has(item.id) ? change(item) : item));
  inheritIndex(result, list);

  return result;
};

/** Takes an element from one place and puts it at another. */
export const move = <Item>(list: readonly Item[], from: number, to: number): readonly Item[] =>
  from === to ? list : list.toSpliced(from, 1).toSpliced(to, 0, ...list.slice(from, from + 1));
