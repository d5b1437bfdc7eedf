/*
 * Moves a pointer sideways across frames, one of them within another, and checks which container a
 * drop would go to at the end.
 */
import { expect, test } from 'vitest';
import type { SceneContainer } from '../../../diagrams/scene/sceneItems.ts';
import { followIntoContainers } from './followIntoContainers.ts';

const frame = (id: string, x: number, width: number) => ({ id, x, y: 0, width, height: 10 }) as SceneContainer;
/** The frame of `care` has grown around that of `billing`. */
const frames = [frame('billing', 100, 100), frame('care', 0, 300), frame('archive', 400, 100)];

// After the name come the container of what is dragged, the x of the press and of each move, and
// the expected id. In 150, 350, 150 from `billing`, 350 lies in no frame, so the last step enters
// two at once; its own is sorted last, which gives undefined.
test.each([
  ['stays where it is pressed', 'billing', [150, 151], undefined],
  ['goes into what was under it from the beginning', 'billing', [150, 250], undefined],
  ['leaves that and comes back', 'billing', [150, 350, 250], 'care'],
  ['comes back to its own', 'billing', [150, 350, 250, 150], undefined],
  ['comes back to both at once', 'billing', [150, 350, 150], undefined],
  ['goes into a frame within its own', 'care', [50, 150], 'billing'],
  ['goes out of that again', 'care', [50, 150, 250], undefined],
  ['goes into another one', 'billing', [150, 450], 'archive'],
  ['has none, and goes into two', undefined, [350, 250, 150], 'billing'],
] as const)('what %s', (_, ownId, [start, ...way], container) => {
  const follow = followIntoContainers(() => frames, { point: { x: start, y: 5 }, ownId });
  expect(way.map((x) => follow({ x, y: 5 })?.id).at(-1)).toBe(container);
});
