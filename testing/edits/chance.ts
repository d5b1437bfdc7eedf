import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import { getItemCategory } from '../../modelling/itemCategory.ts';
import { getItemByPath, isReference } from '../../modelling/navigation.ts';

/** The items from which a random edit can choose. */
export interface Chance {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** Returns an element of the list. If the list is empty, the edit is skipped. */
  readonly pick: <Item>(items: readonly Item[] | undefined) => Item;
  /** The fields that the tree shows, including those of definitions and of references. */
  readonly fields: readonly SelectedItem[];
  /** The items that contain fields: entities, views, the edges of a graph, blocks of definitions. */
  readonly holders: readonly SelectedItem[];
  /** Containers, entities, views and notes. */
  readonly objects: readonly SelectedItem[];
}

export class NothingToPick extends Error {}

/**
 * Lists the seeds of a test. To search for more faults, use others: FROM=500 SEEDS=100 vitest run testing/randomEdits
 */
export const listSeeds = (usualCount: number): readonly number[] =>
  Array.from(
    { length: Number(process.env['SEEDS'] ?? usualCount) },
    (_, index) => Number(process.env['FROM'] ?? 1) + index,
  );

/** Creates a function that makes the same choices for the same seed. It can begin after the first ones. */
export const createPicker = (seed: number, choicesBefore = 0): Chance['pick'] => {
  const next = (state: number): number => (state * 48271) % 2147483647;
  let state = seed * 7919;
  for (let choice = 0; choice < choicesBefore; choice += 1) state = next(state);
  return (items = []) => {
    if (items.length === 0) throw new NothingToPick();
    state = next(state);
    return items[Math.floor((state / 2147483647) * items.length)]!;
  };
};

export const createChance = (target: TargetConfigs, model: Model, pick: Chance['pick']): Chance => {
  const {
    buckets = [],
    collections = [],
    views = [],
    graphConnections = [],
    decorativeSymbols = [],
    definitions,
  } = model;
  const select = (path: IdPath): SelectedItem => {
    const category = getItemCategory(model, path);
    return { category: category === 'relationship' ? 'graphConnection' : category, path };
  };
  const holders = [
    // Most edits draw entities, so edges are offered more often.
    ...[...collections, ...views, ...Array<typeof graphConnections>(4).fill(graphConnections).flat()].flatMap(
      (item) => [isReference(item) ? [item.id, item.ref ?? ''] : [item.id]],
    ),
    ...collections.flatMap(({ id, ref, definitions: own }) => (own && !ref ? [[id, own.id]] : [])),
    ...(definitions ? [[model.id, definitions.id]] : []),
  ];

  // Most edits choose from one of these lists.
  return {
    target,
    model,
    pick,
    get holders() {
      return holders.map(select);
    },
    get fields() {
      return holders.flatMap((path) => listBelow(model, path)).map(select);
    },
    get objects() {
      return [...buckets, ...collections, ...views, ...decorativeSymbols].map(({ id }) => select([id]));
    },
  };
};

/** The path of a reference continues with the definition. A definition that contains itself is listed only once. */
const listBelow = (model: Model, path: IdPath): readonly IdPath[] =>
  (getItemByPath(model, path)?.properties ?? []).flatMap((field: TreeItem) => {
    const shown = isReference(field) ? [...path, field.id, field.ref ?? ''] : [...path, field.id];
    return path.includes(shown.at(-1)!) || path.length > 7 ? [shown] : [shown, ...listBelow(model, shown)];
  });
