import { join } from 'node:path';
import { afterAll } from 'vitest';
import { createMainProcess, type MainProcess } from '../main/mainProcess.ts';
import { startBrowser } from '../main/window/browser.ts';
import { mainWindowId, type openApplication } from '../main/window/openApplication.ts';
import { startPageServer } from '../main/window/pageServer.ts';

/**
 * Returns an `openApplication` for the tests of one file that waits for the start of a browser only once. Each window has
 * a main process and a page of its own, so nothing that another one asked, kept or held down is left. One is open at a
 * time.
 */
export const shareBrowser = () => {
  let main: MainProcess;
  const start = async () => {
    const server = await startPageServer({
      folder: join(import.meta.dirname, '../build/page-measuring'),
      onConnect: (id, port) => main.windows.connect({ id, port, handlers: main.handlers }),
    });
    return { server, browser: await startBrowser({ isVisible: false, server, openExternally: () => {} }) };
  };
  let started: ReturnType<typeof start> | undefined;
  afterAll(async () => {
    const shared = await started;
    await shared?.browser.close();
    shared?.server.close();
  });

  const open: typeof openApplication = async ({ settings, isMeasured, onClose = () => {}, ...startOptions } = {}) => {
    const own = createMainProcess({ settings, isMeasured, startOptions });
    main = own;
    const { server, browser } = await (started ??= start());
    const page = await browser.openPage(`/main?window=${mainWindowId}`);
    own.windows.attachPage(mainWindowId, page);
    page.onClose(() => onClose(0));
    page.onCloseAttempt(() => own.windows.find(mainWindowId)?.peer.push('window:closeAttempted'));
    // The clipboard is the browser's.
    await page.driver.evaluate(() => navigator.clipboard.writeText(''));
    let closed: Promise<void> | undefined;
    const close = async () => {
      // This asks nobody.
      if (!page.driver.isClosed()) await page.close();
      await own.close();
    };
    return { windows: own.windows, server, close: () => (closed ??= close()) };
  };
  return open;
};
