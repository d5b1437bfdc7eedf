import type { Point, Rectangle, Side } from '../../model/layout.ts';
import { straighten } from './cleanPath.ts';
import { getSections, isHorizontalSide, minSectionLength, type Path, type UIRelationship } from './line.ts';
import { enlarge, getBoundaries, getPointBoundaries, intersects } from './rectangles.ts';
import { getLane } from './routes.ts';

/**
 * Routes around boxes. A line that runs under a box would seem to end there, so it goes around the box if there is a
 * way nearby.
 */

type Line = Pick<UIRelationship, 'start' | 'end' | 'path'>;

/** Finds at least all boxes that touch an area. */
export type FindBoxes = (area: Rectangle) => readonly Rectangle[];

const reach = 400;
const longestSide = 4000;
/** With more boxes than this, searching for the shortest way takes long and is rarely successful. */
const mostBoxes = 40;

/** Returns the area in which boxes affect a line's route. Undefined for very long lines. */
export const getSurroundings = ({ start, end }: Pick<Line, 'start' | 'end'>): Rectangle | undefined => {
  const area = getBoundaries([start, end]);
  return area && Math.max(area.width, area.height) <= longestSide ? enlarge(area, reach) : undefined;
};

/** Returns the usual path of a line if it is free, or if there is no other way. */
export const routeAroundBoxes = ({ path, start, end }: Line, findBoxes: FindBoxes): Path => {
  const area = getSurroundings({ start, end });
  const from = path[0];
  const to = path.at(-1);
  const isUpright = isHorizontalSide(start.side);
  if (!area || !from || !to || isHorizontalSide(end.side) !== isUpright || !isBlocked(path, findBoxes)) return path;

  const boxes = findBoxes(area).filter((box) => intersects(box, area));
  const others = { out: getDirection(start.side), back: getDirection(end.side), room: getLane(start) - 10 };
  // Ways are only searched from left to right. For vertical ones, the coordinates are swapped before and after.
  const way = isUpright
    ? findWay({ ...others, from: swapAxes(from), to: swapAxes(to), boxes: boxes.map(swapAxesOfBox) })?.map(swapAxes)
    : findWay({ ...others, from, to, boxes });
  return way ?? path;
};

const isBlocked = (path: Path, findBoxes: FindBoxes): boolean =>
  getSections(path).some((section) => {
    const area = getPointBoundaries(section);
    return area && findBoxes(area).some((box) => isNearer(box, area, touching));
  });

/** A line may touch the edges of boxes, especially those of its own. */
const touching = -1;

const isNearer = (box: Rectangle, section: Rectangle, distance: number): boolean =>
  section.x < box.x + box.width + distance &&
  section.x + section.width > box.x - distance &&
  section.y < box.y + box.height + distance &&
  section.y + section.height > box.y - distance;

const getDirection = (side: Side): 1 | -1 => (side === 'right' || side === 'bottom' ? 1 : -1);
const swapAxes = ({ x, y }: Point): Point => ({ x: y, y: x });
const swapAxesOfBox = ({ x, y, width, height }: Rectangle): Rectangle => ({ x: y, y: x, width: height, height: width });

interface WayRequest {
  readonly from: Point;
  readonly to: Point;
  /** Whether the line leaves its first box, and reaches the other, on the right (1) or the left (-1). */
  readonly out: 1 | -1;
  readonly back: 1 | -1;
  readonly boxes: readonly Rectangle[];
  /** The distance between a box and a line beside it. It differs for lines of different fields. */
  readonly room: number;
}

const leastDistance = 6;

type IsFree = (one: Point, other: Point, distance?: number) => boolean;

