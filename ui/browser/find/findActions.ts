import type { Thunk } from '../../store/store.ts';
import { findModeChanged, matchShown, searchChanged } from '../navigationPane.ts';
import { selectRow } from '../rowActions.ts';
import { getFindings } from '../shownRows.ts';

/** Goes to a match, counted from the first one. */
export const showMatch = (index: number): Thunk =>
  function showMatchAction(dispatch, getState) {
    const row = getFindings(getState())?.exactMatchedItems[index];
    if (!row?.selection) return;

    dispatch(matchShown(index));
    dispatch(selectRow(row.selection));
  };

export const findNext: Thunk = function findNextAction(dispatch, getState) {
  dispatch(showMatch(getState().navigationPane.currentMatch + 1));
};

export const findPrevious: Thunk = function findPreviousAction(dispatch, getState) {
  dispatch(showMatch(getState().navigationPane.currentMatch - 1));
};

export const clearSearch: Thunk = function clearSearchAction(dispatch) {
  dispatch(searchChanged({ text: '' }));
  dispatch(findModeChanged('find'));
};
