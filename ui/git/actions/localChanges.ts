import type { FileVersion } from '../../../common/git/channels.ts';
import type { ChainAnswer } from '../../../common/git/records.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { fetchRemotes } from '../fetchRemotes.ts';
import { getAction, gitActionChanged, gitContextChanged, type GitAction } from '../gitContext.ts';
import { changeWorkTree, findPathInRepository } from '../openModel.ts';
import { applyFilesUpdate, getChangedFiles } from '../repositoryFiles.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';
import { changeRefusedMessage } from './refusedMessage.ts';
import { getFilesOfAction, runGitAction } from './runGitAction.ts';

interface ReviewedFiles {
  readonly filePaths: readonly string[];
  /** What the commit has of files of which it takes only a part. */
  readonly versions: readonly FileVersion[];
}

/** Commits the files. Without a review, these are all that the person hasn't left out. */
export const commitFiles = (commitMessage: string, reviewed?: ReviewedFiles): Thunk<Promise<boolean>> =>
  runGitAction('commit', async function commitFilesAction(dispatch, getState, { host }) {
    const { committedFiles: updatedFiles = [], ...answer } = await host.main.request('git:commitFiles', {
      ...getRepositoryRequest(getState()),
      filePaths: getFilesOfAction(getState(), 'commit').map(({ filePath }) => filePath),
      ...reviewed,
      commitMessage,
      isMergeCommit: getState().gitContext.isMergeInProgress,
    });
    const { files } = getState().gitContext;
    dispatch(gitContextChanged({ files: applyFilesUpdate(files, { updatedFiles, deletedPaths: [] }) }));
    return dispatch(changeRefusedMessage(answer));
  });

/** A branch that no remote has yet is published, and follows that one from then on. */
export const pushCommits: Thunk<Promise<boolean>> = async function pushCommitsAction(dispatch) {
  const isPushed = await dispatch(runGitAction('push', requestPush));
  if (isPushed) dispatch(gitContextChanged({ isRepoCredentialsValid: true }));
  return isPushed;
};

/** Pushes as the last step of another action, whose panel shows that step, too. */
export const pushAfter = (action: GitAction): Thunk<Promise<boolean>> =>
  async function pushAfterAction(dispatch, getState) {
    dispatch(gitActionChanged({ action, isLoading: true }));
    const isPushed = await dispatch(pushCommits);
    const actionStatuses = [action, 'push' as const].flatMap((each) => getAction(getState(), each).actionStatuses);
    dispatch(gitActionChanged({ action, isLoading: false, actionStatuses }));
    // The panel for pushing would show it beside the next commits, as if they had been pushed.
    if (isPushed) dispatch(gitActionChanged({ action: 'push', actionStatuses: [] }));
    return isPushed;
  };

const requestPush: Thunk<Promise<ChainAnswer>> = async function requestPushAction(dispatch, getState, { host }) {
  const { currentBranch } = getState().gitContext;
  const answer = await host.main.request('git:pushCommits', {
    ...getRepositoryRequest(getState()),
    sourceBranch: currentBranch.name,
    setUpstream: !currentBranch.upstream,
  });
  // The remote may have commits that aren't known here yet.
  if (answer.error) void dispatch(fetchRemotes({ silent: true }));
  return answer;
};

/** Takes all that has changed, but for what was left out, out of the files, and keeps it for later. */
export const stashFiles = (stashMessage: string): Thunk<Promise<boolean>> =>
  runGitAction('stash', function stashFilesAction(dispatch, getState, { host }) {
    const changed = getChangedFiles(getState().gitContext.files);
    const chosen = getFilesOfAction(getState(), 'stash');
    const request = {
      ...getRepositoryRequest(getState()),
      ...(chosen.length < changed.length && { filePaths: chosen.map(({ filePath }) => filePath) }),
      stashMessage,
    };
    return dispatch(changeWorkTree(() => host.main.request('git:stashFiles', request)));
  });

/** New files are removed, all others become what was committed last. */
export const getDiscardRequest = (state: WindowState) => {
  const chosen = getFilesOfAction(state, 'discard');
  const pathsOf = (isAdded: boolean) =>
    chosen.filter(({ fileStatus }) => (fileStatus === 'added') === isAdded).map(({ filePath }) => filePath);
  return { addedFilePaths: pathsOf(true), modifedFilePaths: pathsOf(false) };
};

/** Nothing brings the changes back: ask first, about these files. */
export const discardChanges = (files: ReturnType<typeof getDiscardRequest>): Thunk<Promise<boolean>> =>
  runGitAction('discard', function discardChangesAction(dispatch, getState, { host }) {
    const discard = () => host.main.request('git:discardChanges', { ...getRepositoryRequest(getState()), ...files });
    const openPath = findPathInRepository(getState());
    const isDiscarded = [...files.addedFilePaths, ...files.modifedFilePaths].some((path) => path === openPath);
    return isDiscarded ? dispatch(changeWorkTree(discard, { isDiscarded })) : discard();
  });

/** Asks first, since the changes in the stash are lost with it. */
export const dropStash = (stash: string): Thunk<Promise<boolean>> =>
  runGitAction('dropStash', (_dispatch, getState, { host }) =>
    host.main.request('git:dropStash', { ...getRepositoryRequest(getState()), stash }),
  );
