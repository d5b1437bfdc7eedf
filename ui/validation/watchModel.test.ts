/*
 * Runs the watcher on a store whose opened model holds one wrong field, and checks that the marks
 * it adds count neither as an edit nor as a step to undo.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { createShopStore } from '../../testing/exampleShop.ts';
import { renameItem } from '../editing/names/renameItem.ts';
import type { Host } from '../host/host.ts';
import { showDocument } from '../lifecycle/opening/showDocument.ts';
import { getDocument } from '../store/document.ts';
import { undo } from '../store/history.ts';
import { documentSaved, isModelChanged } from '../store/openFile.ts';
import { watchModel } from './watchModel.ts';

test('the marks of an opened model are no edit, and outlast the undo of one that came first, and a slow save', async () => {
  const { dispatch, getState, getMarks, entityId } = openWrongModel();
  // Taken before any check has run, so it has no marks, like the document of a save that began
  // early.
  const beingSaved = getDocument(getState());
  dispatch(
    renameItem({
      category: 'collection',
      id: entityId,
      fieldKeyword: 'collectionName',
      value: 'other',
    }),
  );

  await expect.poll(() => getMarks()).toEqual({ minLength: true, maxLength: true });
  dispatch(documentSaved({ saved: beingSaved }));
  // Takes back the rename. The marks must also have reached the remembered state that this returns
  // to.
  dispatch(undo);
  expect([getMarks(), isModelChanged(getState()), getState().history.undoable]).toEqual([
    { minLength: true, maxLength: true },
    false,
    [],
  ]);
});

test('a model that was only opened has nothing to undo', async () => {
  const { getState, getMarks } = openWrongModel();
  await expect.poll(() => getMarks()).toBeDefined();
  expect([isModelChanged(getState()), getState().history.undoable]).toEqual([false, []]);
});

const openWrongModel = () => {
  const store = createShopStore();
  const { dispatch, getState } = store;
  const { model, layout } = getDocument(getState());
  // A minLength of 9 above a maxLength of 2 is what earns the field both marks.
  const wrong = {
    id: 'w',
    collectionName: 'wrong',
    properties: [{ id: 'f', name: 'f', type: 'string', minLength: 9, maxLength: 2 }],
  };
  dispatch(
    showDocument({ document: { layout, model: { ...model, collections: [wrong, ...model.collections!] } as Model } }),
  );
  // Watching begins after the wrong model is shown, so the first check already meets it.
  watchModel({ store, host: {} as Host });
  const getMarks = () => getState().mainModel.collections![0]!.properties![0]!.error;
  // The id belongs to the collection that now comes second, so the rename leaves the wrong one
  // alone.
  return { ...store, getMarks, entityId: model.collections![0]!.id };
};
