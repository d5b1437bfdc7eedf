import { memoize } from '../../common/memoize.ts';
import type { Cardinality } from '../../model/relationship.ts';
import type { Point, Rectangle } from '../../model/layout.ts';
import type { Path, UIRelationship } from './line.ts';
import { getPointBoundaries } from './rectangles.ts';

/** The mark at a line's end: lines, and perhaps a circle that hides the line below it. */
export interface EndMark {
  readonly strokes: readonly Path[];
  readonly circle?: Point & { readonly radius: number };
}

/**
 * The shapes in a separate coordinate system with a length of 10: the edge of the box is at x = 0, and the line comes
 * from the right.
 */
const shapes: Readonly<Record<Cardinality | 'arrow', { readonly strokes: readonly Path[]; readonly circle?: number }>> =
  {
    '1': { strokes: [bar(7), bar(11)] },
    '0..1': { strokes: [bar(7)], circle: 13.5 },
    n: { strokes: [crowsFoot()] },
    '0..n': { strokes: [crowsFoot()], circle: 13.5 },
    '1..n': { strokes: [crowsFoot(), bar(13)] },
    arrow: {
      strokes: [
        [
          { x: 9, y: -4.5 },
          { x: 0, y: 0 },
          { x: 9, y: 4.5 },
        ],
      ],
    },
  };

function bar(x: number): Path {
  return [
    { x, y: -5 },
    { x, y: 5 },
  ];
}

function crowsFoot(): Path {
  return [
    { x: 0, y: -5 },
    { x: 10, y: 0 },
    { x: 0, y: 5 },
  ];
}

const circleRadius = 3.5;
const markLength = 17;
/** How far marks reach to either side of the line. */
export const markReach = 5;

/** Returns the areas that the marks at both ends of an orthogonal line may cover. */
export const getMarkAreas = memoize((path: Path): readonly Rectangle[] =>
  [path, path.toReversed()].flatMap(([end, next]) => {
    if (!end || !next) return [];
    const limit = (distance: number) => Math.max(-markLength, Math.min(markLength, distance));
    const [x, y] = end.x === next.x ? [markReach, 0] : [0, markReach];
    const last = { x: end.x + limit(next.x - end.x) + x, y: end.y + limit(next.y - end.y) + y };
    return getPointBoundaries([{ x: end.x - x, y: end.y - y }, last]) ?? [];
  }),
);

/** Returns the marks at both ends of a line, in canvas units. An end without a cardinality has no mark. */
export const getCardinalitiesData = ({ path, start, end }: UIRelationship): readonly EndMark[] => {
  const [first, second] = path;
  const last = path.at(-1);
  const beforeLast = path.at(-2);
  if (!first || !second || !last || !beforeLast) return [];

  return [
    ...(start.cardinality ? [placeMark(start.cardinality, { at: first, towards: second })] : []),
    ...(end.cardinality ? [placeMark(end.cardinality, { at: last, towards: beforeLast })] : []),
  ];
};

interface MarkPlace {
  readonly at: Point;
  /** The next point of the line. */
  readonly towards: Point;
  readonly scale?: number;
}

export const placeMark = (cardinality: Cardinality | 'arrow', { at, towards, scale = 1 }: MarkPlace): EndMark => {
  const { strokes, circle } = shapes[cardinality] ?? { strokes: [] };
  const length = Math.hypot(towards.x - at.x, towards.y - at.y) || 1;
  const along = { x: (scale * (towards.x - at.x)) / length, y: (scale * (towards.y - at.y)) / length };
  const place = ({ x, y }: Point): Point => ({
    x: at.x + x * along.x - y * along.y,
    y: at.y + x * along.y + y * along.x,
  });

  return {
    strokes: strokes.map((stroke) => stroke.map(place)),
    ...(circle === undefined ? {} : { circle: { ...place({ x: circle, y: 0 }), radius: scale * circleRadius } }),
  };
};
