import { setTimeout as wait } from 'node:timers/promises';
import type { Browser, CDPSession, LaunchOptions, Page, Target } from 'puppeteer-core';
import { createTemporaryFolder } from '../files/temporaryFolder.ts';
import { findBrowser } from './findBrowser.ts';
import type { PageServer } from './pageServer.ts';

export interface BrowserProcess {
  openPage(route: string): Promise<BrowserPage>;
  /** Calls the listener once when the browser ends, even if it was closed from outside. */
  onExit(listener: () => void): void;
  close(): Promise<void>;
  /** Undefined if another program started the browser. */
  readonly processId: number | undefined;
}

/** What the main process can do with a page that its own browser shows. */
export interface BrowserPage {
  /** Calls the listener when the person tries to close a page that asks before it closes. */
  onCloseAttempt(listener: () => void): void;
  onClose(listener: () => void): void;
  /** Calls the listener when the page's process has crashed. The page is blank until it is reloaded. */
  onCrash(listener: () => void): void;
  /** Returns the path of a file that was dropped on the page, which keeps it under this name. */
  pathOfDroppedFile(name: string): Promise<string | undefined>;
  reload(): Promise<void>;
  close(): Promise<void>;
  /** The page's controls for tests and benchmarks. */
  readonly driver: Page;
}

interface Surroundings {
  readonly server: PageServer;
  /** Opens addresses that don't belong to the application. */
  readonly openExternally: (address: string) => void;
  /** Called for errors that nothing on the page has caught. */
  readonly onPageError?: ((error: unknown) => void) | undefined;
}

interface BrowserOptions extends Surroundings {
  readonly isVisible: boolean;
  readonly launch?: typeof launchBrowser | undefined;
}

class NoBrowserError extends Error {
  readonly code = 'NO_BROWSER';
  constructor() {
    super(
      'No browser found to show the window in. Install Chromium, Chrome or Edge, ' +
        'or name one in the environment variable QUORVELAN_BROWSER.',
    );
  }
}

const clipboardPermissions = ['clipboard-read', 'clipboard-write', 'clipboard-sanitized-write'] as const;

/** Starts an installed browser with a temporary profile. */
export const startBrowser = async ({
  isVisible,
  launch = launchBrowser,
  ...surroundings
}: BrowserOptions): Promise<BrowserProcess> => {
  const { server, openExternally } = surroundings;
  const browser = await launch({
    headless: !isVisible,
    // If an app window leaves the address with which it started, the browser shows an address bar.
    args: isVisible ? [`--app=${server.origin}/empty`, '--window-size=1600,1000'] : ['--hide-scrollbars'],
  });
  closeForeignPages({ browser, server, openExternally });
  const [[firstPage]] = await Promise.all([
    browser.pages(),
    browser.setCookie({ ...server.cookie, domain: '127.0.0.1', path: '/', httpOnly: true, sameSite: 'Strict' }),
    browser.defaultBrowserContext().overridePermissions(server.origin, [...clipboardPermissions]),
  ]);
  let unusedPage = isVisible ? firstPage : undefined;
  return {
    openPage: async (route) => {
      const page = unusedPage ?? (await browser.newPage());
      unusedPage = undefined;
      return showRoute({ page, route, ...surroundings });
    },
    onExit: (listener) => void browser.on('disconnected', listener),
    close: () => browser.close(),
    processId: browser.process()?.pid,
  };
};

