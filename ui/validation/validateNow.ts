import { createSlice } from '../store/slice.ts';
import type { Thunk } from '../store/store.ts';

declare module '../store/state.ts' {
  interface WindowState {
    /** Grows whenever a person wants the whole model checked anew. */
    readonly validationRound: number;
  }
}

const { actions } = createSlice('validationRound', 0, { validationWanted: (round) => round + 1 });

export const validateOpenModel: Thunk = function validateOpenModelAction(dispatch) {
  dispatch(actions.validationWanted());
};
