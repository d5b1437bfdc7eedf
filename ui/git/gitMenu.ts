/*
 * Holds the side menu of the repository's page as data and works out, from the window's state, the
 * numbers and conditions its entries carry. An entry stores functions of the state in place of
 * values, so its count and offer can be asked again with each new state. The numbers of local work
 * share the memoized countWaiting, while the lists of reviews go through countOpen, which also
 * looks at the traits of the provider. showGitScreen leads to a screen from elsewhere by setting
 * the screen and then showing the activity.
 */
import type { PullRequestList } from '../../common/git/providers.ts';
import { memoize } from '../../common/memoize.ts';
import type { TextKey } from '../../config/texts/getText.ts';
import { showActivity } from '../frame/activity.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { gitContextChanged, type GitAction, type GitContextState, type GitScreen } from './gitContext.ts';
import './pullRequests/pullRequests.ts';
import { reviewTraits } from './pullRequests/traits.ts';
import { findRepositoryAddress, findRepositoryProvider } from './repositoryAccount.ts';
import { getChangedFiles } from './repositoryFiles.ts';

/**
 * A group without a heading is allowed: the entries for local work and the one for other actions
 * have none.
 */
export interface GitMenuGroup {
  readonly heading?: TextKey;
  readonly screens: readonly GitMenuEntry[];
}

/**
 * isOffered and isOnServer are separate conditions, and an entry may set both, as assignedToMe
 * does. Leaving them out puts no condition on the entry.
 */
export interface GitMenuEntry {
  readonly id: GitScreen;
  readonly text: TextKey;
  /** How much there is to do on the screen. Nothing is shown for 0. */
  readonly count?: (state: WindowState) => number | string;
  /** Left out where the provider of the repository has no such thing. */
  readonly isOffered?: (state: WindowState) => boolean;
  /** Needs a server, which a repository without a remote doesn't have. */
  readonly isOnServer?: boolean;
}

/**
 * Files in conflict are left out of filesToCommitNumber and conflictToSolveNumber comes from
 * mergeConflicts, so five changed files, two of them with the status conflict, give 3 files to
 * commit.
 */
export interface Waiting {
  readonly filesToCommitNumber: number;
  readonly commitsToPullNumber: number;
  readonly commitsToPushNumber: number;
  readonly conflictToSolveNumber: number;
}

/** What there is to do. Without a remote, nobody waits for commits. */
export const countWaiting = memoize(
  ({ files, remotes, commitsToPull, commitsToPush, mergeConflicts }: GitContextState): Waiting => ({
    filesToCommitNumber: getChangedFiles(files).filter(({ fileStatus }) => fileStatus !== 'conflict').length,
    commitsToPullNumber: commitsToPull,
    commitsToPushNumber: remotes.length > 0 ? commitsToPush : 0,
    conflictToSolveNumber: mergeConflicts.length,
  }),
);

/**
 * Takes the list first and returns a function of the state, which is the form that count needs.
 * The result is a string only when the number goes over what the provider counts up to.
 */
const countOpen =
  (list: PullRequestList) =>
  (state: WindowState): number | string => {
    // Until counts are there, the number is 0, for which the menu shows nothing.
    const count = state.pullRequests.counts?.[list] ?? 0;
    const provider = findRepositoryProvider(state);
    // Without a provider, or with traits that name no limit, the limit is Infinity and the number
    // stays as it is. With a limit of 50, a count of 50 stays 50 and 51 becomes "50+".
    const { countsUpTo = Infinity } = (provider && reviewTraits[provider]) ?? {};
    return count > countsUpTo ? `${countsUpTo}+` : count;
  };

/**
 * An unknown provider counts as having assignees, so the entry is hidden only once a provider is
 * found whose traits deny them.
 */
export const hasAssignees = (state: WindowState): boolean => {
  const provider = findRepositoryProvider(state);
  return !provider || reviewTraits[provider].hasAssignees;
};

/**
 * Goes by the address found in the state, without asking the server, so true doesn't mean that the
 * server can be reached.
 */
export const isRepositoryOnServer = (state: WindowState): boolean => findRepositoryAddress(state) !== undefined;

/** The list at the side of the repository's page. */
export const gitMenu: readonly GitMenuGroup[] = [
  {
    heading: 'GIT_CONTEXT_MENU___EXPLORE_REPOSITORY',
    screens: [
      { id: 'models', text: 'GIT_CONTEXT_MENU___MODELS' },
      { id: 'files', text: 'GIT_CONTEXT_MENU___FILES' },
      { id: 'history', text: 'GIT_CONTEXT_MENU___HISTORY' },
      { id: 'tags', text: 'GIT_CONTEXT_MENU___TAGS' },
      { id: 'stashes', text: 'GIT_CONTEXT_MENU___STASHES', count: ({ gitContext }) => gitContext.stashes.length },
    ],
  },
  {
    screens: [
      {
        id: 'commit',
        text: 'GIT_CONTEXT_MENU___COMMIT_LOCAL_CHANGES',
        count: ({ gitContext }) => countWaiting(gitContext).filesToCommitNumber,
      },
      {
        id: 'pull',
        text: 'GIT_CONTEXT_MENU___PULL_REMOTE_COMMITS',
        count: ({ gitContext }) => countWaiting(gitContext).commitsToPullNumber,
      },
      {
        id: 'push',
        text: 'GIT_CONTEXT_MENU___PUSH_LOCAL_COMMITS',
        // Stays 0 without a remote, even if commitsToPush is higher, because countWaiting looks at
        // the remotes first.
        count: ({ gitContext }) => countWaiting(gitContext).commitsToPushNumber,
      },
      {
        id: 'solveConflicts',
        text: 'GIT_CONTEXT_MENU___SOLVE_CONFLICTS',
        count: ({ gitContext }) => countWaiting(gitContext).conflictToSolveNumber,
      },
      { id: 'submitForReview', text: 'GIT_CONTEXT_MENU___SUBMIT_FOR_REVIEW', isOnServer: true },
    ],
  },
  {
    heading: 'GIT_CONTEXT_MENU___CHECK_REVIEWS',
    screens: [
      { id: 'openByMe', text: 'GIT_CONTEXT_MENU___OPEN_BY_ME', count: countOpen('openByMe'), isOnServer: true },
      {
        id: 'assignedToMe',
        text: 'GIT_CONTEXT_MENU___ASSIGNED_TO_ME',
        count: countOpen('assignedToMe'),
        isOffered: hasAssignees,
        isOnServer: true,
      },
      { id: 'myReviews', text: 'GIT_CONTEXT_MENU___MY_REVIEWS', count: countOpen('myReviews'), isOnServer: true },
      { id: 'allReviews', text: 'GIT_CONTEXT_MENU___ALL_REVIEWS', count: countOpen('allReviews'), isOnServer: true },
    ],
  },
  { screens: [{ id: 'otherActions', text: 'GIT_CONTEXT_MENU___OTHER_ACTIONS' }] },
];

/** Goes to a screen of the repository, from wherever the person is. */
export const showGitScreen = (screen: GitScreen, wantedAction?: GitAction): Thunk =>
  function showGitScreenAction(dispatch) {
    // The screen is set before the activity is shown, so that the page doesn't come up with the
    // previous screen first.
    dispatch(gitContextChanged({ screen, wantedAction }));
    dispatch(showActivity('gitContext'));
  };
