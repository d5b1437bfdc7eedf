/*
 * Measures how long a real browser window stops responding while a large model is edited. Each
 * measure names a piece of work and a function that creates its document. The window for that
 * document is opened once, then the work and its undo run in turn, and `findPause` observes both
 * from outside. As the measures of a document share its window, each one starts from what those
 * before it left there.
 */
import type { Page } from 'puppeteer-core';
import { memoizeFew } from '../../common/memoize.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Document } from '../../model/document.ts';
import { emptyLayout } from '../../model/layout.ts';
import { entity, field, modelOf, referTo } from '../../testing/documentModels.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { openWindowOn } from '../../testing/openWindowOn.ts';
import type {} from '../../ui/app/measuring.tsx';
import type {} from '../../ui/diagram/canvas/bench.tsx';
import { formatTime, type Measure } from './measure.ts';

/** Creates 350 entities and as many definitions, with 14,000 references between them, like a schema for documents. */
const createReferring = (): Document => {
  // Gives an owner two plain fields and 20 references. Every seventh index has a field "remap"
  // instead of "vendor", thus 50 of the 350, and the search for "remap" below depends on that
  // name.
  const createFields = (owner: string, index: number) => [
    ...['role', index % 7 === 0 ? 'remap' : 'vendor'].map((name) => field(`${owner} ${name}`, 'string', { name })),
    ...Array.from({ length: 20 }, (_, place) => {
      // Spreads the references over the definitions without chance, so that each run has the same
      // model. For index 10 and place 2, this is (70 + 124 + 1) % 350 = 195.
      const other = (index * 7 + place * place * 31 + 1) % 350;
      return referTo(`definition${other}`, `${owner} ${place}`, { name: `part${place}` });
    }),
  ];
  const indexes = Array.from({ length: 350 }, (_, index) => index);
  // Definitions get the same fields as entities, so they refer to other definitions too: 700
  // owners with 20 references are 14,000.
  const properties = indexes.map((index) =>
    field(`definition${index}`, 'document', { properties: createFields(`definition${index}`, index) }),
  );
  const model = modelOf(
    indexes.map((index) => entity(`entity${index}`, createFields(`entity${index}`, index))),
    { definitions: { id: 'definitions', type: 'definitions', properties } },
  );
  return { model, layout: emptyLayout };
};

/** All measurements of a document use the same window, which ends with the benchmark. */
const openOnce = memoizeFew(async (create: () => Document): Promise<Page> => {
  // The function is the key for the window, so measures must pass the same function, not a new one
  // with equal content, to share it.
  const { page } = await openWindowOn(create(), mongoDbTarget);
  await page.waitForFunction(() => window.diagramBench?.sharp());
  // A sharp diagram doesn't mean that the window is idle, so work after opening gets two more
  // seconds before anything is measured.
  await new Promise((resolve) => setTimeout(resolve, 2000));
  return page;
});

const createTables = (): Document => createLargeModel(3000);

/** The same, and a thousand of them refer to one. */
const createHub = (): Document => {
  const { model, layout } = createLargeModel(5000);
  const { collections = [], relationships = [] } = model;
  // The hub is the entity at index 2500. The first 1,000 entities refer to its first field with
  // their fourth, so the measures below take index 400 for a child and 2500 for the hub.
  const [hub] = collections.slice(2500);
  const lines = collections.slice(0, 1000).map((child, index) => ({
    ...relationships[0]!,
    id: `to hub ${index}`,
    name: `to hub ${index}`,
    parentCollection: hub!.id,
    parentField: [[hub!.id, hub!.properties![0]!.id]],
    childCollection: child.id,
    childField: [[child.id, child.properties![3]!.id]],
  }));
  return { model: { ...model, relationships: [...relationships, ...lines] }, layout };
};

