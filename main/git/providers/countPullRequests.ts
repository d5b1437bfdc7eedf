/*
 * Counts the open pull requests of four lists, with all requests under way at once. Without
 * assignees, `assignedToMe` is 0 and costs no request. If one count fails, the whole result is
 * rejected.
 */
import type { OpenPullRequestCounts, PullRequestList } from '../../../common/git/providers.ts';

interface Counter {
  readonly countOpen: (list: PullRequestList) => Promise<number>;
  /** Whether the provider supports assignees. */
  readonly hasAssignees?: boolean;
}

export const countPullRequests = async ({
  countOpen,
  hasAssignees = false,
}: Counter): Promise<OpenPullRequestCounts> => {
  const [openByMe, assignedToMe, myReviews, allReviews] = await Promise.all([
    countOpen('openByMe'),
    hasAssignees ? countOpen('assignedToMe') : 0,
    countOpen('myReviews'),
    countOpen('allReviews'),
  ]);
  return { openByMe, assignedToMe, myReviews, allReviews };
};
