/*
 * Asks the main process which files a stash changed. A failure is shown here and becomes
 * undefined, so callers needn't catch it, but must tell undefined from an empty list.
 */
import type { RepositoryFile } from '../../../common/git/records.ts';
import type { Thunk } from '../../store/store.ts';
import { showGitError } from '../gitErrors.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';

export const getStashChangedFiles = (stashHash: string): Thunk<Promise<readonly RepositoryFile[] | undefined>> =>
  async function getStashChangedFilesAction(dispatch, getState, { host }) {
    try {
      return await host.main.request('git:getStashChangedFiles', { ...getRepositoryRequest(getState()), stashHash });
    } catch (error) {
      await dispatch(showGitError(error));
      return undefined;
    }
  };
