/*
 * Checks that an item which is cut and pasted moves with all that refers to it, as if it had been
 * dragged, and does not become a mere copy. Most tests open a store with a model full of
 * references, cut, select a place and paste, then compare model and layout. Others cover what ends
 * the move and turns the paste into a copy, and how cutting and pasting work across diagram views.
 */
import { expect, test } from 'vitest';
import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import type { View } from '../../../model/view.ts';
import { getItemCategory } from '../../../modelling/itemCategory.ts';
import { createShopStore, shopModel } from '../../../testing/exampleShop.ts';
import { changeContainer } from '../containers/changeContainer.ts';
import { createNewDiagramView } from '../diagramViews/addDiagramView.ts';
import { moveBoxes } from '../diagramViews/moveBoxes.ts';
import { cutPasteDroppedFields } from '../fields/moveFields.ts';
import { setSelectedObjects } from '../selection/selectObjects.ts';
import { getDocument } from '../../store/document.ts';
import { undo } from '../../store/history.ts';
import { modelPropertiesChanged } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { watchModel } from '../../validation/watchModel.ts';
import type { Host } from '../../host/host.ts';
import { closeTab, openTab } from '../tabs/tabActions.ts';
import { addAnnotation } from './addAnnotation.ts';
import { cutItem } from './deleteItems.ts';
import { pasteFromClipboard } from './pasteItems.ts';
import { removeObjects } from './removeObjects.ts';

const shown: Field = {
  id: 'shown',
  name: 'bought by',
  type: 'reference',
  refType: 'collectionReference',
  refIdPath: ['orders', 'buyer'],
};
const indexes = [{ id: 'index', name: 'by buyer', key: [{ keyId: 'buyer', type: 'ascending' }] }];
/**
 * The column stands in the filter by its name within a text: filter('buyer') gives
 * {"buyer":{"$exists":true}}. A move thus has to deal with more than ids and paths.
 */
const filter = (name: string): string => `{"${name}":{"$exists":true}}`;
/**
 * The key and the filter use different columns, so cutting the filtered one touches an index whose
 * own key is still complete.
 */
const indexOf = (key: string, name: string) => [
  { id: `index on ${key}`, name, key: [{ keyId: key, type: 'ascending' }], partialFilterExpression: filter(name) },
];
const queried = (viewOn: string, name: string): View => ({
  id: `by ${name}`,
  name: `by ${name}`,
  viewOn,
  pipeline: `[{"$match":${filter(name)}},{"$sort":{"${name}":1}}]`,
});
/**
 * Each column that is cut below has uses of several kinds: index keys, filters, a property of a
 * view and queries. The first view lies in archive, so what is pasted beside it is expected there.
 */
const model: Model = {
  ...shopModel,
  collections: [
    { ...shopModel.collections![0]!, indexes: indexOf('address', 'customerId') },
    { ...shopModel.collections![1]!, indexes: [...indexes, ...indexOf('orderId', 'buyer')] },
  ],
  views: [
    { ...shopModel.views![0]!, bucketId: 'archive', properties: [shown], description: 'To be sent' },
    queried('customers', 'customerId'),
    queried('orders', 'buyer'),
  ],
};

const open = () => {
  const store = createShopStore();
  const select = (...paths: readonly IdPath[]) =>
    store.dispatch(
      setSelectedObjects({ selectedObjects: paths.map((path) => ({ path, category: getItemCategory(model, path) })) }),
    );
  store.dispatch(modelPropertiesChanged(model));
  /** There, "Cut" asks as "Delete" does. */
  const cutOnView = async (choice: 'fromView' | 'fromModel') => {
    // The answer goes to the first open dialog, if there is one. Awaiting a resolved promise then
    // lets the code that waits for the answer run before the test goes on.
    store.dispatch(cutItem());
    store.getState().dialogs[0]?.answer(choice);
    await Promise.resolve();
  };
  return { ...store, select, cutOnView };
};

