/*
 * Builds the timeline of a pull request and sends comments and approvals. The timeline comes from
 * two lists, activities and commits, which are converted to events, merged, sorted from new to old
 * and then cut to the requested page. Activities pass through a reader with state: it holds back
 * each update until the next older one arrives, because only the two together show what changed.
 * They must therefore reach it from new to old, and it may be finished only when no page is left.
 */
import type { ReviewAuthor, ReviewEvent } from '../../../../common/git/providers.ts';
import type { ProviderClient } from '../providerClient.ts';
import { whenGone } from '../whenGone.ts';
import { toUser, type CloudApi } from './api.ts';
import { collectPages } from './collectPages.ts';
import {
  pullRequest as onePullRequest,
  type CloudActivity,
  type CloudChanges,
  type CloudComment,
  type CloudCommit,
  type CloudUpdate,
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
    // The activities and the commits are separate lists, which are sorted together by date.
    getReviewEvents: async ({ prNumber, reviewEventsPage, elementsPerPage }) => {
      const path = pathOf(prNumber);
      // Page 2 with 10 events per page ends at 20, and the slice below takes the events from 10 up
      // to 20. No more than `end` activities are needed, even if no commit falls between them.
      const end = reviewEventsPage * elementsPerPage;
      // Each call needs its own reader, or updates of different pull requests would be compared
      // with each other.
      const reader = createActivityReader();
      const [activities, commits] = await Promise.all([
        collectPages({
          getPage: (query) => ask(`GET ${onePullRequest}/activity`, { path, query }),
          toFound: reader.read,
          query: { pagelen: perActivityPage },
          // The newest come first.
          wanted: end,
        }),
        // If the fork was deleted, its commits are missing, but the activities aren't.
        collectPages({
          getPage: (query) => ask(`GET ${onePullRequest}/commits`, { path, query }).catch(whenGone({ body: {} })),
          toFound: toCommitEvent,
          query: { pagelen: perPage },
        }),
      ]);
      // While older pages remain, the update that still waits can't be compared with its
      // predecessor, so it is left out rather than described wrongly.
      const first = activities.next ? [] : reader.finish();
      const events = [...activities.found, ...first, ...commits.found].toSorted((a, b) => timeOf(b) - timeOf(a));
      // Unread activities count as more events even if the loaded ones end exactly with the page:
      // 20 events with an `end` of 20 aren't more than 20, but `next` is still set.
      return {
        reviewEvents: events.slice(end - elementsPerPage, end),
        hasMoreReviewEvents: events.length > end || activities.next !== undefined,
      };
    },
    createPRReview: async ({ pullRequest, event, body }) => {
      // Thrown before anything is sent, so an unsupported verdict leaves no comment behind.
      if (event !== 'approve') throw new Error(`Bitbucket Cloud knows no verdict "${event}".`);
      // The comment goes first. If it fails, the pull request isn't approved.
      if (body) await createPRComment({ pullRequest, body });
      await ask(`POST ${onePullRequest}/approve`, { path: pathOf(pullRequest.number) });
    },
    updatePRComment: async ({ prNumber, comment }) => {
      const { body } = await ask(`PUT ${onePullRequest}/comments/{comment_id}`, {
        path: { ...pathOf(prNumber), comment_id: comment.id },
        body: { content: { raw: comment.body } },
      });
      // Built from the answer, so the caller sees the text as the service has stored it.
      return toComment(body);
    },
    deletePRComment: async ({ prNumber, comment }) => {
      await ask(`DELETE ${onePullRequest}/comments/{comment_id}`, {
        path: { ...pathOf(prNumber), comment_id: comment.id },
      });
    },
  } satisfies Partial<ProviderClient>;
};

/**
 * A date that can't be parsed gives NaN, which would make the order of the sorting unpredictable.
 * As 0, such events end up last.
 */
const timeOf = ({ created = '' }: ReviewEvent): number => Date.parse(created) || 0;

/**
 * Finds the changes of each update. An update only contains the new state of the pull request, so it is compared with
 * the previous one, which comes next in the list.
 */
