import type { ChainAnswer } from '../../../common/git/records.ts';
import type { Thunk } from '../../store/store.ts';
import { gitContextChanged, type GitAction } from '../gitContext.ts';
import { changeWorkTree } from '../openModel.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';
import { autoSolveConflicts } from './autoSolveConflicts.ts';
import { readMergingModel, type ModelReadAhead } from './readMergingModel.ts';
import { changeRefusedMessage } from './refusedMessage.ts';
import { runGitAction } from './runGitAction.ts';

export interface Pull {
  /** A branch of a remote. When left out, the one that the current branch is pulled from. */
  readonly sourceBranch?: string | undefined;
  /** The folder that takes the files, where they come from another repository. */
  readonly subtreeFolderPath?: string;
}

/** Fetches, and brings the commits of a remote's branch into the current one. */
export const pullCommits = ({ sourceBranch, subtreeFolderPath }: Pull = {}): Thunk<Promise<boolean>> =>
  beginMerge(
    subtreeFolderPath ? 'pullSubtree' : 'pull',
    async function requestPullAction(dispatch, getState, { host }) {
      const { pulledFrom, upstream } = getState().gitContext.currentBranch;
      const answer = await host.main.request('git:pullCommits', {
        ...getRepositoryRequest(getState()),
        sourceBranch: sourceBranch ?? pulledFrom,
        subtreeFolderPath,
        setUpstream: !sourceBranch && !upstream,
      });
      const [fetched] = answer.gitOperationStatuses;
      if (fetched?.result === 'success')
        dispatch(gitContextChanged({ isRepoCredentialsValid: true, newsOfRemotes: 'known' }));
      return answer;
    },
  );

/** Brings the commits of a branch that is here already into the current one. */
export const mergeBranch = (sourceBranch: string): Thunk<Promise<boolean>> =>
  beginMerge('merge', (_dispatch, getState, { host }) =>
    host.main.request('git:mergeBranch', { ...getRepositoryRequest(getState()), sourceBranch }),
  );

/** `stash` is its hash. */
export const applyStash = (stash: string, { shouldPopStash = false } = {}): Thunk<Promise<boolean>> =>
  runMerging('applyStash', async function applyStashAction(dispatch, getState, { host: { main } }) {
    const request = { ...getRepositoryRequest(getState()), stash };
    const answer = await main.request('git:applyStash', { ...request, shouldPopStash });
    const solved = await dispatch(solveUnasked(answer, request.repositoryFolderPath));
    // Git keeps a stash that led to conflicts. Those were solved unasked, so it can go.
    const isKept = shouldPopStash && answer.error && !solved.error;
    if (!isKept) return solved;
    const { gitOperationStatuses, ...end } = await main.request('git:dropStash', request);
    return { ...end, gitOperationStatuses: [...solved.gitOperationStatuses, ...gitOperationStatuses] };
  });

const beginMerge = (action: GitAction, request: Thunk<Promise<ChainAnswer>>): Thunk<Promise<boolean>> =>
  runMerging(action, async function beginMergeAction(dispatch, getState) {
    const { repositoryFolderPath } = getState().gitContext;
    const ahead = dispatch(readMergingModel(repositoryFolderPath));
    try {
      return await dispatch(solveUnasked(await dispatch(request), repositoryFolderPath, ahead));
    } finally {
      ahead.stop();
    }
  });

/** Only conflicts that a person has to decide are left. Meanwhile, another repository may have been opened. */
const solveUnasked = (
  answer: ChainAnswer,
  repositoryFolderPath: string,
  ahead?: ModelReadAhead,
): Thunk<Promise<ChainAnswer>> =>
  async function solveUnaskedAction(dispatch) {
    return answer.mergeConflicts?.length
      ? dispatch(autoSolveConflicts(answer, repositoryFolderPath, { ahead }))
      : answer;
  };

/** Runs an operation that may begin or end conflicts. */
export const runMerging = (
  action: GitAction,
  request: Thunk<Promise<ChainAnswer>>,
  { isUndone = false } = {},
): Thunk<Promise<boolean>> =>
  runGitAction(action, function mergeAction(dispatch, getState) {
    const { repositoryFolderPath } = getState().gitContext;
    const merge = async () => {
      const answer = await dispatch(changeRefusedMessage(await dispatch(request)));
      // The conflicts are noted before anything looks at the files: those in conflict can't be read as models.
      const { error, mergeConflicts = [], isMergeInProgress = false } = answer;
      const isStillOpen = getState().gitContext.repositoryFolderPath === repositoryFolderPath;
      if (isStillOpen && (!error || answer.mergeConflicts)) {
        dispatch(gitContextChanged({ mergeConflicts, isMergeInProgress }));
      }
      return answer;
    };
    return dispatch(changeWorkTree(merge, { isUndone }));
  });
