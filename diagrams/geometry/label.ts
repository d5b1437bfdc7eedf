import type { Point, Rectangle } from '../../model/layout.ts';
import { getPointsDistance, getSections, isVertical, type Path } from './line.ts';
import { enlarge, getPointBoundaries } from './rectangles.ts';

/** The section of a line along which its name is written. */
interface LabelSection {
  readonly points: readonly [Point, Point];
  readonly distance: number;
  readonly isVertical: boolean;
}

/**
 * Returns the longest section of an orthogonal line. If others in the same direction are as long, the result includes
 * them.
 */
export const getMaxSection = (path: Path): LabelSection | undefined => {
  const sections = getSections(path).map((section) => {
    const [from, to] = section;
    const vertical = isVertical(section);
    const run = vertical ? to.y - from.y : to.x - from.x;

    return { from, to, vertical, length: Math.abs(run), direction: Math.sign(run) };
  });
  const longest = sections.reduce<(typeof sections)[number] | undefined>(
    (best, section) => (best && best.length >= section.length ? best : section),
    undefined,
  );
  if (!longest) return undefined;

  const chosen = sections.filter(
    ({ length, vertical, direction }) =>
      Math.abs(length - longest.length) < 0.01 && vertical === longest.vertical && direction === longest.direction,
  );

  return {
    points: [(chosen[0] ?? longest).from, (chosen.at(-1) ?? longest).to],
    distance: chosen.reduce((sum, { length }) => sum + length, 0),
    isVertical: longest.vertical,
  };
};

export interface NamePlace extends Point {
  /** The rotation in radians, clockwise. */
  readonly rotate: number;
  readonly width: number;
}

interface NameRequest {
  readonly points: readonly [Point, Point];
  readonly isVertical: boolean;
  readonly isOblique?: boolean;
}

/** Returns the start of a name at a distance from a section. The name is never upside down. */
export const getNameCoordinates = (
  { points: [from, to], isVertical: vertical, isOblique }: NameRequest,
  distance: number,
): NamePlace => {
  const direction = Math.atan2(to.y - from.y, to.x - from.x);
  const isLeftwards = Math.abs(direction) > Math.PI / 2;
  const [start, angle] = isLeftwards
    ? [to, direction > 0 ? direction - Math.PI : direction + Math.PI]
    : [from, direction];

  if (isOblique) return place(start, angle, getPointsDistance(from, to));
  if (!vertical) return place({ x: start.x, y: Math.min(from.y, to.y) }, 0, Math.abs(to.x - from.x));

  const upright = angle < 0 ? -Math.PI / 2 : Math.PI / 2;
  const x = upright > 0 ? Math.max(from.x, to.x) : Math.min(from.x, to.x);
  return place({ x, y: start.y }, upright, Math.abs(to.y - from.y));

  function place({ x: left, y }: Point, rotate: number, width: number): NamePlace {
    // "+ 0" turns a negative zero into an ordinary one.
    return { rotate, x: left + distance * Math.sin(rotate) + 0, y: y - distance * Math.cos(rotate), width };
  }
};

/** The distances from a line to the baselines of a name above it and of one below. */
const nameDistances = [4, -12];
/** The height of letters with their parts below the baseline, and the distance from there to their middle. */
const letterHeight = 11;
const middleHeight = 3;
/** The least distance between a name and other items. */
export const nameGap = 1;
/** The distance to the ends of a section, where marks and corners are. */
export const endRoom = 18;

/** Returns the place above the longest section of a line, which is tried first for its name. */
export const getUsualPlace = (path: Path, isOblique: boolean): NamePlace | undefined => {
  const longest = getMaxSection(path);
  return longest && getNameCoordinates({ ...longest, isOblique }, nameDistances[0] ?? 0);
};