const createActivityReader = () => {
  // The update that was read last and hasn't been described yet, as its predecessor is still
  // unknown.
  let waiting: CloudUpdate | undefined;
  // Describes the update that waits and lets `before` wait in its place. For the updates u3, u2
  // and u1, reading u3 returns nothing, reading u2 returns the changes of u3, reading u1 those of
  // u2, and finishing those of u1.
  const describeWaiting = (before?: CloudUpdate): readonly ReviewEvent[] => {
    const described = waiting ? toUpdateEvents(waiting, findChanges(waiting, before)) : [];
    waiting = before;
    return described;
  };
  return {
    // Other activities are converted at once and leave the waiting update alone. Events can thus
    // leave the reader out of order, which the later sorting repairs.
    read: (activity: CloudActivity) => (activity.update ? describeWaiting(activity.update) : toReviewEvents(activity)),
    /** After the last page, the remaining update is the first one. */
    finish: () => describeWaiting(),
  };
};

const toReviewEvents = ({ approval, changes_requested: refusal, comment }: CloudActivity): readonly ReviewEvent[] => {
  const verdict = approval ?? refusal;
  if (verdict) {
    const created = verdict.date;
    const author = toAuthor(verdict.user);
    const state = approval ? 'approved' : 'changesRequested';
    // A verdict has no id of its own, so its state and date form one.
    return [{ id: `${state} ${created}`, created, author, event: 'reviewed', state }];
  }
  // Deleted comments, and activities of no known kind, give no event.
  return comment && !comment.deleted ? [toComment(comment)] : [];
};

/** Finds what an update has changed, except for new commits, which are listed separately. */
const findChanges = (now: CloudUpdate, before: CloudUpdate = {}): CloudChanges => {
  // Changes named by the service take precedence over the comparison.
  if (now.changes) return now.changes;
  // The users come from separate answers, so they are compared by `uuid` and not as objects.
  const isIn = (users: readonly CloudUser[]) => (user: CloudUser) => users.some(({ uuid }) => uuid === user.uuid);
  // If the earlier list is unknown, the current one stands in for it, so nobody seems to be added.
  // With ann and bob now and only ann before, bob is added.
  const [people = [], former = people] = [now.reviewers, before.reviewers];
  const added = people.filter((user) => !isIn(former)(user));
  // Without a current list, everybody from the former one would seem to be removed.
  const removed = now.reviewers ? former.filter((user) => !isIn(people)(user)) : [];
  // For the oldest update `before` is empty: its title isn't reported as renamed, but its state
  // differs from undefined, so "OPEN" leads to the event "opened".
  return {
    ...(added.length + removed.length > 0 && { reviewers: { added, removed } }),
    ...(before.title !== undefined && now.title !== before.title && { title: { old: before.title, new: now.title } }),
    ...(now.state !== before.state && { status: { new: now.state } }),
  };
};

/** If an update changes several things, only the first one is shown. */
const toUpdateEvents = (
  { date: created, author }: CloudUpdate,
  { reviewers, title, status }: CloudChanges,
): readonly ReviewEvent[] => {
  const base = { id: `updated ${created}`, created, author: toAuthor(author) };
  if (reviewers) {
    // The events of one update share its date, so the `uuid` of the reviewer keeps their ids
    // apart.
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
  // The lookup ignores case, and a word that isn't in the table gives no event.
  const event = states[status?.new?.toLowerCase() ?? ''];
  return event ? [{ ...base, event }] : [];
};

/** The states by the service's words for the change and for the state. */
const states: Readonly<Record<string, 'opened' | 'closed' | 'merged'>> = {
  open: 'opened',
  rejected: 'closed',
  declined: 'closed',
  superseded: 'closed',
  fulfilled: 'merged',
  merged: 'merged',
};

const toComment = ({ id, content, created_on: created, user }: CloudComment): ReviewEvent => ({
  event: 'commented',
  id: String(id),
  created,
  author: toAuthor(user),
  message: content?.raw ?? '',
});

/** People without an account here are known by what git says: "Ann <ann@example.com>". */
const toCommitEvent = ({
  hash: sha = '',
  message = '',
  date: created,
  author,
}: CloudCommit): readonly ReviewEvent[] => {
  // Cuts off the address, so that only the name is shown. It is used for both names below if the
  // commit has no linked account.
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
