/*
 * Types, clicks and presses keys in a real window, often faster than the window can follow, and
 * checks that nothing typed is lost or lands in the wrong place. Each test opens a window with
 * `sitDown`, which adds shortcuts for the tree, the preview and the model file to the actions of a
 * person. Results are read from the document, the editor or the file. Many are polled, because the
 * model follows the keys with a delay. The order of keys within a test is part of what it checks.
 */
import { cpSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ElementHandle } from 'puppeteer-core';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { mongoDbTarget } from '../config/builtInTargets.ts';
import type { TargetConfigs } from '../config/target.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { entity, field, modelOf, referTo } from './documentModels.ts';
import { examplePluginFolder, exampleTarget } from './examplePlugin.ts';
import { shopLayout, shopModel } from './exampleShop.ts';
import { openWindowOn } from './openWindowOn.ts';
import { type AceElement, findWord, markWord } from './schemaText.ts';

// The example plugin has to be in the home folder before a window opens. Both variables are set,
// since systems differ in which one names that folder.
beforeAll(() => {
  const home = join(process.env['TMPDIR'] ?? '', 'home');
  cpSync(examplePluginFolder, join(home, '.quorvelan', 'plugins', 'plainsql'), { recursive: true });
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home);
});

const sitDown = async (model: Model = shopModel, target: TargetConfigs = mongoDbTarget) => {
  // The layout belongs to the shop alone. The comparison is by identity, so even an equal copy of
  // the shop would get the empty layout.
  const layout = model === shopModel ? shopLayout : emptyLayout;
  const { page, person, close } = await openWindowOn({ model, layout }, target);
  onTestFinished(close);
  // The path is read once, from the store inside the page. The file is then read and written
  // directly, past the window.
  const path = await page.evaluate(() => globalThis.measuring!.store.getState().openFile.path!);
  const row = async (name: string) => (await page.waitForSelector(`.object-tree .tree-row[title="${name}"]`))!;
  return {
    ...person,
    page,
    readFile: () => readFileSync(path, 'utf8'),
    // Writes into the file behind the back of the window, as another program would. Each
    // occurrence of `from` is replaced.
    changeFile: (from: string, to: string) => writeFileSync(path, readFileSync(path, 'utf8').replaceAll(from, to)),
    selectRow: async (name: string) => (await row(name)).click(),
    openPreview: async (name: string) => {
      await (await row(name)).click({ count: 2 });
      await person.click('JSON/YAML Preview');
      // The full form is chosen so that the schema also shows what the standard form leaves out,
      // such as keys.
      await (await page.waitForSelector('select[aria-label=Compliance]'))!.select('full');
    },
    /** The name of the input that has the focus. */
    readFocus: () =>
      page.evaluate(() => (document.activeElement as HTMLInputElement | null)?.labels?.[0]?.textContent.trim()),
    // The entries are clicked in order, since a menu has to be open before its entry can be found.
    choose: async (...entries: readonly string[]) => {
      for (const entry of entries) await person.click(entry);
    },
  };
};

test('a key that follows at once finds what was typed', { timeout: 120_000 }, async () => {
  const window = await sitDown();
  const { page, press, type, readFile, selectRow, openPreview, getDocument } = window;
  await selectRow('orders');
  await press('F2');
  await type('sales');
  // The name is still being typed when the key arrives, so saving has to take it over first.
  await press('Control+s');
  await expect.poll(readFile).toContain('"collectionName": "sales"');

  await press('F2');
  await type('returns');
  await press('Control+o');
  await page.waitForSelector('dialog');
  await press('Escape');
  // The dialog was left with Escape, yet the name that was being typed has already reached the
  // model.
  expect((await getDocument()).model.collections?.[1]?.collectionName).toBe('returns');

  await openPreview('customers');
  // The marked word is replaced by the typing that follows.
  await markWord(page, 'street');
  await type('road');
  await press('Control+s');
  await expect.poll(readFile).toContain('"road"');
  // They go on where they were.
  await type('way');
  await press('Control+s');
  await expect.poll(readFile).toContain('"roadway"');

  await type('s');
  // With this option the page may object to being closed, as it does when a person closes it. The
  // single letter typed just before has to count as an unsaved change.
  await page.close({ runBeforeUnload: true });
  await page.waitForSelector('dialog ::-p-text(You have unsaved changes)');
});

