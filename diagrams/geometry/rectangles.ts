/*
 * Calculates with upright rectangles, given by their upper left corner and size, and with points.
 * The functions return new values and leave their input unchanged. Containment includes the
 * border, whereas rectangles that merely touch don't intersect or overlap.
 */
import type { Point, Rectangle } from '../../model/layout.ts';

/** Returns the smallest rectangle around all of them, or undefined without any. */
export const getBoundaries = (rectangles: readonly Rectangle[]): Rectangle | undefined => {
  // The first rectangle replaces all four limits. Without one, `left` remains infinite, which
  // marks the empty case below.
  let left = Infinity;
  let top = Infinity;
  let right = -Infinity;
  let bottom = -Infinity;
  for (const { x, y, width, height } of rectangles) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x + width);
    bottom = Math.max(bottom, y + height);
  }

  return left < Infinity ? { x: left, y: top, width: right - left, height: bottom - top } : undefined;
};

/**
 * A single point gives a rectangle without width and height, and no points give undefined.
 */
export const getPointBoundaries = (points: readonly Point[]): Rectangle | undefined =>
  getBoundaries(points.map(({ x, y }) => ({ x, y, width: 0, height: 0 })));

/**
 * If `other` is undefined, the first comparison fails and the rest, which would throw, isn't
 * evaluated.
 */
export const isSameRectangle = (one: Rectangle, other: Partial<Rectangle> | undefined): boolean =>
  one.x === other?.x && one.y === other.y && one.width === other.width && one.height === other.height;

/**
 * A rectangle without an area still intersects one that it lies strictly within, although
 * `getOverlap` returns undefined for the two.
 */
export const intersects = (one: Rectangle, other: Rectangle): boolean =>
  one.x < other.x + other.width &&
  other.x < one.x + one.width &&
  one.y < other.y + other.height &&
  other.y < one.y + one.height;

export const getOverlap = (one: Rectangle, other: Rectangle): Rectangle | undefined => {
  const x = Math.max(one.x, other.x);
  const y = Math.max(one.y, other.y);
  // Ranges from 0 to 10 and from 6 to 20 share 10 - 6 = 4. The result is negative if there is a
  // distance between them.
  const width = Math.min(one.x + one.width, other.x + other.width) - x;
  const height = Math.min(one.y + one.height, other.y + other.height) - y;

  return width > 0 && height > 0 ? { x, y, width, height } : undefined;
};

/** Whether a point is in the rectangle or on its border. */
export const contains = ({ x, y, width, height }: Rectangle, point: Point): boolean =>
  point.x >= x && point.x <= x + width && point.y >= y && point.y <= y + height;

export const isInside = (inner: Rectangle, outer: Rectangle): boolean =>
  inner.x >= outer.x &&
  inner.y >= outer.y &&
  inner.x + inner.width <= outer.x + outer.width &&
  inner.y + inner.height <= outer.y + outer.height;

/** Adds the same distance on all four sides. */
export const enlarge = ({ x, y, width, height }: Rectangle, by: number): Rectangle => ({
  x: x - by,
  y: y - by,
  width: width + 2 * by,
  height: height + 2 * by,
});

/**
 * The second argument is an offset, not a target. Other properties of the item are kept.
 */
export const moveBy = <Item extends Point>(item: Item, { x, y }: Point): Item => ({
  ...item,
  x: item.x + x,
  y: item.y + y,
});

export const getCentre = ({ x, y, width, height }: Rectangle): Point => ({ x: x + width / 2, y: y + height / 2 });
