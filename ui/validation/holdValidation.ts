import { createSlice } from '../store/slice.ts';

declare module '../store/state.ts' {
  interface WindowState {
    /** A person is still filling in what they have just added: that something is missing there is no news to them. */
    readonly isValidationHeld: boolean;
  }
}

const { actions } = createSlice('isValidationHeld', false as boolean, {
  validationHeld: (_state, isHeld: boolean) => isHeld,
});

export const { validationHeld } = actions;
