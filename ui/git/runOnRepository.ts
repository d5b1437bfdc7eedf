import type { Thunk } from '../store/store.ts';
import type { WindowState } from '../store/state.ts';
import { gitOperationEnded, gitOperationStarted } from './gitContext.ts';
import { showGitError } from './gitErrors.ts';
import { getConnectionOptions } from './repositoryAccount.ts';

/** What every request about the open repository begins with, or about another folder that belongs to it. */
export const getRepositoryRequest = (
  state: Pick<WindowState, 'gitContext' | 'providerAccounts'>,
  repositoryFolderPath = state.gitContext.repositoryFolderPath,
) => ({
  repositoryFolderPath,
  connectionOptions: getConnectionOptions(state),
});

/** Lets the screens of the repository rest during work on all of it. A failure is shown, and nothing comes back. */
export const runOnRepository = <Result>(
  work: Thunk<Promise<Result>>,
  title?: string,
): Thunk<Promise<Result | undefined>> =>
  async function runOnRepositoryAction(dispatch) {
    dispatch(gitOperationStarted());
    let failure: unknown;
    try {
      return await dispatch(work);
    } catch (error) {
      failure = error;
    } finally {
      dispatch(gitOperationEnded());
    }
    await dispatch(showGitError(failure, title));
    return undefined;
  };
