/*
 * Checks which part of a line carries its name, and where the name starts and how it is turned.
 */
import { expect, test } from 'vitest';
import { getMaxSection, getNameCoordinates } from './label.ts';

test('equal sections that run the same way carry the name together', () => {
  const path = [
    { x: 0, y: 0 },
    { x: 100, y: 0 },
    { x: 100, y: 20 },
    { x: 200, y: 20 },
  ];

  // The short upright section is spanned by the points but not counted in the distance: 100 + 100
  // = 200.
  expect(getMaxSection(path)).toEqual({ points: [path[0], path[3]], distance: 200, isVertical: false });
  expect(getMaxSection([])).toBeUndefined();
});

test('a name is never upside down', () => {
  const from = { x: 0, y: 0 };
  const to = { x: 100, y: 0 };
  const expected = { rotate: 0, x: 0, y: -7, width: 100 };

  // The reversed section has the angle π, which becomes 0, and the name starts at its other end.
  expect(getNameCoordinates({ points: [from, to], isVertical: false }, 7)).toEqual(expected);
  expect(getNameCoordinates({ points: [to, from], isVertical: false }, 7)).toEqual(expected);
  expect(getNameCoordinates({ points: [from, { x: 0, y: -50 }], isVertical: true }, 7)).toMatchObject({
    rotate: -Math.PI / 2,
    width: 50,
    x: -7,
  });
});
