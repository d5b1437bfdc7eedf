/*
 * Edits one entity in the tree diagram of a real page, by keys, dragging and menus. The steps
 * build on each other: each works on the selection and the fields that the step before has left.
 * After an edit, the fields are read from the document as one line of text and compared.
 */
import { setTimeout } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { mongoDbTarget } from '../config/builtInTargets.ts';
import type { Field } from '../model/field.ts';
import { shopLayout, shopModel } from './exampleShop.ts';
import { openWindowOn } from './openWindowOn.ts';

/**
 * Writes fields as `name:type`, with nested ones in brackets. An empty list of nested fields gives
 * `address:document()`, while a field without such a list gets no brackets.
 */
const outline = (fields: readonly Field[] = []): string =>
  fields
    .map(({ name, type, properties }) => `${name}:${type}${properties ? `(${outline(properties)})` : ''}`)
    .join(' ');

test('a person edits an entity in its tree, with the keys and with the mouse', { timeout: 120_000 }, async () => {
  const { page, person, close } = await openWindowOn({ model: shopModel, layout: shopLayout }, mongoDbTarget);
  onTestFinished(close);
  const { press, type, click, drag, findBox, getDocument } = person;
  const readFields = async () => outline((await getDocument()).model.collections?.[0]?.properties);
  await (await page.waitForSelector('.tree-row[title=customers]'))!.click({ count: 2 });
  await page.waitForSelector('[aria-label="Tree Diagram"] [role=treeitem]');

  const root = await findBox('customers');
  await page.mouse.click(root.x + 15, root.y + 20);
  // The keys lead from the root to the first field within `address` and open its name, which then
  // becomes `road`.
  for (const key of ['ArrowRight', 'ArrowDown', 'ArrowRight', 'Enter']) await press(key);
  await type('road\n');
  await press('ArrowDown');
  await press('Shift+Enter');
  await click('boolean');
  expect(await readFields()).toBe('customerId:objectId address:document(road:string city:boolean)');

  const road = await findBox('road');
  const city = await findBox('city');
  const key = await findBox('customerId');
  // Shift adds `road` to the selection, which already holds `city`, so the drag moves both.
  await page.keyboard.down('Shift');
  await page.mouse.click(road.x + 15, road.y + 15);
  await page.keyboard.up('Shift');
  // The drop is five pixels above the upper edge of `customerId`, so the fields land in front of
  // it.
  await drag({ x: city.x + 15, y: city.y + 15 }, { x: key.x + 50, y: key.y - 5 });
  expect(await readFields()).toBe('road:string city:boolean customerId:objectId address:document()');

  const moved = await findBox('customers');
  await page.mouse.click(moved.x + 15, moved.y + 20, { button: 'right' });
  const { x, y } = (await (await page.waitForSelector('.menu [aria-haspopup=menu]'))!.boundingBox())!;
  await page.mouse.move(x + 60, y + 12);
  const submenu = (await (await page.waitForSelector('.menu .menu'))!.boundingBox())!;
  // The way into a submenu may cross the entry below.
  await page.mouse.move(submenu.x - 20, y + 36);
  await page.mouse.move(submenu.x + 40, y + 36);
  // A submenu that is going to close gets the time to do so before the check.
  await setTimeout(300);
  expect(await page.$('.menu .menu')).not.toBeNull();
  await click('Collapse all');
  await page.waitForSelector('.diagram-page [aria-label^="customers,"][aria-expanded=false]');
  // The plus key opens the collapsed entity again, which makes `road` visible.
  await type('+');
  await findBox('road');
});
