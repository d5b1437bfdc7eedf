import type { SyntheticEvent } from 'react';
import { getRowAt, type RowList } from './rows/rowList.ts';
import type { TreeRow } from './rows/treeRow.ts';

export interface RowOfEvent {
  readonly row: TreeRow;
  readonly index: number;
  readonly element: HTMLElement;
}

/** The row on which something happened. */
export const findRowOfEvent = (rows: RowList, { target }: SyntheticEvent): RowOfEvent | undefined => {
  const element = target instanceof Element ? target.closest<HTMLElement>('[data-index]') : null;
  const index = Number(element?.dataset['index']);
  const row = getRowAt(rows, index);

  return element && row ? { row, index, element } : undefined;
};
