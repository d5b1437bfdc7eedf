/*
 * Checks what `connectFields` makes of a line drawn in the example shop: which end is the parent,
 * which type it gets, and what happens when the target is an entity or a view instead of a field.
 * The tests dispatch to a fresh store and read the model back. New relationships are appended, so
 * `at(-1)` finds the one just drawn.
 */
import { expect, test } from 'vitest';
import type { Entity } from '../../../model/entity.ts';
import type { IdPath } from '../../../model/ids.ts';
import { optionsChanged, type ConnectingDirection } from '../../store/options.ts';
import { createShopStore, shopModel } from '../../../testing/exampleShop.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { connectFields } from './connectFields.ts';

const customerId: IdPath = ['customers', 'customerId'];
const orderId: IdPath = ['orders', 'orderId'];

// The line runs from customer to order in each row, so only the option and the flag decide. Under
// 'parentToChild' the start is the parent, and the alternative turns that round.
test.each<[string, ConnectingDirection, boolean, IdPath]>([
  ['the parent', 'parentToChild', false, customerId],
  ['the child, with Ctrl', 'parentToChild', true, orderId],
  ['the child, where that is wanted', 'childToParent', false, orderId],
])('the field that a relationship is drawn from is %s', (_, fkBehaviorDnd, isAlternative, parentField) => {
  const { dispatch, getState } = createShopStore();
  const { options } = getState();
  dispatch(optionsChanged({ ...options, general: { ...options.general, fkBehaviorDnd } }));
  dispatch(connectFields({ fromPath: customerId, toPath: orderId, isAlternative }));

  expect(getState().mainModel.relationships?.at(-1)).toMatchObject({ parentField: [parentField] });
});

test.each<[IdPath, string]>([
  [['customers', 'customerId'], 'Foreign Key'],
  [['customers', 'address'], 'Foreign Master'],
])('from %j, a relationship has the type that its fields allow: %s', (fromPath, relationshipType) => {
  const { dispatch, getState } = createShopStore();
  dispatch(connectFields({ fromPath, toPath: orderId, isAlternative: false }));
  expect(getState().mainModel.relationships?.at(-1)).toMatchObject({ relationshipType });
});

// The collections are compared whole, so a field added to either entity would fail this test.
test('drawn from an entity, a relationship joins the entities and leaves their fields as they are', () => {
  const { dispatch, getState } = createShopStore();
  const { collections } = getState().mainModel;
  dispatch(connectFields({ fromPath: ['customers'], toPath: ['orders'], isAlternative: false }));

  expect(getState().mainModel.relationships?.at(-1)).toMatchObject({
    parentCollection: 'customers',
    parentField: [],
    childCollection: 'orders',
    childField: [],
  });
  expect(getState().mainModel.collections).toEqual(collections);
});

// The first row expects an empty list, which matches only when no dialog was opened. `orderId`
// belongs to `orders`, so that line would join an entity with itself.
test.each([
  ['its own entity', ['orders'], []],
  [
    'a view, which is said',
    ['openOrders'],
    [{ request: { message: expect.stringMatching(/"openOrders" is a view/) } }],
  ],
])('a field that is drawn to %s is not joined', (_, toPath, dialogs) => {
  const { dispatch, getState } = createShopStore();
  const before = getState().mainModel;
  dispatch(connectFields({ fromPath: orderId, toPath, isAlternative: false }));

  // The whole model must be equal, so neither a relationship nor a copied field may be left
  // behind.
  expect(getState().mainModel).toEqual(before);
  expect(getState().dialogs).toMatchObject(dialogs);
});

// The integer `orders.number` joins the namesake of type number in `payments`. In `flags` the
// namesake is a boolean, so a new integer field is added there, named `orders_number` beside the
// existing `number`.
test('a namesake is joined if the target allows its type there; otherwise the field comes along', () => {
  const entity = (id: string, type: string): Entity => ({
    id,
    type: 'object',
    collectionName: id,
    properties: [{ id: `${id}.number`, name: 'number', type }],
  });
  const collections = [entity('orders', 'integer'), entity('payments', 'number'), entity('flags', 'boolean')];
  const { dispatch, getState } = createShopStore();
  // Relationships start out empty, so index 0 below is the line to `payments`, which is drawn
  // first.
  dispatch(modelReplaced({ model: { ...shopModel, appTarget: 'JSON', views: [], relationships: [], collections } }));
  for (const id of ['payments', 'flags'])
    dispatch(connectFields({ fromPath: ['orders', 'orders.number'], toPath: [id], isAlternative: false }));

  const { relationships, collections: joined } = getState().mainModel;
  expect(relationships?.[0]?.childField).toEqual([['payments', 'payments.number']]);
  expect(joined?.[2]?.properties?.map(({ name, type }) => [name, type])).toEqual([
    ['number', 'boolean'],
    ['orders_number', 'integer'],
  ]);
});
