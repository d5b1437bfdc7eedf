/*
 * Checks edits against the example shop: what they leave must have no faults, and undo and redo
 * must restore equal documents. Each edit runs alone on a shop with extra references, indexes and
 * a view field, then random sequences run on the plain shop. Documents are compared by value, as
 * model and layout together.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { changeItemAt } from '../modelling/edits/changeItemAt.ts';
import { getDocument } from '../ui/store/document.ts';
import { historyDropped, redo, undo } from '../ui/store/history.ts';
import { modelReplaced } from '../ui/store/mainModel.ts';
import type { WindowStore } from '../ui/store/store.ts';
import { edits } from './edits/exampleEdits.ts';
import { createShopStore, shopLayout, shopModel } from './exampleShop.ts';
import { addReference } from '../ui/editing/fields/addReferences.ts';
import { findFaults } from './invariants.ts';
import { changeItemProperty } from '../ui/editing/items/changeItemProperty.ts';
import { dropWeakReferences } from './dropWeakReferences.ts';

// Undo has to find its way back to states that nobody holds any more.
beforeEach(dropWeakReferences);
afterEach(() => void vi.unstubAllGlobals());

test('the example has no faults to begin with', () => {
  expect(findFaults(shopModel, shopLayout)).toEqual([]);
});

/** A shop whose fields are used in many ways, so that an edit has much to look after. */
const createBusyStore = (): WindowStore => {
  const store = createShopStore();
  const { dispatch, getState } = store;
  const money = { refIdPath: ['shop', 'definitions', 'money'], refType: 'model' } as const;
  dispatch(addReference({ path: ['customers', 'address'], ...money }));
  dispatch(addReference({ path: ['orders'], ...money }));
  const keyed = { customers: ['customerId', 'city'], orders: ['buyer'] };
  for (const [entityId, fields] of Object.entries(keyed)) {
    const key = fields.map((keyId) => ({ keyId, type: 'ascending' }));
    const selected = { category: 'collection', path: [entityId] } as const;
    dispatch(
      changeItemProperty({
        selected,
        fieldKeyword: 'indexes',
        value: [{ id: `${entityId} index`, name: 'index', key }],
      }),
    );
  }
  // The view's field has an id of its own and leads to `buyer` by its path, so an edit of that
  // field has a view to look after as well.
  const shown = { id: 'shownBuyer', name: 'buyer', type: 'reference', refType: 'collectionReference' } as const;
  const properties = [{ ...shown, ref: 'buyer', refIdPath: ['orders', 'buyer'] }];
  dispatch(
    modelReplaced({ model: changeItemAt(getState().mainModel, ['openOrders'], (view) => ({ ...view, properties })) }),
  );
  // Faults of the preparation would otherwise be blamed on the edit under test.
  expect(findFaults(getState().mainModel, getState().layout)).toEqual([]);
  // The steps above must not count, since the test expects exactly one undoable step after its
  // edit.
  dispatch(historyDropped());
  return store;
};

describe.each(Object.entries(edits))('%s', (_name, edit) => {
  test('leaves nothing that points nowhere, and can be undone and done again', () => {
    const { dispatch, getState } = createBusyStore();
    const before = getDocument(getState());
    dispatch(edit);
    const after = getDocument(getState());

    // An edit that changes nothing would pass all the other checks.
    expect(after).not.toEqual(before);
    expect(findFaults(after.model, after.layout)).toEqual([]);
    expect(getState().history.undoable).toHaveLength(1);

    dispatch(undo);
    expect(getDocument(getState())).toEqual(before);
    dispatch(redo);
    expect(getDocument(getState())).toEqual(after);
  });
});

test('any sequence of edits can be undone and done again', () => {
  const all = Object.entries(edits);
  let seed = 1;
  const pick = () => {
    // The fixed seed gives the same sequences each time, as long as the edits stay the same: 1
    // becomes 48271, then 182605794. The products stay far below 2^53, so they are exact.
    seed = (seed * 48271) % 2147483647;
    return all[seed % all.length]!;
  };
  for (let run = 0; run < 300; run++) {
    const { dispatch, getState } = createShopStore();
    const sequence = Array.from({ length: 5 }, pick);
    for (const [, edit] of sequence) dispatch(edit);
    const after = getDocument(getState());
    // The count is taken from the history before undoing, not assumed to be five, because an edit
    // may find nothing to do after the ones before it.
    const { length } = getState().history.undoable;

    const names = sequence.map(([name]) => name).join(', ');
    for (let step = 0; step < length; step++) dispatch(undo);
    // The names tell which sequence failed.
    expect(getDocument(getState()), names).toEqual({ model: shopModel, layout: shopLayout });
    for (let step = 0; step < length; step++) dispatch(redo);
    expect(getDocument(getState()), names).toEqual(after);
  }
});
