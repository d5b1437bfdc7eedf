/*
 * Checks that a box grows only into free room, while its neighbours stay where they are. The first
 * test varies the place of a single neighbour, and the second adds a container whose frame has to
 * grow along with its member.
 */
import { expect, test } from 'vitest';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import { emptyLayout } from '../../model/layout.ts';
import { createJoinedModel } from '../../testing/joinedModel.ts';
import { growInPlace } from './growInPlace.ts';
import { getContainerInset } from './putPosition.ts';

// Growth stops 16 before a neighbour, so one at 200 leaves 200 - 16 = 184. At 105 only 89 would be
// left, but a box never shrinks below its present 100. A neighbour that it already overlaps is no
// obstacle.
test.each([
  ['far away', { x: 900, y: 900 }, { width: 300, height: 300 }],
  ['below', { x: 50, y: 200 }, { width: 300, height: 184 }],
  ['beside', { x: 200, y: 50 }, { width: 184, height: 300 }],
  ['close by', { x: 0, y: 105 }, { width: 300, height: 100 }],
  ['on top of it already', { x: 50, y: 50 }, { width: 300, height: 300 }],
])('a box grows up to a neighbour that is %s', (_, place, expected) => {
  const size = { width: 100, height: 100 };
  const box = { id: 'a', x: 0, y: 0, ...size };
  const neighbour = { id: 'b', ...place, ...size };
  const diagram = { model: createJoinedModel(['a>b']), layout: { ...emptyLayout, erd: [box, neighbour] } };

  expect(growInPlace(diagram, new Map([['a', { width: 300, height: 300 }]])).erd).toEqual([
    { ...box, ...expected },
    neighbour,
  ]);
});

// Box a alone would pass to the left of c, but the frame around a and b reaches over c's columns
// and must end at 400 - 16. The member ends one inset above that.
test('a member stops where its frame would cover what stands far from the member itself', () => {
  const size = { width: 100, height: 100 };
  const erd = [
    { id: 'a', x: 0, y: 0, ...size },
    { id: 'b', x: 900, y: 0, ...size },
    { id: 'c', x: 900, y: 400, ...size },
  ];
  const model = {
    ...createJoinedModel(['a>b', 'b>c']),
    buckets: [{ id: 'home', name: '', collectionIds: ['a', 'b'] }],
  };
  const layout = growInPlace({ model, layout: { ...emptyLayout, erd } }, new Map([['a', { height: 900 }]]));

  expect(layout.erd[0]?.height).toBe(400 - 16 - getContainerInset(erdConfig));
});
