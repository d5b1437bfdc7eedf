import { toPlainError } from '../../common/messages/plainError.ts';
import type { GitErrorCode } from '../../common/git/errorCodes.ts';
import { gitOptions, type GitOptions } from '../store/gitOptions.ts';
import type { Thunk } from '../store/store.ts';
import { gitContextChanged, type GitClientState } from './gitContext.ts';
import { reopenRepository } from './repository.ts';

/** At the start: finds git, and opens the repository that was open last. */
export const initializeRepositoryContext: Thunk<Promise<void>> = async function initializeRepositoryContextAction(
  dispatch,
  getState,
  { host },
) {
  const { gitBinaryCustomFoundPath: gitBinaryPath, ...client } = await dispatch(findGitClient({ isInit: true }));
  dispatch(gitContextChanged({ gitClient: client }));
  if (client.problem) return;

  // The system names no git, but there is one.
  if (gitBinaryPath) dispatch(gitOptions.change({ useSystemGitClient: false, gitBinaryPath }));
  const options = gitOptions.get(getState());
  await host.main.request('git:setGitBinaryPath', {
    gitBinaryPath: options.useSystemGitClient ? null : options.gitBinaryPath,
  });
  void dispatch(getRecentFilesVersionedGit);
  if (options.keepLastRepositoryOpened) await dispatch(reopenRepository);
};

interface GitToFind extends Partial<Pick<GitOptions, 'useSystemGitClient' | 'gitBinaryPath'>> {
  readonly isInit?: boolean;
}

/** Whether a git can be used: that of the options, unless another one is named. */
export const findGitClient = ({ isInit, ...named }: GitToFind = {}): Thunk<
  Promise<GitClientState & { readonly gitBinaryCustomFoundPath?: string }>
> =>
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
  // It is a mark beside a name: without it, nothing is missing. The git log has the reason.
  const versioned = await main.request('git:getRecentFilesVersionedGit', { recentFiles }).catch(() => undefined);
  if (versioned) dispatch(gitContextChanged(versioned));
};
