import type { ReviewAuthor, ReviewEvent } from '../../../../common/git/providers.ts';
import type { ProviderClient } from '../providerClient.ts';
import { whenGone } from '../whenGone.ts';
import { toUser, type CloudApi } from './api.ts';
import { followPages } from './followPages.ts';
import {
  pullRequest as onePullRequest,
  type CloudActivity,
  type CloudComment,
  type CloudCommit,
  type CloudUser,
} from './routes.ts';
import { perActivityPage, perPage } from './constants.ts';

export const createReviews = ({ ask, target }: CloudApi) => {
  const pathOf = (number: number) => ({ ...target, pull_request_id: number });
  const createPRComment: ProviderClient['createPRComment'] = async ({ pullRequest, body }) => {
    const path = pathOf(pullRequest.number);
    await ask(`POST ${onePullRequest}/comments`, { path, body: { content: { raw: body } } });
  };

  return {
    createPRComment,
    // What was said and what was pushed are two lists, with nothing in common but their dates.
    getReviewEvents: async ({ prNumber, reviewEventsPage, elementsPerPage }) => {
      const path = pathOf(prNumber);
      const end = reviewEventsPage * elementsPerPage;
      const [activities, commits] = await Promise.all([
        followPages({
          getPage: (query) => ask(`GET ${onePullRequest}/activity`, { path, query }),
          toFound: toReviewEvents,
          query: { pagelen: perActivityPage },
          // The newest come first.
          wanted: end,
        }),
        // With a fork, its commits are gone, but not what was said about them.
        followPages({
          getPage: (query) => ask(`GET ${onePullRequest}/commits`, { path, query }).catch(whenGone({ body: {} })),
          toFound: toCommitEvent,
          query: { pagelen: perPage },
        }),
      ]);
      const events = [...activities.found, ...commits.found].toSorted((a, b) => timeOf(b) - timeOf(a));
      return {
        reviewEvents: events.slice(end - elementsPerPage, end),
        hasMoreReviewEvents: events.length > end || activities.hasMore,
      };
    },
    createPRReview: async ({ pullRequest, event, body }) => {
      if (event !== 'approve') throw new Error(`Bitbucket Cloud knows no verdict "${event}".`);
      if (body) await createPRComment({ pullRequest, body });
      await ask(`POST ${onePullRequest}/approve`, { path: pathOf(pullRequest.number) });
    },
    updatePRComment: async ({ prNumber, comment }) => {
      const { body } = await ask(`PUT ${onePullRequest}/comments/{comment_id}`, {
        path: { ...pathOf(prNumber), comment_id: comment.id },
        body: { content: { raw: comment.body } },
      });
      return toComment(body);
    },
    deletePRComment: async ({ prNumber, comment }) => {
      await ask(`DELETE ${onePullRequest}/comments/{comment_id}`, {
        path: { ...pathOf(prNumber), comment_id: comment.id },
      });
    },
  } satisfies Partial<ProviderClient>;
};

const timeOf = ({ created = '' }: ReviewEvent): number => Date.parse(created) || 0;

/** An update that changes several things is told by the first of them. */
const toReviewEvents = ({ approval, comment, update }: CloudActivity): readonly ReviewEvent[] => {
  if (approval) {
    const [created, author] = [approval.date, toAuthor(approval.user)];
    return [{ id: `approved ${created}`, created, author, event: 'reviewed', state: 'approved' }];
  }
  if (comment) return comment.deleted ? [] : [toComment(comment)];

  const { changes: { reviewers, title, status } = {}, date: created } = update ?? {};
  const base = { id: `updated ${created}`, created, author: toAuthor(update?.author) };
  if (reviewers) {
    const toEvents = (event: 'reviewRequested' | 'reviewRequestRemoved', users: readonly CloudUser[] = []) =>
      users.map((user) => ({ ...base, id: `${event} ${created} ${user.uuid}`, event, reviewer: toAuthor(user) }));
    return [
      {
        ...base,
        event: 'updated',
        addedReviewerEvents: toEvents('reviewRequested', reviewers.added),
        removedReviewerEvents: toEvents('reviewRequestRemoved', reviewers.removed),
      },
    ];
  }
  if (title) return [{ ...base, event: 'renamed', rename: { from: title.old ?? '', to: title.new ?? '' } }];
  const event = states[status?.new ?? ''];
  return event ? [{ ...base, event }] : [];
};

const states: Readonly<Record<string, 'opened' | 'closed' | 'merged'>> = {
  open: 'opened',
  rejected: 'closed',
  fulfilled: 'merged',
};

const toComment = ({ id, content, created_on: created, user }: CloudComment): ReviewEvent => ({
  event: 'commented',
  id: String(id),
  created,
  author: toAuthor(user),
  message: content?.raw ?? '',
});

/** Who has no account here is known by what git says: "Ann <ann@example.com>". */
const toCommitEvent = ({
  hash: sha = '',
  message = '',
  date: created,
  author,
}: CloudCommit): readonly ReviewEvent[] => {
  const name = author?.raw?.replace(/ <.*>/s, '') ?? '';
  return [
    {
      event: 'committed',
      id: sha,
      sha,
      message,
      created,
      author: author?.user ? toAuthor(author.user) : { username: name, displayName: name },
    },
  ];
};

const toAuthor = (user: CloudUser | undefined): ReviewAuthor => {
  const { login: username, displayName } = toUser(user);
  return { username, displayName };
};
