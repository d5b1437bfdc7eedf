/*
 * A table from command id to its text key, functions of the window state that tell whether it
 * shows, is enabled or is ticked, and the `run` that does the work. These functions read only the
 * state they are given, so they can be asked again after any change. The two pane toggles come
 * from one helper, the others are written out, and the changes themselves are left to imported
 * actions.
 */
import { withShownNames } from '../editing/names/shownNames.ts';
import { readOnlyModes } from '../frame/readOnlyMode.ts';
import { redo, undo } from '../store/history.ts';
import {
  changeContext,
  getActivities,
  getActivity,
  isModelOpen,
  isModelShown,
  showActivity,
} from '../frame/activity.ts';
import { isPaneShown, togglePane, toggleToolbar, type SidePane } from '../frame/panes/panes.ts';
import type { CommandId } from '../frame/commands/commandId.ts';
import type { Command } from '../frame/commands/commands.ts';

/**
 * `togglePane(pane)` is called once, while the table is built, and its result becomes `run`; the
 * tick is worked out from the state each time it is asked.
 */
const paneToggle = (pane: SidePane, text: Command['text']): Command => ({
  text,
  isVisible: isModelOpen,
  isEnabled: isModelShown,
  isTicked: ({ panes }) => isPaneShown(panes, pane),
  run: togglePane(pane),
});

/** What the window itself can do, whatever features it has. */
export const windowCommands: Partial<Record<CommandId, Command>> = {
  undo: {
    text: 'MAIN_MENU___UNDO',
    isStep: true,
    readOnly: readOnlyModes,
    shortcut: 'Ctrl+Z',
    isVisible: isModelOpen,
    isEnabled: (state) => isModelShown(state) && state.history.undoable.length > 0,
    run: withShownNames(undo),
  },
  redo: {
    isStep: true,
    text: 'MAIN_MENU___REDO',
    readOnly: readOnlyModes,
    shortcut: 'Ctrl+Y',
    otherShortcut: 'Ctrl+Shift+Z',
    isVisible: isModelOpen,
    isEnabled: (state) => isModelShown(state) && state.history.redoable.length > 0,
    run: withShownNames(redo),
  },
  toggleToolbar: {
    text: 'MAIN_MENU___TOOLBAR',
    isVisible: isModelOpen,
    isEnabled: isModelShown,
    isTicked: ({ panes }) => panes.isToolbarVisible,
    run: toggleToolbar,
  },
  toggleObjectBrowser: paneToggle('objectBrowser', 'MAIN_MENU___OBJECT_BROWSER'),
  togglePropertiesPane: paneToggle('propertiesPane', 'MAIN_MENU___PROPERTIES_PANE'),
  showWelcomePage: {
    text: 'MAIN_MENU___WELCOME_PAGE',
    isEnabled: (state) => getActivity(state) !== 'welcomePage',
    run: showActivity('welcomePage'),
  },
  showNextContext: {
    text: 'MAIN_MENU___GO_TO_NEXT_CONTEXT',
    // There must be somewhere to go: one activity gives `1 > 1`, which disables the command, and
    // two enable it.
    isEnabled: (state) => getActivities(state).length > 1,
    run: changeContext('next'),
  },
  showPreviousContext: {
    text: 'MAIN_MENU___GO_TO_PREVIOUS_CONTEXT',
    isEnabled: (state) => getActivities(state).length > 1,
    run: changeContext('previous'),
  },
};
