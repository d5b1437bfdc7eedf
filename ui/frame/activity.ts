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

/** Not behind the welcome page, where nobody sees what a command would change. */
export const isModelShown = (state: Pick<WindowState, 'mainModel' | 'activity'>): boolean =>
  getActivity(state) === 'modelView';

export const showActivity = (chosen: Activity): Thunk =>
  function showActivityAction(dispatch, getState) {
    dispatch(activity.actions.activityChosen({ chosen, modelId: getState().mainModel.id }));
  };

/** What can be shown now, in the order of the activity bar. */
export const getActivities = (state: Pick<WindowState, 'mainModel'>): readonly Activity[] =>
  isModelOpen(state) ? ['welcomePage', 'modelView'] : ['welcomePage'];

/** Goes on along the activity bar, and from its end back to the beginning. */
export const changeContext = (direction: 'next' | 'previous'): Thunk =>
  function changeContextAction(dispatch, getState) {
    const activities = getActivities(getState());
    const place = activities.indexOf(getActivity(getState())) + (direction === 'next' ? 1 : -1);
    const chosen = activities.at(place % activities.length);
    if (chosen) dispatch(showActivity(chosen));
  };
