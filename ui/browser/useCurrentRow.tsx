import {
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type FocusEvent,
} from 'react';
import { useWindowState, useWindowStore } from '../frame/hooks.tsx';
import { getRowAt, locateRow, type RowList } from './rows/rowList.ts';
import { findSelectedRow, getSelectedWords, isRowSelected } from './rowSelection.ts';
import { getCurrentMatch, getMatch } from './shownRows.ts';
import type { RowWindow } from './useRowWindow.tsx';

export interface CurrentRow {
  readonly index: number;
  /** Moves the keyboard to a row and brings it into sight. */
  readonly go: (index: number) => void;
  readonly followFocus: (event: FocusEvent) => void;
  readonly forgetFocus: () => void;
}

/** The row that the keyboard is on. It goes along with what is selected, here or elsewhere in the window. */
export const useCurrentRow = (
  rows: RowList,
  { scroller, showRow }: RowWindow,
  folds: ReadonlySet<string>,
): CurrentRow => {
  const selection = useWindowState((state) => state.selection);
  const search = useWindowState(({ navigationPane }) => navigationPane.search);
  const isSearching = search.text.trim() !== '';
  const { getState } = useWindowStore();
  // Set here, since the focus may come to a row before an effect could set it.
  const [place, setPlace] = useState(() => {
    const selected = Math.max(0, findSelectedRow(rows, selection));
    return { key: getRowAt(rows, selected)?.key ?? '', index: selected };
  });
  const index = useMemo(() => locateRow(rows, place), [rows, place]);
  const takesFocus = useRef(false);
  const focusedRow = useRef<Element>(undefined);

  const rescueFocus = useCallback((): void => {
    // Several frames may ask for one deletion: the row that has got the focus meanwhile stays known.
    if (!focusedRow.current?.isConnected) focusedRow.current = undefined;
    if (document.activeElement !== document.body) return;
    scroller.current?.querySelector<HTMLElement>('[tabindex="0"]')?.focus({ preventScroll: true });
  }, [scroller]);
  /**
   * Moves the focus to the selected row. After an undo, for example, it would still be on one that isn't selected any
   * more.
   */
  const focusSelectedRow = (): void => {
    if (!document.activeElement?.matches('[data-index]') || !scroller.current?.contains(document.activeElement)) return;
    scroller.current.querySelector<HTMLElement>('[tabindex="0"]')?.focus({ preventScroll: true });
  };
  const stayAt = (next: number): void => {
    const key = getRowAt(rows, next)?.key ?? '';
    setPlace((before) => (before.key === key && before.index === next ? before : { key, index: next }));
  };
  const showSelected = useEffectEvent(() => {
    const { path, objectBrowser } = selection.selectedObject;
    // Where nothing is selected any more, as after a deletion, the person is still at this place.
    if (path.length === 0 && !objectBrowser) return;
    const [fold] = folds;
    const current = getRowAt(rows, index);
    // After a row was added to the selected ones, the keyboard goes on from that row.
    const isAmongSeveral =
      selection.selectedObjects.length > 1 && current && isRowSelected(current, getSelectedWords(selection));
    const shown = isAmongSeveral ? index : findSelectedRow(rows, selection);
    const selected = shown < 0 && fold ? locateRow(rows, { key: fold, index }) : shown;
    if (selected < 0) return;
    stayAt(selected);
    showRow(selected);
    if (selection.selectedObjects.length === 0) requestAnimationFrame(focusSelectedRow);
  });
  // Only a new selection moves the list. When a row is collapsed or the model is edited, the list stays where it is.
  useLayoutEffect(() => showSelected(), [selection, isSearching]);
  const showFound = useEffectEvent(() => {
    const match = getMatch(getState(), getCurrentMatch(getState()));
    if (match) showRow(locateRow(rows, { key: match.key, index: 0 }));
  });
  useLayoutEffect(() => showFound(), [search]);
  useLayoutEffect(() => {
    // What is selected in place of a deleted row is known a moment later.
    if (focusedRow.current?.isConnected === false) requestAnimationFrame(rescueFocus);
    if (!takesFocus.current) return;
    takesFocus.current = false;
    scroller.current?.querySelector<HTMLElement>(`[data-index="${index}"]`)?.focus({ preventScroll: true });
  });

  // In a model that was just opened, or when the former row is gone, the keyboard begins here.
  const modelId = useWindowState(({ mainModel }) => mainModel.id);
  useEffect(() => {
    const frame = requestAnimationFrame(rescueFocus);
    return () => cancelAnimationFrame(frame);
  }, [modelId, rescueFocus]);

  return {
    index,
    go: (next) => {
      takesFocus.current = true;
      // Set even if it is the current row already, for the focus may have been in the row's name.
      setPlace({ key: getRowAt(rows, next)?.key ?? '', index: next });
      showRow(next);
    },
    followFocus: ({ target }) => {
      const focused = Number((target as HTMLElement).dataset['index']);
      if (Number.isNaN(focused)) return;
      focusedRow.current = target;
      stayAt(focused);
    },
    forgetFocus: () => {
      const row = focusedRow.current;
      // A row that was deleted also loses the focus: the next one gets it then, also where a dialog has asked before.
      queueMicrotask(() => {
        const isAsked = document.activeElement?.closest('dialog');
        if (row?.isConnected && focusedRow.current === row && !isAsked) focusedRow.current = undefined;
      });
    },
  };
};
