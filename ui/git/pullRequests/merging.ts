import { hasGitErrorCode } from '../../../common/git/errorCodes.ts';
import type { MergeMethod, PullRequest, ReviewEvent } from '../../../common/git/providers.ts';
import type { ChainAnswer } from '../../../common/git/records.ts';
import { getDefaultRemote } from '../../../common/git/remoteAddress.ts';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { titleOfProvider } from '../../../config/texts/providerWording.ts';
import { closeButton, showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { openAddress } from '../../frame/openAddress.ts';
import { showToast } from '../../frame/toast/toast.ts';
import { saveSetting } from '../../store/savedSettings.ts';
import type { Thunk } from '../../store/store.ts';
import { autoSolveConflicts } from '../actions/autoSolveConflicts.ts';
import { changeRefusedMessage } from '../actions/refusedMessage.ts';
import { solveModels } from '../actions/resolveConflicts.ts';
import { runGitAction } from '../actions/runGitAction.ts';
import { fetchRemotes } from '../fetchRemotes.ts';
import { showGitError } from '../gitErrors.ts';
import { findRepositoryAccount } from '../repositoryAccount.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';
import { decrementOpenPullRequestCounts } from './lists.ts';
import { pullRequestsChanged, reviewChanged } from './pullRequests.ts';
import { askRepositoryProvider, changeAtProvider } from './questions.ts';
import { checkSourceBranch, readPullRequestAgain, recentMergeMethodKey, updateReviewEvents } from './review.ts';

export const mergeMethodTexts: Readonly<Record<MergeMethod, TextKey>> = {
  merge: 'GIT_CONTEXT_ACTIONS_MERGE_PR___MERGE',
  mergeCommit: 'GIT_CONTEXT_ACTIONS_MERGE_PR___MERGE_COMMIT',
  squash: 'GIT_CONTEXT_ACTIONS_MERGE_PR___SQUASH',
  squashAndFastForwardOnly: 'GIT_CONTEXT_ACTIONS_MERGE_PR___SQUASH_AND_FAST_FORWARD_ONLY',
  rebase: 'GIT_CONTEXT_ACTIONS_MERGE_PR___REBASE',
  rebaseAndMerge: 'GIT_CONTEXT_ACTIONS_MERGE_PR___REBASE_AND_MERGE',
  rebaseAndFastForwardOnly: 'GIT_CONTEXT_ACTIONS_MERGE_PR___REBASE_AND_FAST_FORWARD_ONLY',
  fastForward: 'GIT_CONTEXT_ACTIONS_MERGE_PR___FAST_FORWARD',
  fastForwardOnly: 'GIT_CONTEXT_ACTIONS_MERGE_PR___FAST_FORWARD_ONLY',
};

interface Merge {
  readonly mergeMethod?: MergeMethod | undefined;
  readonly deleteSourceBranch: boolean;
  /** The number of the pull request, if it isn't the one that is looked at. */
  readonly number?: number;
}

/** Merges the pull request at its provider. Tells whether it is merged. */
export const mergePullRequest = ({ mergeMethod, deleteSourceBranch, ...given }: Merge): Thunk<Promise<boolean>> =>
  async function mergePullRequestAction(dispatch, getState) {
    const { review } = getState().pullRequests;
    const { number = review?.number } = given;
    if (number === undefined) return false;
    let pullRequest = review?.number === number ? review.pullRequest : undefined;
    let refusal: Error | undefined;
    const isDone = await dispatch(
      changeAtProvider(async function askForMergeAction() {
        pullRequest ??= await dispatch(askRepositoryProvider('getPullRequestByNumber', { prNumber: number }));
        const request = { pullRequest, deleteSourceBranch, ...(mergeMethod && { mergeMethod }) };
        let merged: PullRequest;
        try {
          merged = await dispatch(askRepositoryProvider('mergePR', request));
        } catch (error) {
          if (!hasGitErrorCode(error, 'providerMergePRIssue')) throw error;
          refusal = error as Error;
          return;
        }
        // Some providers go on merging after they have answered.
        if (merged.state !== 'open') dispatch(decrementOpenPullRequestCounts(pullRequest));
        dispatch(reviewChanged({ number, pullRequest: merged, isSourceBranchOutOfDate: false }));
        if (mergeMethod) {
          dispatch(pullRequestsChanged({ recentMergeMethod: mergeMethod }));
          void dispatch(saveSetting(recentMergeMethodKey, mergeMethod));
        }
        await dispatch(updateReviewEvents(number));
      }),
    );
    if (refusal && pullRequest) {
      await dispatch(showMergeRefusal(pullRequest, refusal));
      return false;
    }
    // There are commits to pull now, and maybe a branch less.
    if (isDone) void dispatch(fetchRemotes({ silent: true }));
    return isDone;
  };

/** Providers have conditions that only their own pages tell. */
const showMergeRefusal = ({ url }: PullRequest, { message }: Error): Thunk<Promise<void>> =>
  async function showMergeRefusalAction(dispatch, getState) {
    const provider = titleOfProvider(findRepositoryAccount(getState())?.provider ?? 'github');
    const open = getText('GIT_ERROR_MODAL_MERGE_PR_MESSAGE_2', { provider }).trim();
    const choice = await dispatch(
      showMessageBox({
        type: 'error',
        title: getText('GIT_ERROR_MODAL_GENERAL_TITLE'),
        message: [
          getText('GIT_ERROR_MODAL_MERGE_PR_MESSAGE_1'),
          `${open} `,
          getText('GIT_ERROR_MODAL_MERGE_PR_MESSAGE_3'),
        ].join(''),
        advice: message,
        buttons: {
          open: getText('GIT_CONTEXT_ASSIGNEES_BAR___LINK', { provider }),
          close: getText('MODAL_WINDOW___CLOSE'),
        },
      }),
    );
    if (choice === 'open') dispatch(openAddress(url));
  };

const describeUpdated = ({ sourceBranch }: PullRequest): string =>
  [
    getText('GIT_CONTEXT_ACTIONS__UPDATE_BRANCH_THE_BRANCH_IS_UP_TO_DATE_1'),
    sourceBranch,
    getText('GIT_CONTEXT_ACTIONS__UPDATE_BRANCH_THE_BRANCH_IS_UP_TO_DATE_2'),
  ].join('');

/**
 * Brings what is new in the target branch into the source branch at its remote. The files that the person works on stay
 * as they are; models in conflict are solved as differences.
 */
export const updateSourceBranch: Thunk<Promise<boolean>> = runGitAction(
  'updateSourceBranch',
  async function updateSourceBranchAction(dispatch, getState, { host: { main } }) {
    const { pullRequest } = getState().pullRequests.review ?? {};
    const remote = getDefaultRemote(getState().gitContext.remotes)?.name;
    if (!pullRequest || remote === undefined) return undefined;
    const request = getRepositoryRequest(getState());
    const { tempWorktreeFolderPath, ...begun } = await main.request('git:updateSourceBranch', {
      ...request,
      sourceBranch: `${remote}/${pullRequest.sourceBranch}`,
      targetBranch: `${remote}/${pullRequest.targetBranch}`,
    });
    const { number } = pullRequest;
    /** What the decisions on the screen have made, before the work of others joined it. */
    let decidedCommit: string | undefined;
    /** Pushes what is merged, until nothing is left of it but questions for the person. */
    const goOn = async (merged: ChainAnswer): Promise<ChainAnswer> => {
      const solved = merged.mergeConflicts?.length
        ? await dispatch(autoSolveConflicts(merged, tempWorktreeFolderPath))
        : merged;
      const update = await dispatch(changeRefusedMessage(solved, tempWorktreeFolderPath));
      if (update.error || update.mergeConflicts?.length) return update;
      const worktree = getRepositoryRequest(getState(), tempWorktreeFolderPath);
      decidedCommit ??= await main.request('git:getBranchHeadCommitHash', worktree);
      const { isSourceBranchOutOfDate, ...end } = await main.request('git:pushTemporaryBranch', request);
      dispatch(reviewChanged({ number, isSourceBranchOutOfDate }));
      // Somebody else has pushed to the branch meanwhile.
      return end.mergeConflicts?.length ? goOn(end) : end;
    };

    let answer = await goOn(begun);
    for (let isFirst = true; answer.mergeConflicts?.length; isFirst = false) {
      if (!isFirst) {
        const title = getText('GIT_CONTEXT_SOLVE_CONFLICTS_SCREEN___TITLE');
        const { message = '' } = answer.error ?? {};
        await dispatch(showMessageBox({ type: 'info', title, message, buttons: closeButton }));
      }
      let isFailureShown = false;
      decidedCommit = undefined;
      const end = (writeSolved?: Thunk<Promise<void>>) => async () => {
        // After a failure, others' commits may have joined the decisions, which would be written over them.
        if (decidedCommit) await main.request('git:returnToDecisions', { ...request, commit: decidedCommit });
        if (writeSolved) await dispatch(writeSolved);
        const repository = getRepositoryRequest(getState(), tempWorktreeFolderPath);
        answer = await goOn(await main.request('git:resolveConflicts', { ...repository, mergeType: 'markAsResolved' }));
        // The decisions stay on the screen until they have arrived.
        isFailureShown = answer.error !== undefined && !answer.mergeConflicts?.length;
        if (isFailureShown) await dispatch(showGitError(answer.error));
        return !isFailureShown;
      };
      const isSolved = await dispatch(solveModels({ repositoryFolderPath: tempWorktreeFolderPath, end }));
      if (isFailureShown) return undefined;
      if (!isSolved) return answer;
    }
    if (answer.error) return answer;
    // Azure DevOps only merges if the request names the newest commit.
    await Promise.all([dispatch(readPullRequestAgain(number)), dispatch(updateReviewEvents(number))]);
    dispatch(showToast(describeUpdated(pullRequest)));
    return answer;
  },
);

/** Whether somebody wants changes, and hasn't judged otherwise since. */
const hasOpenRequestForChanges = (events: readonly ReviewEvent[]): boolean => {
  const verdicts = events.flatMap((event) =>
    event.event === 'reviewed' && event.state !== 'commented' ? [[event.author?.username, event.state] as const] : [],
  );
  return [...new Map(verdicts).values()].some((state) => state === 'changesRequested' || state === 'rejected');
};

/** Warns before a branch is merged that somebody wants to be changed, or that lacks what is new in its target. */
export const askAndMerge = (merge: Merge): Thunk<Promise<boolean>> =>
  async function askAndMergeAction(dispatch, getState) {
    const { review } = getState().pullRequests;
    const { pullRequest } = review ?? {};
    const { repositoryFolderPath } = getState().gitContext;
    // After each wait, the person may be looking at another pull request, or have opened another repository.
    const isStillOpen = (): boolean => getState().gitContext.repositoryFolderPath === repositoryFolderPath;
    const mergeMethod = getText(mergeMethodTexts[merge.mergeMethod ?? 'merge']);
    if (review && hasOpenRequestForChanges([...review.reviewEvents, ...review.recentReviewEvents])) {
      const choice = await dispatch(
        showMessageBox({
          type: 'warning',
          title: mergeMethod,
          message: getText('MODAL_WINDOW___UNRESOLVED_REQUEST_FOR_CHANGES'),
          buttons: { merge: mergeMethod, cancel: getText('MODAL_WINDOW___CANCEL') },
        }),
      );
      if (choice !== 'merge') return false;
    }
    if (!review || !pullRequest) return dispatch(mergePullRequest(merge));
    const { number, sourceBranch, targetBranch } = pullRequest;
    const mergeThis = mergePullRequest({ ...merge, number });
    const isOutOfDate = review.isSourceBranchOutOfDate ?? (await dispatch(waitForSourceBranch));
    if (!isStillOpen()) return false;
    if (!isOutOfDate) return dispatch(mergeThis);
    // Only the pull request on the screen can be updated.
    if (getState().pullRequests.review?.number !== number) return false;
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('GIT_WARNING_MODAL___SOURCE_BRANCH_IS_OUT_OF_DATE'),
        message: [
          getText('GIT_ERROR_MODAL_THE_BRANCH_IS_OUT_OF_DATE_1'),
          sourceBranch,
          getText('GIT_ERROR_MODAL_THE_BRANCH_IS_OUT_OF_DATE_2'),
          `${targetBranch}.`,
        ].join(''),
        advice: getText('GIT_ERROR_MODAL_THE_BRANCH_IS_OUT_OF_DATE_3'),
        buttons: {
          update: getText('GIT_WARNING_MODAL___SOURCE_BRANCH_IS_OUT_OF_DATE_UPDATE_BUTTON', { mergeMethod }),
          merge: mergeMethod,
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    if (choice === 'merge') return dispatch(mergeThis);
    if (choice !== 'update' || !(await dispatch(updateSourceBranch))) return false;
    return isStillOpen() && dispatch(mergeThis);
  };

/** Git may still be fetching the branches when a person merges them. The screen is disabled until it has. */
const waitForSourceBranch: Thunk<Promise<boolean>> = async function waitForSourceBranchAction(dispatch) {
  let isOutOfDate = false;
  await dispatch(
    changeAtProvider(async function checkBeforeMergingAction() {
      isOutOfDate = await dispatch(checkSourceBranch);
    }),
  );
  return isOutOfDate;
};
