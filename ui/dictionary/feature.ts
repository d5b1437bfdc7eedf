/*
 * Offers two commands, publishing the open model to a dictionary and reading from one, and puts
 * each into its menu.
 */
import { isModelOpen } from '../frame/activity.ts';
import type { Feature } from '../frame/feature.ts';
import { readOnlyModes } from '../frame/readOnlyMode.ts';
import { readDictionary } from './readDictionary.ts';

export const dictionaryFeature: Feature = {
  commands: {
    publishToDictionary: {
      text: 'MAIN_MENU___COLLIBRA_DATA_DICTIONARY',
      isVisible: isModelOpen,
      readOnly: readOnlyModes,
      // The module is imported when the command runs, so what it alone needs isn't loaded together
      // with the feature.
      run: async function publishToDictionaryAction(dispatch) {
        await dispatch((await import('./publishFromMenu.ts')).publishFromMenu);
      },
    },
    reverseFromDictionary: {
      text: 'MAIN_MENU___COLLIBRA_DATA_DICTIONARY',
      readOnly: readOnlyModes,
      run: readDictionary,
    },
  },
  menus: { '+export': ['publishToDictionary'], '+readInstances': ['reverseFromDictionary'] },
};
