import type { SyntheticEvent } from 'react';
import type { WindowState } from '../store/state.ts';
import { getRowAt } from './rows/rowList.ts';
import { getShownRows } from './shownRows.ts';
import type { TreeRow } from './rows/treeRow.ts';

export interface RowOfEvent {
  readonly row: TreeRow;
  readonly index: number;
  readonly element: HTMLElement;
}

/** The row on which something happened. */
export const findRowOfEvent = (state: WindowState, { target }: SyntheticEvent): RowOfEvent | undefined => {
  const element = target instanceof Element ? target.closest<HTMLElement>('[data-index]') : null;
  const index = Number(element?.dataset['index']);
  const row = getRowAt(getShownRows(state), index);

  return element && row ? { row, index, element } : undefined;
};
