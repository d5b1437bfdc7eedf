import { getSections, type Path, type UIRelationship } from '../geometry/line.ts';
import type { Point, Side } from '../../model/layout.ts';
import type { LineStyle } from './sceneItems.ts';

/** The shape of a line that a person has changed. */
export interface HandShape extends Pick<UIRelationship, 'path' | 'lineType'> {
  /** The sides where it leaves one box and enters the other. */
  readonly sides: readonly [Side, Side];
}

/** Reads the stored shape. Returns undefined if the line is routed automatically, or if the shape is invalid. */
export const readHandShape = ({ autoPositioning, type, shape, sides }: LineStyle): HandShape | undefined => {
  const isShaped = autoPositioning === false && Array.isArray(shape) && shape.length > 1 && shape.every(isPoint);
  if (!isShaped) return undefined;
  const lineType = type === 'Oblique' ? 'Oblique' : 'Orthogonal';
  // The shape may be from a time when the line had another type.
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

/** Guesses the side of a box from the direction of the line. */
const guessSide = (from: Point | undefined, to: Point | undefined): Side => {
  const x = (to?.x ?? 0) - (from?.x ?? 0);
  const y = (to?.y ?? 0) - (from?.y ?? 0);
  if (Math.abs(x) >= Math.abs(y)) return x < 0 ? 'left' : 'right';
  return y < 0 ? 'top' : 'bottom';
};
