/*
 * Checks three pieces of pointer handling without a browser: what moves along with a container,
 * where a dropped field lands, and when the wheel scrolls rows. The scenes are built from the
 * example shop's store, and hits and stage are small hand-made objects with just the members that
 * the tested code reads.
 */
import { expect, test } from 'vitest';
import type { BoxMove } from '../../../diagrams/actions.ts';
import { getDiagramContent } from '../../../diagrams/scene/diagramContent.ts';
import { createScene } from '../../../diagrams/scene/scene.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { getDiagramSource } from '../../editing/diagramViews/diagramSource.ts';
import { addAnnotation } from '../../editing/items/addAnnotation.ts';
import { selectBoxes } from '../../editing/selection/selectObjects.ts';
import type { GestureStage } from './gesture.ts';
import { getMovedTogether } from './gestures.tsx';
import { findFieldPlaces } from './rowGestures.tsx';
import { findRowScroll } from './wheel.ts';

test('a container takes along what it holds, and the rectangles around that', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(selectBoxes(['customers', 'orders']));
  const inside = dispatch(addAnnotation({ type: 'rectangle' }));
  // The counterpart to the rectangle above: it isn't around the selected boxes, and its id must
  // not turn up among those that moved.
  dispatch(addAnnotation({ type: 'rectangle', position: { x: 700, y: 300 } }));
  const content = getDiagramContent(getDiagramSource(getState()), undefined);
  const scene = createScene(content);
  const moves: BoxMove[] = [];
  const stage = {
    getScene: () => scene,
    getContent: () => content,
    getSelection: () => ({ itemIds: [], relationshipIds: [] }),
    // push returns a number, which has no x or y. So moveBy stops before it asks for the view,
    // which this stage doesn't have.
    getActions: () => ({ onMoveBoxes: (move: BoxMove) => moves.push(move) }),
  } as unknown as GestureStage;
  getMovedTogether(
    stage,
    scene.containers.find(({ id }) => id === 'sales')!,
  ).moveBy({ x: 10, y: 20 });

  const ids = moves.flatMap(({ boxes }) => boxes.map(({ id }) => id));
  // The container itself is missing here because moveBy reports containers in a list apart from
  // boxes.
  expect(ids.toSorted()).toEqual(['customers', 'orders', 'openOrders', 'note', inside].toSorted());
});

test.each([
  ['on the header', 10, { position: 'inside', targetPath: ['customers'] }],
  ['below the last row', 1000, { position: 'bottom', targetPath: ['customers', 'address'] }],
])('a field that is let go %s', (_, down, place) => {
  const { getState } = createShopStore();
  const scene = createScene(getDiagramContent(getDiagramSource(getState()), undefined));
  const item = scene.boxes.find(({ id }) => id === 'customers')!;
  // Keeps the point within the box: 1000 becomes one less than its height, which is the empty
  // space under the rows.
  const y = Math.min(down, item.height - 1);
  const hit = { kind: 'box' as const, item, part: { name: y > 30 ? ('body' as const) : ('header' as const) } };
  const [found] = findFieldPlaces({ getHit: () => hit }, { x: item.x + 20, y: item.y + y });
  expect(found?.place).toEqual(place);
});

test.each([
  ['scrolls the rows of a selected one', ['customers'], 60, 5, { id: 'customers', scroll: 5 }],
  ['stops at its last row', ['customers'], 60, 1000, { id: 'customers', scroll: 45 }],
  ['moves the view over any other', ['orders'], 60, 5, undefined],
  ['moves the view where no row is hidden', ['customers'], 1000, 5, undefined],
])('the wheel over a box %s', (_, itemIds, height, distance, expected) => {
  const { getState } = createShopStore();
  const scene = createScene(getDiagramContent(getDiagramSource(getState()), undefined));
  // Only the height is replaced, since the room for rows follows from it. At 60 some rows are
  // hidden and the scroll ends at 45; at 1000 all fit, and the wheel is left to the view.
  const item = { ...scene.boxes.find(({ id }) => id === 'customers')!, height };

  expect(findRowScroll({ kind: 'box', item, part: { name: 'body' } }, { itemIds }, distance)).toEqual(expected);
});
