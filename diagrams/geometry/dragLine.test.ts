import { expect, test } from 'vitest';
import {
  applyOffsetToRelationship,
  changeOrthogonalLineSide,
  changeRelationshipPosition,
  getNearestSection,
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

const drags: readonly [string, number, { x: number; y: number }, string][] = [
  ['an inner section moves across its direction', 1, { x: 30, y: 99 }, '100,25 230,25 230,125 300,125'],
  ['an end slides along its box', 0, { x: 99, y: 10 }, '100,35 200,35 200,125 300,125'],
  ['the other end does the same', 2, { x: 99, y: -10 }, '100,25 200,25 200,115 300,115'],
];
test.each(drags)('%s', (_, sectionIndex, offset, expected) => {
  expect(text(changeRelationshipPosition(line, { sectionIndex, offset, from: { x: 0, y: 0 } }).path)).toBe(expected);
});

test('an end of a straight line goes around its box, where the line to the pointer meets it', () => {
  const straight: UIRelationship = { ...line, path: path('100,25 300,125'), lineType: 'Oblique' };
  const drag = (x: number, y: number): UIRelationship =>
    changeRelationshipPosition(straight, { sectionIndex: 0, offset: { x, y }, from: { x: 110, y: 30 } });

  expect(text(drag(0, 15).path)).toBe('100,40 300,125');
  expect(drag(-50, 25)).toMatchObject({ path: path('50,50 300,125'), start: { side: 'bottom' } });
  expect(drag(0, -200)).toBe(straight);
});

test('an end that slides past a corner goes on around it', () => {
  const box: RelationshipEnd = { id: 'a', x: 0, y: 100, width: 100, height: 50, side: 'top' };

  expect(changeOrthogonalLineSide(path('105,100 105,40 300,40'), box)).toEqual({
    path: path('100,120 120,120 120,40 300,40'),
    side: 'right',
  });
  expect(changeOrthogonalLineSide(path('105,100 105,40 300,40 300,10 310,10'), box).path).toEqual(
    path('100,120 300,120 300,40 300,10 310,10'),
  );
  expect(changeOrthogonalLineSide(path('99,100 99,40'), box).side).toBe('top');
});

test('a line shaped by hand follows its boxes', () => {
  const offset = { x: 10, y: 20 };
  const movedStart = { ...start, x: 10, y: 20 };
  const movedEnd = { ...end, x: 310, y: 120 };

  expect(
    text(applyOffsetToRelationship({ ...line, start: movedStart, end: movedEnd }, { start: offset, end: offset }).path),
  ).toBe('110,45 210,45 210,145 310,145');
  expect(text(applyOffsetToRelationship({ ...line, start: movedStart }, { start: offset }).path)).toBe(
    '110,45 210,45 210,125 300,125',
  );
  expect(text(applyOffsetToRelationship({ ...line, end: movedEnd }, { end: offset }).path)).toBe(
    '100,25 210,25 210,145 310,145',
  );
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
