import type { Model } from '../../../model/model.ts';
import type { ErdLayout } from '../../../model/layout.ts';
import { createSlice } from '../../store/slice.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';

/**
 * What was copied: the things, and the state in which they were. States never change, so this copies nothing, and what
 * is pasted is what was seen, even when the original has changed since or another model is open.
 */
export interface ClipboardState {
  readonly items: readonly SelectedItem[];
  readonly model?: Model;
  readonly layout?: ErdLayout;
}

declare module '../../store/state.ts' {
  interface WindowState {
    readonly clipboard: ClipboardState;
  }
}

export const clipboard = createSlice(
  'clipboard',
  { items: [] },
  {
    itemsCopied: (_, copied: Required<ClipboardState>): ClipboardState => copied,
  },
);

export const { itemsCopied } = clipboard.actions;
