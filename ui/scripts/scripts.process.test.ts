/*
 * Drives the script dialog and the script panel in a browser page, from the click to the written
 * file or the shown text. The tests share one application, one page and one temporary home folder,
 * and the plugin in it has its code replaced by three small functions. The one for the whole model
 * writes its process id into a file and hangs, which lets a test see that the process has started
 * and later that it's gone.
 */
import { cpSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { openSettings } from '../../main/settings/settings.ts';
import { mainWindowId, type Application } from '../../main/window/openApplication.ts';
import { openInSharedBrowser } from '../../testing/openInSharedBrowser.ts';
import { examplePluginFolder, exampleTarget as target } from '../../testing/examplePlugin.ts';
import { shopLayout, shopModel } from '../../testing/exampleShop.ts';
import { isRunning } from '../../testing/isRunning.ts';
import { createPerson, type Person } from '../../testing/person.ts';

const home = mkdtempSync(join(tmpdir(), 'scripts-'));
const hangingFile = join(home, 'hanging');
let application: Application;
let page: Page;
let person: Person;
/**
 * Emptied after each test by the splice below, so an error counts against one test and not against
 * those that follow.
 */
const pageErrors: unknown[] = [];

/** It tells its process and hangs for the whole model, and fails for a container. */
const pluginCode = `
  exports.generateModelScript = () => {
    require('node:fs').writeFileSync(${JSON.stringify(hangingFile)}, String(process.pid));
    setInterval(() => {}, 1000);
  };
  exports.generateContainerScript = (data) => { throw new Error('No way to write ' + data.containerData[0].name); };
  exports.generateScript = (data, logger, callback) => callback(null,
    'script of ' + data.entityData[0].collectionName + ' for plugin ' + data.pluginVersion);`;

beforeAll(async () => {
  // Node takes the home folder from HOME on POSIX systems and from USERPROFILE on Windows. Both
  // are set before the application opens, so that it finds the plugin placed below.
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home);
  const plugin = join(home, '.quorvelan/plugins/plainsql');
  // A copy, because its api.js and config.json are overwritten next and the example folder has to
  // stay as it is.
  cpSync(examplePluginFolder, plugin, { recursive: true });
  writeFileSync(join(plugin, 'forward_engineering/api.js'), pluginCode);
  const configFile = join(plugin, 'forward_engineering/config.json');
  // Replaces splitView as a whole and keeps the other settings of the example's configuration.
  const config = { ...JSON.parse(readFileSync(configFile, 'utf8')), splitView: { swaggerUIView: true } };
  writeFileSync(configFile, JSON.stringify(config));
  // The entities keep their names, which the plugin code puts into its scripts, but lose their
  // properties.
  const collections = shopModel.collections?.map((entity) => ({ ...entity, properties: [] }));
  const model = {
    ...shopModel,
    appTarget: 'PLAINSQL',
    collections,
    views: [],
    relationships: [],
    definitions: undefined,
  };
  const modelToOpen = join(home, 'shop.json');
  const document = { model, layout: shopLayout };
  writeFileSync(modelToOpen, prepareModelContentForSave({ document, target, applicationVersion: '0.1.0' }));

  const settings = openSettings(join(home, 'settings'));
  application = await openInSharedBrowser({
    isHidden: true,
    isMeasured: true,
    settings,
    modelToOpen,
    onClose: () => {},
  });
  page = (await application.windows.whenConnected(mainWindowId)).page!.driver;
  await page.setViewport({ width: 1600, height: 1000 });
  page.on('pageerror', (error) => pageErrors.push(error));
  // The menu bar has other entries once the model is open.
  await page.waitForSelector('.diagram-page [role="treeitem"]');
  person = createPerson(page);
});
// A screen that fails to load takes the whole page with it. Only this says why.
afterEach(() => expect(pageErrors.splice(0)).toEqual([]));
afterAll(async () => {
  // Closed before the folder is removed, since the settings and the open model lie in it.
  await application.close();
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true });
});

const choose = async (label: string, value: string) =>
  (await page.waitForSelector(`select[aria-label="${label}"]`))!.select(value);
