import type { Point, Rectangle, Side } from '../../model/layout.ts';
import { getSections, isHorizontalSide, minSectionLength, type Path, type UIRelationship } from './line.ts';
import { enlarge, getBoundaries, getPointBoundaries, intersects } from './rectangles.ts';
import { getLane } from './routes.ts';

/** A line that ran under a box would seem to end there, so it goes around it where there is a way near by. */

type Line = Pick<UIRelationship, 'start' | 'end' | 'path'>;

/** Finds at least all boxes that touch an area. */
export type FindBoxes = (area: Rectangle) => readonly Rectangle[];

const reach = 400;
const longestSide = 4000;
/** Among more of them, the search takes long and seldom finds a way. */
const mostBoxes = 80;

/** Where boxes have a say in a line's route. There is no such area for a line that leads far away. */
export const getSurroundings = ({ start, end }: Pick<Line, 'start' | 'end'>): Rectangle | undefined => {
  const area = getBoundaries([start, end]);
  return area && Math.max(area.width, area.height) <= longestSide ? enlarge(area, reach) : undefined;
};

/** The usual path of a line if it is free, or if no other is. */
export const leadAroundBoxes = ({ path, start, end }: Line, findBoxes: FindBoxes): Path => {
  const area = getSurroundings({ start, end });
  const [from, to] = [path[0], path.at(-1)];
  const isUpright = isHorizontalSide(start.side);
  if (!area || !from || !to || isHorizontalSide(end.side) !== isUpright || !isBlocked(path, findBoxes)) return path;

  const boxes = findBoxes(area).filter((box) => intersects(box, area));
  if (boxes.length > mostBoxes) return path;

  const others = { out: getDirection(start.side), back: getDirection(end.side), room: getLane(start) - 10 };
  // Ways are looked for between left and right: one that leads up or down is tilted for that, and tilted back.
  const way = isUpright
    ? findWay({ ...others, from: tilt(from), to: tilt(to), boxes: boxes.map(tiltBox) })?.map(tilt)
    : findWay({ ...others, from, to, boxes });
  return way ?? path;
};

const isBlocked = (path: Path, findBoxes: FindBoxes): boolean =>
  getSections(path).some((section) => {
    const area = getPointBoundaries(section);
    return area && findBoxes(area).some((box) => isNearer(box, area, touching));
  });

/** A line may touch the edges of boxes, its own above all. */
const touching = -1;

const isNearer = (box: Rectangle, section: Rectangle, distance: number): boolean =>
  section.x < box.x + box.width + distance &&
  section.x + section.width > box.x - distance &&
  section.y < box.y + box.height + distance &&
  section.y + section.height > box.y - distance;

const getDirection = (side: Side): 1 | -1 => (side === 'right' || side === 'bottom' ? 1 : -1);
const tilt = ({ x, y }: Point): Point => ({ x: y, y: x });
const tiltBox = ({ x, y, width, height }: Rectangle): Rectangle => ({ x: y, y: x, width: height, height: width });

interface WayRequest {
  readonly from: Point;
  readonly to: Point;
  /** Whether the line leaves its first box, and comes to the other, on the right (1) or the left (-1). */
  readonly out: 1 | -1;
  readonly back: 1 | -1;
  readonly boxes: readonly Rectangle[];
  /** Between a box and a line that passes it. Lines of different fields keep different distances. */
  readonly room: number;
}

/** Up or down at `first`, level at `y`, and up or down again at `last`; one turn is spared where these are the same. */
interface Way {
  readonly first: number;
  readonly y: number;
  readonly last: number;
  readonly cost: number;
}

const leastDistance = 6;

type IsFree = (one: Point, other: Point, distance?: number) => boolean;

/** The shortest free way through the gaps between boxes. */
const findWay = (request: WayRequest): Path | undefined => {
  const { from, to, boxes } = request;
  const isFree: IsFree = (one, other, distance = leastDistance) => {
    const [x, y] = [Math.min(one.x, other.x), Math.min(one.y, other.y)];
    const section = { x, y, width: Math.abs(one.x - other.x), height: Math.abs(one.y - other.y) };
    return !boxes.some((box) => isNearer(box, section, distance));
  };
  const canLeave = (point: Point, x: number): boolean => isFree(point, { x, y: point.y }, touching);
  const streets = findStreets(request, canLeave);

  const way = listWays(request, streets)
    .toSorted((one, other) => one.cost - other.cost)
    .find(
      ({ first, y, last }) =>
        isFree({ x: first, y: from.y }, { x: first, y }) &&
        (first === last || (isFree({ x: first, y }, { x: last, y }) && isFree({ x: last, y }, { x: last, y: to.y }))),
    );
  if (!way) return findWayInSteps(request, streets, isFree);

  const { first, y, last } = way;
  const secondTurn = [
    { x: last, y },
    { x: last, y: to.y },
  ];
  return [from, { x: first, y: from.y }, { x: first, y }, ...(first === last ? [] : secondTurn), to];
};

