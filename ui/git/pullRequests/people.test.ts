import { expect, test } from 'vitest';
import type { AssignableUser, PullRequest } from '../../../common/git/providers.ts';
import type { Host } from '../../host/host.ts';
import type { ProviderAccount } from '../../providers/accounts.ts';
import { createWindowStore, type Thunk } from '../../store/store.ts';
import { gitContextChanged } from '../gitContext.ts';
import { addPeople, canReview, removePerson } from './people.ts';
import { pullRequestsChanged } from './pullRequests.ts';

const person = (login: string): AssignableUser => ({ userId: login, login, displayName: login });
const [ann, bob, eve] = [person('ann'), person('bob'), person('eve')];
const github: ProviderAccount = {
  id: 'a1',
  provider: 'github',
  domain: 'github.com',
  connectWith: 'token',
  username: 'ann',
};
const pullRequest = { number: 1, state: 'open', reviewers: [bob], assignees: [bob] } as unknown as PullRequest;

/** The people of a pull request after a change, and the counts of the lists that Ann is in. */
const change = async (operation: Thunk<Promise<boolean>>) => {
  const answers: Readonly<Record<string, object>> = {
    'providers:getConnections': [github],
    'providers:addReviewers': { ...pullRequest, reviewers: [bob, ann], assignees: [] },
    'providers:addAssignees': { ...pullRequest, reviewers: [], assignees: [bob, ann] },
    'providers:removeReviewers': { ...pullRequest, reviewers: [bob], assignees: [] },
    'providers:removeAssignees': { ...pullRequest, reviewers: [], assignees: [] },
    'providers:getReviewEvents': { reviewEvents: [], hasMoreReviewEvents: false },
  };
  const main = { request: async (channel: string) => answers[channel] };
  const { dispatch, getState } = createWindowStore({
    services: { host: { main } as unknown as Host },
    preloadedState: { providerAccounts: [github] },
  });
  const refData = { protocol: 'https', host: 'github.com', owner: 'shop', name: 'models' } as const;
  dispatch(gitContextChanged({ remotes: [{ name: 'origin', ref: '', refData }] }));
  const review = { list: 'allReviews', number: 1, pullRequest, reviewEvents: [], recentReviewEvents: [] } as const;
  dispatch(
    pullRequestsChanged({
      review: { ...review, reviewEventsPage: 1, hasMoreReviewEvents: false, verdict: 'comment' },
      counts: { openByMe: 0, assignedToMe: 0, myReviews: 0, allReviews: 1 },
    }),
  );
  expect(await dispatch(operation)).toBe(true);
  const { review: after, counts } = getState().pullRequests;
  const list = (people: readonly AssignableUser[] = []) => people.map(({ login }) => login).join(' ');
  return [
    list(after?.pullRequest?.reviewers),
    list(after?.pullRequest?.assignees),
    counts?.myReviews,
    counts?.assignedToMe,
  ];
};

test.each([
  ['a new reviewer', addPeople('reviewers', [ann]), ['bob ann', 'bob', 1, 0]],
  ['a new assignee', addPeople('assignees', [ann]), ['bob', 'bob ann', 0, 1]],
  // The answer of a provider may still have the reviewer.
  ['a reviewer who leaves', removePerson('reviewers', bob), ['', 'bob', 0, 0]],
  ['an assignee who leaves', removePerson('assignees', bob), ['bob', '', 0, 0]],
])('%s shows at once, in the role of the change alone', async (_, operation, expected) => {
  expect(await change(operation)).toEqual(expected);
});

test.each([
  [github, ann, undefined, false],
  [github, eve, undefined, true],
  [github, bob, { login: 'bob', name: '' }, false],
  [github, ann, { login: 'bob', name: '' }, true],
  [{ ...github, provider: 'gitlab' } as const, ann, undefined, true],
])(
  'whoever proposes a change is no reviewer of it, unless the provider takes that',
  (account, who, author, expected) => {
    expect(canReview(account, who, author)).toBe(expected);
  },
);