const readPanel = () => page.$eval('.script-panel', (panel) => panel.textContent);
const openMenu = async (...entries: string[]) => {
  for (const entry of ['Tools', 'Forward-Engineer', ...entries]) await person.click(entry);
};
const confirmFileDialog = async () => {
  // The selector waits for an enabled primary button, so the click can't land while the dialog
  // doesn't yet accept one.
  await person.see('Forward-Engineer');
  await (await page.waitForSelector('dialog .button.primary:enabled'))!.click();
};

/** Waits until the plugin hangs; after the person's move, its process must go. */
const expectHangingToEndWith = async (move: () => Promise<unknown>) => {
  // Until the plugin has run, the read throws because there is no file, and poll tries again. An
  // empty text means that the file exists but the id isn't in it yet.
  await expect.poll(() => readFileSync(hangingFile, 'utf8')).not.toBe('');
  const processId = Number(readFileSync(hangingFile, 'utf8'));
  // Removed before the move, so a later wait can't take this process id for that of a new run.
  rmSync(hangingFile);
  await move();
  // The process ends some time after the move, so its absence is awaited for up to 15 seconds.
  await vi.waitFor(() => expect(isRunning(processId)).toBe(false), { timeout: 15_000 });
};

test('the dialog writes the chosen entities into a folder', async () => {
  await openMenu('JSON Schema...');
  // This click takes customers out of the choice, which is why orders.json is the only file
  // expected at the end.
  await (await page.waitForSelector('dialog .tree-row ::-p-text(customers)'))!.click();
  await person.click('Minify');
  await person.click('Choose folder...');
  await confirmFileDialog();

  await person.see('Open log file');
  await page.waitForSelector('dialog td::-p-text(Generating: orders)');
  await person.click('OK');
  expect(readdirSync(join(home, 'Shop/sales'))).toEqual(['orders.json']);
  // Minified means a single line: the pattern allows one line break, at the very end, in either
  // style.
  expect(readFileSync(join(home, 'Shop/sales/orders.json'), 'utf8')).toMatch(
    /^\{"\$schema".*"title":"orders".*\}\r?\n$/,
  );
});

test('a cancel ends the plugin, and leaves no file', async () => {
  await openMenu('Forward Model Script', 'Starter queries');
  await confirmFileDialog();
  await expectHangingToEndWith(() => person.click('Cancel'));

  // The cancelled script would have gone to Shop.sql in the home folder, the file dialog having
  // been confirmed unchanged.
  expect(existsSync(join(home, 'Shop.sql'))).toBe(false);
  expect(await page.$('dialog')).toBe(null);
});

test('the viewer of APIs opens beside a script, also one that describes none', async () => {
  await person.click('Target Script');
  await person.click('Show additional view');
  await page.waitForSelector('.api-viewer .swagger-ui');
  // The same button closes the viewer again, and the panel is then read for its script.
  await person.click('Show additional view');

  await expect.poll(readPanel).toContain('Generated by');
});

test('the panel gives up a script that is no longer wanted, tells of a failure, and follows the model', async () => {
  await person.click('Target Script');
  await choose('Script format', 'queries');
  // The script of the whole model hangs, and choosing the container aborts it. The container's
  // function then throws with the name it was given, sales, and that message has to reach the
  // panel.
  await expectHangingToEndWith(() => choose('Script of', 'container'));
  await expect.poll(readPanel).toContain('No way to write sales');

  await (await page.waitForSelector('.tree-row ::-p-text(orders)'))!.click({ count: 2 });
  // The model's tab has a page of this name too.
  await page.waitForSelector('.script-panel', { hidden: true });
  await person.click('Target Script');
  await choose('Script format', 'queries');
  await expect.poll(readPanel).toContain('script of orders for plugin 1.2.0');

  // Renames the entity from orders to bills. The panel has to write its script again by itself, as
  // nothing in it is clicked.
  await page.locator('.properties input').fill('bills');
  await person.press('Enter');
  await expect.poll(readPanel).toContain('script of bills');
});
