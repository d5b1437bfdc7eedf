/*
 * Draws the story of a pull request as a list and lets the person reply to, edit and delete what
 * was written in it. arrangeStory picks the events to show, Entry turns them into comments,
 * threads or the sentences of describeEvent, and EditableText holds the texts that can be edited.
 * What is typed lives in the drafts of the window state, while the components keep just whether a
 * form is open. Sending therefore passes no text along: the thunks find the draft under the same
 * key.
 */
import { Fragment, useState, type ReactNode } from 'react';
import commitIcon from 'lucide-static/icons/git-commit-horizontal.svg?raw';
import editIcon from 'lucide-static/icons/pencil.svg?raw';
import type { PRComment, ReviewAuthor, ReviewComment, ReviewEvent } from '../../../common/git/providers.ts';
import { getText } from '../../../config/texts/getText.ts';
import { wordingOfProvider } from '../../../config/texts/providerWording.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { Icon } from '../../look/Icon.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { shortenHash } from '../history/shortenHash.ts';
import { findRepositoryAccount, findRepositoryProvider } from '../repositoryAccount.ts';
import { Moment } from '../table/Moment.tsx';
import { arrangeStory, storyStep } from './arrangeStory.ts';
import { askToDeleteComment, createPRComment, editOf, replyTo, updateComment } from './comments.ts';
import { describeEvent, type EventLine } from './describeEvent.ts';
import { changeDraft, getDraft } from './drafts.ts';
import { MarkdownEditor } from './MarkdownEditor.tsx';
import { MarkdownText } from './MarkdownText.tsx';
import { getEventKey } from './mergeReviewEvents.ts';
import { isPending, isSamePerson, type ReviewState } from './pullRequests.ts';
import { ReadFailure } from './ReadFailure.tsx';
import { eventsTopic, findReviewTraits, loadMoreEvents, updateReviewEvents } from './review.ts';

/** What has been said and done about a pull request, the newest last. */
export const Timeline = ({ review }: { readonly review: ReviewState }) => {
  const dispatch = useWindowDispatch();
  // Counts events, not presses: 10 at first, 20 after one press, 30 after two.
  const [shownCount, setShownCount] = useState(storyStep);
  const direction = useWindowState((state) => findReviewTraits(state)?.timeline.direction ?? 'asc');
  const isLoading = useWindowState((state) => isPending(state, eventsTopic));
  const hasFailed = useWindowState(({ pullRequests }) => eventsTopic in pullRequests.failures);
  const { before, hasGap, after } = arrangeStory(review, { direction, shownCount });
  const { number } = review;
  const showMore = () => {
    // shownCount keeps its old value within this call, so the condition below has to add the step
    // again.
    setShownCount(shownCount + storyStep);
    // The provider is asked when the loaded events no longer fill the new count. With 15 loaded
    // and more to come, the first press raises 10 to 20, and 20 > 15 loads; with 40 loaded, it
    // merely reveals what is there.
    if (shownCount + storyStep > review.reviewEvents.length && review.hasMoreReviewEvents)
      void dispatch(loadMoreEvents);
  };
  return (
    <ol className="git-timeline">
      {before.map((event) => (
        <Entry key={getEventKey(event)} number={number} event={event} />
      ))}
      {hasGap && (
        <li className="git-timeline-gap">
          <button type="button" className="button" disabled={isLoading} onClick={showMore}>
            {getText('GIT_CONTEXT_REVIEW_TIMELINE___LOAD_MORE')}
          </button>
        </li>
      )}
      {after.map((event) => (
        <Entry key={getEventKey(event)} number={number} event={event} />
      ))}
      {hasFailed && (
        <li>
          <ReadFailure topic={eventsTopic} retry={updateReviewEvents(number)} />
        </li>
      )}
    </ol>
  );
};

interface EntryProps {
  readonly number: number;
  readonly event: ReviewEvent;
}

/**
 * A commented event and a thread become one list item each, while other events can give several
 * items or none, as describeEvent decides.
 */
const Entry = ({ number, event }: EntryProps) => {
  const provider = useWindowState(findRepositoryProvider);
  if (event.event === 'commented') {
    return (
      <li>
        <Comment number={number} comment={event} place={{ id: event.id, ...withVersion(event) }} />
      </li>
    );
  }
  if (event.event === 'thread') return <Thread number={number} event={event} />;
  return describeEvent(event, provider && wordingOfProvider(provider)).map((line) => (
    <Line key={line.key} number={number} line={line} event={event} />
  ));
};

