import { expect, test } from 'vitest';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { createShopStore } from '../exampleShop.ts';
import { addReferencedFieldsToView } from './addFieldsToView.ts';
import { removeField } from './removeFields.ts';

test('a view shows fields of entities, each where it was asked for, and loses them with the entity’s own', () => {
  const { dispatch, getState } = createShopStore();
  const show = (path: readonly string[], placing: 'add' | 'insert' | 'append', fields: readonly (readonly string[])[]) =>
    dispatch(addReferencedFieldsToView({ path, placing, fields }));
  const getShown = () => getState().mainModel.views?.[0]?.properties?.map(({ name, $ref }) => [name, $ref]);

  show(['openOrders'], 'add', [['orders', 'orderId'], ['customers', 'address']]);
  // Selected is now the field that is shown: the next one belongs beside it, not into the entity.
  const { path } = getState().selection.selectedObject;
  expect(getItemByPath(getState().mainModel, path)).toMatchObject({ id: 'orderId', primaryKey: true });
  show(path, 'insert', [['orders', 'buyer']]);
  show([...path, 'deeper'], 'add', [['orders', 'orderId']]);

  expect(getShown()).toEqual([
    ['buyer', '#collection/definitions/orders/buyer'],
    ['orderId', '#collection/definitions/orders/orderId'],
    ['address', '#collection/definitions/customers/address'],
    [expect.stringMatching(/^orderId.+/), '#collection/definitions/orders/orderId'],
  ]);

  dispatch(removeField({ path: ['orders', 'orderId'] }));
  expect(getShown()?.map(([name]) => name)).toEqual(['buyer', 'address']);
});
