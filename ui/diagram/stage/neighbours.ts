import { getCentre } from '../../../diagrams/geometry/rectangles.ts';
import type { Point, Rectangle } from '../../../model/layout.ts';

export type Direction = 'left' | 'right' | 'up' | 'down';

export const directions: Readonly<Record<string, Direction>> = {
  ArrowLeft: 'left',
  ArrowRight: 'right',
  ArrowUp: 'up',
  ArrowDown: 'down',
};

const step = 10;

/** How far a key moves something. */
export const steps: Readonly<Record<Direction, Point>> = {
  left: { x: -step, y: 0 },
  right: { x: step, y: 0 },
  up: { x: 0, y: -step },
  down: { x: 0, y: step },
};

/** The next box in a direction: near, and rather straight ahead than aside. One below is not to the right. */
export const findNeighbour = <Box extends Rectangle & { readonly id: string }>(
  boxes: readonly Box[],
  from: Box,
  direction: Direction,
): Box | undefined => {
  const start = getCentre(from);
  let best: Box | undefined;
  let least = Infinity;
  for (const box of boxes) {
    const { x, y } = getCentre(box);
    const dx = x - start.x;
    const dy = y - start.y;
    const [ahead, aside] = {
      left: [-dx, Math.abs(dy)],
      right: [dx, Math.abs(dy)],
      up: [-dy, Math.abs(dx)],
      down: [dy, Math.abs(dx)],
    }[direction] as [number, number];
    const distance = ahead + 2 * aside;
    if (box.id !== from.id && 4 * ahead > aside && distance < least) {
      best = box;
      least = distance;
    }
  }

  return best;
};
