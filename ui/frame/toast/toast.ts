import { createSlice } from '../../store/slice.ts';
import type { Thunk } from '../../store/store.ts';

export interface ToastState {
  readonly text: string;
  readonly isError?: boolean | undefined;
  /** Grows with each notice, so that the same words said again stay as long as new ones. */
  readonly count: number;
}

/** The last short notice: something was done, and nobody has to answer. */
export const toast = createSlice({ text: '', count: 0 } as ToastState, {
  toastShown: ({ count }, notice: Omit<ToastState, 'count'>): ToastState => ({ ...notice, count: count + 1 }),
  toastHidden: ({ count }): ToastState => ({ text: '', count }),
});

export const { toastHidden } = toast.actions;

export const showToast = (text: string, { isError = false } = {}): Thunk =>
  function showToastAction(dispatch) {
    dispatch(toast.actions.toastShown({ text, isError }));
  };
