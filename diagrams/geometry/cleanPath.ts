import type { Point, Rectangle, Side } from '../../model/layout.ts';
import {
  getPointsDistance,
  getSections,
  isHorizontalSide,
  isSamePoint,
  isVertical,
  type Path,
  type RelationshipEnd,
  type UIRelationship,
} from './line.ts';
import { getCentre } from './rectangles.ts';

/**
 * Simplifies an orthogonal line and moves its ends onto the outlines of their boxes. All functions handle the last
 * point of a path. For the first point, the path is reversed before and after.
 */
export const adjustRelationshipPath = <Line extends UIRelationship>(line: Line): Line => {
  const fit = line.lineType === 'Oblique' ? fitObliqueEnd : fitEnd;
  const path = line.lineType === 'Oblique' ? line.path : straighten(line.path);
  const started = fit(path.toReversed(), line.start);
  const ended = fit(started.path.toReversed(), line.end);
  const [first = { x: line.start.x, y: line.start.y }] = ended.path;

  return {
    ...line,
    path: ended.path.length < 2 ? [first, first] : ended.path,
    start: withSide(line.start, started.side),
    end: withSide(line.end, ended.side),
  };
};

const withSide = (end: RelationshipEnd, side: Side): RelationshipEnd => (end.side === side ? end : { ...end, side });

/** Removes points at which the line doesn't turn. */
export const straighten = (path: Path): Path => removeSegmentsWithSameDirection(filterSamePoints(path));

const filterSamePoints = (path: Path): Path =>
  path.filter((point, index) => index === 0 || !isSamePoint(point, path[index - 1]));

/** Merges consecutive sections on the same line, even if the path turns back there. */
const removeSegmentsWithSameDirection = (path: Path): Path =>
  path.filter((point, index) => {
    const before = path[index - 1];
    const after = path[index + 1];
    const isStraight =
      before &&
      after &&
      ((before.x === point.x && point.x === after.x) || (before.y === point.y && point.y === after.y));

    return !isStraight;
  });

interface FittedEnd {
  readonly path: Path;
  readonly side: Side;
}

/** Ends a path on the outline of a box: where it first meets the box, or on the intended side. */
const fitEnd = (path: Path, box: RelationshipEnd): FittedEnd => {
  const last = path.at(-1);
  if (!last || path.length < 2) return { path, side: box.side };
  if (isOnSide(last, box) && !runsThrough(path, box)) return { path, side: box.side };

  const cut = cutPathOnIntersectionWithBox(path, box);
  if (cut.side) return { path: filterSamePoints(cut.path), side: cut.side };

  return { path: removeSegmentsWithSameDirection(filterSamePoints(adjustLastPointToSide(path, box))), side: box.side };
};

const isOnSide = (point: Point, box: RelationshipEnd): boolean => {
  const [from, to] = getSideBounds(box, box.side);
  return isHorizontalSide(box.side)
    ? point.y === from.y && point.x >= from.x && point.x <= to.x
    : point.x === from.x && point.y >= from.y && point.y <= to.y;
};

/** Whether a section crosses the inside of the box. */
const runsThrough = (path: Path, { x, y, width, height }: Rectangle): boolean =>
  getSections(path).some(
    ([from, to]) =>
      Math.max(from.x, to.x) > x &&
      Math.min(from.x, to.x) < x + width &&
      Math.max(from.y, to.y) > y &&
      Math.min(from.y, to.y) < y + height,
  );

const fitObliqueEnd = (path: Path, box: RelationshipEnd): FittedEnd => {
  const from = path.at(-2);
  const last = path.at(-1);
  if (!from || !last) return { path, side: box.side };
  if (isOnSide(last, box)) return { path, side: box.side };

  const cut = cutPathOnIntersectionWithBox([from, getCentre(box)], box);
  return cut.side ? { path: [...path.slice(0, -2), ...cut.path], side: cut.side } : { path, side: box.side };
};

/** Returns the upper or left corner of a side, and the opposite one. */
const getSideBounds = ({ x, y, width, height }: Rectangle, side: Side): readonly [Point, Point] => {
  switch (side) {
    case 'top':
      return [
        { x, y },
        { x: x + width, y },
      ];
    case 'right':
      return [
        { x: x + width, y },
        { x: x + width, y: y + height },
      ];
    case 'bottom':
      return [
        { x, y: y + height },
        { x: x + width, y: y + height },
      ];
    case 'left':
      return [
        { x, y },
        { x, y: y + height },
      ];
  }
};

const sides = ['top', 'right', 'bottom', 'left'] as const;

interface CutPath {
  readonly path: Path;
  /** The side where the path meets the box. Undefined if it never does. */
  readonly side?: Side;
}

/** Cuts a path where it first meets the outline of a box. */
export const cutPathOnIntersectionWithBox = (path: Path, box: Rectangle): CutPath => {
  const taken = path.slice(0, 1);
  for (const [from, to] of getSections(path)) {
    const crossings = sides.flatMap((side) => {
      const point = intersect([from, to], getSideBounds(box, side));
      return point ? [{ side, point, distance: getPointsDistance(from, point) }] : [];
    });
    const nearest = crossings.reduce<(typeof crossings)[number] | undefined>(
      (best, crossing) => (best && best.distance <= crossing.distance ? best : crossing),
      undefined,
    );
    if (nearest) return { path: [...taken, nearest.point], side: nearest.side };
    taken.push(to);
  }

  return { path };
};

type Section = readonly [Point, Point];

/** Returns the intersection of two sections. */
const intersect = ([a, b]: Section, [c, d]: Section): Point | undefined => {
  const slope = (b.x - a.x) * (d.y - c.y) - (b.y - a.y) * (d.x - c.x);
  if (slope === 0) return undefined;
  const along = ((c.x - a.x) * (d.y - c.y) - (c.y - a.y) * (d.x - c.x)) / slope;
  const across = ((c.x - a.x) * (b.y - a.y) - (c.y - a.y) * (b.x - a.x)) / slope;
  if (along < 0 || along > 1 || across < 0 || across > 1) return undefined;

  return { x: a.x + along * (b.x - a.x), y: a.y + along * (b.y - a.y) };
};

/**
 * Moves the last point onto the box's side. If the last section runs along that side, it is extended to the middle
 * first.
 */
const adjustLastPointToSide = (path: Path, box: RelationshipEnd): Path => {
  const beforeLast = path.at(-2);
  const last = path.at(-1);
  if (!beforeLast || !last) return path;

  const [corner] = getSideBounds(box, box.side);
  const centre = getCentre(box);
  const rest = path.slice(0, -1);
  if (isHorizontalSide(box.side)) {
    if (isVertical([beforeLast, last])) return [...rest, { x: last.x, y: corner.y }];
    return [...rest, { x: centre.x, y: last.y }, { x: centre.x, y: corner.y }];
  }
  if (beforeLast.y === last.y) return [...rest, { x: corner.x, y: last.y }];

  return [...rest, { x: last.x, y: centre.y }, { x: corner.x, y: centre.y }];
};