/** Returns all places beside a line where its name could be written, beginning with those at its longest section. */
export const listNamePlaces = (path: Path, isOblique: boolean): readonly NamePlace[] => {
  const longest = getMaxSection(path);
  if (!longest) return [];
  const others = getSections(path)
    .map((points) => ({ points, isVertical: isVertical(points), distance: getPointsDistance(...points) }))
    .filter(({ distance }) => distance < longest.distance && distance > 2 * endRoom)
    .toSorted((one, other) => other.distance - one.distance);

  return [longest, ...others].flatMap((section) =>
    nameDistances.map((distance) => getNameCoordinates({ ...section, isOblique }, distance)),
  );
};

/** A part of a place, by the distances from its beginning. */
export type Stretch = readonly [from: number, to: number];

/** Returns a point in the middle of the letters, at this distance from the beginning. */
const getPointAlong = ({ x, y, rotate }: NamePlace, distance: number): Point => ({
  x: x + middleHeight * Math.sin(rotate) + distance * Math.cos(rotate),
  y: y - middleHeight * Math.cos(rotate) + distance * Math.sin(rotate),
});

/** Returns the area for any text on this part of the place. */
export const getPlaceArea = (place: NamePlace, stretch: Stretch): Rectangle => {
  const ends = stretch.map((distance) => getPointAlong(place, distance));
  return enlarge(getPointBoundaries(ends) ?? { ...place, height: 0 }, letterHeight);
};

/** Returns the parts of a place where nothing is in the way of the name. */
export const findFreeStretches = (
  place: NamePlace,
  [start, end]: Stretch,
  obstacles: readonly Rectangle[],
): readonly Stretch[] => {
  const blocked = obstacles
    .map((obstacle) => findOverlap(place, enlarge(obstacle, letterHeight / 2 + nameGap)))
    .filter((overlap) => overlap !== undefined)
    .toSorted(([one], [other]) => one - other);
  const free: Stretch[] = [];
  let next = start;
  for (const [from, to] of [...blocked, [end, Infinity] as const]) {
    if (Math.min(from, end) > next) free.push([next, Math.min(from, end)]);
    next = Math.max(next, to);
  }
  return free;
};

/** Returns the part of a place where the name would run through a rectangle. */
const findOverlap = (place: NamePlace, { x, y, width, height }: Rectangle): Stretch | undefined => {
  const start = getPointAlong(place, 0);
  let from = 0;
  let to = place.width;
  for (const [low, high, step] of [
    [x - start.x, x + width - start.x, Math.cos(place.rotate)],
    [y - start.y, y + height - start.y, Math.sin(place.rotate)],
  ] as const) {
    if (Math.abs(step) < 1e-6) {
      if (low >= 0 || high <= 0) return undefined;
      continue;
    }
    from = Math.max(from, Math.min(low / step, high / step));
    to = Math.min(to, Math.max(low / step, high / step));
  }
  return from < to ? [from, to] : undefined;
};

/** Returns the outline of a name. It is counterclockwise, so that it becomes a hole in a path with other shapes. */
export const getNameOutline = ({ x, y, rotate }: Omit<NamePlace, 'width'>, width: number): Path => {
  const top = middleHeight + letterHeight / 2;
  const bottom = top - letterHeight;
  const getCorner = (along: number, above: number): Point => ({
    x: x + along * Math.cos(rotate) + above * Math.sin(rotate),
    y: y + along * Math.sin(rotate) - above * Math.cos(rotate),
  });
  return [getCorner(0, bottom), getCorner(width, bottom), getCorner(width, top), getCorner(0, top)];
};

/** Returns the areas that the letters cover. For a slanting name, there are several small ones. */
export const listCovered = (place: NamePlace, [from, to]: Stretch): readonly Rectangle[] => {
  const isSlanting = Math.abs(Math.sin(2 * place.rotate)) > 1e-6;
  const count = isSlanting ? Math.ceil((to - from) / letterHeight) : 1;
  const step = (to - from) / count;
  return Array.from({ length: count }, (_, index) => {
    const ends = [getPointAlong(place, from + index * step), getPointAlong(place, from + (index + 1) * step)];
    return enlarge(getPointBoundaries(ends) ?? { ...place, height: 0 }, isSlanting ? 0 : letterHeight / 2);
  });
};
