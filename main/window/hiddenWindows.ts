import type { BrowserProcess } from './browser.ts';
import type { PageServer } from './pageServer.ts';
import type { WindowHandle, Windows } from './windows.ts';

export interface HiddenWindows {
  /** Opens a page that nobody sees, to draw what a picture, a document or a printer needs. It settles when the page answers requests. */
  open(route: string): Promise<WindowHandle>;
  close(): Promise<void>;
}

interface Surroundings {
  readonly getServer: () => Promise<PageServer>;
  readonly windows: Windows;
}

/** All hidden windows share a browser of their own: pages of the visible one would be seen. It starts when needed. */
export const createHiddenWindows = ({ getServer, windows }: Surroundings): HiddenWindows => {
  let starting: Promise<BrowserProcess> | undefined;

  // Loaded only here: every command has hidden windows at hand, and few open one.
  const launch = async (): Promise<BrowserProcess> => {
    const [{ startBrowser }, { openExternally }] = await Promise.all([
      import('./browser.ts'),
      import('./openExternally.ts'),
    ]);
    return startBrowser({ isVisible: false, server: await getServer(), openExternally });
  };
  const start = (): Promise<BrowserProcess> => {
    const started = launch();
    const forget = () => {
      if (starting === started) starting = undefined;
    };
    // A browser that didn't start, or was ended from outside, is started again for the next window.
    started.then((browser) => browser.onExit(forget), forget);
    return started;
  };

  return {
    open: async (route) => {
      const browser = await (starting ??= start());
      const id = windows.newId();
      const page = await browser.openPage(`${route}?window=${id}`);
      windows.attachPage(id, page);
      // Whoever waits for its answer hears that it is gone.
      page.onCrash(() => void page.close());
      const closed = new Promise<never>((_, reject) =>
        page.onClose(() => reject(new Error('The hidden window closed before it was ready'))),
      );
      return Promise.race([windows.whenReady(id), closed]);
    },
    close: async () => {
      const browser = await starting?.catch(() => undefined);
      await browser?.close();
    },
  };
};
