import type { SelectedItem } from '../../model/selectedItem.ts';
import { omit } from '../../model/objects.ts';
import { createSlice } from './slice.ts';

export interface SelectionState {
  /** What the properties pane shows. */
  readonly selectedObject: SelectedItem & {
    /** The object was picked in the object browser, so the diagram should bring it into sight. */
    readonly objectBrowser?: boolean;
    /** A person has asked to be taken there, also if its page has yet to come. */
    readonly isSought?: boolean;
  };
  /** Several things that are selected together, in the order in which they were. Empty while it is only one. */
  readonly selectedObjects: readonly SelectedItem[];
  /** Where the range of the next Shift-click begins. */
  readonly lastSelectedElement?: SelectedItem;
  /**
   * Nobody has clicked on it where it is shown now: the application has selected it by itself, as after an edit, an undo
   * or the opening of a tab, or a person has in the object browser. The next click on it is a first one.
   */
  readonly isOffered?: boolean;
  /** Its last field was deleted. Pressed once too often, the same key doesn't mean what held that. */
  readonly isLeftEmpty?: boolean;
  /** The item is new: its name can be typed at once wherever it is shown. */
  readonly focusNameField?: boolean;
  /** The name of a property to which the person has asked to be taken. */
  readonly soughtProperty?: string;
}

const noSelection: SelectionState = { selectedObject: { category: 'model', path: [] }, selectedObjects: [] };

declare module './state.ts' {
  interface WindowState {
    readonly selection: SelectionState;
  }
}

/**
 * What the person has selected, in the panes and on the diagrams alike. Each state of the history knows its own, so
 * undo goes back to what was selected when the edit began.
 */
const selection = createSlice('selection', noSelection, {
  selectionChanged: (_, changed: SelectionState): SelectionState => changed,
  selectionReset: (): SelectionState => noSelection,
  nameFieldFocused: (state): SelectionState => omit(state, ['focusNameField']),
  soughtPropertyFocused: (state): SelectionState => omit(state, ['soughtProperty']),
});

export const { nameFieldFocused, selectionChanged, selectionReset, soughtPropertyFocused } = selection.actions;
