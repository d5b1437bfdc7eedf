import type { Point, Rectangle, Size } from '../../model/layout.ts';
import { getBoundaries, intersects } from './rectangles.ts';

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
 * Places that extend the whole count as farther away. Otherwise, boxes that are added one by one would form a long row,
 * since the view follows them.
 */
const costOfGrowth = 2;

const getExtent = ({ width, height }: Size): number => Math.max(width, costOfGoingDown * height);

/**
 * Finds places for the upper left corner of an area where it covers nothing, the nearest first. There is always one.
 */
export function* findFreePlaces({ size, obstacles, near, gap }: PlacesRequest): Generator<Point> {
  const isTaken = createCoverTest(obstacles);
  const whole = getBoundaries(obstacles);
  const getGrowth = ({ x, y }: Point): number =>
    whole ? getExtent(getBoundaries([whole, { ...size, x, y }]) ?? whole) - getExtent(whole) : 0;
  const getCost = (place: Point): number =>
    Math.abs(place.x - near.x) + costOfGoingDown * Math.abs(place.y - near.y) + costOfGrowth * getGrowth(place);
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

  const places = [near, ...corners].map((place) => ({ place, cost: getCost(place) }));
  for (const { place } of places.toSorted((one, other) => one.cost - other.cost)) {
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
