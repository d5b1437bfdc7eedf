import { useEffect } from 'react';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { getAllRows, isSearchBehind } from '../shownRows.ts';
import { finishSearch } from './findActions.ts';

/**
 * Finds in slices what an edit has changed, where that takes longer than the edit can wait. No row moves or goes away
 * while a person types its name, or drags something over it.
 */
export const useSearchAfterEdits = (): void => {
  const dispatch = useWindowDispatch();
  const waiting = useWindowState((state) => {
    const { editedRow, draggedItems } = state.navigationPane;
    const isBusy = editedRow !== undefined || draggedItems.length > 0;
    return isSearchBehind(state) && !isBusy ? getAllRows(state) : undefined;
  });

  useEffect(() => {
    if (!waiting) return undefined;
    const controller = new AbortController();
    const { signal } = controller;
    dispatch(finishSearch(signal)).catch((error: unknown) => {
      if (!signal.aborted) throw error;
    });
    return () => controller.abort();
  }, [waiting, dispatch]);
};
