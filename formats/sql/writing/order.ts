import type { Versions } from '../../delta/delta.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import type { ChosenContainer } from '../../writing/writer.ts';
import { splitPath } from './expressions.ts';
import type { SchemaObject } from './sqlObjects.ts';
import { trimmedText } from './values.ts';

/**
 * Sorts containers so that each comes after those with the parents, the histories, the sequences and the types of its
 * tables. Objects without a container come first.
 */
export const sortContainersByRelationships = (
  containers: readonly ChosenContainer[],
  { relationships = [], definitions }: Model,
): readonly ChosenContainer[] => {
  const types = indexById(definitions?.properties);
  const containersByEntity = new Map<Id, ChosenContainer>();
  for (const chosen of containers) for (const { id } of chosen.entities) containersByEntity.set(id, chosen);
  const byChild = Map.groupBy(relationships, ({ childCollection = '' }) => containersByEntity.get(childCollection));
  const byName = new Map(
    containers.flatMap((chosen) => (chosen.container ? [[nameInSmallLetters(chosen.container), chosen] as const] : [])),
  );
  const byId = new Map(containers.map((chosen) => [chosen.container?.id, chosen]));
  const findHistoriesAndSequences = (chosen: ChosenContainer): readonly (ChosenContainer | undefined)[] =>
    chosen.entities
      .flatMap((entity) => [getHistoryPath(entity), ...getSequencePaths(entity)])
      .map((path) => byName.get(path.at(-2) ?? ''));
  const placed = sortByDependencies(containers, (chosen) => [
    ...findHistoriesAndSequences(chosen),
    ...(byChild.get(chosen) ?? []).map(({ parentCollection = '' }) => containersByEntity.get(parentCollection)),
    ...chosen.entities.flatMap(({ properties = [] }) =>
      properties.map(({ ref = '' }) => byId.get(types.get(ref)?.quorvelanMeta?.schemaOfType?.bucketId ?? '')),
    ),
  ]);
  // Foreign keys may lead in a circle, and can be added later.
  const sorted = sortByDependencies(placed, findHistoriesAndSequences);

  return [...sorted.filter(({ container }) => !container), ...sorted.filter(({ container }) => container)];
};

/** The schema and the name of the table with the old rows, in small letters. */
export const getHistoryPath = ({ historyTable }: Entity): readonly string[] =>
  splitPath(trimmedText(historyTable).toLowerCase());

/** The sequences that fill columns, in the same form. */
const getSequencePaths = ({ properties = [] }: Entity): readonly (readonly string[])[] =>
  properties.flatMap(({ default: value }) => {
    const [, behind, before] = (typeof value === 'string' && sequence.exec(value)) || [];
    return behind || before ? [splitPath((behind ?? before ?? '').toLowerCase())] : [];
  });

const sequence = /\bnext value for\s+([^\s()]+)|([^\s()]+)\.nextval\b/i;

/**
 * Sorts items so that each comes after those that it needs, and otherwise in the given order. Circles are cut where
 * they close.
 */
export const sortByDependencies = <Item>(
  items: readonly Item[],
  getNeeded: (item: Item) => readonly (Item | undefined)[],
): readonly Item[] => {
  const unvisited = new Set(items);
  const sorted: Item[] = [];
  // Without recursion, since a chain of tables may exhaust the stack.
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

export const nameFully = ({ schema, name }: Pick<SchemaObject, 'schema' | 'name'>): string =>
  [schema.name, name].filter(Boolean).join('.');

/** A key to compare names together with those of their schemas: databases don't tell names apart by case alone. */
export const toNameKey = (...names: readonly string[]): string => JSON.stringify(names).toLowerCase();

export const toObjectKey = ({ schema, name }: SchemaObject): string => toNameKey(schema.name, name);

export interface Renaming<Item> {
  readonly item: Item;
  /** A temporary name, if another item gets this one's name first. */
  readonly interimName: string | undefined;
  /** Whether its new name is only free once something is deleted. */
  readonly needsDrop: boolean;
}

/**
 * Sorts renamed items so that each new name is free in time. If names are passed on in a circle, one item gets a
 * temporary name first.
 */
export const sortByNames = <Item extends object>(
  items: readonly Item[],
  getNames: (item: Item) => Partial<Versions<string>>,
  /** The names of deleted items. */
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
  const written = JSON.stringify([items.map(getNames), dropped]);
  const makeUpName = (place: number): string =>
    written.includes(`renamed_${place}`) ? makeUpName(place + items.length) : `renamed_${place}`;
  return sorted.map((item, place) => {
    const { old, new: name = '' } = getNames(item);
    const needsDrop = name !== old && held.has(name);
    if (needsDrop && old !== undefined) held.add(old);
    return { item, needsDrop, interimName: inTheWay.has(item) ? makeUpName(place) : undefined };
  });
};
