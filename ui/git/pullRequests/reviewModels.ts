/*
 * Prepares a pull request for comparison in git and hands it over as a `Comparison`.
 * `reviewPullRequest` first finds the merge base while missing commits are fetched, then settles
 * which remote holds the source branch, and only then starts the review. Requests with a merge
 * commit are read from the default remote; others that come from a fork may need a remote of their
 * own, which is reused or set up. Where a step gives nothing, the run ends before the review.
 */
import type { Comparison } from '../../../common/git/records.ts';
import { toRemoteReference } from '../../../common/git/references.ts';
import type { MergeBase, PullRequest } from '../../../common/git/providers.ts';
import { getDefaultRemote, parseRemoteAddress } from '../../../common/git/remoteAddress.ts';
import { getText } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { fetchRemotes } from '../fetchRemotes.ts';
import { ensureRemote } from '../newRemote/setRemote.ts';
import { reviewChanges } from '../review.ts';
import { getRepositoryRequest, runOnRepository } from '../runOnRepository.ts';
import { askRepositoryProvider, showRepositoryError } from './questions.ts';
import { findReviewTraits } from './review.ts';

/** Shows what the pull request changes: models as differences of the model, other files line by line. */
export const reviewPullRequest: Thunk<Promise<void>> = async function reviewPullRequestAction(dispatch, getState) {
  const { pullRequest } = getState().pullRequests.review ?? {};
  const remote = getDefaultRemote(getState().gitContext.remotes)?.name;
  if (!pullRequest || remote === undefined) return;
  const { mergeCommitSha, sourceBranch, targetBranch } = pullRequest;

  const merge = await dispatch(runOnRepository(fetchAndFindMergeBase(pullRequest)));
  if (!merge) return;
  if (merge.isUnclear) await dispatch(showIncompleteReview(pullRequest));
  // A fork that is new here is fetched as it is added.
  const source = mergeCommitSha ? remote : await dispatch(findSourceRemote(pullRequest, remote));
  if (source === undefined) return;
  // The target is taken from the default remote, the source perhaps from a fork's. With the
  // default remote "origin", the target "main" and the source "fix" on a remote "ann", the
  // references are made from origin/main and ann/fix.
  const comparison: Comparison = {
    compareType: 'pr',
    comparisonData: {
      from: toRemoteReference(`${remote}/${targetBranch}`),
      to: toRemoteReference(`${source}/${sourceBranch}`),
      ...(mergeCommitSha && { mergeCommitSha }),
      ...(merge.mergeBaseSha && { mergeBaseSha: merge.mergeBaseSha }),
    },
  };
  await dispatch(reviewChanges(comparison));
};

const fetchAndFindMergeBase = (pullRequest: PullRequest): Thunk<Promise<MergeBase>> =>
  async function fetchAndFindMergeBaseAction(dispatch, getState) {
    const { mergeCommitSha, mergeBaseSha } = pullRequest;
    // Only a merged request at a provider that hides the merge base costs a question. Otherwise
    // the base that came with the pull request is used, which may be undefined.
    const isAsked = mergeCommitSha && findReviewTraits(getState())?.hidesMergeBase;
    // Both run at once, and a failure of either rejects the whole. Only the first result is used.
    const [merge] = await Promise.all([
      isAsked ? dispatch(askRepositoryProvider('getMergeBase', { pullRequest })) : { mergeBaseSha },
      dispatch(fetchWhatIsMissing(mergeCommitSha)),
    ]);
    return merge;
  };

/** Somebody else may have pushed to what is still open. A merge stays as it is. */
const fetchWhatIsMissing = (mergeCommitSha: string | undefined): Thunk<Promise<void>> =>
  async function fetchWhatIsMissingAction(dispatch, getState, { host: { main } }) {
    const request = { ...getRepositoryRequest(getState()), commit: mergeCommitSha ?? '' };
    // A commit that can't be looked up counts as missing, so the error leads to a fetch instead of
    // ending the review. Without a merge commit the lookup is skipped and the fetch always runs.
    const isHere = mergeCommitSha && (await main.request('git:getCommitInfo', request).catch(() => undefined));
    if (!isHere) await dispatch(fetchRemotes());
  };

/** Warns that there may be more changes than those that are shown. */
const showIncompleteReview = ({ targetBranch }: PullRequest): Thunk<Promise<unknown>> =>
  showMessageBox({
    type: 'warning',
    title: getText('GIT_DETAIL_PANE___TAB_REVIEW'),
    message: `The provider doesn’t list all commits of this pull request, so there may be more changes than those of its last commit in ${targetBranch}, which you see next. Its page in the browser shows all.`,
  });

/** A fork is a remote of its own, named after its owner. Nothing when the person keeps that name for another one. */
const findSourceRemote = (
  { sourceBranchOwner, sourceBranchRepoUrl }: PullRequest,
  remote: string,
): Thunk<Promise<string | undefined>> =>
  async function findSourceRemoteAction(dispatch, getState) {
    if (!sourceBranchOwner) return remote;
    const { ssh = '', https = '' } = sourceBranchRepoUrl ?? {};
    if (!ssh && !https) {
      const reason = 'The fork that this pull request comes from is gone, or you may not read it.';
      await dispatch(showRepositoryError(new Error(reason)));
      return undefined;
    }
    const { remotes } = getState().gitContext;
    // A remote with the fork's address is reused whatever its name. The addresses must match to
    // the letter.
    const known = remotes.find(({ ref }) => ref === ssh || ref === https);
    if (known) return known.name;

    // Follows the protocol of the default remote, and takes the other address if the fork lacks
    // that one.
    const remoteUrl = getDefaultRemote(remotes)?.refData?.protocol === 'ssh' ? ssh || https : https || ssh;
    if (!parseRemoteAddress(remoteUrl)) {
      const message = getText('GIT_HISTORY_VIEW_ADD_NEW_REMOTE_URL_INVALID_ERROR_MESSAGE');
      await dispatch(showRepositoryError(new Error(message)));
      return undefined;
    }
    const name = sourceBranchOwner.replaceAll(/[^\w-]+/g, '-').replace(/^-+/, '') || 'fork';
    // People may be called "origin", too.
    const remoteName = name === getDefaultRemote(remotes)?.name ? `${name}-fork` : name;
    const isReached = await dispatch(
      ensureRemote({
        remoteName,
        remoteUrl,
        title: getText('GIT_DETAIL_PANE___TAB_REVIEW'),
        warning: 'GIT_CONTEXT_ACTIONS_MERGE_PR___REVIEW_CHANGES_NEEDS_TO_RESET_REMOTE_REF_WARNING',
      }),
    );
    return isReached ? remoteName : undefined;
  };
