/*
 * Drives the whole application in a browser and checks that work outlives failed writes, kills,
 * crashes, broken connections and shutdowns. Each test gets a temporary folder with a model file,
 * a file that breaks off, and settings with the backups below them. A second start within a test
 * uses the same settings, and so finds what the first one left behind. Edits go straight into the
 * store where a finished change is enough, and through real clicks and keys where unfinished
 * typing is the point.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { openSettings, type Settings } from '../../main/settings/settings.ts';
import { closeWithBackup, mainWindowId, openApplication, type Application } from '../../main/window/openApplication.ts';
import { createPicker, listSeeds } from '../../testing/edits/chance.ts';
import { createPerson, type Person } from '../../testing/person.ts';
import { openInSharedBrowser } from '../../testing/openInSharedBrowser.ts';
import { shopLayout, shopModel } from '../../testing/exampleShop.ts';
import type {} from '../app/measuring.tsx';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';

/**
 * The path helpers read this when they are called, so they can't be used before beforeEach has set
 * it.
 */
let folder: string;
let settings: Settings;
let application: Application;
/**
 * Replaced at each start, together with the application and the person. After a restart, whatever
 * uses them talks to the new window.
 */
let page: Page;
let person: Person;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'quorvelan-work-'));
  settings = openSettings(pathOf('settings'));
  mkdirSync(pathOf('models'));
  const request = {
    document: { model: shopModel, layout: shopLayout },
    target: mongoDbTarget,
    applicationVersion: '6.3.0',
  };
  writeFileSync(shop(), prepareModelContentForSave(request));
  // Cut off after 500 characters, so that it is no longer valid JSON. As a recent file it can be
  // opened with a click.
  writeFileSync(pathOf('models/broken.json'), readFileSync(shop(), 'utf8').slice(0, 500));
  await settings.set('recentFiles', [{ filePath: shop() }, { filePath: pathOf('models/broken.json') }]);
});
afterEach(async () => {
  // Closed before the folder is removed, as a running application may still write there.
  await application.close();
  await settings.set('isDone', true);
  rmSync(folder, { recursive: true });
});

const pathOf = (name: string): string => join(folder, name);
const shop = (): string => pathOf('models/shop.json');
/**
 * Reads the disk at each call, which is why tests can poll it until a write has arrived.
 */
const nameInFile = (): string => JSON.parse(readFileSync(shop(), 'utf8')).modelName;

/**
 * Tests that kill the browser's process or crash the page pass openApplication instead of the
 * shared browser.
 */
const start = async (open = openInSharedBrowser): Promise<void> => {
  application = await open({ isHidden: true, isMeasured: true, settings, onClose: () => {} });
  page = (await application.windows.whenConnected(mainWindowId)).page!.driver;
  await page.setViewport({ width: 1600, height: 1000 });
  // The page sets this itself while it loads. Helpers such as rename reach the store through it
  // and would fail any earlier.
  await page.waitForFunction(() => globalThis.measuring);
  person = createPerson(page);
};

const startWithShop = async (open = openInSharedBrowser): Promise<void> => {
  await start(open);
  await person.click('shop');
  // The title names the file once it is open; edits made before that could end up in another
  // document.
  await expect.poll(() => page.title()).toBe('shop.json');
};
/**
 * A finished change, put into the store without any input field. Tests about half-typed text must
 * not use it.
 */
const rename = (modelName: string) =>
  page.evaluate((name) => {
    globalThis.measuring!.store.dispatch({ type: 'modelPropertiesChanged', payload: { modelName: name } });
  }, modelName);
const getName = async () => (await person.getDocument()).model.modelName;
const readBox = async () => {
  // Waits for the box to appear, so callers need no polling for that. The text is the one it has
  // at that moment.
  const box = await page.waitForSelector('dialog.modal .message-box-text');
  return box!.evaluate(({ textContent }) => textContent);
};

