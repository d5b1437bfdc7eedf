/*
 * Offers printing as a command with a shortcut and an entry in the publish menu, visible while
 * isModelShown holds; it opens the print dialog.
 */
import { isModelShown } from '../frame/activity.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import type { Feature } from '../frame/feature.ts';
import { printDialog } from './printSettings.ts';

export const printingFeature: Feature = {
  commands: {
    printDiagram: {
      text: 'MAIN_MENU___PRINT_DIAGRAM',
      shortcut: 'Ctrl+P',
      isVisible: isModelShown,
      run: openDialog(printDialog, undefined),
    },
  },
  menus: { '+publish': ['printDiagram'] },
};
