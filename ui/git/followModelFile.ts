import type {} from '../../common/channels/modelFile.ts';
import type { Host } from '../host/host.ts';
import { onceAtATime } from '../lifecycle/onceAtATime.ts';
import { offerToReloadAtOnce } from '../lifecycle/reloadChangedFile.ts';
import type { WindowStore } from '../store/store.ts';
import { isRepositoryLoading } from './gitContext.ts';

/** Tells at once when a pull in a terminal, or another program, has changed or removed the file of the open model. */
export const followModelFile = ({
  host: { main },
  store,
}: {
  readonly host: Host;
  readonly store: WindowStore;
}): void => {
  const { dispatch, getState, subscribe } = store;
  let watched: string | undefined;
  const follow = () => {
    const { path } = getState().openFile;
    if (path === watched) return;
    watched = path;
    const change = path
      ? main.request('modelFile:subscribeToModelChange', { filePath: path })
      : main.request('modelFile:unsubscribeModelChange');
    // Some disks tell nothing. Then the person is asked when they come back to the window.
    change.catch(() => {});
  };
  follow();
  subscribe(follow);

  const offer = onceAtATime(() => dispatch(offerToReloadAtOnce));
  main.listen('modelFile:changed', () => {
    const { actions } = getState().gitContext;
    // What this window does to the repository ends with the model as it is then.
    const isOwnWork = isRepositoryLoading(getState()) || Object.values(actions).some(({ isLoading }) => isLoading);
    if (!isOwnWork) offer();
  });
};
