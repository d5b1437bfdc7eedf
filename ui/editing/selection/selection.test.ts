/*
 * Checks how clicks with Ctrl and Shift extend a selection, and how a selection of several boxes
 * reaches the properties pane and the diagrams. The click handlers are called directly with small
 * hand-made states, as they only compute what is selected; the last test goes through a store.
 */
import { expect, test } from 'vitest';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { getDiagramSelection, selectBoxes, setSelectedObject, setSelectedObjects } from './selectObjects.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import type { SelectionState } from '../../store/selection.ts';
import { handleCtrlSelection, handleShiftSelection } from './severalObjects.ts';

/**
 * All of these fields have the parent path "orders", which makes them siblings that can be
 * selected together.
 */
const field = (id: string): SelectedItem => ({ category: 'field', path: ['orders', id] });
const [a, b, c, d] = ['a', 'b', 'c', 'd'].map(field) as [SelectedItem, SelectedItem, SelectedItem, SelectedItem];
const other: SelectedItem = { category: 'collection', path: ['orders'] };

const state = (selectedObject: SelectedItem, selectedObjects: readonly SelectedItem[] = []): SelectionState => ({
  selectedObject,
  selectedObjects,
});

// With no list of several things, the single selected object counts as the first, so clicking b
// after a gives both. A click on something that is no sibling replaces a single selection but
// leaves a larger one alone.
test.each<[string, SelectionState, SelectedItem, readonly SelectedItem[]]>([
  ['adds a sibling', state(a), b, [a, b]],
  ['takes one out again', state(a, [a, b, c]), b, [a, c]],
  ['begins anew with something else', state(a), other, [other]],
  ['keeps several when something else is clicked', state(a, [a, b]), other, [a, b]],
])('Ctrl-click %s', (_what, before, clicked, expected) => {
  expect(handleCtrlSelection(before, clicked).selectedObjects).toEqual(expected);
});

test('Shift-click selects what lies between, up and down, and can be done again from the same place', () => {
  const shown = [other, a, b, c, d];
  const down = handleShiftSelection(state(b), d, shown);
  expect(down).toEqual({ selectedObjects: [b, c, d], lastSelectedElement: b });

  // The range is measured from b again, not from d where the last one ended, because
  // lastSelectedElement stays at the starting point.
  const up = handleShiftSelection({ ...state(b), ...down }, a, shown);
  expect(up).toEqual({ selectedObjects: [a, b], lastSelectedElement: b });
  // The collection is no sibling of the fields, so the selection stays as it was.
  expect(handleShiftSelection({ ...state(b), ...up }, other, shown)).toEqual(up);
  // Here a is not among the rows shown, so its index is -1 and no range can be taken.
  expect(handleShiftSelection(state(a), d, [c, d]).selectedObjects).toEqual([a]);
});

test('a range of fields takes in the references among them', () => {
  // The last two ids are cut from this path to find its parent, which gives "orders", the same as
  // for the fields. The row inside has another kind and another parent, so it is left out.
  const reference: SelectedItem = { category: 'referenceRoot', path: ['orders', 'price', 'money'] };
  const inside: SelectedItem = { category: 'reference', path: [...reference.path, 'amount'] };

  expect(handleShiftSelection(state(a), b, [a, reference, inside, b]).selectedObjects).toEqual([a, reference, b]);
});

test('the properties pane keeps what it shows while more is selected, and diagrams show all of it', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(setSelectedObject({ category: 'collection', path: ['orders'] }));
  dispatch(selectBoxes(['customers', 'orders', 'openOrders']));

  // "orders" stays although "customers" comes first in the list; the first one is taken only if
  // the object shown is not among those selected.
  expect(getState().selection.selectedObject.path).toEqual(['orders']);
  expect(getDiagramSelection(getState().selection).itemIds).toEqual(['customers', 'orders', 'openOrders']);

  dispatch(setSelectedObjects({ selectedObjects: [] }));
  expect(getDiagramSelection(getState().selection)).toEqual({ itemIds: [], relationshipIds: [] });
  expect(getState().history.undoable).toEqual([]);
});
