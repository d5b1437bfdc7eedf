/*
 * Measures how fast the application's window reacts to opening, editing, moving and saving large
 * models. The measures drive one hidden window through its page, and act on whatever model was
 * opened last. Their order therefore matters: `open` has to come first in each group, and the undo
 * after the edits. Short actions are timed inside the page by `timeUntilDrawn`, opening is timed
 * from here, and movements of the mouse are judged by the pictures drawn meanwhile.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { JSHandle, Page } from 'puppeteer-core';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { openSettings } from '../../main/settings/settings.ts';
import { mainWindowId, openApplication } from '../../main/window/openApplication.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import type {} from '../../ui/diagram/canvas/bench.tsx';
import type {} from '../../ui/app/measuring.tsx';
import { countPictures } from './countPictures.ts';
import { moveAround, spinWheel } from './hand.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { formatTime, type Measure } from './measure.ts';

const folder = mkdtempSync(join(tmpdir(), 'quorvelan-bench-'));
/**
 * Shared by the measures, together with its mouse and its open model, so they have to run one
 * after another.
 */
let page: Page | undefined;

/** All measurements use the same window. Each size of model is opened once, and stays open. */
const getPage = async (): Promise<Page> => {
  if (page) return page;
  const settings = openSettings(join(folder, 'settings'));
  const application = await openApplication({ isHidden: true, isMeasured: true, settings, onClose: () => {} });
  const window = await application.windows.whenConnected(mainWindowId);
  page = window.page?.driver;
  if (!page) throw new Error('The window has no page');
  await page.setViewport({ width: 1600, height: 1000 });
  // The measures reach the store through `globalThis.measuring`, so the page is of no use before
  // that exists.
  await page.waitForFunction(() => globalThis.measuring);
  return page;
};

/**
 * Work is sent to the page as source text. It can use its parameter and the page's globals, but no
 * variable or import of this module.
 */
type Work = (run: number) => unknown;

interface Timing {
  readonly runs?: number;
  /** Runs before each measurement, and isn't included. */
  readonly prepare?: () => void;
}

/** Returns the median time of several runs in the page, each until the picture is complete. */
const timeUntilDrawn = async (work: Work, { runs = 5, prepare }: Timing = {}): Promise<string> => {
  const driver = await getPage();
  const workInPage = (await driver.evaluateHandle(`(${work})`)) as JSHandle<Work>;
  const durations: number[] = [];
  // Counts up to and including `runs`, which makes one run more than asked for. Run 0 is a warm-up
  // and is dropped below.
  for (let run = 0; run <= runs; run++) {
    if (prepare) await driver.evaluate(prepare);
    // Drawing caused by `prepare` or by the previous run must be over before the clock starts, or
    // it would be added to this run.
    await driver.waitForFunction(() => window.diagramBench?.sharp());
    durations.push(
      await driver.evaluate(
        async (doWork, count) => {
          const start = performance.now();
          await doWork(count);
          // Waits for at least one frame before asking. Straight after the work, the old picture
          // may still count as sharp, and the loop would end too early.
          do await new Promise(requestAnimationFrame);
          while (!window.diagramBench?.sharp());
          return performance.now() - start;
        },
        workInPage,
        run,
      ),
    );
  }
  // With 5 runs, six durations become five, and index 2 is their middle. With 4 runs, index 2 is
  // the upper of the two middle ones. With 0 runs, the only duration is kept.
  return formatTime(durations.slice(runs > 0 ? 1 : 0).toSorted((a, b) => a - b)[runs >> 1] ?? 0);
};

/**
 * The clock runs in this process and not in the page, so the time includes the messages to the
 * page and back. Writing the file isn't included.
 */
const open = (count: number) => async (): Promise<string> => {
  const path = join(folder, `${count}.json`);
  writeFileSync(
    path,
    prepareModelContentForSave({
      document: createLargeModel(count),
      target: mongoDbTarget,
      applicationVersion: '0.1.0',
    }),
  );
  const driver = await getPage();
  const begin = performance.now();
  await driver.evaluate(
    (file) => globalThis.measuring?.store.dispatch(globalThis.measuring.operations.openProject({ path: file })),
    path,
  );
  await driver.waitForFunction(() => window.diagramBench?.sharp());
  return formatTime(performance.now() - begin);
};

const dragBox = (zoom: number | undefined) => async (): Promise<string> => {
  const driver = await getPage();
  const box = await driver.evaluate((wanted) => {
    // Without a zoom the whole diagram is fitted into the pane. The box is asked for afterwards,
    // since its place depends on the zoom.
    if (wanted === undefined) window.diagramBench?.fit();
    else window.diagramBench?.show(wanted);
    return window.diagramBench?.box();
  }, zoom);
  if (!box) throw new Error('There is no diagram');
  await driver.waitForFunction(() => window.diagramBench?.sharp());
  // Grips the box near its top edge: 10 down if it is 90 high, but 8 if it is only 24 high, so
  // that the point stays within a small box.
  const grip = { x: box.x + box.w / 3, y: box.y + Math.min(10, box.h / 3) };
  await driver.mouse.move(grip.x, grip.y);
  await driver.mouse.down();
  // The button is held down during the whole count, so each movement drags the box instead of
  // merely hovering.
  const pictures = await countPictures(driver, () => moveAround(driver, grip));
  await driver.mouse.up();
  return pictures;
};

const turnWheel = (how: { readonly withControl: boolean }) => async (): Promise<string> => {
  const driver = await getPage();
  await driver.evaluate(() => window.diagramBench?.fit());
  return spinWheel(driver, how);
};

/**
 * The run number makes each name differ from the one before, so that there is something to redraw
 * in each run. It renames the eighth entity, hence the model needs at least eight.
 */
const rename: Work = (run) => {
  const { store, operations } = globalThis.measuring!;
  const { id = '' } = store.getState().mainModel.collections?.[7] ?? {};
  store.dispatch(
    operations.renameItem({ category: 'collection', id, fieldKeyword: 'collectionName', value: `renamed_${run}` }),
  );
};

const measuresOf = (count: number): readonly Measure[] => [
  { name: `${count} entities: open the file`, run: open(count) },
  { name: '  one edit, until tree and diagram are redrawn', run: () => timeUntilDrawn(rename) },
  {
    name: '  undo',
    // Four runs and the warm-up take back five edits. The measure before has made six, so there is
    // an edit left for each undo.
    run: () =>
      timeUntilDrawn(() => globalThis.measuring!.store.dispatch(globalThis.measuring!.operations.undo), { runs: 4 }),
  },
  {
    name: '  fit to pane, from 100 %',
    // Returns to 100 % before each run, since a diagram that is already fitted would have nothing
    // to change.
    run: () => timeUntilDrawn(() => window.diagramBench!.fit(), { prepare: () => window.diagramBench!.show(1) }),
  },
  { name: '  move the view (all in sight)', run: turnWheel({ withControl: false }) },
  { name: '  zoom', run: turnWheel({ withControl: true }) },
  { name: '  drag a box (all in sight)', run: dragBox(undefined) },
  { name: '  drag a box at 100 %', run: dragBox(1) },
  {
    name: '  save',
    run: () =>
      timeUntilDrawn(() => globalThis.measuring!.store.dispatch(globalThis.measuring!.operations.saveProject()), {
        runs: 2,
      }),
  },
];

/**
 * `flatMap` keeps each group together, so the measures of a size follow the opening of that size.
 */
export const measures: readonly Measure[] = [800, 1250, 5000].flatMap(measuresOf);
