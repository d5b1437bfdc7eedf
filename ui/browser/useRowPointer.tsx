/*
 * Turns mouse events on rows into store actions: a click folds or selects, a double-click opens
 * the tab, and a right-click opens the context menu. Each handler finds its row from the event
 * with `findShownRow` instead of being bound to one row. Clicks and double-clicks both open pages
 * through `show`, which does nothing for a page that `findPage` doesn't find.
 */
import type { MouseEvent } from 'react';
import { isSelectionInSight } from '../frame/commands/selectionInSight.ts';
import { useWindowStore } from '../frame/hooks.tsx';
import { contextMenuOpened } from '../frame/menus/contextMenu.ts';
import { findPage } from '../frame/places.tsx';
import { toggleNode } from './collapseActions.ts';
import { getPageOfRow, getTabOfRow, selectRow, showPage, type RowPage } from './rowActions.ts';
import { findShownRow } from './rowOfEvent.tsx';
import { getSelectedWords, isRowSelected } from './rowSelection.ts';

/** What clicks on rows do. */
export const useRowPointer = () => {
  const { dispatch, getState } = useWindowStore();
  const show = (page: RowPage | undefined): void => {
    if (page && findPage(page.page)) dispatch(showPage(page));
  };

  return {
    onClick: (event: MouseEvent) => {
      const { row } = findShownRow(getState(), event) ?? {};
      if (!row || isInNameInput(event)) return;
      // Where there is nothing to open, the dot belongs to the name.
      if (row.size > 0 && (event.target as Element).closest('.tree-toggle')) {
        // Folding leaves the selection as it is.
        dispatch(toggleNode(row.key));
        return;
      }
      if (!row.selection) return;

      const mode = event.shiftKey ? 'range' : event.ctrlKey || event.metaKey ? 'toggle' : 'one';
      dispatch(selectRow(row.selection, mode));
      // The state is read anew, as the row is selected by now. With a key held, the page in front
      // stays.
      if (mode === 'one') show(getPageOfRow(getState(), row.selection));
    },
    // The browser sends the single clicks first, so selecting is already done here.
    onDoubleClick: (event: MouseEvent) => {
      const { row } = findShownRow(getState(), event) ?? {};
      const isOnName = !(event.target as Element).closest('.tree-toggle, input, select');
      if (row?.selection && isOnName) show(getTabOfRow(getState(), row.selection));
    },
    onContextMenu: (event: MouseEvent) => {
      const { row } = findShownRow(getState(), event) ?? {};
      if (isInNameInput(event)) return;
      // Also on a heading, where no menu follows; in a name's input the browser's own menu stays.
      event.preventDefault();
      if (!row?.selection) return;

      // Several things that are selected together stay so: the menu is for all of them, if all can be seen.
      if (!isSelectionInSight() || !isRowSelected(row, getSelectedWords(getState().selection)))
        dispatch(selectRow(row.selection));
      const { category } = row.selection;
      dispatch(contextMenuOpened({ x: event.clientX, y: event.clientY, category, editedRow: row.key }));
    },
  };
};

const isInNameInput = ({ target }: { readonly target: EventTarget }): boolean =>
  target instanceof Element && target.closest('input, select') !== null;
