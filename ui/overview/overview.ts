import { defineDialog, openDialog } from '../frame/dialogs/dialogs.ts';
import type { Thunk } from '../store/store.ts';

export const overviewDialog = defineDialog<object>('overview');

/** A few slides that tell a newcomer what there is. */
export const showOverview: Thunk<Promise<void>> = function showOverviewAction(dispatch) {
  return dispatch(openDialog(overviewDialog, {}));
};

/** Whoever starts with a model has come to work on it. */
export const greet: Thunk = function greetAction(dispatch, getState, { host }) {
  const { modelToOpen, startsNewModel, isHidden } = host.start;
  if (getState().options.general.shouldShowAppOverview && !modelToOpen && !startsNewModel && !isHidden)
    void dispatch(showOverview);
};
