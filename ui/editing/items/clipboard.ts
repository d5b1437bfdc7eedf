import type { Id } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import type { ErdLayout } from '../../../model/layout.ts';
import { getNameById } from '../../../modelling/names/getNameById.ts';
import { createSlice } from '../../store/slice.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import type { SelectionState } from '../../store/selection.ts';
import type { WindowState } from '../../store/state.ts';

/**
 * What was copied: the things, and the state in which they were. States never change, so this copies nothing, and what
 * is pasted is what was seen, even when the original has changed since or another model is open.
 */
export interface CopiedItems {
  readonly items: readonly SelectedItem[];
  readonly model: Model;
  readonly layout: ErdLayout;
  /** The model's file, if it has one. */
  readonly filePath?: string | undefined;
  readonly cut?: Cut | undefined;
}

export interface Cut {
  /** The selection at the time of the copy. */
  readonly selection: SelectionState;
  /** The diagram view in front, if there was one. */
  readonly diagramId: Id | undefined;
}

export type ClipboardState = Pick<CopiedItems, 'items'> & Partial<CopiedItems>;

declare module '../../store/state.ts' {
  interface WindowState {
    readonly clipboard: ClipboardState;
  }
}

const clipboard = createSlice(
  'clipboard',
  { items: [] },
  {
    itemsCopied: (_, copied: CopiedItems): ClipboardState => copied,
    itemsCut: (copied, cut: Cut): ClipboardState => ({ ...copied, cut }),
  },
);

export const { itemsCopied, itemsCut } = clipboard.actions;

/** The file of the model that a paste comes from. */
export const findCopiedFile = ({ clipboard: copied }: WindowState, source: Model): string | undefined =>
  copied.model === source ? copied.filePath : undefined;

/** What other programs get of a copy. By it, a paste sees whether something else was copied since. */
export const describeCopy = ({ items, model }: ClipboardState): string => {
  const ids = items.map(({ path }) => path.at(-1) ?? '');
  return ids.flatMap((id) => (model && getNameById(model, id)) || []).join(', ') || ids.join(', ');
};
