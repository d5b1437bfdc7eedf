/*
 * Offers the command that verifies the data model while a model is open, and loads the code for it
 * on the first run.
 */
import { isModelOpen } from '../frame/activity.ts';
import type { Feature } from '../frame/feature.ts';

export const verificationFeature: Feature = {
  commands: {
    verifyModel: {
      text: 'MAIN_MENU___VERIFY_DATA_MODEL',
      isVisible: isModelOpen,
      run: async function verifyModelAction(dispatch) {
        await dispatch((await import('./verifyDataModel.ts')).verifyDataModel);
      },
    },
  },
};
