import type { NewPullRequest, PullRequest } from '../../../common/git/providers.ts';
import { writeLog } from '../../log/writeLog.ts';
import { withoutPeople } from './people.ts';
import type { ProviderClient } from './providerClient.ts';

type Client = Pick<ProviderClient, 'openPullRequest' | 'addReviewers' | 'addAssignees'>;

/** Most providers take reviewers and assignees only once the pull request is there. */
export const openPullRequest = async (client: Client, wanted: NewPullRequest): Promise<PullRequest> => {
  const opened = await client.openPullRequest({ pullRequest: wanted });
  const reviewers = withoutPeople(wanted.reviewers, opened.reviewers);
  const optionalReviewers = withoutPeople(wanted.optionalReviewers, opened.reviewers);
  const assignees = withoutPeople(wanted.assignees, opened.assignees);
  const hasReviewers = reviewers.length + optionalReviewers.length > 0;
  try {
    const reviewed = hasReviewers
      ? await client.addReviewers({ pullRequest: opened, reviewers, optionalReviewers })
      : opened;
    return assignees.length > 0 && client.addAssignees
      ? await client.addAssignees({ pullRequest: reviewed, assignees })
      : reviewed;
  } catch (error) {
    // It is open, and shows who is missing. Whoever heard of a failure would open it again.
    writeLog({ kind: 'warn', data: `Pull request ${opened.number} lacks people: ${(error as Error).message}` });
    return opened;
  }
};
