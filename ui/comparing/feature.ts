/*
 * Registers comparing with the rest of the window: two commands with their menu entry, and hooks
 * for updates, merged versions, unsaved work and the start. The modules that do the work are
 * imported when a command or hook runs, so they cost nothing before. Only what tells of unsaved
 * decisions is imported at once, because mayBeThere answers without waiting.
 */
import type { Feature } from '../frame/feature.ts';
import { addToHook } from '../frame/hook.ts';
import { keptWork, unsavedWork, versionsMerged, windowStarted } from '../lifecycle/hooks.ts';
import { updateShown } from '../lifecycle/linked/reviewUpdate.ts';
import { hasUnsavedDecisions, keptDecisions } from './unsavedDecisions.ts';

export const comparingFeature: Feature = {
  commands: {
    compareModels: {
      text: 'MAIN_MENU___COMPARE_MODELS',
      run: async function loadLineComparisonAction(dispatch) {
        // Both commands share chooseAndCompare and differ only in the argument, here `lines`,
        // below `models`.
        await dispatch((await import('./chooseModels.ts')).chooseAndCompare('lines'));
      },
    },
    advancedCompareModels: {
      text: 'MAIN_MENU___ADVANCED_COMPARE_MODELS',
      run: async function loadModelComparisonAction(dispatch) {
        await dispatch((await import('./chooseModels.ts')).chooseAndCompare('models'));
      },
    },
  },
  hooks: [
    addToHook(
      updateShown,
      (update) =>
        async function loadImpactAction(dispatch) {
          return dispatch((await import('./showImpact.ts')).showImpact(update));
        },
    ),
    addToHook(
      versionsMerged,
      (versions) =>
        async function loadVersionsAction(dispatch) {
          return dispatch((await import('./mergeVersions.ts')).mergeVersions(versions));
        },
    ),
    addToHook(unsavedWork, {
      goesWith: 'window',
      // While decisions are being written, the window stays as well.
      mayBeThere: (state) => hasUnsavedDecisions(state) || state.comparing.isSaving === true,
      mayClose: async function mayCloseComparisonAction(dispatch) {
        // `mayClose` is dispatched as it is, without a call: it is itself the action, and its
        // result is passed back to the hook.
        return dispatch((await import('./saveDecisions.ts')).mayClose);
      },
    }),
    addToHook(keptWork, keptDecisions),
    addToHook(windowStarted, async function compareAtStartAction(dispatch, _getState, { host }) {
      const { modelsToCompare } = host.start;
      // Without models given at the start, nothing is imported.
      if (modelsToCompare) await dispatch((await import('./compareFiles.ts')).compareFiles(modelsToCompare));
    }),
  ],
  menus: { '+compare': ['compareModels', 'advancedCompareModels'] },
};
