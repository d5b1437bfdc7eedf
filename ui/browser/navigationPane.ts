import type { SelectedItem } from '../editing/selection/selection.ts';
import { createSlice } from '../store/slice.ts';
import { noSearch, type Search } from './search.ts';

export interface NavigationPaneState {
  /** The keys of the rows whose contents are hidden. */
  readonly collapsedNodes: readonly string[];
  /** Objects stand from A to Z, not in the model's own order. */
  readonly isSorted: boolean;
  /** The row whose name is being typed. */
  readonly editedRow?: string | undefined;
  /** What is being dragged out of the pane. Who else takes it, a diagram for example, reads it here. */
  readonly draggedItems: readonly SelectedItem[];
  readonly search: Search;
  /** While something is searched all of it is open at first, whatever is collapsed otherwise. */
  readonly collapsedFindings: readonly string[];
}

const initial: NavigationPaneState = { collapsedNodes: [], isSorted: false, draggedItems: [], search: noSearch, collapsedFindings: [] };

type CollapsingList = 'collapsedNodes' | 'collapsedFindings';

export const getCollapsingList = ({ search }: Pick<NavigationPaneState, 'search'>): CollapsingList =>
  search.text.trim() === '' ? 'collapsedNodes' : 'collapsedFindings';

/** How the object browser shows the model. Nothing of it is in the model. */
export const navigationPane = createSlice(initial, {
  rowsCollapsed: (state, keys: readonly string[]): NavigationPaneState => {
    const list = getCollapsingList(state);
    return { ...state, [list]: [...new Set([...state[list], ...keys])] };
  },
  rowsExpanded: (state, keys: ReadonlySet<string>): NavigationPaneState => {
    const list = getCollapsingList(state);
    const collapsed = state[list].filter((key) => !keys.has(key));
    return collapsed.length === state[list].length ? state : { ...state, [list]: collapsed };
  },
  objectsSorted: (state, isSorted: boolean): NavigationPaneState => ({ ...state, isSorted }),
  rowNameEdited: (state, editedRow: string | undefined): NavigationPaneState => ({ ...state, editedRow }),
  rowsDragged: (state, draggedItems: readonly SelectedItem[]): NavigationPaneState => ({ ...state, draggedItems }),
  searchChanged: (state, search: Partial<Search>): NavigationPaneState => ({
    ...state,
    search: { ...state.search, ...search },
    collapsedFindings: [],
  }),
  /** As it was when the model was last worked on. */
  navigationPaneRestored: (_, kept: Partial<Pick<NavigationPaneState, 'collapsedNodes' | 'isSorted'>>): NavigationPaneState => ({
    ...initial,
    ...kept,
  }),
});

export const {
  navigationPaneRestored,
  objectsSorted,
  rowNameEdited,
  rowsCollapsed,
  rowsDragged,
  rowsExpanded,
  searchChanged,
} = navigationPane.actions;
