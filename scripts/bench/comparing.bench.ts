/*
 * Opens a hidden application window, lets it compare two model files, and reports how long that
 * took or how smoothly the result scrolls. `withComparison` prepares the files and the window,
 * then hands the page and the opening times to `work`. The window exists only until `work` has
 * ended, so everything that needs it must be awaited there.
 */
import { writeFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { mainWindowId, openApplication } from '../../main/window/openApplication.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import type {} from '../../ui/app/measuring.tsx';
import { changeSomeEntities } from './changeSomeEntities.ts';
import { countPictures } from './countPictures.ts';
import { formatTime, type Measure } from './measure.ts';

const withComparison = async (count: number, work: (driver: Page, opening: string) => Promise<string>) => {
  const folder = await mkdtemp(join(tmpdir(), 'quorvelan-bench-'));
  const document = createLargeModel(count);
  const paths = [document, changeSomeEntities(document)].map((each, index) => {
    const path = join(folder, `${index}.json`);
    writeFileSync(
      path,
      prepareModelContentForSave({ document: each, target: mongoDbTarget, applicationVersion: '6.3.0' }),
    );
    return path;
  });
  const application = await openApplication({ isHidden: true, isMeasured: true, onClose: () => {} });
  try {
    const driver = (await application.windows.whenConnected(mainWindowId)).page!.driver;
    await driver.setViewport({ width: 1600, height: 1000 });
    await driver.waitForFunction(() => globalThis.measuring);
    // Puppeteer sends the function to the page as source text. It can therefore use only its
    // argument and the page's globals, nothing imported here, and it returns plain numbers that
    // are formatted on this side.
    const opening = await driver.evaluate(openInPage, paths);
    await driver.waitForSelector('.compared-row');
    return await work(
      driver,
      `${formatTime(opening.comparing)}, longest pause ${formatTime(opening.pause)}; ${formatTime(opening.reading)} to read both files`,
    );
  } finally {
    // Runs after a failure too, and closes the application before the folder with its files goes.
    await application.close();
    await rm(folder, { recursive: true });
  }
};

/**
 * Measures how long it takes to open a comparison of two files, and the longest time in which the window didn't
 * respond.
 */
const openInPage = async ([left = '', right = '']: readonly string[]) => {
  const ticks = [performance.now()];
  const timer = setInterval(() => ticks.push(performance.now()));
  const { store, operations } = globalThis.measuring!;
  // Nothing waits for this call. The end is noticed below, when a dialog appears in the store.
  void store.dispatch(operations.compareFiles({ left, right }));
  // The first two long runs read the files, and the last one is the comparison.
  const starts: number[] = [];
  let runs = 0;
  const stop = store.subscribe(() => {
    const { length } = store.getState().longRuns;
    // Only growth marks a start: lengths of 0, 1, 0, 1, 0, 1 give three starts.
    if (length > runs) starts.push(performance.now());
    runs = length;
  });
  while (store.getState().dialogs.length === 0) await new Promise((resolve) => setTimeout(resolve, 10));
  stop();
  clearInterval(timer);
  const end = performance.now();
  const comparing = starts.at(-1) ?? end;
  // The first one began while the second file was still being read, so it doesn't count.
  const own = ticks.filter((tick) => tick > comparing);
  // `slice(1)` shifts the places by one, so `own[index]` is the tick before: ticks at 100, 104 and
  // 150 give pauses of 4 and 46.
  const pauses = own.slice(1).map((tick, index) => tick - own[index]!);
  return { reading: comparing - ticks[0]!, comparing: end - comparing, pause: Math.max(...pauses) };
};

const scroll = (driver: Page): Promise<string> =>
  countPictures(driver, async () => {
    await driver.mouse.move(800, 300);
    const turns: Promise<void>[] = [];
    const end = performance.now() + 2000;
    for (let step = 0; performance.now() < end; step++) {
      // Fifty steps down, then fifty up, so the tree moves back and forth. The turns aren't
      // awaited here, which would slow the pace to that of the page's answers.
      turns.push(driver.mouse.wheel({ deltaY: step % 100 < 50 ? 120 : -120 }));
      await new Promise((resolve) => setTimeout(resolve, 12));
    }
    // The counting ends when this function returns, so all wheel events must have been handled
    // first.
    await Promise.all(turns);
  });

export const measures: readonly Measure[] = [1250, 5000].flatMap((count) => [
  {
    name: `two models of ${count} entities compared (goal at 5000: 2 s)`,
    run: () => withComparison(count, async (_, opening) => opening),
  },
  { name: '  their trees scroll (goal: 55 pictures a second)', run: () => withComparison(count, scroll) },
]);
