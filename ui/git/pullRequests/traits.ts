import type { GitProviderId, MergeMethod, ReviewType } from '../../../common/git/providers.ts';

/** What reviews are at one provider, where they differ. */
export interface ReviewTraits {
  /** The verdicts that it can say, the best first. */
  readonly verdicts: readonly ReviewType[];
  /** Whether people may judge what they propose themselves. */
  readonly canJudgeOwn: boolean;
  /** Whether they can be among its reviewers, too. */
  readonly canReviewOwn: boolean;
  /** Verdicts that aren't taken without a reason. */
  readonly verdictsWithReason?: readonly ReviewType[];
  /** A verdict has a text of its own. Elsewhere, that is one more comment. */
  readonly hasVerdictTexts?: boolean;
  readonly timeline: {
    readonly elementsPerPage: number;
    /** "asc" begins with the oldest event. */
    readonly direction: 'asc' | 'desc';
  };
  readonly hasAssignees: boolean;
  /** Some reviewers must agree, others may. */
  readonly hasOptionalReviewers?: boolean;
  /** The ways to merge, where the repository doesn't name its own. */
  readonly mergeMethods: readonly MergeMethod[];
  /** What its lists can be ordered by. */
  readonly orders: readonly ('created' | 'updated')[];
  /** Whether its lists say when each pull request was changed last. */
  readonly hasUpdateTimes: boolean;
  /** Beyond that, it only says that there are more. */
  readonly countsUpTo?: number;
  /** What can be chosen about the end of a pull request while it is opened. */
  readonly openingChoices?: readonly ('deleteSourceBranch' | 'squashCommits')[];
  /** The repository has a say in how its pull requests begin. */
  readonly hasOpeningDefaults?: boolean;
  /** The repository names reviewers for each pull request between certain branches. */
  readonly hasDefaultReviewers?: boolean;
  /** Whether the provider doesn't say where the target branch stood before a merge. */
  readonly hidesMergeBase?: boolean;
}

const github: ReviewTraits = {
  verdicts: ['approve', 'requestChanges'],
  verdictsWithReason: ['requestChanges'],
  hasVerdictTexts: true,
  canJudgeOwn: false,
  canReviewOwn: false,
  timeline: { elementsPerPage: 30, direction: 'asc' },
  hasAssignees: true,
  mergeMethods: ['merge', 'squash', 'rebase'],
  orders: ['created', 'updated'],
  hasUpdateTimes: true,
  hidesMergeBase: true,
};
const gitlab: ReviewTraits = {
  verdicts: ['approve', 'resetReview'],
  canJudgeOwn: true,
  canReviewOwn: true,
  timeline: { elementsPerPage: 30, direction: 'asc' },
  hasAssignees: true,
  mergeMethods: ['merge'],
  orders: ['created', 'updated'],
  hasUpdateTimes: true,
  openingChoices: ['deleteSourceBranch', 'squashCommits'],
  hasOpeningDefaults: true,
};

export const reviewTraits: Readonly<Record<GitProviderId, ReviewTraits>> = {
  github,
  githubServer: github,
  gitlab,
  gitlabServer: gitlab,
  bitbucketCloud: {
    verdicts: ['approve'],
    canJudgeOwn: true,
    canReviewOwn: false,
    timeline: { elementsPerPage: 30, direction: 'desc' },
    hasAssignees: false,
    mergeMethods: ['mergeCommit', 'squash', 'fastForward'],
    orders: ['created', 'updated'],
    hasUpdateTimes: true,
    openingChoices: ['deleteSourceBranch'],
    hasDefaultReviewers: true,
    hidesMergeBase: true,
  },
  bitbucketServer: {
    verdicts: ['approve', 'requestChanges', 'resetReview'],
    canJudgeOwn: false,
    canReviewOwn: false,
    timeline: { elementsPerPage: 30, direction: 'desc' },
    hasAssignees: false,
    mergeMethods: ['mergeCommit'],
    orders: ['created'],
    hasUpdateTimes: true,
    countsUpTo: 25,
    hasDefaultReviewers: true,
    hidesMergeBase: true,
  },
  azureDevOps: {
    verdicts: ['approve', 'approvedWithSuggestions', 'waitForAuthor', 'requestChanges', 'resetReview'],
    canJudgeOwn: true,
    canReviewOwn: true,
    // All come at once.
    timeline: { elementsPerPage: 30, direction: 'desc' },
    hasAssignees: false,
    hasOptionalReviewers: true,
    mergeMethods: ['merge', 'squash', 'rebaseAndFastForwardOnly', 'rebaseAndMerge'],
    orders: [],
    hasUpdateTimes: false,
    countsUpTo: 25,
    hasOpeningDefaults: true,
  },
};
