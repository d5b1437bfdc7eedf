import type { Thunk } from '../../store/store.ts';
import { filesSearched, findModeChanged, matchShown, searchChanged } from '../navigationPane.ts';
import { selectRow } from '../rowActions.ts';
import { getSelectedWords, isRowSelected } from '../rowSelection.ts';
import { getCurrentMatch, getFindings } from '../shownRows.ts';

/** Goes to a match, counted from the first one. */
export const showMatch = (index: number): Thunk =>
  function showMatchAction(dispatch, getState) {
    const row = getFindings(getState())?.exactMatchedItems[index];
    if (!row?.selection) return;

    dispatch(matchShown(index));
    dispatch(selectRow(row.selection));
  };

export const findNext: Thunk = function findNextAction(dispatch, getState) {
  dispatch(showMatch(getCurrentMatch(getState()) + 1));
};

/** The first match is counted as soon as it is found. Enter goes there first, and then on. */
export const findOnward: Thunk = function findOnwardAction(dispatch, getState) {
  const index = getCurrentMatch(getState());
  const row = getFindings(getState())?.exactMatchedItems[index];
  dispatch(row && isRowSelected(row, getSelectedWords(getState().selection)) ? findNext : showMatch(index));
};

export const findPrevious: Thunk = function findPreviousAction(dispatch, getState) {
  dispatch(showMatch(getCurrentMatch(getState()) - 1));
};

export const clearSearch: Thunk = function clearSearchAction(dispatch) {
  dispatch(searchChanged({ text: '' }));
  dispatch(filesSearched(undefined));
  dispatch(findModeChanged('find'));
};
