import type { Rectangle } from '../../model/layout.ts';
import { enlarge, isInside } from '../geometry/rectangles.ts';
import type { Grid } from '../scene/grid.ts';
import { getSight } from '../view.ts';
import type { Sheet } from './pen.ts';

/** Marks, names and shadows reach beyond their items. */
const reach = 60;

/** For a diagram that is painted page by page, or tile by tile: each costs only what is on it. */
export const createSightFinder = <Item>(
  items: readonly Item[],
  grid: Grid<Item>,
  whole: Rectangle | undefined,
): ((sheet: Sheet) => readonly Item[]) => {
  let isFilled = false;
  return ({ view, size }) => {
    const sight = enlarge(getSight(view, size), reach);
    // A diagram that is painted at once needs no grid.
    if (!whole || isInside(whole, sight)) return items;
    if (!isFilled) grid.update(items);
    isFilled = true;
    return grid.find(sight);
  };
};
