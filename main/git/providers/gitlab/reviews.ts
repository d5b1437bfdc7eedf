/*
 * Reads and writes the reviews of GitLab merge requests through the given API. To read them, a
 * page of discussions and the changes of state are fetched together; orderEvents then picks the
 * changes that belong to this page and sorts both by date. On the way, a discussion becomes a
 * thread, or whatever readSystemNote makes of its first note. Verdicts with a text post that text
 * through createPRComment first. Nothing is kept between calls, so the border between two pages is
 * worked out anew from the discussion before the page.
 */
import type { ReviewComment, ReviewEvent } from '../../../../common/git/providers.ts';
import { mostRecentEvents, type ProviderClient } from '../providerClient.ts';
import type { GitlabApi, GitlabDiscussion, GitlabNote } from './api.ts';
import { whenGone } from '../whenGone.ts';
import { mostStateEvents } from './constants.ts';
import { explainRefusal } from './explainRefusal.ts';
import { readSystemNote, toAuthor } from './systemNotes.ts';

export const createReviews = ({ ask, target }: GitlabApi) => {
  const pathOf = (iid: number) => ({ id: target, iid });
  /** Changes of state were notes once, and older servers have no list of them. */
  const readStateEvents = async (path: ReturnType<typeof pathOf>): Promise<readonly ReviewEvent[]> => {
    const route = 'GET /projects/{id}/merge_requests/{iid}/resource_state_events';
    // Where the list is gone, an empty one takes its place, so the discussions still appear.
    const { body } = await ask(route, { path, query: { per_page: mostStateEvents } }).catch(whenGone({ body: [] }));
    // The prefix keeps these ids apart from those of system notes, which begin with the bare
    // number of the note. Without a user the event has no author key at all.
    return body.map(({ id, state: event, created_at: created, user }) => ({
      id: `state ${id}`,
      created,
      event,
      ...(user && { author: toAuthor(user) }),
    }));
  };
  const createPRComment: ProviderClient['createPRComment'] = async ({ pullRequest, body, threadId }) => {
    const path = pathOf(pullRequest.number);
    if (threadId === undefined) {
      await ask('POST /projects/{id}/merge_requests/{iid}/discussions', { path, body: { body } });
    } else {
      // The route needs the id of the discussion, which is also the id that toReviewEvent gives to
      // a thread.
      await ask('POST /projects/{id}/merge_requests/{iid}/discussions/{discussion_id}/notes', {
        path: { ...path, discussion_id: threadId },
        body: { body },
      });
    }
  };

  return {
    createPRComment,
    getReviewEvents: async ({ prNumber, reviewEventsPage, elementsPerPage }) => {
      const path = pathOf(prNumber);
      const getPage = (page: number, size = elementsPerPage) =>
        ask('GET /projects/{id}/merge_requests/{iid}/discussions', { path, query: { per_page: size, page } });
      // Neither request needs the other's answer, so they run side by side. If one of them is
      // rejected, the whole call is.
      const [{ body, headers }, changes] = await Promise.all([getPage(reviewEventsPage), readStateEvents(path)]);
      const hasMoreReviewEvents = Boolean(headers.get('x-next-page'));
      // A missing header is null, which becomes 0 here, and then no newest events are fetched.
      const lastPage = Number(headers.get('x-total-pages'));
      const newest = hasMoreReviewEvents && lastPage ? (await getPage(lastPage)).body.slice(-mostRecentEvents) : [];
      // Each page contains the changes since the last discussion of the previous one.
      const countBefore = (reviewEventsPage - 1) * elementsPerPage;
      // With a size of one, the number of a page is the position of a discussion. For page 3 with
      // 20 per page, countBefore is 40, and page 40 holds just the last discussion of page 2.
      // Without changes nothing has to be placed, which saves the request.
      const [before] = countBefore > 0 && changes.length > 0 ? (await getPage(countBefore, 1)).body : [];
      // For the recent events, the first of the newest discussions is also the border: changes up
      // to its date are left out, and with hasMore unset all later ones are included.
      return {
        reviewEvents: orderEvents(body, changes, { before, hasMore: hasMoreReviewEvents }),
        hasMoreReviewEvents,
        recentReviewEvents: newest.length > 0 ? orderEvents(newest, changes, { before: newest[0] }) : [],
      };
    },
    createPRReview: async ({ pullRequest, event, body }) => {
      const verdict = event === 'approve' ? 'approve' : event === 'resetReview' ? 'unapprove' : undefined;
      // This comes before any request, so an unknown verdict leaves no comment behind.
      if (!verdict) throw new Error(`GitLab knows no verdict "${event}".`);
      // The verdict is sent without a text, so the text becomes a discussion of its own. If
      // posting it fails, no verdict is given.
      if (body) await createPRComment({ pullRequest, body });
      const path = pathOf(pullRequest.number);
      await ask(`POST /projects/{id}/merge_requests/{iid}/${verdict}`, { path }).catch(explainRefusal(ask));
    },
    getPRReviewTypeOptions: async ({ pullRequest, reviewTypes }) => {
      const path = pathOf(pullRequest.number);
      const { body } = await ask('GET /projects/{id}/merge_requests/{iid}/approvals', { path });
      // Someone who has approved can take that back but not approve again. Types without an entry
      // here are undefined, and so come out as disabled.
      const isPossible: Partial<Record<(typeof reviewTypes)[number], boolean>> = {
        approve: body.user_can_approve && !body.user_has_approved,
        resetReview: body.user_has_approved,
      };
      return reviewTypes.map((type) => ({ type, isDisabled: !isPossible[type] }));
    },
    updatePRComment: async ({ prNumber, comment }) => {
      const { body } = await ask(
        'PUT /projects/{id}/merge_requests/{iid}/discussions/{discussion_id}/notes/{note_id}',
        {
          path: { ...pathOf(prNumber), discussion_id: comment.threadId ?? '', note_id: comment.id },
          body: { body: comment.body },
        },
      );
      return { event: 'commented', ...toComment(body) };
    },
    deletePRComment: async ({ prNumber, comment }) => {
      await ask('DELETE /projects/{id}/merge_requests/{iid}/discussions/{discussion_id}/notes/{note_id}', {
        path: { ...pathOf(prNumber), discussion_id: comment.threadId ?? '', note_id: comment.id },
      });
    },
  } satisfies Partial<ProviderClient>;
};

