import { gitActions, type GitStep } from '../../../common/git/actions.ts';
import { getDefaultRemote } from '../../../common/git/remoteAddress.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { WindowState } from '../../store/state.ts';

/** A merge that waits for its end comes first. */
export const findMergeObstacle = ({ gitContext }: WindowState): string | undefined => {
  const { isMergeInProgress, mergeConflicts } = gitContext;
  if (mergeConflicts.length > 0) {
    const conflictsNumber = mergeConflicts.length;
    return getText(undefined, 'GIT_CONTEXT_ACTIONS_PULL_YOU_NEED_TO_SOLVE_CONFLICT', { conflictsNumber });
  }
  return isMergeInProgress ? getText(undefined, 'GIT_CONTEXT_ACTIONS__TOOLTIP_MERGE_NOT_FINISHED') : undefined;
};

export const findRemoteObstacle = ({ gitContext: { remotes } }: WindowState): string | undefined =>
  remotes.length === 0 ? getText(undefined, 'GIT_CONTEXT_ACTIONS__TOOLTIP_NO_REMOTE_REPOSITORY') : undefined;

/** Nothing without a remote. */
export const getPushSteps = ({ gitContext: { remotes, currentBranch } }: WindowState): readonly GitStep[] => {
  const remote = getDefaultRemote(remotes);
  const words = { sourceBranch: currentBranch.name, setUpstream: !currentBranch.upstream };
  return remote ? gitActions.pushCommits({ ...words, remoteName: remote.name }) : [];
};
