import { setTimeout as wait } from 'node:timers/promises';
import type { StartOptions } from '../../common/channels/windows.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { hasDisplay } from '../environment.ts';
import { endProcess } from '../processes/endProcess.ts';
import { writeLog } from '../log/writeLog.ts';
import { createMainProcess, type MainProcess, type MainProcessOptions } from '../mainProcess.ts';
import { startBrowser, type BrowserPage, type BrowserProcess, type launchBrowser } from './browser.ts';
import { openExternally } from './openExternally.ts';
import type { PageServer } from './pageServer.ts';
import type { Windows } from './windows.ts';

export interface OpenOptions extends StartOptions, Omit<MainProcessOptions, 'startOptions'> {
  /** Undefined if the person opened the window in their own browser. */
  readonly onClose?: (status: number) => void;
  /** Called when the person can begin to work. */
  readonly onStarted?: () => void;
  /** Tests open their windows in a browser that is there already. */
  readonly launch?: typeof launchBrowser | undefined;
}

export interface Application {
  readonly windows: Windows;
  readonly server: PageServer;
  /** Undefined if the window is opened in the person's own browser. */
  readonly browser?: BrowserProcess;
  close(): Promise<void>;
}

export const mainWindowId = 'main';
const mainRoute = `/main?window=${mainWindowId}`;
const firstChannels = ['window:start', 'plugins:read'];

/** Opens the main window. Without a display, it prints the address under which the window can be opened. */
export const openApplication = async ({
  settings,
  isMeasured,
  onClose = endProcess,
  onStarted = () => {},
  launch,
  tcpPort,
  ...startOptions
}: OpenOptions = {}): Promise<Application> => {
  const { isHidden } = startOptions;
  const main = createMainProcess({ settings, isMeasured, tcpPort, startOptions });
  const { windows } = main;
  // A page that is loaded again reports its start again.
  const firstStart = Promise.withResolvers<void>();
  void firstStart.promise.then(onStarted);
  windows.onConnect(({ peer }) => void peer.listen('window:started', () => firstStart.resolve()));
  const server = await main.getServer();

  const printAddress = (): Application => {
    console.log(`There is no display to open a window on. Open this address in a browser on this machine, once:

  ${server.createOneTimeAddress('/main')}

Ctrl+C ends the application.`);
    return { windows, server, close: main.close };
  };
  if (!isHidden && !hasDisplay()) return printAddress();

  // Once it is connected, the window reports its errors itself.
  const onPageError = (error: unknown) => {
    if (!windows.find(mainWindowId))
      writeLog({ kind: 'error', title: 'The window can’t start', data: toPlainError(error) });
  };
  const starting = startBrowser({ isVisible: !isHidden, launch, server, openExternally, onPageError });
  // The window's first requests take as long to load as the browser takes to start, so both run at the same time.
  const started = await Promise.all([starting, ...firstChannels.map(main.handlers)]).catch(async (error: unknown) => {
    if (isDisplayGone(error)) return undefined;
    await main.close();
    throw error;
  });
  if (!started) return printAddress();
  const [browser] = started;
  const page = await browser.openPage(mainRoute);
  windows.attachPage(mainWindowId, page);
  page.onCloseAttempt(() => windows.find(mainWindowId)?.peer.push('window:closeAttempted'));

  const close = endOnce({ browser, main, onClose });
  page.onClose(() => void close(0));
  browser.onExit(() => void close(1));
  reloadAfterCrashes(page, () => void close(1));
  return { windows, server, browser, close: () => close(0) };
};

/**
 * Closes the application when the end comes from outside, such as a shutdown. Unsaved work is backed up and offered at
 * the next start. If that fails, for example on a full disk, the windows stay open and ask, and this returns false.
 */
export const closeWithBackup = async ({ windows, close }: Application): Promise<boolean> => {
  const peers = windows.listPeers(mainWindowId);
  const writing = peers.map((peer) => peer.request('window:writeBackup').catch(() => true));
  // A window that doesn't respond must not prevent the shutdown.
  const areSafe = await Promise.race([Promise.all(writing), wait(8000, [], { ref: false })]);
  const losing = peers.filter((_, index) => areSafe[index] === false);
  for (const peer of losing) peer.push('window:closeAttempted');
  if (losing.length > 0) return false;

  await close();
  return true;
};

/** Reloads a page after a crash, which then offers the backup. After repeated crashes at its start, this stops. */
const reloadAfterCrashes = (page: BrowserPage, giveUp: () => void): void => {
  const crashes: number[] = [];
  page.onCrash(() => {
    writeLog({ kind: 'error', title: 'The window has crashed' });
    crashes.unshift(performance.now());
    if (performance.now() - (crashes[2] ?? -Infinity) < 10_000) giveUp();
    else page.reload().catch(giveUp);
  });
};

/**
 * Ends the application when the window is closed, whoever closes it. When the browser itself was ended from outside,
 * page and browser end together: only a page that closed by itself counts as closed by the person.
 */
const endOnce = ({ browser, main, onClose }: Ending) => {
  let ending: Promise<void> | undefined;
  return (status: number): Promise<void> =>
    (ending ??= (async () => {
      await Promise.allSettled([browser.close(), main.close()]);
      onClose(status);
    })());
};

interface Ending {
  readonly browser: BrowserProcess;
  readonly main: MainProcess;
  readonly onClose: (status: number) => void;
}

/** The environment may name a display that no longer exists, which only the browser finds out. */
const isDisplayGone = (error: unknown): boolean => error instanceof Error && error.message.includes('Missing X server');
