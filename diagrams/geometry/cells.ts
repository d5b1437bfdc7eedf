import type { Rectangle } from '../../model/layout.ts';

const cellSize = 1024;

/** The largest number of cells in a direction, since a damaged file may contain boxes of any size. */
const mostSteps = 200;
const farthest = 1e9;

/** Returns the first and the last cell of an interval, for cells of this size. */
export const getCellRange = (from: number, to: number, room: number): readonly [number, number] => {
  const first = getCell(from, room);
  return [first, Math.max(first, Math.min(first + mostSteps, Math.floor(to / room)))];
};

const getCell = (place: number, room: number): number =>
  Math.floor(Math.max(-farthest, Math.min(farthest, place)) / room);

interface CellIndex<Item> {
  readonly add: (item: Item) => void;
  /** Finds items that may touch an area, without checking all of them. */
  readonly find: (area: Rectangle) => readonly Item[];
}

export const createCellIndex = <Item extends Rectangle>(): CellIndex<Item> => {
  const cells = new Map<number, Item[]>();
  const add = (item: Item): void => {
    for (const cell of listCells(item)) {
      const found = cells.get(cell);
      if (found) found.push(item);
      else cells.set(cell, [item]);
    }
  };
  const find = ({ x, y, width, height }: Rectangle): readonly Item[] => {
    const [left, right] = getCellRange(x, x + width, cellSize);
    const [top, bottom] = getCellRange(y, y + height, cellSize);
    if (left === right && top === bottom) return cells.get(nameCell(left, top)) ?? [];
    const found: Item[] = [];
    for (let column = left; column <= right; column += 1) {
      for (let row = top; row <= bottom; row += 1) {
        for (const item of cells.get(nameCell(column, row)) ?? []) {
          // An item is in several cells, and counts in the first one of the area.
          const isFirst =
            (column === left || getCell(item.x, cellSize) === column) &&
            (row === top || getCell(item.y, cellSize) === row);
          if (isFirst) found.push(item);
        }
      }
    }
    return found;
  };
  return { add, find };
};

/** Sorts items into cells, so that those near an area can be found without checking all of them. */
export const indexByCell = <Item extends Rectangle>(items: readonly Item[]): ((area: Rectangle) => readonly Item[]) => {
  const { add, find } = createCellIndex<Item>();
  for (const item of items) add(item);
  return find;
};

const nameCell = (column: number, row: number): number => column * 2 ** 24 + row;

const listCells = ({ x, y, width, height }: Rectangle): readonly number[] => {
  const [left, right] = getCellRange(x, x + width, cellSize);
  const [top, bottom] = getCellRange(y, y + height, cellSize);
  const cells: number[] = [];
  for (let column = left; column <= right; column += 1) {
    for (let row = top; row <= bottom; row += 1) cells.push(nameCell(column, row));
  }
  return cells;
};
