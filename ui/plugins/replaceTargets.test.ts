/*
 * Checks what happens to an open model when the window's targets are replaced, using a real window
 * store and a stubbed host. Each case opens a model under plugin version 1.2.0, adds a table and
 * then dispatches `replaceTargets` with another registry. The outcome, the model, the undo history
 * and the unsaved state are compared with what they were.
 */
import { getProperty } from '../../model/objects.ts';
import { expect, test } from 'vitest';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import type { ModelAdapter } from '../../config/plugins/modelAdapters.ts';
import { builtInRegistry, setConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import { examplePluginTree } from '../../testing/examplePlugin.ts';
import { addEntityFromUi } from '../editing/entities/addEntity.ts';
import type { Host } from '../host/host.ts';
import { createNewProjectHandle } from '../lifecycle/newModel/newModel.ts';
import { getDocument } from '../store/document.ts';
import { documentSaved, isModelChanged } from '../store/openFile.ts';
import { createWindowStore } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { replaceTargets } from './replaceTargets.ts';

const give = (key: string): ModelAdapter => ({ add: { entity: [{ key, value: true }] } });
/**
 * The model is saved under 1.2.0 and read under 2.0.0, so the first adapter must be skipped and
 * the second must run. The table ends up with `newer` but not `older`.
 */
const adapters = { '1.2.0': give('older'), '2.0.0': give('newer') };

const withPlugin = (version: string) =>
  setConfigsByTarget(
    builtInRegistry,
    buildTarget({
      ...examplePluginTree,
      package: { ...examplePluginTree.package, version },
      adapters: version === '2.0.0' ? adapters : {},
    }),
  );

const openWithTable = () => {
  const host = { start: { version: '1.0.0' }, main: { push: () => {} } } as unknown as Host;
  const store = createWindowStore({ services: { host }, isChecked: true });
  store.dispatch(replaceTargets(withPlugin('1.2.0')));
  store.dispatch(createNewProjectHandle({ target: 'PLAINSQL' }));
  store.dispatch(addEntityFromUi());
  return store;
};

test.each([true, false])('an open model follows its plugin to a newer version (unsaved: %s)', (isChanged) => {
  const { dispatch, getState } = openWithTable();
  // Adding the table leaves the model unsaved; this marks it as saved. The update must preserve
  // either state.
  if (!isChanged) dispatch(documentSaved({ saved: getDocument(getState()) }));

  expect(dispatch(replaceTargets(withPlugin('2.0.0')))).toBe('updated');
  const [table] = getState().mainModel.collections ?? [];
  expect([getProperty(table, 'older'), getProperty(table, 'newer')]).toEqual([undefined, true]);
  expect(getState().history.undoable).toEqual([]);
  expect(isModelChanged(getState())).toBe(isChanged);
});

test.each([
  ['the same', withPlugin('1.2.0'), 'untouched'],
  ['older', withPlugin('1.0.0'), 'keepsItsTarget'],
  ['gone', builtInRegistry, 'keepsItsTarget'],
])('an open model stays as it is when its plugin is %s', (_, targets, outcome) => {
  const { dispatch, getState } = openWithTable();
  const { mainModel, history } = getState();

  expect(dispatch(replaceTargets(targets))).toBe(outcome);
  expect(getTarget(getState()).plugin?.version).toBe('1.2.0');
  // `toBe` compares identity, so even an equal copy of the model would fail.
  expect(getState().mainModel).toBe(mainModel);
  expect(getState().history).toBe(history);
});
