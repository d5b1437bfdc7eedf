/*
 * Times two checks on generated models of 1250 and 5000 entities. The two measures of a size stay
 * next to each other, because the name of the second refers to the entities of the first.
 */
import { createBreather } from '../../common/breathe.ts';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { verifyModel } from '../../formats/verification/verifyModel.ts';
import { validateModel } from '../../modelling/checks/validateModel.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { medianTime, type Measure } from './measure.ts';

export const measures: readonly Measure[] = [1250, 5000].flatMap((count) => [
  {
    name: `the check of all values of ${count} entities (goal at 5000: 2 s)`,
    run: () => {
      // Created outside the timed function, so that building the model isn't counted.
      const { model } = createLargeModel(count);
      return medianTime(() => validateModel({ target, model, breathe: createBreather() }), 3);
    },
  },
  {
    name: 'their verification by the usual rules',
    run: () => {
      const { model } = createLargeModel(count);
      return medianTime(() => verifyModel({ target, model, breathe: createBreather() }), 1);
    },
  },
]);
