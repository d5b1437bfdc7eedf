import { expect, test } from 'vitest';
import { emptyLayout } from '../../model/layout.ts';
import { createJoinedModel } from '../../testing/joinedModel.ts';
import { growInPlace } from './growInPlace.ts';

test.each([
  ['far away', { x: 900, y: 900 }, { width: 300, height: 300 }],
  ['below', { x: 50, y: 200 }, { width: 300, height: 184 }],
  ['beside', { x: 200, y: 50 }, { width: 184, height: 300 }],
  ['close by', { x: 0, y: 105 }, { width: 300, height: 100 }],
  ['on top of it already', { x: 50, y: 50 }, { width: 300, height: 300 }],
])('a box grows up to a neighbour that is %s', (_, place, expected) => {
  const size = { width: 100, height: 100 };
  const [box, neighbour] = [
    { id: 'a', x: 0, y: 0, ...size },
    { id: 'b', ...place, ...size },
  ];
  const diagram = { model: createJoinedModel(['a>b']), layout: { ...emptyLayout, erd: [box, neighbour] } };

  expect(growInPlace(diagram, new Map([['a', { width: 300, height: 300 }]])).erd).toEqual([
    { ...box, ...expected },
    neighbour,
  ]);
});
