import { useLayoutEffect, useRef } from 'react';
import { useWindowState, useWindowStore } from '../frame/hooks.tsx';
import { keepOpen } from './collapseActions.ts';
import { getAllRows } from './shownRows.ts';

/** Compares the tree with the one that was shown before an edit, and leaves it as open as that was. */
export const useGrowingTree = (): void => {
  const { dispatch, getState } = useWindowStore();
  const rows = useWindowState(getAllRows);
  const before = useRef(getState());
  useLayoutEffect(() => {
    dispatch(keepOpen(before.current));
    before.current = getState();
  }, [rows, dispatch, getState]);
};