/** 3,000 tables that refer to each other by names alone. */
const createKeyless = (): Document => {
  // Each table has a column named after the table at half its index: thing5 has "thing2_id".
  // Tables 0 and 1 both have "thing0_id", so thing0 names itself.
  const createFields = (index: number) =>
    ['id', `thing${index >> 1}_id`, ...Array.from({ length: 18 }, (_, place) => `part${place}`)].map((name) =>
      field(`thing${index} ${name}`, 'string', { name }),
    );
  const entities = Array.from({ length: 3000 }, (_, index) => entity(`thing${index}`, createFields(index)));
  return { model: modelOf(entities), layout: emptyLayout };
};

interface Pause {
  /** The longest time in which the window didn't respond. */
  readonly longest: number;
  /** The time until the window was idle again. */
  readonly whole: number;
}

/**
 * The quiet time in milliseconds that has to pass before the window counts as idle.
 */
const restTime = 500;

/**
 * Starts to observe, runs the work and polls until the window has been quiet for `restTime`. The
 * functions given to `evaluate` run in the page and can't see variables of this module, hence the
 * argument `wanted`.
 */
const findPause = async (page: Page, work: Work): Promise<Pause> => {
  await page.evaluate(() => {
    // Each call has its own array, and the global points to the newest one. Entries that reach an
    // older observer therefore don't mix with the current ones.
    const pauses: number[] = [];
    new PerformanceObserver((list) => pauses.push(...list.getEntries().map(({ duration }) => duration))).observe({
      type: 'longtask',
    });
    Object.assign(globalThis, { pauses });
  });
  const start = performance.now();
  // If the work returns a promise, this waits for it. Work that goes on afterwards is covered by
  // the polling below.
  await page.evaluate(work);
  await page.evaluate(async (wanted) => {
    let last = performance.now();
    for (let rest = 0; rest < wanted;) {
      await new Promise((resolve) => setTimeout(resolve, 20));
      const now = performance.now();
      // A timer of 20 ms that returns after more than 50 ms shows that something blocked the page.
      // This, an unsharp diagram or a progress bar sets the rest back to 0, so only uninterrupted
      // quiet adds up.
      const isBusy = now - last > 50 || !window.diagramBench?.sharp() || document.querySelector('progress');
      rest = isBusy ? 0 : rest + now - last;
      last = now;
    }
  }, restTime);
  // The quiet at the end is no part of the work: if the polling ends after 1,700 ms, the work took
  // 1,200 ms.
  const whole = performance.now() - start - restTime;
  const pauses = await page.evaluate(() => (globalThis as unknown as { pauses: number[] }).pauses);
  // The browser reports only tasks of more than 50 ms. With none, the 0 prevents a result of
  // -Infinity.
  return { longest: Math.max(0, ...pauses), whole };
};

/**
 * Sorts a copy and takes the middle: index 1 of three times, index 0 of a single one. An empty
 * list gives 0.
 */
const getMiddle = (times: readonly number[]): string =>
  formatTime(times.toSorted((one, other) => one - other)[times.length >> 1] ?? 0);

/**
 * Work is sent to the page as source text, so a function may use only globals of the page, such as
 * `measuring`, and nothing from around it.
 */
type Work = string | (() => unknown);

/**
 * `void` drops the result, so `evaluate` doesn't wait for a promise that the command may return.
 * The command stands between single quotes and must contain none.
 */
const run = (command: string): string => `void measuring.operations.runCommand(measuring.store, '${command}')`;

const undo = (): void => {
  const { store, operations } = globalThis.measuring!;
  store.dispatch(operations.undo);
};

/**
 * Each run is followed by one undo. The work should thus be a single step for undo, or its changes
 * pile up in the window from run to run.
 */
