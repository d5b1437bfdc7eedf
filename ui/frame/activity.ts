import type { Id } from '../../model/ids.ts';
import { createSlice } from '../store/slice.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';

/** What the window is there for at the moment; the activity bar switches between them. */
export type Activity = 'welcomePage' | 'modelView' | (string & {});

export interface ActivityOffer {
  readonly id: Activity;
  /** Lower ones stand higher in the bar. */
  readonly order: number;
  readonly isOffered?: (state: WindowState) => boolean;
}

const offers: ActivityOffer[] = [];

export const registerActivity = (offer: ActivityOffer): void => {
  if (offers.some(({ id }) => id === offer.id)) throw new Error(`Two activities are called "${offer.id}"`);
  offers.push(offer);
  offers.sort((left, right) => left.order - right.order);
};

interface ActivityState {
  readonly chosen: Activity;
  /** The model for which the activity was chosen: another model that is opened is shown at once. */
  readonly modelId?: Id;
}

declare module '../store/state.ts' {
  interface WindowState {
    readonly activity: ActivityState;
  }
}

const activity = createSlice(
  'activity',
  { chosen: 'modelView' },
  {
    activityChosen: (_, state: ActivityState): ActivityState => state,
  },
);

export const isModelOpen = ({ mainModel }: Pick<WindowState, 'mainModel'>): boolean => mainModel.id !== '';

export const getActivity = (state: Pick<WindowState, 'mainModel' | 'activity'>): Activity => {
  const { chosen, modelId } = state.activity;
  const wanted = modelId === state.mainModel.id ? chosen : 'modelView';
  return wanted === 'modelView' && !isModelOpen(state) ? 'welcomePage' : wanted;
};

/** Whether the model is in sight. Behind the welcome page, nobody sees what a command would change. */
export const isModelShown = (state: Pick<WindowState, 'mainModel' | 'activity'>): boolean =>
  getActivity(state) === 'modelView';

export const showActivity = (chosen: Activity): Thunk =>
  function showActivityAction(dispatch, getState) {
    dispatch(activity.actions.activityChosen({ chosen, modelId: getState().mainModel.id }));
  };

/** What can be shown now, in the order of the activity bar. */
export const getActivities = (state: WindowState): readonly Activity[] =>
  offers.filter(({ isOffered }) => isOffered?.(state) ?? true).map(({ id }) => id);

/** Goes on along the activity bar, and from its end back to the beginning. */
export const changeContext = (direction: 'next' | 'previous'): Thunk =>
  function changeContextAction(dispatch, getState) {
    const activities = getActivities(getState());
    const place = activities.indexOf(getActivity(getState())) + (direction === 'next' ? 1 : -1);
    const chosen = activities.at(place % activities.length);
    if (chosen) dispatch(showActivity(chosen));
  };
