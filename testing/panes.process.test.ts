/*
 * Drives a real window on the shop model to check two things: that a refused value stays out of
 * the document, and that the keyboard focus lands somewhere useful when the element that had it
 * disappears. Both tests get their window and helpers from open, which also has the window closed
 * when the test finishes. They act by visible names and then look at the page or at the document
 * in the store.
 */
import { expect, onTestFinished, test } from 'vitest';
import { mongoDbTarget } from '../config/builtInTargets.ts';
import { shopLayout, shopModel } from './exampleShop.ts';
import { createTestRepository } from './gitRepository.ts';
import { openWindowOn } from './openWindowOn.ts';

const open = async () => {
  const { page, person, close } = await openWindowOn({ model: shopModel, layout: shopLayout }, mongoDbTarget);
  onTestFinished(close);
  // Waits for the row, since a search or an edit may still be changing the tree.
  const select = async (name: string) => (await page.waitForSelector(`.tree-row[title=${name}]`))!.click();
  // Gives the tag name where the focused element has no label. BODY then means that nothing has
  // the focus.
  const getFocus = () => page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.tagName);
  // A missing element reads as an empty text instead of an error.
  const read = (selector: string) => page.$eval(selector, (element) => element.textContent.trim()).catch(() => '');
  return { page, ...person, select, getFocus, read };
};

test('what can’t be a value stays where it was typed, and says why', { timeout: 120_000 }, async () => {
  const { select, click, type, press, read, getDocument } = await open();
  await select('city');
  await click('Min length');
  await type('-5');
  await press('Tab');
  expect(await read('.property:has([aria-label="Min length"]) > .message')).toBe('Enter a number of at least 0.');
  // City is the second field of address, which is the second field of the first collection.
  const address = (await getDocument()).model.collections?.[0]?.properties?.[1];
  expect(address?.properties?.[1]).not.toHaveProperty('minLength');

  await click('Min length');
  // Marks the refused text, so that 5 replaces it.
  await press('Control+a');
  await type('5');
  await press('Tab');
  expect((await getDocument()).model.collections?.[0]?.properties?.[1]?.properties?.[1]).toMatchObject({
    minLength: 5,
  });
});

test('the keyboard has a place when what had the focus is gone', { timeout: 120_000 }, async () => {
  const { page, select, click, type, press, see, getFocus, getDocument } = await open();
  await select('orders');
  await click('find in model...');
  await type('street');
  // The row of orders goes once the search has taken effect. Selecting earlier could hit a tree
  // that is about to change.
  await page.waitForFunction(() => !document.querySelector('.tree-row[title=orders]'));
  await select('street');
  await press('Delete');
  await page.waitForSelector('.object-tree:focus-within');

  await page.click('search [aria-label="Options"]');
  await click('Replace');
  // The next two key presses go to whatever has the focus, and they must empty the search box to
  // bring orders back.
  await expect.poll(getFocus).toBe('find in model...');
  await press('Control+a');
  await press('Backspace');
  await select('orders');
  await click('Indexes');
  await click('Add index');
  await click('Add key');
  await see('Find by name');
  await type('buy');
  await press('Enter');
  const getKeys = async () => (await getDocument()).model.collections?.[1]?.indexes;
  await expect.poll(getKeys).toMatchObject([{ key: [{ keyId: 'buyer' }] }]);
  await expect.poll(getFocus).not.toBe('BODY');

  // The repository is disposed of when the test function ends, even if a check fails.
  using repository = createTestRepository({ files: { 'readme.md': 'Models' } });
  await click('Repository');
  await click('Open local repository');
  await see('Find, or type a path');
  await type(repository.folder);
  await press('Enter');
  await see('Commit local changes');
  // Opening replaces the form that had the focus, so the check repeats until the focus is inside
  // the repository pane.
  const isOnPage = () => page.evaluate(() => document.activeElement?.closest('.repository') !== null);
  await expect.poll(isOnPage).toBe(true);
  // No server has it.
  const listResting = () =>
    page.$$eval('.repository-menu :disabled > .name', (names) => names.map((name) => name.textContent));
  expect(await listResting()).toContain('Submit for review');
  expect(await page.$('[title="Not available for local-only repositories"] > .list-row')).not.toBeNull();
});
