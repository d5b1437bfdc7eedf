/*
 * Opens the dialog for the details of a pull request and sends the changed version to the
 * provider. What the provider answers, not what was sent, goes into the state, and then the events
 * are read again.
 */
import type { PullRequest } from '../../../common/git/providers.ts';
import { defineDialog, openDialog } from '../../frame/dialogs/dialogs.ts';
import type { Thunk } from '../../store/store.ts';
import { reviewChanged } from './pullRequests.ts';
import { askRepositoryProvider, changeAtProvider } from './questions.ts';
import { updateReviewEvents } from './review.ts';

export const detailsDialog = defineDialog<PullRequest>('pullRequestDetails');

/** Lets the person change title and description. The dialog stays until the provider has taken them. */
export const editPullRequest = (pullRequest: PullRequest): Thunk<Promise<void>> =>
  async function editPullRequestAction(dispatch) {
    await dispatch(openDialog(detailsDialog, pullRequest));
  };

export const updatePullRequest = (pullRequest: PullRequest): Thunk<Promise<boolean>> =>
  changeAtProvider(async function updatePullRequestAction(dispatch) {
    const { number } = pullRequest;
    const changed = await dispatch(askRepositoryProvider('updatePR', { pullRequest }));
    // Stands after the request, so a refused change leaves the shown pull request as it was. The
    // chosen verdict goes back to a plain comment.
    dispatch(reviewChanged({ number, pullRequest: changed, verdict: 'comment' }));
    await dispatch(updateReviewEvents(number));
  });
