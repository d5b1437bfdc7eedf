/*
 * Runs the whole application in a browser with a temporary home folder and drives its page by
 * clicks and keys. The two tests share one application, page and settings, so their order matters:
 * the first ends on the welcome screen with no plugin installed, which is where the second begins.
 * A local HTTP server plays the registry, and writing its address to the shared settings points
 * the running application at it. Most steps wait for an element or poll a value, as the page
 * changes some time after a click.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { strToU8 } from 'fflate';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { PluginRegistrySetting } from '../../common/channels/plugins.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { openSettings } from '../../main/settings/settings.ts';
import type { BrowserPage } from '../../main/window/browser.ts';
import { mainWindowId, type Application } from '../../main/window/openApplication.ts';
import { openInSharedBrowser } from '../../testing/openInSharedBrowser.ts';
import { emptyLayout } from '../../model/layout.ts';
import { examplePluginFolder, exampleTarget, zipExamplePlugin } from '../../testing/examplePlugin.ts';
import type {} from '../app/measuring.tsx';

let application: Application;
let page: BrowserPage['driver'];
const home = mkdtempSync(join(tmpdir(), 'quorvelan-plugins-'));
/**
 * The test keeps this object as well as passing it to the application, so that `startRegistry` can
 * change the registry while the application runs.
 */
const settings = openSettings(join(home, 'settings'));

// The home variables are replaced before the application starts, so that plugins and
// customizations go to the temporary folder. Node takes the home folder from `HOME` on POSIX
// systems and from `USERPROFILE` on Windows.
beforeAll(async () => {
  vi.stubEnv('HOME', home).stubEnv('USERPROFILE', home);
  const custom = join(home, '.quorvelan/custom/PLAINSQL/localization');
  mkdirSync(custom, { recursive: true });
  // Overrides one text of the plugin's target. The second test looks for this label in the
  // properties pane, next to one that comes from the plugin itself.
  writeFileSync(join(custom, 'en.json'), '{ "PROPERTIES_PANE___COLLECTION_NAME": "Name of the table" }');

  application = await openInSharedBrowser({
    isHidden: true,
    isMeasured: true,
    settings,
    onClose: () => {},
  });
  page = (await application.windows.whenConnected(mainWindowId)).page!.driver;
  await page.setViewport({ width: 1280, height: 720 });
});
afterAll(async () => {
  await application.close();
  vi.unstubAllEnvs();
});

const press = async (text: string) => {
  // XPath sorts the union in document order, and `body` comes before the dialogs inside it.
  // `last()` therefore picks the last dialog, or the body if none is there. With a question open
  // over the plugin manager, `press('Remove')` finds the question's button and not one behind it.
  const button = await page.waitForSelector(
    `::-p-xpath((//dialog | //body)[last()]//button[normalize-space()="${text}"])`,
  );
  await button!.click();
};
const openPlugins = async () => {
  // The wait needs at least one row, installed or not. With an empty list it would time out.
  await page.click('[title="Plugin manager"]');
  await page.waitForSelector('.plugin-row');
};
/**
 * Rows without a switch are left out, so plugins that are merely on offer don't count. Title and
 * version run together in the text, as in `Plain SQL1.2.0`.
 */
const getInstalled = () =>
  page.$$eval('.plugin-row:has(.switch) .plugin-title', (rows) => rows.map((row) => row.textContent));
const getMessage = async () => {
  // Waits for a box to exist but reads its text once. Where an earlier box may still be showing,
  // callers poll this function.
  const message = await page.waitForSelector('.message-box-text');
  return message!.evaluate(({ textContent }) => textContent);
};
const getLabels = () => page.$$eval('.property > label', (labels) => labels.map(({ textContent }) => textContent));

const openNewModel = async () => {
  await page.keyboard.down('Control');
  await page.keyboard.press('n');
  await page.keyboard.up('Control');
  await page.waitForSelector('.target-row');
  return page.$$eval('.target-row .option', (rows) => rows.map(({ textContent }) => textContent));
};