/** Among many columns of boxes the gaps stand at different levels: the line changes its own between two columns. */
const findWayInSteps = ({ from, to }: WayRequest, streets: Streets, isFree: IsFree): Path | undefined => {
  const { lanes, firsts, lasts, levels } = streets;
  const [first, last] = [firsts[0], lasts[0]];
  if (first === undefined || last === undefined) return undefined;
  const findLevel = (point: Point, start: number, middle: number): number | undefined =>
    levels
      .toSorted((one, other) => Math.abs(one - point.y) - Math.abs(other - point.y))
      .find((y) => isFree({ x: start, y: point.y }, { x: start, y }) && isFree({ x: start, y }, { x: middle, y }));

  let [best, least]: [Path | undefined, number] = [undefined, Infinity];
  for (const middle of lanes.filter((x) => x > Math.min(first, last) && x < Math.max(first, last))) {
    const [y, lastY] = [findLevel(from, first, middle), findLevel(to, last, middle)];
    if (y === undefined || lastY === undefined || !isFree({ x: middle, y }, { x: middle, y: lastY })) continue;
    const climb = Math.abs(y - from.y) + Math.abs(lastY - y) + Math.abs(to.y - lastY);
    if (climb >= least) continue;
    const [up, down] = [[first, from.y, y] as const, [last, lastY, to.y] as const];
    const steps = [up, [middle, y, lastY] as const, down].flatMap(([x, start, end]) => [
      { x, y: start },
      { x, y: end },
    ]);
    [best, least] = [[from, ...steps, to], climb];
  }
  return best;
};

/** How much longer a way may be that has a turn less. */
const costOfTurn = 120;
const lanesToTry = 6;
const levelsToTry = 60;

/** Where a line can go up or down, also right after its beginning and before its end, and where it can cross. */
interface Streets {
  readonly lanes: readonly number[];
  readonly firsts: readonly number[];
  readonly lasts: readonly number[];
  readonly levels: readonly number[];
}

const findStreets = (
  { from, to, out, back, boxes, room }: WayRequest,
  canLeave: (point: Point, x: number) => boolean,
): Streets => {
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
  // Further away stand boxes that nobody has looked at.
  const isNear = (axis: 'x' | 'y', value: number): boolean =>
    value > Math.min(from[axis], to[axis]) - reach && value < Math.max(from[axis], to[axis]) + reach;
  const findLanes = (point: Point, direction: 1 | -1): readonly number[] =>
    [...lanes]
      .filter((x) => isNear('x', x) && direction * (x - point.x) >= minSectionLength && canLeave(point, x))
      .toSorted((one, other) => direction * (one - other));
  const getClimb = (y: number): number => Math.abs(y - from.y) + Math.abs(y - to.y);
  const getStep = (y: number): number => Math.abs(y - from.y);
  const levels = [...new Set(boxes.flatMap(({ y, height }) => [y - room, y + height + room]))]
    .filter((y) => isNear('y', y) && Math.min(Math.abs(y - from.y), Math.abs(y - to.y)) >= minSectionLength / 2)
    // Those of one climb, too, in an order that doesn't depend on that of the boxes: it changes while one is dragged.
    .toSorted((one, other) => getClimb(one) - getClimb(other) || getStep(one) - getStep(other) || one - other)
    .slice(0, levelsToTry);
  return { lanes: [...lanes], firsts: findLanes(from, out), lasts: findLanes(to, back), levels };
};

const listWays = ({ from, to }: WayRequest, { firsts, lasts, levels }: Streets): readonly Way[] => {
  const getClimb = (y: number): number => Math.abs(y - from.y) + Math.abs(y - to.y);
  const getCost = (first: number, last: number): number =>
    Math.abs(first - from.x) + Math.abs(last - first) + Math.abs(to.x - last);
  const inOneTurn = from.y === to.y ? [] : firsts.filter((lane) => lasts.includes(lane));

  return [
    ...inOneTurn.map((x) => ({ first: x, y: to.y, last: x, cost: getCost(x, x) + getClimb(to.y) })),
    ...firsts.slice(0, lanesToTry).flatMap((first) =>
      lasts
        .slice(0, lanesToTry)
        .filter((last) => last !== first)
        .flatMap((last) =>
          levels.map((y) => ({ first, y, last, cost: getCost(first, last) + getClimb(y) + costOfTurn })),
        ),
    ),
  ];
};
