import { createSlice } from '../store/slice.ts';
import type { WindowState } from '../store/state.ts';

interface PropertiesPaneState {
  /** Stored by its name: after the indexes of one entity, a person wants to see those of the next one, too. */
  readonly activeTab?: string;
  /** Whether they are closed: the groups and rows that a person has opened or closed, by where they stand. */
  readonly collapsedNodes: Readonly<Record<string, boolean>>;
}

const initial: PropertiesPaneState = { collapsedNodes: {} };

declare module '../store/state.ts' {
  interface WindowState {
    readonly propertiesPane: PropertiesPaneState;
  }
}

const propertiesPane = createSlice('propertiesPane', initial, {
  propertiesTabShown: (state, activeTab: string): PropertiesPaneState => ({ ...state, activeTab }),
  propertyGroupToggled: (
    state,
    { place, isOpen }: { readonly place: string; readonly isOpen: boolean },
  ): PropertiesPaneState => ({ ...state, collapsedNodes: { ...state.collapsedNodes, [place]: !isOpen } }),
  /** Restores the pane as it was when the model was last worked on. */
  propertiesPaneRestored: (_, kept: Partial<PropertiesPaneState>): PropertiesPaneState => ({ ...initial, ...kept }),
});

export const { propertiesPaneRestored, propertiesTabShown, propertyGroupToggled } = propertiesPane.actions;

export const isGroupOpen = (
  { propertiesPane: { collapsedNodes } }: Pick<WindowState, 'propertiesPane'>,
  place: string,
  isOpenAtFirst: boolean,
): boolean => !(collapsedNodes[place] ?? !isOpenAtFirst);
