/*
 * Runs the real application window in a hidden browser and works it by keyboard and mouse, to test
 * what needs the page and the main process together: focus, menus, panes, large diagrams, dialogs
 * and saved settings. The tests share one page, and before each of them it is reloaded and given
 * the example shop. They send actions straight to the store through globalThis.measuring, act as a
 * person would, and then wait for a selector or a state, because drawing and saving finish later.
 * Settings live in a temporary folder and outlast the reloads, so what one test changes there can
 * reach the next.
 */
import { mkdtempSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { openSettings } from '../../main/settings/settings.ts';
import type { BrowserPage } from '../../main/window/browser.ts';
import { mainWindowId, type Application } from '../../main/window/openApplication.ts';
import { openInSharedBrowser } from '../../testing/openInSharedBrowser.ts';
import type { FileDialogRequest } from '../frame/dialogs/files/chooseFiles.ts';
import { shopLayout, shopModel } from '../../testing/exampleShop.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { createPerson } from '../../testing/person.ts';
import type {} from './measuring.tsx';
import { noModel } from '../store/mainModel.ts';

/**
 * Both are set once in beforeAll and shared by the tests, which therefore have to run one after
 * another.
 */
let application: Application;
let page: BrowserPage['driver'];
const folder = mkdtempSync(join(tmpdir(), 'quorvelan-window-'));
/**
 * The tests hold the same settings object as the application, so they can read what the page has
 * had saved without asking the page.
 */
const settings = openSettings(join(folder, 'settings'));

beforeAll(async () => {
  application = await openInSharedBrowser({ isHidden: true, isMeasured: true, settings, onClose: () => {} });
  // The page exists only once the window has connected, so nothing may use it before this.
  page = (await application.windows.whenConnected(mainWindowId)).page!.driver;
  // A fixed size keeps the places of boxes and panes the same from run to run, and with them the
  // points that the mouse goes to.
  await page.setViewport({ width: 1280, height: 720 });
});
afterAll(() => application.close());

beforeEach(async () => {
  // This must come first: a model sent before the reload would be lost with the old page.
  await reload();
  await dispatch({ type: 'modelReplaced', payload: { model: shopModel } });
  // Hidden ones are remembered.
  await dispatch({ type: 'paneChanged', payload: { pane: 'objectBrowser', isVisible: true } });
  // The toolbar is awaited here and not in reload, since there the page has no model yet.
  await page.waitForSelector('.toolbar');
});

/** A page with unsaved work stays, so the model goes first. Its backup would be offered afterwards. */
const reload = async () => {
  // The store is reached through this object, and a page that has just loaded may not have it yet.
  await page.waitForFunction(() => globalThis.measuring);
  await closeModel();
  // The order matters: the model is closed first, so that no new backup of it is due, and the
  // backups go before the new page could find them.
  removeBackups();
  await page.reload();
  await page.waitForSelector('.activity-bar');
};
/** One may just be on its way to the disk. */
const removeBackups = () =>
  rmSync(join(folder, 'settings', 'backups'), { recursive: true, force: true, maxRetries: 5 });
/**
 * The action is copied into the page, so it can carry plain data but no functions. Dialogs need an
 * answer function, and so they are opened by helpers that create it inside the page.
 */
const dispatch = (action: { readonly type: string; readonly payload?: unknown }) =>
  page.evaluate((sent) => globalThis.measuring!.store.dispatch(sent), action);
/** As long as the page has something to finish, whoever reloads it is taken to close the window. */
const closeModel = async () => {
  await dispatch({ type: 'modelReplaced', payload: { model: noModel } });
  // dispatchEvent returns false when a listener prevents a cancelable event. The wait thus repeats
  // the question that a reload would ask, until nobody objects any more.
  await page.waitForFunction(() => dispatchEvent(new Event('beforeunload', { cancelable: true })));
};
/**
 * Where nothing matches, this gives an empty list and doesn't throw, so an expectation shows what
 * was missing.
 */
const texts = (selector: string) => page.$$eval(selector, (all) => all.map(({ textContent }) => textContent));
/**
 * Gives undefined when the focused element has no name in it, so a lost focus fails the
 * comparison.
 */
const focused = () => page.evaluate(() => document.activeElement?.querySelector('.name')?.textContent);
/**
 * The keys go one after another, each pressed and let go before the next. Chords such as Control+x
 * need another way.
 */
const press = async (...keys: readonly Parameters<(typeof page)['keyboard']['press']>[0][]) => {
  for (const key of keys) await page.keyboard.press(key);
};

test('the main menu works by keyboard, and gives the focus back', async () => {
  await page.focus('.activity-bar-item.modelView');
  // Pressed and let go with nothing in between, Alt leads to the menu without a letter.
  await press('Alt');
  // Which menus stand before it depends on the features that are there.
  const titles = await texts('.menu-title');
  // The first title has the focus at the start, so the index is the number of steps: for a title
  // at index 3, the key is pressed three times.
  await press(...Array.from({ length: titles.indexOf('View') }, () => 'ArrowRight' as const));
  await press('ArrowDown', 'ArrowDown');
  expect(await focused()).toBe('Object Browser');
  await press('Enter');
  expect(await page.$('.objectBrowser-place')).toBeNull();
  expect(await page.$('.menu')).toBeNull();
  // The element that had the focus before Alt has it again, although the pane beside it is gone.
  expect(await page.evaluate(() => document.activeElement?.getAttribute('title'))).toBe('Data model');
});

test('a pane that was hidden is so at the next start', async () => {
  await page.click('.menu-title::-p-text(View)');
  await (await page.waitForSelector('.menu-item::-p-text(Object Browser)'))!.click();
  // The setting travels from the page to the main process, so it has to be there before the
  // reload, or the new page would start with the old one.
  await expect.poll(() => settings.get('objectBrowserOn')).toBe(false);
  // This calls reload alone: beforeEach would show the pane again and hide what is tested.
  await reload();
  // The key is pressed before there is a model, so that the focus already stands somewhere when
  // the diagram appears.
  await press('Tab');
  await dispatch({ type: 'modelReplaced', payload: { model: shopModel } });
  // Once the other pane is there, the panes have been laid out, and the absence of the object
  // browser means something.
  await page.waitForSelector('.propertiesPane-place');
  expect(await page.$('.objectBrowser-place')).toBeNull();
  // Neither a switch of the toolbar nor the model's name takes the first key.
  await page.waitForSelector('.empty-diagram :focus');
});

// The name tells which undo took effect: it goes from Shop to Riverside, stays so through the undo
// in the text area and the one behind the welcome page, and returns to Shop only with the last.
test('an edit is undone by its key, but not while somebody types, nor behind the welcome page', async () => {
  const name = () => page.$eval('.tab .name', ({ textContent }) => textContent);
  await dispatch({ type: 'modelPropertiesChanged', payload: { modelName: 'Riverside' } });
  expect(await name()).toBe('Riverside');
  // A plain text area stands for any place where somebody types. The next reload takes it away.
  await page.evaluate(() => document.body.append(document.createElement('textarea')));

  const undo = async () => {
    await page.keyboard.down('Control');
    await press('z');
    await page.keyboard.up('Control');
  };
  await page.focus('textarea');
  // Something has to be typed, so that the text area has an edit of its own to undo.
  await press('x');
  await undo();
  expect(await name()).toBe('Riverside');
  await dispatch({ type: 'activityChosen', payload: { chosen: 'welcomePage', modelId: 'shop' } });
  await page.focus('.activity-bar-item.modelView');
  await undo();
  // Enter on the focused activity leaves the welcome page for the model, where the key counts
  // again.
  await press('Enter');
  expect(await name()).toBe('Riverside');
  await undo();
  expect(await name()).toBe('Shop');
});

test('an edit made while a large diagram is being drawn is in the picture', async () => {
  const { model, layout } = createLargeModel(600, 2);
  await dispatch({ type: 'layoutChanged', payload: { layout } });
  // It all runs in one call, because a round trip between the two actions could give the page time
  // to finish the drawing.
  await page.evaluate(async (sent) => {
    const { store, operations } = globalThis.measuring!;
    store.dispatch({ type: 'modelReplaced', payload: { model: sent } });
    // Lets one task of the page go by, so that the edit arrives after the drawing has begun and
    // not together with the model.
    await new Promise((resolve) => setTimeout(resolve));
    const { id = '' } = sent.collections?.[7] ?? {};
    store.dispatch(
      operations.renameItem({ category: 'collection', id, fieldKeyword: 'collectionName', value: 'seven' }),
    );
  }, model);

  await page.waitForSelector('.diagram-page [role="treeitem"][aria-label^="seven,"]');
  // The new name alone could come from a drawing that was cut short. The full number of
  // relationships shows that the rest was drawn too.
  expect(await page.$$('.diagram-page [role="treeitem"][aria-label*="relationship"]')).toHaveLength(600);
});

test('what is selected while a large diagram is being drawn comes into sight', async () => {
  const { model, layout } = createLargeModel(600, 2);
  await dispatch({ type: 'layoutChanged', payload: { layout } });
  // Puts the view at the origin, so that a later change of its position can be told from where it
  // began.
  await dispatch({ type: 'viewRested', payload: { view: { x: 0, y: 0, zoom: 1 } } });
  await page.evaluate(async (sent) => {
    const { store } = globalThis.measuring!;
    store.dispatch({ type: 'modelReplaced', payload: { model: sent } });
    await new Promise((resolve) => setTimeout(resolve));
    const path = [sent.collections?.at(-1)?.id];
    const selection = { selectedObject: { category: 'collection', path, objectBrowser: true }, selectedObjects: [] };
    store.dispatch({ type: 'selectionChanged', payload: selection });
  }, model);

  // The view began with x at 0, which counts as false, so the wait ends once it has moved
  // sideways. Object() keeps a missing entry from throwing while the wait goes on.
  await page.waitForFunction(() => Object(globalThis.measuring!.store.getState().sight['']).x);
});

test('a large diagram comes into sight when it is drawn, in place of the small one before it', async () => {
  const { model, layout } = createLargeModel(600, 2);
  await dispatch({ type: 'layoutChanged', payload: { layout: shopLayout } });
  // The small diagram has to be on the screen first, otherwise there would be nothing to take the
  // place of.
  await page.waitForSelector('.diagram-page [role="treeitem"][aria-label^="customers,"]');
  await page.evaluate(
    (...actions) => {
      // The actions are sent in one go, with no chance for the page to draw between them.
      for (const action of actions) globalThis.measuring!.store.dispatch(action);
    },
    // An import ends like this: the open model has more in it.
    { type: 'modelReplaced', payload: { model: { ...model, id: shopModel.id } } },
    { type: 'layoutChanged', payload: { layout } },
    { type: 'viewForgotten', payload: {} },
  );

  await page.waitForFunction(() => Object(globalThis.measuring!.store.getState().sight['']).zoom === 0.5);
});

test('the focus goes on to what was pasted, also where that takes a while to draw', async () => {
  const { model, layout } = createLargeModel(300, 2);
  await dispatch({ type: 'layoutChanged', payload: { layout } });
  await dispatch({ type: 'modelReplaced', payload: { model } });
  const person = createPerson(page);
  await person.findBox('collection_0');
  // Of the boxes, this is the one that takes the focus by Tab, so the keys that follow are meant
  // for the diagram.
  await page.focus('.diagram-page [role="treeitem"][tabindex="0"]');
  for (const keys of ['Control+a', 'Control+c', 'Control+v']) await person.press(keys);

  // Waits for the focus itself, not just for the box: with 300 collections copied, the box may
  // appear well after the key.
  await page.waitForSelector('.diagram-page [role="treeitem"][aria-label^="collection_0_1,"]:focus');
});

test('in a large tree, Enter goes to the first match of what was typed last', async () => {
  await dispatch({ type: 'modelReplaced', payload: { model: createLargeModel(400, 60).model } });
  await page.click('input[type="search"]');
  await page.keyboard.type('collection_3');
  await page.waitForSelector('.match-band');
  // The rest and Enter come without a pause, while the matches on screen may still be those of
  // "collection_3". Enter must not go to one of these.
  await page.keyboard.type('99\n');

  await page.waitForSelector('.tree-row[title="collection_399"][aria-selected="true"]');
  // A single digit as the total proves that the count belongs to the whole text. "collection_3"
  // alone is also part of names like collection_398 and collection_399, and would give far more.
  expect(await page.$eval('.match-band output', ({ textContent }) => textContent)).toMatch(/^1 of \d$/);
});

test('in a large tree, what was typed last is replaced, not what was found before', async () => {
  await dispatch({ type: 'modelReplaced', payload: { model: createLargeModel(400, 60).model } });
  const person = createPerson(page);
  await person.press('Control+h');
  await person.type('collection_399');
  await page.waitForSelector('.match-band');
  // Marks the old search text, so that the next one replaces it. The matches of collection_399 are
  // still known at this point.
  await person.press('Control+a');
  await person.type('collection_398');
  await press('Tab');
  await person.type('last\n');

  const readNames = async () =>
    (await person.getDocument()).model.collections?.slice(-2).map(({ collectionName }) => collectionName);
  await expect.poll(readNames, { timeout: 30_000 }).toContain('last');
  // The order tells which one was renamed: collection_398 stood before collection_399, so the new
  // name has to come first and the last has to be untouched.
  expect(await readNames()).toEqual(['last', 'collection_399']);
});

test('a pane keeps the width that it was dragged to', async () => {
  const width = () => page.$eval('.objectBrowser-place', (pane) => pane.getBoundingClientRect().width);
  const before = await width();
  const { x, y } = (await (await page.$('.splitter.objectBrowser'))!.clickablePoint())!;
  await page.mouse.move(x, y);
  await page.mouse.down();
  // Several steps give the splitter moves to follow, as a hand would, and not a single jump.
  await page.mouse.move(x + 57, y, { steps: 4 });
  await page.mouse.up();
  // Widths are kept as whole pixels: from 240.4, a drag by 57 would give 297.
  expect(await width()).toBe(Math.round(before + 57));

  await expect.poll(() => settings.get('navigation-pane-container')).toBe(Math.round(before + 57));
  await reload();
  await dispatch({ type: 'modelReplaced', payload: { model: shopModel } });
  await page.waitForSelector('.objectBrowser-place');
  expect(await width()).toBe(Math.round(before + 57));
});

// The count of fields is traced through the test: two are added, one is deleted, and the keys on
// the heading of the relationships change nothing, which leaves one more than before.
test('fields are added one after another by keyboard alone, in the tree and in the tab of their entity', async () => {
  const countFields = () =>
    page.evaluate(() => globalThis.measuring!.store.getState().mainModel.collections?.[0]?.properties?.length);
  const before = Number(await countFields());
  const rowOf = (name: string) => `.objectBrowser-place .tree-row[title="${name}"]`;
  await page.click(rowOf('customers'));
  for (const name of ['first_seen', 'last_seen']) {
    await press('Insert');
    await page.waitForSelector('.properties input:focus');
    await page.keyboard.type(name);
    await press('Enter');
    // The focus has to be back in the tree before the next Insert, since that key acts on the row
    // that has it. The second field is thus added from the row of the first.
    await page.waitForSelector(`${rowOf(name)}:focus`);
  }
  expect(await countFields()).toBe(before + 2);

  await press('Delete');
  await page.waitForSelector('.objectBrowser-place .tree-row:focus');
  expect(await countFields()).toBe(before + 1);

  // This row is a heading and no object, so neither Delete nor cutting may fall back on the entity
  // that was used before.
  await page.focus('.objectBrowser-place .tree-row[title="Relationships"]');
  await press('Delete');
  await createPerson(page).press('Control+x');
  expect(await countFields()).toBe(before + 1);

  await page.focus(rowOf('customers'));
  await press('Enter');
  // The field that wasn't deleted appears as an entry of its own, which shows that the tab of the
  // entity is open.
  await page.waitForSelector('.diagram-page [role="treeitem"][aria-label^="first_seen,"]');
});

test('the keyboard goes on from the next row after each deletion, also a confirmed one, but to nothing bigger', async () => {
  await page.click('.tree-row[title="customerId"]');
  await press('Delete');
  // This field needs a confirmation, and its button has the focus, so Enter agrees without the
  // mouse.
  await page.waitForSelector('dialog button:focus');
  await press('Enter');
  await page.waitForSelector('.tree-row[title="address"]:focus');
  await press('Delete');
  // What held the last field is selected, and stays.
  await page.waitForSelector('.tree-row[title="customers"][aria-selected="true"]:focus');
  // The focus has moved from a field to its entity by itself. Somebody who holds Delete down must
  // not lose the entity too, so both Delete and cutting are tried here.
  await press('Delete', 'Delete');
  await createPerson(page).press('Control+x');
  expect((await createPerson(page).getDocument()).model.collections).toHaveLength(2);
});

test('once a new diagram view has its name, none of its boxes has the focus: Delete means the view', async () => {
  await dispatch({ type: 'layoutChanged', payload: { layout: shopLayout } });
  await page.click('.tree-row[title="customers"]');
  // Names come when there is time for them.
  await page.waitForSelector('.diagram-page [role="treeitem"][aria-selected="true"]');
  await press('F6');
  await page.waitForSelector('.diagram-page [role="treeitem"]:focus');
  await press('ContextMenu');
  await createPerson(page).click('Create Diagram View');
  await page.waitForSelector('.properties input:focus');
  await press('Enter');
  // The focus is on the area right below the page, not on a box in it. With a box focused, the
  // next Delete would be meant for that.
  await page.waitForSelector('.diagram-page > [tabindex]:focus');
});

test('F6 goes from pane to pane, and Alt with a letter into a menu', async () => {
  await page.click('.tree-row[title="customers"]');
  // The click leaves the focus in the tree, so three presses make a full round and end there
  // again.
  for (const pane of ['.central-page', '.propertiesPane-place', '.objectBrowser-place']) {
    await press('F6');
    await page.waitForSelector(`${pane}:focus-within`);
  }
  // The letter is the first of the title "View", which is why another title would need another
  // key.
  await createPerson(page).press('Alt+v');
  await page.waitForSelector('.menu[aria-label="View"]:focus-within');
});

test('with the properties hidden, a new field is named in its row', async () => {
  await dispatch({ type: 'paneChanged', payload: { pane: 'propertiesPane', isVisible: false } });
  await page.click('.tree-row[title="customers"]');
  await press('Insert');
  await page.waitForSelector('.row-name-input:focus');
  await page.keyboard.type('nickname\n');
  await page.waitForSelector('.tree-row[title="nickname"]:focus');
});

test('a description is typed in place, goes on in the editor, and Escape there drops nothing', async () => {
  const person = createPerson(page);
  await page.click('.tree-row[title="customers"]');
  await person.click('Description');
  // The line breaks typed here lead to the dialog and don't end up in the text. The one break that
  // is expected below is typed in the dialog.
  await person.type('Who buys\n\n');
  await page.waitForSelector('dialog textarea:focus');
  await person.type('\nand pays');
  // Once the dialog asks, its usual buttons are gone. The one that keeps the text has the focus then.
  await page.focus('dialog footer button');
  await press('Escape', 'Escape', 'Escape', 'Enter');

  await expect
    .poll(async () => (await person.getDocument()).model.collections?.[0]?.description)
    .toBe('Who buys\nand pays');
});

test('Enter and Escape are the input method’s while it offers words', async () => {
  await openDialog({ name: 'propertyText', request: { title: 'Description', text: '' } });
  await page.waitForSelector('dialog textarea:focus');
  // A composition can't be made with ordinary key presses, so the browser is told of it directly.
  const devTools = await page.createCDPSession();
  await devTools.send('Input.imeSetComposition', { text: 'にほん', selectionStart: 3, selectionEnd: 3 });
  // This is how a key arrives that the method has taken.
  const escape = { key: 'Escape', code: 'Escape', windowsVirtualKeyCode: 229 };
  await devTools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...escape });
  // Inserting the final text ends the composition, and the dialog gets its keys again.
  await devTools.send('Input.insertText', { text: '日本' });
  // Else the dialog would ask what becomes of the text.
  expect(await page.$('dialog [role="alert"]')).toBeNull();
  await createPerson(page).click('Apply');
  await page.waitForFunction(() => !document.querySelector('dialog'));
});

