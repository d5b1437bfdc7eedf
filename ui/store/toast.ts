import type { SelectedItem } from '../../model/selectedItem.ts';
import { createSlice } from './slice.ts';

interface ToastState {
  readonly text: string;
  readonly isError?: boolean | undefined;
  /** The folder of a file that was written: the notice has a button that shows it. */
  readonly folder?: string | undefined;
  /** Where the person can do what was refused: the notice has a button that leads there. */
  readonly remedy?: Remedy | undefined;
  /** Whether the notice is about the last edit, and has a button that takes it back. */
  readonly canUndo?: boolean | undefined;
  /** Grows with each notice, so that the same words said again stay as long as new ones. */
  readonly count: number;
}

interface Remedy {
  readonly item: SelectedItem;
  /** The name of a property of the item. */
  readonly property: string;
}

declare module './state.ts' {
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

export const { toastHidden, toastShown } = toast.actions;
