/*
 * Works out what a person can submit about the pull request under review, and submits it. The
 * provider's traits, the person's rights and the state of the pull request make a list of options,
 * and the stored choice counts only while that list has it enabled. Whether a text is needed
 * depends on the choice that is left after this check, and submitting goes through the same steps
 * again. Nothing is kept here: each answer is computed from the state, so a choice that has become
 * impossible turns into a comment without any action.
 */
import type { ReviewType } from '../../../common/git/providers.ts';
import { getTargetText, getText, type TextKey } from '../../../config/texts/getText.ts';
import { wordingOfProvider } from '../../../config/texts/providerWording.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { findRepositoryAccount } from '../repositoryAccount.ts';
import { closePRWithComment, createPRComment, createPRReview, newComment } from './comments.ts';
import { getDraft } from './drafts.ts';
import { isAuthor, type ReviewState } from './pullRequests.ts';
import { reviewTraits } from './traits.ts';

/** What can be done with what was typed. */
export type Submission = ReviewState['verdict'];

/**
 * The record has to be complete, so a new kind of submission doesn't compile until it has a text
 * here.
 */
const texts: Readonly<Record<Submission, TextKey>> = {
  comment: 'GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_SUBMIT_TYPE_COMMENT',
  approve: 'GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_SUBMIT_TYPE_APPROVE',
  approvedWithSuggestions: 'GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_SUBMIT_TYPE_APPROVE_WITH_SUGGESTION',
  waitForAuthor: 'GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_SUBMIT_TYPE_WAIT_FOR_AUTHOR',
  requestChanges: 'GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_SUBMIT_TYPE_REQUEST_CHANGES',
  resetReview: 'GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_SUBMIT_TYPE_RESET_FEEDBACK',
  close: 'GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_SUBMIT_TYPE_CLOSE',
};

/**
 * A disabled option may come without a description, since only some verdicts have a text for their
 * obstacle.
 */
export interface SubmissionOption {
  readonly value: Submission;
  readonly label: string;
  /** Why this person can't say it. */
  readonly description?: string | undefined;
  readonly isDisabled: boolean;
}

/** Only what the provider can say, in its words. After the end of a pull request, people can still comment. */
export const listSubmissions = (state: WindowState): readonly SubmissionOption[] => {
  const account = findRepositoryAccount(state);
  const { review, isCollaborator } = state.pullRequests;
  const { pullRequest, verdictOptions } = review ?? {};
  // The empty list makes findSubmission fall back to "comment".
  if (!account || !pullRequest) return [];
  const traits = reviewTraits[account.provider];
  const isOwn = isAuthor(account, pullRequest);
  const wording = wordingOfProvider(account.provider);

  // Two things can forbid a verdict: the provider doesn't let people judge their own work, or the
  // options of this review disable it. A verdict that those options don't mention is possible.
  const isPossible = (type: ReviewType) =>
    (traits.canJudgeOwn || !isOwn) && !verdictOptions?.some((option) => option.type === type && option.isDisabled);
  const toOption = (value: ReviewType): SubmissionOption => ({
    value,
    label: getTargetText(wording, texts[value]),
    isDisabled: !isPossible(value),
    description: isPossible(value) ? undefined : obstacles[value],
  });
  // Authors can close their own. For others, a right that isn't known yet (undefined) counts as
  // given, and only false disables closing.
  const isClosable = isOwn || isCollaborator !== false;
  // "comment" is there in every state of the pull request and is never disabled, which makes it a
  // sound fallback for findSubmission.
  return [
    { value: 'comment', label: getTargetText(wording, texts.comment), isDisabled: false },
    ...(pullRequest.state === 'open'
      ? [
          ...traits.verdicts.map(toOption),
          {
            value: 'close' as const,
            label: getTargetText(wording, texts.close),
            isDisabled: !isClosable,
            description: isClosable
              ? undefined
              : getText('GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_CLOSING_MISSED_ACCESS_RIGHT_TOOLTIP'),
          },
        ]
      : []),
  ];
};

/**
 * This stands below the function that reads it, which works because listSubmissions runs only
 * after the module has been loaded. A call while it loads would throw.
 */
const obstacles: Readonly<Partial<Record<ReviewType, string>>> = {
  approve: getText('GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_APPROVE_MISSED_ACCESS_RIGHT_TOOLTIP'),
  requestChanges: getText('GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_REQUEST_CHANGES_MISSED_ACCESS_RIGHT_TOOLTIP'),
};

/** What the button does: the chosen one, as long as it can be said. */
export const findSubmission = (state: WindowState): Submission => {
  const { verdict = 'comment' } = state.pullRequests.review ?? {};
  // If "requestChanges" was chosen and the pull request is merged meanwhile, the list holds only
  // "comment", and that is the result.
  return listSubmissions(state).some(({ value, isDisabled }) => value === verdict && !isDisabled) ? verdict : 'comment';
};

/** Whether there is enough typed for it. */
export const isReadyToSubmit = (state: WindowState): boolean => {
  const account = findRepositoryAccount(state);
  const { review } = state.pullRequests;
  if (!account || !review) return false;
  const { verdictsWithReason = [] } = reviewTraits[account.provider];
  // This asks for the submission that would really be sent, not for the stored verdict, so a
  // fallback to "comment" needs a text again. At GitHub, "comment" and "requestChanges" need
  // words, while "approve" and "close" don't.
  const needsWords = ['comment', ...verdictsWithReason].includes(findSubmission(state));
  // Spaces alone count as no text, and so does a missing draft.
  return !needsWords || Boolean(getDraft(state, newComment(review.number))?.trim());
};

/**
 * Resolves to false without sending anything when the text is missing. Otherwise the result is
 * that of the dispatched action.
 */
export const submitReview: Thunk<Promise<boolean>> = async function submitReviewAction(dispatch, getState) {
  if (!isReadyToSubmit(getState())) return false;
  const verdict = findSubmission(getState());
  switch (verdict) {
    case 'comment':
      return dispatch(createPRComment());
    case 'close':
      return dispatch(closePRWithComment);
    default:
      // What remains are the verdicts of a review, which share one action.
      return dispatch(createPRReview);
  }
};
