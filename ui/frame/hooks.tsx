import { useDispatch, useSelector, useStore } from 'react-redux';
import type { TargetConfigs } from '../../config/target.ts';
import type { WindowState } from '../store/state.ts';
import type { Dispatch, WindowStore } from '../store/store.ts';
import { findTarget } from '../store/targets.ts';

/**
 * Reads the smallest value that the component shows: it is drawn again only when that value changes. A list that is made
 * anew each time needs `shallowEqual` to be told from a changed one.
 */
export const useWindowState: <Value>(
  select: (state: WindowState) => Value,
  isEqual?: (left: Value, right: Value) => boolean,
) => Value = useSelector;

export const useWindowDispatch: () => Dispatch = useDispatch as never;

/** For handlers that look at the state when something happens, and draw nothing of it. */
export const useWindowStore: () => WindowStore = useStore as never;

/** Whose words `getTargetText` takes: those of the open model's target. Without a model, those that all targets share. */
export const useWording = (): TargetConfigs | undefined => useWindowState(findTarget);
