import type { Browser } from 'puppeteer-core';
import { mainWindowId, openApplication } from '../main/window/openApplication.ts';
import type { WorkerBrowser } from './browsersOfWorkers.ts';

/** Where a run of tests keeps its browsers. Benchmarks have none: they start their own. */
const browsers = process.env['BROWSERS_OF_WORKERS'];

/**
 * An `openApplication` for tests that waits for the start of a browser only once in a run. Each window has a main process
 * and a page of its own, so nothing that another one asked, kept or held down is left. One is open at a time.
 */
export const openInSharedBrowser: typeof openApplication = async (options) => {
  if (!browsers) return openApplication(options);
  const response = await fetch(`${browsers}${process.env['VITEST_POOL_ID']}`);
  if (!response.ok) throw new Error(await response.text());
  const { endpoint, tcpPort } = (await response.json()) as WorkerBrowser;
  const application = await openApplication({ ...options, tcpPort, launch: () => join(endpoint) });
  // The clipboard is the browser's.
  const { page } = await application.windows.whenConnected(mainWindowId);
  await page!.driver.evaluate(() => navigator.clipboard.writeText(''));
  return application;
};

/** Joins an open browser. Closing it only closes the window. */
const join = async (browserWSEndpoint: string): Promise<Browser> => {
  const { connect } = await import('puppeteer-core');
  const browser = await connect({ browserWSEndpoint, defaultViewport: null, networkEnabled: false });
  browser.close = async () => {
    const windows = (await browser.pages()).filter((page) => page.url() !== browsers);
    await Promise.allSettled(windows.map((page) => page.close()));
    await browser.disconnect();
  };
  return browser;
};
