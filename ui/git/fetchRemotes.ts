import { hasGitErrorCode } from '../../common/git/errorCodes.ts';
import type { Thunk } from '../store/store.ts';
import { gitContextChanged } from './gitContext.ts';
import { getRepositoryRequest } from './runOnRepository.ts';

/**
 * Asks the remotes what is new there; silently, it asks nobody for a password. Where one is missing, the top bar says
 * so. Any other failure is in the git log: without the remote, all that is here can still be worked on.
 */
export const fetchRemotes = ({ silent = false } = {}): Thunk<Promise<void>> =>
  async function fetchRemotesAction(dispatch, getState, { host }) {
    const request = getRepositoryRequest(getState());
    const note = (isRepoCredentialsValid: boolean) => {
      const { gitContext } = getState();
      const isStillOpen = gitContext.repositoryFolderPath === request.repositoryFolderPath;
      if (isStillOpen && gitContext.isRepoCredentialsValid !== isRepoCredentialsValid)
        dispatch(gitContextChanged({ isRepoCredentialsValid }));
    };
    try {
      await host.main.request('git:fetch', { ...request, silent });
      note(true);
    } catch (error) {
      if (hasGitErrorCode(error, 'authCanceledByUser')) note(false);
    }
  };
