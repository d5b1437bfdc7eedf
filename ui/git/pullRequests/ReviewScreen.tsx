/*
 * Shows the review held in the window state: title and tools above, then description, timeline,
 * comment form and, while it is open, the merge panel, with the participants at the side. The
 * review can exist before its pull request has been read, so the frame appears first and the
 * content follows. Text and verdict of a comment live in the window state, where the submit thunk
 * can reach them.
 */
import backIcon from 'lucide-static/icons/arrow-left.svg?raw';
import editIcon from 'lucide-static/icons/pencil.svg?raw';
import type { PullRequest } from '../../../common/git/providers.ts';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { SplitButton } from '../panels/SplitButton.tsx';
import { findRepositoryAccount } from '../repositoryAccount.ts';
import { ScreenFrame } from '../ScreenFrame.tsx';
import { newComment } from './comments.ts';
import { editPullRequest } from './detailsDialog.ts';
import { changeDraft, getDraft } from './drafts.ts';
import { MarkdownEditor } from './MarkdownEditor.tsx';
import { MarkdownText } from './MarkdownText.tsx';
import { MergePanel } from './MergePanel.tsx';
import { isAuthor, isPending, reviewChanged, type ReviewState } from './pullRequests.ts';
import { changeTopic } from './questions.ts';
import { ReadFailure } from './ReadFailure.tsx';
import { closeReviewScreen, getReviewData, reviewTopic } from './review.ts';
import { reviewPullRequest } from './reviewModels.ts';
import { ReviewSide } from './ReviewSide.tsx';
import { StatusBadge } from './StatusBadge.tsx';
import { Timeline } from './Timeline.tsx';
import { findSubmission, isReadyToSubmit, listSubmissions, submitReview } from './verdicts.ts';
import '../panels/panels.css';
import './pullRequests.css';

/** One pull request: what it is about, what was said, and what can be done with it. */
export const ReviewScreen = () => {
  const dispatch = useWindowDispatch();
  const review = useWindowState(({ pullRequests }) => pullRequests.review);
  // Busy while the review is being read or while a change to it is under way.
  const isLoading = useWindowState((state) => isPending(state, reviewTopic) || isPending(state, changeTopic));
  // Only a failed read replaces the content. A failed change is stored under another topic and
  // leaves the page standing.
  const hasFailed = useWindowState(({ pullRequests }) => reviewTopic in pullRequests.failures);
  // There may be no review in the state, for example after it was closed.
  if (!review) return undefined;
  // The number is known before the pull request is. The title is "#12" at first and becomes "Fix
  // typo #12" once the data is there. The number is also the key of Review, so local state of one
  // pull request does not carry over to another.
  const { pullRequest, number } = review;
  return (
    <ScreenFrame
      title={pullRequest ? `${pullRequest.title} #${number}` : `#${number}`}
      refresh={getReviewData}
      isLoading={isLoading}
      start={
        <ToolButton
          icon={{ drawing: backIcon }}
          className="toolbar-item"
          text={getText('GIT_REVIEW_SCREEN_GO_BACK')}
          onPress={() => dispatch(closeReviewScreen)}
        />
      }
      tools={pullRequest && <Tools pullRequest={pullRequest} />}
    >
      {hasFailed ? (
        <ReadFailure topic={reviewTopic} retry={getReviewData} />
      ) : (
        pullRequest && <Review key={number} review={review} pullRequest={pullRequest} />
      )}
    </ScreenFrame>
  );
};

/**
 * Rendered only when the pull request has been read. Editing is offered just for open ones,
 * whereas the button for reviewing the changes stays in any state.
 */
