import type { Point, Rectangle, Size } from '../../model/layout.ts';
import { intersects } from './rectangles.ts';

interface PlacesRequest {
  readonly size: Size;
  readonly obstacles: readonly Rectangle[];
  readonly near: Point;
  /** The distance between the new area and the others. */
  readonly gap: number;
}

/** Going down costs more, since screens are wide. */
const costOfGoingDown = 1.5;

/**
 * Finds places for the upper left corner of an area where it covers nothing, the nearest first. There is always one.
 */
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
  // Places with a slightly smaller distance also count as free.
  const room = gap / 2;

  for (const place of [near, ...corners].toSorted((one, other) => getCost(one) - getCost(other))) {
    const area = { x: place.x - room, y: place.y - room, width: size.width + gap, height: size.height + gap };
    if (!isTaken(area)) yield place;
  }
}

const stripWidth = 1000;

/**
 * Creates a test whether a place is covered. Thousands of places are compared with thousands of boxes, so each is only
 * compared with boxes in the same strips.
 */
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
