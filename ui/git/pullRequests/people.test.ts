/*
 * Checks that adding or removing a person changes only the role that was meant, along with the
 * count for Ann, and when somebody may review. The first table runs through `change`, which opens
 * a review with prepared provider answers and returns names and counts; the second calls
 * `canReview` directly.
 */
import { expect, test } from 'vitest';
import type { AssignableUser } from '../../../common/git/providers.ts';
import { account, openReview } from '../../../testing/shownReview.ts';
import type { Thunk } from '../../store/store.ts';
import { addPeople, canReview, removePerson } from './people.ts';
import { pullRequestsChanged } from './pullRequests.ts';

const person = (login: string): AssignableUser => ({ userId: login, login, displayName: login });
const [ann, bob] = [person('ann'), person('bob')];

/** The people of a pull request after a change, and how many wait for Ann in each role. */
const change = async (operation: Thunk<Promise<boolean>>) => {
  // The answers leave the other role empty on purpose of the test: after `addReviewers`, Bob must
  // still be an assignee, although the answer has none. `getReviewEvents` is here because a change
  // ends with reading the events.
  const answers: Readonly<Record<string, object>> = {
    'providers:addReviewers': { reviewers: [bob, ann], assignees: [] },
    'providers:addAssignees': { reviewers: [], assignees: [bob, ann] },
    // The provider may still name whoever has just left.
    'providers:removeReviewers': { reviewers: [bob], assignees: [] },
    'providers:removeAssignees': { reviewers: [], assignees: [] },
    'providers:getReviewEvents': { reviewEvents: [], hasMoreReviewEvents: false },
  };
  const { dispatch, getState } = openReview({ reviewers: [bob], assignees: [bob] }, (channel) => answers[channel]);
  // Ann's counts start at 0, so adding her makes 1. Bob's leaving must not move them, as he isn't
  // the one at the window.
  dispatch(pullRequestsChanged({ counts: { openByMe: 0, assignedToMe: 0, myReviews: 0, allReviews: 1 } }));
  expect(await dispatch(operation)).toBe(true);

  const { review, counts } = getState().pullRequests;
  const list = (people: readonly AssignableUser[] = []) => people.map(({ login }) => login).join(' ');
  const { reviewers, assignees } = review!.pullRequest!;
  return [list(reviewers), list(assignees), counts?.myReviews, counts?.assignedToMe];
};

test.each([
  ['a new reviewer', addPeople('reviewers', [ann]), ['bob ann', 'bob', 1, 0]],
  ['a new assignee', addPeople('assignees', [ann]), ['bob', 'bob ann', 0, 1]],
  ['a reviewer who leaves', removePerson('reviewers', bob), ['', 'bob', 0, 0]],
  ['an assignee who leaves', removePerson('assignees', bob), ['bob', '', 0, 0]],
])('%s shows at once, in that role alone', async (_, operation, expected) => {
  expect(await change(operation)).toEqual(expected);
});

// Without an author, the person is compared with the account: Ann is refused, Bob is not. With Bob
// as author it is the other way round. In the last row the provider's trait decides before anybody
// is compared.
test.each([
  [account, ann, undefined, false],
  [account, bob, undefined, true],
  [account, bob, { login: 'bob', name: '' }, false],
  [account, ann, { login: 'bob', name: '' }, true],
  [{ ...account, provider: 'gitlab' } as const, ann, undefined, true],
])('whoever proposes a change reviews it only where the provider takes that', (by, who, author, expected) => {
  expect(canReview(by, who, author)).toBe(expected);
});