test('a write that fails says why, and the work stays unsaved until one succeeds', async () => {
  await startWithShop();
  await rename('On a disk that is gone');
  // With the folder moved away the write has nowhere to go, and the model in the window is
  // untouched.
  renameSync(pathOf('models'), pathOf('unplugged'));
  await person.press('Control+s');
  expect(await readBox()).toMatch('There is no folder');
  await person.press('Escape');
  // The star marks unsaved work, and it has to outlast the failed attempt.
  expect(await page.title()).toBe('shop.json *');

  // The same keys are enough once the folder is back: the failure has left nothing behind that
  // blocks another write.
  renameSync(pathOf('unplugged'), pathOf('models'));
  await person.press('Control+s');
  await expect.poll(() => page.title()).toBe('shop.json');
  expect(nameInFile()).toBe('On a disk that is gone');
});

test('what is edited while the file is written stays unsaved', async () => {
  await startWithShop();
  await rename('Written');
  // Both steps run in one go inside the page, so the second change comes after the save has begun
  // and before it can have ended. Two separate calls would leave time for the write to finish in
  // between.
  await page.evaluate(() => {
    const { store } = globalThis.measuring!;
    dispatchEvent(new KeyboardEvent('keydown', { key: 's', code: 'KeyS', ctrlKey: true }));
    store.dispatch({ type: 'modelPropertiesChanged', payload: { modelName: 'Typed meanwhile' } });
  });
  await expect.poll(nameInFile).toBe('Written');
  // The file has the first name while the window keeps the second, still marked as unsaved.
  expect([await page.title(), await getName()]).toEqual(['shop.json *', 'Typed meanwhile']);
});

test('after a kill, the next start offers what no file has', async () => {
  await startWithShop(openApplication);
  await rename('Not saved');
  // A minute passes, as far as the window knows.
  await page.evaluate(() => {
    // Moves the clock ahead instead of waiting. The original has to be bound, because it refuses
    // to run without its performance object.
    const now = performance.now.bind(performance);
    performance.now = () => now() + 60_000;
  });
  // Beside the backup lies where the model came from, and what was there.
  await expect
    .poll(() => existsSync(pathOf('settings/backups')) && readdirSync(pathOf('settings/backups')))
    .toHaveLength(3);
  // Listens before the kill; an exit that came first would be missed, and the test would hang.
  const isGone = new Promise<void>((resolve) => application.browser!.onExit(resolve));
  // This signal can't be handled, so nothing gets a chance to write or ask at the end.
  process.kill(application.browser!.processId!, 'SIGKILL');
  await isGone;

  await start();
  expect(await readBox()).toMatch('closed unexpectedly');
  await person.click('Yes');
  await expect.poll(getName).toBe('Not saved');
  // Recovery fills the window only. The file keeps its old name until somebody saves.
  expect([await page.title(), nameInFile()]).toEqual(['shop.json *', 'Shop']);
});

test('a shutdown leaves a backup that only its owner can read, and the next start says what it holds', async () => {
  await startWithShop(openApplication);
  await rename('Just typed');
  await closeWithBackup(application);
  for (const backup of readdirSync(pathOf('settings/backups'))) {
    // The mask keeps the rights of the group and of all others: mode 0o600 leaves 0, while 0o644
    // would leave 0o044 and fail.
    expect(statSync(pathOf(`settings/backups/${backup}`)).mode & 0o077).toBe(0);
  }

  await start();
  expect(await readBox()).toMatch(/Model: Just typed\nBackup: Today, .*\nFile: .*shop\.json/);
});

test('a shutdown keeps what somebody is still typing', async () => {
  await startWithShop();
  await person.click('Technical name');
  // No key or click ends the input, so the text is still in the field when the shutdown comes.
  await person.type('half a wor');
  await closeWithBackup(application);
  // Other files lie beside the backup, so it is told by its ending.
  const backup = readdirSync(pathOf('settings/backups')).find((name) => name.endsWith('.json'));
  expect(readFileSync(pathOf(`settings/backups/${backup}`), 'utf8')).toContain('half a wor');
});

