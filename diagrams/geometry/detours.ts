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

const leastDistance = 6;

type IsFree = (one: Point, other: Point, distance?: number) => boolean;

/** The shortest free way through the gaps between boxes. */
const findWay = (request: WayRequest): Path | undefined => {
  const isFree: IsFree = (one, other, distance = leastDistance) => {
    const [x, y] = [Math.min(one.x, other.x), Math.min(one.y, other.y)];
    const section = { x, y, width: Math.abs(one.x - other.x), height: Math.abs(one.y - other.y) };
    return !request.boxes.some((box) => isNearer(box, section, distance));
  };
  const canLeave = (point: Point, x: number): boolean => isFree(point, { x, y: point.y }, touching);
  const streets = findStreets(request, canLeave);

  return findShortestWay(request, streets, isFree) ?? findWayInSteps(request, streets, isFree);
};

/** Up or down in a first lane, across at one level, and up or down again in a last lane: often both are one. */
const findShortestWay = ({ from, to }: WayRequest, streets: Streets, isFree: IsFree): Path | undefined => {
  const { firsts, lasts, levels } = streets;
  const getBreadth = (first: number, last: number): number =>
    Math.abs(first - from.x) + Math.abs(last - first) + Math.abs(to.x - last);
  let [best, least]: [Path | undefined, number] = [undefined, Infinity];

  for (const x of from.y === to.y ? [] : firsts) {
    const [turn, end] = [
      { x, y: from.y },
      { x, y: to.y },
    ];
    const cost = getBreadth(x, x) + Math.abs(to.y - from.y);
    if (cost < least && lasts.includes(x) && isFree(turn, end)) [best, least] = [[from, turn, end, to], cost];
  }
  for (const first of firsts.slice(0, lanesToTry)) {
    for (const last of lasts.slice(0, lanesToTry)) {
      if (first === last) continue;
      const breadth = getBreadth(first, last) + costOfTurn;
      // The first levels ask for the least climb.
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
