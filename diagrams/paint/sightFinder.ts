import { enlarge } from '../geometry/rectangles.ts';
import type { Grid } from '../scene/grid.ts';
import { getSight } from '../view.ts';
import type { Sheet } from './pen.ts';

/** Marks, names and shadows reach beyond their items. */
const reach = 60;

/** For a diagram that is painted page by page, or tile by tile: each costs only what is on it. */
export const createSightFinder = <Item>(
  items: readonly Item[],
  grid: Grid<Item>,
): ((sheet: Sheet) => readonly Item[]) => {
  grid.update(items);
  return ({ view, size }) => grid.find(enlarge(getSight(view, size), reach));
};
