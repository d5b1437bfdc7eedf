import { setTimeout as wait } from 'node:timers/promises';
import type { StartOptions } from '../../common/channels/windows.ts';
import { hasDisplay } from '../environment.ts';
import { writeLog } from '../log/writeLog.ts';
import { createMainProcess, type MainProcess, type MainProcessOptions } from '../mainProcess.ts';
import { startBrowser, type BrowserPage, type BrowserProcess } from './browser.ts';
import { openExternally } from './openExternally.ts';
import type { PageServer } from './pageServer.ts';
import type { Windows } from './windows.ts';

export interface OpenOptions extends StartOptions, Omit<MainProcessOptions, 'startOptions'> {
  /** Absent where the person opened the window in a browser of their own. */
  readonly onClose?: (status: number) => void;
  /** The person can begin to work. */
  readonly onStarted?: () => void;
}

export interface Application {
  readonly windows: Windows;
  readonly server: PageServer;
  /** Absent where the window is opened in a browser of the person's own. */
  readonly browser?: BrowserProcess;
  close(): Promise<void>;
}

export const mainWindowId = 'main';
const mainRoute = `/main?window=${mainWindowId}`;
const firstChannels = ['window:start', 'plugins:read'];

/** Opens the main window, or says where it can be opened when there is no display to open it on. */
export const openApplication = async ({
  settings,
  isMeasured,
  onClose = endProcess,
  onStarted = () => {},
  ...startOptions
}: OpenOptions = {}): Promise<Application> => {
  const { isHidden } = startOptions;
  const main = createMainProcess({ settings, isMeasured, startOptions });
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

  const starting = startBrowser({ isVisible: !isHidden, server, openExternally });
  // What the window asks for first takes as long to load as the browser takes to start: they do so side by side.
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
 * For an end that comes from outside, such as a shutdown: the next start offers what the person hasn't saved. Where that
 * can't be kept, on a full disk for example, the windows stay and ask, and this tells that nothing was closed.
 */
export const closeWithBackup = async ({ windows, close }: Application): Promise<boolean> => {
  const peers = windows.listPeers(mainWindowId);
  const writing = peers.map((peer) => peer.request('window:writeBackup').catch(() => true));
  // A window that hangs must not hold up the shutdown.
  const areSafe = await Promise.race([Promise.all(writing), wait(8000, [], { ref: false })]);
  const losing = peers.filter((_, index) => areSafe[index] === false);
  for (const peer of losing) peer.push('window:closeAttempted');
  if (losing.length > 0) return false;

  await close();
  return true;
};

/** The new page offers the backup. One that crashes again and again as it starts is given up. */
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
 * Closing the window ends everything, whoever closes it. When the browser itself was ended from outside, the page
 * and the browser go at the same moment: only a page that closed by itself counts as a wanted end.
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

/** The environment may name a display that nobody serves any more. The browser finds that out. */
const isDisplayGone = (error: unknown): boolean => error instanceof Error && error.message.includes('Missing X server');

const endProcess = (status: number) => process.exit(status);
