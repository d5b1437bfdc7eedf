/*
 * Drives the whole application in a browser, the way a person would, through both ways into
 * discovery. The steps build on each other: the first import gives the tables, a cancel and an
 * undo must leave them bare, and the redo restores the keys that the second import refers to. Each
 * stage is checked against the document's model rather than the screen.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openSettings } from '../../main/settings/settings.ts';
import { mainWindowId } from '../../main/window/openApplication.ts';
import { openInSharedBrowser } from '../../testing/openInSharedBrowser.ts';
import { findFaults } from '../../testing/invariants.ts';
import { createPerson } from '../../testing/person.ts';

/**
 * The second script names order_id but has no orders table, so its relationship can only be found
 * with a parent from the first.
 */
const scripts = {
  'shop.sql': 'CREATE TABLE customers (id int); CREATE TABLE orders (id int, customer_id int);',
  'later.sql': 'CREATE TABLE invoices (id int, order_id int);',
};

test('a person infers keys from the menu, takes that back, and has an import do it', { timeout: 120_000 }, async () => {
  const folder = mkdtempSync(join(tmpdir(), 'discovery-'));
  // Vitest runs these hooks in reverse order, so the application, registered later, is closed
  // before its folder is removed.
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const [name, text] of Object.entries(scripts)) writeFileSync(join(folder, name), text);
  const settings = openSettings(join(folder, 'settings'));
  const application = await openInSharedBrowser({ isHidden: true, isMeasured: true, settings, onClose: () => {} });
  onTestFinished(() => application.close());
  const { driver } = (await application.windows.whenConnected(mainWindowId)).page!;
  await driver.setViewport({ width: 1600, height: 1000 });
  await driver.waitForFunction(() => globalThis.measuring);
  const { click, see, type, press, findBox, getDocument } = createPerson(driver);

  const clickAll = async (...names: readonly string[]) => {
    for (const name of names) await click(name);
  };
  // Waiting for the dialog keeps the typing from going elsewhere, and the button to remove the
  // file shows that it was taken.
  const chooseFile = async (name: string) => {
    await click('Choose files...');
    await see('Open');
    await type(join(folder, name));
    await press('Enter');
    await see(`Remove ${name}`);
  };
  // Collections count only if a property is a primary key, and relationships follow by name. A
  // model with tables but nothing inferred therefore gives an empty list.
  const outline = async () => {
    const { collections = [], relationships = [] } = (await getDocument()).model;
    const keyed = collections.filter(({ properties }) => properties?.some(({ primaryKey }) => primaryKey));
    return [...keyed.map(({ collectionName }) => collectionName), ...relationships.map(({ name }) => name)];
  };
  // Passes the dialogs for entities and keys with everything ticked, and stops at the
  // relationships. Two dialogs have a Continue button, so the title is awaited before the second
  // click.
  const goToRelationships = async () => {
    await clickAll('Tools', 'Infer PKs and FKs...', 'Continue');
    await see('Select candidate primary keys');
    await click('Continue');
    await see('Select candidate foreign key relationships');
  };

  await clickAll('Reverse-engineer files', 'Continue', 'MongoDB', 'Continue');
  await chooseFile('shop.sql');
  await click('Reverse-Engineer');
  await findBox('orders');
  await goToRelationships();
  await click('Cancel');
  // The keys were accepted one dialog earlier, but a cancel in the last one must drop them too.
  expect(await outline()).toEqual([]);

  const inferred = ['customers', 'orders', 'fk_customers_id_to_orders_customer_id'];
  await goToRelationships();
  await clickAll('Select all', 'Apply');
  await expect.poll(outline).toEqual(inferred);
  // One undo has to take back the keys and the relationship together.
  await press('Control+z');
  await expect.poll(outline).toEqual([]);
  await click('Redo');

  await clickAll('Tools', 'Reverse-Engineer', 'Data Definition Language file...');
  await chooseFile('later.sql');
  await clickAll('Infer PKs and FKs', 'Reverse-Engineer', 'Merge');
  await findBox('invoices');
  const { model, layout } = await getDocument();
  // The new key goes in at index 2, after customers and orders and before the first relationship.
  // The new relationship comes last.
  expect(await outline()).toEqual([...inferred.toSpliced(2, 0, 'invoices'), 'fk_orders_id_to_invoices_order_id']);
  expect(findFaults(model, layout)).toEqual([]);

  // All that can be guessed is in the model by now, so a further search ends with a message
  // instead of a dialog.
  await clickAll('Tools', 'Infer PKs and FKs...', 'Continue');
  await driver.waitForSelector('::-p-text(No new primary keys or relationships found)');
});
