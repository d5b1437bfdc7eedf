import type { Point, Rectangle, Side } from '../../model/layout.ts';
import { rowHeight } from '../scene/boxGeometry.ts';
import { adjustRelationshipPath, cutPathOnIntersectionWithBox } from './cleanPath.ts';
import {
  applyOffset,
  getPointsDistance,
  getSections,
  isHorizontalSide,
  isSamePoint,
  isVertical,
  minSectionLength,
  type Path,
  type RelationshipEnd,
  type UIRelationship,
} from './line.ts';
import { contains, isSameRectangle } from './rectangles.ts';

/**
 * Changes the shapes of lines when a person drags a section, or moves a box at the end of a line that was shaped by
 * hand. All functions handle the line's start. For its end, the line is reversed before and after.
 */

interface SectionDrag {
  readonly sectionIndex: number;
  readonly offset: Point;
  /** The point where the drag has started. For a straight line, the nearer end is moved. */
  readonly from: Point;
}

/**
 * Moves a section across its direction. The adjacent sections get longer or shorter, and an end moves along its box.
 */
export const changeRelationshipPosition = (
  line: UIRelationship,
  { sectionIndex, offset, from }: SectionDrag,
): UIRelationship => {
  const lastIndex = line.path.length - 2;
  if (sectionIndex === 0 || sectionIndex === lastIndex) {
    const slideStart = line.lineType === 'Oblique' ? slideObliqueStart : changeRelationshipOuterAnchorPosition;
    const isStart = lastIndex === 0 ? isNearerToStart(line.path, from) : sectionIndex === 0;
    if (isStart) return slideStart(line, offset);

    const turned = reverse(line);
    const slid = slideStart(turned, offset);
    return slid === turned ? line : reverse(slid);
  }

  const path = removeShortSections(moveAcross(line.path, sectionIndex, offset), sectionIndex);
  return adjustRelationshipPath({ ...line, path });
};

const isNearerToStart = (path: Path, point: Point): boolean =>
  getPointsDistance(point, path[0] ?? point) < getPointsDistance(point, path.at(-1) ?? point);

/**
 * Moves the start to where the straight line to the pointer meets its box. If it would miss the box, nothing changes.
 */
const slideObliqueStart = (line: UIRelationship, offset: Point): UIRelationship => {
  const first = line.path[0];
  const last = line.path.at(-1);
  const moved = first && applyOffset(first, offset);
  if (!moved || !last || isSamePoint(moved, last)) return line;
  const { x, y, width, height } = line.start;
  const reach = 1 + (width + height) / getPointsDistance(moved, last);
  const beyond = { x: last.x + (moved.x - last.x) * reach, y: last.y + (moved.y - last.y) * reach };
  const { path, side } = cutPathOnIntersectionWithBox([last, beyond], line.start);
  const met = path.at(-1);
  if (!side || !met) return line;

  // The point must be exactly on the outline. Otherwise it would be moved to the middle of the box.
  const point = isHorizontalSide(side)
    ? { x: Math.round(met.x), y: side === 'top' ? y : y + height }
    : { x: side === 'left' ? x : x + width, y: Math.round(met.y) };
  return { ...line, path: [point, last], start: { ...line.start, side } };
};

/**
 * Moves the start along its box, and around its corners. Nothing changes if the line would become a spiral. A line that
 * belongs to a row stays there as long as it is on the same side of the box, and only the rest of the section moves.
 */
const changeRelationshipOuterAnchorPosition = (line: UIRelationship, offset: Point): UIRelationship => {
  const moved = moveAcross(addIntermediateSection(line.path), 0, offset);
  const levelled = removeShortSections(moved, 0);
  const path = levelled[0] && contains(line.start, levelled[0]) ? levelled : moved;
  const changed = adjustRelationshipPath(changeSideAtCorner({ ...line, path }));

  if (isSpiral(changed.path)) return line;
  if (!isHeldByRow(changed.start)) return changed;
  return changed.start.side === line.start.side ? bendBesideBox(line, offset) : moveStartToRow(changed);
};

