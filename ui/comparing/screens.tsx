/*
 * Plugs comparing into the frame: each dialog description is paired with the component that draws
 * it, and the welcome page gets one task. The task names its command by id and its title and
 * description by text key, so no comparing logic runs here.
 */
import gitCompare from 'lucide-static/icons/git-compare.svg?raw';
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { chooseModelsDialog } from './chooseModelsDialog.ts';
import { ChooseModelsDialog } from './ChooseModelsDialog.tsx';
import { ComparisonWindow } from './ComparisonWindow.tsx';
import { comparisonDialog } from './comparisonDialog.ts';

export const screens: Screens = {
  dialogs: [dialogView(comparisonDialog, ComparisonWindow), dialogView(chooseModelsDialog, ChooseModelsDialog)],
  welcomeTasks: [
    {
      command: 'advancedCompareModels',
      order: 30,
      icon: { drawing: gitCompare },
      title: 'WELCOME_PAGE___COMPARE_AND_MERGE_MODELS',
      description: 'WELCOME_PAGE___COMPARE_AND_MERGE_MODELS_DESCRIPTION',
    },
  ],
};
