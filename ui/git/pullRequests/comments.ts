/*
 * Sends comments, replies, verdicts and edits to the provider and brings the open review up to
 * date. Texts come from the drafts: a place such as "7 new" names one, and sendDraft sends and
 * clears it. The operations take the number or the pull request from the open review and run
 * inside changeAtProvider, whose boolean tells a form whether to close. After something new was
 * sent, the events are read again, while edits and deletions are applied to the events already
 * loaded.
 */
import type { PRComment, PullRequest, ReviewEvent } from '../../../common/git/providers.ts';
import { getText } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { changeDraft, getDraft } from './drafts.ts';
import { countOwnPart, decrementOpenPullRequestCounts } from './lists.ts';
import { getEventKey } from './mergeReviewEvents.ts';
import { reviewChanged, type ReviewState } from './pullRequests.ts';
import { askRepositoryProvider, changeAtProvider } from './questions.ts';
import { findReviewTraits, readPullRequestAgain, readRights, updateReviewEvents } from './review.ts';

/** The key of the draft of a new comment, as opposed to a reply. */
export const newComment = (number: number): string => `${number} new`;
/**
 * The form and the thunk that sends must both build the key here, or the typed text is not found.
 */
export const replyTo = (number: number, threadId: string): string => `${number} reply ${threadId}`;
export const editOf = (number: number, id: string): string => `${number} edit ${id}`;

/** Sends a draft, and removes it once it was sent. */
const sendDraft = (place: string, send: (body: string) => Thunk<Promise<unknown>>): Thunk<Promise<void>> =>
  async function sendDraftAction(dispatch, getState) {
    const draft = getDraft(getState(), place) ?? '';
    // If this throws, the line below is not reached and the draft is kept.
    await dispatch(send(draft.trim()));
    // The text may have been changed while the request ran; then it stays. The comparison takes
    // the draft before trimming, since that is what getDraft returns.
    if (getDraft(getState(), place) === draft) dispatch(changeDraft(place, ''));
  };

/**
 * Narrows the type: callers get a review whose pullRequest is there, or an error.
 */
const getReview = (review: ReviewState | undefined) => {
  if (!review?.pullRequest) throw new Error('No pull request is open');
  return { ...review, pullRequest: review.pullRequest };
};

/** A comment on all of it, or a reply in a thread. */
export const createPRComment = (threadId?: string): Thunk<Promise<boolean>> =>
  changeAtProvider(async function createPRCommentAction(dispatch, getState) {
    const { pullRequest } = getReview(getState().pullRequests.review);
    const { number } = pullRequest;
    await dispatch(
      sendDraft(threadId === undefined ? newComment(number) : replyTo(number, threadId), (body) =>
        askRepositoryProvider('createPRComment', { pullRequest, body, ...(threadId !== undefined && { threadId }) }),
      ),
    );
    await dispatch(updateReviewEvents(number, threadId !== undefined));
  });

/** Sends a typed comment before an operation that may be refused, so that nobody has to type it twice. */
const sendTypedComment = (pullRequest: PullRequest): Thunk<Promise<void>> =>
  async function sendTypedCommentAction(dispatch, getState) {
    const place = newComment(pullRequest.number);
    // A blank draft makes no comment, and the operation that follows still goes on.
    if (!getDraft(getState(), place)?.trim()) return;
    await dispatch(sendDraft(place, (body) => askRepositoryProvider('createPRComment', { pullRequest, body })));
    await dispatch(updateReviewEvents(pullRequest.number));
  };

/** The chosen verdict, with what was typed beside it. */
export const createPRReview: Thunk<Promise<boolean>> = changeAtProvider(
  async function createPRReviewAction(dispatch, getState) {
    const { pullRequest, verdict } = getReview(getState().pullRequests.review);
    const { number } = pullRequest;
    // Rules out the two choices that are no review, and narrows verdict to what the request below
    // takes as its event.
    if (verdict === 'comment' || verdict === 'close') throw new Error(`"${verdict}" is no verdict`);
    // Where verdicts carry no text, it goes ahead as a comment of its own. sendDraft then clears
    // the draft, so the verdict below does not send the same text again.
    if (!findReviewTraits(getState())?.hasVerdictTexts) await dispatch(sendTypedComment(pullRequest));
    await dispatch(
      sendDraft(newComment(number), (body) =>
        askRepositoryProvider('createPRReview', { pullRequest, event: verdict, body }),
      ),
    );
    // Comes after the verdict was sent; if that throws, the choice is kept for another try.
    dispatch(reviewChanged({ number, verdict: 'comment' }));
    await dispatch(updateReviewEvents(number));
    await dispatch(readPullRequestAgain(number));
    // After a review, some providers no longer list the person as a reviewer, while others do so from then on.
    const { pullRequest: after = pullRequest } = getState().pullRequests.review ?? {};
    // Another pull request may have been opened while these requests ran, so the number is checked
    // first. If no pull request is in the state, before and after are the same one.
    if (after.number === number) dispatch(countOwnPart('myReviews', { before: pullRequest, after }));
    await dispatch(readRights);
  },
);

