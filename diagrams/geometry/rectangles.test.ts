/*
 * Checks whether a point belongs to the rectangle spanned by two corners, which may come in either
 * order.
 */
import { expect, test } from 'vitest';
import { isPointBelongToRectangle } from './rectangles.ts';

test('a rectangle has its border; one without an area has its corners alone', () => {
  const origin = { x: 0, y: 0 };
  const corner = { x: 0.3, y: 0.7 };

  expect(isPointBelongToRectangle(corner, origin, { x: 0.1, y: 0.2 })).toBe(true);
  expect(isPointBelongToRectangle(origin, corner, { x: 0.3, y: 0.2 })).toBe(true);
  expect(isPointBelongToRectangle(origin, corner, { x: 0.31, y: 0.2 })).toBe(false);
  // Both corners have x = 0, so even a point between them is outside.
  expect(isPointBelongToRectangle(origin, { x: 0, y: 9 }, { x: 0, y: 5 })).toBe(false);
  expect(isPointBelongToRectangle(origin, { x: 0, y: 9 }, { x: 0, y: 9 })).toBe(true);
});
