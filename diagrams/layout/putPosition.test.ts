/*
 * Checks the starting points for new boxes with one worked case per function.
 */
import { expect, test } from 'vitest';
import { getGraphConnectionRelativePosition, getPositionInTheView, moveOntoCanvas } from './putPosition.ts';

// Horizontally (980 + 20) / 0.5 = 2000. Vertically the result would be negative, so the padding of
// 80 counts.
test('new things begin where the person looks, but not beyond the edge of the canvas', () => {
  expect(getPositionInTheView({ x: 980, y: -300, zoom: 0.5 })).toEqual({ x: 2000, y: 80 });
});

test('what is put beyond the edge of the canvas stands at the edge, with room for its container', () => {
  expect(moveOntoCanvas({ x: -30, y: 200.4 })).toEqual({ x: 64, y: 200 });
});

// The child ends at 240 and the parent begins at 400, so the middle is 320. Without the child's
// box there is no place.
test('an edge stands in the gap between its entities', () => {
  const boxes = [0, 400].map((x) => ({ id: `at ${x}`, x, y: 0, width: 240, height: 100 }));
  const ends = { parentCollection: 'at 400', childCollection: 'at 0' };
  expect(getGraphConnectionRelativePosition(ends, boxes)).toEqual({ x: 320, y: 50 });
  expect(getGraphConnectionRelativePosition(ends, boxes.slice(1))).toBeUndefined();
});
