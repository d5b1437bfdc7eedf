import { hasGitErrorCode } from '../../common/git/errorCodes.ts';
import { isEqual } from '../../common/records.ts';
import type { Thunk } from '../store/store.ts';
import { gitContextChanged, isRepositoryLoading, type GitContextState } from './gitContext.ts';
import { getRepositoryRequest } from './runOnRepository.ts';

/**
 * Asks the remotes what is new there; silently, it asks nobody for a password. Where one is missing, the top bar says
 * so. Any other failure is in the git log: without the remote, all that is here can still be worked on.
 */
export const fetchRemotes = ({ silent = false } = {}): Thunk<Promise<void>> =>
  async function fetchRemotesAction(dispatch, getState, { host }) {
    const request = getRepositoryRequest(getState());
    const note = (changes: Partial<Known>) => {
      const { repositoryFolderPath, isRepoCredentialsValid, newsOfRemotes } = getState().gitContext;
      const known = { isRepoCredentialsValid, newsOfRemotes };
      const isStillOpen = repositoryFolderPath === request.repositoryFolderPath;
      if (isStillOpen && !isEqual({ ...known, ...changes }, known)) dispatch(gitContextChanged(changes));
    };
    if (getState().gitContext.newsOfRemotes === 'unknown') note({ newsOfRemotes: 'asking' });
    try {
      await host.main.request('git:fetch', { ...request, silent });
      note({ isRepoCredentialsValid: true, newsOfRemotes: 'known' });
    } catch (error) {
      const isRefused = hasGitErrorCode(error, 'authCanceledByUser');
      note({ newsOfRemotes: 'unknown', ...(isRefused && { isRepoCredentialsValid: false }) });
    }
  };

type Known = Pick<GitContextState, 'isRepoCredentialsValid' | 'newsOfRemotes'>;

/** For whoever comes to see what is new. Where a password is wanted, it rests until the person has given that. */
export const askRemotes: Thunk<Promise<void>> = async function askRemotesAction(dispatch, getState) {
  const { remotes, isRepoCredentialsValid, newsOfRemotes } = getState().gitContext;
  if (remotes.length === 0 || !isRepoCredentialsValid || newsOfRemotes === 'asking' || isRepositoryLoading(getState()))
    return;
  dispatch(gitContextChanged({ newsOfRemotes: 'asking' }));
  await dispatch(fetchRemotes({ silent: true }));
};
