/*
 * Drives the whole application through imports of scripts, as a person would with menu, file
 * dialog and buttons. The steps build on each other: a failed import into a new model, a good one,
 * then a failed, a cancelled and a merged one into the same model. The document after the good
 * import is kept and compared with later, so it has to be taken before anything else is changed.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { openSettings } from '../../main/settings/settings.ts';
import { mainWindowId } from '../../main/window/openApplication.ts';
import { openInSharedBrowser } from '../../testing/openInSharedBrowser.ts';
import { findFaults } from '../../testing/invariants.ts';
import { createPerson } from '../../testing/person.ts';

const folder = mkdtempSync(join(tmpdir(), 'importing-'));
// The settings lie in this folder too, so they go with the scripts.
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * The later script repeats customers with one more column, which gives the merge something to add.
 */
const scripts = {
  'shop.sql': `CREATE TABLE customers (id int PRIMARY KEY);
    CREATE TABLE orders (id int PRIMARY KEY, buyer int REFERENCES customers (id));`,
  'later.sql': `CREATE TABLE customers (id int PRIMARY KEY, mail text);
    CREATE ROLE clerk;`,
  'wrong.sql': 'Dear reader,',
};

test(
  'a person makes a model of a script, merges another into it, and takes that back',
  { timeout: 120_000 },
  async () => {
    for (const [name, text] of Object.entries(scripts)) writeFileSync(join(folder, name), text);
    const settings = openSettings(join(folder, 'settings'));
    const application = await openInSharedBrowser({ isHidden: true, isMeasured: true, settings, onClose: () => {} });
    onTestFinished(() => application.close());
    const { page } = await application.windows.whenConnected(mainWindowId);
    await page!.driver.setViewport({ width: 1600, height: 1000 });
    await page!.driver.waitForFunction(() => globalThis.measuring);
    const { click, see, type, press, findBox, getDocument } = createPerson(page!.driver);

    // Expects the form to be open already. Waiting for the remove button makes sure that the file
    // is listed before the dialect is chosen.
    const submit = async (name: string) => {
      await click('Choose files...');
      await see('Open');
      await type(join(folder, name));
      await press('Enter');
      await see(`Remove ${name}`);
      await page!.driver.select('.importing select', 'postgres');
      await click('Reverse-Engineer');
    };
    const importFromMenu = async (name: string) => {
      for (const entry of ['Tools', 'Reverse-Engineer', 'Data Definition Language file...']) await click(entry);
      await submit(name);
    };

    // No model is open yet, so the first Continue confirms the kind of file and the second the
    // target.
    for (const name of ['Reverse-engineer files', 'Continue', 'MongoDB', 'Continue']) await click(name);
    await submit('wrong.sql');
    await see('Error reading DDL file');
    // After a failure with a new model the form comes back as it was left. The wrong file is still
    // in it and has to go before the next one is chosen.
    for (const name of ['Close', 'Remove wrong.sql']) await click(name);
    await submit('shop.sql');
    await findBox('orders');
    const first = await getDocument();
    expect(first.model).toMatchObject({ modelName: 'shop', relationships: [{}] });
    expect(findFaults(first.model, first.layout)).toEqual([]);

    // With a model that was open before, a failure doesn't bring the form back, so the next import
    // starts from the menu again.
    await importFromMenu('wrong.sql');
    await see('Error reading DDL file');
    await click('Close');
    await importFromMenu('later.sql');
    await see('Reverse-engineering database level conflict');
    await click('Cancel');
    // Cancelling at a conflict must leave no trace, neither in the model nor in the layout.
    expect(await getDocument()).toEqual(first);

    await importFromMenu('later.sql');
    await click('Merge');
    await see('Reverse-engineering collection level conflict');
    await click('Merge');
    await see('Changed. Collections: 1 (customers)');
    await click('OK');
    const { model, layout } = await getDocument();
    // The new column joins customers behind the one it had, and orders keeps its own two.
    expect(model.collections?.map(({ properties = [] }) => properties.map(({ name }) => name))).toEqual([
      ['id', 'mail'],
      ['id', 'buyer'],
    ]);
    expect(findFaults(model, layout)).toEqual([]);

    await press('Control+z');
    // One undo takes back the entire merge, since an import is a single step.
    expect(await getDocument()).toEqual(first);
  },
);
