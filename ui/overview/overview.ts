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

/** Shows the overview at the first start only, and not to a person who starts with a model. */
export const showOverviewAtFirstStart: Thunk<Promise<void>> = async function showOverviewAtFirstStartAction(
  dispatch,
  getState,
) {
  const isWanted = getState().options.general.shouldShowAppOverview || !overviewOptions.get(getState()).hasGreeted;
  if (!isWanted || isModelOpen(getState()) || isDialogOpen(getState())) return;

  dispatch(overviewOptions.change({ hasGreeted: true }));
  await dispatch(showOverview);
};
