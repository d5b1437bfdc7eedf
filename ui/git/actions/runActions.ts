import type { ChainAnswer, GitFailure, RepositoryFile } from '../../../common/git/records.ts';
import type { Peer } from '../../../common/messages/peer.ts';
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

/** Puts the files back as they were committed last. New ones are removed: ask first. */
export const discardChanges: Thunk<Promise<boolean>> = runGitAction(
  'discard',
  function discardChangesAction(dispatch, getState, { host }) {
    const chosen = getFilesOfAction(getState(), 'discard');
    const added = chosen.filter(({ fileStatus }) => fileStatus === 'added');
    const request = {
      ...getRepositoryRequest(getState()),
      discardAllChanges: chosen.length === getChangedFiles(getState().gitContext.files).length,
      addedFilePaths: added.map(({ filePath }) => filePath),
      modifedFilePaths: chosen.filter((file) => !added.includes(file)).map(({ filePath }) => filePath),
    };
    const filePaths = chosen.map(({ filePath }) => filePath);
    return dispatch(changeWorkTree(() => host.main.request('git:discardChanges', request), filePaths));
  },
);

/** `stash` is its hash. */
export const applyStash = (stash: string, { shouldPopStash = false } = {}): Thunk<Promise<boolean>> =>
  runMerging('applyStash', (state, main) =>
    main.request('git:applyStash', { ...getRepositoryRequest(state), stash, shouldPopStash }),
  );

/** Its changes are lost with it: ask first. */
export const dropStash = (stash: string): Thunk<Promise<boolean>> =>
  runGitAction('dropStash', (_dispatch, getState, { host }) =>
    host.main.request('git:dropStash', { ...getRepositoryRequest(getState()), stash }),
  );

export interface Pull {
  /** Of a remote. The one that the current branch follows when left out. */
  readonly sourceBranch?: string | undefined;
  /** The folder that takes the files, where they come from another repository. */
  readonly subtreeFolderPath?: string;
}

/** Fetches, and brings the commits of a remote's branch into the current one. */
export const pullCommits = ({ sourceBranch, subtreeFolderPath }: Pull = {}): Thunk<Promise<boolean>> =>
  runMerging(subtreeFolderPath ? 'pullSubtree' : 'pull', (state, main) =>
    main.request('git:pullCommits', {
      ...getRepositoryRequest(state),
      sourceBranch: sourceBranch ?? state.gitContext.currentBranch.upstream,
      subtreeFolderPath,
    }),
  );

/** Brings the commits of a branch that is here already into the current one. */
export const mergeBranch = (sourceBranch: string): Thunk<Promise<boolean>> =>
  runMerging('merge', (state, main) =>
    main.request('git:mergeBranch', { ...getRepositoryRequest(state), sourceBranch }),
  );

/** For whatever may begin or end conflicts. */
export const runMerging = (
  action: GitAction,
  request: (state: WindowState, main: Peer) => Promise<ChainAnswer>,
): Thunk<Promise<boolean>> =>
  runGitAction(action, function mergeAction(dispatch, getState, { host }) {
    const merge = async () => {
      const answer = await request(getState(), host.main);
      // Before anything looks at the files: those in conflict can't be read as models.
      const { error, mergeConflicts = [], isMergeInProgress = false } = answer;
      if (!error || answer.mergeConflicts) dispatch(gitContextChanged({ mergeConflicts, isMergeInProgress }));
      return answer;
    };
    return dispatch(changeWorkTree(merge));
  });
