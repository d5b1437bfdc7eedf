/*
 * Checks how a line between two boxes is reshaped when a section is dragged, when its boxes move
 * or change size, and when its ends go back to their rows. Most cases spread one shared line with
 * a step in its middle into a variant, and compare the corner points as short strings. The
 * functions return new objects, so the shared ones can serve several cases. The expected numbers
 * rest on a minimum section length of 20 and a row height of 18.
 */
import { expect, test } from 'vitest';
import {
  changeOrthogonalLineSide,
  changeRelationshipPosition,
  moveLineWithBoxes,
  getNearestSection,
  moveEndsToRows,
} from './dragLine.ts';
import type { Path, RelationshipEnd, UIRelationship } from './line.ts';

const start: RelationshipEnd = { id: 'a', x: 0, y: 0, width: 100, height: 50, side: 'right' };
const end: RelationshipEnd = { id: 'b', x: 300, y: 100, width: 100, height: 50, side: 'left' };
const path = (text: string): Path =>
  text.split(' ').map((point) => {
    const [x = 0, y = 0] = point.split(',').map(Number);
    return { x, y };
  });
const text = (points: Path): string => points.map(({ x, y }) => `${x},${y}`).join(' ');
const line: UIRelationship = {
  id: 'r',
  start,
  end,
  path: path('100,25 200,25 200,125 300,125'),
  lineType: 'Orthogonal',
};

/**
 * The 99 in an offset points along the section and must have no effect: a level section takes only
 * y, an upright one only x.
 */
const drags: readonly [string, number, { x: number; y: number }, string][] = [
  ['an inner section moves across its direction', 1, { x: 30, y: 99 }, '100,25 230,25 230,125 300,125'],
  ['an end slides along its box', 0, { x: 99, y: 10 }, '100,35 200,35 200,125 300,125'],
  ['the other end does the same', 2, { x: 99, y: -10 }, '100,25 200,25 200,115 300,115'],
];
test.each(drags)('%s', (_, sectionIndex, offset, expected) => {
  expect(text(changeRelationshipPosition(line, { sectionIndex, offset, from: { x: 0, y: 0 } }).path)).toBe(expected);
});

test.each([
  [120, '100,35 200,35 200,10 300,10'],
  [280, '100,10 200,10 200,35 300,35'],
])('a level line that is taken at x %d moves the nearer end', (x, expected) => {
  // With a single section, the distance to the pointer decides which end moves. The line is split
  // half way, at x = 200, so the other end keeps its height.
  const level = { ...line, end: { ...end, y: 0 }, path: path('100,10 300,10') };
  const drag = { sectionIndex: 0, offset: { x: 0, y: 25 }, from: { x, y: 10 } };
  expect(text(changeRelationshipPosition(level, drag).path)).toBe(expected);
});

test('an end of a straight line goes around its box, where the line to the pointer meets it', () => {
  const straight: UIRelationship = { ...line, path: path('100,25 300,125'), lineType: 'Oblique' };
  const drag = (x: number, y: number): UIRelationship =>
    changeRelationshipPosition(straight, { sectionIndex: 0, offset: { x, y }, from: { x: 110, y: 30 } });

  expect(text(drag(0, 15).path)).toBe('100,40 300,125');
  expect(drag(-50, 25)).toMatchObject({ path: path('50,50 300,125'), start: { side: 'bottom' } });
  // Seen from 300,125, the pointer at 100,-175 lies in a direction that misses the box, so the
  // same object comes back, not a copy.
  expect(drag(0, -200)).toBe(straight);
});

test('an end that slides past a corner goes on around it', () => {
  const box: RelationshipEnd = { id: 'a', x: 0, y: 100, width: 100, height: 50, side: 'top' };

  expect(changeOrthogonalLineSide(path('105,100 105,40 300,40'), box)).toEqual({
    path: path('100,120 120,120 120,40 300,40'),
    side: 'right',
  });
  // With five points, and the third at x = 300 already beyond the detour at 100 + 20, the line
  // goes straight to that column.
  expect(changeOrthogonalLineSide(path('105,100 105,40 300,40 300,10 310,10'), box).path).toEqual(
    path('100,120 300,120 300,40 300,10 310,10'),
  );
  expect(changeOrthogonalLineSide(path('99,100 99,40'), box).side).toBe('top');
});