/** Answers like the code host: with a list, a package file, and an archive. */
const startRegistry = async (sendArchive: (response: ServerResponse) => void) => {
  // `sendArchive` is left to the caller, so that a test can stall a download, cut it short or
  // complete it.
  const server = createServer(({ url = '' }, response) => {
    if (url === '/list') response.end('{ "plugins": [{ "author": "ada", "name": "plainsql", "version": "1.10.0" }] }');
    else if (url.endsWith('package.json')) response.end('{ "name": "plainsql", "engines": { "quorvelan": "*" } }');
    else if (url === '/ada/plainsql/archive/1.10.0.zip') sendArchive(response);
    else response.writeHead(404).end();
  });
  // Port 0 lets the system pick a free port, which is known only once the server listens. The
  // address is therefore read after this wait.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const host = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const addresses = { listAddress: `${host}/list`, filesAddress: host, apiAddress: host, siteAddress: host };
  await settings.set('pluginRegistry', addresses satisfies PluginRegistrySetting);
  return server;
};

// Covers three ways to the plugin: picking its target for a new model, opening a file that needs
// it, and installing it from the dialog for new models. `removeIt` runs after each, so that the
// next way starts without the plugin.
test('what a person wants to model is installed from where they choose it', { timeout: 120_000 }, async () => {
  const getChosen = () => page.$eval('.target-row:has(:checked) .option', ({ textContent }) => textContent);
  const removeIt = async () => {
    // The model is closed first because a plugin isn't removed while a model that uses it is open.
    // Nothing was edited, so no question about saving is expected here.
    await press('File');
    await press('Close');
    await page.waitForSelector('.welcome');
    await openPlugins();
    await page.click('[aria-label="Remove"]');
    await press('Remove');
    await expect.poll(getInstalled).toEqual([]);
    await press('Close');
  };

  await page.waitForSelector('.welcome');
  expect(await openNewModel()).toContain('Plain SQL');
  await page.click('::-p-xpath(//label[normalize-space()="Plain SQL"])');
  await press('Create');
  await page.waitForSelector('[aria-label="Add table"]');
  await removeIt();

  // A model of a colleague doesn't ask for what the application brings.
  const path = join(home, 'shop.json');
  const document = {
    model: { id: 'shop', appTarget: exampleTarget.target.link, modelName: 'shop' },
    layout: emptyLayout,
  };
  writeFileSync(path, prepareModelContentForSave({ document, target: exampleTarget, applicationVersion: '6.3.0' }));
  // The function runs in the page and can't see this scope, so the path is passed as an argument.
  // The dispatch isn't awaited; the wait for the table button shows that the model has opened.
  await page.evaluate((file) => {
    const { store, operations } = globalThis.measuring!;
    void store.dispatch(operations.openProject({ path: file }));
  }, path);
  await page.waitForSelector('[aria-label="Add table"]');
  await removeIt();

  await openNewModel();
  await press('Install plugin for another target');
  await press('Install');
  await press('OK');
  // The new target must become the chosen one by itself, as Enter then creates the model without a
  // click on its row.
  await expect.poll(getChosen).toBe('Plain SQL');
  await page.keyboard.press('Enter');
  await page.waitForSelector('[aria-label="Add table"]');
  await removeIt();
});

