import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getWebAddress } from '../remotes.ts';
import { getDefaultRemote } from '../../../common/git/remoteAddress.ts';
import { draftChanged } from './pullRequests.ts';

/**
 * Names a text that somebody types, for this repository: "7 new", "7 reply d4". It stays until it has
 * been sent, whatever page is shown meanwhile.
 */
const toKey = ({ gitContext }: Pick<WindowState, 'gitContext'>, place: string): string => {
  const remote = getDefaultRemote(gitContext.remotes);
  return `${(remote && getWebAddress(remote)) ?? gitContext.repositoryFolderPath} ${place}`;
};

export const getDraft = (state: WindowState, place: string): string | undefined =>
  state.pullRequests.drafts[toKey(state, place)];

export const changeDraft = (place: string, text: string): Thunk =>
  function changeDraftAction(dispatch, getState) {
    dispatch(draftChanged({ key: toKey(getState(), place), text }));
  };
