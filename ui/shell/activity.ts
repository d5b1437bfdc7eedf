import type { Id } from '../../model/ids.ts';
import { createSlice } from '../store/slice.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';

/** What the window is there for at the moment; the activity bar switches between them. */
export type Activity = 'welcomePage' | 'modelView';

export interface ActivityState {
  readonly chosen: Activity;
  /** For which model it was chosen: another one that is opened shows itself. */
  readonly modelId?: Id;
}

export const activity = createSlice({ chosen: 'modelView' } as ActivityState, {
  activityChosen: (_, state: ActivityState): ActivityState => state,
});

export const isModelOpen = ({ mainModel }: Pick<WindowState, 'mainModel'>): boolean => mainModel.id !== '';

export const getActivity = (state: Pick<WindowState, 'mainModel' | 'activity'>): Activity => {
  if (!isModelOpen(state)) return 'welcomePage';
  const { chosen, modelId } = state.activity;
  return modelId === state.mainModel.id ? chosen : 'modelView';
};

export const showActivity = (chosen: Activity): Thunk =>
  function showActivityAction(dispatch, getState) {
    dispatch(activity.actions.activityChosen({ chosen, modelId: getState().mainModel.id }));
  };
