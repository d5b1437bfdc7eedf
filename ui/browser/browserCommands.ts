/*
 * Ties the object browser's menu entries and shortcuts to conditions on the window state and to
 * the actions they run. An entry shows while a model is open, and needs a shown model or something
 * stricter to be enabled. The three search entries go through the same request and differ in the
 * mode they dispatch, while stepping between matches depends on the findings in the state.
 */
import { isModelOpen, isModelShown } from '../frame/activity.ts';
import type { Command, Commands } from '../frame/commands/commands.ts';
import { readOnlyModes } from '../frame/readOnlyMode.ts';
import type { WindowState } from '../store/state.ts';
import { findNext, findPrevious } from './find/findActions.ts';
import { findRequested, type FindMode } from './navigationPane.ts';
import { getCurrentMatch, getFindings } from './shownRows.ts';
import { hasLineage, showLineageModal } from './whereUsed/whereUsed.ts';

const request = (findMode: FindMode): Command['run'] =>
  function requestFindAction(dispatch) {
    dispatch(findRequested(findMode));
  };

/**
 * Gives 0 when the model is not shown or there are no findings, so the comparisons below get a
 * number.
 */
const countMatches = (state: WindowState): number =>
  (isModelShown(state) && getFindings(state)?.exactMatchedItems.length) || 0;

/** What the object browser adds to the menus. */
export const browserCommands: Commands = {
  find: {
    text: 'MAIN_MENU___FIND',
    shortcut: 'Ctrl+F',
    isVisible: isModelOpen,
    isEnabled: isModelShown,
    run: request('find'),
  },
  replace: {
    text: 'OBJECT___BROWSER_TAB_REPLACE',
    readOnly: readOnlyModes,
    shortcut: 'Ctrl+H',
    isVisible: isModelOpen,
    isEnabled: isModelShown,
    run: request('replace'),
  },
  findInFiles: {
    text: 'MAIN_MENU___FIND_IN_FILES',
    shortcut: 'Ctrl+Shift+F',
    isVisible: isModelOpen,
    isEnabled: isModelShown,
    run: request('files'),
  },
  showLineageModal: {
    text: 'CONTEXT_MENU___LINEAGE',
    isVisible: isModelOpen,
    isEnabled: (state) => isModelShown(state) && hasLineage(state),
    run: showLineageModal,
  },
  findNext: {
    text: 'MAIN_MENU___FIND_NEXT',
    shortcut: 'F3',
    isVisible: isModelOpen,
    // The match index is taken as zero-based: with 3 matches and index 2, 2 + 1 < 3 is false, so
    // stepping ends at the last match.
    isEnabled: (state) => getCurrentMatch(state) + 1 < countMatches(state),
    run: findNext,
  },
  findPrevious: {
    text: 'MAIN_MENU___FIND_PREVIOUS',
    shortcut: 'Shift+F3',
    isVisible: isModelOpen,
    isEnabled: (state) => countMatches(state) > 0 && getCurrentMatch(state) > 0,
    run: findPrevious,
  },
};
