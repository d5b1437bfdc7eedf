/*
 * Checks the exact corners of the paths that routeAroundBoxes returns for lines between two boxes
 * of 100 by 100. Each case writes its paths as text, which the test turns into points and back for
 * the comparison. Changed distances or tie-breaks in the routing therefore show up here as other
 * numbers.
 */
import { expect, test } from 'vitest';
import type { Rectangle, Side } from '../../model/layout.ts';
import { routeAroundBoxes } from './detours.ts';

const square = (x: number, y: number) => ({ id: `${x}`, x, y, width: 100, height: 100 });
/** With a gap of 100 where it is given one. */
const wall = (x: number, gap = 2000): readonly Rectangle[] => [
  { x, y: -2000, width: 100, height: 2000 + gap },
  { x, y: gap + 100, width: 100, height: 2000 },
];

interface Case {
  readonly ends: readonly [ReturnType<typeof square>, Side, ReturnType<typeof square>, Side];
  readonly path: string;
  readonly between: readonly Rectangle[];
  /**
   * Equal to the path where the line must stay unchanged.
   */
  readonly expected: string;
}
const left = square(0, 0);
const straight: Pick<Case, 'ends' | 'path'> = {
  ends: [left, 'right', square(600, 0), 'left'],
  path: '100,50 600,50',
};
/**
 * Detours here keep 14 from the boxes they pass: above a box whose top is at 20, the level is 6,
 * which needs less climbing from 50 than 134 below it. On equal climbs the smaller coordinate
 * wins, hence -14 rather than 114.
 */
const cases: Readonly<Record<string, Case>> = {
  'stays as it is beside other boxes': { ...straight, between: [square(300, 53)], expected: straight.path },
  'passes a box on its shorter side': {
    ...straight,
    between: [square(300, 20)],
    expected: '100,50 127,50 127,6 573,6 573,50 600,50',
  },
  'stays under what it finds no way around': { ...straight, between: wall(300), expected: straight.path },
  'changes its level between two columns whose gaps lie apart': {
    ends: [left, 'right', square(800, 0), 'left'],
    path: '100,50 800,50',
    between: [...wall(300, -150), ...wall(500, 150)],
    expected: '100,50 286,50 286,-64 486,-64 486,164 780,164 780,50 800,50',
  },
  'leaves a box that has another close below': {
    ends: [left, 'bottom', square(0, 270), 'top'],
    path: '50,100 50,270',
    between: [square(0, 135)],
    expected: '50,100 50,121 -14,121 -14,249 50,249 50,270',
  },
  'turns before a box that it can avoid so': {
    ends: [left, 'right', square(600, 300), 'left'],
    path: '100,50 576,50 576,350 600,350',
    between: [square(300, 0)],
    expected: '100,50 127,50 127,350 600,350',
  },
  'leads down past a box as well': {
    ends: [left, 'bottom', square(0, 600), 'top'],
    path: '50,100 50,600',
    between: [square(20, 300)],
    expected: '50,100 50,127 6,127 6,573 50,573 50,600',
  },
};

test.each(Object.entries(cases))(
  'a line %s',
  (_, { ends: [start, startSide, end, endSide], path, between, expected }) => {
    const points = path.split(' ').map((point) => {
      const [x = 0, y = 0] = point.split(',').map(Number);
      return { x, y };
    });
    const line = { start: { ...start, side: startSide }, end: { ...end, side: endSide }, path: points };

    // The finder may ignore the area, since the routing checks distances itself. Both end boxes
    // are included, so they are obstacles too.
    const way = routeAroundBoxes(line, () => [start, end, ...between]);
    expect(way.map(({ x, y }) => `${x},${y}`).join(' ')).toBe(expected);
  },
);
