import { joinPath } from '../frame/dialogs/files/paths.ts';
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

/** Where a file of the open repository lies, or one of another folder that belongs to it. */
export const getWholePath = (filePath: string, repositoryFolderPath?: string): Thunk<string> =>
  function getWholePathAction(_dispatch, getState, { host }) {
    const { pathSeparator: separator } = host.start;
    const folder = repositoryFolderPath ?? getState().gitContext.repositoryFolderPath;
    return joinPath(folder, filePath.replaceAll('/', separator), separator);
  };

/** Disables the screens of the repository during work on all of it. A failure is shown, and undefined is returned. */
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
