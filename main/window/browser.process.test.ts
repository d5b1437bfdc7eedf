/*
 * Drives a real invisible browser against a small page served from a temporary folder, and checks
 * what `browser.ts` lets through to the main process. Browser and server start once for the whole
 * run, while a new page is opened before each test. Addresses meant for the outside land in
 * `openedElsewhere` instead of being opened, so tests can compare them.
 */
import { mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { launchBrowser, startBrowser, type BrowserPage, type BrowserProcess } from './browser.ts';
import { startPageServer, type PageServer } from './pageServer.ts';

let server: PageServer;
let browser: BrowserProcess;
let page: BrowserPage;
const openedElsewhere: string[] = [];

beforeAll(async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quorvelan-page-'));
  await writeFile(
    join(folder, 'index.html'),
    '<!doctype html><input type="file"><p style="margin: 0">Text to print</p>',
  );
  server = await startPageServer({ folder, onConnect: () => {} });
  const openExternally = (address: string) => void openedElsewhere.push(address);
  browser = await startBrowser({ isVisible: false, server, openExternally });
});
beforeEach(async () => {
  // Emptied in place, because the callback given to the browser goes on pushing to this same
  // array.
  openedElsewhere.length = 0;
  page = await browser.openPage('/print');
});
afterAll(async () => {
  await browser.close();
  server.close();
});

test('a browser that ends at once is named', async () => {
  // Node can be executed, so `findBrowser` accepts it, but it ends at once on a browser's
  // switches. `launchBrowser` then has to turn the library's closed connection into a message with
  // the path.
  vi.stubEnv('QUORVELAN_BROWSER', process.execPath);
  onTestFinished(() => void vi.unstubAllEnvs());
  await expect(launchBrowser({})).rejects.toThrow(`doesn't start: ${process.execPath}\n`);
});

test('a file that was dropped tells its path', async () => {
  const file = join(await mkdtemp(join(tmpdir(), 'quorvelan-drop-')), 'shop.json');
  await writeFile(file, '{}');
  const input = await page.driver.$('input');
  await input?.uploadFile(file);
  await page.driver.evaluate(() => {
    const chosen = document.querySelector('input')?.files?.[0];
    // `pathOfDroppedFile` looks the name up in this global map, so filling it takes the place of a
    // real drop.
    Object.assign(globalThis, { droppedFiles: new Map([['one', chosen]]) });
  });
  expect(await page.pathOfDroppedFile('one')).toBe(file);
  // An unknown name evaluates to undefined, which has no object id, so the browser is never asked
  // for a path.
  expect(await page.pathOfDroppedFile('another')).toBeUndefined();
});

test('the clipboard is written and read without a question', async () => {
  const read = await page.driver.evaluate(async () => {
    await navigator.clipboard.writeText('orders');
    return navigator.clipboard.readText();
  });
  expect(read).toBe('orders');
});

test('a page that a link would open in a new window opens elsewhere', async () => {
  await page.driver.evaluate(() => void window.open('https://elsewhere.invalid/manual'));
  await expect.poll(() => openedElsewhere).toEqual(['https://elsewhere.invalid/manual']);
});

// The middle button and the keys make the browser choose between a tab and a window. A new target
// can be reported as created and then as changed, yet its address must be passed on once.
test.each([{}, { button: 'middle' }, { key: 'Control' }, { key: 'Shift' }] as const)(
  'a link in a text that is clicked with %o opens elsewhere, once',
  async ({ button = 'left', key }: { button?: 'left' | 'middle'; key?: 'Control' | 'Shift' }) => {
    const address = 'https://elsewhere.invalid/manual';
    await page.driver.$eval(
      'p',
      (text, href) => void (text.innerHTML = `<a href="${href}" target="_blank">see</a>`),
      address,
    );
    const countPages = async () => (await page.driver.browser().pages()).length;
    // Counted before the click, so that reaching this number again shows that the page opened by
    // the link was closed.
    const before = await countPages();
    if (key) await page.driver.keyboard.down(key);
    await page.driver.click('a', { button });
    if (key) await page.driver.keyboard.up(key);
    await expect.poll(() => openedElsewhere).toEqual([address]);
    await expect.poll(countPages).toBe(before);
  },
);
