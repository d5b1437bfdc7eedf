import type { Id } from '../../model/ids.ts';
import type { Cardinality } from '../../model/relationship.ts';
import type { Point, Rectangle, Side } from '../../model/layout.ts';

export type Path = readonly Point[];

/** The end of a line, with its box, the side of that box, and the cardinality. */
export interface RelationshipEnd extends Rectangle {
  readonly id: Id;
  readonly side: Side;
  readonly cardinality?: Cardinality | 'arrow';
  /** The distance from the box's upper edge to the line, if it belongs to a field with a row. */
  readonly anchor?: number;
}

/** A relationship as a diagram draws it. Its path runs from the parent's box to the child's. */
export interface UIRelationship {
  readonly id: Id;
  readonly start: RelationshipEnd;
  readonly end: RelationshipEnd;
  readonly path: Path;
  readonly lineType: 'Orthogonal' | 'Oblique';
}

/** Shorter inner sections are removed, and a line runs at least this far before its first turn. */
export const minSectionLength = 20;

/** Returns how far a line runs away from a box before it turns, if there is no direct way to the other one. */
export const getRelationshipPaddingValue = (measures: {
  readonly relationship?: { readonly padding: number };
}): number => measures.relationship?.padding ?? 50;

export const isVertical = ([from, to]: readonly [Point, Point]): boolean => from.x === to.x;

export const isHorizontalSide = (side: Side): boolean => side === 'top' || side === 'bottom';

export const getPointsDistance = (one: Point, other: Point): number => Math.hypot(other.x - one.x, other.y - one.y);

export const isSamePoint = (one: Point | undefined, other: Point | undefined): boolean =>
  one?.x === other?.x && one?.y === other?.y;

export const hasSamePoints = (one: Path, other: Path): boolean =>
  one.length === other.length && one.every((point, index) => isSamePoint(point, other[index]));

export const applyOffset = ({ x, y }: Point, offset: Point): Point => ({ x: x + offset.x, y: y + offset.y });

/** Returns the sections of a path, each as its two points. */
export const getSections = (path: Path): readonly (readonly [Point, Point])[] =>
  path.slice(1).map((point, index) => [path[index] ?? point, point] as const);
