/*
 * Checks when opening a derived model makes the window ask something. The commands run through
 * `runHere`, while the window is opened in the test's own process on the same files. The steps
 * depend on each other: the model is derived, its source then gets a later time, and an update
 * settles the matter again.
 */
import { mkdtempSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { polyglotTarget } from '../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { emptyLayout } from '../../model/layout.ts';
import { polyglotShop } from '../../testing/polyglotShop.ts';
import { runHere } from '../../testing/runHere.ts';
import '../../ui/app/features.ts';
import { openProject } from '../../ui/lifecycle/opening/openModel.ts';
import { createMainProcess } from '../mainProcess.ts';
import { openSettings } from '../settings/settings.ts';
import { openNodeWindow } from '../window/nodeWindow.ts';

const home = mkdtempSync(join(tmpdir(), 'derived-'));
const source = join(home, 'shop.json');
const derived = join(home, 'derived.json');
/**
 * Contains its own expectation, so a failing command ends the test at once.
 */
const run = async (...words: readonly string[]) => expect(await runHere(home, words)).toMatchObject({ status: 0 });

/** What a window asks the person when it opens the derived model. */
const openInWindow = async () => {
  // Set before the settings are opened, so that they are looked for in the temporary folder and
  // not in the real home folder.
  vi.stubEnv('HOME', home).stubEnv('USERPROFILE', home).stubEnv('XDG_CONFIG_HOME', home);
  const main = createMainProcess({ settings: openSettings() });
  onTestFinished(async () => {
    await main.close();
    vi.unstubAllEnvs();
  });
  const { dispatch, getState } = await openNodeWindow(main);
  const isOpen = dispatch(openProject({ path: derived }));
  const isAsked = vi.waitUntil(() => getState().dialogs.length > 0, { timeout: 20_000, interval: 5 });
  // Whichever comes first decides: the model has opened, or a dialog has appeared. If neither
  // happens within 20 seconds, the wait rejects and the test fails.
  return Promise.race([isOpen.then(() => 'open'), isAsked.then(() => 'asked')]);
};

test('a window asks about an update only after the polyglot model has changed since the last command', async () => {
  const shop = { document: { model: polyglotShop, layout: emptyLayout }, target: polyglotTarget };
  writeFileSync(source, prepareModelContentForSave({ ...shop, applicationVersion: '6.3.0' }));
  await run('polyglotderive', '--target=MONGODB', `--polyglotModels=${source}`, `--targetModel=${derived}`);
  expect(await openInWindow()).toBe('open');

  // Only the time of the source changes, not its content. Five seconds ahead is clearly later than
  // the derived model, even where file times are coarse.
  utimesSync(source, new Date(), new Date(Date.now() + 5000));
  expect(await openInWindow()).toBe('asked');
  const before = readFileSync(derived, 'utf8');
  await run('polyglotupdate', `--model=${derived}`);
  // The update finds nothing to change in the text, yet the window is quiet afterwards, so its
  // silence can't come from different content.
  expect(readFileSync(derived, 'utf8')).toBe(before);
  expect(await openInWindow()).toBe('open');
});
