/*
 * Works on models through the command window inside the test's own process, without starting the
 * command line. Each test gets a new folder that serves as home and holds the settings, models,
 * plugins and logs. The tests follow a model through creating, saving and opening again, and check
 * which plugins are read and what is warned of, logged or thrown.
 */
import { chmodSync, cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { examplePluginFolder } from '../../testing/examplePlugin.ts';
import { addEntity } from '../../ui/editing/entities/addEntity.ts';
import { saveProjectFromModel } from '../../ui/lifecycle/saving/saveGivenModel.ts';
import { getDocument } from '../../ui/store/document.ts';
import { generalLog, logPath } from '../log/logFile.ts';
import { openSettings, type Settings } from '../settings/settings.ts';
import { validateTarget } from './checks.ts';
import { openCommandWindow } from './commandWindow.ts';

let folder: string;
let settings: Settings;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'command-window-'));
  // Plugins and logs are looked for under the home folder, so this must come before a window is
  // opened.
  vi.stubEnv('HOME', folder).stubEnv('USERPROFILE', folder);
  settings = openSettings(join(folder, 'own'));
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

const openWindow = () =>
  openCommandWindow({ settings, output: { report: () => {}, warn: () => {}, showProgress: () => {} } });

test('a command makes a model as the person’s options say, the next goes on with it, and both leave no trace', async () => {
  // With this option, the path `shop` below becomes the file `shop.qzv.json`.
  await settings.set('options', { general: { enableQuorvelanExtensionSuffix: true } });
  await settings.set('recentFiles', [{ filePath: '/crm.json' }]);
  // Taken after the settings above and before the first window, so any trace that a command leaves
  // shows up as a difference at the end.
  const before = { settings: settings.getAll(), files: readdirSync(settings.folder) };
  const wanted = { path: join(folder, 'shop'), target, targetVersion: 'v7.x' };

  const first = await openWindow();
  expect(await first.openOrCreateModel(wanted)).toBe(true);
  await first.perform(addEntity());
  // The second save has nothing new to write, which `saveModel` tells with false.
  expect([await first.saveModel(), await first.saveModel()]).toEqual([true, false]);
  expect(readdirSync(folder)).toContain('shop.qzv.json');
  await first.close();

  const second = await openWindow();
  // False means that the model was found, though `wanted` names it without its file ending.
  expect(await second.openOrCreateModel(wanted)).toBe(false);
  expect(getDocument(second.getState())).toEqual(getDocument(first.getState()));
  expect(second.getState().mainModel).toMatchObject({ modelName: 'shop', dbVersion: 'v7.x' });
  expect({ settings: settings.getAll(), files: readdirSync(settings.folder) }).toEqual(before);
});

test('a command that names its target hears of no other plugin', async () => {
  const plugins = join(folder, '.quorvelan', 'plugins');
  const warn = vi.fn();
  const open = (typed: string) =>
    openCommandWindow({ settings, target: typed, output: { report: () => {}, warn, showProgress: () => {} } });
  mkdirSync(join(plugins, 'old'), { recursive: true });
  // No application version that is at least 0.0.1 fits this plugin, so reading it would give a
  // warning.
  writeFileSync(join(plugins, 'old', 'package.json'), '{"name": "old", "engines": {"quorvelan": "<0.0.1"}}');
  const path = join(folder, 'shop.json');

  const first = await open('plain sql');
  await first.openOrCreateModel({ path, target: validateTarget(first.getState().targets, 'plain sql') });
  await first.saveModel();
  const second = await open('MONGODB');
  // Only the plugin of the named target was read, so Plain SQL is unknown to this window at first.
  expect([second.getState().targets.has('PLAINSQL'), warn.mock.calls]).toEqual([false, []]);
  // The model needs the plugin that wasn't read. The window reads it and tries again, and only
  // then can the message name the target as Plain SQL.
  await expect(second.openOrCreateModel({ path, target })).rejects.toThrow('is for Plain SQL');
  expect(warn.mock.calls).toEqual([]);
});

