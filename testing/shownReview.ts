/*
 * Prepares a store whose state holds an account, a remote on the same host and an open review,
 * while requests to the main process go to a function of the caller. The account is given both to
 * the store and by the host, so the two agree.
 */
import type { PullRequest } from '../common/git/providers.ts';
import type { Host } from '../ui/host/host.ts';
import { gitContextChanged } from '../ui/git/gitContext.ts';
import { pullRequestsChanged } from '../ui/git/pullRequests/pullRequests.ts';
import type { ProviderAccount } from '../ui/providers/accounts.ts';
import { createWindowStore, type WindowStore } from '../ui/store/store.ts';

/** Ann's account where the repository of `openReview` is hosted. */
export const account: ProviderAccount = {
  id: 'a1',
  provider: 'github',
  domain: 'github.com',
  connectWith: 'token',
  username: 'ann',
};

/** A window that looks at a pull request of Bob's. `answer` takes the place of git and of the provider. */
export const openReview = (
  pullRequest: Partial<PullRequest> = {},
  answer: (channel: string) => unknown = () => undefined,
): WindowStore => {
  // Requests for the accounts are answered here and don't reach `answer`.
  const request = async (channel: string) => (channel === 'providers:getConnections' ? [account] : answer(channel));
  const store = createWindowStore({
    services: { host: { main: { request } } as unknown as Host },
    preloadedState: { providerAccounts: [account] },
  });
  // The host equals the `domain` of `account`, so the remote and the account belong together.
  const refData = { protocol: 'https', host: 'github.com', owner: 'shop', name: 'models' } as const;
  store.dispatch(gitContextChanged({ remotes: [{ name: 'origin', ref: '', refData }] }));
  const bob = { login: 'bob', name: 'Bob' };
  // The given fields come last and replace the defaults, for example `{ state: 'closed' }`.
  const proposed = { number: 1, state: 'open', user: bob, reviewers: [], assignees: [], ...pullRequest } as const;
  store.dispatch(
    pullRequestsChanged({
      review: {
        list: 'allReviews',
        number: 1,
        pullRequest: proposed as unknown as PullRequest,
        reviewEvents: [],
        recentReviewEvents: [],
        reviewEventsPage: 1,
        hasMoreReviewEvents: false,
        verdict: 'comment',
      },
    }),
  );
  return store;
};
