import type { Page } from 'puppeteer-core';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { openWindowOn } from '../../testing/openWindowOn.ts';
import type {} from '../../ui/app/measuring.tsx';
import type {} from '../../ui/diagram/canvas/bench.tsx';
import { formatTime, type Measure } from './measure.ts';

let opened: Promise<Page> | undefined;

/** One window for all measures. It ends with the bench. */
const openWindow = async (): Promise<Page> => {
  const { page } = await openWindowOn(createLargeModel(3000), mongoDbTarget);
  await page.waitForFunction(() => window.diagramBench?.sharp());
  await new Promise((resolve) => setTimeout(resolve, 2000));
  return page;
};

interface Pause {
  /** The longest time in which the window answered nobody. */
  readonly longest: number;
  /** Until the window rested again. */
  readonly whole: number;
}

const restTime = 500;

const findPause = async (page: Page, work: Work): Promise<Pause> => {
  await page.evaluate(() => {
    const pauses: number[] = [];
    new PerformanceObserver((list) => pauses.push(...list.getEntries().map(({ duration }) => duration))).observe({
      type: 'longtask',
    });
    Object.assign(globalThis, { pauses });
  });
  const start = performance.now();
  await page.evaluate(work);
  await page.evaluate(async (wanted) => {
    let last = performance.now();
    for (let rest = 0; rest < wanted;) {
      await new Promise((resolve) => setTimeout(resolve, 20));
      const now = performance.now();
      const isBusy = now - last > 50 || !window.diagramBench?.sharp() || document.querySelector('progress');
      rest = isBusy ? 0 : rest + now - last;
      last = now;
    }
  }, restTime);
  const whole = performance.now() - start - restTime;
  const pauses = await page.evaluate(() => (globalThis as unknown as { pauses: number[] }).pauses);
  return { longest: Math.max(0, ...pauses), whole };
};

const getMiddle = (times: readonly number[]): string =>
  formatTime(times.toSorted((one, other) => one - other)[times.length >> 1] ?? 0);

type Work = string | (() => unknown);

const run = (command: string): string => `void measuring.operations.runCommand(measuring.store, '${command}')`;

const undo = (): void => {
  const { store, operations } = globalThis.measuring!;
  store.dispatch(operations.undo);
};

const measure = (name: string, work: Work, after: Work = undo): Measure => ({
  name,
  run: async () => {
    opened ??= openWindow();
    const page = await opened;
    const [done, undone]: [Pause[], Pause[]] = [[], []];
    for (let run = 0; run < 3; run += 1) {
      done.push(await findPause(page, work));
      undone.push(await findPause(page, after));
    }
    const [pause, pauseAfter] = [done, undone].map((runs) => getMiddle(runs.map(({ longest }) => longest)));
    return `pauses for ${pause} of ${getMiddle(done.map(({ whole }) => whole))}, undo for ${pauseAfter}`;
  },
});

/** Whatever a person does in a large model, the window goes on answering. */
export const measures: readonly Measure[] = [
  measure('3,000 tables: delete one', () => {
    const { store, operations } = globalThis.measuring!;
    store.dispatch(operations.removeObjects([store.getState().mainModel.collections?.[1000]?.id ?? '']));
  }),
  measure('  add one', () => {
    const { store, operations } = globalThis.measuring!;
    store.dispatch(operations.addEntityFromUi());
  }),
  measure('  add a relationship', () => {
    const { store, operations } = globalThis.measuring!;
    const { collections = [] } = store.getState().mainModel;
    const parent = collections[10]!;
    const child = collections[1500]!;
    const relationship = {
      parentCollection: parent.id,
      parentField: [[parent.id, parent.properties?.[0]?.id ?? '']],
      childCollection: child.id,
      childField: [[child.id, child.properties?.[5]?.id ?? '']],
    };
    store.dispatch(operations.addRelationship({ relationship }));
  }),
  measure('  only primary keys', run('togglePrimaryKeysOnly')),
  measure('  hide all attributes', run('toggleAllFields')),
  measure('  arrange', run('arrange')),
];
