import type { Id } from './ids.ts';

interface Identified {
  readonly id: Id;
}

/** Finds the items of a list by id: the first one, should several have the same. */
export interface ItemIndex<Item> {
  readonly size: number;
  readonly get: (id: Id) => Item | undefined;
  readonly has: (id: Id) => boolean;
}

interface KnownIndex {
  readonly index: ItemIndex<Identified>;
  readonly places: ReadonlyMap<Id, number>;
}

const indexes = new WeakMap<readonly Identified[], KnownIndex>();
const emptyIndex: ItemIndex<never> = new Map<Id, never>();

/** Made once for each list: lists never change in place. */
export const indexById = <Item extends Identified>(list: readonly Item[] | undefined): ItemIndex<Item> => {
  if (!list) return emptyIndex;

  const known = indexes.get(list) ?? rememberIndex(list, findPlaces(list));
  // A list is only ever stored with the index that was made of it.
  return known.index as ItemIndex<Item>;
};

/**
 * Gives a list the index of the one that it was made from, when each item still has its place. With thousands of items
 * a new index costs more than the edit.
 */
export const inheritIndex = (list: readonly Identified[], before: readonly Identified[]): void => {
  const known = indexes.get(before);
  if (!known || list === before || list.length !== before.length) return;

  const isAlike = list.every((item, place) => item === before[place] || item.id === before[place]?.id);
  if (isAlike) rememberIndex(list, known.places);
};

const rememberIndex = (list: readonly Identified[], places: ReadonlyMap<Id, number>): KnownIndex => {
  const get = (id: Id): Identified | undefined => {
    const place = places.get(id);
    return place === undefined ? undefined : list[place];
  };
  const known = { index: { size: places.size, get, has: (id: Id) => places.has(id) }, places };
  indexes.set(list, known);

  return known;
};

const findPlaces = (list: readonly Identified[]): ReadonlyMap<Id, number> => {
  const places = new Map<Id, number>();
  for (const [place, { id }] of list.entries()) if (!places.has(id)) places.set(id, place);

  return places;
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
