/*
 * Edits models in a real window many times and reports the median and longest time of an edit,
 * with the used memory before and after. The documents are built when the module loads: many
 * tables, deeply nested fields, and definitions that refer to each other. For each of them,
 * editOften opens a window, warms it up, measures the heap, runs the timed edits and measures the
 * heap again. The function edit runs inside the page and picks its item and its kind of change by
 * the number of the run.
 */
import type { Page } from 'puppeteer-core';
import { jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { Field } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { openWindowOn } from '../../testing/openWindowOn.ts';
import { formatTime, type Measure } from './measure.ts';

/**
 * Takes one count per level and ends when none is left below. With 10, 5 and 4 there are documents
 * in documents, and strings at the bottom. An id contains those above it, such as e0_3_1_2, which
 * keeps it unique.
 */
const createFields = (above: string, [count = 0, ...below]: readonly number[]): readonly Field[] =>
  Array.from({ length: count }, (_, index) => {
    const id = `${above}_${index}`;
    return below.length > 0 ? field(id, 'document', { properties: createFields(id, below) }) : field(id, 'string');
  });

/** 300 entities, each with 10 + 50 + 200 fields. */
const nestedDocuments: Document = {
  model: modelOf(Array.from({ length: 300 }, (_, index) => entity(`e${index}`, createFields(`e${index}`, [10, 5, 4])))),
  layout: emptyLayout,
};

/** An entity with many definitions, whose 14 properties refer to each other. */
const createDefinitions = (count: number): Document => {
  const refer = (id: string, to: number): Field => {
    // Wraps around, so that every reference finds its definition: of 60, number 63 is definition3.
    const ref = `definition${to % count}`;
    return field(id, 'reference', { refType: 'internal', ref, refIdPath: ['resources', 'own', ref] });
  };
  const properties = Array.from({ length: count }, (_, index) => {
    const id = `definition${index}`;
    // The references of definition0 lead to numbers 1, 32, 63 and so on. Since each definition
    // refers to others of the same set, following the references ends up in circles.
    const references = Array.from({ length: 13 }, (_each, place) =>
      refer(`${id}_${place}`, index * 7 + place * 31 + 1),
    );
    return field(id, 'object', { properties: [field(`${id}_kind`, 'string'), ...references] });
  });
  // With 600 definitions, the entity itself refers to the first 150, and with 60 to all of them.
  const alternatives = Array.from({ length: Math.min(count, 150) }, (_, index) => refer(`alternative${index}`, index));
  // The ids "resources" and "own" must be the ones in refIdPath above, or the references lead
  // nowhere.
  const resources = entity('resources', alternatives, { definitions: { id: 'own', type: 'definitions', properties } });
  return { model: modelOf([resources], { appTarget: 'JSON' }), layout: emptyLayout };
};

const editCount = 200;

/** Edits different items like a person, and selects each of them afterwards. */
const edit = async (run: number): Promise<number> => {
  // This runs in the page, so it can't use anything from the module, not even editCount.
  const { store, operations } = globalThis.measuring!;
  const { collections = [] } = store.getState().mainModel;
  // Steps of 7 spread the edits: run 50 of 300 entities takes number 350 % 300 = 50, run 51 takes
  // 57. A model with one entity gets every edit there.
  const { id = '', properties } = collections[(run * 7) % collections.length] ?? {};
  const selected = { category: 'collection', path: [id] } as const;
  const start = performance.now();
  store.dispatch(operations.setSelectedObject(selected));
  const value = `${run}`;
  // Ten runs make a full round: 0 and 5 rename, 1 and 6 add a field, 2 and 7 remove one, 8 undoes,
  // and 3, 4 and 9 change the description. The undo comes right after a removal.
  if (run % 5 === 0) store.dispatch(operations.renameItem({ ...selected, id, fieldKeyword: 'collectionName', value }));
  else if (run % 5 === 1) store.dispatch(operations.addField({ path: [id] }));
  else if (run % 5 === 2)
    store.dispatch(operations.removeFieldsInSlices({ paths: [[id, properties?.at(-1)?.id ?? '']] }));
  else if (run % 5 === 3 && run % 2 === 0) store.dispatch(operations.undo);
  else store.dispatch(operations.changeItemProperty({ selected, fieldKeyword: 'description', value }));
  // The picture is complete when the next task begins.
  await new Promise(requestAnimationFrame);
  await new Promise((resolve) => setTimeout(resolve));
  return performance.now() - start;
};

/**
 * Measures the used memory. A backup is written before, since its texts are cached for the next ones, which mustn't
 * count as growth.
 */
const measureHeap = async (page: Page): Promise<number> => {
  await page.waitForFunction(
    () => {
      const { openFile, mainModel } = globalThis.measuring!.store.getState();
      // Compares the objects themselves, so a backup of an earlier state doesn't count.
      return openFile.backup?.document.model === mainModel;
    },
    { timeout: 90_000, polling: 500 },
  );
  const session = await page.createCDPSession();
  // Without this, objects that nothing refers to any more would count as used memory.
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  return usedSize;
};

/** Measures the growth. The first edits aren't included, since they fill caches for the later ones. */
const editOften = (document: Document, target: TargetConfigs) => async (): Promise<string> => {
  const { page, close } = await openWindowOn(document, target);
  try {
    // One full round of the kinds of edits. The timed runs start from 0 again.
    for (let run = 0; run < 10; run += 1) await page.evaluate(edit, run);
    const before = await measureHeap(page);
    const times: number[] = [];
    for (let run = 0; run < editCount; run += 1) times.push(await page.evaluate(edit, run));
    const after = await measureHeap(page);

    const sorted = times.toSorted((one, other) => one - other);
    // Sizes of 150,300,000 and 152,400,000 bytes are told as "150 MB, then 152 MB".
    const megabytes = [before, after].map((size) => Math.round(size / 1e6)).join(' MB, then ');
    return `${formatTime(sorted[editCount >> 1] ?? 0)}, at most ${formatTime(sorted.at(-1) ?? 0)}; ${megabytes} MB`;
  } finally {
    await close();
  }
};

/** The memory of a window must not grow with the number of edits, since it would run out one day. */
export const measures: readonly Measure[] = [
  { name: `${editCount} edits of 3,000 tables`, run: editOften(createLargeModel(3000), mongoDbTarget) },
  { name: '  of 300 nested documents, 78,000 fields', run: editOften(nestedDocuments, mongoDbTarget) },
  { name: '  of an entity with 60 definitions', run: editOften(createDefinitions(60), jsonTarget) },
  { name: '  with 600 definitions', run: editOften(createDefinitions(600), jsonTarget) },
];
