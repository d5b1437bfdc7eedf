/*
 * Checks how the store turns operations into steps of the history: what counts as one step, what
 * undo and redo lead to, and what is left after a failure. Each test has a store of its own, so it
 * begins with an empty history.
 */
import { expect, test, vi } from 'vitest';
import type { Model } from '../../model/model.ts';
import { redo, undo } from './history.ts';
import { layoutChanged } from './layout.ts';
import { modelReplaced, noModel } from './mainModel.ts';
import type { WindowServices } from './services.ts';
import { createWindowStore, inLastStep, type Thunk } from './store.ts';

const createStore = () => createWindowStore({ services: {} as WindowServices, isChecked: true });

const rename = (modelName: string): Thunk =>
  function renameAction(dispatch, getState) {
    // The copy is a new object even where the name stays the same, so a repeated rename is a
    // change by identity but not by content.
    dispatch(modelReplaced({ model: { ...getState().mainModel, modelName } }));
  };

test('an operation with many changes is one step, drawn once and undone at once', () => {
  const { dispatch, getState, subscribe } = createStore();
  const draw = vi.fn();
  subscribe(draw);

  dispatch(function renameTwiceAction(run) {
    run(rename('Shop'));
    run(rename('Riverside shop'));
  });
  expect(draw).toHaveBeenCalledTimes(1);
  // The step is named after the outer function; the two `renameAction` runs inside it leave no
  // steps of their own.
  expect(getState().history.undoable.map(({ name }) => name)).toEqual(['renameTwiceAction']);

  const renamed = getState().mainModel;
  dispatch(undo);
  expect(getState().mainModel).toBe(noModel);
  dispatch(redo);
  expect(getState().mainModel).toBe(renamed);
});

test('an edit that changes nothing is no step, and leaves the model saved', () => {
  const { dispatch, getState } = createStore();
  dispatch(rename('Shop'));
  const { mainModel, layout } = getState();
  dispatch(function renameAndMeasureAction(run) {
    run(rename('Shop'));
    run(layoutChanged({ layout: { ...layout, erd: [...layout.erd], expandCollections: ['orders'] } }));
  });
  expect(getState().history.undoable).toHaveLength(1);
  expect([getState().mainModel, getState().layout]).toEqual([mainModel, layout]);
  // `toEqual` would accept an equal copy. Here the earlier object itself has to be back.
  expect(getState().mainModel).toBe(mainModel);
});

test('an operation that fails leaves nothing behind', () => {
  const { dispatch, getState } = createStore();
  const before = getState();
  const fail: Thunk = (run) => {
    run(rename('Half done'));
    throw new Error('No such field');
  };
  expect(() => dispatch(fail)).toThrow('No such field');
  // By now the inner rename had run. Getting the same state object back covers the history, too.
  expect(getState()).toBe(before);
});

test('what follows from an edit later is undone with it', () => {
  const { dispatch, getState } = createStore();
  dispatch(rename('Shop'));
  // Joins the step of "Shop", so a single undo passes both names and ends at the empty one, and
  // redo brings the later "shop".
  dispatch(inLastStep(rename('shop')));
  dispatch(undo);
  expect(getState().mainModel.modelName).toBe('');
  dispatch(redo);
  expect(getState().mainModel.modelName).toBe('shop');
});

test('what arrives after everything was undone takes no redo away', () => {
  const { dispatch, getState } = createStore();
  dispatch(rename('Shop'));
  dispatch(undo);
  // With no step left to join, this rename adds none, and redo still leads to "Shop".
  dispatch(inLastStep(rename('shop')));
  expect(getState().history.undoable).toEqual([]);
  dispatch(redo);
  expect(getState().mainModel.modelName).toBe('Shop');
});

test('a new edit after undo ends what could be redone', () => {
  const { dispatch, getState } = createStore();
  dispatch(rename('Shop'));
  dispatch(undo);
  dispatch(rename('Warehouse'));
  dispatch(redo);
  expect(getState().mainModel.modelName).toBe('Warehouse');
});

test('a record of the state can’t be changed in place', () => {
  const { dispatch, getState } = createStore();
  dispatch(rename('Shop'));
  // `Object.assign` throws where a property can't be written, so a silent failure can't pass for
  // success.
  expect(() => Object.assign(getState().mainModel as Partial<Model>, { modelName: 'Other' })).toThrow(TypeError);
});