test('Enter goes from match to match', async () => {
  // The first Enter goes to the first match, so three of them end at the third.
  await page.type('search input', 'order\n\n\n');
  await expect.poll(() => texts('.match-band output')).toEqual(['3 of 3']);
});

test('an error that nobody caught is told, and the window goes on', async () => {
  await page.evaluate(() => {
    // The browser keeps quiet about rejections in code that a test hands it.
    const reason = new Error('The disk is full. Free some space, then save again.');
    dispatchEvent(new PromiseRejectionEvent('unhandledrejection', { promise: Promise.resolve(), reason }));
  });
  await page.waitForSelector('dialog.modal');
  expect(await texts('.message-box-text')).toEqual([expect.stringContaining('The disk is full.')]);
  await press('Escape');
  expect(await page.$('dialog.modal')).toBeNull();
});

/** As an operation asks for it. The answer ends up beside the page's title. */
const askForFile = (request: Partial<FileDialogRequest>) =>
  page.evaluate((sent) => {
    const { dispatch: run } = globalThis.measuring!.store;
    // The function is created in the page, since it couldn't be sent there. Closing the dialog is
    // its task too, or the dialog would stay open after the answer.
    const answer = (paths: unknown) => {
      // JSON.stringify gives undefined for undefined, so an answer without paths becomes the word
      // "cancelled".
      document.title = JSON.stringify(paths) ?? 'cancelled';
      run({ type: 'dialogClosed', payload: { id: 'files' } });
    };
    run({ type: 'dialogOpened', payload: { dialog: { id: 'files', name: 'fileDialog', request: sent, answer } } });
  }, request);

