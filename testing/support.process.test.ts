/*
 * Runs actions of the user interface against a real main process, without a page in between. Each
 * test calls `openWindow`, which gives it a home folder, settings and a list of requested
 * addresses of its own. An action that asks something waits for its dialog, so the test starts it
 * first and then replies through `answer`. The outcome is read from the store, the settings, the
 * disk or the list of addresses.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import { expect, onTestFinished, test, vi } from 'vitest';
import { logPath } from '../main/log/logFile.ts';
import { writeLog } from '../main/log/writeLog.ts';
import { createMainProcess } from '../main/mainProcess.ts';
import { openSettings } from '../main/settings/settings.ts';
import { openNodeWindow } from '../main/window/nodeWindow.ts';
import { getFailureButtons } from '../ui/frame/errors/failureButtons.ts';
import type { MessageButton } from '../ui/frame/dialogs/messageBox.ts';
import { downloadLogs } from '../ui/frame/errors/logFile.ts';
import { checkHealth, clearSettings } from '../ui/health/health.ts';
import { checkForUpdates, reportNewVersion } from '../ui/help/updates.ts';
import { modelReplaced } from '../ui/store/mainModel.ts';
import { saveOptions } from '../ui/store/options.ts';
import { shopModel } from './exampleShop.ts';
import { startJsonServer } from './servers/httpServers.ts';

/** A window without a page on the real main process. Addresses aren't opened, but kept. */
const openWindow = async () => {
  // The environment points to the new folder before the settings and the main process are created,
  // so a look at the home folder from then on finds this one.
  const home = mkdtempSync(join(tmpdir(), 'quorvelan-support-'));
  vi.stubEnv('HOME', home).stubEnv('USERPROFILE', home);
  const settings = openSettings(join(home, 'settings'));
  const main = createMainProcess({ settings });
  // The order matters: the main process is closed while its folder still exists, and the folder
  // goes last.
  onTestFinished(async () => {
    await main.close();
    vi.unstubAllEnvs();
    rmSync(home, { recursive: true });
  });
  const opened: string[] = [];
  const store = await openNodeWindow({
    windows: main.windows,
    // Only this one channel is replaced, and requests on the other channels reach the real
    // handlers.
    handlers: async (channel) =>
      channel === 'links:open' ? { 'links:open': ({ address }) => void opened.push(address) } : main.handlers(channel),
  });
  // Waits up to ten seconds for a dialog, answers the latest one and returns its request, so that
  // a test can check what was asked. Called with nothing, it answers `undefined`.
  const answer = async (given?: unknown) => {
    const dialog = await vi.waitUntil(() => store.getState().dialogs.at(-1), { timeout: 10_000 });
    dialog.answer(given);
    return dialog.request;
  };
  return { ...store, home, settings, opened, answer };
};

test('the publisher is asked for a newer version only with consent', async () => {
  const { dispatch, getState, answer, opened } = await openWindow();
  const asked = vi.fn(() => ({ version: '999.0.0', url: 'https://studio.example/get' }));
  const server = await startJsonServer(asked);
  onTestFinished(server.stop);
  const address = `http://127.0.0.1:${server.port}/latest`;

  await Promise.all([dispatch(reportNewVersion(address)), answer('cancel')]);
  // The refusal is kept in the options, so this second call has to end without a dialog. Nobody
  // would answer one here.
  await dispatch(reportNewVersion(address));
  expect(asked).not.toHaveBeenCalled();
  expect(getState().options.general.checkForPluginUpdates).toBe(false);

  // A check that the person starts goes ahead in spite of the earlier refusal. It needs two
  // answers in turn, first the consent and then the download, so it is awaited only after both.
  const checking = dispatch(checkForUpdates(address));
  await answer('consent');
  expect(await answer('download')).toMatchObject({ message: expect.stringContaining('999.0.0 is available') });
  await checking;
  expect(opened).toEqual(['https://studio.example/get']);

  // `soon` can't be compared as a version, and the person is told so with an error.
  asked.mockReturnValue({ version: 'soon', url: '' });
  void dispatch(checkForUpdates(address));
  expect(await answer()).toMatchObject({ type: 'error' });
});

test('the health check finds a folder that nothing can be written into', async () => {
  const { dispatch, getState, home } = await openWindow();
  writeFileSync(join(home, 'file'), '');
  const { options } = getState();
  // `not/yet` doesn't exist but can be created, so it counts as writable. `file/custom` can't,
  // because its parent is a plain file.
  const paths = { ...options.paths, models: join(home, 'not/yet'), customPropertiesPath: join(home, 'file/custom') };
  dispatch(saveOptions({ ...options, paths }));

  expect(await dispatch(checkHealth)).toMatchObject({
    models: { isWritable: true },
    settings: { isWritable: true },
    customProperties: { isWritable: false },
  });
});

test('clearing the settings keeps the connections and the folder of custom properties, and waits until the model is saved', async () => {
  const { dispatch, getState, settings, answer } = await openWindow();
  const { options } = getState();
  const paths = { customPropertiesPath: '/team/custom' };
  dispatch(saveOptions({ ...options, paths: { ...options.paths, ...paths, models: '/models' } }));
  await settings.set('appearance', 'dark');
  await settings.setSecret('connections', [{ name: 'shop' }]);
  await Promise.all([dispatch(clearSettings), answer('clear')]);
  // `models` and `appearance` are gone, and of the options only the path of the custom properties
  // is left.
  expect([settings.getAll(), settings.getSecret('connections')]).toEqual([{ options: { paths } }, [{ name: 'shop' }]]);

  dispatch(modelReplaced({ model: shopModel }));
  void dispatch(clearSettings);
  expect(await answer()).toMatchObject({ message: expect.stringContaining('unsaved changes') });
});

test('the archive holds the logs, and nothing else of their folder', async () => {
  const { dispatch, answer, home } = await openWindow();
  writeLog({ kind: 'info', title: 'Opened' });
  writeLog({ kind: 'info', title: 'Read', log: 'reverseEngineering' });
  // A folder among the logs, which must not turn up in the archive.
  mkdirSync(logPath('private'));
  const path = join(home, 'logs.zip');
  await Promise.all([dispatch(downloadLogs), answer([path])]);

  expect(Object.keys(unzipSync(readFileSync(path))).sort()).toEqual(['Quorvelan.log', 'QuorvelanRE.log']);
});

test('a ticket tells what was being read, and on which machine', async () => {
  const { dispatch, opened } = await openWindow();
  dispatch(modelReplaced({ model: { ...shopModel, appTarget: 'MONGODB' } }));
  const { report } = getFailureButtons({ title: 'Error', message: 'Line 3', log: 'reverseEngineering', input: 'XSD' });
  await dispatch((report as MessageButton).run!);

  const letter = new URL(opened[0]!).searchParams;
  expect(letter.get('subject')).toBe('Error in Reverse-Engineering from XSD to MongoDB');
  // With the `s` flag, the dot also matches line breaks, so other lines may stand between the
  // message and `RAM:`.
  expect(letter.get('body')).toMatch(/^Line 3\n.*\nRAM:.*\nApplication target: MONGODB\n/s);
});
