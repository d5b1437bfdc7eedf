/*
 * Checks dragging and selecting on diagrams against a store with the example shop. The first tests
 * drop fields and look at the order of the properties or at whether a place is found at all. The
 * later ones drop an object from the browser into a diagram view and click targets with and
 * without an additive key. Each test makes its own store, so none depends on what another one
 * changed.
 */
import { expect, test } from 'vitest';
import { rowsDragged } from '../../browser/navigationPane.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { convertToDefinition } from '../../editing/fields/convertToDefinition.ts';
import { selectFields } from '../../editing/fields/selectFields.ts';
import { getDiagramSelection } from '../../editing/selection/selectObjects.ts';
import { indexById } from '../../../model/indexById.ts';
import type { DiagramTarget, FieldPlace } from '../../../diagrams/actions.ts';
import { createDiagramActions } from './diagramActions.ts';
import { dropFields, findDroppedFields, getDraggedFields } from './dropFields.ts';
import { findOutsideDrop } from './dropObjects.ts';

const city = ['customers', 'address', 'city'];

/**
 * Each row holds the name of the case, the place, and the ids that orders should have afterwards.
 * It starts with orderId and buyer, so the three cases insert at index 0, 1 and 2.
 */
const places: readonly [string, FieldPlace, readonly string[] | undefined][] = [
  ['in an entity: first', { targetPath: ['orders'], position: 'inside' }, ['city', 'orderId', 'buyer']],
  ['above a field', { targetPath: ['orders', 'buyer'], position: 'top' }, ['orderId', 'city', 'buyer']],
  ['below a field', { targetPath: ['orders', 'buyer'], position: 'bottom' }, ['orderId', 'buyer', 'city']],
];
test.each(places)('a field that is dropped %s', (_, place, expected) => {
  const { dispatch, getState } = createShopStore();
  // The last argument asks for a move and not a copy.
  dispatch(dropFields([city], place, false));

  expect(
    indexById(getState().mainModel.collections)
      .get('orders')
      ?.properties?.map(({ id }) => id),
  ).toEqual(expected);
});

test('fields that are selected together are dragged together, and a diagram shows all of them', () => {
  const { dispatch, getState } = createShopStore();
  const paths = [
    ['customers', 'address', 'street'],
    ['customers', 'address', 'city'],
  ];
  dispatch(selectFields(paths));

  // The dragged city is one of the selected fields, so the whole selection comes back, in the
  // order in which it was selected.
  expect(getDraggedFields(getState(), city)).toEqual(paths);
  expect(getDiagramSelection(getState().selection).fieldPaths).toEqual(paths);
});

test('a field goes neither into itself nor into a text', () => {
  const state = createShopStore().getState();
  const address = ['customers', 'address'];

  // The target city lies within address, so its path begins with the dragged one and the move is
  // refused.
  expect(findDroppedFields(state, [address], { targetPath: city, position: 'top' })).toBeUndefined();
  // Here buyer would be the parent. It is nested and has no children, so its type has to allow
  // fields, and a text doesn't.
  expect(findDroppedFields(state, [address], { targetPath: ['orders', 'buyer'], position: 'inside' })).toBeUndefined();
});

test('a field of a definition stays there, whichever table shows it', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(convertToDefinition({ path: ['customers', 'address'] }));
  // After the conversion address, the second field of customers, holds a reference. Its id becomes
  // part of the path to whatever is shown beneath it.
  const { ref = '' } = getState().mainModel.collections?.[0]?.properties?.[1] ?? {};
  // This path runs through the reference to a field that belongs to the definition.
  const shown = ['customers', 'address', ref, 'city'];

  expect(findDroppedFields(getState(), [shown], { targetPath: ['orders'], position: 'inside' })).toBeUndefined();
  // The reference itself can go elsewhere.
  const reference = ['customers', 'address', ref];
  // The path that ends at the reference names something that customers owns, so it may leave.
  expect(findDroppedFields(getState(), [reference], { targetPath: ['orders'], position: 'inside' })).toBeDefined();
});

test('an object from the browser joins a diagram view where it is let go, and the model diagram has it already', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(rowsDragged([{ category: 'collection', path: ['orders'] }]));
  const drag = { kind: 'drop', point: { x: 700, y: 300 }, isCopy: false } as const;
  // No diagram id means the model's own diagram, where the drop does nothing.
  expect(findOutsideDrop(getState(), drag, undefined)).toBeUndefined();

  const drop = findOutsideDrop(getState(), drag, 'overview');
  // findOutsideDrop has changed nothing so far; the object joins only when its thunk is
  // dispatched.
  dispatch(drop!.run);
  const { layout, mainModel } = getState();
  expect(indexById(mainModel.diagramViews).get('overview')?.entities).toEqual(['customers', 'orders']);
  // The corner of the added box lands exactly on the pointer, since the offset is taken from the
  // boundaries of the added boxes.
  expect(layout.diagramViews?.[0]?.entities.find(({ id }) => id === 'orders')).toMatchObject({ x: 700, y: 300 });
});

test('Shift selects all fields from the selected one to the clicked one', () => {
  const { dispatch, getState } = createShopStore();
  const { onSelect } = createDiagramActions({ dispatch, getState, diagramId: undefined, onPickColor: () => {} });
  // The rows are in the order in which the box lists them, with the two children of address below
  // it.
  const [first, ...others] = [['customerId'], ['address'], ['address', 'street'], ['address', 'city']].map(
    (path): DiagramTarget => ({ category: 'field', path: ['customers', ...path] }),
  );
  onSelect(first!, { isAdditive: false });
  // An additive click that passes rows selects a range. The second row is clicked, so street and
  // city stay out although they are in the list.
  onSelect(others[0]!, { isAdditive: true, rows: [first!, ...others] });
  expect(getState().selection.selectedObjects).toEqual([first, others[0]]);
});

test('Ctrl adds whatever a frame can select together', () => {
  const { dispatch, getState } = createShopStore();
  const { onSelect } = createDiagramActions({ dispatch, getState, diagramId: undefined, onPickColor: () => {} });
  onSelect({ category: 'collection', path: ['customers'] }, { isAdditive: false });
  onSelect({ category: 'view', path: ['openOrders'] }, { isAdditive: true });
  onSelect({ category: 'decorativeSymbol', path: ['note'] }, { isAdditive: true });
  // Without rows an additive click toggles: the view was added two clicks ago, so this one takes
  // it out again.
  onSelect({ category: 'view', path: ['openOrders'] }, { isAdditive: true });
  // Three kinds of boxes were clicked, and the two clicked once remain, in the order of the
  // clicks.
  expect(getState().selection.selectedObjects.map(({ path }) => path)).toEqual([['customers'], ['note']]);
});
