import type { Versions } from '../../delta/delta.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Id } from '../../../model/ids.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import type { ChosenContainer } from '../../writing/writer.ts';
import { splitPath } from './expressions.ts';
import { trimmedText } from './values.ts';

/** Each follows the containers of its tables' parents and of their histories. What lies in none comes first. */
export const sortContainersByRelationships = (
  containers: readonly ChosenContainer[],
  relationships: readonly RelationshipRecord[] = [],
): readonly ChosenContainer[] => {
  const homes = new Map<Id, ChosenContainer>();
  for (const chosen of containers) for (const { id } of chosen.entities) homes.set(id, chosen);
  const byChild = Map.groupBy(relationships, ({ childCollection = '' }) => homes.get(childCollection));
  const byName = new Map(
    containers.flatMap((chosen) =>
      chosen.container ? [[getNameInDatabase(chosen.container).toLowerCase(), chosen] as const] : [],
    ),
  );
  const sorted = sortByDependencies(containers, (chosen) => [
    ...chosen.entities.map((entity) => byName.get(getHistoryPath(entity).at(-2) ?? '')),
    ...(byChild.get(chosen) ?? []).map(({ parentCollection = '' }) => homes.get(parentCollection)),
  ]);

  return [...sorted.filter(({ container }) => !container), ...sorted.filter(({ container }) => container)];
};

/** In small letters, the schema and the name of the table that keeps its old rows. */
export const getHistoryPath = ({ historyTable }: Entity): readonly string[] =>
  splitPath(trimmedText(historyTable).toLowerCase());

/** Each behind those among them that it needs, and otherwise in the given order. A circle is cut where it closes. */
export const sortByDependencies = <Item>(
  items: readonly Item[],
  getNeeded: (item: Item) => readonly (Item | undefined)[],
): readonly Item[] => {
  const unvisited = new Set(items);
  const sorted: Item[] = [];
  // A chain of tables may be longer than the call stack is deep.
  const way: { readonly item: Item; readonly needed: Iterator<Item | undefined> }[] = [];
  const enter = (item: Item | undefined): void => {
    if (item !== undefined && unvisited.delete(item)) way.push({ item, needed: getNeeded(item).values() });
  };

  for (const item of items) {
    enter(item);
    for (let step = way.at(-1); step; step = way.at(-1)) {
      const next = step.needed.next();
      if (!next.done) enter(next.value);
      else {
        sorted.push(step.item);
        way.pop();
      }
    }
  }
  return sorted;
};

/** Names with those of what they lie in, to be compared: databases tell none apart by their case alone. */
export const toNameKey = (...names: readonly string[]): string => JSON.stringify(names).toLowerCase();

export interface Renaming<Item> {
  readonly item: Item;
  /** What it is called meanwhile, because another one gets its name first. */
  readonly interimName: string | undefined;
  /** Its new name is free only once something is deleted. */
  readonly needsDrop: boolean;
}

/**
 * Things of one place that get other names. Each waits until the name is free that it is to have. Where they hand their
 * names round, one gives its own up beforehand.
 */
export const sortByNames = <Item extends object>(
  items: readonly Item[],
  getNames: (item: Item) => Partial<Versions<string>>,
  /** The names of what is to be deleted. */
  dropped: readonly string[],
): readonly Renaming<Item>[] => {
  const holders = new Map(items.map((item) => [getNames(item).old, item]));
  const findHolder = (item: Item): Item | undefined => {
    const name = getNames(item).new;
    const holder = name === undefined ? undefined : holders.get(name);
    return holder === item ? undefined : holder;
  };
  const sorted = sortByDependencies(items, (item) => [findHolder(item)]);
  const places = new Map(sorted.map((item, place) => [item, place]));
  const inTheWay = new Set(
    sorted.flatMap((item, place) => {
      const holder = findHolder(item);
      return holder && (places.get(holder) ?? 0) > place ? [holder] : [];
    }),
  );
  const held = new Set(dropped);
  return sorted.map((item, place) => {
    const { old, new: name = '' } = getNames(item);
    const needsDrop = name !== old && held.has(name);
    if (needsDrop && old !== undefined) held.add(old);
    return { item, needsDrop, interimName: inTheWay.has(item) ? `renamed_${place}` : undefined };
  });
};