test('a file is found by typing, and saved under a name by hand, all by keyboard', async () => {
  const home = join(folder, 'home');
  mkdirSync(join(home, 'models/archive'), { recursive: true });
  for (const name of ['shop.json', 'stock.json']) writeFileSync(join(home, 'models', name), '{}');

  await askForFile({ mode: 'file', startFolder: home });
  await page.waitForSelector('.file-list .file-row');
  await press('ArrowDown', 'Enter');
  await page.waitForSelector('.file-list [title="stock.json"]');
  expect(await texts('.file-list .name')).toEqual(['archive', 'shop.json', 'stock.json']);
  // Three letters are needed to tell the files apart: "s" alone would also fit shop.json.
  await page.keyboard.type('sto');
  await press('Enter');
  await expect.poll(() => page.title()).toBe(JSON.stringify([join(home, 'models/stock.json')]));

  await askForFile({ mode: 'save', startFolder: join(home, 'models'), fileName: 'shop.json' });
  await page.waitForSelector('.file-list .file-row');
  await press('Enter');
  await page.waitForSelector('.message-box');
  await press('Escape');
  // Escape closes the question about the existing file, and the file dialog beneath it stays with
  // the focus in its name.
  expect(await page.$$('dialog.modal')).toHaveLength(1);
  expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toBe('File name');
  // The typed letter takes the place of "shop", and the result still ends in .json.
  await page.keyboard.type('x');
  await press('Enter');
  await expect.poll(() => page.title()).toBe(JSON.stringify([join(home, 'models/x.json')]));
});

