/*
 * Measures the life of a polyglot model in four steps: making the source, deriving a target model,
 * updating it after a change and breaking the links. Each step takes the result of an earlier one,
 * so their order is fixed, and each runs once per measurement.
 */
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { breakAllLinks } from '../../modelling/polyglot/breakLink.ts';
import { convertToPolyglot } from '../../modelling/polyglot/toPolyglot.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { deriveOrUpdate, text } from '../../testing/polyglotShop.ts';
import { formatTime, type Measure } from './measure.ts';

export const measures: readonly Measure[] = [800, 5000].flatMap((count) =>
  [mongoDbTarget, exampleTarget].map((target) => ({
    name: `a ${target.target.name} model of ${count} polyglot entities (goal at 800: 2 s to derive, 2 s to update)`,
    run: async () => {
      const times: string[] = [];
      // Hands on the result of the work, so that steps can be chained. The work must be
      // synchronous, since a promise would be timed only until it is returned.
      const time = <Result>(name: string, work: () => Result): Result => {
        const start = performance.now();
        const result = work();
        times.push(`${formatTime(performance.now() - start)} to ${name}`);
        return result;
      };
      // The source is made from the MongoDB model for both targets; only the later steps use
      // `target`.
      const request = { target: mongoDbTarget, polyglotTarget, model: createLargeModel(count).model };
      const { polyglotModel } = time('make the source', () =>
        atOnce(convertToPolyglot({ ...request, withViews: true })),
      );
      const derived = time('derive', () => deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel }));
      // The change is made outside the timing. Every entity gets one more field, so the update
      // finds something new in each.
      const changed = withNewFields(polyglotModel);
      const { model } = time('update all', () =>
        deriveOrUpdate({ target, model: derived.model, polyglotModel: changed }),
      );
      time('break the link', () => breakAllLinks({ target, model }));

      return times.join(', ');
    },
  })),
);

const withNewFields = (model: Model): Model => ({
  ...model,
  collections: model.collections?.map((entity) => ({
    ...entity,
    properties: [...(entity.properties ?? []), text(`new in ${entity.id}`)],
  })),
});
