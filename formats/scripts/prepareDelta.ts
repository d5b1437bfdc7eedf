/*
 * Splits a delta model into its old and new version, prepares both in the same way, and puts the
 * prepared objects into the lists of the delta.
 */
import type { TargetConfigs } from '../../config/target.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { type Delta, deltaGroups, listObjects } from '../delta/delta.ts';
import { readDelta } from '../delta/readDelta.ts';
import { joinNamesakes } from './joinNamesakes.ts';

interface Preparing {
  readonly target: TargetConfigs;
  readonly prepare: (model: Model) => Model;
  readonly defaultSchemaName: string | undefined;
}

/** Reads the delta of a delta model, for a writer of alter scripts. Both versions are prepared like any other model. */
export const prepareDelta = (model: Model, { target, prepare, defaultSchemaName }: Preparing): Delta => {
  const delta = joinNamesakes(target, readDelta(model), defaultSchemaName);
  const models = { old: prepare(delta.old), new: prepare(delta.new) };
  const groups = deltaGroups.map((group) => {
    const find = (side: 'old' | 'new') => {
      const prepared = indexById(listObjects(models[side], group));
      // Keeps the order of the delta. An object that preparing has removed, such as a deactivated
      // one, is missing here too.
      return delta[group][side].flatMap(({ id }) => prepared.get(id) ?? []);
    };
    return [group, { old: find('old'), new: find('new') }];
  });
  // The order of the spreads matters: the prepared models and groups have to replace the raw ones
  // from the delta.
  return { ...delta, ...models, ...Object.fromEntries(groups) };
};