test('a fault of the main process reaches the person, in a box that can be moved aside', async () => {
  // Sends the message from the main process to the page, so the whole way to the box is tested.
  application.windows.find(mainWindowId)?.peer.push('window:failed', { message: 'A socket broke', stack: 'at read' });
  const header = (await page.waitForSelector('.modal-header'))!;
  expect(await texts('.modal-footer > button')).toEqual(['Create helpdesk ticket', 'Open log file', 'Close']);

  // The box slides into its place.
  await page.$eval('.modal', (box) => Promise.allSettled(box.getAnimations().map(({ finished }) => finished)));
  const { x, y } = (await header.boundingBox())!;
  // The header is held 20 pixels inside its corner. Down, it moves by 70 - 20 = 50. To the left,
  // the pointer would take it to -20, but it stops at the edge of the window, at 0.
  await createPerson(page).drag({ x: x + 20, y: y + 20 }, { x: 0, y: y + 70 });
  const moved = (await header.boundingBox())!;
  expect([moved.x, Math.round(moved.y - y)]).toEqual([0, 50]);
});

/**
 * The answer ignores what was chosen and just closes the dialog, so tests that use this look at
 * the dialog itself or at what the page did.
 */
const openDialog = (dialog: { readonly name: string; readonly request: object }) =>
  page.evaluate((opened) => {
    const { store } = globalThis.measuring!;
    const answer = () => store.dispatch({ type: 'dialogClosed', payload: { id: 'own' } });
    store.dispatch({ type: 'dialogOpened', payload: { dialog: { ...opened, id: 'own', answer } } });
  }, dialog);

