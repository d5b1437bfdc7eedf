/*
 * Leads from a browser event back to the tree row it happened on: the nearest element with a
 * data-index gives the index, and the list of rows gives the row.
 */
import type { SyntheticEvent } from 'react';
import type { WindowState } from '../store/state.ts';
import { getRowAt, type RowList } from './rows/rowList.ts';
import type { TreeRow } from './rows/treeRow.ts';
import { getShownRow, getShownRows } from './shownRows.ts';

export interface RowOfEvent {
  readonly row: TreeRow;
  readonly index: number;
  readonly element: HTMLElement;
}

/** The row on which something happened. */
export const findRowOfEvent = (rows: RowList, { target }: SyntheticEvent): RowOfEvent | undefined => {
  const element = target instanceof Element ? target.closest<HTMLElement>('[data-index]') : null;
  // Without such an element this is NaN, which is why the result also depends on the element.
  const index = Number(element?.dataset['index']);
  const row = getRowAt(rows, index);

  return element && row ? { row, index, element } : undefined;
};

/** The same in the tree of the open model. */
export const findShownRow = (state: WindowState, event: SyntheticEvent): RowOfEvent | undefined => {
  const found = findRowOfEvent(getShownRows(state), event);
  // The row is looked up again by its index, while index and element stay those of the event.
  const row = found && getShownRow(state, found.index);
  return row && { ...found, row };
};
