import type { Point } from '../../model/layout.ts';
import { getPointsDistance, getSections, isVertical, type Path } from './line.ts';

/** The straight piece of a line along which its name is written. */
interface LabelSection {
  readonly points: readonly [Point, Point];
  readonly distance: number;
  readonly isVertical: boolean;
}

/** The longest section of an orthogonal line, together with those that are as long and run the same way. */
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

interface NamePlace extends Point {
  /** In radians, clockwise. */
  readonly rotate: number;
  readonly width: number;
}

interface NameRequest {
  readonly points: readonly [Point, Point];
  readonly isVertical: boolean;
  readonly isOblique?: boolean;
}

/** Where a name begins that stands beside a section, at a distance from it, never upside down. */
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
