import { atOnce, type Sliced } from '../../common/breathe.ts';
import { getSections } from '../geometry/line.ts';
import { enlarge, getBoundaries, getPointBoundaries, intersects, isInside } from '../geometry/rectangles.ts';
import type { Rectangle } from '../../model/layout.ts';
import { getItemBoundaries } from './scene.ts';
import type { SceneItem } from './sceneItems.ts';

/** The part of a diagram that has changed its look. */
export type Change = Rectangle | 'everything' | 'nothing';

export const joinChanges = (one: Change, other: Change): Change => {
  if (one === 'nothing' || other === 'everything') return other;
  if (other === 'nothing' || one === 'everything') return one;
  return getBoundaries([one, other]) ?? 'nothing';
};

/**
 * Finds the items in an area without checking all others. It is updated with each new scene, and only moves changed
 * items between its cells.
 */
export interface Grid<Item = SceneItem> {
  /** Replaces the items, and returns the area where they differ from the previous ones. */
  readonly update: (items: readonly Item[]) => Change;
  /** The same in slices, so that the window can respond in between. Nothing may use the grid until it is complete. */
  readonly updateInSlices: (items: readonly Item[]) => Sliced<Change>;
  /** Finds items, in the order in which they were given. */
  readonly find: (area: Rectangle) => readonly Item[];
  /** Returns approximately how many items `find` would return, which is much faster for thousands of them. */
  readonly count: (area: Rectangle) => number;
}

const cellSize = 800;

/** Items that touch more cells than this are stored in a single one, which is included in every search. */
const mostCells = 4096;
const wideCell = 'wide';

interface Entry<Item> {
  readonly item: Item;
  readonly area: Rectangle;
  readonly cells: readonly string[];
  order: number;
}

/** Creates the grid for a diagram of entities. A line is only stored in cells that its sections cross. */
export const createGrid = (): Grid =>
  createGridOf<SceneItem>(getItemBoundaries, (item) =>
    item.kind === 'line' && item.role !== 'superclass'
      ? getSections(item.path).flatMap((section) => getPointBoundaries(section) ?? [])
      : [getItemBoundaries(item)],
  );

/**
 * Creates a grid.
 * @param getParts for items that leave most of their area empty
 */
export const createGridOf = <Item>(
  getArea: (item: Item) => Rectangle,
  getParts = (item: Item): readonly Rectangle[] => [getArea(item)],
): Grid<Item> => {
  const getCells = (item: Item): readonly string[] => [...new Set(getParts(item).flatMap(getCellsOf))];
  const cells = new Map<string, Set<Entry<Item>>>();
  let entries: readonly Entry<Item>[] = [];
  let all: readonly Item[] = [];
  let covered: Rectangle | undefined;
  /** The number of items in all cells. Items in several cells are counted in each. */
  let held = 0;

  function* updateInSlices(items: readonly Item[]): Sliced<Change> {
    // After an edit, nearly all items have the same position in the list, so only the others must be searched.
    const displaced = new Map<Item, Entry<Item>>();
    for (const entry of entries) if (items[entry.order] !== entry.item) displaced.set(entry.item, entry);
    if (displaced.size === 0 && items.length === entries.length) return 'nothing';

    const changed: Rectangle[] = [];
    let lastOrder = -1;
    let isReordered = false;
    const next: Entry<Item>[] = [];
    for (const [order, item] of items.entries()) {
      const before = entries[order];
      const known = before?.item === item ? before : displaced.get(item);
      if (!known) {
        const added = add({ item, area: getArea(item), cells: getCells(item), order });
        changed.push(added.area);
        next.push(added);
        yield;
        continue;
      }
      displaced.delete(item);
      isReordered ||= known.order < lastOrder;
      lastOrder = known.order;
      known.order = order;
      next.push(known);
    }
    entries = next;
    for (const entry of displaced.values()) {
      remove(entry);
      changed.push(entry.area);
    }
    all = items;
    covered = getBoundaries(entries.map(({ area }) => area));
    // The order has changed, so overlapping items may look different everywhere.
    return isReordered ? 'everything' : (getBoundaries(changed) ?? 'nothing');
  }

  const add = (entry: Entry<Item>): Entry<Item> => {
    for (const key of entry.cells) {
      const cell = cells.get(key);
      if (cell) cell.add(entry);
      else cells.set(key, new Set([entry]));
    }
    held += entry.cells.length;

    return entry;
  };

  const remove = (entry: Entry<Item>): void => {
    for (const key of entry.cells) cells.get(key)?.delete(entry);
    held -= entry.cells.length;
  };

  const find: Grid<Item>['find'] = (area) => {
    if (covered && isInside(covered, area)) return all;

    const found = new Set<Entry<Item>>();
    const keys = countCells(area) > Math.min(cells.size, mostCells) ? cells.keys() : [wideCell, ...getCellsOf(area)];
    for (const key of keys) for (const entry of cells.get(key) ?? []) found.add(entry);

    return [...found]
      .filter(({ area: itemArea }) => touches(itemArea, area))
      .toSorted((one, other) => one.order - other.order)
      .map(({ item }) => item);
  };

  const count: Grid<Item>['count'] = (area) => {
    if (countCells(area) > Math.min(cells.size, mostCells)) return all.length;

    let found = 0;
    for (const key of getCellsOf(area)) found += cells.get(key)?.size ?? 0;
    return found === 0 ? 0 : (found * all.length) / held;
  };

  return { update: (items) => atOnce(updateInSlices(items)), updateInSlices, find, count };
};

/** Whether the areas touch. Lines may have no width or no height. */
const touches = (one: Rectangle, other: Rectangle): boolean => intersects(enlarge(one, 1), other);

const getRange = (start: number, length: number): readonly [number, number] => [
  Math.floor(start / cellSize),
  Math.floor((start + length) / cellSize),
];

const countCells = ({ width, height }: Rectangle): number =>
  (Math.ceil(width / cellSize) + 1) * (Math.ceil(height / cellSize) + 1);

const getCellsOf = ({ x, y, width, height }: Rectangle): readonly string[] => {
  if (countCells({ x, y, width, height }) > mostCells) return [wideCell];

  const [left, right] = getRange(x, width);
  const [top, bottom] = getRange(y, height);
  const keys: string[] = [];
  for (let column = left; column <= right; column += 1) {
    for (let row = top; row <= bottom; row += 1) keys.push(`${column} ${row}`);
  }

  return keys;
};
