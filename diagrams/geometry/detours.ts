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

/** How far from both ends a way may lead. */
const reach = 400;
/** In a larger area, or with more boxes, searching for the shortest way takes long and is rarely successful. */
const longestSide = 2400;
const mostBoxes = 40;

/** Returns the usual path of a line if it is free, or if there is no other way. */
export const routeAroundBoxes = ({ path, start, end }: Line, findBoxes: FindBoxes): Path => {
  const ends = getBoundaries([start, end]);
  const from = path[0];
  const to = path.at(-1);
  const isUpright = isHorizontalSide(start.side);
  if (!ends || !from || !to || isHorizontalSide(end.side) !== isUpright || !isBlocked(path, findBoxes)) return path;

  const request = {
    from,
    to,
    out: getDirection(start.side),
    back: getDirection(end.side),
    findBoxes,
    area: enlarge(ends, reach),
  };
  const distances = [{ stub: minSectionLength, room: getLane(start) - 26 }, ...tightDistances];
  for (const distance of distances) {
    // Ways are only searched from left to right. For vertical ones, the coordinates are swapped before and after.
    const way = isUpright
      ? findWay(swapRequest({ ...request, ...distance }))?.map(swapAxes)
      : findWay({ ...request, ...distance });
    if (way) return way;
  }
  return path;
};

/** For gaps that a person has made narrow: better a line that turns close to its box than one under another box. */
const tightDistances = [
  { stub: 14, room: 11 },
  { stub: 8, room: 8 },
] as const;

const swapRequest = <Request extends WayRequest>(request: Request): Request => ({
  ...request,
  from: swapAxes(request.from),
  to: swapAxes(request.to),
  area: swapAxesOfBox(request.area),
  findBoxes: (area) => request.findBoxes(swapAxesOfBox(area)).map(swapAxesOfBox),
});

const isBlocked = (path: Path, findBoxes: FindBoxes): boolean =>
  getSections(leaveEnds(path)).some((section) => {
    const area = getPointBoundaries(section);
    return area && findBoxes(enlarge(area, leastGap)).some((box) => isNearer(box, area, leastGap));
  });

/** Closer to a box, a line would seem to end there. */
const leastGap = 2;

/** Shortens a path a little, since it touches the boxes at its ends. */
const leaveEnds = (path: Path): Path => {
  const shorten = ([end, next, ...others]: Path): Path =>
    end && next ? [stepTowards(end, next), next, ...others] : path;
  return shorten(shorten(path).toReversed()).toReversed();
};

const stepTowards = ({ x, y }: Point, to: Point): Point => ({
  x: x + Math.sign(to.x - x) * (leastGap + 1),
  y: y + Math.sign(to.y - y) * (leastGap + 1),
});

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
  readonly findBoxes: FindBoxes;
  /** The area in which a way is searched. */
  readonly area: Rectangle;
  /** The distance between a box and a line beside it. It differs for lines of different fields. */
  readonly room: number;
  /** How far the line runs at least before its first turn, and after its last one. */
  readonly stub: number;
}

const leastDistance = 6;

type IsFree = (one: Point, other: Point, distance?: number) => boolean;

