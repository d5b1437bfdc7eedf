import type { Point } from '../../model/layout.ts';

/** The shapes of lines between circles. */

export interface Circle extends Point {
  readonly radius: number;
}

/** Quadratic curves in a row: a point, followed by pairs of a control point and the next point. */
export type Curve = readonly Point[];

/**
 * Returns the ends of a line that is bent to the left by this much. Both have the same distance from the straight
 * connection.
 */
export const getLinePoints = (from: Circle, to: Circle, bend: number): Record<'start' | 'middle' | 'end', Point> => {
  // `Math.hypot` is many times slower.
  const distance = Math.sqrt((to.x - from.x) ** 2 + (to.y - from.y) ** 2);
  const cos = distance > 0 ? (to.x - from.x) / distance : 1;
  const sin = distance > 0 ? (to.y - from.y) / distance : 0;
  const place = (x: number, y: number): Point => ({ x: from.x + x * cos - y * sin, y: from.y + x * sin + y * cos });
  const height = (-bend * Math.min(from.radius, to.radius)) / (Math.sqrt(distance ** 2 / 4 + bend ** 2) || 1);
  const getReach = ({ radius }: Circle): number => Math.sqrt(Math.max(0, radius ** 2 - height ** 2));

  return {
    start: place(getReach(from), height),
    middle: place(distance / 2, -bend),
    end: place(distance - getReach(to), height),
  };
};

const degree = Math.PI / 180;
const loop = { radius: 40, spread: 10 * degree, feet: 18 * degree };

/** Returns the seven points of a loop that leaves a circle in a direction and returns to it. */
export const getLoop = (circle: Circle, angle: number): Curve => {
  const start = movePoint(circle, angle + loop.feet, circle.radius);
  const end = movePoint(circle, angle - loop.feet, circle.radius);
  const first = movePoint(start, angle + loop.spread, loop.radius);
  const second = movePoint(end, angle - loop.spread, loop.radius);

  return [start, bulge(start, first, -15), first, bulge(first, second, -25), second, bulge(second, end, -15), end];
};

export const movePoint = ({ x, y }: Point, angle: number, distance: number): Point => ({
  x: x + distance * Math.cos(angle),
  y: y + distance * Math.sin(angle),
});

export const getAngle = (from: Point, to: Point): number => Math.atan2(to.y - from.y, to.x - from.x);

const bulge = (from: Point, to: Point, distance: number): Point =>
  movePoint({ x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 }, getAngle(from, to) - Math.PI / 2, distance);

/** Returns the point at this part of a curve, from 0 to 1. */
export const getPointOnCurve = (curve: Curve, share: number): Point => {
  const count = (curve.length - 1) / 2;
  const index = Math.min(count - 1, Math.floor(share * count));
  const [from, via, to] = curve.slice(2 * index) as [Point, Point, Point];
  const along = share * count - index;
  const ofFrom = (1 - along) ** 2;
  const ofVia = 2 * along * (1 - along);
  const ofTo = along ** 2;

  return { x: ofFrom * from.x + ofVia * via.x + ofTo * to.x, y: ofFrom * from.y + ofVia * via.y + ofTo * to.y };
};