const Tools = ({ pullRequest }: { readonly pullRequest: PullRequest }) => {
  const dispatch = useWindowDispatch();
  const account = useWindowState(findRepositoryAccount);
  const isCollaborator = useWindowState(({ pullRequests }) => pullRequests.isCollaborator);
  // Rights that are not known yet count as granted; only a definite false blocks editing. Even
  // then the author may edit their own pull request, provided that an account is connected.
  const canEdit = isCollaborator !== false || (account !== undefined && isAuthor(account, pullRequest));
  return (
    <>
      <StatusBadge state={pullRequest.state} />
      {pullRequest.state === 'open' && (
        <span title={canEdit ? undefined : getText('GIT_REVIEW_SCREEN_EDIT_BUTTON_DISABLED_TOOLTIP')}>
          <ToolButton
            icon={{ drawing: editIcon }}
            className="toolbar-item"
            text={getText('MODAL_WINDOW___EDIT')}
            isDisabled={!canEdit}
            onPress={() => void dispatch(editPullRequest(pullRequest))}
          />
        </span>
      )}
      <button type="button" className="button push" onClick={() => void dispatch(reviewPullRequest)}>
        {getText('GIT_CONTEXT_ACTIONS_REVIEW_CHANGES__BUTTON')}
      </button>
    </>
  );
};

interface ReviewProps {
  readonly review: ReviewState;
  readonly pullRequest: PullRequest;
}

/**
 * MergePanel and ReviewSide get the pull request as a separate prop, because it is optional inside
 * the review and has been checked by the caller.
 */
const Review = ({ review, pullRequest }: ReviewProps) => {
  // The owner is put before the source branch only if it is given: owner "ada" and branch "fix"
  // read "ada:fix", otherwise just "fix".
  const { user, sourceBranch, targetBranch, sourceBranchOwner, description, state } = pullRequest;
  return (
    <div className="scroll git-review">
      <div className="git-review-main">
        <p className="git-review-branches">
          <b>{user.name || user.login}</b> {getText('GIT_REVIEW_SCREEN_PR_INFO_1')} <code>{targetBranch}</code>{' '}
          {getText('GIT_REVIEW_SCREEN_PR_INFO_2')}{' '}
          <code>{sourceBranchOwner ? `${sourceBranchOwner}:${sourceBranch}` : sourceBranch}</code>
        </p>
        {description && <MarkdownText text={description} />}
        <Timeline review={review} />
        <CommentBox number={review.number} />
        {state === 'open' && <MergePanel review={review} pullRequest={pullRequest} />}
      </div>
      <ReviewSide pullRequest={pullRequest} />
    </div>
  );
};

/** What the person says to it, and with which verdict. */
const CommentBox = ({ number }: { readonly number: number }) => {
  const dispatch = useWindowDispatch();
  // Identifies the draft of a new comment on this pull request. Reading and writing must use the
  // same place, or the editor would not show what was typed.
  const place = newComment(number);
  // No draft yet becomes an empty string, so the editor gets a text from the start.
  const draft = useWindowState((state) => getDraft(state, place)) ?? '';
  // The verdict that the split button shows as chosen. Choosing another one writes it to the
  // review with this number, and it comes back through this selector.
  const verdict = useWindowState(findSubmission);
  // Worked out from the whole window state while rendering, so this form renders again after any
  // change of that state and not just after changes to the review.
  const submissions = listSubmissions(useWindowState((state) => state));
  // Governs the split button alone. The submit thunk gets no arguments from here, so text and
  // verdict have to be in the window state before it is dispatched.
  const isReady = useWindowState(isReadyToSubmit);
  const label = getText('GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_SUBMIT_BUTTON');
  return (
    <section className="git-comment-form" aria-label={label}>
      <MarkdownEditor
        label={getText('GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_SUBMIT_TYPE_COMMENT')}
        placeholder={getText('GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_MESSAGE_PLACEHOLDER')}
        value={draft}
        onChange={(text) => dispatch(changeDraft(place, text))}
        onSubmit={() => void dispatch(submitReview)}
      />
      <SplitButton
        isPrimary
        label={label}
        isReady={isReady}
        options={submissions}
        chosen={verdict}
        onChoose={(chosen) => dispatch(reviewChanged({ number, verdict: chosen }))}
        onPress={() => void dispatch(submitReview)}
      />
    </section>
  );
};
