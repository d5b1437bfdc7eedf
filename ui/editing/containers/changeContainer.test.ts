/*
 * Moves collections and views of the example shop between its databases 'sales' and 'archive',
 * then checks where views, boxes, lookups and query texts end up. Thunks are dispatched to a fresh
 * store in each case, so a case sees no change of another one. A view that is tied to its
 * collection follows it and can't leave without it, which most of the expectations rest on.
 */
import { expect, test } from 'vitest';
import { createShopStore, shopModel } from '../../../testing/exampleShop.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { moveBoxes } from '../diagramViews/moveBoxes.ts';
import { copyToClipboard, pasteFromClipboard } from '../items/pasteItems.ts';
import { removeObjects } from '../items/removeObjects.ts';
import { setSelectedObject } from '../selection/selectObjects.ts';
import { changeContainer } from './changeContainer.ts';

const run = (...thunks: readonly Thunk[]) => {
  const { dispatch, getState } = createShopStore();
  thunks.forEach((thunk) => dispatch(thunk));
  const { mainModel, layout } = getState();
  return { layout, containers: mainModel.views?.map(({ bucketId }) => bucketId) };
};

test('a view of MongoDB stays in the database of the collection that it shows, wherever it is put', () => {
  expect(run(changeContainer({ ids: ['orders'], bucketId: 'archive' })).containers).toEqual(['archive']);
  // The view is tied to orders, which stays in 'sales', so its id is dropped from the move and
  // nothing changes.
  expect(run(changeContainer({ ids: ['openOrders'], bucketId: 'archive' })).containers).toEqual(['sales']);
  expect(
    run(
      setSelectedObject({ category: 'view', path: ['openOrders'] }),
      copyToClipboard,
      setSelectedObject({ category: 'bucket', path: ['archive'] }),
      pasteFromClipboard(),
    ).containers,
  ).toEqual(['sales', 'sales']);
});

// One of the two ends has to stay behind for the lookup to be named. When both move, the view
// comes along with orders and again shares a database with customers.
test.each([
  [['customers'], 'openOrders'],
  [['orders'], 'openOrders'],
  [['orders', 'customers'], undefined],
])('a view of orders is named where its lookup of customers leads to another database: %o move', (ids, expected) => {
  const { dispatch, getState } = createShopStore();
  const pipeline = JSON.stringify([{ $lookup: { from: 'customers', as: 'buyer' } }]);
  const views = shopModel.views!.map((view) => ({ ...view, pipeline }));
  dispatch(modelReplaced({ model: { ...shopModel, views } }));
  dispatch(changeContainer({ ids, bucketId: 'archive' }));
  // Without a toast about lookups, the split finds no 'now: ', and index 1 gives undefined.
  expect(getState().toast.text.split('now: ')[1]).toBe(expected);
});

test('a collection that is dragged into another database brings its view beside it', () => {
  // An undefined diagramId stands for the main diagram, so orders counts as already put in place
  // there. The view isn't among the given ids and gets a free place near it.
  const placedOn = { diagramId: undefined };
  const { layout } = run(changeContainer({ ids: ['orders'], bucketId: 'archive', placedOn }));
  const [orders, view] = ['orders', 'openOrders'].map((id) => layout.erd.find((box) => box.id === id)!);

  expect(orders).toMatchObject({ x: 500, y: 100 });
  expect(Math.hypot(view!.x - orders!.x, view!.y - orders!.y)).toBeLessThan(300);
});

test('a view that is dragged into another database is back where it was', () => {
  const { dispatch, getState } = createShopStore();
  const { layout } = getState();
  const boxes = [{ id: 'openOrders', x: 950, y: 60 }];
  dispatch(moveBoxes({ boxes, containers: [], targetContainerId: 'archive' }));

  // Comparing all boxes also shows that no other one was pushed aside.
  expect(getState().layout.erd).toEqual(layout.erd);
});

test.each([
  ['into another schema', changeContainer({ ids: ['open'], bucketId: 'archive' }), 'archive.open'],
  ['out of a schema that is deleted', removeObjects(['sales']), 'open'],
])('queries follow a view that they read %s', (_, change, written) => {
  const { dispatch, getState } = createShopStore();
  // 'open' has no viewOn, so it can move by itself. It has to stay in the list when 'sales' is
  // deleted, as 'late' is read at index 1 below.
  const views = [
    { id: 'open', name: 'open', bucketId: 'sales' },
    { id: 'late', name: 'late', bucketId: 'archive', selectStatement: 'SELECT id FROM sales.open' },
  ];
  dispatch(modelReplaced({ model: { ...shopModel, views } }));
  dispatch(change);
  expect(getState().mainModel.views?.[1]).toMatchObject({ selectStatement: `SELECT id FROM ${written}` });
});
