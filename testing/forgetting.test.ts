/*
 * Checks that the window lets go of old states. One test edits a large model many times, shows
 * each state as the window would, and keeps just weak references to the models. After a forced
 * garbage collection few of them may be left, and undo must still lead back to the first model.
 */
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { builtInTargets } from '../config/builtInTargets.ts';
import { createScene } from '../diagrams/scene/scene.ts';
import { getRowAt } from '../ui/browser/rows/rowList.ts';
import { getRowTexts } from '../ui/browser/rows/rowTexts.ts';
import { getRowReader, getShownRows } from '../ui/browser/shownRows.ts';
import { createContentSelector } from '../ui/diagram/page/diagramContent.ts';
import { changeItemProperty } from '../ui/editing/items/changeItemProperty.ts';
import { setSelectedObject } from '../ui/editing/selection/selectObjects.ts';
import { getSelectedContext } from '../ui/frame/commands/selectedContext.ts';
import { undo } from '../ui/store/history.ts';
import type { WindowServices } from '../ui/store/services.ts';
import type { WindowState } from '../ui/store/state.ts';
import { createWindowStore } from '../ui/store/store.ts';
import { createLargeModel } from './largeModel.ts';

/**
 * Shared by all calls of `show`, so whatever the selector remembers between states is part of what
 * is tested.
 */
const getContent = createContentSelector(undefined);

/** What the window makes of a state to show it. */
const show = (state: WindowState): void => {
  // Reading the rows, the texts of the lists and the selection runs the selectors, which could
  // otherwise hold old states unnoticed.
  const rows = getShownRows(state);
  for (let index = 0; index < rows.length; index += 1) getRowTexts(getRowReader(state), getRowAt(rows, index)!);
  for (const { list } of createScene(getContent(state)).boxes) list?.getTexts(0);
  getSelectedContext(state);
};

test('after many edits only the latest states are in memory, and undo still finds its way back', async () => {
  setFlagsFromString('--expose-gc');
  // V8 adds `gc` to contexts created after the flag is set, so it is fetched from a new one.
  const collectGarbage = runInNewContext('gc') as () => void;
  const { model: mainModel, layout } = createLargeModel(40, 6);
  const targets = new Map(builtInTargets.map((target) => [target.target.link, target]));
  const preloadedState = { targets, mainModel, layout };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState });
  const describe = (value: string, place: number): void => {
    const selected = { category: 'collection', path: [getState().mainModel.collections?.[place]?.id ?? ''] } as const;
    dispatch(setSelectedObject(selected));
    dispatch(changeItemProperty({ selected, fieldKeyword: 'description', value }));
    show(getState());
  };
  const models: WeakRef<object>[] = [];
  for (let edit = 0; edit < 40; edit += 1) {
    // The number of the edit is also the index of the collection, so each edit touches another
    // one.
    describe(`${edit}`, edit);
    models.push(new WeakRef(getState().mainModel));
    // What is held weakly stays until the task ends.
    await new Promise(setImmediate);
  }
  collectGarbage();
  // The bound leaves room for the latest models. If the history held whole models, all 40 would
  // remain.
  expect(models.filter((model) => model.deref()).length).toBeLessThan(5);

  // Each round dispatched a selection and a change, yet one undo per round must suffice.
  for (let edit = 0; edit < 40; edit += 1) dispatch(undo);
  expect(getState().mainModel).toEqual(mainModel);
});
