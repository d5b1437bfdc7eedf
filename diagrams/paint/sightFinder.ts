import type { Rectangle } from '../../model/layout.ts';
import { enlarge, isInside } from '../geometry/rectangles.ts';
import type { Grid } from '../scene/grid.ts';
import { getSight } from '../view.ts';
import type { Sheet } from './pen.ts';

/** The distance by which marks, names and shadows exceed their items. */
const reach = 60;

/** Creates a function that finds the items of an area, for diagrams that are painted in pages or tiles. */
export const createSightFinder = <Item>(
  items: readonly Item[],
  grid: Grid<Item>,
  whole: Rectangle | undefined,
): ((sheet: Sheet) => readonly Item[]) => {
  let isFilled = false;
  return ({ view, size }) => {
    const sight = enlarge(getSight(view, size), reach);
    // If the whole diagram is painted at once, no search is needed.
    if (!whole || isInside(whole, sight)) return items;
    if (!isFilled) grid.update(items);
    isFilled = true;
    return grid.find(sight);
  };
};
