import type { FindBoxes } from './detours.ts';
import { isSamePoint, minSectionLength, type Path } from './line.ts';

/** Lines on top of each other can't be distinguished, so each line gets its own lane. */

/** A section of a line. `place` is its constant coordinate, while `from` and `to` are its ends along the other axis. */
export interface Stretch {
  readonly isUpright: boolean;
  readonly place: number;
  readonly from: number;
  readonly to: number;
  /** The coordinates across the section where the adjacent sections begin and end. */
  readonly fromPlace: number;
  readonly toPlace: number;
  readonly path: Path;
  /** Whether it is neither the first nor the last section, which end at a box. */
  readonly isInner: boolean;
  readonly rank: number;
}

/** Finds the sections of other lines that affect the lane of this one. There may be too many to find a free lane. */
export type FindBeside = (stretch: Stretch) => readonly Stretch[];

/** Lines that are closer than this look like one. */
export const touching = 3;

const laneWidth = 8;
const lanes = [-1, 1, -2, 2, -3, 3, -4, 4, -5, 5];
/** With more lines than this, there is no free lane. */
export const mostOthers = 40;
/** The distance within which other lines affect a line's lane. */
export const laneReach = 6 * laneWidth;

/** Moves the inner sections of a line so that it doesn't run on top of others and crosses few of them. */
export const moveToFreeLanes = (path: Path, findBeside: FindBeside, findBoxes: FindBoxes): Path => {
  let moved = path;
  for (let index = 1; index < path.length - 2; index += 1) {
    const stretch = getStretch(moved, index);
    const others = stretch ? findBeside(stretch) : [];
    if (!stretch || others.length === 0 || others.length > mostOthers) continue;
    const place = chooseLane(stretch, others, () => getCorridor(stretch, { path, index, findBoxes }));
    if (place === stretch.place) continue;
    const across = stretch.isUpright ? { x: place } : { y: place };
    moved = moved.map((point, each) => (each === index || each === index + 1 ? { ...point, ...across } : point));
  }
  return moved;
};

export const getStretches = (path: Path, rank = 0): readonly Stretch[] =>
  path.slice(1).flatMap((_, index) => getStretch(path, index, rank) ?? []);

const getStretch = (path: Path, index: number, rank = 0): Stretch | undefined => {
  const start = path[index];
  const end = path[index + 1];
  if (!start || !end || isSamePoint(start, end)) return undefined;
  const isUpright = start.x === end.x;
  if (!isUpright && start.y !== end.y) return undefined;

  const before = path[index - 1] ?? start;
  const after = path[index + 2] ?? end;
  const isForward = isUpright ? start.y < end.y : start.x < end.x;
  const [low, high, toLow, toHigh] = isForward ? [start, end, before, after] : [end, start, after, before];
  const line = { path, isInner: index > 0 && index < path.length - 2, rank };
  return isUpright
    ? { isUpright, place: start.x, from: low.y, to: high.y, fromPlace: toLow.x, toPlace: toHigh.x, ...line }
    : { isUpright, place: start.y, from: low.x, to: high.x, fromPlace: toLow.y, toPlace: toHigh.y, ...line };
};

type Corridor = readonly [number, number];

const chooseLane = (stretch: Stretch, others: readonly Stretch[], findCorridor: () => Corridor): number => {
  const { place } = stretch;
  const { related = [], foreign = [] } = Object.groupBy(others, (other) =>
    isRelated(stretch, other) ? 'related' : 'foreign',
  );
  const beside = { related, foreign };
  let best = place;
  let leastCost = getCost(stretch, beside);
  if (leastCost === 0) return place;

  const [low, high] = findCorridor();
  const shared = related.map((other) => other.place).toSorted((one, other) => one - other);
  for (const other of [...shared, ...lanes.map((lane) => place + lane * laneWidth)]) {
    if (other < low || other > high) continue;
    const cost = Math.abs(other - place) / laneWidth + getCost({ ...stretch, place: other }, beside);
    if (cost < leastCost) [best, leastCost] = [other, cost];
  }
  return best;
};

/** The number of lanes by which a line may be moved to avoid a crossing. */
const costOfCrossing = 3;
const costOfMeeting = 20;
/** Two lines that are a pixel apart would look like a mistake. */
const costOfGap = 2;

/** The sections beside one: those of lines that belong to the same field, and all others. */
interface Beside {
  readonly related: readonly Stretch[];
  readonly foreign: readonly Stretch[];
}

