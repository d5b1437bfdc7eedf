/*
 * Times what a user waits for at the start, from a bare Node.js process through a command to the
 * whole window, and then the messages between the window and the main process. The simpler starts
 * serve as a base to compare the fuller ones with. Every measure that starts a window or browser
 * also closes it, outside the measured time.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type {} from '../../common/channels/files.ts';
import { startBrowser } from '../../main/window/browser.ts';
import { mainWindowId, openApplication } from '../../main/window/openApplication.ts';
import { startPageServer } from '../../main/window/pageServer.ts';
import type {} from '../../ui/app/measuring.tsx';
import { formatTime, medianTime, type Measure } from './measure.ts';

const start = join(import.meta.dirname, '../../main/start.js');

/** Measures the start of the browser alone, to distinguish it from that of the application. */
const openEmptyPage = async () => {
  const server = await startPageServer({ folder: import.meta.dirname, onConnect: () => {} });
  const browser = await startBrowser({ isVisible: false, server, openExternally: () => {} });
  await browser.openPage('/empty');
  const close = async () => {
    await browser.close();
    server.close();
  };
  return { close };
};

/**
 * Starts four times and closes after each run, so that no two instances compete. The caller's
 * function decides when a start is complete, by when its promise resolves.
 */
const timeStart = async (start: () => Promise<{ readonly close: () => Promise<void> }>): Promise<string> => {
  const durations: number[] = [];
  for (let run = 0; run < 4; run++) {
    const begin = performance.now();
    const { close } = await start();
    durations.push(performance.now() - begin);
    await close();
  }
  // The first start is left out, as it may find caches cold, and the middle one of the other three
  // counts: 900, 420, 400 and 410 ms give 410.
  return formatTime(durations.slice(1).toSorted((a, b) => a - b)[1] ?? 0);
};

const openWindow = async () => {
  const application = await openApplication({ isHidden: true, isMeasured: true, onClose: () => {} });
  const { page } = await application.windows.whenConnected(mainWindowId);
  await page?.driver.waitForSelector('.activity-bar');
  // The measures below reach this object with ?., so without this wait they could skip the request
  // and time nothing.
  await page?.driver.waitForFunction(() => globalThis.measuring);
  return { driver: page?.driver, close: application.close };
};

export const measures: readonly Measure[] = [
  {
    name: 'an empty Node.js program',
    run: () => medianTime(() => execFileSync(process.execPath, ['-e', '0'])),
  },
  {
    name: 'start of a command (version)',
    run: () => medianTime(() => execFileSync(process.execPath, [start, 'version'])),
  },
  {
    name: 'start of the window, until its frame is there',
    run: () => timeStart(openWindow),
  },
  {
    name: '  of which the browser, with an empty page',
    run: () => timeStart(openEmptyPage),
  },
  {
    name: 'a message there and back (window to main process)',
    run: async () => {
      const { driver, close } = await openWindow();
      // The function runs inside the page, so both ends of the time are taken there and the call
      // from this process into the page isn't counted.
      const time = await driver?.evaluate(async () => {
        const begin = performance.now();
        // Each request waits for the answer to the one before, so the total divided by 500 is the
        // time of a single round trip.
        for (let count = 0; count < 500; count++)
          await globalThis.measuring?.host.main.request('files:describe', { path: '/' });
        return (performance.now() - begin) / 500;
      });
      await close();
      return formatTime(time ?? 0);
    },
  },
  {
    name: '100 MiB into the window',
    run: async () => {
      const folder = await mkdtemp(join(tmpdir(), 'quorvelan-bench-'));
      const path = join(folder, 'large.txt');
      // Each x takes one byte in UTF-8, so the file has exactly 100 MiB.
      writeFileSync(path, 'x'.repeat(100 * 1024 * 1024));
      const { driver, close } = await openWindow();
      // The page can't see this module's variables, so the path is passed as an argument.
      const time = await driver?.evaluate(async (file) => {
        const begin = performance.now();
        await globalThis.measuring?.host.main.request('files:readText', { path: file });
        return performance.now() - begin;
      }, path);
      await close();
      await rm(folder, { recursive: true });
      return formatTime(time ?? 0);
    },
  },
];
