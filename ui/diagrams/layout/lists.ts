import type { Id } from '../../../model/ids.ts';
import type { DiagramViewLayout, ErdLayout } from './record.ts';

interface Identified {
  readonly id: Id;
}

/**
 * Lays changes over the items that they name.
 * @returns the same list when nothing differs afterwards, so that whatever was made from it stays valid
 */
export const mergeById = <Item extends Identified>(
  list: readonly Item[],
  changes: ReadonlyMap<Id, Partial<Item>>,
): readonly Item[] => {
  let isChanged = false;
  const result = list.map((item) => {
    const merged = mergeInto(item, changes.get(item.id));
    if (merged !== item) isChanged = true;
    return merged;
  });

  return isChanged ? result : list;
};

const mergeInto = <Item extends object>(item: Item, change: Partial<Item> | undefined): Item => {
  if (!change) return item;
  const isSame = (Object.keys(change) as (keyof Item)[]).every((key) => item[key] === change[key]);

  return isSame ? item : { ...item, ...change };
};

export const hasId = (list: readonly Identified[] | undefined, id: Id): boolean =>
  list?.some((item) => item.id === id) ?? false;

/** @returns the same list when no item goes */
export const without = <Item>(list: readonly Item[], isGone: (item: Item) => boolean): readonly Item[] => {
  const rest = list.filter((item) => !isGone(item));
  return rest.length === list.length ? list : rest;
};

/** Lays changed members over a record, and returns the record itself when all of them are what it has. */
export const withChanges = <Item extends object>(item: Item, change: Partial<Item>): Item => mergeInto(item, change);

export const findDiagramView = (layout: ErdLayout, diagramId: Id | undefined): DiagramViewLayout | undefined =>
  layout.diagramViews?.find(({ id }) => id === diagramId);

export const changeDiagramView = (
  layout: ErdLayout,
  diagramId: Id,
  change: (view: DiagramViewLayout) => DiagramViewLayout,
): ErdLayout => {
  const view = findDiagramView(layout, diagramId);
  if (!view) return layout;

  const changed = change(view);
  if (changed === view) return layout;

  return { ...layout, diagramViews: layout.diagramViews?.map((each) => (each === view ? changed : each)) };
};
