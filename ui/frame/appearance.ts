/*
 * Holds whether the window is light or dark. The slice keeps what the system reports apart from
 * what a person has chosen, and `getAppearance` lets the choice win. Choosing changes the store
 * first and then saves the setting.
 */
import { saveSetting } from '../store/savedSettings.ts';
import { createSlice } from '../store/slice.ts';
import type { Thunk } from '../store/store.ts';

export type Appearance = 'light' | 'dark';

export interface AppearanceState {
  readonly system: Appearance;
  /** Absent while the window follows the system. */
  readonly chosen?: Appearance | undefined;
}

declare module '../store/state.ts' {
  interface WindowState {
    readonly appearance: AppearanceState;
  }
}

const appearance = createSlice(
  'appearance',
  { system: 'light' },
  {
    // An earlier choice is kept, so a change of the system shows only once there is no choice.
    systemAppearanceChanged: (state, { system }: { readonly system: Appearance }) => ({ ...state, system }),
    appearanceChosen: (state, { chosen }: { readonly chosen: Appearance | undefined }) => ({ ...state, chosen }),
  },
);

export const { appearanceChosen, systemAppearanceChanged } = appearance.actions;

export const getAppearance = ({ system, chosen }: AppearanceState): Appearance => chosen ?? system;

export const toggleAppearance: Thunk = function toggleAppearanceAction(dispatch, getState) {
  // Starts from what is shown, so the first toggle in a dark system chooses light, and the window
  // stops following the system.
  dispatch(chooseAppearance(getAppearance(getState().appearance) === 'light' ? 'dark' : 'light'));
};

/** Keeps the choice for the next start. Without one, the window follows the system. */
export const chooseAppearance = (chosen: Appearance | undefined): Thunk =>
  function chooseAppearanceAction(dispatch) {
    dispatch(appearanceChosen({ chosen }));
    void dispatch(saveSetting('appearance', chosen));
  };