export const closePRWithComment: Thunk<Promise<boolean>> = changeAtProvider(
  async function closePRWithCommentAction(dispatch, getState) {
    const { pullRequest } = getReview(getState().pullRequests.review);
    const { number } = pullRequest;
    await dispatch(sendTypedComment(pullRequest));
    const closed = await dispatch(askRepositoryProvider('closePR', { pullRequest }));
    // Stands after the request, so a refused closing leaves the counts as they were.
    dispatch(decrementOpenPullRequestCounts(pullRequest));
    dispatch(reviewChanged({ number, pullRequest: closed, verdict: 'comment' }));
    await dispatch(updateReviewEvents(number));
  },
);

/** Puts what was typed into the place of a comment, or of the text of a review. */
export const updateComment = (comment: PRComment, isReview = false): Thunk<Promise<boolean>> =>
  changeAtProvider(async function updateCommentAction(dispatch, getState) {
    const { number } = getReview(getState().pullRequests.review);
    await dispatch(
      sendDraft(
        editOf(number, comment.id),
        (body) =>
          async function sendEditAction() {
            // A comment goes along whole with its new body, including thread and version if it has
            // them, whereas a review is named by its id alone.
            const changed = await dispatch(
              isReview
                ? askRepositoryProvider('updatePRReview', { prNumber: number, commentId: comment.id, body })
                : askRepositoryProvider('updatePRComment', { prNumber: number, comment: { ...comment, body } }),
            );
            dispatch(changeEvents(number, (events) => replaceComment(events, changed, comment.threadId)));
          },
      ),
    );
  });

/** The comment is gone for everybody, so a press beside another button must not be enough. */
export const askToDeleteComment = (comment: PRComment): Thunk<Promise<boolean>> =>
  async function askToDeleteCommentAction(dispatch) {
    const title = getText('GIT_CONTEXT_REVIEW_TIMELINE___DELETE_MESSAGE');
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title,
        buttons: { remove: title, cancel: getText('MODAL_WINDOW___CANCEL') },
        isDestructive: true,
      }),
    );
    // Any other choice answers false without asking the provider.
    return choice === 'remove' && dispatch(deletePRComment(comment));
  };

const deletePRComment = (comment: PRComment): Thunk<Promise<boolean>> =>
  changeAtProvider(async function deletePRCommentAction(dispatch, getState) {
    const { number } = getReview(getState().pullRequests.review);
    await dispatch(askRepositoryProvider('deletePRComment', { prNumber: number, comment }));
    dispatch(changeEvents(number, (events) => withoutComment(events, comment)));
  });

type Change = (events: readonly ReviewEvent[]) => readonly ReviewEvent[];

const changeEvents = (number: number, change: Change): Thunk =>
  function changeEventsAction(dispatch, getState) {
    const { review } = getState().pullRequests;
    // The answer may come after another pull request was opened, whose events must not be touched.
    if (review?.number !== number) return;
    const { reviewEvents, recentReviewEvents } = review;
    // The same event can stand in both lists, and arrangeStory takes events from either, so both
    // are changed alike.
    const changes = { reviewEvents: change(reviewEvents), recentReviewEvents: change(recentReviewEvents) };
    dispatch(reviewChanged({ number, ...changes }));
  };

const replaceComment = (
  events: readonly ReviewEvent[],
  changed: ReviewEvent,
  threadId: string | undefined,
): readonly ReviewEvent[] =>
  events.map((event) => {
    // Without a thread, the event itself is exchanged, be it a comment or a review. Otherwise the
    // thread stays and one of its comments is exchanged. What matches nothing is left as it is.
    if (threadId === undefined) return getEventKey(event) === getEventKey(changed) ? changed : event;
    if (event.event !== 'thread' || event.id !== threadId || changed.event !== 'commented') return event;
    return { ...event, comments: event.comments.map((comment) => (comment.id === changed.id ? changed : comment)) };
  });

/** In a thread, the place of the comment stays as long as there are others. */
const withoutComment = (events: readonly ReviewEvent[], { id, threadId }: PRComment): readonly ReviewEvent[] => {
  // The kind is checked besides the id, so an event of another kind with the same id stays.
  if (threadId === undefined) return events.filter((event) => event.event !== 'commented' || event.id !== id);
  return events.flatMap((event) => {
    if (event.event !== 'thread' || event.id !== threadId) return [event];
    // In a thread of c1 and c2, deleting c1 marks it and keeps both entries. Once c2 is deleted as
    // well, no comment is unmarked, and the empty array makes flatMap drop the thread.
    const comments = event.comments.map((comment) => (comment.id === id ? { ...comment, isDeleted: true } : comment));
    return comments.every(({ isDeleted }) => isDeleted) ? [] : [{ ...event, comments }];
  });
};
