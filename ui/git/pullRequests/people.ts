import type { AssignableUser, PullRequest } from '../../../common/git/providers.ts';
import type { ProviderAccount } from '../../providers/accounts.ts';
import type { Thunk } from '../../store/store.ts';
import { countOwnPart } from './lists.ts';
import { isSamePerson, reviewChanged } from './pullRequests.ts';
import { askRepositoryProvider, changeAtProvider } from './questions.ts';
import { readPullRequestAgain, updateReviewEvents } from './review.ts';
import { reviewTraits } from './traits.ts';

/** How people take part in a pull request. Where some reviewers must agree, the others are optional. */
export type PeopleRole = 'reviewers' | 'optionalReviewers' | 'assignees';

/**
 * Whether a person can be a reviewer. Not every provider lets people review their own pull requests; without a given
 * author, that is the person at the window.
 */
export const canReview = (
  account: ProviderAccount | undefined,
  person: AssignableUser,
  author?: PullRequest['user'],
): boolean => {
  if (!account || reviewTraits[account.provider].canReviewOwn) return true;
  return author ? person.login !== author.login : !isSamePerson(account, person);
};

export const addPeople = (role: PeopleRole, people: readonly AssignableUser[]): Thunk<Promise<boolean>> =>
  changePeople(role, async function addPeopleAction(dispatch, pullRequest) {
    const request =
      role === 'optionalReviewers'
        ? { pullRequest, reviewers: [], optionalReviewers: people }
        : { pullRequest, reviewers: people };
    return role === 'assignees'
      ? dispatch(askRepositoryProvider('addAssignees', { pullRequest, assignees: people }))
      : dispatch(askRepositoryProvider('addReviewers', request));
  });

export const removePerson = (role: PeopleRole, person: AssignableUser): Thunk<Promise<boolean>> =>
  changePeople(role, async function removePersonAction(dispatch, pullRequest) {
    if (role === 'assignees') {
      return dispatch(askRepositoryProvider('removeAssignees', { pullRequest, assignees: [person] }));
    }
    await dispatch(askRepositoryProvider('removeReviewers', { pullRequest, reviewers: [person] }));
    return { ...pullRequest, reviewers: pullRequest.reviewers.filter(({ userId }) => userId !== person.userId) };
  });

type Ask = (dispatch: Parameters<Thunk>[0], pullRequest: PullRequest) => Promise<PullRequest>;

const changePeople = (role: PeopleRole, ask: Ask): Thunk<Promise<boolean>> =>
  changeAtProvider(async function changePeopleAction(dispatch, getState) {
    const { pullRequest: before } = getState().pullRequests.review ?? {};
    if (!before) return;
    const { number } = before;
    const answer = await ask(dispatch, before);
    const after =
      role === 'assignees' ? { ...before, assignees: answer.assignees } : { ...before, reviewers: answer.reviewers };
    // The revision of the answer goes into the next change.
    dispatch(reviewChanged({ number, pullRequest: { ...after, version: answer.version } }));
    dispatch(countOwnPart(role === 'assignees' ? 'assignedToMe' : 'myReviews', { before, after }));
    // The provider takes the next change only with the new revision, which it doesn't name after a removal.
    if (answer.version !== undefined && answer.version === before.version) await dispatch(readPullRequestAgain(number));
    await dispatch(updateReviewEvents(number));
  });