test('a plugin is installed, edited with, updated, switched off and removed', { timeout: 120_000 }, async () => {
  await page.waitForSelector('.welcome');
  await openPlugins();
  writeFileSync(join(home, 'plainsql.zip'), zipExamplePlugin());
  await press('Install from zip file');
  await page.waitForSelector('.file-list');
  await page.keyboard.type(join(home, 'plainsql.zip'));
  await page.keyboard.press('Enter');
  await expect.poll(getMessage).toContain(`“Plain SQL” 1.2.0 is a program. It comes from this file:\n${home}`);
  // Until the person agrees, nothing may be unpacked into the plugin folder.
  expect(existsSync(join(home, '.quorvelan/plugins/plainsql'))).toBe(false);
  await press('Install');
  await expect.poll(getMessage).toBe('The plugin has been successfully installed.');
  await press('OK');
  await expect.poll(getInstalled).toEqual(['Plain SQL1.2.0']);
  await press('Close');

  expect(await openNewModel()).toContain('Plain SQL');
  await page.click('::-p-xpath(//label[normalize-space()="Plain SQL"])');
  await press('Create');
  await page.waitForSelector('[aria-label="Add table"]');
  await page.click('[aria-label="Add table"]');
  await expect.poll(getLabels).toEqual(expect.arrayContaining(['Name of the table', 'If not exists']));

  const entityLevel = 'properties_pane/entity_level/entityLevelConfig.json';
  // Renames one label in the plugin's configuration. Finding `Storage` later proves that the open
  // model shows the new version's properties.
  const changed = readFileSync(join(examplePluginFolder, entityLevel), 'utf8').replace('If not exists', 'Storage');
  let archive: Uint8Array | undefined;
  const hangUp = Promise.withResolvers<void>();
  // While `archive` is undefined, the response sends a few bytes and never ends, which keeps the
  // download running until the client hangs up. Later assignments to `archive` change what the
  // same server sends.
  const server = await startRegistry((response) =>
    archive ? response.end(archive) : response.on('close', hangUp.resolve).write('and nothing more'),
  );
  await openPlugins();
  // As text, `1.10.0` sorts before `1.2.0`, so this offer appears only if versions are compared
  // number by number.
  await press('Update to 1.10.0');
  await press('Update');
  await page.waitForSelector('.long-run ::-p-text(downloading)');
  await page.keyboard.press('Escape');
  // Resolves when the server sees the connection close, so Escape has to end the request itself
  // and not just hide the progress.
  await hangUp.promise;

  // A zip file keeps its directory at the end, so the first 1000 bytes can't be read as an
  // archive. The installed 1.2.0 must survive the failed update.
  archive = zipExamplePlugin().subarray(0, 1000);
  await press('Update to 1.10.0');
  await press('Update');
  await expect.poll(getMessage).toContain('corrupted');
  await press('OK');
  expect(await getInstalled()).toEqual(['Plain SQL1.2.0']);

  // This archive has everything inside one top folder, so the replaced file needs the same prefix
  // to land in its place.
  archive = zipExamplePlugin({
    version: '1.10.0',
    inFolder: 'plainsql-1.10.0/',
    files: { [`plainsql-1.10.0/${entityLevel}`]: strToU8(changed) },
  });
  await press('Update to 1.10.0');
  await press('Update');
  await expect.poll(getMessage).toContain('successfully updated');
  await press('OK');
  await expect.poll(getInstalled).toEqual(['Plain SQL1.10.0']);
  expect(await getLabels()).toContain('Storage');
  server.close();

  await page.click('.plugin-row [aria-label="Remove"]');
  expect(await getMessage()).toContain('Close the model first');
  await press('OK');
  await press('Close');
  await press('File');
  await press('Close');
  // The added table makes the model unsaved, hence the extra question.
  await press('Close without saving');
  await page.waitForSelector('.welcome');

  await openPlugins();
  await page.click('.plugin-row .switch');
  expect(await getMessage()).toBe('The plugin has been successfully disabled.');
  await press('OK');
  // Waits for the switch to show the new state before the dialog closes. After that the target
  // must be missing from the new model dialog, though the plugin is still installed and can be
  // removed.
  await page.waitForSelector('.plugin-row .switch:not(:checked)');
  await press('Close');
  expect(await openNewModel()).not.toContain('Plain SQL');
  await press('Cancel');

  await openPlugins();
  await page.click('[aria-label="Remove"]');
  await press('Remove');
  await expect.poll(getInstalled).toEqual([]);
});
