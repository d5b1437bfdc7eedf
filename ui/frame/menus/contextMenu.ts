import type { ItemCategory } from '../../../model/itemKinds.ts';
import type { Point } from '../../../model/layout.ts';
import { createSlice } from '../../store/slice.ts';

/** Where the pointer was, and on what. */
export interface OpenContextMenu extends Point {
  readonly category: ItemCategory;
  /** The menu was opened on a row of a tree, whose name can be typed there. */
  readonly editedRow?: string;
  /** The menu was opened on a node of a tree diagram. */
  readonly isOnTree?: boolean;
  /** The menu was opened here on a diagram, in canvas units. */
  readonly point?: Point;
}

declare module '../../store/state.ts' {
  interface WindowState {
    readonly contextMenu: OpenContextMenu | null;
  }
}

/** One at a time: the menu of the object under the pointer. */
const contextMenu = createSlice('contextMenu', null, {
  /** The object under the pointer was selected before: the commands work on the selection. */
  contextMenuOpened: (_, opened: OpenContextMenu): OpenContextMenu | null => opened,
  contextMenuClosed: (): OpenContextMenu | null => null,
});

export const { contextMenuClosed, contextMenuOpened } = contextMenu.actions;
