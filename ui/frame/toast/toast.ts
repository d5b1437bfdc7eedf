import { createSlice } from '../../store/slice.ts';
import type { Thunk } from '../../store/store.ts';
import { getParentFolder } from '../dialogs/files/paths.ts';

interface ToastState {
  readonly text: string;
  readonly isError?: boolean | undefined;
  /** The folder of a file that was written: the notice has a button that shows it. */
  readonly folder?: string | undefined;
  /** Grows with each notice, so that the same words said again stay as long as new ones. */
  readonly count: number;
}

declare module '../../store/state.ts' {
  interface WindowState {
    readonly toast: ToastState;
  }
}

/** The last short notice: something was done, and nobody has to answer. */
const toast = createSlice(
  'toast',
  { text: '', count: 0 },
  {
    toastShown: ({ count }, notice: Omit<ToastState, 'count'>): ToastState => ({ ...notice, count: count + 1 }),
    toastHidden: ({ count }): ToastState => ({ text: '', count }),
  },
);

export const { toastHidden } = toast.actions;

export const showToast = (text: string, { isError = false } = {}): Thunk =>
  function showToastAction(dispatch, _getState, services) {
    if (isError) services.host?.unattended?.warn(text);
    dispatch(toast.actions.toastShown({ text, isError }));
  };

/** Says that a file was written, with a button that opens its folder. */
export const showWritten = (text: string, path: string): Thunk =>
  function showWrittenAction(dispatch, _getState, { host }) {
    dispatch(toast.actions.toastShown({ text, folder: getParentFolder(path, host.start.pathSeparator) }));
  };
