/*
 * Checks on the example shop that a hidden view is left out of selecting all, moves with its
 * container, and gives way to a box put in its place once it is shown again.
 */
import { expect, test } from 'vitest';
import { createBoxFinder } from '../../../diagrams/layout/containers.ts';
import { intersects } from '../../../diagrams/geometry/rectangles.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { optionsChanged } from '../../store/options.ts';
import { selectAllBoxes } from '../selection/selectAll.ts';
import { getSelectedBoxIds } from '../selection/selectObjects.ts';
import { getFrames } from './keepApart.ts';
import { showModelViews } from './hiddenBoxes.ts';
import { moveBoxes } from './moveBoxes.ts';

test('hidden views go along with their schema, stay unselected, and get room when they are shown again', () => {
  const { dispatch, getState } = createShopStore();
  const { options, mainModel } = getState();
  const find = (id: string) => createBoxFinder(getState().layout)(id)!;
  dispatch(optionsChanged({ ...options, general: { ...options.general, hideModelViews: true } }));
  dispatch(selectAllBoxes);
  expect(getSelectedBoxIds(getState().selection)).not.toContain('openOrders');

  const before = find('openOrders');
  const [frame] = getFrames(getState()).filter(({ id }) => id === 'sales');
  // Only collections are listed, so openOrders can move by 500 and 70 only through the container's
  // own shift.
  const boxes = mainModel.collections!.map(({ id }) => ({ id, x: find(id).x + 500, y: find(id).y + 70 }));
  dispatch(moveBoxes({ boxes, containers: [{ id: 'sales', x: frame!.x + 500, y: frame!.y + 70 }] }));
  expect(find('openOrders')).toMatchObject({ x: before.x + 500, y: before.y + 70 });

  const { x, y } = find('openOrders');
  const orders = find('orders');
  // Puts orders exactly where the hidden view lies, so that showing it has an overlap to resolve.
  dispatch(moveBoxes({ boxes: [{ id: 'orders', x, y }], containers: [] }));
  dispatch(showModelViews);
  expect(find('orders')).toMatchObject({ x, y });
  // The size of orders was read before its move, hence the new x and y. Together with the line
  // above, this proves that the view moved aside.
  expect(intersects(find('openOrders'), { ...orders, x, y })).toBe(false);
});
