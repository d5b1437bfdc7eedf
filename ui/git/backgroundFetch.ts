import { isEqual } from '../../common/records.ts';
import type { Host } from '../host/host.ts';
import { gitOptions } from '../store/gitOptions.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk, WindowStore } from '../store/store.ts';
import { fetchRemotes } from './fetchRemotes.ts';
import { isRepositoryLoading } from './gitContext.ts';

const second = 1000;

/** Asks the remotes for new commits from time to time, while the person is at the window. */
export const startBackgroundFetch = ({ host, store }: { readonly host: Host; readonly store: WindowStore }): void => {
  let timer: ReturnType<typeof setInterval> | undefined;
  let isActive = true;
  const tick = () => void (isActive && store.dispatch(fetchUnasked));

  let wanted = getWantedFetch(store.getState());
  const renew = () => {
    clearInterval(timer);
    timer = wanted && setInterval(tick, wanted.seconds * second);
  };
  renew();
  store.subscribe(() => {
    const next = getWantedFetch(store.getState());
    if (isEqual(wanted, next)) return;
    wanted = next;
    renew();
  });
  host.onActivation((active) => {
    isActive = active;
  });
};

/** Undefined where no remote is to be asked. */
const getWantedFetch = (state: WindowState) => {
  const { autoDetectRemote, autoDetectRemoteTimeout: seconds } = gitOptions.get(state);
  const { repositoryFolderPath: folder, remotes } = state.gitContext;
  return autoDetectRemote && seconds > 0 && folder !== '' && remotes.length > 0 ? { folder, seconds } : undefined;
};

/** While a password is missing, nothing is fetched until the person has given it. */
const fetchUnasked: Thunk<Promise<void>> = async function fetchUnaskedAction(dispatch, getState) {
  if (isRepositoryLoading(getState()) || !getState().gitContext.isRepoCredentialsValid) return;
  await dispatch(fetchRemotes({ silent: true }));
};
