import { useDispatch, useSelector } from 'react-redux';
import type { WindowState } from '../store/state.ts';
import type { Dispatch } from '../store/store.ts';

/** Reads the smallest value that the component shows: it is drawn again only when that value changes. */
export const useWindowState: <Value>(select: (state: WindowState) => Value) => Value = useSelector;

export const useWindowDispatch: () => Dispatch = useDispatch as never;
