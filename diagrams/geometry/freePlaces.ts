import type { Point, Rectangle, Size } from '../../model/layout.ts';
import { intersects } from './rectangles.ts';

interface PlacesRequest {
  readonly size: Size;
  readonly obstacles: readonly Rectangle[];
  readonly near: Point;
  /** Between the new area and those that are there. */
  readonly gap: number;
}

/** Screens are wide. */
const costOfGoingDown = 1.5;

/** Places for the upper left corner of an area where it covers nothing, the nearest first. There is always one. */
export function* findFreePlaces({ size, obstacles, near, gap }: PlacesRequest): Generator<Point> {
  const isTaken = createCoverTest(obstacles);
  const getCost = ({ x, y }: Point): number => Math.abs(x - near.x) + costOfGoingDown * Math.abs(y - near.y);
  const corners = obstacles.flatMap(({ x, y, width, height }) => {
    const right = x + width + gap;
    const below = y + height + gap;
    return [
      { x: right, y },
      { x, y: below },
      { x: right, y: near.y },
      { x: near.x, y: below },
    ];
  });
  // A place that is a little tighter than a new one would be is free all the same.
  const room = gap / 2;

  for (const place of [near, ...corners].toSorted((one, other) => getCost(one) - getCost(other))) {
    const area = { x: place.x - room, y: place.y - room, width: size.width + gap, height: size.height + gap };
    if (!isTaken(area)) yield place;
  }
}

const stripWidth = 1000;

/** Thousands of corners are tried among thousands of boxes: each only against those in its strips. */
const createCoverTest = (obstacles: readonly Rectangle[]): ((area: Rectangle) => boolean) => {
  const wide = obstacles.filter(({ width }) => width > stripWidth);
  const narrow = obstacles.filter(({ width }) => width <= stripWidth);
  const strips = [...Map.groupBy(narrow, ({ x }) => Math.floor(x / stripWidth) * stripWidth)];

  return (area) => {
    const covers = (obstacle: Rectangle): boolean => intersects(area, obstacle);
    const isNear = (left: number): boolean => left < area.x + area.width && left + 2 * stripWidth > area.x;
    return wide.some(covers) || strips.some(([left, inStrip]) => isNear(left) && inStrip.some(covers));
  };
};