const getCost = (stretch: Stretch, { related, foreign }: Beside): number => {
  let cost = 0;
  for (const other of foreign) {
    const shared = getShared(stretch, other);
    if (isNear(stretch, other, shared)) cost += costOfMeeting + Math.round(Math.max(0, shared) / 20);
    if (hasAdjacentOverlap(stretch, other)) cost += costOfMeeting;
    cost += getCostOfCrossings(stretch, other);
  }
  for (const other of related) {
    if (stretch.place !== other.place && isNear(stretch, other, getShared(stretch, other))) cost += costOfGap;
    cost += getCostOfCrossings(stretch, other);
  }
  return cost;
};

/** The length on which both run beside each other. */
const getShared = (stretch: Stretch, other: Stretch): number =>
  Math.min(stretch.to, other.to) - Math.max(stretch.from, other.from);

const isNear = (stretch: Stretch, other: Stretch, shared: number): boolean =>
  Math.abs(stretch.place - other.place) < laneWidth - 2 && shared > -touching;

const getCostOfCrossings = (stretch: Stretch, other: Stretch): number =>
  costOfCrossing * (countCrossings(stretch, other) + countCrossings(other, stretch));

/**
 * Whether the adjacent sections of both lines run on top of each other. This is common, since rows of opposite boxes
 * are often on the same level.
 */
const hasAdjacentOverlap = ({ place, from, to, fromPlace, toPlace }: Stretch, other: Stretch): boolean => {
  const isMet = (level: number, end: number): boolean =>
    (Math.abs(level - other.from) < touching && isOverlap(place, end, other.place, other.fromPlace)) ||
    (Math.abs(level - other.to) < touching && isOverlap(place, end, other.place, other.toPlace));
  return isMet(from, fromPlace) || isMet(to, toPlace);
};

const isOverlap = (one: number, end: number, other: number, otherEnd: number): boolean =>
  Math.min(Math.max(one, end), Math.max(other, otherEnd)) > Math.max(Math.min(one, end), Math.min(other, otherEnd));

/** Whether both lines belong to the same field. These may run together, since it is visible where they divide. */
export const isRelated = ({ path }: Stretch, other: Stretch): boolean => {
  const start = path[0];
  const end = path.at(-1);
  const from = other.path[0];
  const to = other.path.at(-1);
  return isSamePoint(start, from) || isSamePoint(start, to) || isSamePoint(end, from) || isSamePoint(end, to);
};

/** Counts how often a line crosses the other section on its way to this one and after it. */
const countCrossings = ({ place, from, to, fromPlace, toPlace }: Stretch, other: Stretch): number => {
  const isCrossed = (level: number, end: number): boolean =>
    level > other.from && level < other.to && (place < other.place ? end > other.place : end < other.place);
  return (isCrossed(from, fromPlace) ? 1 : 0) + (isCrossed(to, toPlace) ? 1 : 0);
};

const leastDistance = 6;

interface CorridorRequest {
  readonly path: Path;
  readonly index: number;
  readonly findBoxes: FindBoxes;
}

/** Returns how far a section can move to both sides without meeting a box, turning back, or covering marks. */
const getCorridor = (stretch: Stretch, { path, index, findBoxes }: CorridorRequest): Corridor => {
  const { isUpright, place, from, to, fromPlace, toPlace } = stretch;
  let low = -Infinity;
  let high = Infinity;
  const stayAwayFrom = (start: number, end: number, distance: number): void => {
    if (end <= place) low = Math.max(low, Math.min(place, end + distance));
    else if (start >= place) high = Math.min(high, Math.max(place, start - distance));
  };
  const room = index === 1 || index === path.length - 3 ? minSectionLength : laneWidth;
  stayAwayFrom(fromPlace, fromPlace, room);
  stayAwayFrom(toPlace, toPlace, room);

  const breadth = 2 * laneReach;
  const length = to - from;
  const area = isUpright
    ? { x: place - laneReach, y: from, width: breadth, height: length }
    : { x: from, y: place - laneReach, width: length, height: breadth };
  for (const { x, y, width, height } of findBoxes(area)) {
    const [start, size, side, depth] = isUpright ? [y, height, x, width] : [x, width, y, height];
    if (start < to + leastDistance && start + size > from - leastDistance)
      stayAwayFrom(side, side + depth, leastDistance);
  }
  return [low, high];
};
