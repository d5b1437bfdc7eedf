import type { GitErrorCode } from '../../common/git/errorCodes.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { omit } from '../../model/objects.ts';
import { getModelDetectionType, gitOptions, type GitOptions } from '../store/gitOptions.ts';
import type { Thunk, WindowStore } from '../store/store.ts';
import { gitContextChanged, type GitClientState } from './gitContext.ts';
import { refreshRepositoryFiles, reopenRepository } from './repository.ts';

/** Finds git at the start, and opens the repository that was open last. */
export const initializeRepositoryContext: Thunk<Promise<void>> = async function initializeRepositoryContextAction(
  dispatch,
  getState,
) {
  const { problem, gitBinaryCustomFoundPath: gitBinaryPath } = await dispatch(chooseGitClient({ isInit: true }));
  // The system names no git, but there is one.
  if (gitBinaryPath) dispatch(gitOptions.change({ useSystemGitClient: false, gitBinaryPath }));
  if (!problem && gitOptions.get(getState()).keepLastRepositoryOpened) await dispatch(reopenRepository);
};

/** Applies changes of git's options at once. */
export const watchGitOptions = ({ dispatch, getState, subscribe }: WindowStore): void => {
  const read = () => ({ ...gitOptions.get(getState()), modelDetectionType: getModelDetectionType(getState()) });
  let known = read();
  subscribe(() => {
    const before = known;
    known = read();
    const isOtherClient =
      known.useSystemGitClient !== before.useSystemGitClient || known.gitBinaryPath !== before.gitBinaryPath;
    if (isOtherClient) void dispatch(chooseGitClient());
    if (known.modelDetectionType !== before.modelDetectionType) void dispatch(refreshRepositoryFiles);
  });
};

interface FoundGit extends GitClientState {
  readonly gitBinaryCustomFoundPath?: string;
}

/** From now on, the git of the options runs. Where it can't, the page of the repository says so. */
const chooseGitClient = ({ isInit }: Pick<GitToFind, 'isInit'> = {}): Thunk<Promise<FoundGit>> =>
  async function chooseGitClientAction(dispatch, getState, { host }) {
    const found = await dispatch(findGitClient({ isInit }));
    dispatch(gitContextChanged({ gitClient: omit<GitClientState>(found, ['gitBinaryCustomFoundPath']) }));
    const { useSystemGitClient, gitBinaryPath } = gitOptions.get(getState());
    const path = found.gitBinaryCustomFoundPath ?? (useSystemGitClient ? null : gitBinaryPath);
    if (!found.problem) await host.main.request('git:setGitBinaryPath', { gitBinaryPath: path });
    return found;
  };

interface GitToFind extends Partial<Pick<GitOptions, 'useSystemGitClient' | 'gitBinaryPath'>> {
  readonly isInit?: boolean | undefined;
}

/** Whether a git can be used: that of the options, unless another one is named. */
export const findGitClient = ({ isInit, ...named }: GitToFind = {}): Thunk<Promise<FoundGit>> =>
  async function findGitClientAction(_dispatch, getState, { host: { main } }) {
    const { useSystemGitClient, gitBinaryPath } = { ...gitOptions.get(getState()), ...named };
    try {
      return await main.request('git:checkGitClient', { useSystemGitClient, gitBinaryPath, isInit });
    } catch (error) {
      main.push('log:write', { kind: 'error', title: 'Looking for git', data: toPlainError(error) });
      return { problem: (error as { readonly code?: GitErrorCode }).code ?? 'gitClientNotExecutable' };
    }
  };

const shownRecentFiles = 5;

/** Which of the models that were used last lie in a repository. */
export const getRecentFilesVersionedGit: Thunk<Promise<void>> = async function getRecentFilesVersionedGitAction(
  dispatch,
  getState,
  { host: { main } },
) {
  const { recent, gitContext } = getState();
  const recentFiles = recent.recentFiles.flatMap(({ filePath }) => filePath ?? []).slice(0, shownRecentFiles);
  if (!gitContext.gitClient.gitVersion || recentFiles.length === 0) return;
  // Models without this mark are shown all the same, so a failure is only in the git log.
  const versioned = await main.request('git:getRecentFilesVersionedGit', { recentFiles }).catch(() => undefined);
  if (versioned) dispatch(gitContextChanged(versioned));
};
