/*
 * Runs the whole way through comparing in a real browser page: two model files are written,
 * chosen, compared, decided on and merged, and the saved file is read back. Each step waits for a
 * text on the page before the next one acts. Files and settings share a temporary folder that is
 * made anew for each test.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { openSettings } from '../../main/settings/settings.ts';
import { mainWindowId, type Application } from '../../main/window/openApplication.ts';
import { openInSharedBrowser } from '../../testing/openInSharedBrowser.ts';
import type { Entity } from '../../model/entity.ts';
import { shopLayout, shopModel } from '../../testing/exampleShop.ts';
import { createPerson } from '../../testing/person.ts';

let folder: string;
let application: Application;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'comparing-'));
});
// The application closes first, since its settings lie in the folder that is then removed.
afterEach(async () => {
  await application.close();
  rmSync(folder, { recursive: true });
});

/**
 * Writes the example shop to a file, with the change applied to each of its collections, and
 * returns the path.
 */
const write = (name: string, change: (entity: Entity) => Entity): string => {
  const model = { ...shopModel, collections: shopModel.collections?.map(change) };
  const request = { document: { model, layout: shopLayout }, target: mongoDbTarget, applicationVersion: '6.3.0' };
  const path = join(folder, name);
  writeFileSync(path, prepareModelContentForSave(request));
  return path;
};

test(
  'a person compares two models, decides by keyboard and mouse, and saves the merged one',
  { timeout: 120_000 },
  async () => {
    // Only the names differ, such as "customers" and "new_customers". Two collections make the two
    // differences that are counted below.
    const paths = [
      write('old.json', (entity) => entity),
      write('new.json', (entity) => ({ ...entity, collectionName: `new_${entity.collectionName}` })),
    ];
    const settings = openSettings(join(folder, 'settings'));
    // The dialog is later asked to select these files by their paths, so they are entered as
    // recent files before the application opens.
    await settings.set(
      'recentFiles',
      paths.map((filePath) => ({ filePath })),
    );
    application = await openInSharedBrowser({ isHidden: true, isMeasured: true, settings, onClose: () => {} });
    const page = (await application.windows.whenConnected(mainWindowId)).page!.driver;
    await page.setViewport({ width: 1600, height: 1000 });
    await page.waitForFunction(() => globalThis.measuring);
    const { click, press, see, type } = createPerson(page);

    await click('Compare and merge models');
    await see('Left model');
    // The same file on both sides must bring up the message; the next loop then gives each side
    // its own.
    for (const select of await page.$$('dialog select')) await select.select(paths[0]!);
    await see('Both sides are the same model. Choose another one.');
    for (const [index, path] of paths.entries()) await (await page.$$('dialog select'))[index]?.select(path);
    await click('Compare');
    await see('Diff 1 out of 2');
    // The first difference has the keyboard. It stays as on the left.
    await press('Alt+ArrowLeft');
    // Going forward, back and forward again shows that deciding by keyboard leaves the way through
    // the differences intact.
    await press('Alt+ArrowDown');
    await see('Diff 2 out of 2');
    await click('Previous');
    await see('Diff 1 out of 2');
    await press('Alt+ArrowDown');
    await see('Diff 2 out of 2');
    // Its name alone, too.
    await (await page.$('.property-line [data-side="left"]'))!.click();
    // However often a person asks to leave and then stays, the window is still there.
    const stay = async () => {
      // The first Escape brings up the question about leaving, and the second one dismisses it.
      // One dialog is left then, the comparison itself.
      await press('Escape');
      await see('Close without saving');
      await press('Escape');
      await page.waitForFunction(() => document.querySelectorAll('dialog').length === 1);
    };
    for (let times = 0; times < 4; times += 1) await stay();
    // Giving up the delta model at its file name saves nothing, so leaving must still ask
    // afterwards.
    await click('Generate delta model');
    await see('File name');
    await press('Escape');
    await stay();
    await stay();
    await click('Save merged model');
    await see('File name');
    // Selects the name that is already in the field, so that the typed path replaces it.
    await press('Control+a');
    await type(join(folder, 'merged.json'));
    await press('Enter');
    // Waits for what follows the saving, as the file is read from disk right after.
    await see('Open');

    const { collections } = JSON.parse(readFileSync(join(folder, 'merged.json'), 'utf8'));
    // Both names come from the left, one decided by key and one by mouse. A decision that was lost
    // to the right side would show up as a name with "new_".
    expect(collections.map(({ collectionName }: Entity) => collectionName)).toEqual(['customers', 'orders']);
  },
);
