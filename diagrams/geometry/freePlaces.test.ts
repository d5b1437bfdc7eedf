/*
 * Simulates a view that follows each newly placed box, and checks that the boxes together don't
 * become much wider than high.
 */
import { expect, test } from 'vitest';
import type { Rectangle } from '../../model/layout.ts';
import { findFreePlaces } from './freePlaces.ts';
import { getBoundaries } from './rectangles.ts';

test.each([410, 780, 1800])('boxes that are added one by one fill no long row in a pane of %i pixels', (pane) => {
  const obstacles: Rectangle[] = [];
  let left = 0;
  for (let count = 0; count < 16; count += 1) {
    const near = { x: left + 20, y: 20 };
    const [place = near] = findFreePlaces({ size: { width: 160, height: 32 }, obstacles, near, gap: 80 });
    // They get their fields before the next one comes, and are shown whole.
    obstacles.push({ ...place, width: 160, height: 80 + ((count * 5) % 9) * 18 });
    // Scrolls only as far as needed to show the box with a margin of 20. In a narrow pane, its
    // left edge wins.
    left = Math.min(place.x - 20, Math.max(left, place.x + 180 - pane));
  }
  const { width, height } = getBoundaries(obstacles)!;
  expect(width / height).toBeLessThan(2.2);
});