const measure = (name: string, work: Work, create = createTables, times = 3): Measure => ({
  name,
  run: async () => {
    const page = await openOnce(create);
    const [done, undone]: [Pause[], Pause[]] = [[], []];
    for (let run = 0; run < times; run += 1) {
      done.push(await findPause(page, work));
      undone.push(await findPause(page, undo));
    }
    // The longest pauses of the runs are reduced to their middle, separately for the work and for
    // its undo.
    const [pause, pauseAfter] = [done, undone].map((runs) => getMiddle(runs.map(({ longest }) => longest)));
    return `pauses for ${pause} of ${getMiddle(done.map(({ whole }) => whole))}, undo for ${pauseAfter}`;
  },
});

const deleteTable = (): void => {
  const { store, operations } = globalThis.measuring!;
  store.dispatch(operations.removeObjects([store.getState().mainModel.collections?.[1000]?.id ?? '']));
};

/** Takes all that the dialogs offer. */
const inferKeys = async (): Promise<void> => {
  const { store, operations } = globalThis.measuring!;
  void operations.runCommand(store, 'discoverRelationships');
  // The dialogs appear some time after the command, so this looks again every 100 ms. One turn
  // ticks the box for all, and a later one submits. The loop ends with the first relationships, so
  // the model must start without any.
  while (!store.getState().mainModel.relationships?.length) {
    await new Promise((resolve) => setTimeout(resolve, 100));
    const all = document.querySelector<HTMLInputElement>('dialog .modal-tools input[type="checkbox"]');
    if (all?.checked === false) all.click();
    else document.querySelector<HTMLButtonElement>('dialog button[type="submit"]')?.click();
  }
};

/** The window must always respond, even while a large model is edited. */
export const measures: readonly Measure[] = [
  // The browser has yet to compile what an edit runs.
  measure('3,000 tables: the first edit deletes one', deleteTable, createTables, 1),
  measure('  delete one', deleteTable),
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
  measure('  paste them all', () => {
    const { store, operations } = globalThis.measuring!;
    const { collections = [] } = store.getState().mainModel;
    // Copying works on the selection, so all tables are selected before the two commands run in
    // this order.
    const selectedObjects = collections.map(({ id }) => ({ category: 'collection' as const, path: [id] }));
    store.dispatch(operations.setSelectedObjects({ selectedObjects }));
    operations.runCommand(store, 'copy');
    operations.runCommand(store, 'paste');
  }),
  measure(
    '5,000 tables, and 1,000 refer to one: delete one of these',
    () => {
      const { store, operations } = globalThis.measuring!;
      store.dispatch(operations.removeObjects([store.getState().mainModel.collections?.[400]?.id ?? '']));
    },
    createHub,
  ),
  measure(
    '  duplicate it',
    () => {
      const { store, operations } = globalThis.measuring!;
      const id = store.getState().mainModel.collections?.[400]?.id ?? '';
      store.dispatch(operations.setSelectedObjects({ selectedObjects: [{ category: 'collection', path: [id] }] }));
      operations.runCommand(store, 'duplicate');
    },
    createHub,
  ),
  measure(
    '  add a column to the one',
    () => {
      const { store, operations } = globalThis.measuring!;
      const id = store.getState().mainModel.collections?.[2500]?.id ?? '';
      store.dispatch(operations.addField({ path: [id] }));
    },
    createHub,
  ),
  measure('  infer their keys', inferKeys, createKeyless, 1),
  measure(
    '14,000 references to definitions: replace 2,000 matches',
    async () => {
      const { store, operations } = globalThis.measuring!;
      // The replacement works on what the search has found, so the search must be complete first.
      await store.dispatch(operations.searchFor({ text: 'remap' }));
      store.dispatch(operations.multipleReplaceItemValues('other'));
    },
    createReferring,
  ),
  measure(
    '  delete a definition',
    () => {
      const { store, operations } = globalThis.measuring!;
      void store.dispatch(operations.searchFor({ text: '' }));
      // The path consists of the ids that `createReferring` gives: the item "definitions", then
      // one definition in it.
      store.dispatch(operations.removeFieldsInSlices({ paths: [['model', 'definitions', 'definition7']] }));
    },
    createReferring,
  ),
];
