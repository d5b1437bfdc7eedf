import { useWindowStore } from '../frame/hooks.tsx';
import { useNameOffer } from '../frame/panes/useNameOffer.tsx';
import { rowNameEdited } from './navigationPane.ts';
import { canBeRenamed } from './rowActions.ts';
import { getRowAt } from './rows/rowList.ts';
import { findSelectedRow } from './rowSelection.ts';
import { getShownRows } from './shownRows.ts';
import type { RowWindow } from './useRowWindow.tsx';

/** A new item is named in the tree in which it was added, as long as the properties pane is hidden. */
export const useRowNameOffer = ({ scroller }: RowWindow): void => {
  const { dispatch, getState } = useWindowStore();
  useNameOffer(() => {
    const rows = getShownRows(getState());
    const row = getRowAt(rows, findSelectedRow(rows, getState().selection));
    if (!row || !scroller.current?.contains(document.activeElement)) return false;

    if (canBeRenamed(getState(), row.selection)) dispatch(rowNameEdited(row.key));
    return true;
  });
};
