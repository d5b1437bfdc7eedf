import { isModelOpen } from '../frame/activity.ts';
import { defineDialog, isDialogOpen, openDialog } from '../frame/dialogs/dialogs.ts';
import { defineOptions } from '../store/options.ts';
import type { Thunk } from '../store/store.ts';

export const overviewDialog = defineDialog<object>('overview');

/** A few slides that tell a newcomer what there is. */
export const showOverview: Thunk<Promise<void>> = function showOverviewAction(dispatch) {
  return dispatch(openDialog(overviewDialog, {}));
};

const overviewOptions = defineOptions('overview', { hasGreeted: false });

/** Once, and from then on only those who ask for it. Whoever starts with a model has come to work on it. */
export const greet: Thunk<Promise<void>> = async function greetAction(dispatch, getState) {
  const isWanted = getState().options.general.shouldShowAppOverview || !overviewOptions.get(getState()).hasGreeted;
  if (!isWanted || isModelOpen(getState()) || isDialogOpen(getState())) return;

  dispatch(overviewOptions.change({ hasGreeted: true }));
  await dispatch(showOverview);
};
