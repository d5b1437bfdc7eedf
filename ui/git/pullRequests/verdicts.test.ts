/*
 * Checks which submissions a person can choose for a pull request, and when the typed text is
 * enough to send one. Both tests open a review in a store, change it with actions and read the
 * result through the selectors. The expectations hold for an account with the traits of GitHub,
 * where asking for changes needs a reason.
 */
import { expect, test } from 'vitest';
import type { PullRequest } from '../../../common/git/providers.ts';
import { openReview } from '../../../testing/shownReview.ts';
import { newComment } from './comments.ts';
import { changeDraft } from './drafts.ts';
import { pullRequestsChanged, reviewChanged } from './pullRequests.ts';
import { findSubmission, isReadyToSubmit, listSubmissions, type Submission } from './verdicts.ts';

test.each<[string, Partial<PullRequest>, boolean | undefined, readonly string[]]>([
  ['of somebody else', {}, undefined, ['comment', 'approve', 'requestChanges', 'close']],
  ['of somebody else, without the right to write', {}, false, ['comment', 'approve', 'requestChanges']],
  ['of their own', { user: { login: 'Ann', name: '' } }, false, ['comment', 'close']],
  ['that is merged', { state: 'merged' }, true, ['comment']],
])('about a pull request %s, a person can say what the provider takes', (_, pullRequest, isCollaborator, expected) => {
  const { dispatch, getState } = openReview(pullRequest);
  // The key is left out when the case names no right, so the state keeps what it had. Only a
  // definite false takes "close" away.
  dispatch(pullRequestsChanged({ ...(isCollaborator !== undefined && { isCollaborator }) }));
  const options = listSubmissions(getState());

  // Disabled options drop out and the others keep their order, so the order of the list is tested,
  // too.
  expect(options.flatMap(({ value, isDisabled }) => (isDisabled ? [] : value))).toEqual(expected);
});

test.each<[Submission, string, boolean]>([
  ['comment', ' ', false],
  ['comment', 'Well done', true],
  ['approve', '', true],
  ['requestChanges', '', false],
  ['requestChanges', 'A name is missing', true],
])('"%s" with the text "%s" can be sent: %s', (verdict, text, expected) => {
  const { dispatch, getState } = openReview();
  dispatch(reviewChanged({ number: 1, verdict }));
  dispatch(changeDraft(newComment(1), text));

  // The verdict is compared as well, because one that can't be said would turn into "comment" and
  // the readiness would then be about that.
  expect([findSubmission(getState()), isReadyToSubmit(getState())]).toEqual([verdict, expected]);
});
