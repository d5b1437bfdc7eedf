/*
 * Checks the settings with real files, including damaged, locked and unreadable ones. Opening the
 * same folder again stands for a new start or for another instance, since each call of
 * `openSettings` has its own reader, queue of changes and listeners.
 */
import { execFile } from 'node:child_process';
import {
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openSettings } from './settings.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'settings-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

test('settings last beyond a run; secrets are kept apart, and nothing is readable on disk', async () => {
  const settings = openSettings(folder);
  await settings.set('recentFiles', ['/models/shop.json']);
  await settings.set('toolbarOn', true);
  await settings.set('toolbarOn', undefined);
  await settings.setSecret('proxySettings', { password: 'pw-of-proxy' });

  const later = openSettings(folder);
  expect(later.getAll()).toEqual({ recentFiles: ['/models/shop.json'] });
  expect(later.getSecret('proxySettings')).toEqual({ password: 'pw-of-proxy' });
  // Decoding as `latin1` turns each byte into one character, so the search also works on content
  // that is no valid text. The pattern covers the path as well as the name and value of the
  // secret.
  expect(readFileSync(join(folder, 'settings'), 'latin1')).not.toMatch(/shop|proxy/);
});

test('instances that write at the same time lose nothing of each other', async () => {
  const run = promisify(execFile);
  const script = join(import.meta.dirname, '../../testing/writeSettings.ts');
  // Separate processes share no queue of changes, so the lock of the file alone must keep them
  // apart. Three times 20 settings make the 60 keys expected below; an overwritten change would
  // leave fewer.
  await Promise.all(['first', 'second', 'third'].map((name) => run(process.execPath, [script, folder, name, '20'])));
  expect(Object.keys(openSettings(folder).getAll())).toHaveLength(60);
});

test('a half-written file costs the last change, not all settings', async () => {
  const settings = openSettings(folder);
  await settings.set('theme', 'dark');
  await settings.set('language', 'en');
  // The size is part of what the reader compares, so the settings that are already open notice the
  // cut and read the file again.
  truncateSync(join(folder, 'settings'), 40);

  expect(settings.getAll()).toEqual({ theme: 'dark' });
  await settings.set('language', 'de');
  expect(openSettings(folder).getAll()).toEqual({ theme: 'dark', language: 'de' });
});

test('where nothing can be locked, a setting fails at once, and holds up no end of the application', async () => {
  // Root may write everywhere, but takes no file for a folder.
  writeFileSync(join(folder, 'settings.lock'), '');
  // Dates the lock back to 1970, so that it looks long abandoned.
  utimesSync(join(folder, 'settings.lock'), 0, 0);
  const start = performance.now();
  await expect(openSettings(folder).set('theme', 'dark')).rejects.toThrow('settings.lock');
  // Waiting for another instance would take longer than this.
  expect(performance.now() - start).toBeLessThan(5500);
});

test.skipIf(process.platform === 'win32')('a folder that can’t be entered holds up no start', () => {
  // Root may enter every folder, but no circle.
  const circle = join(folder, 'circle');
  // The link leads to itself, so asking for the state of a file below it throws instead of
  // reporting a missing entry.
  symlinkSync(circle, circle);
  expect(openSettings(circle).getAll()).toEqual({});
});

test('a damaged key costs what it opened, and no later setting', async () => {
  await openSettings(folder).set('theme', 'dark');
  // Without a length, this empties the file. The theme can't be opened any more, but the language
  // set afterwards must be readable at the next start.
  truncateSync(join(folder, 'settings.key'));
  await openSettings(folder).set('language', 'en');
  expect(openSettings(folder).getAll()).toEqual({ language: 'en' });
});

test.each(['settings.key', 'settings'])('%s that can’t be read for a while costs nothing', async (name) => {
  const file = join(folder, name);
  await openSettings(folder).set('theme', 'dark');
  await openSettings(folder).set('language', 'de');
  renameSync(file, `${file}.aside`);
  // Root may read every file, but no folder.
  mkdirSync(file);
  // The change must be refused: going on with a new key or with empty settings would cost the
  // values that are merely out of reach.
  await expect(openSettings(folder).set('theme', 'light')).rejects.toThrow('EISDIR');
  rmdirSync(file);
  renameSync(`${file}.aside`, file);
  // With the file back in place, both earlier values are there, and the refused `light` has left
  // no trace.
  expect(openSettings(folder).getAll()).toEqual({ theme: 'dark', language: 'de' });
});

test('a change by another instance is heard', async () => {
  const heard: unknown[] = [];
  // Listening takes the current values as known, so just later changes are reported.
  const stop = openSettings(folder).onChange((key, value) => heard.push([key, value]));
  // These settings have listeners of their own, so the news can reach the first ones solely
  // through the file, which they check once a second.
  await openSettings(folder).set('theme', 'dark');
  await expect.poll(() => heard, { timeout: 5000 }).toEqual([['theme', 'dark']]);
  stop();
});
