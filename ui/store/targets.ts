import { polyglotTarget } from '../../config/builtInTargets.ts';
import { builtInRegistry, getConfigsByTarget, type TargetRegistry } from '../../config/registry/targetRegistry.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { createSlice } from './slice.ts';
import type { WindowState } from './state.ts';

declare module './state.ts' {
  interface WindowState {
    readonly targets: TargetRegistry;
  }
}

/** The targets that this window knows. Their configurations are data that nothing changes, and no part of a model. */
const targets = createSlice('targets', builtInRegistry, {
  targetsChanged: (_, registry: TargetRegistry) => registry,
});

export const { targetsChanged } = targets.actions;

type State = Pick<WindowState, 'targets' | 'mainModel'>;

/** What the target of the open model is like; nothing while none is open. `getTargetText` takes it either way. */
export const findTarget = ({ targets: registry, mainModel }: State): TargetConfigs | undefined =>
  getConfigsByTarget(registry, mainModel.appTarget);

/** The target of the open model, which is always known: a model without a known target can't be opened. */
export const getTarget = (state: State): TargetConfigs => {
  const target = findTarget(state);
  if (!target) throw new Error(`No configuration of the target "${state.mainModel.appTarget}"`);

  return target;
};

/** The polyglot target, with the types and properties that the person has added to it. */
export const getPolyglotTarget = ({ targets: registry }: Pick<WindowState, 'targets'>): TargetConfigs =>
  getConfigsByTarget(registry, polyglotTarget.target.link) ?? polyglotTarget;
