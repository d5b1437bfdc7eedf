import type { ReviewComment, ReviewEvent } from '../../../../common/git/providers.ts';
import { mostRecentEvents, type ProviderClient } from '../providerClient.ts';
import type { GitlabApi, GitlabDiscussion, GitlabNote } from './api.ts';
import { explainRefusal } from './explainRefusal.ts';
import { readSystemNote, toAuthor } from './systemNotes.ts';

export const createReviews = ({ ask, target }: GitlabApi) => {
  const pathOf = (iid: number) => ({ id: target, iid });
  const createPRComment: ProviderClient['createPRComment'] = async ({ pullRequest, body, threadId }) => {
    const path = pathOf(pullRequest.number);
    if (threadId === undefined) {
      await ask('POST /projects/{id}/merge_requests/{iid}/discussions', { path, body: { body } });
    } else {
      await ask('POST /projects/{id}/merge_requests/{iid}/discussions/{discussion_id}/notes', {
        path: { ...path, discussion_id: threadId },
        body: { body },
      });
    }
  };

  return {
    createPRComment,
    getReviewEvents: async ({ prNumber, reviewEventsPage, elementsPerPage }) => {
      const getPage = (page: number) =>
        ask('GET /projects/{id}/merge_requests/{iid}/discussions', {
          path: pathOf(prNumber),
          query: { per_page: elementsPerPage, page },
        });
      const { body, headers } = await getPage(reviewEventsPage);
      const hasMoreReviewEvents = Boolean(headers.get('x-next-page'));
      const lastPage = Number(headers.get('x-total-pages'));
      const newest = hasMoreReviewEvents && lastPage ? (await getPage(lastPage)).body.slice(-mostRecentEvents) : [];
      return {
        reviewEvents: body.flatMap(toReviewEvent),
        hasMoreReviewEvents,
        recentReviewEvents: newest.flatMap(toReviewEvent),
      };
    },
    createPRReview: async ({ pullRequest, event, body }) => {
      const verdict = event === 'approve' ? 'approve' : event === 'resetReview' ? 'unapprove' : undefined;
      if (!verdict) throw new Error(`GitLab knows no verdict "${event}".`);
      if (body) await createPRComment({ pullRequest, body });
      const path = pathOf(pullRequest.number);
      await ask(`POST /projects/{id}/merge_requests/{iid}/${verdict}`, { path }).catch(explainRefusal(ask));
    },
    getPRReviewTypeOptions: async ({ pullRequest, reviewTypes }) => {
      const path = pathOf(pullRequest.number);
      const { body } = await ask('GET /projects/{id}/merge_requests/{iid}/approvals', { path });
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

/** What people write is a discussion, also when nobody has answered; what has happened is one with a note of the system. */
const toReviewEvent = ({ id, notes = [] }: GitlabDiscussion): readonly ReviewEvent[] => {
  const [first] = notes;
  if (!first) return [];
  if (first.system) return readSystemNote(first);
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
