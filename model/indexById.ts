import type { Id } from './ids.ts';

interface Identified {
  readonly id: Id;
}

const indexes = new WeakMap<readonly Identified[], ReadonlyMap<Id, Identified>>();
const emptyIndex: ReadonlyMap<Id, never> = new Map<Id, never>();

/** Finds the items of a list by id. Made once for each list: lists never change in place. */
export const indexById = <Item extends Identified>(list: readonly Item[] | undefined): ReadonlyMap<Id, Item> => {
  if (!list) return emptyIndex;

  const known = indexes.get(list);
  // A list is only ever stored with the index that was made of it.
  if (known) return known as ReadonlyMap<Id, Item>;

  const index = new Map<Id, Item>();
  for (const item of list) if (!index.has(item.id)) index.set(item.id, item);
  indexes.set(list, index);

  return index;
};

/** The item with this id in the first list that has it. */
export const findInLists = <Item extends Identified>(
  lists: readonly (readonly Item[] | undefined)[],
  id: Id,
): Item | undefined => {
  for (const list of lists) {
    const item = indexById(list).get(id);
    if (item) return item;
  }
  return undefined;
};