// Each row gives what is cut, where it is pasted and the drag that must have the same result. An
// empty thunk stands for a paste that leaves the document as it was before the cut.
test.each<[string, readonly IdPath[], IdPath, Thunk]>([
  ['an entity', [['orders']], ['archive'], changeContainer({ ids: ['orders'], bucketId: 'archive' })],
  [
    'an entity, beside a view,',
    [['orders']],
    ['openOrders'],
    changeContainer({ ids: ['orders'], bucketId: 'archive' }),
  ],
  [
    'several objects',
    [['customers'], ['orders'], ['note']],
    ['archive'],
    changeContainer({ ids: ['customers', 'orders', 'note'], bucketId: 'archive' }),
  ],
  ['a container', [['sales']], ['archive'], () => {}],
  ['an entity that comes back', [['orders']], ['sales'], () => {}],
  [
    'a column that others refer to',
    [['customers', 'customerId']],
    ['customers', 'address'],
    cutPasteDroppedFields({ paths: [['customers', 'customerId']], targetPath: ['customers', 'address'] }),
  ],
  [
    'a column that goes into another entity',
    [['orders', 'buyer']],
    ['customers'],
    cutPasteDroppedFields({ paths: [['orders', 'buyer']], targetPath: ['customers'], losses: 'known' }),
  ],
])('%s is cut and pasted as it would be dragged, in two steps', (_name, cut, place, drag) => {
  const { dispatch, getState, select } = open();
  const before = getDocument(getState());
  dispatch(drag);
  const dragged = getDocument(getState());
  // The drag only serves to get the expected document and is taken back. An empty thunk has made
  // no step of its own, so there is nothing to undo after it.
  if (dragged.model !== before.model) dispatch(undo);

  select(...cut);
  dispatch(cutItem());
  const left = getDocument(getState());
  select(place);
  dispatch(pasteFromClipboard());
  expect(getDocument(getState())).toEqual(dragged);
  // The pasted object still has the id of the first one that was cut, which tells a move from a
  // copy.
  expect(getState().selection.selectedObject.path.at(-1)).toBe(cut[0]?.at(-1));

  dispatch(undo);
  // The first undo leads back to the state after the cut and the second to the one before it, so
  // the paste is one step, whatever number of objects it moves.
  expect(getDocument(getState())).toEqual(left);
  dispatch(undo);
  expect(getDocument(getState())).toEqual(before);
});

test.each<[string, readonly Thunk[]]>([
  ['a box has moved', [moveBoxes({ boxes: [{ id: 'customers', x: 0, y: 900 }], containers: [] })]],
  ['the cut was undone and more was deleted', [undo, removeObjects(['orders', 'customers'])]],
  ['it was pasted', [pasteFromClipboard()]],
])('a copy is pasted once something has changed since the cut: %s', (_name, changes) => {
  const { dispatch, getState, select } = open();
  select(['orders']);
  dispatch(cutItem());
  // These changes come between cut and paste. After any of them, moving the item back as it was
  // could overwrite newer work or bring an item in twice.
  changes.forEach((change) => dispatch(change));
  const before = getDocument(getState());
  select(['openOrders']);
  dispatch(pasteFromClipboard());

  const { model: after, layout } = getDocument(getState());
  const { collections = [] } = before.model;
  // All entities from before the paste are still there in the same order, and the copy comes last.
  expect(after.collections?.slice(0, -1).map(({ id }) => id)).toEqual(collections.map(({ id }) => id));
  expect(after.collections?.at(-1)).toMatchObject({ bucketId: 'archive' });
  // The box of customers is as it was just before the paste: it keeps its new position in the
  // first case, and doesn't come back once deleted in the second.
  expect(layout.erd.filter(({ id }) => id === 'customers')).toEqual(
    before.layout.erd.filter(({ id }) => id === 'customers'),
  );
});

