import { gitActions, type GitStep } from '../../../common/git/actions.ts';
import type { StoppedOperation } from '../../../common/git/records.ts';
import { maskAddress, toBranchOfRemote } from '../../../common/git/remoteAddress.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { WindowState } from '../../store/state.ts';
import type { PanelNotice, PanelView } from './panel.ts';

/** Another merge has to be ended first, and so has anything that was begun in a terminal, such as a rebase. */
export const findMergeObstacle = ({ gitContext }: WindowState): string | undefined => {
  const { isMergeInProgress, mergeConflicts, stoppedOperation } = gitContext;
  const conflictsNumber = mergeConflicts.length;
  const conflicts =
    conflictsNumber > 0
      ? getText('GIT_CONTEXT_ACTIONS_PULL_YOU_NEED_TO_SOLVE_CONFLICT', { conflictsNumber })
      : undefined;
  if (isMergeInProgress && stoppedOperation && stoppedOperation !== 'merge') {
    const operation = operationNames[stoppedOperation];
    const unfinished = getText('GIT_CONTEXT_ACTIONS__TOOLTIP_OPERATION_NOT_FINISHED', { operation });
    return conflicts ? `${unfinished}. ${conflicts}` : unfinished;
  }
  if (conflicts) return conflicts;
  return isMergeInProgress ? getText('GIT_CONTEXT_ACTIONS__TOOLTIP_MERGE_NOT_FINISHED') : undefined;
};

const operationNames = {
  rebase: 'Rebase',
  'cherry-pick': 'Cherry-pick',
  revert: 'Revert',
  am: 'Applying patches',
} as const satisfies Readonly<Record<Exclude<StoppedOperation, 'merge'>, string>>;

export const findRemoteObstacle = ({ gitContext: { remotes } }: WindowState): string | undefined =>
  remotes.length === 0 ? getText('GIT_CONTEXT_ACTIONS__TOOLTIP_NO_REMOTE_REPOSITORY') : undefined;

/** The commit that is checked out belongs to no branch, as after the checkout of a tag in a terminal. */
const findDetachment = ({ gitContext: { currentBranch } }: WindowState): string | undefined =>
  currentBranch.isDetached ? getText('GIT_CONTEXT_ACTIONS__TOOLTIP_NO_BRANCH') : undefined;

export const getDetachmentNotice = ({ state }: PanelView): PanelNotice | undefined => {
  // A rebase that has stopped is on no branch either, but goes back to its own when it ends.
  const text = state.gitContext.isMergeInProgress ? undefined : findDetachment(state);
  return text === undefined ? undefined : { text };
};

/** What stands in the way of any push. */
export const findPushObstacle = (state: WindowState): string | undefined =>
  findRemoteObstacle(state) ?? findDetachment(state);

/** "origin/orders". Nothing without a remote. */
export const getPlaceName = ({ state }: PanelView): string => {
  const { place } = state.gitContext.currentBranch;
  return place ? toBranchOfRemote(place) : '';
};

/** Buttons that also push say where to. */
export const describePush = (view: PanelView): string =>
  `${getText('GIT_CONTEXT_ACTIONS_PUSH__PUSH_TO')} ${getPlaceName(view)}`;

/** What others have pushed to the place of the branch. News of the branch that it was made of can wait. */
export const countCommitsInTheWay = ({ gitContext: { commitsToPull, currentBranch } }: WindowState): number =>
  currentBranch.pulledFrom === currentBranch.published ? commitsToPull : 0;

/** Nothing without a remote. */
export const getPushSteps = ({ gitContext: { currentBranch } }: WindowState): readonly GitStep[] => {
  const { name: sourceBranch, place, upstream } = currentBranch;
  if (!place) return [];
  const remoteName = maskAddress(place.remoteName);
  return gitActions.pushCommits({ sourceBranch, setUpstream: !upstream, place: { ...place, remoteName } });
};
