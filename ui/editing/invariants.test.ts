/*
 * Runs each entry of `edits` on a store of its own and checks that it changes the document, leaves
 * no faults and survives undo and redo.
 */
import { describe, expect, test } from 'vitest';
import { getDocument } from '../store/document.ts';
import { redo, undo } from '../store/history.ts';
import { createShopStore, shopLayout, shopModel } from './exampleShop.ts';
import { edits, findFaults } from './invariants.ts';

test('the example has no faults to begin with', () => {
  expect(findFaults(shopModel, shopLayout)).toEqual([]);
});

describe.each(Object.entries(edits))('%s', (_name, edit) => {
  test('leaves nothing that points nowhere, and can be undone and done again', () => {
    const { dispatch, getState } = createShopStore();
    const before = getDocument(getState());
    dispatch(edit);
    const after = getDocument(getState());

    expect(after).not.toEqual(before);
    expect(findFaults(after.model, after.layout)).toEqual([]);
    // Edits that dispatch several times must still make one step, or the single undo below would
    // stop halfway.
    expect(getState().history.undoable).toHaveLength(1);

    dispatch(undo);
    expect(getDocument(getState())).toEqual(before);
    dispatch(redo);
    expect(getDocument(getState())).toEqual(after);
  });
});
