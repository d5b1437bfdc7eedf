/*
 * Times the comparison, the merge and the delta of two large models in this process, and a whole
 * merge of git branches in another one. The models pass through the text of a model file, so the
 * two sides share no objects, as when people open them. One comparison by ids feeds the merge, and
 * a second one by names must find no differences. The longest slices are measured separately,
 * because they tell how long a window would be blocked at a time.
 */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { atOnce, createBreather, inSlices, type Sliced } from '../../common/breathe.ts';
import type { ComparisonRequest } from '../../compare/visual/comparison.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { builtInRegistry } from '../../config/registry/targetRegistry.ts';
import { readModelFile } from '../../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import type { Document } from '../../model/document.ts';
import { getAssociatedId, type IdMap } from '../../model/ids.ts';
import { collectIds, replaceIdsByMap } from '../../model/replaceIds.ts';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { changeSomeEntities } from './changeSomeEntities.ts';
import { formatTime, type Measure } from './measure.ts';
import { createDelta } from '../../testing/writeAlter.ts';

const write = (document: Document): string =>
  prepareModelContentForSave({ document, target, applicationVersion: '6.3.0' });

/** Returns a copy, since a model that was read from a file shares no objects with another. */
const reopen = (document: Document): Document => {
  // The reader returns a failure as a result. It is thrown here, so that no measure continues
  // without a document.
  const reading = readModelFile(write(document), builtInRegistry);
  if (reading.kind !== 'document') throw new Error(reading.message);
  return reading.document;
};

/** Returns the model with new ids, as if the same script had been imported again. */
const withNewIds = (document: Document): Document => {
  // One map covers all the collected ids, so an id gets the same replacement wherever it occurs.
  const idMap: IdMap = Object.fromEntries([...collectIds(document)].map((id) => [id, getAssociatedId('again', id)]));
  return replaceIdsByMap(idMap, document);
};

/**
 * Returns the result too, since the comparison is needed again for merging. The work must be
 * synchronous, or just its start would be timed.
 */
const time = <Result>(work: () => Result): readonly [string, Result] => {
  const start = performance.now();
  const result = work();
  return [formatTime(performance.now() - start), result];
};

const findLongestSlice = async (work: Sliced<unknown>): Promise<number> => {
  const breathe = createBreather();
  let longest = 0;
  let since = performance.now();
  // The callback runs between slices. Its own pause isn't counted, since the clock restarts after
  // it. Slices of 8, 14 and 9 ms give 14.
  await inSlices(work, async () => {
    longest = Math.max(longest, performance.now() - since);
    await breathe();
    since = performance.now();
  });
  return longest;
};

/** Measures a merge from the button to the commit. Two people have changed different entities of the same model. */
const mergeBranches = async (count: number): Promise<string> => {
  const base = createLargeModel(count);
  // Makes a new array with another name for the second entity. The base must stay as it is, since
  // the other branch starts from it too.
  const collections = base.model.collections?.with(1, { ...base.model.collections[1]!, collectionName: 'mine' });
  // The folder is disposed of when this function ends, even by an error. The program below has
  // ended by then, since its call blocks.
  using repository = createTestRepository({ files: { 'shop.json': write(base) } });
  repository.git('checkout', '--quiet', '-b', 'other');
  repository.commit('Other', { 'shop.json': write(changeSomeEntities(base)) });
  // Both branches must start from the commit of the base, so that git finds it as their common
  // ancestor. Returning to main also makes "other" the branch that is merged into it.
  repository.git('checkout', '--quiet', 'main');
  repository.commit('Mine', { 'shop.json': write({ ...base, model: { ...base.model, collections } }) });
  // If a file was committed in the same second in which it was written, git reads it again for each status.
  await setTimeout(1100);
  // A status renews what git has noted about the files, so that the measured merge needn't read
  // them for that.
  repository.git('status');
  const program = join(import.meta.dirname, 'mergeAlone.ts');
  // The program prints nothing but the milliseconds. If the merge leaves conflicts, it fails, and
  // so does this call.
  return formatTime(Number(execFileSync(process.execPath, [program, repository.folder], { encoding: 'utf8' })));
};

export const measures: readonly Measure[] = [1250, 5000].flatMap((count) => [
  {
    name: `two models of ${count} entities with 20 fields (goals at 5000: 2 s to compare, 2 s for a delta)`,
    run: async () => {
      const left = reopen(createLargeModel(count));
      const right = reopen(changeSomeEntities(left));
      const request: ComparisonRequest = { target, left, right };
      // Runs without pauses, so the time is that of the computation alone.
      const [byIds, comparison] = time(() => atOnce(compareModelObjects(request)));
      const [merging] = time(() => atOnce(mergeModels(comparison, new Map())));
      const [delta] = time(() => atOnce(createDelta(request)));
      // The content is the same and the ids are new, so objects can only be matched by their
      // names. Any difference is therefore a false one.
      const again = { target, left, right: reopen(withNewIds(left)), options: { matching: 'businessName' } as const };
      const [byNames, { differences }] = time(() => atOnce(compareModelObjects(again)));
      if (differences.length > 0) throw new Error(`${differences.length} false differences`);
      const slices = [
        await findLongestSlice(compareModelObjects(request)),
        await findLongestSlice(mergeModels(comparison, new Map())),
      ];

      return `${byIds} by ids, ${byNames} by names, ${merging} to merge, ${delta} for a delta model; longest slices ${slices.map(formatTime).join(' and ')}`;
    },
  },
  { name: `  two branches of it merged, until that is committed`, run: () => mergeBranches(count) },
]);
