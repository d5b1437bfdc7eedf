/*
 * Checks what deleting and cutting fields does to the rest of a model, mostly with a definition
 * that has so many references that its removal runs in slices. Since such a removal ends later
 * than its dispatch, the tests await it or poll the store before they look at the result. They
 * also cover cancelling, undo and redo, and the box of a view that loses a field.
 */
import { expect, test } from 'vitest';
import type { Field } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { entity, field, modelOf, referTo } from '../../../testing/documentModels.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { findFaults } from '../../../testing/invariants.ts';
import { redo, undo } from '../../store/history.ts';
import { changeLayout } from '../../store/layout.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { cutItem, deleteItems } from '../items/deleteItems.ts';
import { pasteFromClipboard } from '../items/pasteItems.ts';
import { setSelectedObject } from '../selection/selectObjects.ts';
import { removeFieldsInSlices } from './removeFields.ts';
import { selectFields } from './selectFields.ts';

/** Creates a model in which a thousand fields refer to the definition "address", and none to "phone". */
const createReferring = (): Model => {
  // The 1001 references are spread evenly over 13 entities, 77 in each: index 14, for example,
  // gives 'home14' in 'entity1'. That is far above the number up to which `removeFieldsInSlices`
  // removes at once.
  const paths = Array.from({ length: 1001 }, (_, index) => [`entity${index % 13}`, `home${index}`]);
  // The definition lists the same paths at which the entities below get their references, so both
  // directions agree.
  const address = field('address', 'document', {
    properties: [field('city', 'string')],
    definitionRefs: paths,
  });
  const entities = Array.from({ length: 13 }, (_, index) =>
    entity(
      `entity${index}`,
      paths.flatMap(([owner, id = '']): readonly Field[] =>
        owner === `entity${index}` ? [referTo('address', id, { name: id })] : [],
      ),
    ),
  );
  const properties = [address, field('phone', 'string')];
  return modelOf(entities, { definitions: { id: 'definitions', type: 'definitions', properties } });
};

test('a definition that a thousand fields refer to leaves them its content, in one step at the end', async () => {
  const { dispatch, getState } = createShopStore();
  const model = createReferring();
  dispatch(modelReplaced({ model }));
  const removal = dispatch(removeFieldsInSlices({ paths: [[model.id, 'definitions', 'address']] }));
  // Nothing has changed yet, not even in part: the store still holds the very same model object.
  expect(getState().mainModel).toBe(model);

  await removal;
  const { mainModel, layout, longRuns } = getState();
  const fields = mainModel.collections?.flatMap(({ properties = [] }) => properties) ?? [];
  // Each former reference is now a document with a 'city' of its own.
  expect(fields.filter(({ type, properties }) => type === 'document' && properties?.[0]?.name === 'city')).toHaveLength(
    1001,
  );
  // The layout is that of another model.
  expect(findFaults(mainModel, layout)).toEqual(findFaults(model, layout));
  // One undo brings back the whole model, so the slices have left a single step in the history.
  expect(longRuns).toEqual([]);
  dispatch(undo);
  expect(getState().mainModel).toEqual(model);
});

test('the box of a view is fitted anew when what it shows is deleted from its collection', () => {
  const { dispatch, getState } = createShopStore();
  const { views = [], ...rest } = getState().mainModel;
  // The view shows 'buyer' of 'orders' by reference, so deleting the original must empty the view.
  const properties = [referTo('buyer', 'shown', { refType: 'collectionReference', refIdPath: ['orders', 'buyer'] })];
  dispatch(modelReplaced({ model: { ...rest, views: [{ ...views[0]!, properties }] } }));
  // Starts with an empty list, so that the entries found at the end come from the deletion.
  dispatch(changeLayout((layout) => ({ ...layout, expandCollections: [] })));
  dispatch(deleteItems([{ category: 'field', path: ['orders', 'buyer'] }]));
  expect(getState().mainModel.views?.[0]?.properties).toEqual([]);
  expect(getState().layout.expandCollections?.toSorted()).toEqual(['openOrders', 'orders']);
});

test('what is deleted along with such a definition goes with it in one step, or stays when that is cancelled', async () => {
  const { dispatch, getState } = createShopStore();
  const model = createReferring();
  dispatch(modelReplaced({ model }));
  const phone = [model.id, 'definitions', 'phone'];
  const items: readonly SelectedItem[] = [
    { category: 'field', path: [model.id, 'definitions', 'address'] },
    { category: 'collection', path: ['entity3'] },
  ];
  // The same thunk is dispatched twice, first to be cancelled and then to run to its end.
  const deletion = deleteItems(items, selectFields([phone]));
  dispatch(deletion);
  // The run is registered as soon as the deletion is dispatched, so it can be cancelled before it
  // has changed the model.
  getState().longRuns[0]?.cancel();
  await expect.poll(() => getState().longRuns).toEqual([]);
  expect(getState().mainModel).toBe(model);

  dispatch(deletion);
  // One of 13 entities goes with the definition, which leaves 12.
  await expect.poll(() => getState().mainModel.collections).toHaveLength(12);
  const { mainModel } = getState();
  expect(mainModel.definitions?.properties).toHaveLength(1);
  dispatch(undo);
  expect(getState().mainModel).toEqual(model);
  dispatch(redo);
  expect(getState().mainModel).toEqual(mainModel);
  // The selection passed to `deleteItems` still stands after undo and redo.
  expect(getState().selection.selectedObject.path).toEqual(phone);
});

test('such a definition is back with all its uses when it was cut and is pasted again', async () => {
  const { dispatch, getState } = createShopStore();
  const model = createReferring();
  dispatch(modelReplaced({ model }));
  dispatch(setSelectedObject({ category: 'field', path: [model.id, 'definitions', 'address'] }));
  dispatch(cutItem());
  // Pasting has to wait until the cut is through, when 'phone' is the one definition left.
  await expect.poll(() => getState().mainModel.definitions?.properties).toHaveLength(1);

  dispatch(setSelectedObject({ category: 'definitions', path: [model.id, 'definitions'] }));
  dispatch(pasteFromClipboard());
  const isReference = ({ type }: Field): boolean => type === 'reference';
  // All 1001 fields are references again, not documents with copied content.
  expect(
    getState().mainModel.collections?.flatMap(({ properties = [] }) => properties.filter(isReference)),
  ).toHaveLength(1001);
});
