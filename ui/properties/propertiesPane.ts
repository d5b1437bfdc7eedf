import { createSlice } from '../store/slice.ts';

interface PropertiesPaneState {
  /** Stored by its name: after the indexes of one entity, a person wants to see those of the next one, too. */
  readonly activeTab?: string;
  /** The groups and rows that a person has opened or closed, by where they stand. */
  readonly toggled: Readonly<Record<string, boolean>>;
}

const initial: PropertiesPaneState = { toggled: {} };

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
  ): PropertiesPaneState => ({ ...state, toggled: { ...state.toggled, [place]: isOpen } }),
  propertiesPaneReset: (): PropertiesPaneState => initial,
});

export const { propertiesPaneReset, propertiesTabShown, propertyGroupToggled } = propertiesPane.actions;