/** Finds the shortest free way through the gaps between boxes. */
const findWay = (request: WayRequest): Path | undefined => {
  const isFree: IsFree = (one, other, distance = leastDistance) => {
    const x = Math.min(one.x, other.x);
    const y = Math.min(one.y, other.y);
    const section = { x, y, width: Math.abs(one.x - other.x), height: Math.abs(one.y - other.y) };
    return !request.boxes.some((box) => isNearer(box, section, distance));
  };
  const canLeave = (point: Point, x: number): boolean => isFree(point, { x, y: point.y }, touching);
  const shortest =
    request.boxes.length <= mostBoxes && findShortestWay(request, findPassages(request, canLeave), isFree);

  return shortest || findWayInSteps(request, isFree);
};

/**
 * Finds a way with a vertical section, a horizontal one, and another vertical one. Often one vertical section is
 * enough.
 */
const findShortestWay = ({ from, to }: WayRequest, passages: Passages, isFree: IsFree): Path | undefined => {
  const { firsts, lasts, levels } = passages;
  const getBreadth = (first: number, last: number): number =>
    Math.abs(first - from.x) + Math.abs(last - first) + Math.abs(to.x - last);
  let [best, least]: [Path | undefined, number] = [undefined, Infinity];

  if (from.y !== to.y) {
    for (const x of firsts) {
      const turn = { x, y: from.y };
      const end = { x, y: to.y };
      const cost = getBreadth(x, x) + Math.abs(to.y - from.y);
      if (cost < least && lasts.includes(x) && isFree(turn, end)) [best, least] = [[from, turn, end, to], cost];
    }
  }
  for (const first of firsts.slice(0, lanesToTry)) {
    for (const last of lasts.slice(0, lanesToTry)) {
      if (first === last) continue;
      const breadth = getBreadth(first, last) + costOfTurn;
      // The first levels need the shortest vertical sections.
      for (const y of levels) {
        const cost = breadth + Math.abs(y - from.y) + Math.abs(y - to.y);
        if (cost >= least) break;
        const turns = [
          { x: first, y: from.y },
          { x: first, y },
          { x: last, y },
          { x: last, y: to.y },
        ] as const;
        const [one, two, three, four] = turns;
        if (isFree(one, two) && isFree(two, three) && isFree(three, four)) [best, least] = [[from, ...turns, to], cost];
      }
    }
  }
  return best;
};

/**
 * Finds a way past many columns of boxes with gaps at different levels. The line continues until it meets a box, passes
 * through the nearest gap above or below it, and continues from there.
 */
const findWayInSteps = (request: WayRequest, isFree: IsFree): Path | undefined => {
  const { from, to, out, back } = request;
  const first = from.x + out * minSectionLength;
  const last = to.x + back * minSectionLength;
  if (!isFree(from, { x: first, y: from.y }, touching) || !isFree(to, { x: last, y: to.y }, touching)) return undefined;

  const way = [from];
  let place: Point = { x: first, y: from.y };
  for (let count = 0; count < mostSteps; count += 1) {
    const blocking = findBlocking(request, place, last);
    if (!blocking) {
      const turn = { x: last, y: place.y };
      const end = { x: last, y: to.y };
      return isFree(turn, end) ? straighten([...way, turn, end, to]) : undefined;
    }
    const next = findGap(request, { place, blocking, last }, isFree);
    if (!next) return undefined;
    way.push({ x: next.x, y: place.y }, next);
    place = next;
  }
  return undefined;
};

const mostSteps = 12;

/** Finds the first box that blocks the line on its level. */
const findBlocking = ({ boxes }: Pick<WayRequest, 'boxes'>, { x, y }: Point, end: number): Rectangle | undefined => {
  const section = { x: Math.min(x, end), y, width: Math.abs(end - x), height: 0 };
  const getDistance = (box: Rectangle): number => (x < end ? box.x - x : x - box.x - box.width);
  return boxes
    .filter((box) => isNearer(box, section, leastDistance))
    .toSorted((one, other) => getDistance(one) - getDistance(other) || one.y - other.y)[0];
};

interface Obstacle {
  readonly place: Point;
  readonly blocking: Rectangle;
  /** The end of the line on this level. */
  readonly last: number;
}