test('a question that nobody asked for waits until a name is typed to its end', { timeout: 120_000 }, async () => {
  const { page, press, type, selectRow, changeFile, getDocument } = await sitDown();
  await selectRow('orders');
  await press('F2');
  await type('deliv');
  // The file changes while only half of the name is typed.
  changeFile('"city"', '"town"');
  // This leaves the window time to notice the change. A dialog that opened now would take the
  // focus, and the rest of the name would be lost.
  await new Promise((resolve) => setTimeout(resolve, 3000));
  await type('eries\n');
  await page.waitForSelector('dialog ::-p-text(changed elsewhere)');
  expect((await getDocument()).model.collections?.[1]?.collectionName).toBe('deliveries');
});

test('with nothing left to undo in the text of a schema, undo means the model', { timeout: 120_000 }, async () => {
  const { page, press, type, selectRow, openPreview, getDocument } = await sitDown();
  // Gives three words: the name of the second collection, the name of the field in the model, and
  // that field as the editor shows it. `sales road road` means that text and model agree.
  const readNames = async () => {
    const [customers, orders] = (await getDocument()).model.collections!;
    const shown = await page.$eval('.preview .ace_editor', (editor) => (editor as AceElement).env.editor.getValue());
    const [street] = customers!.properties![1]!.properties!;
    return [orders!.collectionName, street!.name, /"(street|road)"/.exec(shown)?.[1]].join(' ');
  };
  await openPreview('customers');
  await selectRow('orders');
  await press('F2');
  await type('sales');
  await press('Enter');
  await markWord(page, 'street');
  await type('road');
  await expect.poll(readNames).toBe('sales road road');

  // The first undo takes back the typing in the text, and the model follows. The text then has
  // nothing left to undo, so the next one takes back the renaming of `orders`. Redo goes the same
  // way forwards.
  await press('Control+z');
  await expect.poll(readNames).toBe('sales street street');
  await press('Control+z');
  await expect.poll(readNames).toBe('orders street street');
  await press('Control+y');
  await expect.poll(readNames).toBe('sales street street');
  await press('Control+y');
  await expect.poll(readNames).toBe('sales road road');

  await markWord(page, 'road');
  await type('street');
  await expect.poll(readNames).toBe('sales street street');
  // Choosing another row and coming back to the text doesn't cost the typing its undo.
  await selectRow('sales');
  await markWord(page, 'street');
  await press('Control+z');
  await expect.poll(readNames).toBe('sales road road');
});

test(
  'what is typed into a schema goes where it was clicked, and changes nothing else',
  { timeout: 120_000 },
  async () => {
    const { page, press, type, click, selectRow, openPreview, getDocument } = await sitDown();
    await openPreview('customers');
    const choice = (await page.waitForSelector('select[aria-label=Compliance]'))!;
    await choice.select('standard');
    // Finding the word makes sure that the standard form is shown before the other one is chosen.
    await findWord(page, 'street');
    // A key comes before the other form of the schema is there. The first one has no keys.
    await choice.evaluate(async (select) => {
      select.value = 'full';
      select.dispatchEvent(new Event('change', { bubbles: true }));
      for (let turn = 0; turn < 100; turn++) await undefined;
      const shown = document.querySelector<AceElement>('.preview .ace_editor')!;
      shown.env.editor.execCommand('insertstring', ' ');
    });

    await selectRow('city');
    await click('Name');
    await type('Hall');
    // The model gets the name with the click, and the text is written anew.
    const { x, y } = await findWord(page, 'street');
    // The position was measured before the click, and the click itself changes the text by
    // bringing in `cityHall`. The letter still has to land in the middle of `street`, which gives
    // `strXeet`.
    await page.mouse.click(x, y);
    await type('X');
    const getFields = async () => (await getDocument()).model.collections![0]!.properties!;
    // The primary key shows that the space typed during the change of form hasn't replaced the
    // model with the form that lacks keys.
    await expect
      .poll(getFields)
      .toMatchObject([{ primaryKey: true }, { properties: [{ name: 'strXeet' }, { name: 'cityHall' }] }]);

    // As long as the button is down, the text stays, though the model has changed.
    await selectRow('cityHall');
    const place = await findWord(page, 'strXeet');
    await page.mouse.move(place.x, place.y);
    // The button stays down during the next steps, as if the person were about to mark something.
    await page.mouse.down();
    // The two undos take back the `X` and then `Hall`, so the model has its first names again.
    await press('Control+z');
    await press('Control+z');
    await expect.poll(getFields).toMatchObject([{}, { properties: [{ name: 'street' }, { name: 'city' }] }]);
    await type('Y');
    await page.mouse.up();
    // Where exactly the letter lands is left open. It only has to be in the name of the clicked
    // field, with `city` unchanged.
    await expect
      .poll(getFields)
      .toMatchObject([{}, { properties: [{ name: expect.stringContaining('Y') }, { name: 'city' }] }]);
  },
);

