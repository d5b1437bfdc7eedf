import { createBreather, inSlices } from '../../../common/breathe.ts';
import type { Thunk } from '../../store/store.ts';
import {
  filesSearched,
  findModeChanged,
  matchShown,
  rowNameEdited,
  searchChanged,
  searchFinished,
} from '../navigationPane.ts';
import { canBeRenamed, selectRow } from '../rowActions.ts';
import { getSelectedWords, isRowSelected } from '../rowSelection.ts';
import {
  findMatch,
  getAllRows,
  getCurrentMatch,
  getFindings,
  getMatch,
  getRowReader,
  getSearched,
  isSearchBehind,
} from '../shownRows.ts';
import { rememberFindings, type Searched } from './lastSearches.ts';
import { searchInSlices, type Search } from './search.ts';

/** From so many rows on, a search takes longer than a person notices. */
export const largeTree = 20_000;

/**
 * Searches for something else. A large tree is searched in slices first, and until then shows what it showed.
 * @returns false when it was stopped
 */
export const searchFor = (change: Partial<Search>, signal?: AbortSignal): Thunk<Promise<boolean>> =>
  async function searchForAction(dispatch, getState) {
    const state = getState();
    const { search, findMode } = state.navigationPane;
    const rows = getAllRows(state);
    if (rows.length > largeTree && findMode !== 'files') {
      const breathe = createBreather(signal);
      try {
        const searched: Searched = [rows, getRowReader(state), { ...search, ...change }];
        rememberFindings(searched, await inSlices(searchInSlices(...searched), breathe));
        await breathe();
      } catch (error) {
        if (signal?.aborted) return false;
        throw error;
      }
    }
    dispatch(searchChanged(change));
    return true;
  };

/**
 * Searches on where the tree still shows what was found before the last edits. The match that a person is at stays the
 * one that is counted.
 */
export const finishSearch = (signal?: AbortSignal): Thunk<Promise<void>> =>
  async function finishSearchAction(dispatch, getState) {
    while (isSearchBehind(getState())) {
      const searched = getSearched(getState());
      const findings = await inSlices(searchInSlices(...searched), createBreather(signal));
      const match = getMatch(getState(), getCurrentMatch(getState()))?.key;
      rememberFindings(searched, findings);
      if (isSearchBehind(getState())) continue;
      const place = getFindings(getState())?.exactMatchedItems.findIndex(({ key }) => key === match) ?? -1;
      dispatch(searchFinished(Math.max(0, place)));
    }
  };

/** Goes to a match, counted from the first one. */
export const showMatch = (index: number): Thunk =>
  function showMatchAction(dispatch, getState) {
    const row = getMatch(getState(), index);
    // The last one may just have been replaced.
    if (!row?.selection || findMatch(getState(), index, 1) !== index) return;

    dispatch(matchShown(index));
    dispatch(selectRow(row.selection));
  };

export const findNext: Thunk = function findNextAction(dispatch, getState) {
  dispatch(showMatch(findMatch(getState(), getCurrentMatch(getState()) + 1, 1)));
};

/** The first match is counted as soon as it is found. Enter goes there first, and then on. */
export const findOnward: Thunk = function findOnwardAction(dispatch, getState) {
  const index = getCurrentMatch(getState());
  const row = getMatch(getState(), index);
  dispatch(row && isRowSelected(row, getSelectedWords(getState().selection)) ? findNext : showMatch(index));
};

export const findPrevious: Thunk = function findPreviousAction(dispatch, getState) {
  dispatch(showMatch(findMatch(getState(), getCurrentMatch(getState()) - 1, -1)));
};

/** Lets the person type another name for the match that is counted, whatever was selected before. */
export const renameMatch: Thunk = function renameMatchAction(dispatch, getState) {
  const index = getCurrentMatch(getState());
  const row = getMatch(getState(), index);
  if (!canBeRenamed(getState(), row?.selection)) return;
  dispatch(showMatch(index));
  dispatch(rowNameEdited(row?.key));
};

export const clearSearch: Thunk = function clearSearchAction(dispatch) {
  dispatch(searchChanged({ text: '' }));
  dispatch(filesSearched(undefined));
  dispatch(findModeChanged('find'));
};