const isHeldByRow = ({ anchor, side }: RelationshipEnd): boolean => anchor !== undefined && !isHorizontalSide(side);

/**
 * Adds a bend where the line leaves the box, and for a straight line also at its end, and moves the section between
 * them.
 */
const bendBesideBox = (line: UIRelationship, offset: Point): UIRelationship => {
  const [first, second, ...rest] = line.path;
  if (!first || !second || Math.abs(second.x - first.x) <= 2 * minSectionLength) return line;
  const step = Math.sign(second.x - first.x) * minSectionLength;
  const bend = { x: first.x + step, y: first.y };
  const lastBend = { x: second.x - step, y: second.y };
  const path = [first, bend, bend, ...(rest.length === 0 ? [lastBend, lastBend] : []), second, ...rest];

  return adjustRelationshipPath({ ...line, path: removeShortSections(moveAcross(path, 2, offset), 2) });
};

/**
 * Moves the ends of a line that was shaped by hand to the present rows of its fields. The sections at the ends move
 * with them, and the adjacent ones get longer or shorter.
 */
export const moveEndsToRows = <Line extends UIRelationship>(line: Line): Line => ({
  ...line,
  ...reverse(moveStartToRow(reverse(moveStartToRow(line)))),
});

const moveStartToRow = (line: UIRelationship): UIRelationship => {
  const { anchor = 0, y } = line.start;
  const distance = y + anchor - (line.path[0]?.y ?? 0);
  if (distance === 0 || !isHeldByRow(line.start)) return line;
  return moveStart(line, { x: 0, y: distance });
};

/** Splits a straight line in the middle, so that its ends can move separately. */
const addIntermediateSection = (path: Path): Path => {
  const [from, to] = path;
  if (!from || !to || path.length > 2 || getPointsDistance(from, to) <= minSectionLength) return path;
  const middle = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };

  return [from, middle, middle, to];
};

const moveAcross = (path: Path, sectionIndex: number, offset: Point): Path => {
  const [from, to] = path.slice(sectionIndex, sectionIndex + 2);
  if (!from || !to) return path;
  const across = isVertical([from, to]) ? { x: offset.x, y: 0 } : { x: 0, y: offset.y };

  return path.with(sectionIndex, applyOffset(from, across)).with(sectionIndex + 1, applyOffset(to, across));
};

/** Removes a very short section between two parallel ones by moving them to the same level. */
const removeShortSections = (path: Path, sectionIndex: number): Path => {
  const jogs = [
    { own: path[sectionIndex], other: path[sectionIndex - 1], isInner: sectionIndex >= 2 },
    { own: path[sectionIndex + 1], other: path[sectionIndex + 2], isInner: sectionIndex + 3 < path.length },
  ];
  for (const { own, other, isInner } of jogs) {
    if (!isInner || !own || !other || getPointsDistance(own, other) >= minSectionLength) continue;
    return moveAcross(path, sectionIndex, { x: other.x - own.x, y: other.y - own.y });
  }
  return path;
};

/** The present boxes at the ends of a line. */
interface EndBoxes {
  readonly start: Rectangle;
  readonly end: Rectangle;
}

/**
 * Adapts a line that was shaped by hand to the new places of its boxes. An end on the left or right side keeps its
 * height as far as possible, and one above or below keeps its relative position. If one end moves, the other sections stay
 * where they are. If both move, the whole line moves with its start, and is then adapted to the end. If the boxes haven't
 * changed, the same object is returned.
 */
