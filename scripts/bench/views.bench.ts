/*
 * Times how pipelines of views are brought up to date after an entity is renamed, in models of two
 * sizes. The model with its views is built once per measure, before the timing, and each timed run
 * compares it with a copy that differs in one name.
 */
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { updatePipelinesAfterEdit } from '../../formats/mongoDb/pipeline/updatePipelinesAfterEdit.ts';
import { generateViewFromPipeline } from '../../formats/mongoDb/pipeline/updateView.ts';
import type { Model } from '../../model/model.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { type Measure, medianTime } from './measure.ts';

/** Creates a model in which every tenth entity has a view, with a lookup into the next entity. */
const createModel = (count: number): Model => {
  const { model } = createLargeModel(count);
  const { collections = [] } = model;
  const views = collections.flatMap(({ id, bucketId }, place) => {
    // Places 0, 10, 20 and so on get a view: 1250 entities give 125, the number in the measure's
    // name.
    if (place % 10 > 0) return [];
    const pipeline = JSON.stringify([{ $lookup: { from: collections[place + 1]?.collectionName, as: 'next' } }]);
    return generateViewFromPipeline({
      target,
      model,
      view: { id: `view${place}`, name: `view${place}`, bucketId, viewOn: id, pipeline },
    });
  });
  return { ...model, views };
};

export const measures: readonly Measure[] = [1250, 5000].map((count) => ({
  name: `pipelines of ${count / 10} views once an entity has another name`,
  run: () => {
    const before = createModel(count);
    const { collections = [] } = before;
    return medianTime(() => {
      // This is the entity that view0 is built on. The spread and with() make copies, so each run
      // starts from the same unchanged model.
      const renamed = { ...collections[0]!, collectionName: 'renamed' };
      updatePipelinesAfterEdit({ target, before, model: { ...before, collections: collections.with(0, renamed) } });
    }, 3);
  },
}));
