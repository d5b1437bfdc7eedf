/*
 * Folds and unfolds rows of the tree by replacing the list of collapsed keys in the window's
 * state. The commands work out a set of keys from the selection or from the whole tree and hand it
 * to expandRows or collapseRows, which merge it with the present list. The two checks beside them
 * ask the same helpers, so a command is offered on the same rows it would act on.
 */
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { getSelectedWords, isRowSelected } from './rowSelection.ts';
import { getCollapsedKeys, getCollapsibleKeys } from './rows/collapsing.ts';
import { collapsedRowsChanged } from './navigationPane.ts';
import { getAllRows, getCollapsedNodes, isOutgrown } from './shownRows.ts';
import { listRows } from './rows/rowList.ts';
import type { TreeRow } from './rows/treeRow.ts';

/**
 * The keys may include rows that aren't collapsed. If none of them is, the list keeps its length
 * and nothing is dispatched.
 */
export const expandRows = (keys: ReadonlySet<string>): Thunk =>
  function expandRowsAction(dispatch, getState) {
    const before = getCollapsedNodes(getState());
    const collapsed = before.filter((key) => !keys.has(key));
    if (collapsed.length < before.length) dispatch(collapsedRowsChanged(collapsed));
  };

const collapseRows = (keys: readonly string[]): Thunk =>
  function collapseRowsAction(dispatch, getState) {
    // Adds to what is already collapsed; the Set drops keys that were in the list before.
    dispatch(collapsedRowsChanged([...new Set([...getCollapsedNodes(getState()), ...keys])]));
  };

export const toggleNode = (key: string): Thunk =>
  function toggleNodeAction(dispatch, getState) {
    const isCollapsed = getCollapsedKeys(getCollapsedNodes(getState())).has(key);
    dispatch(isCollapsed ? expandRows(new Set([key])) : collapseRows([key]));
  };

/** Shows everything below the selected rows. */
export const expandAll: Thunk = function expandAllAction(dispatch, getState) {
  dispatch(expandRows(new Set(listKeysBelow(getState()))));
};

export const canExpand = (state: WindowState): boolean => {
  const collapsed = getCollapsedKeys(getCollapsedNodes(state));
  return collapsed.size > 0 && listKeysBelow(state).some((key) => collapsed.has(key));
};

/**
 * The selected rows themselves are included, so a selected row that is collapsed opens along with
 * those below it. Keys can repeat when a row and its parent are both selected, which does no harm
 * in a Set or in some.
 */
const listKeysBelow = (state: WindowState): readonly string[] => {
  const rows = listRows(getAllRows(state));
  const selected = getSelectedWords(state.selection);
  const below = rows.flatMap((row, index) => (isRowSelected(row, selected) ? withBelow(rows, row, index) : []));
  return below.map(({ key }) => key);
};

/**
 * Relies on rows being listed with everything below a row right after it. A row at index 4 with
 * size 3 gives slice(4, 8), that is rows 4 to 7.
 */
const withBelow = (rows: readonly TreeRow[], { size }: TreeRow, index: number): readonly TreeRow[] =>
  rows.slice(index, index + size + 1);

/** Hides what is below the selected rows. */
export const collapseAll: Thunk = function collapseAllAction(dispatch, getState) {
  dispatch(collapseRows(listSelectedParents(getState())));
};

/**
 * One open parent in the selection is enough, even if the others are collapsed already.
 */
export const canCollapse = (state: WindowState): boolean => {
  const collapsed = getCollapsedKeys(getCollapsedNodes(state));
  return listSelectedParents(state).some((key) => !collapsed.has(key));
};

/**
 * Rows of size 0 have nothing below them to hide, so they are left out.
 */
const listSelectedParents = (state: WindowState): readonly string[] => {
  const selected = getSelectedWords(state.selection);
  const rows = listRows(getAllRows(state)).filter((row) => row.size > 0 && isRowSelected(row, selected));
  return rows.map(({ key }) => key);
};

export const expandTree: Thunk = function expandTreeAction(dispatch, getState) {
  dispatch(expandRows(new Set(getCollapsedNodes(getState()))));
};

/** A model that grows row by row doesn't fold under the hands of whoever draws it. */
export const keepOpen = (before: WindowState): Thunk =>
  function keepOpenAction(dispatch, getState) {
    const state = getState();
    // Undefined means that no list has been set yet. Any list, even an empty one, is a choice that
    // must stay, and so must the rows during a search.
    const isUntouched = state.navigationPane.collapsedNodes === undefined && state.navigationPane.search.text === '';
    // Another model can have a very different number of rows, which would look like growth.
    const isSameModel = state.mainModel.id === before.mainModel.id;
    if (isUntouched && isSameModel && isOutgrown(getAllRows(before), getAllRows(state)))
      dispatch(collapsedRowsChanged([]));
  };

/** Only tables and such stay in sight, with what gathers them. */
export const collapseTree: Thunk = function collapseTreeAction(dispatch, getState) {
  dispatch(collapseRows(getCollapsibleKeys(getAllRows(getState()))));
};
