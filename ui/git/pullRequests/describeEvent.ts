/*
 * Turns the events of a pull request, apart from comments and threads, into lines of words and
 * names that the timeline draws. The kind of event picks the text and its order; closed and
 * merged, for example, put the name last. createLine adds key and date. Some events give no line
 * or several, which is why the result is a list.
 */
import { assertNever } from '../../../common/assertNever.ts';
import type { ReviewAuthor, ReviewCommit, ReviewEvent, ReviewEventState } from '../../../common/git/providers.ts';
import { getTargetText, type TextKey, type Wording } from '../../../config/texts/getText.ts';
import { getEventKey } from './mergeReviewEvents.ts';

/** Something that has happened, as one sentence: names of people and things stand out in it. */
export interface EventLine {
  /**
   * Serves as the key in React's list, so lines that stand side by side need different ones.
   */
  readonly key: string;
  readonly created?: string | undefined;
  /**
   * Strings are plain text and objects are names, which is how the timeline knows what to set in
   * bold.
   */
  readonly words: readonly (string | { readonly name: string })[];
  /** The commits that were pushed. */
  readonly commits?: readonly ReviewCommit[];
  /** The text that was written with it. */
  readonly message?: string | undefined;
}

/**
 * The Record type makes a missing state a compile error.
 */
const verdicts: Readonly<Record<ReviewEventState, TextKey>> = {
  approved: 'GIT_CONTEXT_REVIEW_TIMELINE___EVENT_APPROVED',
  approvedWithSuggestions: 'GIT_CONTEXT_REVIEW_TIMELINE___EVENT_APPROVED_WITH_SUGGESTIONS',
  changesRequested: 'GIT_CONTEXT_REVIEW_TIMELINE___EVENT_REQUESTED_CHANGES',
  rejected: 'GIT_CONTEXT_REVIEW_TIMELINE___EVENT_REJECTED',
  waitingForAuthor: 'GIT_CONTEXT_REVIEW_TIMELINE___EVENT_WAIT_FOR_AUTHOR',
  reset: 'GIT_CONTEXT_REVIEW_TIMELINE___EVENT_RESET_VOTE',
  commented: 'GIT_CONTEXT_REVIEW_TIMELINE___EVENT_COMMENTED',
};

/**
 * With || instead of ??, an empty displayName falls back to the username, too. Without a person,
 * the name is ''.
 */
const toName = (person: ReviewAuthor | undefined) => ({ name: person?.displayName || person?.username || '' });

/** An event as lines in the provider's words. Comments are shown otherwise, since people reply to them. */
export const describeEvent = (
  event: Exclude<ReviewEvent, { readonly event: 'commented' | 'thread' }>,
  wording: Wording | undefined,
): readonly EventLine[] => {
  const { created, author } = event;
  const getWords = (key: TextKey) => getTargetText(wording, key);
  const createLine = (words: EventLine['words'], more: Partial<EventLine> = {}): readonly EventLine[] => [
    { key: getEventKey(event), created, words, ...more },
  ];
  // Compares usernames: if user1 assigns user1, the line has one name instead of two.
  const isOwn = (other: ReviewAuthor) => other.username === author?.username;

  switch (event.event) {
    case 'opened':
      return createLine([toName(author), getWords('GIT_CONTEXT_REVIEW_TIMELINE___EVENT_OPENED')]);
    case 'reopened':
      return createLine([toName(author), getWords('GIT_CONTEXT_REVIEW_TIMELINE___EVENT_REOPENED')]);
    case 'closed':
      return createLine([getWords('GIT_CONTEXT_REVIEW_TIMELINE___EVENT_CLOSED'), toName(author)]);
    case 'merged':
      return createLine([getWords('GIT_CONTEXT_REVIEW_TIMELINE___EVENT_MERGED'), toName(author)]);
    // The one kind whose line carries a message, which the timeline then treats as the text of a
    // review.
    case 'reviewed':
      return createLine([toName(author), getWords(verdicts[event.state])], { message: event.message });
    case 'committed':
      return createLine([toName(author)], { commits: [event] });
    case 'rescoped':
      // A push without commits gives no line. If the event has no author, the author of the first
      // commit stands in.
      return event.commits.length > 0
        ? createLine([toName(author ?? event.commits[0]?.author)], { commits: event.commits })
        : [];
    case 'renamed':
      return createLine([
        toName(author),
        getWords('GIT_CONTEXT_REVIEW_TIMELINE___EVENT_RENAMED'),
        { name: event.rename.from },
        '→',
        { name: event.rename.to },
      ]);
    case 'reviewRequested':
      return createLine([
        toName(author),
        getWords('GIT_CONTEXT_REVIEW_TIMELINE___EVENT_REVIEW_REQUESTED'),
        toName(event.reviewer),
      ]);
    case 'reviewRequestRemoved':
      return createLine([
        toName(author),
        getWords('GIT_CONTEXT_REVIEW_TIMELINE___EVENT_REVIEW_REQUEST_REMOVED'),
        toName(event.reviewer),
      ]);
    case 'assigned':
      return createLine(
        isOwn(event.assignee)
          ? [toName(author), getWords('GIT_CONTEXT_REVIEW_TIMELINE___EVENT_SELF_ASSIGNED')]
          : [toName(author), getWords('GIT_CONTEXT_REVIEW_TIMELINE___EVENT_ASSIGNED'), toName(event.assignee)],
      );
    case 'unassigned':
      return createLine(
        isOwn(event.assignee)
          ? [toName(author), getWords('GIT_CONTEXT_REVIEW_TIMELINE___EVENT_SELF_UNASSIGNED')]
          : [toName(author), getWords('GIT_CONTEXT_REVIEW_TIMELINE___EVENT_UNASSIGNED'), toName(event.assignee)],
      );
    // Has no sentence of its own: the nested events are described instead, added reviewers first,
    // with their own keys.
    case 'updated':
      return [...event.addedReviewerEvents, ...event.removedReviewerEvents].flatMap((change) =>
        describeEvent(change, wording),
      );
    default:
      // Unreachable as long as the cases above cover the type; a new kind of event fails to
      // compile here.
      return assertNever(event);
  }
};
