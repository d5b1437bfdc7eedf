/*
 * Lays out the window: menu bar, activity bar, the view of the current activity, and the layers
 * for long runs, dialogs, toasts and the text menu. The current activity is read from the store
 * and looked up among the registered views. Layout effects keep the store informed of the window's
 * width and the document's root element informed of the appearance.
 */
import { useFocusRescue } from '../frame/panes/paneFocus.tsx';
import { useLayoutEffect } from 'react';
import { DialogHost } from '../frame/dialogs/DialogHost.tsx';
import { Filled } from '../frame/Filled.tsx';
import { LongRuns } from '../frame/longRun/LongRuns.tsx';
import { findActivityView } from '../frame/registerScreens.tsx';
import { ActivityBar } from './ActivityBar.tsx';
import { getActivity } from '../frame/activity.ts';
import { getAppearance } from '../frame/appearance.ts';
import { useShortcuts } from '../frame/commands/useShortcuts.tsx';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { MenuBar } from './MenuBar.tsx';
import { getPaneColumns, restorePanes, windowResized } from '../frame/panes/panes.ts';
import './shell.css';
import { TextMenu } from './TextMenu.tsx';
import { Toast } from '../frame/toast/Toast.tsx';
import { useWindowGuards } from './useWindowGuards.tsx';

/** The window's frame. What fills it belongs to the folders of the things that a person does there. */
export const App = () => {
  const dispatch = useWindowDispatch();
  const appearance = useWindowState((state) => getAppearance(state.appearance));
  const activity = useWindowState(getActivity);
  const columns = useWindowState(({ panes }) => getPaneColumns(panes));
  const shown = findActivityView(activity);
  useWindowGuards();
  useFocusRescue();
  useShortcuts();
  // Runs before the first paint. The width is dispatched ahead of restorePanes, so the state
  // already holds the real width when the panes are restored. Later changes of size go through the
  // same measure function until the cleanup removes the listener.
  useLayoutEffect(() => {
    const measure = () => dispatch(windowResized(innerWidth));
    measure();
    dispatch(restorePanes);
    addEventListener('resize', measure);
    return () => removeEventListener('resize', measure);
  }, [dispatch]);
  // The attribute goes on the root element, outside of what React renders, and a layout effect
  // sets it before the browser paints, so no frame appears with the previous appearance.
  useLayoutEffect(() => {
    document.documentElement.dataset['appearance'] = appearance;
  }, [appearance]);

  // The inline columns apply to 'modelView' alone; other activities get their columns from the
  // style sheet. The key on Filled mounts the content anew when the activity changes, so no local
  // state passes from one view to another.
  return (
    <div className="window" style={activity === 'modelView' ? { gridTemplateColumns: columns } : undefined}>
      <MenuBar />
      <ActivityBar />
      {shown && <Filled key={activity} View={shown.View} />}
      <LongRuns />
      <DialogHost />
      <Toast />
      <TextMenu />
    </div>
  );
};