/**
 * Leaves the key out when there is no version, instead of passing it on as undefined.
 */
const withVersion = ({ version }: ReviewComment) => (version === undefined ? {} : { version });

/**
 * The first comment begins the thread, so isReply starts at index 1. The threadId in place makes a
 * later edit or deletion look inside this thread instead of among the events themselves.
 */
const Thread = ({ number, event }: { readonly number: number; readonly event: ReviewEvent & { event: 'thread' } }) => {
  const dispatch = useWindowDispatch();
  const place = replyTo(number, event.id);
  const draft = useWindowState((state) => getDraft(state, place));
  // The draft counts on the first render: a reply that was begun earlier is open again when the
  // thread is shown anew. After that, opening, cancelling and sending decide.
  const [isOpen, setOpen] = useState(draft !== undefined);
  // Closes the form when the promise answers true; on false it stays open, with the draft still in
  // it.
  const send = () => void dispatch(createPRComment(event.id)).then((isSent) => isSent && setOpen(false));
  return (
    <li className="git-thread">
      {event.comments.map((comment, index) => (
        <Comment
          key={comment.id}
          number={number}
          comment={comment}
          isReply={index > 0}
          place={{ id: comment.id, threadId: event.id, ...withVersion(comment) }}
        />
      ))}
      {isOpen ? (
        <form className="git-comment-form" onSubmit={(submit) => (submit.preventDefault(), draft?.trim() && send())}>
          <MarkdownEditor
            label={getText('GIT_CONTEXT_REVIEW_TIMELINE___REPLY')}
            placeholder={getText('GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_MESSAGE_PLACEHOLDER')}
            isFirst
            value={draft ?? ''}
            onChange={(text) => dispatch(changeDraft(place, text))}
            onSubmit={() => draft?.trim() && send()}
          />
          <FormButtons
            action={getText('GIT_CONTEXT_REVIEW_TIMELINE___REPLY')}
            isReady={Boolean(draft?.trim())}
            onCancel={() => (dispatch(changeDraft(place, '')), setOpen(false))}
          />
        </form>
      ) : (
        <button type="button" className="git-quiet" onClick={() => setOpen(true)}>
          {getText('GIT_CONTEXT_REVIEW_TIMELINE___REPLY')}
        </button>
      )}
    </li>
  );
};

interface FormButtonsProps {
  readonly action: string;
  readonly isReady: boolean;
  readonly onCancel: () => void;
}

/**
 * The first button needs no handler, since its type submits the surrounding form. The second must
 * be of type button, or it would submit as well.
 */
const FormButtons = ({ action, isReady, onCancel }: FormButtonsProps) => (
  <div className="git-panel-buttons">
    <button type="submit" className="button" disabled={!isReady}>
      {action}
    </button>
    <button type="button" className="button" onClick={onCancel}>
      {getText('GIT_CONTEXT_ACTIONS__CANCEL_BUTTON')}
    </button>
  </div>
);

interface CommentProps {
  readonly number: number;
  readonly comment: ReviewComment;
  readonly place: PRComment;
  readonly isReply?: boolean;
}

/** Only a comment's author can change it. */
const Comment = ({ number, comment, place, isReply = false }: CommentProps) => {
  const dispatch = useWindowDispatch();
  const isOwn = useIsOwn(comment.author);
  // A deleted comment has neither text nor buttons. withoutComment leaves such a comment in a
  // thread that still has others.
  if (comment.isDeleted) {
    return (
      <p className="secondary git-comment">{getText('GIT_CONTEXT_REVIEW_TIMELINE___DELETED_MESSAGE_PLACEHOLDER')}</p>
    );
  }
  // The header is a function of the edit button, because EditableText knows whether the form is
  // open and Comment knows where the button belongs.
  return (
    <EditableText number={number} place={place} message={comment.message} isOwn={isOwn}>
      {(edit) => (
        <header>
          <b className="name">{comment.author?.displayName || comment.author?.username}</b>
          <span className="secondary">
            {isReply
              ? getText('GIT_CONTEXT_REVIEW_TIMELINE___EVENT_REPLIED')
              : getText('GIT_CONTEXT_REVIEW_TIMELINE___EVENT_COMMENTED')}
          </span>
          <span className="secondary">
            <Moment date={comment.created} />
          </span>
          {edit}
          {isOwn && (
            <ToolButton
              icon="trash2"
              text={getText('GIT_CONTEXT_REVIEW_TIMELINE___DELETE_MESSAGE')}
              onPress={() => void dispatch(askToDeleteComment(place))}
            />
          )}
        </header>
      )}
    </EditableText>
  );
};

