import type { SelectedItem } from '../../model/selectedItem.ts';
import { createSlice } from '../store/slice.ts';
import type { FoundInFiles } from './find/searchFile.ts';
import { noSearch, type Search } from './find/search.ts';

/** Whether what is found can be replaced, too, or is looked for in other models' files. */
export type FindMode = 'find' | 'replace' | 'files';

export interface NavigationPaneState {
  /** The keys of the rows whose contents are hidden. Absent until a person has folded or unfolded one. */
  readonly collapsedNodes?: readonly string[] | undefined;
  /** Objects stand from A to Z, not in the model's own order. */
  readonly isSorted: boolean;
  /** The row whose name is being typed: the id of its tree, and its key. */
  readonly editedRow?: string | undefined;
  /** What is being dragged out of the pane. Other places that can take it, such as a diagram, read it here. */
  readonly draggedItems: readonly SelectedItem[];
  readonly search: Search;
  /** Which of the matches is the present one. */
  readonly currentMatch: number;
  readonly findMode: FindMode;
  /** Asks for the focus: it grows with each time that a person wants to type what to find. */
  readonly findRequests: number;
  /** While something is searched all of it is open at first, whatever is collapsed otherwise. */
  readonly collapsedFindings: readonly string[];
  /** What matches were replaced with, the latest first. */
  readonly replacements: readonly string[];
  /** One path that was typed, or those that were chosen. */
  readonly chosenFiles: string | readonly string[];
  /** Nothing until files have been searched. */
  readonly foundInFiles?: FoundInFiles | undefined;
}

const initial: NavigationPaneState = {
  isSorted: false,
  draggedItems: [],
  search: noSearch,
  currentMatch: 0,
  findMode: 'find',
  findRequests: 0,
  collapsedFindings: [],
  replacements: [],
  chosenFiles: '',
};

type CollapsingList = 'collapsedNodes' | 'collapsedFindings';

export const getCollapsingList = ({ search }: Pick<NavigationPaneState, 'search'>): CollapsingList =>
  search.text.trim() === '' ? 'collapsedNodes' : 'collapsedFindings';

declare module '../store/state.ts' {
  interface WindowState {
    readonly navigationPane: NavigationPaneState;
  }
}

/** Whoever replaces words means those for people, until they say otherwise. */
const inMode = (state: NavigationPaneState, findMode: FindMode): NavigationPaneState =>
  findMode === state.findMode
    ? state
    : { ...state, findMode, search: { ...state.search, hasCode: findMode !== 'replace' } };

/** How the object browser shows the model. Nothing of it is in the model. */
const navigationPane = createSlice('navigationPane', initial, {
  collapsedRowsChanged: (state, keys: readonly string[]): NavigationPaneState => ({
    ...state,
    [getCollapsingList(state)]: keys,
  }),
  objectsSorted: (state, isSorted: boolean): NavigationPaneState => ({ ...state, isSorted }),
  rowNameEdited: (state, editedRow: string | undefined): NavigationPaneState => ({ ...state, editedRow }),
  rowsDragged: (state, draggedItems: readonly SelectedItem[]): NavigationPaneState => ({ ...state, draggedItems }),
  searchChanged: (state, search: Partial<Search>): NavigationPaneState => ({
    ...state,
    search: { ...state.search, ...search },
    currentMatch: 0,
    collapsedFindings: [],
  }),
  /** What was found isn't in the state: it follows from the model. So this also makes the window look again. */
  searchFinished: (state, currentMatch: number): NavigationPaneState => ({ ...state, currentMatch }),
  matchShown: (state, currentMatch: number): NavigationPaneState => ({ ...state, currentMatch }),
  findModeChanged: (state, findMode: FindMode): NavigationPaneState => inMode(state, findMode),
  findRequested: (state, findMode: FindMode): NavigationPaneState => ({
    ...inMode(state, findMode),
    findRequests: state.findRequests + 1,
  }),
  replacementUsed: (state, text: string): NavigationPaneState => ({
    ...state,
    replacements: [...new Set([text, ...state.replacements])].filter(Boolean).slice(0, 10),
  }),
  filesChosen: (state, chosenFiles: NavigationPaneState['chosenFiles']): NavigationPaneState => ({
    ...state,
    chosenFiles,
  }),
  filesSearched: (state, foundInFiles: FoundInFiles | undefined): NavigationPaneState => ({ ...state, foundInFiles }),
  /** Restores the pane as it was when the model was last worked on. */
  navigationPaneRestored: (
    { replacements, chosenFiles },
    kept: Partial<Pick<NavigationPaneState, 'collapsedNodes' | 'isSorted'>>,
  ): NavigationPaneState => ({
    ...initial,
    replacements,
    chosenFiles,
    ...kept,
  }),
});

export const {
  collapsedRowsChanged,
  filesChosen,
  filesSearched,
  findModeChanged,
  findRequested,
  matchShown,
  navigationPaneRestored,
  objectsSorted,
  replacementUsed,
  rowNameEdited,
  rowsDragged,
  searchChanged,
  searchFinished,
} = navigationPane.actions;
