/*
 * Reads and writes the discussion and votes of a pull request. Comments live in threads, so
 * writing one either opens a thread or replies in one, and a review is an optional comment
 * followed by a vote. For reading, threads are turned into review events by readThread, which gets
 * a finder that looks up commit details by id. That finder is the only state, and it lasts for a
 * single call of getReviewEvents.
 */
import type { ReviewCommit, ReviewEvent, ReviewType } from '../../../../common/git/providers.ts';
import type { ProviderClient } from '../providerClient.ts';
import type { AzureApi } from './api.ts';
import { pullRequest as onePullRequest, type AzureCommit } from './routes.ts';
import { readThread, toComment } from './threads.ts';

export const createReviews = ({ ask, target }: AzureApi, { userId = '' }: { readonly userId?: string }) => {
  const pathOf = (number: number) => ({ ...target, number });
  // Without a thread id the comment opens a new thread, otherwise it is added to the given one.
  // The answer is not used, so callers only learn whether the request failed.
  const createPRComment: ProviderClient['createPRComment'] = async ({ pullRequest, body, threadId }) => {
    const path = pathOf(pullRequest.number);
    const comment = { content: body, commentType: 'text' } as const;
    if (threadId === undefined) {
      await ask(`POST ${onePullRequest}/threads`, { path, body: { comments: [comment] } });
    } else {
      // The reply is attached to comment 1, the one that opened the thread.
      await ask(`POST ${onePullRequest}/threads/{thread}/comments`, {
        path: { ...path, thread: threadId },
        body: { ...comment, parentCommentId: 1 },
      });
    }
  };

  return {
    createPRComment,
    // One finder serves all threads, so commits loaded for one thread are reused for the next. The
    // order of the threads is reversed on a copy, and the events of a thread stay together.
    getReviewEvents: async ({ prNumber }) => {
      const path = pathOf(prNumber);
      const findCommits = createCommitFinder(async (continuationToken) => {
        const { body, headers } = await ask(`GET ${onePullRequest}/commits`, { path, query: { continuationToken } });
        // The token for the following page comes in a header, not in the body. Without it, the
        // finder stops asking.
        return { commits: body.value ?? [], next: headers.get('x-ms-continuationtoken') ?? undefined };
      });
      const { value: threads = [] } = (await ask(`GET ${onePullRequest}/threads`, { path })).body;
      const reviewEvents: ReviewEvent[] = [];
      // The threads are read one after another, so that each page of commits is only requested once.
      for (const thread of threads.toReversed()) reviewEvents.push(...(await readThread(thread, findCommits)));
      return { reviewEvents, hasMoreReviewEvents: false };
    },
    // The comment is sent before the vote, so if it fails, no vote is cast. If the vote fails, the
    // comment has already been posted.
    createPRReview: async ({ pullRequest, event, body }) => {
      if (body) await createPRComment({ pullRequest, body });
      const path = pathOf(pullRequest.number);
      const { value: reviewers = [] } = (await ask(`GET ${onePullRequest}/reviewers`, { path })).body;
      // A vote replaces the reviewer's whole record, so a required reviewer must be marked as such again.
      const isRequired = reviewers.some((reviewer) => reviewer.id === userId && reviewer.isRequired);
      await ask(`PUT ${onePullRequest}/reviewers/{reviewer}`, {
        path: { ...path, reviewer: userId },
        body: { vote: votes[event], ...(isRequired && { isRequired }) },
      });
    },
    updatePRComment: async ({ prNumber, comment: { id, threadId = '', body: content } }) => {
      const { body } = await ask(`PATCH ${onePullRequest}/threads/{thread}/comments/{comment}`, {
        path: { ...pathOf(prNumber), thread: threadId, comment: id },
        body: { content },
      });
      return { event: 'commented', ...toComment(body) };
    },
    deletePRComment: async ({ prNumber, comment: { id, threadId = '' } }) => {
      await ask(`DELETE ${onePullRequest}/threads/{thread}/comments/{comment}`, {
        path: { ...pathOf(prNumber), thread: threadId, comment: id },
      });
    },
  } satisfies Partial<ProviderClient>;
};

/**
 * The Record type demands a vote for each ReviewType, so a new type does not compile until it has
 * a number here.
 */
const votes: Readonly<Record<ReviewType, number>> = {
  approve: 10,
  approvedWithSuggestions: 5,
  resetReview: 0,
  waitForAuthor: -5,
  requestChanges: -10,
};

interface CommitPage {
  readonly commits: readonly AzureCommit[];
  readonly next: string | undefined;
}

/** Finds commits by their ids, since threads contain nothing else. Pages are requested until all are found. */
const createCommitFinder = (getPage: (token: string | undefined) => Promise<CommitPage>) => {
  // Shared by all calls of the returned function, together with the position in the pages. Calls
  // must be awaited one by one, since two at once would request the same page.
  const known = new Map<string, ReviewCommit>();
  let [next, isAtEnd]: [string | undefined, boolean] = [undefined, false];
  return async (ids: readonly string[]): Promise<readonly ReviewCommit[]> => {
    // With pages "a, b" and "c", asking for "b" loads the first page, then "c" loads the second,
    // and "a" loads nothing. An id that is on no page makes the loop read to the end once.
    while (!isAtEnd && ids.some((id) => !known.has(id))) {
      const page = await getPage(next);
      for (const commit of page.commits) known.set(commit.commitId ?? '', toCommit(commit));
      next = page.next;
      isAtEnd = !next;
    }
    // The result follows the order of the ids, and ids without a commit are left out, so it can be
    // shorter than the input.
    return ids.flatMap((id) => known.get(id) ?? []);
  };
};

const toCommit = ({ commitId: sha = '', comment: message = '', author }: AzureCommit): ReviewCommit => ({
  id: sha,
  sha,
  message,
  created: author?.date,
  author: { username: author?.email ?? '', displayName: author?.name ?? '' },
});