test('the menu undoes what the key does', { timeout: 120_000 }, async () => {
  const { page, press, type, click, choose, selectRow, getDocument } = await sitDown();
  const countEntities = async () => (await getDocument()).model.collections?.length;
  await selectRow('sales');
  await click('Add Collection');
  // The focus moves into the properties of the new collection, so undo is chosen from the menu
  // while an input is active.
  await page.waitForSelector('.properties input:focus');
  expect(await countEntities()).toBe(3);
  await choose('Edit', 'Undo');
  await expect.poll(countEntities).toBe(2);

  await selectRow('Shop');
  await click('Author');
  await type('Ada');
  // Tab leaves the input, which hands the name to the model.
  await press('Tab');
  const getAuthor = async () => (await getDocument()).model.author;
  expect(await getAuthor()).toBe('Ada');
  await choose('Edit', 'Undo');
  // Undo restores the state without an author, not an empty text.
  await expect.poll(getAuthor).toBeUndefined();
  await choose('Edit', 'Redo');
  await expect.poll(getAuthor).toBe('Ada');
});

test('undo in an input ends where its typing began', { timeout: 120_000 }, async () => {
  const { page, press, type, click, selectRow, getDocument } = await sitDown();
  const getName = async () => (await getDocument()).model.collections?.[1]?.collectionName;
  const readInput = () => page.evaluate(() => (document.activeElement as HTMLInputElement).value);
  await selectRow('orders');
  await click('Collection name');
  await press('End');
  await type('New');
  // Enter brings `ordersNew` into the model, so the undo that follows takes it back as a whole and
  // leaves `orders`.
  await press('Enter');
  await press('Control+z');
  await type('Old');
  expect(await readInput()).toBe('ordersOld');
  // Undo and redo cancel each other out within the typing of `Old`.
  await press('Control+z');
  await press('Control+y');
  expect(await readInput()).toBe('ordersOld');
  // The first undo removes `Old`. With that, the typing in the input is used up, and the next keys
  // go to the model, where redo brings `ordersNew` back.
  for (const key of ['z', 'z', 'y']) await press(`Control+${key}`);
  // What has arrived in the model is taken back, and comes again, from there.
  expect([await getName(), await readInput()]).toEqual(['ordersNew', 'ordersNew']);

  await type('er');
  // Leaving the input for the search hands `ordersNewer` to the model.
  await click('find in model...');
  await type('o');
  // These keys concern only the letter in the search: it goes, comes back and goes again, while
  // the name stays.
  for (const key of ['z', 'y', 'z']) await press(`Control+${key}`);
  expect([await getName(), await readInput()]).toEqual(['ordersNewer', '']);
  // With nothing typed left, the key means the model.
  await press('Control+z');
  expect([await getName(), await readInput()]).toEqual(['ordersNew', '']);
  await press('Control+y');
  expect([await getName(), await readInput()]).toEqual(['ordersNewer', '']);
});

test(
  'letters that are typed over a number change nothing, and the next digits replace it',
  { timeout: 120_000 },
  async () => {
    const fields = [field('price', 'decimal', { precision: 18 })];
    const model = modelOf([entity('films', fields)], { appTarget: 'PLAINSQL' });
    const { press, type, click, selectRow, getDocument } = await sitDown(model, exampleTarget);
    const getPrecision = async () => (await getDocument()).model.collections?.[0]?.properties?.[0]?.['precision'];
    await selectRow('price');
    // Each row has what is typed and the precision expected after it. The value carries over from
    // row to row, so 18 has to survive the first two before 7 replaces it.
    for (const [typed, precision] of [
      ['abc', 18],
      ['e', 18],
      ['x7', 7],
    ] as const) {
      await click('Precision');
      // The whole number is marked first. If the `x` undid the marking, the 7 would be added to
      // the old digits instead of replacing them.
      await press('Control+a');
      await type(typed);
      await press('Tab');
      expect(await getPrecision()).toBe(precision);
    }
  },
);