/** Where people type. Each ends in the middle of it. */
const roads: Readonly<Record<string, (word: string) => Promise<void>>> = {
  'a property': async (word) => {
    await selectRow('orders');
    await person.click('Technical name');
    await person.type(word);
  },
  'a name in the tree': async (word) => {
    await selectRow('orders');
    await person.press('F2');
    await person.type(word);
  },
  'a long text': async (word) => {
    await selectRow('orders');
    await person.click('Edit description');
    await person.type(word);
  },
  code: async (word) => {
    await selectRow('openOrders');
    await person.click('Edit pipeline');
    // Keys go to whatever has the focus, so typing waits for the editor to have it.
    await page.waitForSelector('dialog .ace_focus');
    await person.type(word);
  },
  'a schema that isn’t one yet': async (word) => {
    // A double click, unlike the single one of the other roads.
    await selectRow('customers', 2);
    await person.click('JSON/YAML Preview');
    await (await page.waitForSelector('select[aria-label=Compliance]'))!.select('full');
    // The schema has to be in the editor first, as the word is typed at its very start.
    await page.waitForSelector('.preview-half:first-of-type .ace_line ::-p-text(street)');
    await page.click('.preview-half:first-of-type .ace_content');
    await person.press('Control+Home');
    // The quotation mark is never closed, so the text isn't valid JSON and can't be applied as a
    // schema.
    await person.type(`"${word}`);
  },
  'the options': async (word) => {
    await person.click('Settings');
    await person.click('Model name format');
    await person.type(word);
  },
};

const selectRow = async (name: string, count = 1) =>
  (await page.waitForSelector(`.object-tree .tree-row[title="${name}"]`))!.click({ count });

/** In the model, or in what the window shows. */
const isThere = async (word: string): Promise<boolean> =>
  JSON.stringify(await person.getDocument()).includes(word) ||
  page.$$eval('textarea', (areas, text) => areas.some(({ value }) => value.includes(text)), word);

// One run takes all roads in turn, with restarts in between, hence the long timeout. The seed in
// the title tells which run has failed.
test.each(listSeeds(1))(
  'whatever is being typed is found again after the application was killed, or told to end (seed %i)',
  { timeout: 300_000 },
  async (seed) => {
    // Decides for each road how the application ends, which number the word gets and how long a
    // kill is held back.
    const pick = createPicker(seed);
    for (const [road, typeInto] of Object.entries(roads)) {
      const isKilled = pick([true, false]);
      await startWithShop(isKilled ? openApplication : openInSharedBrowser);
      const word = `typed${pick([...Array(1000).keys()])}`;
      await typeInto(word);
      if (isKilled) {
        // Between 3.5 and 6.5 seconds. A kill right after the last key could come before any
        // backup is written; the varying rest moves it to different moments.
        await wait(3500 + pick([0, 500, 1500, 3000]));
        const isGone = new Promise<void>((resolve) => application.browser!.onExit(resolve));
        process.kill(application.browser!.processId!, 'SIGKILL');
        await isGone;
      } else if (!(await closeWithBackup(application))) {
        // A window that refuses to end has to give a reason: the text isn't applied yet, or it is
        // invalid.
        expect(await readBox()).toMatch(/not applied yet|is invalid/);
        // The system doesn't wait for an answer.
        await application.close();
      }

      await start();
      const isOffered = async () => (await page.$('dialog ::-p-text(closed unexpectedly)')) !== null;
      // Either is fine: a backup is offered, or the word is already there without one. Neither has
      // to be there at once, hence the polling.
      await expect.poll(async () => (await isOffered()) || (await isThere(word)), { timeout: 20_000 }).toBe(true);
      if (await isOffered()) await person.click('Yes');
      // The road is passed as the message, as the loop would otherwise not tell where a word got
      // lost.
      await expect.poll(() => isThere(word), { message: road, timeout: 20_000 }).toBe(true);

      await application.close();
      // The next road must not be offered the backup of this one. There may be none, which force
      // allows for.
      rmSync(pathOf('settings/backups'), { recursive: true, force: true });
    }
  },
);

