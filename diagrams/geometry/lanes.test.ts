/*
 * Checks which lane a line's upright section ends up in when another line is already in the index.
 * Each case gives a path, the expected x and the boxes in the way.
 */
import { expect, test } from 'vitest';
import type { Rectangle } from '../../model/layout.ts';
import { indexLanes } from './laneIndex.ts';
import { moveToFreeLanes } from './lanes.ts';
import type { Path } from './line.ts';

const read = (path: string): Path =>
  path.split(' ').map((point) => {
    const [x = 0, y = 0] = point.split(',').map(Number);
    return { x, y };
  });

/** Paths, and where the line's upright section runs in the end. Another runs at 60, from the left above to the right below. */
const cases: Readonly<Record<string, readonly [path: string, expected: number, ...boxes: readonly Rectangle[]]>> = {
  'keeps its lane where no other runs': ['0,400 60,400 60,500 100,500', 60],
  'shares it with one of the same field': ['0,100 60,100 60,400 100,400', 60],
  'gives way where it crosses the other least': ['0,200 60,200 60,400 100,400', 52],
  'gives way to the side that it comes from': ['100,200 60,200 60,280 100,280', 68],
  'meets no box when it gives way': ['0,200 60,200 60,400 100,400', 68, { x: 20, y: 320, width: 30, height: 20 }],
};

test.each(Object.entries(cases))('a line %s', (_, [path, expected, ...boxes]) => {
  const { add, findBeside } = indexLanes();
  // This upright section at x = 60, from y = 100 to 300, is the one to avoid.
  add(read('0,100 60,100 60,300 100,300'));

  // The tested line isn't added to the index, so it can't find its own sections.
  const led = moveToFreeLanes(read(path), findBeside, () => boxes);
  // Only an x is followed by a comma, so y values stay unchanged.
  expect(led).toEqual(read(path.replaceAll('60,', `${expected},`)));
});