test.each([
  { name: 'gitProviderConnections', request: { providerToSelect: 'gitlabServer' } },
  { name: 'pullRequestDetails', request: { title: '', description: '' } },
])('Escape asks before $name loses what was typed', async (dialog) => {
  await openDialog(dialog);
  const person = createPerson(page);
  const input = await page.waitForSelector('dialog input.input');
  await input!.click();
  await person.type('typed');
  // More than one Escape, because the first brings up the question and the next ones must not
  // count as consent to it.
  await press('Escape', 'Escape', 'Escape');
  await person.see('Discard changes');
  expect(await input!.evaluate(({ value }) => value)).toBe('typed');
  await person.click('Discard changes');
  await page.waitForFunction(() => !document.querySelector('dialog'));
});

test('closing the window asks about what is typed in a dialog, and whoever stays goes on typing', async () => {
  await openDialog({ name: 'propertyText', request: { title: 'Description', text: '' } });
  const person = createPerson(page);
  await page.waitForSelector('dialog textarea:focus');
  await person.type('An hour');
  // This isn't awaited, since the page is meant to object and to stay open.
  void page.close({ runBeforeUnload: true });
  await person.see('Discard changes');
  await press('Escape');
  await person.type(' of work');
  expect(await page.$eval('dialog textarea', ({ value }) => value)).toBe('An hour of work');
  await person.click('Apply');
  // The window was left for a moment, so there is a backup. The next page would offer it.
  removeBackups();
});

