/*
 * Lets window stores talk to a main process within Node, and follows an option from the dispatch
 * in one window to the settings and on to every window. Saving goes on after `dispatch` has
 * returned, so results from there are polled for.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createMainProcess } from '../../main/mainProcess.ts';
import { openSettings } from '../../main/settings/settings.ts';
import { openNodeWindow } from '../../main/window/nodeWindow.ts';
import { changeGeneralOptions } from './options.ts';

test('an option that is changed right after another one isn’t taken back, and all windows hear of both', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'settings-'));
  const settings = openSettings(folder);
  const main = createMainProcess({ settings });
  const [window, other] = await Promise.all([main, main].map(openNodeWindow));

  const seen: boolean[] = [];
  // Notes the option at each notification: false after the first change, true after the second. A
  // further false would mean that news of the first save had taken back the second choice.
  window!.subscribe(() => seen.push(window!.getState().options.general.hideModelViews));
  window!.dispatch(changeGeneralOptions({ autoSave: true }));
  window!.dispatch(changeGeneralOptions({ hideModelViews: true }));
  await expect.poll(() => other!.getState().options.general).toMatchObject({ autoSave: true, hideModelViews: true });
  // What was told to the one window was told to the other as well.
  await settings.set('isDone', true);
  expect(seen).toEqual([false, true]);
  rmSync(folder, { recursive: true });
});

test('where the settings can’t be written, a choice holds until the end of the run, and the window hears why', async () => {
  // The path leads through this very file as if it were a folder, so writing there fails with
  // ENOTDIR.
  const settings = openSettings(join(import.meta.filename, 'settings'));
  const store = await openNodeWindow(createMainProcess({ settings }));
  store.dispatch(changeGeneralOptions({ autoSave: true }));
  await expect.poll(() => store.getState().settingsFailure.error?.code).toBe('ENOTDIR');
  expect(store.getState().options.general.autoSave).toBe(true);
});
