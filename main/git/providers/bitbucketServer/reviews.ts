/*
 * Writes comments and verdicts on pull requests, and reads their history as review events. The
 * action of an activity decides what becomes of it, and one activity can give no event, one or
 * several. Comment events carry the id and version of the comment, which callers must pass back to
 * change or delete it.
 */
import type { ReviewAuthor, ReviewCommit, ReviewEvent, ReviewType } from '../../../../common/git/providers.ts';
import type { ProviderClient } from '../providerClient.ts';
import { findNextStart, toDate, toSlug, type ServerApi } from './api.ts';
import { pullRequest as onePullRequest, type ServerActivity, type ServerRecords, type ServerUser } from './routes.ts';

export const createReviews = ({ ask, target }: ServerApi, { username = '' }: { readonly username?: string }) => {
  const pathOf = (number: number) => ({ ...target, pullRequestId: number });
  const createPRComment: ProviderClient['createPRComment'] = async ({ pullRequest, body }) => {
    await ask(`POST ${onePullRequest}/comments`, { path: pathOf(pullRequest.number), body: { text: body } });
  };

  return {
    createPRComment,
    getReviewEvents: async ({ prNumber, reviewEventsPage, elementsPerPage }) => {
      // Callers count pages from 1, but the server expects the index of the first entry: page 3
      // with 20 entries starts at 40.
      const query = { limit: elementsPerPage, start: (reviewEventsPage - 1) * elementsPerPage };
      const { body } = await ask(`GET ${onePullRequest}/activities`, { path: pathOf(prNumber), query });
      // The page size counts activities, not events, so a page may hold more or fewer events than
      // elementsPerPage, or none although more follow.
      return {
        reviewEvents: (body.values ?? []).flatMap(toReviewEvent),
        hasMoreReviewEvents: findNextStart(body) !== undefined,
      };
    },
    createPRReview: async ({ pullRequest, event, body }) => {
      const status = verdicts[event];
      // Checked before the first request, so an unknown verdict leaves no comment behind.
      if (!status) throw new Error(`Bitbucket knows no verdict "${event}".`);
      // The verdict itself carries no text, so the text is sent as an ordinary comment first. If
      // setting the status fails afterwards, the comment remains, and a second try would add it
      // again.
      if (body) await createPRComment({ pullRequest, body });
      await ask(`PUT ${onePullRequest}/participants/{userSlug}`, {
        path: { ...pathOf(pullRequest.number), userSlug: toSlug(username) },
        body: { status },
      });
    },
    updatePRComment: async ({ prNumber, comment: { id, version, body: text } }) => {
      // The server accepts the change only with the current version of the comment. The answer
      // contains the new version, which the next change needs.
      const { body } = await ask(`PUT ${onePullRequest}/comments/{commentId}`, {
        path: { ...pathOf(prNumber), commentId: id },
        body: { text, version },
      });
      return toComment(body);
    },
    deletePRComment: async ({ prNumber, comment: { id, version = 0 } }) => {
      await ask(`DELETE ${onePullRequest}/comments/{commentId}`, {
        path: { ...pathOf(prNumber), commentId: id },
        query: { version: String(version) },
      });
    },
  } satisfies Partial<ProviderClient>;
};

/**
 * Review types without an entry here are refused by createPRReview.
 */
const verdicts: Readonly<Partial<Record<ReviewType, 'APPROVED' | 'NEEDS_WORK' | 'UNAPPROVED'>>> = {
  approve: 'APPROVED',
  requestChanges: 'NEEDS_WORK',
  resetReview: 'UNAPPROVED',
};

/**
 * Converts an activity. Returns nothing for those that only the server's own pages show: unfinished reviews, automatic
 * merges, changed descriptions.
 */
const toReviewEvent = (activity: ServerActivity): readonly ReviewEvent[] => {
  const base = { id: String(activity.id), created: toDate(activity.createdDate), author: toAuthor(activity.user) };
  // One activity can concern several reviewers, so its id alone would not be unique. For activity
  // 7 and the user "builder", the id is "7 reviewRequested builder".
  const toReviewers = (event: 'reviewRequested' | 'reviewRequestRemoved', users: readonly ServerUser[] = []) =>
    users.map((user) => ({ ...base, id: `${base.id} ${event} ${user.name}`, event, reviewer: toAuthor(user) }));

  switch (activity.action) {
    case 'OPENED':
      return [{ ...base, event: 'opened' }];
    case 'REOPENED':
      return [{ ...base, event: 'reopened' }];
    case 'DECLINED':
      return [{ ...base, event: 'closed' }];
    case 'MERGED':
      return [{ ...base, event: 'merged' }];
    case 'APPROVED':
      return [{ ...base, event: 'reviewed', state: 'approved' }];
    case 'REVIEWED':
      // The server calls it REVIEWED when a reviewer asks for more work.
      return [{ ...base, event: 'reviewed', state: 'changesRequested' }];
    case 'UNAPPROVED':
      return [{ ...base, event: 'reviewed', state: 'reset' }];
    case 'COMMENTED':
      // The events are built from the comments and not from base, since changing a comment takes
      // its own id and not that of the activity.
      return activity.comment ? withReplies(activity.comment).map(toComment) : [];
    case 'RESCOPED':
      return [{ ...base, event: 'rescoped', commits: (activity.added?.commits ?? []).map(toCommit) }];
    case 'UPDATED': {
      const addedReviewerEvents = toReviewers('reviewRequested', activity.addedReviewers);
      const removedReviewerEvents = toReviewers('reviewRequestRemoved', activity.removedReviewers);
      if (addedReviewerEvents.length + removedReviewerEvents.length === 0) return [];
      return [{ ...base, event: 'updated', addedReviewerEvents, removedReviewerEvents }];
    }
    default:
      return [];
  }
};

type ServerComment = ServerRecords['RestComment'];

/**
 * Flattens a thread of any depth, with each comment before its replies. If comment 1 has the
 * replies 2 and 4, and 2 has the reply 3, the result is 1, 2, 3, 4.
 */
const withReplies = (comment: ServerComment): readonly ServerComment[] => [
  comment,
  ...(comment.comments ?? []).flatMap(withReplies),
];

const toComment = ({ id, version, text = '', createdDate, author }: ServerComment): ReviewEvent => ({
  event: 'commented',
  id: String(id),
  version,
  created: toDate(createdDate),
  author: toAuthor(author),
  message: text,
});

const toCommit = ({ id = '', message = '', author, authorTimestamp }: ServerRecords['RestCommit']): ReviewCommit => ({
  id,
  sha: id,
  message,
  created: toDate(authorTimestamp),
  author: { username: author?.name ?? '', displayName: author?.name ?? '' },
});

/**
 * Without a display name, the name is shown instead. Without a user, both are empty.
 */
const toAuthor = ({ name = '', displayName = name }: ServerUser = {}): ReviewAuthor => ({
  username: name,
  displayName,
});