test('when the only hit of a search is gone, the keys still mean the model', { timeout: 120_000 }, async () => {
  const { page, press, type, click, choose, selectRow, getDocument } = await sitDown();
  const listNames = async () => (await getDocument()).model.collections?.map((each) => each.collectionName);
  await click('find in model...');
  // The search leaves `orders` as the only hit, so cutting it empties the list and removes the row
  // that had the focus.
  await type('orders');
  await selectRow('orders');
  await press('Control+x');
  await expect.poll(listNames).toEqual(['customers']);
  // When a focused element is removed, the browser falls back to the body. The next key is pressed
  // only once the focus has a place again.
  await page.waitForFunction(() => document.activeElement !== document.body);
  await press('Control+v');
  await expect.poll(listNames).toEqual(['customers', 'orders']);
  // The first undo takes back the paste and the second one the cut, which ends with the same two
  // names.
  await press('Control+z');
  await press('Control+z');
  await expect.poll(listNames).toEqual(['customers', 'orders']);

  await selectRow('orders');
  await press('Delete');
  await expect.poll(listNames).toEqual(['customers']);
  // The focus is in the search here, but nothing was typed since, so undo from the menu brings the
  // deleted entity back.
  await click('find in model...');
  await choose('Edit', 'Undo');
  await expect.poll(listNames).toEqual(['customers', 'orders']);
});

test(
  'after a typed type, the next key and the next click reach what they were meant for',
  { timeout: 120_000 },
  async () => {
    const fields = [field('stars', 'varchar'), field('length', 'varchar'), referTo('code', 'country')];
    const model = modelOf([entity('films', fields)], {
      appTarget: 'PLAINSQL',
      definitions: {
        id: 'definitions',
        type: 'definitions',
        properties: [field('code', 'char'), field('land', 'int')],
      },
    });
    const { page, press, type, readFocus, selectRow, getDocument } = await sitDown(model, exampleTarget);
    // Waits until a label with exactly this text is shown and gives the input that belongs to it.
    // The label is looked up anew on each call, since the inputs change with the selected row.
    const findInput = async (name: string) =>
      (
        await page.waitForFunction(
          (wanted) =>
            [...document.querySelectorAll<HTMLLabelElement>('.property > label')].find(
              ({ textContent }) => textContent.trim() === wanted,
            )?.control,
          {},
          name,
        )
      ).asElement() as ElementHandle<HTMLElement>;
    const getField = async (index: number) => (await getDocument()).model.collections?.[0]?.properties?.[index];

    await selectRow('stars');
    await (await findInput('Type')).focus();
    await type('int');
    await press('Tab');
    // The new type may bring other properties with it, and Tab still has to lead to the input
    // after the type.
    expect([(await getField(0))?.childType, await readFocus()]).toEqual(['int', 'Not null']);

    await selectRow('length');
    await (await findInput('Type')).focus();
    await type('int');
    // The click comes while the type is only typed. It has to take over the type and tick the box
    // as well, with no dialog in between.
    await (await findInput('Primary key')).click();
    expect(await getField(1)).toMatchObject({ childType: 'int', primaryKey: true });
    expect([await readFocus(), await page.$('dialog')]).toEqual(['Primary key', null]);

    await selectRow('country');
    await (await findInput('Type')).focus();
    // For a reference, the input takes the name of a definition, so `land` changes `ref` and undo
    // leads back to `code`.
    await type('land');
    await press('Enter');
    expect((await getField(2))?.ref).toBe('land');
    await press('Control+z');
    expect((await getField(2))?.ref).toBe('code');
  },
);

test(
  'a typed schema that the model can’t take is asked about before its model goes',
  { timeout: 120_000 },
  async () => {
    const window = await sitDown();
    const { page, press, type, see, click, choose, openPreview, getDocument } = window;
    await openPreview('customers');
    await markWord(page, 'street');
    // A lone quote in place of the word leaves text that isn't valid JSON, so the model can't
    // follow it.
    await type('"');
    // Each of these three ways would replace the model. Each has to ask first, and `Cancel` has to
    // keep both the model and the edited text for the next round.
    for (const leave of [() => choose('File', 'Close'), () => press('Control+n'), () => press('Control+o')]) {
      await leave();
      await page.waitForSelector('dialog ::-p-text(JSON Schema is invalid)');
      await click('Cancel');
      // Without this wait, the next round could find the dialog of the round before.
      await page.waitForSelector('dialog', { hidden: true });
    }
    expect((await getDocument()).model.modelName).toBe('Shop');
    await see('Discard edit');
    // Saving writes the model as it was before the faulty text, and a message says so.
    await press('Control+s');
    await page.waitForSelector('::-p-text(Saved without the edited schema)');
    await choose('File', 'Close');
    await click('OK');
    // Only after `OK` does the shop make way for another model.
    await expect.poll(async () => (await getDocument()).model.modelName).not.toBe('Shop');
  },
);