test('decisions about two models are asked about at a shutdown, and found again in the same comparison', async () => {
  const other = pathOf('models/other.json');
  // Differs from the shop in the name of one collection, which makes for exactly one difference.
  writeFileSync(other, readFileSync(shop(), 'utf8').replace('"collectionName": "orders"', '"collectionName": "sales"'));
  await settings.set('recentFiles', [{ filePath: shop() }, { filePath: other }]);
  const compare = async () => {
    await person.click('Compare and merge models');
    await person.see('Left model');
    // The first select gets the shop and the second the other file.
    for (const [index, path] of [shop(), other].entries()) await (await page.$$('dialog select'))[index]?.select(path);
    await person.click('Compare');
    await person.see('Diff 1 out of 1');
  };
  // Without a comparison this gives undefined and not 0, so expecting 0 also proves that one is
  // open.
  const countDecisions = () =>
    page.evaluate(() => globalThis.measuring!.store.getState().comparing.files.get(0)?.decisions.size);
  const matchNames = async () => {
    await page.select('.comparison-menu select', 'businessName');
    // Another matching has the differences worked out again. Decisions are counted only when no
    // long run is left.
    await page.waitForFunction(() => {
      const { comparing, longRuns } = globalThis.measuring!.store.getState();
      return comparing.files.get(0)?.controls.matching === 'businessName' && longRuns.length === 0;
    });
  };
  await start();
  await compare();
  await matchNames();
  expect(await countDecisions()).toBe(0);
  await person.press('Alt+ArrowLeft');
  expect(await countDecisions()).toBe(1);
  // False means that the window didn't simply end: it asks about the decision first.
  expect(await closeWithBackup(application)).toBe(false);
  await page.waitForSelector('dialog ::-p-text(Your decisions will be lost)');
  await application.close();

  await start();
  await compare();
  // They were about other differences.
  expect(await countDecisions()).toBe(0);
  // The decision returns once names are matched as they were when it was made.
  await matchNames();
  await expect.poll(countDecisions).toBe(1);
  // Not awaited, because the page asks before it closes and the next step has to answer.
  void page.close({ runBeforeUnload: true });
  await person.click('Close without saving');
  await expect.poll(() => page.isClosed()).toBe(true);

  await start();
  await compare();
  await matchNames();
  // Whoever closes without saving has given the decision up, so this time it must not return.
  expect(await countDecisions()).toBe(0);
});

test('a page that crashes comes back, and offers its backup', async () => {
  await startWithShop(openApplication);
  await rename('Before the crash');
  // Asks the window for a backup at once, so the test needn't wait until one is due.
  await application.windows.find(mainWindowId)!.peer.request('window:writeBackup');
  // Set up before the crash, so that the new connection can't be missed.
  const isBack = new Promise((resolve) => application.windows.onConnect(resolve));
  // A crashed page may never answer properly, so the call isn't awaited and its failure is
  // ignored.
  void (await page.createCDPSession()).send('Page.crash').catch(() => {});
  await isBack;
  await person.click('Yes');
  await expect.poll(getName).toBe('Before the crash');
});

test('a connection that breaks is made again; when the application is gone, the window says so at once', async () => {
  await startWithShop();
  await rename('Saved all the same');
  const isBack = new Promise((resolve) => application.windows.onConnect(resolve));
  // Cuts the connection only. The page stays open with its unsaved name, and saving has to work
  // over the next connection.
  application.windows.find(mainWindowId)!.peer.close();
  await isBack;
  await person.press('Control+s');
  await expect.poll(nameInFile).toBe('Saved all the same');

  // Now the server itself is gone, so there is nothing left to connect to.
  application.server.close();
  await person.see('The application has ended');
});