export const moveLineWithBoxes = <Line extends UIRelationship>(line: Line, boxes: EndBoxes): Line => {
  if (isSameRectangle(line.start, boxes.start) && isSameRectangle(line.end, boxes.end)) return line;

  const start = getEndMove(line.path[0], line.start, boxes.start);
  const end = getEndMove(line.path.at(-1), line.end, boxes.end);
  const placed = { ...line, start: placeEnd(line.start, boxes.start), end: placeEnd(line.end, boxes.end) };
  if (!start || !end) return { ...line, ...(start ? moveStart(placed, start) : moveEnd(placed, end)) };

  const moved = { ...placed, path: line.path.map((point) => applyOffset(point, start)) };
  return { ...line, ...moveEnd(moved, { x: end.x - start.x, y: end.y - start.y }) };
};

const moveEnd = (line: UIRelationship, offset: Point | undefined): UIRelationship =>
  offset?.x || offset?.y ? reverse(moveStart(reverse(line), offset)) : line;

const placeEnd = (end: RelationshipEnd, { x, y, width, height }: Rectangle): RelationshipEnd => ({
  ...end,
  x,
  y,
  width,
  height,
});

const getEndMove = (point: Point | undefined, before: RelationshipEnd, now: Rectangle): Point | undefined => {
  if (!point || isSameRectangle(before, now)) return undefined;
  const getShift = (axis: 'x' | 'y', size: 'width' | 'height'): number => {
    const share = before[size] > 0 ? Math.max(0, Math.min(1, (point[axis] - before[axis]) / before[size])) : 0;
    return now[axis] - before[axis] + Math.round(share * (now[size] - before[size]));
  };
  const height = point.y - before.y;
  const lowering = height < now.height ? 0 : now.height - rowHeight / 2 - height;
  const isBeside = !isHorizontalSide(before.side);
  return { x: getShift('x', 'width'), y: isBeside ? now.y - before.y + lowering : getShift('y', 'height') };
};

/**
 * Returns the box at least as high as when the line was drawn to its side. While rows are hidden, the line is only
 * painted higher. Its shape doesn't change, so it ends at its row again when the rows return.
 */
export const withOriginalHeight = <Box extends Rectangle>(box: Box, side: Side, height: number): Box =>
  isHorizontalSide(side) || height < box.height ? box : { ...box, height: height + 1 };

/**
 * Moves the start with its box. The other sections stay where the person has put them: only the first one gets longer or
 * shorter, and the one after it. If the box has come too near for that, the line is bent beside it.
 */
const moveStart = (line: UIRelationship, offset: Point): UIRelationship => {
  const [first, second] = line.path;
  if (!first || !second) return line;
  if (line.lineType === 'Oblique') {
    return adjustRelationshipPath({ ...line, path: line.path.with(0, applyOffset(first, offset)) });
  }

  const path = moveFirstPoint(addIntermediateSection(line.path), offset);
  const started = reachFromOutside(changeSideAtCorner({ ...line, path }));
  return adjustRelationshipPath(reverse(reachFromOutside(reverse(started))));
};

/**
 * A line that would run through its box to reach a row starts on the other side of that row. Otherwise it would be cut at
 * the edge of the box, and no longer show its field.
 */
const reachFromOutside = (line: UIRelationship): UIRelationship => {
  const { path, start } = line;
  const [first, second] = path;
  const outwards = start.side === 'left' ? -1 : 1;
  const isOutside = !first || !second || path.length < 3 || (second.x - first.x) * outwards >= 0;
  if (isOutside || isHorizontalSide(start.side)) return line;

  const offset = { x: -outwards * start.width, y: 0 };
  const side = start.side === 'left' ? 'right' : 'left';
  return { ...line, path: moveFirstPoint(path, offset, -outwards), start: { ...start, side } };
};

const moveFirstPoint = (path: Path, offset: Point, towards?: number): Path => {
  const [first, second, third, ...rest] = path;
  if (!first || !second || !third) return path.map((point) => applyOffset(point, offset));

  const [along, across] = isVertical([first, second]) ? (['y', 'x'] as const) : (['x', 'y'] as const);
  const moved = applyOffset(first, offset);
  const direction = towards ?? Math.sign(second[along] - first[along]);
  const corner = { ...second, [across]: moved[across] };
  if ((corner[along] - moved[along]) * direction >= minSectionLength) return [moved, corner, third, ...rest];

  const bend = { ...corner, [along]: moved[along] + direction * minSectionLength };
  if (rest.length > 0) return [moved, bend, { ...third, [along]: bend[along] }, ...rest];
  const level = Math.round((third[across] + moved[across]) / 2);
  return [moved, bend, { ...bend, [across]: level }, { ...third, [across]: level }, third];
};