test(
  'in code, Enter ends a line unless a word was chosen from the list, and a quote is a quote',
  { timeout: 120_000 },
  async () => {
    const view = { id: 'good', name: 'good', bucketId: 'sales', properties: [] };
    const model = modelOf([entity('films', [field('last_name', 'varchar')])], { appTarget: 'PLAINSQL', views: [view] });
    const { page, press, type, click, selectRow, openPreview, readFile } = await sitDown(model, exampleTarget);
    const readCode = (place: string) =>
      page.$eval(`${place} .ace_editor`, (editor) => (editor as AceElement).env.editor.getValue());
    /** It lies in front of the dialog. Its lines are drawn anew with each letter. */
    const seeInList = (word: string) =>
      page.waitForFunction(
        (wanted) => {
          const list = document.querySelector('dialog .ace_autocomplete');
          // The word has to be in the list, and the topmost element near the upper left corner of
          // the list has to be part of it. Text alone wouldn't show whether the dialog covers the
          // list. Without a list, the result is `undefined` and the wait goes on.
          const { x = 0, y = 0 } = list?.getBoundingClientRect() ?? {};
          return list?.textContent.includes(wanted) && list.contains(document.elementFromPoint(x + 20, y + 10));
        },
        {},
        word,
      );
    await selectRow('good');
    await click('Edit as select');
    await page.waitForSelector('dialog .ace_focus');
    await type('SELECT last');
    await press('Control+Space');
    await seeInList('last_name');
    // The list is open, but no word was chosen with the arrow keys, so Enter ends the line and
    // `last` stays as it is.
    await press('Enter');
    await type('FROM fil');
    await press('Control+Space');
    await seeInList('films');
    // The arrow key makes the difference: Enter now puts `films` in place of `fil` and adds no
    // line.
    await press('ArrowDown');
    await press('Enter');
    expect(await readCode('dialog')).toBe('SELECT last\nFROM films');
    await click('Apply');
    // It is still being read: its columns become those of the view.
    await press('Control+s');
    // In the file, the line break is written as a backslash and an `n`, which `String.raw` keeps
    // as two characters.
    await expect.poll(readFile, { timeout: 30_000 }).toContain(String.raw`"SELECT last\nFROM films"`);

    await openPreview('films');
    await markWord(page, 'last_name');
    await press('Home');
    // An editor that closed quotes and brackets by itself would leave extra ones behind here.
    await type('"age": {},');
    expect(await readCode('.preview')).toContain('"age": {},"last_name": {');

    // What is typed into the search stays there, though the window was busy when the text was clicked.
    const text = await readCode('.preview');
    const { x, y } = (await (await page.$('.preview .ace_content'))!.boundingBox())!;
    await selectRow('films');
    // The timer lets this call return first, and then the page is blocked for 400 milliseconds.
    // The click and the keys arrive during that time and have to wait their turn.
    await page.evaluate(() => {
      setTimeout(() => {
        const end = performance.now() + 400;
        while (performance.now() < end);
      });
    });
    await page.mouse.click(x + 200, y + 50);
    await press('Control+f');
    await page.waitForSelector('.ace_search');
    // The editor looks after its focus a moment later.
    await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 50)));
    await type('age');
    // The unchanged text proves that `age` went into the search and not into the schema.
    expect(await readCode('.preview')).toBe(text);
  },
);

test(
  'one menu and one dialog are open at a time, and an emptied name is an empty one',
  { timeout: 120_000 },
  async () => {
    const { page, press, click, selectRow, getDocument } = await sitDown();
    const listMenus = () => page.$$eval('.menu', (menus) => menus.map(({ ariaLabel }) => ariaLabel));
    await page.click('.tree-row[title=orders]', { button: 'right' });
    expect(await listMenus()).toEqual(['Actions']);
    // Opening this menu closes the one from the right click.
    await click('File');
    expect(await listMenus()).toEqual(['File']);
    await press('Escape');
    expect(await listMenus()).toEqual([]);

    for (const [name, title] of [
      ['Settings', 'Options'],
      ['Compare and merge models', 'Model comparison - Select models'],
    ]) {
      // Even a double click may open only one dialog.
      await page.click(`.activity-bar [title="${name}"]`, { count: 2 });
      await page.waitForSelector(`dialog ::-p-text(${title})`);
      expect(await page.$$('dialog')).toHaveLength(1);
      await press('Escape');
      await page.waitForSelector('dialog', { hidden: true });
    }

    await selectRow('sales');
    await click('Add Annotation');
    await page.waitForSelector('.properties input:focus');
    // A single Backspace is enough to empty the name of the new annotation.
    await press('Backspace');
    await press('Enter');
    expect((await getDocument()).model.decorativeSymbols?.at(-1)?.name).toBe('');
    // The diagram is still shown, so an annotation with an empty name doesn't break it.
    expect(await page.$('.diagram-page')).not.toBeNull();
  },
);
