/*
 * Reads the timeline of a pull request and writes its reviews and comments. Timeline entries pass
 * through toReviewEvent, which picks a converter from the readers table by the name of the event
 * and drops entries without one. The answers to edited reviews and comments go through the same
 * converters, so an edited event has the same form as one from the timeline.
 */
import type { ReviewAuthor, ReviewEvent, ReviewEventState, ReviewType } from '../../../../common/git/providers.ts';
import { findLinkedPage } from '../linkHeader.ts';
import { mostRecentEvents, type ProviderClient } from '../providerClient.ts';
import type { GithubApi, GithubRecords } from './api.ts';

export const createReviews = ({ rest, repository }: GithubApi) =>
  ({
    // Returns the requested page and, if more pages follow, the end of the last page too, so that
    // the newest events can be shown before everything between has been loaded.
    getReviewEvents: async ({ prNumber, reviewEventsPage, elementsPerPage }) => {
      const getPage = (page: number) =>
        rest('GET /repos/{owner}/{repo}/issues/{issue_number}/timeline', {
          path: { ...repository, issue_number: prNumber },
          query: { per_page: elementsPerPage, page },
        });
      const { body, headers } = await getPage(reviewEventsPage);
      const next = findLinkedPage(headers, 'next');
      const last = findLinkedPage(headers, 'last');
      // Without a next page, the page in hand already ends with the newest entries, and no second
      // request is made. The cut comes before the conversion, so labels and the like take up
      // places and fewer events may remain. A caller that reads on to the last page gets these
      // events again.
      const newest = next && last ? (await getPage(last)).body.slice(-mostRecentEvents) : [];
      return {
        reviewEvents: body.flatMap(toReviewEvent),
        hasMoreReviewEvents: next !== undefined,
        recentReviewEvents: newest.flatMap(toReviewEvent),
      };
    },
    createPRReview: async ({ pullRequest, event, body }) => {
      // Types without a verdict fail here, before anything is sent.
      const verdict = verdicts[event];
      if (!verdict) throw new Error(`GitHub knows no verdict "${event}".`);
      // An empty text is left out of the request.
      await rest('POST /repos/{owner}/{repo}/pulls/{pull_number}/reviews', {
        path: { ...repository, pull_number: pullRequest.number },
        body: { event: verdict, ...(body && { body }) },
      });
    },
    // The id must be that of a review, although it is called commentId. Ids of plain comments
    // belong to another route, used by updatePRComment.
    updatePRReview: async ({ prNumber, commentId, body }) => {
      const { body: review } = await rest('PUT /repos/{owner}/{repo}/pulls/{pull_number}/reviews/{review_id}', {
        path: { ...repository, pull_number: prNumber, review_id: commentId },
        body: { body },
      });
      return toReview(review);
    },
    // Goes through the issue route, so the comment joins the general conversation and isn't tied
    // to a line of code.
    createPRComment: async ({ pullRequest, body }) => {
      await rest('POST /repos/{owner}/{repo}/issues/{issue_number}/comments', {
        path: { ...repository, issue_number: pullRequest.number },
        body: { body },
      });
    },
    // Comment ids are unique in the repository, so the path needs no pull request number. The same
    // holds for deleting.
    updatePRComment: async ({ comment }) => {
      const { body } = await rest('PATCH /repos/{owner}/{repo}/issues/comments/{comment_id}', {
        path: { ...repository, comment_id: comment.id },
        body: { body: comment.body },
      });
      return toComment(body);
    },
    deletePRComment: async ({ comment }) => {
      await rest('DELETE /repos/{owner}/{repo}/issues/comments/{comment_id}', {
        path: { ...repository, comment_id: comment.id },
      });
    },
  }) satisfies Partial<ProviderClient>;

const verdicts: Partial<Record<ReviewType, 'APPROVE' | 'REQUEST_CHANGES'>> = {
  approve: 'APPROVE',
  requestChanges: 'REQUEST_CHANGES',
};

type TimelineEntry = GithubRecords['timeline-issue-events'];

/**
 * Converts an entry. Returns nothing for the many kinds that don't belong to the review: labels, milestones, mentions.
 */
const toReviewEvent = (entry: TimelineEntry): readonly ReviewEvent[] => {
  // Not each type in the union declares an event, hence the cast. An entry without one finds no
  // reader.
  const { event = '' } = entry as { readonly event?: string };
  // The test for own keys keeps an event called "constructor", for example, from finding a member
  // that each object inherits.
  const reader = Object.hasOwn(readers, event) ? readers[event as keyof typeof readers] : undefined;
  // Zero or one event in an array lets flatMap drop the rest. The cast is needed because each
  // reader takes its own kind of entry, and the compiler can't see that the name has already
  // selected the right one.
  return reader ? [(reader as (given: TimelineEntry) => ReviewEvent)(entry)] : [];
};

