/*
 * Sorts the rectangles by their left edges, so that each is compared only with those that start
 * before it ends.
 */
import { intersects } from '../diagrams/geometry/rectangles.ts';
import type { Rectangle } from '../model/layout.ts';

/** Counts the pairs of rectangles that overlap. */
export const countOverlaps = (rectangles: readonly Rectangle[]): number => {
  const sorted = rectangles.toSorted((one, other) => one.x - other.x);
  let count = 0;
  for (const [place, one] of sorted.entries()) {
    for (let next = place + 1; next < sorted.length; next += 1) {
      const other = sorted[next];
      // All later ones start at least as far right.
      if (!other || other.x >= one.x + one.width) break;
      if (intersects(one, other)) count += 1;
    }
  }

  return count;
};
