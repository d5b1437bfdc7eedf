import type {} from '../../common/channels/modelFile.ts';
import type { Host } from '../host/host.ts';
import { onceAtATime } from '../lifecycle/onceAtATime.ts';
import { offerToReloadAtOnce } from '../lifecycle/reloadChangedFile.ts';
import type { WindowStore } from '../store/store.ts';
import { isRepositoryLoading } from './gitContext.ts';

/**
 * Offers at once to show the open model's file as it is after a pull in a terminal, or another program, has changed or
 * removed it.
 */
export const watchModelFile = ({
  host: { main, beginUnasked },
  store,
}: {
  readonly host: Host;
  readonly store: WindowStore;
}): void => {
  const { dispatch, getState, subscribe } = store;
  let watched: string | undefined;
  const watchOpenFile = () => {
    const { path } = getState().openFile;
    if (path === watched) return;
    watched = path;
    const change = path
      ? main.request('modelFile:subscribeToModelChange', { filePath: path })
      : main.request('modelFile:unsubscribeModelChange');
    // Some file systems report no changes. Then the person is asked when they come back to the window.
    change.catch(() => {});
  };
  watchOpenFile();
  subscribe(watchOpenFile);

  const offer = onceAtATime(async () => {
    await beginUnasked?.();
    await dispatch(offerToReloadAtOnce);
  });
  main.listen('modelFile:changed', () => {
    const { actions } = getState().gitContext;
    // After its own work in the repository, this window shows the model as it is then anyway.
    const isOwnWork = isRepositoryLoading(getState()) || Object.values(actions).some(({ isLoading }) => isLoading);
    if (!isOwnWork) offer();
  });
};