test('a file that breaks off leaves the open model alone, and says what is wrong', async () => {
  await startWithShop();
  await rename('Kept');
  await page.click('.activity-bar-item.welcomePage');
  await person.click('broken');
  // Agreeing to lose the changes isn't enough to lose them: the open model gives way only to a
  // file that can be read.
  await person.click('Open without saving');
  await expect.poll(readBox).toMatch('not valid JSON');
  expect([await page.title(), await getName()]).toEqual(['shop.json *', 'Kept']);
});

test('closing the window asks about what somebody is still typing', async () => {
  await startWithShop();
  await person.click('orders');
  await person.click('Technical name');
  await person.type('ORD');
  void page.close({ runBeforeUnload: true });
  expect(await readBox()).toMatch('unsaved changes');
  await person.press('Escape');
  // The question was dismissed, yet what was typed has reached the model. The second collection is
  // the one called orders.
  expect((await person.getDocument()).model.collections?.[1]).toMatchObject({ code: 'ORD' });
});

test('a question that opens by itself takes nothing of what is being written, and comes once', async () => {
  await startWithShop();
  await person.click('orders');
  await person.click('Comments');
  // The pause after each key stretches the typing, so that the question can come up in the middle
  // of it.
  const write = (text: string) => page.keyboard.type(text, { delay: 30 });
  await write('One line ');
  // Changes the name behind the window's back, as another program would.
  writeFileSync(shop(), readFileSync(shop(), 'utf8').replace('"Shop"', '"Theirs"'));
  await write('for each order that has come in, ');
  expect(await readBox()).toMatch('Merging keeps both');
  await write('and for those that are open');
  // Going on with the text makes the question step aside. It returns after the typing has stopped.
  expect(await page.$('dialog.modal')).toBeNull();
  expect(await readBox()).toMatch('Merging keeps both');
  // An Enter that was meant for the text must not answer the question.
  await person.press('Enter');
  expect(await readBox()).toMatch('Merging keeps both');
  await person.click('Not now');

  // The three pieces joined without a gap: no key went to the dialog.
  const comments = 'One line for each order that has come in, and for those that are open';
  expect((await person.getDocument()).model.collections?.[1]).toMatchObject({ comments });
  // The question doesn't come again, and putting it off has left the file as the other side wrote
  // it.
  expect([await page.$('dialog.modal'), nameInFile()]).toEqual([null, 'Theirs']);
});

// Nothing was edited here, but with the file gone the window has the only copy, which counts as
// unsaved.
test('closing the window asks about a file that was removed just before', async () => {
  await startWithShop();
  rmSync(shop());
  void page.close({ runBeforeUnload: true });
  await page.waitForSelector('dialog ::-p-text(You have unsaved changes)');
});

test('no key loads the window anew', async () => {
  await startWithShop();
  // The new name is in no file, so loading the page again would show by its loss.
  await rename('Kept');
  for (const keys of ['F5', 'Control+r', 'Control+Shift+r']) await person.press(keys);
  expect([await getName(), await page.$('dialog.modal')]).toEqual(['Kept', null]);
});

test('where no backup can be written, the person hears of it, and a shutdown asks before it ends the window', async () => {
  await startWithShop();
  // As on a full disk, nothing can be put there.
  writeFileSync(pathOf('settings/backups'), '');
  await rename('Nowhere else');
  // Has the window try a backup without waiting for the next one. It fails here, since a plain
  // file stands where the folder should be.
  await page.evaluate(() => void dispatchEvent(new Event('blur')));
  expect(await readBox()).toMatch('would lose your unsaved changes');
  await person.press('Escape');

  // Without a backup the window can't end quietly, so it asks as it would when a person closes it.
  expect(await closeWithBackup(application)).toBe(false);
  expect(await readBox()).toMatch('Do you want to save');
  await person.click('Save');
  await expect.poll(nameInFile).toBe('Nowhere else');
  // Saving is the answer it waited for: the window then closes without a further request.
  await expect.poll(() => page.isClosed()).toBe(true);
});
