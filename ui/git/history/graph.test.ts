/*
 * Checks the lanes and line points that `layOutGraph` computes, and the SVG path that
 * `generatePath` draws through such points.
 */
import { expect, test } from 'vitest';
import { generatePath } from './generatePath.ts';
import { layOutGraph } from './graph.ts';

const commit = (commitHash: string, ...parents: readonly string[]) => ({
  commitHash,
  parents,
  color: 0,
  date: '',
  author: '',
  message: '',
  refs: [],
});

test('a merge leads to both of its branches, and a line to a later page runs out of this one', () => {
  const { dots, lines, laneCount } = layOutGraph([
    { commitHash: null, message: '', files: [], parents: ['merge'] },
    commit('merge', 'main', 'side'),
    commit('side', 'root'),
    commit('main', 'root'),
  ]);
  expect(laneCount).toBe(2);
  expect(dots.map(({ lane }) => lane)).toEqual([0, 0, 1, 0]);
  const ways = lines.map(({ points }) => points.map(({ x, y }) => `${x},${y}`).join(' '));
  // Lines are listed in the order in which their ends are reached, so the one to `side` comes
  // before the one to `main`. `root` is in none of the four rows, so both lines to it end at 4 -
  // 0.5 = 3.5.
  expect(ways).toEqual(['0,0 0,1', '0,1 1,2', '0,1 0,2 0,3', '1,2 1,3 1,3.5', '0,3 0,3.5']);
});

test('the only commit has its dot', () => {
  expect(layOutGraph([commit('root')])).toMatchObject({ dots: [{ lane: 0 }], laneCount: 1 });
});

test.for([
  ['in one lane', [0, 0, 0], 'M 0 0  L 0 10 L 0 20'],
  ['of a branch that begins', [0, 8], 'M 0 0  C 4 0, 8 0, 8 10'],
  ['back into a lane', [8, 8, 0], 'M 8 0  L 8 10 C 8 15, 0 15, 0 20'],
] as const)('draws the line %s', ([, xs, path]) => {
  // Rows are 10 apart here, so the curve back from x 8 to 0 has both control points at half
  // height, y 15.
  expect(generatePath(xs.map((x, index) => ({ x, y: index * 10 })))).toBe(path);
});
