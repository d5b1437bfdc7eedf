import { getSections, type Path, type UIRelationship } from '../geometry/line.ts';
import type { Point, Side } from '../../model/layout.ts';
import type { LineStyle } from './sceneItems.ts';

/** The shape that a person gave a line. */
export interface HandShape extends Pick<UIRelationship, 'path' | 'lineType'> {
  /** Where it leaves the one box, and enters the other. */
  readonly sides: readonly [Side, Side];
}

/** Nothing when the line is routed by itself, or when a file holds something else than a shape. */
export const readHandShape = ({ autoPositioning, type, shape, sides }: LineStyle): HandShape | undefined => {
  const isShaped = autoPositioning === false && Array.isArray(shape) && shape.length > 1 && shape.every(isPoint);
  if (!isShaped) return undefined;
  const lineType = type === 'Oblique' ? 'Oblique' : 'Orthogonal';
  // The shape may come from a time when the line was of the other type.
  if (lineType === 'Orthogonal' && getSections(shape).some(isSlanting)) return undefined;

  const path = lineType === 'Oblique' ? [...shape.slice(0, 1), ...shape.slice(-1)] : shape;
  return { path, lineType, sides: readSides(sides) ?? guessSides(shape) };
};

const isSlanting = ([from, to]: readonly [Point, Point]): boolean =>
  Math.abs(from.x - to.x) >= 1 && Math.abs(from.y - to.y) >= 1;

const isPoint = (value: unknown): value is Point =>
  typeof value === 'object' &&
  value !== null &&
  'x' in value &&
  'y' in value &&
  Number.isFinite(value.x) &&
  Number.isFinite(value.y);

const sideNames: ReadonlySet<unknown> = new Set<Side>(['top', 'right', 'bottom', 'left']);

const readSides = (sides: unknown): readonly [Side, Side] | undefined =>
  Array.isArray(sides) && sides.length === 2 && sides.every((side) => sideNames.has(side))
    ? (sides as readonly unknown[] as readonly [Side, Side])
    : undefined;

const guessSides = (path: Path): readonly [Side, Side] => [
  guessSide(path[0], path[1]),
  guessSide(path.at(-1), path.at(-2)),
];

/** A line leaves a box by the side that it runs away from. */
const guessSide = (from: Point | undefined, to: Point | undefined): Side => {
  const x = (to?.x ?? 0) - (from?.x ?? 0);
  const y = (to?.y ?? 0) - (from?.y ?? 0);
  if (Math.abs(x) >= Math.abs(y)) return x < 0 ? 'left' : 'right';
  return y < 0 ? 'top' : 'bottom';
};
