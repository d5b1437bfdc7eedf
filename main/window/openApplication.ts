import { join } from 'node:path';
import type { Handlers } from '../../common/messages/peer.ts';
import { tellSettingChanges } from '../handlers/settings.ts';
import { writeLog } from '../log/writeLog.ts';
import { openSettings, type Settings } from '../settings/settings.ts';
import { startBrowser, type BrowserProcess } from './browser.ts';
import { createHiddenWindows, type HiddenWindows } from './hiddenWindows.ts';
import { openExternally } from './openExternally.ts';
import { startPageServer, type PageServer } from './pageServer.ts';
import { createWindows, type Windows } from './windows.ts';

export interface OpenOptions {
  /** Shows the window to nobody: for tests and for measuring. */
  readonly isHidden?: boolean;
  /** Shows the build that lets tests and the bench look inside. */
  readonly isMeasured?: boolean;
  /** Absent where the person opened the window in a browser of their own. */
  readonly onClose?: (status: number) => void;
  readonly settings?: Settings;
  /** The path of the model that the window shows first. */
  readonly modelToOpen?: string;
}

export interface Application {
  readonly windows: Windows;
  readonly hiddenWindows: HiddenWindows;
  readonly server: PageServer;
  /** Absent where the window is opened in a browser of the person's own. */
  readonly browser?: BrowserProcess;
  close(): Promise<void>;
}

const buildFolder = join(import.meta.dirname, '../../build');
export const mainWindowId = 'main';
const mainRoute = `/main?window=${mainWindowId}`;

/** Opens the main window, or says where it can be opened when there is no display to open it on. */
export const openApplication = async ({
  isHidden = false,
  isMeasured = false,
  onClose = endProcess,
  settings = openSettings(),
  modelToOpen,
}: OpenOptions = {}): Promise<Application> => {
  const windows = createWindows();
  let handlers: Partial<Handlers> = {};
  /** What answers windows takes as long to load as the browser takes to start: they do so side by side. */
  const loadHandlers = async () => {
    const { createHandlers } = await import('../handlers/handlers.ts');
    handlers = createHandlers({ windows, settings, modelToOpen });
  };
  windows.onConnect(({ peer }) => {
    tellSettingChanges({ settings, peer });
    peer.listen('log:write', writeLog);
  });
  const server = await startPageServer({
    folder: join(buildFolder, isMeasured ? 'page-measuring' : 'page'),
    onConnect: (id, port) => windows.connect({ id, port, handlers }),
  });
  const hiddenWindows = createHiddenWindows({ server, windows });

  if (!isHidden && !hasDisplay()) {
    await loadHandlers();
    console.log(`There is no display to open a window on. Open this address in a browser on this machine, once:

  ${server.createOneTimeAddress('/main')}

Ctrl+C ends the application.`);
    const close = async () => {
      await hiddenWindows.close();
      server.close();
    };
    return { windows, hiddenWindows, server, close };
  }

  const starting = startBrowser({ isVisible: !isHidden, server, openExternally });
  const [browser] = await Promise.all([starting, loadHandlers()]).catch((error: unknown) => {
    server.close();
    throw error;
  });
  const page = await browser.openPage(mainRoute);
  windows.attachPage(mainWindowId, page);
  page.onCloseAttempt(() => windows.find(mainWindowId)?.peer.push('window:closeAttempted'));

  const close = endOnce({ browser, hiddenWindows, server, onClose });
  page.onClose(() => void close(0));
  browser.onExit(() => void close(1));
  return { windows, hiddenWindows, server, browser, close: () => close(0) };
};

/**
 * Closing the window ends everything, whoever closes it. When the browser itself was ended from outside, the page
 * and the browser go at the same moment: only a page that closed by itself counts as a wanted end.
 */
const endOnce = ({ browser, hiddenWindows, server, onClose }: Ending) => {
  let ending: Promise<void> | undefined;
  return (status: number): Promise<void> =>
    (ending ??= (async () => {
      await Promise.allSettled([browser.close(), hiddenWindows.close()]);
      server.close();
      onClose(status);
    })());
};

interface Ending {
  readonly browser: BrowserProcess;
  readonly hiddenWindows: HiddenWindows;
  readonly server: PageServer;
  readonly onClose: (status: number) => void;
}

const hasDisplay = (): boolean =>
  process.platform !== 'linux' || Boolean(process.env['DISPLAY'] || process.env['WAYLAND_DISPLAY']);

const endProcess = (status: number) => process.exit(status);
