import { builtInRegistry, getConfigsByTarget, type TargetRegistry } from '../../config/registry/targetRegistry.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { createSlice } from './slice.ts';
import type { WindowState } from './state.ts';

/** The targets that this window knows. Their configurations are data that nothing changes, and no part of a model. */
export const targets = createSlice(builtInRegistry, {
  targetsChanged: (_, registry: TargetRegistry) => registry,
});

export const { targetsChanged } = targets.actions;

/** What the target of the open model is like. A model whose target isn't known can't be opened. */
export const getTarget = ({
  targets: registry,
  mainModel,
}: Pick<WindowState, 'targets' | 'mainModel'>): TargetConfigs => {
  const target = getConfigsByTarget(registry, mainModel.appTarget);
  if (!target) throw new Error(`No configuration of the target "${mainModel.appTarget}"`);

  return target;
};
