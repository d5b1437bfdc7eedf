/*
 * Runs edits of views against a store filled with the example shop and compares the main model
 * afterwards. Each test creates its own store, so nothing carries over between them. Within a test
 * the order matters, since later steps start from the selection or the ids that earlier ones left.
 */
import { expect, test } from 'vitest';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { createShopStore, shopLayout, shopModel } from '../../../testing/exampleShop.ts';
import { findFaults } from '../../../testing/invariants.ts';
import { cutItem } from '../items/deleteItems.ts';
import { addReferencedFieldsToView } from './addFieldsToView.ts';
import { dropFieldsInto } from './pasteFields.ts';
import { removeFields } from './removeFields.ts';

test('a view shows fields of entities, each where it was asked for, and loses them with the entity’s own', () => {
  const { dispatch, getState } = createShopStore();
  const show = (
    path: readonly string[],
    placing: 'add' | 'insert' | 'append',
    fields: readonly (readonly string[])[],
  ) => dispatch(addReferencedFieldsToView({ path, placing, fields }));
  const getShown = () => getState().mainModel.views?.[0]?.properties?.map(({ name, $ref }) => [name, $ref]);

  show(['openOrders'], 'add', [
    ['orders', 'orderId'],
    ['customers', 'address'],
  ]);
  // Selected is now the field that is shown: the next one belongs beside it, not into the entity.
  const { path } = getState().selection.selectedObject;
  // The selected path leads through the reference in the view to the entity's own field, which is
  // why the lookup finds the primary key `orderId`.
  expect(getItemByPath(getState().mainModel, path)).toMatchObject({ id: 'orderId', primaryKey: true });
  show(path, 'insert', [['orders', 'buyer']]);
  // No field has the id `deeper`. The path is cut at the first reference on it and `add` becomes
  // `append`, so this second `orderId` lands last, under a name that is still free.
  show([...path, 'deeper'], 'add', [['orders', 'orderId']]);

  expect(getShown()).toEqual([
    ['buyer', '#collection/definitions/orders/buyer'],
    ['orderId', '#collection/definitions/orders/orderId'],
    ['address', '#collection/definitions/customers/address'],
    [expect.stringMatching(/^orderId.+/), '#collection/definitions/orders/orderId'],
  ]);

  // Both references to `orderId` go with it, so four shown fields become two.
  dispatch(removeFields({ paths: [['orders', 'orderId']] }));
  expect(getShown()?.map(([name]) => name)).toEqual(['buyer', 'address']);
});

test('a field that is dropped on a view stays in its entity, and back in an entity it is one of its own', () => {
  const { dispatch, getState } = createShopStore();
  const drop = (path: readonly string[], targetPath: readonly string[]) =>
    dispatch(dropFieldsInto({ paths: [path], targetPath, isCopy: false }));

  drop(['orders', 'buyer'], ['openOrders']);
  const [shown] = getState().mainModel.views?.[0]?.properties ?? [];
  expect(shown).toMatchObject({ type: 'reference', refIdPath: ['orders', 'buyer'], name: 'buyer' });
  // `toBe` compares identity: the entity must be the same object as before, though the drop wasn't
  // a copy.
  expect(getState().mainModel.collections?.[1]).toBe(shopModel.collections?.[1]);

  drop(['openOrders', shown?.id ?? '', 'buyer'], ['customers']);
  const copy = getState().mainModel.collections?.[0]?.properties?.at(-1);
  expect(copy).toMatchObject({ type: 'objectId', name: 'buyer' });
  expect(copy).not.toHaveProperty('refIdPath');
  expect(findFaults(getState().mainModel, shopLayout)).toEqual([]);
});

test('what a view shows can’t be cut', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(addReferencedFieldsToView({ path: ['openOrders'], placing: 'add', fields: [['orders', 'buyer']] }));
  const before = getState().mainModel;
  // `cutItem` gets no path and works on the selection, which the line above left on the shown
  // field.
  dispatch(cutItem());

  expect(getState().mainModel).toBe(before);
});
