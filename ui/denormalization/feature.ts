/*
 * Offers denormalization as a command in the menu of model tools. It is visible with an open model
 * whose target allows it, and enabled once there is a relationship.
 */
import { canDenormalize } from '../../modelling/denormalization/embeddings.ts';
import { isModelOpen } from '../frame/activity.ts';
import type { Feature } from '../frame/feature.ts';
import { readOnlyModes } from '../frame/readOnlyMode.ts';
import { getTarget } from '../store/targets.ts';

export const denormalizationFeature: Feature = {
  commands: {
    suggestDenormalization: {
      text: 'MAIN_MENU___SUGGEST_DENORMALIZATION',
      isVisible: (state) => isModelOpen(state) && canDenormalize(getTarget(state)),
      isEnabled: ({ mainModel }) => Boolean(mainModel.relationships?.length),
      readOnly: readOnlyModes,
      // Imported when run, so the code behind it isn't loaded until it is wanted.
      run: async function loadDenormalizationAction(dispatch) {
        await dispatch((await import('./suggestDenormalization.ts')).onDenormalizationItem);
      },
    },
  },
  menus: { '+modelTools': ['suggestDenormalization'] },
};
