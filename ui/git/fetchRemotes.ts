import { hasGitErrorCode } from '../../common/git/errorCodes.ts';
import { isEqual } from '../../common/records.ts';
import type { Thunk } from '../store/store.ts';
import { gitContextChanged, isRepositoryLoading, type GitContextState } from './gitContext.ts';
import { getRepositoryRequest } from './runOnRepository.ts';

/**
 * Asks the remotes for what is new there. A silent fetch asks nobody for a password: where one is missing, the top bar
 * shows it. Any other failure is only in the git log, since all that is here can still be worked on without the remote.
 */
export const fetchRemotes = ({ silent = false } = {}): Thunk<Promise<void>> =>
  async function fetchRemotesAction(dispatch, getState, { host }) {
    const request = getRepositoryRequest(getState());
    const updateContext = (changes: Partial<Known>) => {
      const { repositoryFolderPath, isRepoCredentialsValid, newsOfRemotes } = getState().gitContext;
      const known = { isRepoCredentialsValid, newsOfRemotes };
      const isStillOpen = repositoryFolderPath === request.repositoryFolderPath;
      if (isStillOpen && !isEqual({ ...known, ...changes }, known)) dispatch(gitContextChanged(changes));
    };
    if (getState().gitContext.newsOfRemotes === 'unknown') updateContext({ newsOfRemotes: 'asking' });
    try {
      await host.main.request('git:fetch', { ...request, silent });
      updateContext({ isRepoCredentialsValid: true, newsOfRemotes: 'known' });
    } catch (error) {
      const isRefused = hasGitErrorCode(error, 'authCanceledByUser');
      updateContext({ newsOfRemotes: 'unknown', ...(isRefused && { isRepoCredentialsValid: false }) });
    }
  };

type Known = Pick<GitContextState, 'isRepoCredentialsValid' | 'newsOfRemotes'>;

/**
 * Asks the remotes for a screen that shows what is new. While a password is missing, nothing is asked until the person
 * has given it.
 */
export const askRemotes: Thunk<Promise<void>> = async function askRemotesAction(dispatch, getState) {
  const { remotes, isRepoCredentialsValid, newsOfRemotes } = getState().gitContext;
  if (remotes.length === 0 || !isRepoCredentialsValid || newsOfRemotes === 'asking' || isRepositoryLoading(getState()))
    return;
  dispatch(gitContextChanged({ newsOfRemotes: 'asking' }));
  await dispatch(fetchRemotes({ silent: true }));
};