interface EditableTextProps {
  readonly number: number;
  readonly place: PRComment;
  readonly message: string;
  readonly isOwn: boolean;
  readonly isReview?: boolean;
  /** What stands above the text, with the button that edits it. */
  readonly children: (edit: ReactNode) => ReactNode;
}

/**
 * Shows a text or, while it is edited, a form in its place. isReview goes on to updateComment,
 * which then asks the provider to change a review instead of a comment.
 */
const EditableText = ({ number, place, message, isOwn, isReview = false, children }: EditableTextProps) => {
  const dispatch = useWindowDispatch();
  const key = editOf(number, place.id);
  const draft = useWindowState((state) => getDraft(state, key));
  const [isOpen, setOpen] = useState(draft !== undefined);
  // The check for a blank draft is needed besides the disabled button, since the editor can submit
  // by itself.
  const send = () =>
    draft?.trim() && void dispatch(updateComment(place, isReview)).then((isSent) => isSent && setOpen(false));
  const begin = () => {
    // The form shows the draft, so without this step it would open empty. It has to be the whole
    // message, since sending replaces the old text.
    dispatch(changeDraft(key, message));
    setOpen(true);
  };
  const label = getText('GIT_CONTEXT_REVIEW_TIMELINE___EDIT_MESSAGE');
  // children gets false in place of a button if the text is somebody else's or the form is open;
  // React draws nothing for false.
  return (
    <article className="git-comment">
      {children(
        isOwn && !isOpen && (
          <ToolButton icon={{ drawing: editIcon }} className="tool push" text={label} onPress={begin} />
        ),
      )}
      {isOpen ? (
        <form className="git-comment-form" onSubmit={(event) => (event.preventDefault(), send())}>
          <MarkdownEditor
            label={label}
            isFirst
            value={draft ?? ''}
            onChange={(text) => dispatch(changeDraft(key, text))}
            onSubmit={send}
          />
          <FormButtons
            action={getText('MODAL_WINDOW___SAVE')}
            isReady={Boolean(draft?.trim())}
            onCancel={() => (dispatch(changeDraft(key, '')), setOpen(false))}
          />
        </form>
      ) : (
        <MarkdownText text={message} />
      )}
    </article>
  );
};

interface LineProps extends EntryProps {
  readonly line: EventLine;
}

/**
 * Message and commits are handled apart: a message becomes a text that its author can edit, and
 * commits are listed below by the first line of theirs, with the whole of it in the title.
 */
const Line = ({ number, event, line: { created, words, commits = [], message } }: LineProps) => {
  const isOwn = useIsOwn(event.author);
  // Strings are trimmed and joined by single spaces, so the texts need no spaces of their own at
  // either end. Names come as objects and are set in bold.
  const sentence = (
    <p className="git-event">
      {commits.length > 0 && <Icon name={{ drawing: commitIcon }} />}
      <span>
        {words.map((word, index) => (
          <Fragment key={index}>
            {index > 0 && ' '}
            {typeof word === 'string' ? word.trim() : <b>{word.name}</b>}
          </Fragment>
        ))}
      </span>
      <span className="secondary">
        <Moment date={created} />
      </span>
    </p>
  );
  return (
    <li>
      {message ? (
        <EditableText number={number} place={{ id: event.id }} message={message} isOwn={isOwn} isReview>
          {(edit) => (
            <header>
              {sentence}
              {edit}
            </header>
          )}
        </EditableText>
      ) : (
        sentence
      )}
      {commits.map(({ sha, message: about }) => (
        <p key={sha} className="git-event-commit" title={about}>
          <code>{shortenHash(sha)}</code>
          <span className="name">{about.split('\n')[0]}</span>
        </p>
      ))}
    </li>
  );
};

/**
 * isSamePerson is given the author's username under the name login. Without an account or an
 * author the answer is false, and the buttons to edit and delete stay away.
 */
const useIsOwn = (author: ReviewAuthor | undefined): boolean =>
  useWindowState((state) => {
    const account = findRepositoryAccount(state);
    return (
      account !== undefined && author !== undefined && isSamePerson(account, { ...author, login: author.username })
    );
  });