test('what comes with the application needs no installation, and an installed one of its name goes first', async () => {
  const getTitle = async () => (await openWindow()).getState().targets.get('PLAINSQL')?.target.title;
  expect(await getTitle()).toBe('Plain SQL');

  const installed = join(folder, '.quorvelan/plugins/own');
  cpSync(examplePluginFolder, installed, { recursive: true });
  const file = join(installed, 'package.json');
  const packageFile = readFileSync(file, 'utf8');
  writeFileSync(file, packageFile.replaceAll('Plain SQL', 'Own SQL'));
  expect(await getTitle()).toBe('Own SQL');
  // A disabled plugin still takes the place of the included one of its name: the target disappears
  // instead of falling back.
  writeFileSync(file, packageFile.replace('{', '{"disabled": true,'));
  expect(await getTitle()).toBe(undefined);
});

test('a command that uses a plugin with many slips prints the first of them, and the log has all', async () => {
  const plugin = join(folder, '.quorvelan/plugins/own');
  cpSync(examplePluginFolder, plugin, { recursive: true });
  // 25 properties with an unknown type give 25 slips: 20 are printed, the last line counts the
  // other 5, and the log has 25.
  const properties = Array.from({ length: 25 }, (_, index) => ({ propertyKeyword: `p${index}`, propertyType: 'txet' }));
  writeFileSync(
    join(plugin, 'properties_pane/view_level/viewLevelConfig.json'),
    JSON.stringify([{ structure: properties }]),
  );
  const warn = vi.fn();
  const output = { report: () => {}, warn, showProgress: () => {} };
  const window = await openCommandWindow({ settings, target: 'plain sql', output });
  await window.close();

  const printed = String(warn.mock.calls);
  expect([printed.match(/txet/g)?.length, printed.split('\n').at(-1)]).toEqual([20, '5 more are in the log.']);
  expect(readFileSync(logPath(generalLog), 'utf8').match(/txet/g)).toHaveLength(25);
});

test('a copy of the open model is another model', async () => {
  const window = await openWindow();
  await window.openOrCreateModel({ path: join(folder, 'shop.json'), target });
  const document = getDocument(window.getState());
  // `perform` gives the path of the written copy, which the window then opens in place of the
  // first model.
  await window.openModel(
    await window.perform(saveProjectFromModel({ document, path: join(folder, 'copy'), chosen: 'file', name: 'Copy' })),
  );
  const { mainModel: copy } = window.getState();
  // The id is taken from the copy itself, so this line compares the rest. The next one checks that
  // the id is new.
  expect(copy).toEqual({ ...document.model, id: copy.id, modelName: 'Copy' });
  expect(copy.id).not.toBe(document.model.id);
});

test('what can’t be opened or saved is a sentence, and the file stays as it is', async () => {
  const path = join(folder, 'shop.json');
  const window = await openWindow();
  // `perform` gives its errors this title, so matching it shows that the failure went through
  // there.
  const failure = (words: string) => ({ title: 'An error has occurred: ', message: expect.stringContaining(words) });
  await expect(window.openModel(path)).rejects.toMatchObject(failure(path));

  await window.openOrCreateModel({ path, target });
  await window.saveModel();
  const delta = join(folder, 'delta.json');
  // The file is a valid model except for this mark, so the refusal is due to the mark alone.
  writeFileSync(delta, readFileSync(path, 'utf8').replace('{', '{ "compMode": true,'));
  await expect(window.openOrCreateModel({ path: delta, target })).rejects.toMatchObject(failure('delta model'));
  const json = validateTarget(window.getState().targets, 'json');
  await expect(window.openOrCreateModel({ path, target: json })).rejects.toMatchObject(failure('is for MongoDB'));

  // Without a change, saving would write nothing and return false, and the read-only file would go
  // unnoticed.
  await window.perform(addEntity());
  chmodSync(path, 0o444);
  await expect(window.saveModel()).rejects.toMatchObject(failure(path));
  chmodSync(path, 0o644);
  // Now the file differs from what the window last read or wrote. Saving must refuse, or it would
  // overwrite somebody else's change.
  writeFileSync(path, '{');
  await expect(window.saveModel()).rejects.toMatchObject(failure('changed'));
  await expect(window.openOrCreateModel({ path, target })).rejects.toMatchObject(failure(path));
  expect(readFileSync(path, 'utf8')).toBe('{');
});

test('what the window logs reaches the log', async () => {
  const window = await openWindow();
  // An operation gets the host as its third argument. The message takes the way of a real window
  // to the main process, which writes the log.
  await window.perform((_dispatch, _getState, { host }) => host.main.push('log:write', { kind: 'warn', data: 'Odd' }));
  await window.close();
  expect(readFileSync(logPath(generalLog), 'utf8')).toContain('WARN, Odd');
});