/**
 * Finds the place where a line turns before a box, and the level on which it passes that box and others close to it.
 */
const findGap = ({ boxes, room, from, to }: WayRequest, obstacle: Obstacle, isFree: IsFree): Point | undefined => {
  const { place, blocking, last } = obstacle;
  const left = blocking.x - room;
  const right = blocking.x + blocking.width + room;
  const [x, end] =
    place.x < last
      ? [Math.max(place.x, left), Math.min(right, last)]
      : [Math.min(place.x, right), Math.max(left, last)];
  const findLevel = (side: 1 | -1): number | undefined => {
    let box = blocking;
    for (let count = 0; count < mostBoxesInRow; count += 1) {
      const edge = side > 0 ? box.y + box.height : box.y;
      for (const distance of [room, narrowRoom]) {
        const y = edge + side * distance;
        const other = findBlocking({ boxes }, { x, y }, end);
        if (!other) return y;
        box = other;
      }
    }
    return undefined;
  };
  const getClimb = (y: number): number => Math.abs(y - place.y) + Math.abs(y - to.y);
  const [y] = ([-1, 1] as const)
    .flatMap((side) => findLevel(side) ?? [])
    .filter((level) => isNear(level, from.y, to.y) && isFree({ x, y: place.y }, { x, y: level }))
    .toSorted((one, other) => getClimb(one) - getClimb(other));

  return y === undefined ? undefined : { x, y };
};

const mostBoxesInRow = 8;
/** The distance in the gaps of an arranged column, which are no wider. */
const narrowRoom = 14;

/** Whether the value is within the searched area. Boxes outside of it aren't known. */
const isNear = (value: number, one: number, other: number): boolean =>
  value > Math.min(one, other) - reach && value < Math.max(one, other) + reach;

/** The additional length that a way with one turn less may have. */
const costOfTurn = 120;
const lanesToTry = 6;
const levelsToTry = 60;

/**
 * The places where a line can run vertically, also directly after its start and before its end, and the levels where it
 * can run horizontally.
 */
interface Passages {
  readonly firsts: readonly number[];
  readonly lasts: readonly number[];
  readonly levels: readonly number[];
}

const findPassages = (
  { from, to, out, back, boxes, room }: WayRequest,
  canLeave: (point: Point, x: number) => boolean,
): Passages => {
  const findFirstLane = (point: Point, direction: 1 | -1): number => {
    const usual = point.x + direction * (minSectionLength + room / 2);
    const isClear = canLeave(point, usual + direction * leastDistance);
    return isClear ? usual : point.x + direction * minSectionLength;
  };
  const lanes = new Set([
    findFirstLane(from, out),
    findFirstLane(to, back),
    ...boxes.flatMap(({ x, width }) => [x - room, x + width + room]),
  ]);
  const findLanes = (point: Point, direction: 1 | -1): readonly number[] =>
    [...lanes]
      .filter((x) => isNear(x, from.x, to.x) && direction * (x - point.x) >= minSectionLength && canLeave(point, x))
      .toSorted((one, other) => direction * (one - other));
  const getClimb = (y: number): number => Math.abs(y - from.y) + Math.abs(y - to.y);
  const getStep = (y: number): number => Math.abs(y - from.y);
  const levels = [...new Set(boxes.flatMap(({ y, height }) => [y - room, y + height + room]))]
    .filter(
      (y) => isNear(y, from.y, to.y) && Math.min(Math.abs(y - from.y), Math.abs(y - to.y)) >= minSectionLength / 2,
    )
    // Levels with the same height difference need an order that doesn't depend on that of the boxes, which changes
    // while one is dragged.
    .toSorted((one, other) => getClimb(one) - getClimb(other) || getStep(one) - getStep(other) || one - other)
    .slice(0, levelsToTry);
  return { firsts: findLanes(from, out), lasts: findLanes(to, back), levels };
};
