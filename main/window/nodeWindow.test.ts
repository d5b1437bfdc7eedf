/*
 * Runs the window's code inside Node and checks that it reaches the main process's handlers and
 * can save and reopen a model. The tests share one settings folder and one set of windows, but
 * each window has its own store. Settings must be written before a window is opened, since it asks
 * for its start data while opening.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addCollection } from '../../ui/editing/entities/addCollection.ts';
import { createNewProjectHandle } from '../../ui/lifecycle/newModel/newModel.ts';
import { openProject } from '../../ui/lifecycle/opening/openModel.ts';
import { saveProjectFromModel } from '../../ui/lifecycle/saving/saveGivenModel.ts';
import { getDocument } from '../../ui/store/document.ts';
import { createHandlers } from '../handlers/handlers.ts';
import { openSettings, type Settings } from '../settings/settings.ts';
import { openNodeWindow } from './nodeWindow.ts';
import { createWindows } from './windows.ts';

let folder: string;
let settings: Settings;
const windows = createWindows();
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'node-window-'));
  settings = openSettings(folder);
});
afterAll(async () => {
  // Settings are written one after the other: this one is the last.
  await settings.set('isDone', true);
  rmSync(folder, { recursive: true });
});

const openWindow = (id: string) => openNodeWindow({ id, windows, handlers: createHandlers({ windows, settings }) });

test('a command has a window of its own without any browser', async () => {
  await settings.set('appearance', 'dark');
  const store = await openWindow('command');

  expect(store.getState().appearance).toMatchObject({ chosen: 'dark' });
  // Dispatching a function gives access to the window's `host`, so this request takes the same way
  // as one from the window's own code.
  const answer = store.dispatch((_dispatch, _getState, { host }) => host.main.request('instances:ownFolder'));
  expect(await answer).toBe(folder);
});

test('a command makes a model as the person’s options say, saves it, and another one opens it', async () => {
  // With this option, the path `shop` given below without an ending is saved as `shop.qzv.json`.
  await settings.set('options', { general: { enableQuorvelanExtensionSuffix: true } });
  const first = await openWindow('first');
  first.dispatch(createNewProjectHandle({ target: 'MONGODB', targetVersion: 'v7.x' }));
  first.dispatch(addCollection());
  const document = getDocument(first.getState());
  const path = await first.dispatch(saveProjectFromModel({ document, path: join(folder, 'shop'), name: 'Shop' }));
  expect(path).toBe(join(folder, 'shop.qzv.json'));

  // The second store knows nothing of the first one's model, so what it holds after opening comes
  // from the file.
  const second = await openWindow('second');
  expect(await second.dispatch(openProject({ path }))).toBe(true);
  const { model, layout } = getDocument(second.getState());
  expect(layout).toEqual(document.layout);
  // The id is taken from the opened model and therefore not compared. The name comes from the
  // `name` given when saving; all else must equal what was saved.
  expect(model).toEqual({ ...document.model, id: model.id, modelName: 'Shop' });
});