/** Starts a browser. By default, it is invisible. */
export const launchBrowser = async ({ args = [], ...options }: LaunchOptions): Promise<Browser> => {
  const executablePath = findBrowser();
  if (!executablePath) throw new NoBrowserError();

  const { launch } = await import('puppeteer-core');
  const profile = createTemporaryFolder('browser');
  const browser = await launch({
    executablePath,
    userDataDir: profile.get(),
    pipe: true,
    // The browser would report every message of its pages over the pipe, which takes seconds for a large model.
    networkEnabled: false,
    defaultViewport: null,
    ignoreDefaultArgs: ['--enable-automation'],
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
    args: [
      ...args,
      '--no-first-run',
      '--no-default-browser-check',
      '--disable-quic',
      // The first keeps a process ready for another site, and the application shows none. With the second, each window
      // would read the page's code anew, though the browser has it compiled since the one before.
      '--disable-features=SpareRendererForSitePerProcess,BackgroundResourceFetch',
      // While it is controlled from outside, the browser notes where each error is created. Libraries create some as they
      // load, and for the first of them, all of the page's code would be read a second time.
      '--js-flags=--no-enable-lazy-source-positions',
      // Chromium refuses to start as root with its sandbox. The second switch hides its warning about that.
      ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
    ],
    ...options,
  }).catch((cause: unknown) => {
    profile.remove();
    // For a program that ends at once, the library only reports a closed connection.
    if (!String(cause).includes('Target closed')) throw cause;
    throw new Error(
      `The browser doesn't start: ${executablePath}\nRun it in a terminal to see why, ` +
        'or name another one in the environment variable QUORVELAN_BROWSER.',
      { cause },
    );
  });
  browser.process()?.once('exit', profile.remove);
  return browser;
};

const showRoute = async ({
  page,
  server,
  route,
  openExternally,
  onPageError,
}: { page: Page; route: string } & Surroundings): Promise<BrowserPage> => {
  const session = await page.createCDPSession();
  await openOtherAddressesOutside({ session, route, server, openExternally });

  const closeAttempts = new Set<() => void>();
  page.on('dialog', (dialog) => {
    // Unless it is dismissed, the browser's dialog would block the page for ever.
    void dialog.dismiss();
    if (dialog.type() === 'beforeunload') for (const listener of closeAttempts) listener();
  });
  if (onPageError) page.on('pageerror', onPageError);
  await page.goto(server.addressOf(route), { waitUntil: 'domcontentloaded' });
  // Otherwise "Back" would lead to the empty page with which the browser started. Right after loading, the browser may
  // not take the new page for the active one yet. That must not end the start.
  const forgetEmptyPage = () => session.send('Page.resetNavigationHistory');
  await forgetEmptyPage()
    .catch(() => wait(100).then(forgetEmptyPage))
    .catch(() => {});

  return {
    onCloseAttempt: (listener) => void closeAttempts.add(listener),
    onClose: (listener) => void page.once('close', listener),
    onCrash: (listener) => void page.on('error', listener),
    pathOfDroppedFile: (name) => findPathOfFile(session, name),
    reload: async () => {
      await page.reload();
      // After a crash, the browser's own message would keep the keyboard focus.
      await page.bringToFront();
    },
    close: () => page.close(),
    driver: page,
  };
};

/** Prevents links from replacing the application in its window. External ones open in the person's browser instead. */
const openOtherAddressesOutside = async ({
  session,
  route,
  server,
  openExternally,
}: { session: CDPSession; route: string } & Surroundings) => {
  session.on('Fetch.requestPaused', ({ requestId, request }) => {
    if (request.url === `${server.origin}${route}`) {
      void session.send('Fetch.continueRequest', { requestId }).catch(() => {});
    } else {
      if (!request.url.startsWith(`${server.origin}/`)) openExternally(request.url);
      void session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(() => {});
    }
  });
  await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] });
};

/** Closes pages that a link or the browser's own menu opens. Foreign addresses open in the person's browser instead. */
const closeForeignPages = ({ browser, server, openExternally }: { browser: Browser } & Surroundings) => {
  const closed = new WeakSet<Target>();
  const closeForeign = async (target: Target) => {
    const address = target.url();
    const isForeign = /^(https?|mailto):/.test(address) && !address.startsWith(`${server.origin}/`);
    if (target.type() !== 'page' || closed.has(target) || !(isForeign || target.opener())) return;
    closed.add(target);
    if (isForeign) openExternally(address);
    // The page may have closed by itself meanwhile, as for a download.
    await (await target.page())?.close().catch(() => {});
  };
  browser.on('targetcreated', closeForeign);
  browser.on('targetchanged', closeForeign);
};

/** The page keeps dropped files in a list. Only the browser knows their paths. */
const findPathOfFile = async (session: CDPSession, name: string): Promise<string | undefined> => {
  const expression = `globalThis.droppedFiles?.get(${JSON.stringify(name)})`;
  const { result } = await session.send('Runtime.evaluate', { expression });
  if (!result.objectId) return undefined;
  const { path } = await session.send('DOM.getFileInfo', { objectId: result.objectId });
  return path || undefined;
};