const reverse = (line: UIRelationship): UIRelationship => ({
  ...line,
  path: line.path.toReversed(),
  start: line.end,
  end: line.start,
});

const changeSideAtCorner = (line: UIRelationship): UIRelationship => {
  const { path, side } = changeOrthogonalLineSide(line.path, line.start);
  return { ...line, path, start: { ...line.start, side } };
};

const nextSides: Readonly<Record<Side, { readonly low: Side; readonly high: Side }>> = {
  top: { low: 'left', high: 'right' },
  bottom: { low: 'left', high: 'right' },
  left: { low: 'top', high: 'bottom' },
  right: { low: 'top', high: 'bottom' },
};

/** If the first point has moved past a corner of its box, the line starts on the next side instead. */
export const changeOrthogonalLineSide = (
  path: Path,
  end: RelationshipEnd,
): { readonly path: Path; readonly side: Side } => {
  const { side } = end;
  const [anchor, second, third] = path;
  if (!anchor || !second) return { path, side };

  const along = isVertical([anchor, second]) ? 'x' : 'y';
  const across = along === 'x' ? 'y' : 'x';
  const [low, high] = getRange(end, along);
  if (anchor[along] >= low + 1 && anchor[along] <= high - 1) return { path, side };

  const isPastHigh = anchor[along] > high - 1;
  const corner = isPastHigh ? high : low;
  const outside = corner + (isPastHigh ? minSectionLength : -minSectionLength);
  const inwards = side === 'top' || side === 'left' ? minSectionLength : -minSectionLength;
  const level = anchor[across] + inwards;
  const point = (alongValue: number, acrossValue: number): Point =>
    along === 'x' ? { x: alongValue, y: acrossValue } : { x: acrossValue, y: alongValue };

  const isThirdBeyond = third && path.length > 4 && (isPastHigh ? third[along] > outside : third[along] < outside);
  const head = isThirdBeyond
    ? [point(corner, level), point(third[along], level)]
    : [point(corner, level), point(outside, level), point(outside, second[across])];

  return { path: [...head, ...path.slice(2)], side: nextSides[side][isPastHigh ? 'high' : 'low'] };
};

const getRange = ({ x, y, width, height }: Rectangle, axis: 'x' | 'y'): readonly [number, number] =>
  axis === 'x' ? [x, x + width] : [y, y + height];

/** Whether the line turns in the same direction four times or more, and so winds around something. */
const isSpiral = (path: Path): boolean => {
  const turns = getSections(path).map(([from, to]) => Math.atan2(to.y - from.y, to.x - from.x));
  if (turns.length < 5) return false;

  const signs = turns.slice(1).map((angle, index) => Math.sign(Math.sin(angle - (turns[index] ?? 0))));
  return signs.every((sign) => sign === signs[0]);
};

/** Returns the index of the section that is nearest to a point. */
export const getNearestSection = (path: Path, point: Point): number => {
  const distances = getSections(path).map(([from, to]) =>
    getPointsDistance(point, projectPointOnSegment(point, from, to)),
  );
  return distances.indexOf(Math.min(...distances));
};

export const projectPointOnSegment = (point: Point, from: Point, to: Point): Point => {
  const dx = to.x - from.x;
  const dy = to.y - from.y;
  const length = dx * dx + dy * dy;
  if (length === 0) return from;
  const share = Math.max(0, Math.min(1, (dx * (point.x - from.x) + dy * (point.y - from.y)) / length));

  return { x: from.x + share * dx, y: from.y + share * dy };
};
