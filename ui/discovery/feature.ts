/*
 * Offers discovery in two places, as a command in the tools menu and as a step of an import, both
 * depending on the same feature of the target. The code behind them is loaded on first use, so
 * registering the feature costs little.
 */
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isModelOpen } from '../frame/activity.ts';
import type { Feature } from '../frame/feature.ts';
import { addToHook } from '../frame/hook.ts';
import { readOnlyModes } from '../frame/readOnlyMode.ts';
import { importSteps } from '../importing/hooks.ts';
import { getTarget } from '../store/targets.ts';

const isOffered = (target: TargetConfigs): boolean => checkFeature(target, 'discoverRelationships');

export const discoveryFeature: Feature = {
  commands: {
    discoverRelationships: {
      text: 'MAIN_MENU___DISCOVER_RELATIONSHIPS',
      isVisible: (state) => isModelOpen(state) && isOffered(getTarget(state)),
      // A model with a missing or an empty list of collections leaves the command visible but
      // disabled.
      isEnabled: ({ mainModel }) => Boolean(mainModel.collections?.length),
      readOnly: readOnlyModes,
      run: async function loadDiscoveryAction(dispatch) {
        await dispatch((await import('./discoverRelationships.ts')).discoverRelationships);
      },
    },
  },
  menus: { '+modelTools': ['discoverRelationships'] },
  hooks: [
    addToHook(importSteps, {
      name: 'discoverRelationships',
      text: 'MODAL_WINDOW___DISCOVER_RELATIONSHIPS',
      isOffered,
      run: (imported) =>
        async function loadDiscoveryAction(dispatch) {
          // Unlike the command's thunk, this one is made for the import at hand, and its result
          // goes back to the import.
          return dispatch((await import('./discoverRelationships.ts')).discoverInImport(imported));
        },
    }),
  ],
};
