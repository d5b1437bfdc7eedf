/*
 * Registers the command that asks for a naming scope and puts it among the model tools; it is
 * visible only while a model is open.
 */
import { isModelOpen } from '../frame/activity.ts';
import type { Feature } from '../frame/feature.ts';
import { readOnlyModes } from '../frame/readOnlyMode.ts';
import { askToApplyNaming } from './askToApplyNaming.ts';

export const namingFeature: Feature = {
  commands: {
    applyNamingConventions: {
      text: 'MAIN_MENU___APPLY_NAMING_CONFIGURATION',
      isVisible: isModelOpen,
      readOnly: readOnlyModes,
      run: askToApplyNaming,
    },
  },
  menus: { '+modelTools': ['applyNamingConventions'] },
};
