/*
 * Connects the options to the window: a command opens the dialog, a hook fits the diagram to the
 * shown names after a model is shown, and start keeps the store in step with the saved settings.
 */
import type { Feature } from '../frame/feature.ts';
import { isEqual } from '../../common/records.ts';
import { changeNamingConventionTarget } from '../editing/names/namingConvention.ts';
import { fitToShownNames } from '../editing/names/shownNames.ts';
import { reportLostSettings } from '../frame/errors/reportLostSettings.ts';
import { addToHook } from '../frame/hook.ts';
import { modelShown } from '../lifecycle/hooks.ts';
import { isModelOpen } from '../frame/activity.ts';
import { watchSettings } from '../store/savedSettings.ts';
import { restoreTargetOptions } from '../store/targetOptions.ts';
import { openOptions } from '../frame/optionsDialog.ts';

export const optionsFeature: Feature = {
  commands: { openOptions: { text: 'MAIN_MENU___OPTIONS', run: openOptions() } },
  hooks: [addToHook(modelShown, () => fitToShownNames)],
  start: ({ host, store }) => {
    const { dispatch, getState } = store;
    // Unsubscribes before it reports, because the report may itself change the store and would
    // otherwise start another one.
    const stop = store.subscribe(() => {
      const { error } = getState().settingsFailure;
      if (!error) return;
      stop();
      void dispatch(reportLostSettings(error));
    });
    watchSettings(host.main, (settings) => {
      // Has to be taken before the dispatch: comparing with it afterwards tells a real change from
      // an echo.
      const before = getState().targetOptions;
      dispatch(restoreTargetOptions(settings));
      // A window is told of its own changes, too.
      if (isModelOpen(getState()) && !isEqual(getState().targetOptions, before))
        void dispatch(changeNamingConventionTarget);
    });
  },
};
