import type { Point } from '../../../model/layout.ts';

/** The line of a branch as the path of an SVG. The points are the centres of the dots that it passes, from top to bottom. */
export const generatePath = (points: readonly Point[]): string =>
  points
    .map((point, index) => {
      const previous = points[index - 1];
      if (!previous) return `M ${print(point)} `;
      return previous.x === point.x ? ` L ${print(point)}` : drawCurve(previous, point, index === 1);
    })
    .join('');

/** A branch that begins leaves its commit sideways. All other lines swing from one lane to the next. */
const drawCurve = (from: Point, to: Point, isBeginning: boolean): string => {
  const width = (to.x - from.x) / 2;
  const height = (to.y - from.y) / 2;
  const [first, second] =
    isBeginning && width > 0
      ? [
          { x: from.x + width, y: from.y },
          { x: to.x, y: from.y },
        ]
      : [
          { x: from.x, y: from.y + height },
          { x: to.x, y: to.y - height },
        ];
  return ` C ${print(first)}, ${print(second)}, ${print(to)}`;
};

const print = ({ x, y }: Point): string => `${x} ${y}`;