type StateChange = GithubRecords['state-change-issue-event'];

/**
 * The part that events made by an actor have in common. Ids become text, so that they fit beside
 * the hashes that commits use as ids.
 */
const toBase = ({ id, created_at: created, actor }: Pick<StateChange, 'id' | 'created_at' | 'actor'>) => ({
  id: String(id),
  created,
  author: toAuthor(actor),
});

const toComment = (
  given: Pick<GithubRecords['issue-comment'], 'id' | 'created_at' | 'user' | 'body'>,
): ReviewEvent & { readonly event: 'commented' } => ({
  event: 'commented',
  id: String(given.id),
  created: given.created_at,
  author: toAuthor(given.user),
  message: given.body ?? '',
});

/**
 * The timeline writes states in lower case and the review routes in upper case, so both are
 * lowered: "CHANGES_REQUESTED" finds changes_requested and gives "changesRequested". States
 * without an entry, such as "dismissed", become "commented".
 */
const toReview = (
  given: Pick<GithubRecords['pull-request-review'], 'id' | 'submitted_at' | 'body' | 'state' | 'user'>,
): ReviewEvent => ({
  event: 'reviewed',
  id: String(given.id),
  created: given.submitted_at,
  author: toAuthor(given.user),
  state: reviewStates[given.state.toLowerCase()] ?? 'commented',
  ...(given.body && { message: given.body }),
});

const reviewStates: Readonly<Record<string, ReviewEventState>> = {
  approved: 'approved',
  changes_requested: 'changesRequested',
};

type ReviewRequest = GithubRecords['review-requested-issue-event'];

/**
 * A request goes to a person or to a team. For a team, the slug takes the place of the login.
 */
const toReviewer = ({ requested_reviewer: user, requested_team: team }: ReviewRequest): ReviewAuthor =>
  user ? toAuthor(user) : { username: team?.slug ?? '', displayName: team?.name ?? '' };

/**
 * The keys must be GitHub's own event names, as toReviewEvent looks them up unchanged. A kind of
 * event is shown once it has an entry here.
 */
const readers = {
  closed: (given: StateChange): ReviewEvent => ({ ...toBase(given), event: 'closed' }),
  reopened: (given: StateChange): ReviewEvent => ({ ...toBase(given), event: 'reopened' }),
  // GitHub records a merge as two events, "merged" and "closed", and both are converted.
  merged: (given: StateChange): ReviewEvent => ({ ...toBase(given), event: 'merged' }),
  commented: toComment,
  reviewed: toReview,
  // A commit in the timeline has no actor and no numeric id, so toBase doesn't fit. The hash
  // serves as the id, and the name from the Git commit stands in for the login, which isn't known
  // here.
  committed: ({ sha, message, author }: GithubRecords['timeline-committed-event']): ReviewEvent => ({
    event: 'committed',
    id: sha,
    sha,
    message,
    created: author.date,
    author: { username: author.name, displayName: author.name },
  }),
  // The author is the person who asked for the review, and the reviewer the one who was asked.
  review_requested: (given: ReviewRequest): ReviewEvent => ({
    ...toBase(given),
    event: 'reviewRequested',
    reviewer: toReviewer(given),
  }),
  review_request_removed: (given: ReviewRequest): ReviewEvent => ({
    ...toBase(given),
    event: 'reviewRequestRemoved',
    reviewer: toReviewer(given),
  }),
  // The author is the person who made the assignment, who may also be the assignee.
  assigned: (given: GithubRecords['timeline-assigned-issue-event']): ReviewEvent => ({
    ...toBase(given),
    event: 'assigned',
    assignee: toAuthor(given.assignee),
  }),
  unassigned: (given: GithubRecords['timeline-unassigned-issue-event']): ReviewEvent => ({
    ...toBase(given),
    event: 'unassigned',
    assignee: toAuthor(given.assignee),
  }),
  // The rename holds the old and the new title and is passed on unchanged.
  renamed: ({ rename, ...given }: GithubRecords['renamed-issue-event']): ReviewEvent => ({
    ...toBase(given),
    event: 'renamed',
    rename,
  }),
};

type GithubUser = GithubRecords['simple-user'];

/** GitHub gives no user for an account that was deleted since. */
const toAuthor = (user: GithubUser | null | undefined): ReviewAuthor => ({
  username: user?.login ?? '',
  displayName: user?.name || user?.login || '',
});