/** Finds the shortest free way through the gaps between boxes. */
const findWay = (request: WayRequest): Path | undefined => {
  const isFree: IsFree = (one, other, distance = leastDistance) => {
    const x = Math.min(one.x, other.x);
    const y = Math.min(one.y, other.y);
    const section = { x, y, width: Math.abs(one.x - other.x), height: Math.abs(one.y - other.y) };
    return !request.findBoxes(enlarge(section, leastDistance)).some((box) => isNearer(box, section, distance));
  };
  const canLeave = (point: Point, x: number): boolean =>
    isFree(stepTowards(point, { x, y: point.y }), { x, y: point.y }, leastGap);
  const { area } = request;
  const boxes =
    Math.max(area.width, area.height) <= longestSide
      ? request.findBoxes(area).filter((box) => intersects(box, area))
      : undefined;
  const shortest =
    boxes && boxes.length <= mostBoxes && findShortestWay(request, findPassages(request, boxes, canLeave), isFree);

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
 * Finds a way past many boxes with gaps at different levels. The line continues until it meets a box, passes through the
 * nearest gap beside it, and continues from there: first as far as the other end in one direction, then in the other.
 */
const findWayInSteps = (request: WayRequest, isFree: IsFree): Path | undefined => {
  const { from, to, out, back, stub } = request;
  const first = { x: from.x + out * stub, y: from.y };
  const last = { x: to.x + back * stub, y: to.y };
  if (!isFree(stepTowards(from, first), first, leastGap) || !isFree(stepTowards(to, last), last, leastGap))
    return undefined;

  const swapped = swapRequest(request);
  const isSwappedFree: IsFree = (one, other, distance) => isFree(swapAxes(one), swapAxes(other), distance);
  const way = [from, first];
  for (let count = 0; count < mostTurns; count += 1) {
    const place = way.at(-1) ?? first;
    if (place.x === last.x && place.y === last.y) return straighten([...way, to]);
    const walked =
      count % 2 === 0
        ? walk(request, { place, last }, isFree)
        : walk(swapped, { place: swapAxes(place), last: swapAxes(last) }, isSwappedFree)?.map(swapAxes);
    if (!walked) return undefined;
    way.push(...walked);
  }
  return undefined;
};

/** How often a line may begin to go in the other direction. */
const mostTurns = 8;

/** Continues a line horizontally until it is above or below its end. */
const walk = (request: WayRequest, ends: Pick<Obstacle, 'place' | 'last'>, isFree: IsFree): Path | undefined => {
  const { last } = ends;
  const way: Point[] = [];
  let { place } = ends;
  for (let count = 0; count < mostSteps; count += 1) {
    const blocking = findBlocking(request, place, last.x);
    if (!blocking) return [...way, { x: last.x, y: place.y }];
    const next = findGap(request, { place, blocking, last }, isFree);
    if (!next) return undefined;
    way.push({ x: next.x, y: place.y }, next);
    place = next;
  }
  return undefined;
};

const mostSteps = 40;

/** Finds the first box that blocks the line on its level. Most are close, so a long line isn't searched at once. */
const findBlocking = (request: Pick<WayRequest, 'findBoxes'>, { x, y }: Point, end: number): Rectangle | undefined => {
  const stop = Math.max(x - farthestLook, Math.min(x + farthestLook, end));
  const section = { x: Math.min(x, stop), y, width: Math.abs(stop - x), height: 0 };
  const getDistance = (box: Rectangle): number => (x < end ? box.x - x : x - box.x - box.width);
  const [first] = request
    .findBoxes(enlarge(section, leastDistance))
    .filter((box) => isNearer(box, section, leastDistance))
    .toSorted((one, other) => getDistance(one) - getDistance(other) || one.y - other.y);
  return first || stop === end ? first : findBlocking(request, { x: stop, y }, end);
};

const farthestLook = 1000;

interface Obstacle {
  readonly place: Point;
  readonly blocking: Rectangle;
  /** The end of the line. */
  readonly last: Point;
}

/**
 * Finds the place where a line turns before a box, and the level on which it passes that box and others close to it.
 */
const findGap = ({ findBoxes, room, area }: WayRequest, obstacle: Obstacle, isFree: IsFree): Point | undefined => {
  const { place, blocking, last } = obstacle;
  const left = blocking.x - room;
  const right = blocking.x + blocking.width + room;
  const [x, end] =
    place.x < last.x
      ? [Math.max(place.x, left), Math.min(right, last.x)]
      : [Math.min(place.x, right), Math.max(left, last.x)];
  const findLevel = (side: 1 | -1): number | undefined => {
    let box = blocking;
    for (let count = 0; count < mostBoxesInRow; count += 1) {
      const edge = side > 0 ? box.y + box.height : box.y;
      for (const distance of [room, narrowRoom]) {
        const y = edge + side * distance;
        const other = findBlocking({ findBoxes }, { x, y }, end);
        if (!other) return y;
        box = other;
      }
    }
    return undefined;
  };
  const getClimb = (y: number): number => Math.abs(y - place.y) + Math.abs(y - last.y);
  const [y] = ([-1, 1] as const)
    .flatMap((side) => findLevel(side) ?? [])
    .filter((level) => level > area.y && level < area.y + area.height && isFree({ x, y: place.y }, { x, y: level }))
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
  { from, to, out, back, room, stub }: WayRequest,
  boxes: readonly Rectangle[],
  canLeave: (point: Point, x: number) => boolean,
): Passages => {
  const findFirstLane = (point: Point, direction: 1 | -1): number => {
    const usual = point.x + direction * (stub + room / 2);
    const isClear = canLeave(point, usual + direction * leastDistance);
    return isClear ? usual : point.x + direction * stub;
  };
  const lanes = new Set([
    findFirstLane(from, out),
    findFirstLane(to, back),
    ...boxes.flatMap(({ x, width }) => [x - room, x + width + room]),
  ]);
  const findLanes = (point: Point, direction: 1 | -1): readonly number[] =>
    [...lanes]
      .filter((x) => isNear(x, from.x, to.x) && direction * (x - point.x) >= stub && canLeave(point, x))
      .toSorted((one, other) => direction * (one - other));
  const getClimb = (y: number): number => Math.abs(y - from.y) + Math.abs(y - to.y);
  const getStep = (y: number): number => Math.abs(y - from.y);
  const levels = [...new Set(boxes.flatMap(({ y, height }) => [y - room, y + height + room]))]
    .filter((y) => isNear(y, from.y, to.y) && Math.min(Math.abs(y - from.y), Math.abs(y - to.y)) >= stub / 2)
    // Levels with the same height difference need an order that doesn't depend on that of the boxes, which changes
    // while one is dragged.
    .toSorted((one, other) => getClimb(one) - getClimb(other) || getStep(one) - getStep(other) || one - other)
    .slice(0, levelsToTry);
  return { firsts: findLanes(from, out), lasts: findLanes(to, back), levels };
};
