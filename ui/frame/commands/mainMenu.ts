import { displayOptions } from './displayOptions.ts';
import type { MenuTitle } from './menu.ts';

/**
 * What stands where in the main menu. Groups are set apart by a line. A command shows up when a feature has registered
 * it, and only where it works.
 */
export const mainMenu = [
  {
    text: 'MAIN_MENU___FILE',
    groups: [
      ['newModel', 'openModel', 'openRecentModel', 'startNewInstance'],
      ['saveModel', 'saveModelAs', 'toggleAutoSave'],
      ['closeModel', 'exit'],
    ],
  },
  {
    text: 'MAIN_MENU___EDIT',
    groups: [
      ['undo', 'redo'],
      ['cut', 'copy', 'paste', 'duplicate', 'delete', 'rename'],
      ['selectAll'],
      ['find', 'findNext', 'findPrevious', 'replace'],
    ],
  },
  {
    text: 'MAIN_MENU___VIEW',
    groups: [
      ['toggleToolbar', 'toggleObjectBrowser', 'togglePropertiesPane'],
      ['zoomIn', 'zoomOut', 'resetZoom', 'fitToPane', 'toggleGrabber'],
      [{ text: 'MAIN_MENU___DISPLAY_OPTIONS', groups: displayOptions }],
      ['showWelcomePage', 'showNextContext', 'showPreviousContext'],
    ],
  },
  {
    text: 'MAIN_MENU___ACTIONS',
    groups: [
      ['addContainer', 'addEntity', 'addChildEntity', 'addView', 'addRelationship', 'addDiagramView'],
      ['addField', 'insertField', 'appendField'],
      ['addAnnotation', 'addRectangle'],
      ['moveUp', 'moveDown'],
      [
        {
          text: 'MAIN_MENU___ALIGN',
          groups: [
            ['alignLeft', 'alignCenter', 'alignRight'],
            ['alignTop', 'alignMiddle', 'alignBottom'],
          ],
        },
        'distributeHorizontally',
        'distributeVertically',
        'arrange',
      ],
      ['fitAllBoxes', 'fitSelectedBoxes'],
    ],
  },
  {
    text: 'MAIN_MENU___TOOLS',
    groups: [
      ['verifyModel'],
      ['openPluginManager', 'checkForPluginUpdates', 'showPluginDirectory'],
      ['chooseConnecting', 'chooseAlternativeConnecting'],
      ['openOptions'],
    ],
  },
  { text: 'MAIN_MENU___HELP', groups: [['openDocumentation'], ['showLogs'], ['showAbout']] },
] as const satisfies readonly MenuTitle[];
