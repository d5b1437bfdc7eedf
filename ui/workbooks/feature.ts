/*
 * Offers the export command in the export menu and imports the action behind it when the command
 * runs.
 */
import { checkFeature } from '../../config/features/features.ts';
import { isModelOpen } from '../frame/activity.ts';
import type { Feature } from '../frame/feature.ts';
import { getTarget } from '../store/targets.ts';

export const workbooksFeature: Feature = {
  commands: {
    exportToExcel: {
      text: 'MAIN_MENU___EXPORT_TO_EXCEL',
      // The target is looked up only after a model is known to be open.
      isVisible: (state) => isModelOpen(state) && checkFeature(getTarget(state), 'enableForwardEngineering.excel'),
      run: async function exportToExcelAction(dispatch) {
        await dispatch((await import('./exportFromMenu.ts')).exportFromMenu);
      },
    },
  },
  menus: { '+export': ['exportToExcel'] },
};