interface Part {
  /** The discussion before the part. */
  readonly before: GitlabDiscussion | undefined;
  /**
   * If true, changes after the last discussion are left to the next page.
   */
  readonly hasMore?: boolean;
}

/** Returns these discussions together with the changes of state between them, by date. */
const orderEvents = (
  discussions: readonly GitlabDiscussion[],
  changes: readonly ReviewEvent[],
  { before, hasMore = false }: Part,
): readonly ReviewEvent[] => {
  const begin = before ? timeOf(before.notes?.[0]?.created_at) : -Infinity;
  const end = hasMore ? timeOf(discussions.at(-1)?.notes?.[0]?.created_at) : Infinity;
  // The begin is excluded and the end included, so a change at a border appears once. If page 1
  // ends with a discussion of 12:00, a change of 12:00 belongs to page 1, and page 2 starts after
  // it.
  const between = changes.filter(({ created }) => timeOf(created) > begin && timeOf(created) <= end);
  // The sort is stable, so at the same time discussions come before changes.
  return [...discussions.flatMap(toReviewEvent), ...between].toSorted((a, b) => timeOf(a.created) - timeOf(b.created));
};

/**
 * A missing or unreadable date counts as 0, since NaN would fail both comparisons of the filter
 * and upset the sort.
 */
const timeOf = (date = ''): number => Date.parse(date) || 0;

/**
 * Converts a discussion. Comments are discussions even without any answer, while events are discussions with a system
 * note.
 */
const toReviewEvent = ({ id, notes = [] }: GitlabDiscussion): readonly ReviewEvent[] => {
  // The first note decides what the discussion is, and without notes it yields nothing. A system
  // note may yield no event or several, hence the list.
  const [first] = notes;
  if (!first) return [];
  if (first.system) return readSystemNote(first);
  // A thread has the date of its first comment, so later answers don't move it.
  return [
    { event: 'thread', id, created: first.created_at, author: toAuthor(first.author), comments: notes.map(toComment) },
  ];
};

const toComment = ({ id, body, created_at: created, author }: GitlabNote): ReviewComment => ({
  id: String(id),
  created,
  author: toAuthor(author),
  message: body,
});
