import { builtInRegistry, setConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import type { WindowServices } from '../../ui/store/services.ts';
import { createWindowStore } from '../../ui/store/store.ts';
import { exampleTarget } from '../examplePlugin.ts';
import { classesTarget, resourcesTarget } from '../nestingPlugins.ts';
import { graphTarget, shardedTarget } from '../unusualTargets.ts';
import { createChance, createPicker, listSeeds, NothingToPick } from './chance.ts';
import { randomEdits } from './randomEdits.ts';

export const targetsOfRandomModels = [exampleTarget, shardedTarget, graphTarget, classesTarget, resourcesTarget].reduce(
  setConfigsByTarget,
  builtInRegistry,
);

/** Lists this number of seeds for each target, unless more were requested. */
export const listRandomCases = (usualCount: number) =>
  [...targetsOfRandomModels.values()].flatMap((target) =>
    listSeeds(usualCount).map((seed) => ({ link: target.target.link, target, seed })),
  );

/** Whether an edit brings content from other models. */
const isForeign = (name: string): boolean => /another|other file|polyglot|normalized|derive|stand for/.test(name);

/** Without names that stand twice, since other models and formats find items by their names. */
export const editsWithinModel: readonly string[] = Object.keys(randomEdits).filter(
  (name) => !isForeign(name) && name !== 'let siblings share a name',
);

/** The first edits, without which most others would find nothing to change. */
export const beginning = [
  'add a container',
  'add an entity',
  'add an entity',
  ...Array<string>(8).fill('add from the menu'),
];

interface RandomEditing {
  readonly target: TargetConfigs;
  readonly pick: ReturnType<typeof createPicker>;
  /** The names of the edits to use, from `randomEdits`. */
  readonly names?: readonly string[];
  readonly steps?: number;
}

export const createRandomModel = ({ target, ...editing }: RandomEditing): Model =>
  editRandomly(getEmptyModel(target), { target, ...editing }, beginning);

export const editRandomly = (
  model: Model,
  { target, pick, names = Object.keys(randomEdits), steps = 80 }: RandomEditing,
  first: readonly string[] = [],
): Model => {
  const preloadedState = { targets: targetsOfRandomModels, mainModel: model, layout: emptyLayout };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState });
  for (let step = 0; step < steps; step += 1) {
    try {
      dispatch(randomEdits[first[step] ?? pick(names)]!(createChance(target, getState().mainModel, pick)));
    } catch (error) {
      if (!(error instanceof NothingToPick)) throw error;
    }
  }
  return getState().mainModel;
};
