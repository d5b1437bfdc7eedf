/*
 * Starts the whole application with an invisible browser and checks how its window lives: loading,
 * reloading, refusing to close, ending and staying responsive. Most tests share one application,
 * whose page is reloaded before each of them. Tests that end the application or block its closing
 * open one of their own, so that the shared one survives.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type {} from '../../common/channels/files.ts';
import type {} from '../../ui/app/measuring.tsx';
import { openSettings } from '../settings/settings.ts';
import { openApplication, mainWindowId, type Application } from './openApplication.ts';
import type { BrowserPage } from './browser.ts';

const open = async () => {
  // Replaces the default `endProcess`, so that a test can read the status with which the
  // application ended.
  const onClose = vi.fn<(status: number) => void>();
  // Otherwise the window would offer what the person at this machine hasn't saved.
  const settings = openSettings(await mkdtemp(join(tmpdir(), 'quorvelan-settings-')));
  const application = await openApplication({ isHidden: true, isMeasured: true, settings, onClose });
  const page = (await application.windows.whenConnected(mainWindowId)).page!;
  return { application, page, driver: page.driver, onClose };
};

/** For a test that ends the application, or keeps it from ending. */
const openForOneTest = async () => {
  const opened = await open();
  // This also works after the application has ended by itself: `endOnce` returns the ending
  // already under way and doesn't call `onClose` again.
  onTestFinished(() => opened.application.close());
  return opened;
};

let application: Application;
let page: BrowserPage;
let driver: BrowserPage['driver'];

beforeAll(async () => {
  ({ application, page, driver } = await open());
});
afterAll(() => application.close());
beforeEach(() => page.reload());

test('the window shows its frame, and switches between light and dark', async () => {
  const appearance = () => driver.$eval('html', (root) => root.dataset['appearance']);
  await driver.waitForSelector('.activity-bar');
  const before = await appearance();
  await driver.click('[aria-label="Switch between light and dark"]');
  // Sorted, because the window may start in either appearance. The pair is complete only if the
  // click has changed it.
  expect([before, await appearance()].toSorted()).toEqual(['dark', 'light']);
});

test('a page that is loaded again connects again, also after somebody has opened it with a made-up key', async () => {
  await driver.waitForSelector('.activity-bar');
  let connections = 0;
  // Added once the window is up, so only the three reloads below are counted.
  application.windows.onConnect(() => (connections += 1));
  for (const key of ['', '#key=made-up', '']) {
    // Changes the address without loading anything. The browser doesn't send the part after `#` to
    // the server, so the reload still asks for the window's own route and isn't aborted.
    await driver.evaluate(
      (hash) => history.replaceState(null, '', `${location.pathname}${location.search}${hash}`),
      key,
    );
    await page.reload();
    await driver.waitForSelector('.activity-bar');
  }
  expect(connections).toBe(3);
});

test('a window that holds unsaved work stays open and hears of the attempt', async () => {
  const { page, driver, onClose } = await openForOneTest();
  // Chromium asks before closing only if somebody has interacted with the page, so without this
  // click the page would simply close.
  await (await driver.waitForSelector('.activity-bar'))!.click();
  await driver.evaluate(() => addEventListener('beforeunload', (event) => event.preventDefault()));
  const attempt = new Promise<void>((resolve) => page.onCloseAttempt(resolve));
  // By default, the driver closes a page without running its `beforeunload` listeners. With this
  // option it doesn't wait for the outcome either, hence the wait for the attempt.
  await driver.close({ runBeforeUnload: true });
  await attempt;
  expect(onClose).not.toHaveBeenCalled();
  expect(await driver.title()).toBe('Quorvelan');
});

test('closing the window ends the application', async () => {
  const { page, onClose } = await openForOneTest();
  await page.close();
  // The browser's end that follows would report 1, but `endOnce` keeps the first status, so there
  // is a single call with 0.
  await expect.poll(() => onClose.mock.calls).toEqual([[0]]);
});

test('a browser that is killed ends the application as a failure', async () => {
  const { application, onClose } = await openForOneTest();
  process.kill(application.browser!.processId!, 'SIGKILL');
  await expect.poll(() => onClose.mock.calls).toEqual([[1]]);
});

test('neither a link nor "Back" takes the window away', async () => {
  await driver.waitForSelector('.activity-bar');
  // The first two are aborted because only the window's own route may load, even on the same
  // server. The third finds no earlier entry, as the history was reset after the first load.
  for (const leave of [
    "location.assign('http://elsewhere.invalid/')",
    "location.assign('docs/orders.md')",
    'history.back()',
  ]) {
    await driver.evaluate(leave);
    // A navigation that is prevented gives no signal to wait for, and checking at once could pass
    // before it had begun.
    await new Promise((resolve) => setTimeout(resolve, 200));
    expect(driver.url()).toBe(`${application.server.origin}/main?window=main`);
  }
});

test('100 MiB reach the window while it goes on drawing', { retry: 2 }, async () => {
  const path = join(tmpdir(), `quorvelan-${process.pid}.txt`);
  // Each `x` takes one byte in UTF-8, so the length of the text must equal the size of the file.
  await writeFile(path, 'x'.repeat(100 * 1024 * 1024));
  await driver.waitForFunction(() => globalThis.measuring);
  const { length, longestPause } = await driver.evaluate(async (file) => {
    let last = performance.now();
    let longest = 0;
    let isReading = true;
    // Measures the longest gap between two frames: with frames at 0, 16 and 400 ms, it is 384.
    // Anything that blocks the page's thread delays the next frame and shows up here.
    const watch = (now: number) => {
      longest = Math.max(longest, now - last);
      last = now;
      if (isReading) requestAnimationFrame(watch);
    };
    requestAnimationFrame(watch);
    const text = await globalThis.measuring!.host.main.request('files:readText', { path: file });
    isReading = false;
    // Only the length goes back, which spares sending the whole text through the driver.
    return { length: text.length, longestPause: longest };
  }, path);
  await rm(path);
  expect(length).toBe(100 * 1024 * 1024);
  expect(longestPause).toBeLessThan(500);
});
