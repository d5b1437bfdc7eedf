/*
 * Chooses the box that a step in one direction leads to, judging boxes by their centres alone;
 * without a box on that side the result is undefined.
 */
import { getCentre } from '../../../diagrams/geometry/rectangles.ts';
import type { SceneBox } from '../../../diagrams/scene/sceneItems.ts';

export type Direction = 'left' | 'right' | 'up' | 'down';

/** The next box in a direction: near, and rather straight ahead than aside. */
export const findNeighbour = (
  boxes: readonly SceneBox[],
  from: SceneBox,
  direction: Direction,
): SceneBox | undefined => {
  const start = getCentre(from);
  let best: SceneBox | undefined;
  let least = Infinity;
  for (const box of boxes) {
    const { x, y } = getCentre(box);
    const [dx, dy] = [x - start.x, y - start.y];
    const [ahead, aside] = {
      left: [-dx, Math.abs(dy)],
      right: [dx, Math.abs(dy)],
      up: [-dy, Math.abs(dx)],
      down: [dy, Math.abs(dx)],
    }[direction] as [number, number];
    // Aside counts double: 100 ahead and 30 aside makes 160, so a box 150 straight ahead wins.
    const distance = ahead + 2 * aside;
    // Boxes level with the start or behind it drop out; on a tie the earlier one stays.
    if (box.id !== from.id && ahead > 0 && distance < least) {
      best = box;
      least = distance;
    }
  }

  return best;
};
