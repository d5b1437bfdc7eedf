import { alignments } from './alignments.ts';
import { displayOptions } from './displayOptions.ts';
import type { MenuTitle } from './menu.ts';

/**
 * What stands where in the main menu. Groups are set apart by a line. A command shows up when a feature has registered
 * it, and only where it works. A name with "+" is a slot: there stand the entries that features bring.
 */
export const mainMenu = [
  {
    text: 'MAIN_MENU___FILE',
    groups: [
      ['newModel', 'openModel', 'openFrom', 'openRecentModel', '+open', 'startNewInstance'],
      ['saveModel', 'saveModelAs', 'saveTo', 'checkForRemoteChanges', '+save', 'toggleAutoSave'],
      ['shareModelLink', '+publish'],
      ['closeModel', 'exit'],
    ],
  },
  {
    text: 'MAIN_MENU___EDIT',
    groups: [
      ['undo', 'redo'],
      ['cut', 'copy', 'paste', 'duplicate', 'delete', 'rename'],
      ['selectAll'],
      ['find', 'findNext', 'findPrevious', 'replace', 'findInFiles', 'showLineageModal'],
    ],
  },
  {
    text: 'MAIN_MENU___VIEW',
    groups: [
      ['toggleToolbar', 'toggleObjectBrowser', 'togglePropertiesPane', '+panes'],
      ['zoomIn', 'zoomOut', 'resetZoom', 'fitToPane', 'toggleGrabber'],
      [{ text: 'MAIN_MENU___DISPLAY_OPTIONS', groups: displayOptions }],
      ['showWelcomePage', 'showNextContext', 'showPreviousContext'],
    ],
  },
  {
    text: 'MAIN_MENU___ACTIONS',
    groups: [
      [
        'addContainer',
        'addEntity',
        'addChildEntity',
        'addView',
        'addRelationship',
        'addDiagramView',
        'editDiagramView',
      ],
      ['addField', 'insertField', 'appendField'],
      ['addAnnotation', 'addRectangle'],
      ['moveUp', 'moveDown'],
      [
        {
          text: 'MAIN_MENU___ALIGN',
          groups: alignments,
        },
        'distributeHorizontally',
        'distributeVertically',
        'arrange',
      ],
      ['fitAllBoxes', 'fitSelectedBoxes'],
      ['+actions'],
    ],
  },
  {
    text: 'MAIN_MENU___REPOSITORY',
    groups: [
      ['showRepository', 'openLocalRepository', 'openRecentRepository'],
      ['commitChanges', 'pullCommits', 'pushCommits', 'refreshRepository'],
      ['+reviews'],
      ['+repository', 'openRepositoryOptions', 'openRepositoryDocumentation'],
      ['closeRepository'],
    ],
  },
  {
    text: 'MAIN_MENU___TOOLS',
    groups: [
      [
        { text: 'MAIN_MENU___FORWARD_ENGINEER', groups: [['+writeScripts'], ['+writeDocuments'], ['+export']] },
        { text: 'MAIN_MENU___REVERSE_ENGINEER', groups: [['+readFiles'], ['+readInstances']] },
        { text: 'MAIN_MENU___VODARAVO', groups: [['+polyglot']] },
      ],
      ['+compare'],
      ['+modelTools', 'verifyModel'],
      ['openPluginManager', 'checkForPluginUpdates', 'showPluginDirectory'],
      ['openOptions'],
    ],
  },
  {
    text: 'MAIN_MENU___HELP',
    groups: [
      ['openDocumentation', 'openTutorial', '+help'],
      ['openWebsite', 'openWhatsNew', 'openChangeLog'],
      ['showHealthCheck', 'showLogs', 'downloadLogs'],
      ['resetPrivacyConsent', 'checkForUpdates', 'showAbout'],
    ],
  },
] as const satisfies readonly MenuTitle[];
