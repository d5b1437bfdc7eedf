import type { Rectangle } from '../../model/layout.ts';

const cellSize = 1024;

/** A damaged file may give a box any size. */
const mostSteps = 200;

/** Finds those that may touch an area, without a look at all of them. */
export const indexByCell = <Item extends Rectangle>(items: readonly Item[]): ((area: Rectangle) => readonly Item[]) => {
  const cells = new Map<number, Item[]>();
  for (const item of items) {
    for (const cell of listCells(item)) {
      const found = cells.get(cell);
      if (found) found.push(item);
      else cells.set(cell, [item]);
    }
  }

  return (area) => {
    const [first, ...others] = listCells(area);
    const found = cells.get(first ?? 0) ?? [];
    return others.length === 0 ? found : [...new Set([found, ...others.map((cell) => cells.get(cell) ?? [])].flat())];
  };
};

const listCells = ({ x, y, width, height }: Rectangle): readonly number[] => {
  const [left, top] = [Math.floor(x / cellSize), Math.floor(y / cellSize)];
  const right = Math.min(Math.floor((x + width) / cellSize), left + mostSteps);
  const bottom = Math.min(Math.floor((y + height) / cellSize), top + mostSteps);
  const cells: number[] = [];
  for (let column = left; column <= right; column += 1) {
    for (let row = top; row <= bottom; row += 1) cells.push(column * 2 ** 24 + row);
  }
  return cells;
};
