import { writeFileSync } from 'node:fs';
import { mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { source, type AxeResults } from 'axe-core';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { mongoDbTarget } from '../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../formats/modelFile/writeModelFile.ts';
import { openSettings } from '../main/settings/settings.ts';
import { mainWindowId, type Application } from '../main/window/openApplication.ts';
import { openInSharedBrowser } from './openInSharedBrowser.ts';
import { shopLayout, shopModel } from './exampleShop.ts';
import { createTestRepository, type TestRepository } from './gitRepository.ts';
import { createPerson } from './person.ts';

let folder: string;
let application: Application;
let repository: TestRepository;
let page: Page;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quorvelan-accessibility-'));
  const settings = openSettings(join(folder, 'settings'));
  repository = createTestRepository({ files: { 'shop.json': '{}', 'notes.txt': '' } });
  repository.git('tag', 'v1');
  repository.write({ 'shop.json': '{ }' });
  await settings.set('openedRepository', repository.folder);
  application = await openInSharedBrowser({ isHidden: true, isMeasured: true, settings, onClose: () => {} });
  page = (await application.windows.whenConnected(mainWindowId)).page!.driver;
  await page.setViewport({ width: 1600, height: 1000 });
  // A colour on its way to another one has the contrast of neither.
  await page.emulateMediaFeatures([{ name: 'prefers-reduced-motion', value: 'reduce' }]);
  await page.waitForFunction(() => globalThis.measuring);
  await page.evaluate(source);
});
afterAll(async () => {
  await application?.close();
  repository[Symbol.dispose]();
});

/** What keeps people out who hear the window, see little of it, or use the keyboard alone. */
const findBarriers = async (place: string): Promise<readonly string[]> => {
  const barriers: string[] = [];
  for (const appearance of ['dark', 'light']) {
    await page.evaluate((wanted) => void (document.documentElement.dataset['appearance'] = wanted), appearance);
    const { violations } = (await page.evaluate('axe.run()')) as AxeResults;
    for (const { help, nodes } of violations)
      barriers.push(...nodes.map(({ html }) => `${place}, ${appearance}: ${help}: ${html}`));
  }
  return barriers;
};

test('nothing in the window keeps people out', { timeout: 180_000 }, async () => {
  const { click, see, type, press, findBox } = createPerson(page);
  const barriers: string[] = [];
  const check = async (place: string, thingInIt: string) => {
    await see(thingInIt);
    barriers.push(...(await findBarriers(place)));
  };
  const name = async (text: string) => {
    await type(text);
    await press('Enter');
  };

  await check('welcome page', 'New data model');
  const brokenFile = join(folder, 'broken.json');
  await writeFile(brokenFile, '{"collections": [');
  await press('Control+o');
  await check('file dialog', 'Find, or type a path');
  await name(brokenFile);
  await check('error', 'Error opening file');
  await press('Escape');

  await click('New data model');
  await check('new model', 'MongoDB');
  await click('MongoDB');
  await click('Create');
  await check('empty model', 'Add Database');
  await click('Add Database');
  await name('sales');
  await click('Add Collection');
  await name('customers');
  await click('Add Field');
  await name('email');
  // In the diagram the keyboard begins at what is selected.
  await page.waitForSelector('.diagram-page [aria-label^="customers,"][tabindex="0"]');
  const { x, y } = await findBox('customers');
  await page.mouse.click(x + 60, y + 40);
  await check('selected field', 'Min length');
  await page.mouse.click(x + 60, y + 14, { button: 'right' });
  await check('menu of a box', 'Open Collection In New Tab');
  await click('Open Collection In New Tab');
  await check('tab of a collection', 'Schema');
  await click('Edit');
  await check('main menu', 'Duplicate');
  await click('Find');
  await type('cust');
  await check('find', 'Clear search');
  await click('Plugin manager');
  await check('plugin manager', 'Install from zip file');
  await press('Escape');
  await press('Escape');
  const tools = { 'Options...': 'Default Paths', 'Verify Data Model...': 'Verify', 'Infer PKs and FKs...': 'Continue' };
  for (const [entry, thingInIt] of Object.entries(tools)) {
    await click('Tools');
    await click(entry);
    await check(entry, thingInIt);
    await press('Escape');
  }
  await press('Control+p');
  await check('print', 'Paper size:');
  await press('Escape');
  await click('Target Script');
  await check('script', 'Copy to clipboard');
  const names = ['customers', 'clients'];
  const paths = names.map((collectionName) => {
    const collections = shopModel.collections?.map((each, index) => (index > 0 ? each : { ...each, collectionName }));
    const document = { model: { ...shopModel, collections }, layout: shopLayout };
    const path = join(folder, `${collectionName}.json`);
    writeFileSync(path, prepareModelContentForSave({ document, target: mongoDbTarget, applicationVersion: '6.3.0' }));
    return path;
  });
  await page.evaluate(([left = '', right = '']: readonly string[]) => {
    const { store, operations } = globalThis.measuring!;
    void store.dispatch(operations.compareFiles({ left, right }));
  }, paths);
  await check('compared models', 'Diff 1 out of 1');
  await click('View text diff');
  await check('compared lines', 'Show models');
  await press('Escape');

  await click('Repository');
  await click('Files');
  await check('files of a repository', 'notes.txt');
  await click('History');
  await click('Uncommitted changes');
  await check('history', 'Review changes');
  await click('Tags');
  await click('v1');
  await click('Checkout');
  await check('tags', 'Branch name');
  await click('Stashes');
  await check('a table without rows', 'Stash changes...');
  await click('Commit local changes');
  await click('Commit all changes');
  await click('Show Git commands');
  await check('commit', 'Hide Git commands');
  await click('Commit message');
  await type('Mine');
  await click('Commit');
  await check('what was committed', 'Commit message');
  // It stays there, also once the repository has told of its new commit.
  await page.waitForFunction(() => document.body.innerText.includes('All changes committed'));

  expect(barriers).toEqual([]);
});