test('a cut column is moved after the model was checked in the background, with all that refers to it', async () => {
  const { dispatch, getState, select, subscribe } = open();
  // The watch starts before the cut, so that its findings are written into the model between cut
  // and paste. Such a change must not turn the move into a copy.
  watchModel({ store: { dispatch, getState, subscribe }, host: {} as Host });
  select(['orders', 'buyer']);
  dispatch(cutItem());
  // The index has lost its only column.
  await expect.poll(() => JSON.stringify(getState().mainModel.collections)).toContain('validationErrors');
  select(['customers']);
  dispatch(pasteFromClipboard());
  // The view referred to orders, buyer before the cut. Its reference has followed the column to
  // the new entity.
  expect(getState().mainModel.views![0]!.properties).toMatchObject([{ refIdPath: ['customers', 'buyer'] }]);
});

test('a nested entity is pasted into another container without its parent', () => {
  const { dispatch, getState, select } = open();
  const [customers, orders] = shopModel.collections!;
  // The nesting is noted on both entities, as a child of the one and as the parent of the other.
  const collections = [
    { ...customers!, childCollection: ['orders'] },
    { ...orders!, parentCollection: 'customers' },
  ];
  dispatch(modelPropertiesChanged({ collections }));
  select(['orders']);
  dispatch(cutItem());
  select(['archive']);
  dispatch(pasteFromClipboard());

  const pasted = getState().mainModel.collections?.at(-1);
  expect([pasted?.collectionName, pasted?.bucketId, pasted?.parentCollection]).toEqual([
    'orders',
    'archive',
    undefined,
  ]);
});

test('a note is pasted on the diagram in front, wherever it was cut', async () => {
  const { dispatch, getState, cutOnView } = open();
  dispatch(openTab({ id: 'overview' }));
  dispatch(addAnnotation({ type: 'annotation' }));
  await cutOnView('fromModel');
  // With the tab closed, the paste no longer happens on the diagram view where the note was cut.
  dispatch(closeTab('overview'));
  dispatch(pasteFromClipboard());

  const { mainModel, layout } = getState();
  // The note has to be in the model and in the layout, with the same ids in the same order.
  expect(layout.decorativeSymbols.map(({ id }) => id)).toEqual(mainModel.decorativeSymbols?.map(({ id }) => id));
  expect(layout.decorativeSymbols).toHaveLength(2);
});

test('what is cut on a diagram view and pasted on another one moves there, and stays on all others', async () => {
  const { dispatch, getState, select, cutOnView } = open();
  const [former, present] = ['customers', 'orders'].map((id) =>
    dispatch(createNewDiagramView({ entities: [id], buckets: [] })),
  );
  dispatch(openTab({ id: former! }));
  select(['customers']);
  await cutOnView('fromModel');
  dispatch(openTab({ id: present! }));
  dispatch(pasteFromClipboard());

  const { mainModel, layout } = getState();
  // The views come in order of creation, after the one that the shop has already: that one still
  // shows customers, the former one is empty, and the present one has customers added after its
  // own orders.
  const members = [['customers'], [], ['orders', 'customers']];
  expect(mainModel.diagramViews?.map(({ entities }) => entities)).toEqual(members);
  expect(layout.diagramViews?.map(({ entities }) => entities.map(({ id }) => id))).toEqual(members);
});

test('what is cut from one diagram view only stays in the model, and can be shown on another one', async () => {
  const { dispatch, getState, select, cutOnView } = open();
  const { collections } = getState().mainModel;
  const [former, present] = ['customers', 'orders'].map((id) =>
    dispatch(createNewDiagramView({ entities: [id], buckets: [] })),
  );
  dispatch(openTab({ id: former! }));
  select(['customers']);
  await cutOnView('fromView');
  dispatch(openTab({ id: present! }));
  dispatch(pasteFromClipboard());
  // The entity is still in the model, so pasting asks what to do. The answer show puts it on the
  // view without making a copy, and the collections stay equal to those at the start.
  getState().dialogs[0]?.answer('show');
  await Promise.resolve();

  expect(getState().mainModel.collections).toEqual(collections);
  expect(
    getState()
      .mainModel.diagramViews?.slice(1)
      .map(({ entities }) => entities),
  ).toEqual([[], ['orders', 'customers']]);
});
