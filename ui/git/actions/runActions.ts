import type { ChainAnswer, GitFailure, RepositoryFile } from '../../../common/git/records.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getAction, gitActionChanged, gitContextChanged, type GitAction } from '../gitContext.ts';
import { showGitError } from '../gitErrors.ts';
import { changeWorkTree } from '../openModel.ts';
import { applyFilesUpdate, getChangedFiles } from '../repositoryFiles.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';

/** The panels say these themselves, and offer what can be done. */
const shownByPanels: readonly (string | number | undefined)[] = ['mergeConflictsOnPull', 'applyStashConflicts'];

/**
 * Does something in several steps. The panel of the action rests meanwhile, and shows the steps afterwards; a failure is
 * said as well. Tells whether all went well.
 */
export const runGitAction = (
  action: GitAction,
  work: Thunk<Promise<ChainAnswer | undefined>>,
): Thunk<Promise<boolean>> =>
  async function runGitActionAction(dispatch) {
    dispatch(gitActionChanged({ action, isLoading: true, actionStatuses: [] }));
    let failure: GitFailure | undefined;
    try {
      const answer = await dispatch(work);
      if (!answer) return false;
      const { gitOperationStatuses, error } = answer;
      dispatch(gitActionChanged({ action, actionStatuses: gitOperationStatuses }));
      failure = error ?? gitOperationStatuses.find(({ result }) => result === 'error')?.error;
    } catch (error) {
      failure = error as Error;
    } finally {
      dispatch(gitActionChanged({ action, isLoading: false }));
    }
    if (failure && !shownByPanels.includes(failure.code)) await dispatch(showGitError(failure));
    return !failure;
  };

/** What a commit, a stash or a discard takes: all that has changed, but for what the person has left out. */
export const getFilesOfAction = (state: WindowState, action: GitAction): readonly RepositoryFile[] => {
  const { filesToSkip } = getAction(state, action);
  const changed = getChangedFiles(state.gitContext.files);
  return filesToSkip.length > 0 ? changed.filter(({ filePath }) => !filesToSkip.includes(filePath)) : changed;
};

export const commitFiles = (commitMessage: string): Thunk<Promise<boolean>> =>
  runGitAction('commit', async function commitFilesAction(dispatch, getState, { host }) {
    const { committedFiles: updatedFiles = [], ...answer } = await host.main.request('git:commitFiles', {
      ...getRepositoryRequest(getState()),
      filePaths: getFilesOfAction(getState(), 'commit').map(({ filePath }) => filePath),
      commitMessage,
      isMergeCommit: getState().gitContext.isMergeInProgress,
    });
    const { files } = getState().gitContext;
    dispatch(gitContextChanged({ files: applyFilesUpdate(files, { updatedFiles, deletedPaths: [] }) }));
    return answer;
  });

/** A branch that no remote has yet is published, and follows that one from then on. */
export const pushCommits: Thunk<Promise<boolean>> = async function pushCommitsAction(dispatch) {
  const isPushed = await dispatch(runGitAction('push', requestPush));
  if (isPushed) dispatch(gitContextChanged({ isRepoCredentialsValid: true }));
  return isPushed;
};

const requestPush: Thunk<Promise<ChainAnswer>> = function requestPushAction(_dispatch, getState, { host }) {
  const { currentBranch } = getState().gitContext;
  return host.main.request('git:pushCommits', {
    ...getRepositoryRequest(getState()),
    sourceBranch: currentBranch.name,
    setUpstream: !currentBranch.upstream,
  });
};

export interface Pull {
  /** Of a remote, or a local one, or a tag. The one that the current branch follows when left out. */
  readonly sourceBranch?: string | undefined;
  /** The folder that takes the files, where they come from another repository. */
  readonly subtreeFolderPath?: string;
}

/** Brings the commits of another branch into the current one. */
export const pullCommits = (
  { sourceBranch, subtreeFolderPath }: Pull = {},
  action: Extract<GitAction, 'pull' | 'pullSubtree' | 'merge'> = 'pull',
): Thunk<Promise<boolean>> =>
  runGitAction(action, function pullCommitsAction(dispatch, getState, { host }) {
    const { currentBranch } = getState().gitContext;
    const request = {
      ...getRepositoryRequest(getState()),
      sourceBranch: sourceBranch ?? currentBranch.upstream,
      subtreeFolderPath,
    };
    return dispatch(
      changeWorkTree(async () => dispatch(noteConflicts(await host.main.request('git:pullCommits', request)))),
    );
  });

/** Before anything looks at the files: those in conflict can't be read as models. */
const noteConflicts = (answer: ChainAnswer): Thunk<ChainAnswer> =>
  function noteConflictsAction(dispatch) {
    const { mergeConflicts, isMergeInProgress = false } = answer;
    if (mergeConflicts) dispatch(gitContextChanged({ mergeConflicts, isMergeInProgress }));
    return answer;
  };
