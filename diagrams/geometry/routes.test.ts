/*
 * Checks the way from two boxes to the points of a line: `chooseSides` picks the sides,
 * `getSideUsage` orders the lines on them, and `calcConnectionPath` returns the points. The points
 * are joined to one string, so that a whole route can be compared at a glance. Boxes are 100 wide
 * and 50 high, so a line that has a side for itself and no anchor ends at 50 or 25 along it.
 */
import { expect, test } from 'vitest';
import type { RelationshipEnd, UIRelationship } from './line.ts';
import { calcConnectionPath, chooseSides } from './routes.ts';
import { getSideUsage } from './sideUsage.ts';

const measures = { relationship: { padding: 50 } };
const end = (id: string, x: number, y: number, anchor?: number): Omit<RelationshipEnd, 'side'> => ({
  id,
  x,
  y,
  width: 100,
  height: 50,
  ...(anchor === undefined ? {} : { anchor }),
});
const connect = (id: string, from: ReturnType<typeof end>, to: ReturnType<typeof end>): UIRelationship => {
  const [startSide, endSide] = chooseSides(from, to);
  return { id, start: { ...from, side: startSide }, end: { ...to, side: endSide }, path: [], lineType: 'Orthogonal' };
};
/**
 * The line has to be part of the usage too, since its place on a side is looked up there by its
 * id.
 */
const route = (line: UIRelationship, others: readonly UIRelationship[] = []): string =>
  calcConnectionPath(line, getSideUsage([line, ...others]), measures)
    .map(({ x, y }) => `${x},${y}`)
    .join(' ');

const box = end('box', 0, 0);
/**
 * In the first route, the middle would be 200, but the lane before the right-hand box gives 300 -
 * 40 = 260, which is greater. In the second one, the lane would give 100, so the middle at 120
 * counts.
 */
const routes: readonly [string, UIRelationship, string][] = [
  ['crosses before the right-hand box', connect('a', box, end('b', 300, 100)), '100,25 260,25 260,125 300,125'],
  ['meets half-way where there is little room', connect('a', box, end('b', 140, 100)), '100,25 120,25 120,125 140,125'],
  ['the same the other way round', connect('a', end('b', 300, 90), box), '300,115 244,115 244,25 100,25'],
  ['runs straight where it can', connect('a', box, end('b', 300, 0)), '100,25 300,25'],
  ['goes down to a box below', connect('a', box, end('b', 10, 300)), '50,50 50,175 60,175 60,300'],
  [
    'lines of rows keep to the left and right',
    connect('a', end('box', 0, 0, 10), end('b', 10, 300, 20)),
    '100,10 146,10 146,320 110,320',
  ],
  ['to its own box, around the corner', connect('a', box, box), '50,0 50,-25 125,-25 125,25 100,25'],
  [
    'from row to row of one box',
    connect('a', end('box', 0, 0, 10), end('box', 0, 0, 40)),
    '100,10 125,10 125,40 100,40',
  ],
];
test.each(routes)('%s', (_, line, expected) => {
  expect(route(line)).toBe(expected);
});

// Seen from the right side of `box`, the other ends lie at -175 and 225, so `upper` comes first:
// 50 / 3 rounds to 17, and 100 / 3 to 33.
test('lines share a side in the order of the boxes that they lead to', () => {
  const upper = connect('upper', box, end('b', 300, -200));
  const lower = connect('lower', box, end('c', 300, 200));

  expect([route(upper, [lower]), route(lower, [upper])].map((path) => path.split(' ')[0])).toEqual([
    '100,17',
    '100,33',
  ]);
});

test('an oblique line has its two ends only', () => {
  expect(route({ ...connect('a', box, end('b', 300, 100)), lineType: 'Oblique' })).toBe('100,25 300,125');
});