// If both boxes move, the whole path shifts with the start, and only the difference is applied to
// the end. A box of height 20 no longer reaches the line's end at 25, so that goes half a row
// above the lower edge: 20 - 9 = 11.
test.each([
  ['both move', { x: 10, y: 20 }, { x: 310, y: 120 }, '110,45 210,45 210,145 310,145'],
  ['they move apart', { x: 10 }, { x: 310, y: 320 }, '110,25 210,25 210,345 310,345'],
  ['one gets higher and both go far', { x: 400, height: 80 }, { x: 700 }, '500,25 600,25 600,125 700,125'],
  ['the first moves', { x: 10, y: 20 }, {}, '110,45 200,45 200,125 300,125'],
  ['the second moves', {}, { x: 310, y: 120 }, '100,25 200,25 200,145 310,145'],
  ['the first comes too near', { x: 110 }, {}, '210,25 230,25 230,125 300,125'],
  ['the first comes above the second', { x: 250 }, {}, '350,25 420,25 420,125 400,125'],
  ['the first gets as wide', { width: 350 }, {}, '350,25 420,25 420,125 400,125'],
  ['the first goes beyond the second', { x: 600 }, {}, '700,25 720,25 720,125 400,125'],
  ['one gets higher', { height: 80 }, {}, '100,25 200,25 200,125 300,125'],
  ['one gets too low', { height: 20 }, {}, '100,11 200,11 200,125 300,125'],
])('a line shaped by hand follows its boxes when %s', (_, ofStart, ofEnd, expected) => {
  expect(text(moveLineWithBoxes(line, { start: { ...start, ...ofStart }, end: { ...end, ...ofEnd } }).path)).toBe(
    expected,
  );
});

// In the second case the line turns at x = 20 - 20 = 0, and its new level section lies half way
// between 50 and 225, rounded to 138.
test.each([
  ['moves', { x: 500, y: 200 }, '50,50 50,225 500,225'],
  ['comes above it', { x: 20, y: 200 }, '50,50 50,138 0,138 0,225 20,225'],
])('a line with one corner stays at its column when the box at its other end %s', (_, ofEnd, expected) => {
  const below: UIRelationship = { ...line, start: { ...start, side: 'bottom' }, path: path('50,50 50,125 300,125') };
  expect(text(moveLineWithBoxes(below, { start, end: { ...end, ...ofEnd } }).path)).toBe(expected);
});

test('an end in the middle of a side stays there when the box gets wider', () => {
  const below: UIRelationship = { ...line, start: { ...start, side: 'bottom' }, path: path('50,50 50,125 300,125') };
  expect(text(moveLineWithBoxes(below, { start: { ...start, width: 200 }, end }).path)).toBe('100,50 100,125 300,125');
});

// The section starts at y = 75. At 30 or 120 it is only 5 from a parallel neighbour, less than 20,
// and joins its level. At 85 it is far enough from both.
test.each([
  [-45, '100,25 250,25 250,125 300,125'],
  [45, '100,25 150,25 150,125 300,125'],
  [10, '100,25 150,25 150,85 250,85 250,125 300,125'],
])('a section dragged by %i leaves no jog', (y, expected) => {
  const stairs = { ...line, path: path('100,25 150,25 150,75 250,75 250,125 300,125') };
  const drag = { sectionIndex: 2, offset: { x: 0, y }, from: { x: 0, y: 0 } };
  expect(text(changeRelationshipPosition(stairs, drag).path)).toBe(expected);
});

const held = { ...line, start: { ...start, anchor: 25 }, end: { ...end, anchor: 25 } };

test('a line shaped by hand ends at its rows, also after those have moved, and its middle stays', () => {
  const below = { ...held, start: { ...held.start, anchor: 43 } };
  expect(text(moveEndsToRows(held).path)).toBe(text(line.path));
  expect(text(moveEndsToRows(below).path)).toBe('100,43 200,43 200,125 300,125');
  const straight = { ...below, end: { ...held.end, y: 0 }, path: path('100,25 300,25') };
  expect(text(moveEndsToRows(straight).path)).toBe('100,43 200,43 200,25 300,25');
});

// A drag by 20 stays on the right side, so the end keeps its row at 25 and the line bends 20
// beside the box. With -60 the end passes the upper corner, and rows don't hold an end on the top
// side.
test.each([
  ['bends beside its box', 20, '100,25 120,25 120,45 200,45 200,125 300,125'],
  ['goes to another side', -60, '80,0 80,-20 200,-20 200,125 300,125'],
])('a line that belongs to a row and is dragged away from it %s', (_, y, expected) => {
  const drag = { sectionIndex: 0, offset: { x: 0, y }, from: { x: 0, y: 0 } };
  expect(text(changeRelationshipPosition(held, drag).path)).toBe(expected);
});

test('finds the section that was pressed', () => {
  expect(
    [
      { x: 150, y: 20 },
      { x: 203, y: 80 },
      { x: 290, y: 130 },
    ].map((point) => getNearestSection(line.path, point)),
  ).toEqual([0, 1, 2]);
});
