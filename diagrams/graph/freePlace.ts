import type { Point, Rectangle } from '../../model/layout.ts';
import { enlarge, intersects } from '../geometry/rectangles.ts';

const step = 60;
const air = 20;
/** At a greater distance, people wouldn't find the item. */
const mostSteps = 20;

/**
 * Finds the nearest place to the right of an area or below it where it covers nothing. If there is none, its own place
 * is returned.
 */
export const findFreePlace = (area: Rectangle, taken: readonly Rectangle[]): Point => {
  const near = taken.filter((other) => intersects(other, enlarge(area, mostSteps * step + air)));
  for (let distance = 0; distance <= mostSteps; distance += 1) {
    for (let down = 0; down <= distance; down += 1) {
      const place = { x: area.x + (distance - down) * step, y: area.y + down * step };
      const wanted = enlarge({ ...area, ...place }, air);
      if (!near.some((other) => intersects(other, wanted))) return place;
    }
  }
  return { x: area.x, y: area.y };
};
