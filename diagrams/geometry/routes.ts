import type { Point, Rectangle, Side } from '../../model/layout.ts';
import {
  getRelationshipPaddingValue,
  isHorizontalSide,
  minSectionLength,
  type Path,
  type RelationshipEnd,
  type UIRelationship,
} from './line.ts';
import { calcSideDelta, type SideUsageMap } from './sideUsage.ts';

/** The first routes of lines that weren't shaped by hand: the sides of their boxes, and their points. */

type Ends = Pick<UIRelationship, 'id' | 'start' | 'end' | 'lineType'>;
type EndWithoutSide = Omit<RelationshipEnd, 'side'>;

/** The least length of a direct section, with room for a mark at both ends. */
const shortestDirectSection = 2 * minSectionLength;

/**
 * Chooses the sides where a line leaves one box and enters the other: opposite ones if there is room between the boxes,
 * and otherwise the same side of both. Lines of rows only use the left and the right side.
 */
export const chooseSides = (start: EndWithoutSide, end: EndWithoutSide): readonly [Side, Side] => {
  const hasRows = start.anchor !== undefined && end.anchor !== undefined;
  if (start.id === end.id) return hasRows ? ['right', 'right'] : ['top', 'right'];

  if (end.x - start.x - start.width >= shortestDirectSection) return ['right', 'left'];
  if (start.x - end.x - end.width >= shortestDirectSection) return ['left', 'right'];
  if (!hasRows && end.y - start.y - start.height >= shortestDirectSection) return ['bottom', 'top'];
  if (!hasRows && start.y - end.y - end.height >= shortestDirectSection) return ['top', 'bottom'];

  const rightDetour = Math.abs(start.x + start.width - end.x - end.width);
  const leftDetour = Math.abs(start.x - end.x);
  const isLeftShorter = leftDetour === rightDetour ? getLevel(end) < getLevel(start) : leftDetour < rightDetour;
  return isLeftShorter ? ['left', 'left'] : ['right', 'right'];
};

const getLevel = ({ y, anchor = 0 }: EndWithoutSide): number => y + anchor;

export const calcConnectionPath = (
  line: Ends,
  usage: SideUsageMap,
  measures: Parameters<typeof getRelationshipPaddingValue>[0],
): Path => {
  const route = calcRoute(line, usage, getRelationshipPaddingValue(measures));
  const last = route.at(-1);

  return line.lineType === 'Oblique' && route[0] && last ? [route[0], last] : route;
};

const calcRoute = (line: Ends, usage: SideUsageMap, padding: number): Path => {
  const { start, end } = line;
  if (start.side === end.side) return calcNearConnection(line, usage);
  if (start.id === end.id) return calcClosedConnection(line, usage, padding);

  return calcFarConnection(line, usage);
};

/**
 * Creates a path between opposite sides. The line crosses just before the right box: since people align boxes by their
 * left edges, there is a free lane, while other boxes may be half-way.
 */
const calcFarConnection = (line: Ends, usage: SideUsageMap): Path => {
  const from = getAnchorPoint(line.start, usage, line.id);
  const to = getAnchorPoint(line.end, usage, line.id);
  if (isHorizontalSide(line.start.side)) {
    const y = Math.round((from.y + to.y) / 2);
    return from.x === to.x ? [from, to] : [from, { x: from.x, y }, { x: to.x, y }, to];
  }

  const x = Math.max(Math.round((from.x + to.x) / 2), Math.max(from.x, to.x) - getLane(line.start));
  return from.y === to.y ? [from, to] : [from, { x, y: from.y }, { x, y: to.y }, to];
};

/**
 * Returns the lane for a line. Lines of different fields alternate, so that they don't run on top of each other even
 * while boxes move. Nearer to the box, there is room for lines that leave it on this side. If one turned beyond a line
 * that arrives on the same level, both would seem to join the wrong fields.
 */
export const getLane = ({ id, anchor = 0 }: RelationshipEnd): number =>
  minSectionLength + 20 + (((id.codePointAt(id.length - 1) ?? 0) + Math.round(anchor / 18)) % 4) * 8;

/**
 * Creates a path between the same sides of both boxes. The distance from the boxes grows with that between the ends, so
 * lines in the same column run beside each other.
 */
const calcNearConnection = (line: Ends, usage: SideUsageMap): Path => {
  const from = getAnchorPoint(line.start, usage, line.id);
  const to = getAnchorPoint(line.end, usage, line.id);
  const distance = Math.max(Math.abs(from.x - to.x), Math.abs(from.y - to.y));
  const room = Math.round(Math.min(widestDetour, narrowestDetour + distance / 25));
  switch (line.start.side) {
    case 'left':
      return through({ x: Math.min(from.x, to.x) - room });
    case 'right':
      return through({ x: Math.max(from.x, to.x) + room });
    case 'top':
      return through({ y: Math.min(from.y, to.y) - room });
    case 'bottom':
      return through({ y: Math.max(from.y, to.y) + room });
  }

  function through(line: Partial<Point>): Path {
    return [from, { ...from, ...line }, { ...to, ...line }, to];
  }
};

/** Creates a path from the top of a box to its own right side. */
const calcClosedConnection = (line: Ends, usage: SideUsageMap, padding: number): Path => {
  const from = getAnchorPoint(line.start, usage, line.id);
  const to = getAnchorPoint(line.end, usage, line.id);
  const x = to.x + padding / 2;
  const y = from.y - padding / 2;

  return [from, { x: from.x, y }, { x, y }, { x, y: to.y }, to];
};

const narrowestDetour = 24;
const widestDetour = 60;

const getAnchorPoint = (end: RelationshipEnd, usage: SideUsageMap, relationshipId: string): Point =>
  getSidePoint(end, end.side, calcSideDelta(end, usage, relationshipId));

/** Returns the point at this distance from the upper or left corner of a box's side. */
const getSidePoint = ({ x, y, width, height }: Rectangle, side: Side, distance: number): Point => {
  switch (side) {
    case 'left':
      return { x, y: y + distance };
    case 'right':
      return { x: x + width, y: y + distance };
    case 'top':
      return { x: x + distance, y };
    case 'bottom':
      return { x: x + distance, y: y + height };
  }
};