test('whoever closes the window while a diagram is being zoomed finds it as it was left', async () => {
  await dispatch({ type: 'layoutChanged', payload: { layout: shopLayout } });
  const box = await createPerson(page).findBox('customers');
  // Wheel, closing and reading happen in one call, so no timer can store the new zoom in between.
  // It has to be kept in answer to beforeunload.
  const [before = 0, kept] = await page.evaluate(({ x, y }) => {
    const getZoom = () => Object(globalThis.measuring!.store.getState().sight['']).zoom;
    const shown = getZoom();
    // With the Control key, the wheel zooms, and a negative deltaY makes the picture larger.
    const wheel = { deltaY: -200, ctrlKey: true, bubbles: true, cancelable: true, clientX: x, clientY: y };
    document.elementFromPoint(x, y)?.dispatchEvent(new WheelEvent('wheel', wheel));
    dispatchEvent(new Event('beforeunload', { cancelable: true }));
    return [shown, getZoom()];
  }, box);
  expect(kept).toBeGreaterThan(before);
});

test('a dialog that can’t be drawn leaves the window as it is, and the person hears of it', async () => {
  // The request lacks the buttons that a message box is given in the next test, and so its drawing
  // fails.
  await openDialog({ name: 'messageBox', request: { title: 'No buttons' } });
  await createPerson(page).see('Uncaught application error');
  await press('Enter');
  expect(await page.$('dialog')).toBeNull();
  expect(await page.$('.toolbar')).not.toBeNull();
});

test('Enter in a dialog that has just opened doesn’t close it: the keyboard begins at its first input', async () => {
  const buttons = { go: 'Go', cancel: 'Cancel' };
  await openDialog({ name: 'messageBox', request: { title: 'Sure?', consent: 'I am', buttons } });
  await page.waitForSelector('dialog');
  // The focus is on the input for the consent and not on a button, so an Enter that was meant for
  // something else agrees to nothing.
  expect(await page.evaluate(() => document.activeElement?.tagName)).toBe('INPUT');
  await press('Enter');
  expect(await page.$$('dialog')).toHaveLength(1);
});

test('a browser that is too old for the window says what it lacks', async () => {
  await closeModel();
  // The script runs before those of the page at each load, so the function is gone by the time the
  // window starts.
  const { identifier } = await page.evaluateOnNewDocument(() => Reflect.deleteProperty(Object, 'fromEntries'));
  await page.reload();
  await page.waitForFunction(() => document.body.innerText.includes('Object.fromEntries is not a function'));
  // The page is shared, so the script has to be removed and the page loaded once more, or each
  // later load would fail as well.
  await page.removeScriptToEvaluateOnNewDocument(identifier);
  await page.reload();
  await page.waitForSelector('.activity-bar');
});
