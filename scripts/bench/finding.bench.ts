/*
 * Times finding and replacing in large models. The search in files goes through a real window and
 * 200 files on disk, while replacing and finding uses work on a model in memory, the former with a
 * store but no window. The models are generated once per measure, outside the timed function, and
 * `medianTime` repeats that function.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { findUses } from '../../modelling/references/whereUsed.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { openWindowOn } from '../../testing/openWindowOn.ts';
import { multipleReplaceItemValues } from '../../ui/browser/find/replace.ts';
import type { Search } from '../../ui/browser/find/search.ts';
import { searchChanged } from '../../ui/browser/navigationPane.ts';
import type { WindowServices } from '../../ui/store/services.ts';
import { createWindowStore } from '../../ui/store/store.ts';
import { medianTime, type Measure } from './measure.ts';

/** Searches in a real window, since most of the time is needed to send the files there. */
const searchFiles = async (entities: number): Promise<string> => {
  const folder = mkdtempSync(join(tmpdir(), 'quorvelan-bench-'));
  // All files get the same text, so it is only prepared once.
  const text = prepareModelContentForSave({
    document: createLargeModel(entities),
    target,
    applicationVersion: '6.3.0',
  });
  const paths = Array.from({ length: 200 }, (_, place) => join(folder, `${place}.json`));
  for (const path of paths) writeFileSync(path, text);
  // The window itself holds a model with a single entity. The amount of data comes from the files.
  const { page, person, close } = await openWindowOn(createLargeModel(1), target);
  try {
    // The keys are only pressed once the model is in sight. The text to find is typed by hand
    // because `search` below passes nothing but the files.
    await person.see('collection_0');
    await person.press('Control+Shift+f');
    await person.type('7');
    // Runs in the page, so it can't see `paths` from here and gets them as an argument. The files
    // must be chosen before the search is dispatched, and its result is returned so that
    // `evaluate` can wait for it.
    const search = (chosen: readonly string[]) => {
      const { store, operations } = globalThis.measuring!;
      store.dispatch(operations.filesChosen(chosen));
      return store.dispatch(operations.findInFiles);
    };
    // `await` is needed here: without it, `finally` would close the window and delete the files
    // while the search is still being timed.
    return await medianTime(() => page.evaluate(search, paths), 3);
  } finally {
    await close();
    rmSync(folder, { recursive: true });
  }
};

const findUsesOfKey = (entities: number): Promise<string> => {
  const { model } = createLargeModel(entities);
  // Takes the first field of the first entity: the list holds one path per entity, and the pattern
  // picks the first of them, or an empty path if there is none.
  const [path = []] = model.collections?.map(({ id, properties }) => [id, properties?.[0]?.id ?? '']) ?? [];
  // The copy gives each run a new model object, so nothing remembered for the previous object can
  // shorten it.
  return medianTime(() => findUses(target, { ...model }, path));
};

const replaceAll = (entities: number, search: Partial<Search>): Promise<string> => {
  const { model: mainModel, layout } = createLargeModel(entities);
  return medianTime(() => {
    const preloadedState = { mainModel, layout };
    // Each run needs a new store with the original names, since after a replacement the next run
    // would find nothing to replace. The services are an empty object, so only actions that do
    // without them can be dispatched here. Creating the store is part of the time.
    const { dispatch } = createWindowStore({ services: {} as WindowServices, preloadedState });
    dispatch(searchChanged(search));
    dispatch(multipleReplaceItemValues('other'));
  }, 3);
};

export const measures: readonly Measure[] = [
  ...[10, 40].map((count) => ({ name: `find in 200 files of ${count} entities`, run: () => searchFiles(count) })),
  ...[1250, 5000].flatMap((count) => [
    { name: `replace a field's name in ${count} entities`, run: () => replaceAll(count, { text: 'string_5' }) },
    { name: `replace the names of ${count} entities`, run: () => replaceAll(count, { text: 'collection_' }) },
  ]),
  ...[1250, 5000].map((count) => ({ name: `uses of a key among ${count} entities`, run: () => findUsesOfKey(count) })),
];
