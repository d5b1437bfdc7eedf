/*
 * Defines the panels for pulling, pulling a subtree, pushing and merging. Each is a set of texts
 * and functions over a PanelView: they offer options, describe the commits, name an obstacle, list
 * the git steps and hand back the thunk that a button runs. Obstacles are tried in a fixed order
 * and the first text found is the one shown, while undefined means that the button works.
 * getReferences turns branch names into references for the ranges, and the commits fetched for the
 * merge range in turn decide whether merging is possible.
 */
import { gitActions } from '../../../common/git/actions.ts';
import { toBranchReference, toRemoteReference } from '../../../common/git/references.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { pushAfter, pushCommits } from '../actions/localChanges.ts';
import { mergeBranch, pullCommits } from '../actions/merging.ts';
import { getAction, gitContextChanged, type GitContextState } from '../gitContext.ts';
import { addNewRemote } from '../newRemote/addRemote.ts';
import type { SearchOption } from '../searchOption.ts';
import {
  countCommitsInTheWay,
  describePush,
  findMergeObstacle,
  findPushObstacle,
  findRemoteObstacle,
  getPushSteps,
  getDetachmentNotice,
  getPlaceName,
} from './obstacles.ts';
import type { Panel, PanelNotice, PanelView } from './panel.ts';
import { listFoldersAbove } from '../../../common/fileName.ts';

const toOption = (value: string): SearchOption => ({ value, label: value });

const getRemoteNames = ({ gitContext }: WindowState): readonly string[] => gitContext.remotes.map(({ name }) => name);

/** The branch that is checked out, the one that is pulled, and the one that pushes go to. */
const getReferences = ({ currentBranch, remoteBranches }: GitContextState) => {
  // A missing `pulledFrom` becomes '' and a missing `published` stays undefined. Both pass through
  // the `&&` below unchanged, so callers can test them for truth before they build a range.
  const { name, isDetached, pulledFrom = '', published } = currentBranch;
  // A branch can also follow a local one. Its name is then not among the remote branches and needs
  // the other kind of reference.
  const toReference = remoteBranches.includes(pulledFrom) ? toRemoteReference : toBranchReference;
  return {
    current: isDetached ? 'HEAD' : toBranchReference(name),
    pulledFrom: pulledFrom && toReference(pulledFrom),
    published: published && toRemoteReference(published),
  };
};

/** A repository without a remote can't be shared: this notice offers to add one. */
const getRemoteNotice = ({ state }: PanelView): PanelNotice | undefined => {
  const text = findRemoteObstacle(state);
  const button = { text: getText('GIT_HISTORY_FILTER_BY_REMOTE_ADD_NEW_REMOTE'), run: addNewRemote };
  return text === undefined ? undefined : { text, button };
};

/**
 * A missing tracking branch is named last, because it matters only once a merge or a missing
 * remote no longer stands in the way.
 */
const findPullObstacle = (state: WindowState): string | undefined =>
  findMergeObstacle(state) ??
  findRemoteObstacle(state) ??
  (state.gitContext.currentBranch.pulledFrom
    ? undefined
    : getText('GIT_CONTEXT_ACTIONS__TOOLTIP_NO_REMOTE_TRACKING_BRANCH'));

/**
 * The keys are the values of `newsOfRemotes`, which picks the text when there are no commits to
 * pull. A new value there needs an entry here.
 */
const nothingToPull = {
  known: 'GIT_CONTEXT_ACTIONS_PULL_ALL_COMMITS_PULLED',
  asking: 'GIT_CONTEXT_ACTIONS_PULL_ASKING_REMOTE',
  unknown: 'GIT_CONTEXT_ACTIONS_PULL_REMOTE_NOT_ASKED',
} as const;

/** Pulling fetches first, so it is possible even if no new commits are known yet. */
export const pullPanel: Panel = {
  action: 'pull',
  heading: ['GIT_CONTEXT_ACTIONS__PULL', 'GIT_CONTEXT_ACTIONS_PULL_ACTION_TITLE'],
  tip: 'GIT_CONTEXT_ACTIONS_PULL__TIP',
  fields: [
    {
      kind: 'fact',
      label: 'GIT_CONTEXT_ACTIONS_PULL__PULL_FROM',
      getValue: ({ state }) => state.gitContext.currentBranch.pulledFrom ?? '',
    },
  ],
  getNotice: (view) => getRemoteNotice(view) ?? getDetachmentNotice(view),
  describe: ({ state: { gitContext } }) => {
    const { commitsToPull, remotes, currentBranch, newsOfRemotes } = gitContext;
    if (remotes.length === 0 || currentBranch.isDetached) return '';
    if (!currentBranch.pulledFrom) return getText('GIT_CONTEXT_ACTIONS_PULL_NO_REMOTE_TRACKING_BRANCH');
    // A count of 0 doesn't prove that there is nothing to pull, so the text then depends on what
    // is known of the remotes.
    return commitsToPull > 0
      ? getText('GIT_CONTEXT_ACTIONS_PULL_COMMITS_NUMBER', { commitsToPull })
      : getText(nothingToPull[newsOfRemotes]);
  },
  getRange: ({ state: { gitContext } }) => {
    const { current, pulledFrom } = getReferences(gitContext);
    // The range starts at the own branch and ends at the one that is pulled, so it shows what
    // would come in. For a push it is the other way round.
    return gitContext.commitsToPull > 0 && pulledFrom ? { from: current, to: pulledFrom } : undefined;
  },
  reviewTooltip: 'GIT_CONTEXT_ACTIONS__TOOLTIP_REVIEW_PULL_CHANGES',
  buttons: [
    {
      text: 'GIT_CONTEXT_ACTIONS_PULL__PULL_BUTTON',
      findObstacle: ({ state }) => findPullObstacle(state),
      run: () => pullCommits(),
    },
  ],
  getSteps: ({ state }) =>
    gitActions.pullCommits({
      remoteNames: getRemoteNames(state),
      sourceBranch: state.gitContext.currentBranch.pulledFrom,
    }),
  isMerging: true,
};

/** A folder that isn't there yet may be typed. */
const getFolderOptions = ({ files }: GitContextState, search: string): readonly SearchOption[] => {
  // Folders are derived from the paths of files, and the set lists a folder once however many
  // files it holds.
  const folders = new Set(files.flatMap(({ filePath }) => listFoldersAbove(filePath)));
  // Backslashes become slashes and one slash at the end is dropped: ' src\lib/ ' is read as
  // 'src/lib'.
  const typed = search.trim().replaceAll('\\', '/').replace(/\/$/, '');
  // What was typed is offered first if it is a usable path that isn't known yet. isFolderPath
  // refuses empty steps, '.', '..' and '.git', as well as steps that begin with '-' or contain
  // ':'. An empty search is refused too, so it only lists the known folders.
  const isNew = isFolderPath(typed) && !folders.has(typed);
  return [
    ...(isNew ? [toOption(typed)] : []),
    ...[...folders]
      .toSorted()
      .filter((folder) => folder.toLowerCase().includes(typed.toLowerCase()))
      .map(toOption),
  ];
};

/** Whether a path leads to a place inside of the repository, and not into git's own folder. */
const isFolderPath = (path: string): boolean =>
  path.split('/').every((step) => step.trim() !== '' && !/^\.{1,2}$|^\.git$|^-|:/i.test(step));

export const pullSubtreePanel: Panel = {
  action: 'pullSubtree',
  heading: ['GIT_CONTEXT_ACTIONS__PULL_SUBTREE', 'GIT_CONTEXT_ACTIONS_PULL_SUBTREE_ACTION_TITLE'],
  tip: 'GIT_CONTEXT_ACTIONS_PULL_SUBTREE__TIP',
  fields: [
    {
      kind: 'choice',
      name: 'remote',
      label: 'GIT_CONTEXT_ACTIONS_PULL_SUBTREE__PULL_FROM_REPO',
      placeholder: 'GIT_CONTEXT_TOP_BAR_REPOSITORY_SELECTOR___PLACEHOLDER_TEXT',
      getOptions: ({ state }) => getRemoteNames(state).map(toOption),
    },
    {
      kind: 'choice',
      name: 'branch',
      label: 'GIT_CONTEXT_ACTIONS_PULL_SUBTREE__PULL_FROM_BRANCH',
      placeholder: 'GIT_CONTEXT_TOP_BAR_BRANCH_SELECTOR___PLACEHOLDER_TEXT',
      // Without a remote there are no branches to offer. The value keeps the whole name and the
      // label drops the remote: for 'origin', 6 + 1 characters are cut and 'origin/main' reads
      // 'main'.
      getOptions: ({ state: { gitContext }, inputs: { remote } }) =>
        gitContext.remoteBranches
          .filter((name) => remote !== '' && name.startsWith(`${remote}/`))
          .map((value) => ({ value, label: value.slice(remote.length + 1) })),
    },
    {
      kind: 'choice',
      name: 'folder',
      label: 'GIT_CONTEXT_ACTIONS_PULL_SUBTREE__PULL_INTO_DIR',
      placeholder: 'GIT_CONTEXT_ACTIONS_PULL_SUBTREE__NO_DIR_SELECTED_TOOLTIP',
      getOptions: ({ state }, search) => getFolderOptions(state.gitContext, search),
    },
  ],
  buttons: [
    {
      text: 'GIT_CONTEXT_ACTIONS_PULL__PULL_BUTTON',
      findObstacle: ({ state, inputs: { remote, branch, folder } }) => {
        const obstacle = findMergeObstacle(state) ?? findRemoteObstacle(state);
        if (obstacle) return obstacle;
        // Choosing another remote leaves the branch input as it was, since changeInputs only
        // merges in what changed. A branch of the former remote has to be caught here.
        if (!branch.startsWith(`${remote}/`) || !state.gitContext.remoteBranches.includes(branch)) {
          return getText('GIT_CONTEXT_ACTIONS__TOOLTIP_REMOTE_BRANCH_DOES_NOT_EXIST');
        }
        return folder === '' ? getText('GIT_CONTEXT_ACTIONS_PULL_SUBTREE__NO_DIR_SELECTED_TOOLTIP') : undefined;
      },
      run: ({ inputs }) => pullCommits({ sourceBranch: inputs.branch, subtreeFolderPath: inputs.folder }),
    },
  ],
  // The folder counts as new when no file lies under it. The slash matters: a file in 'library'
  // doesn't make 'lib' an existing folder.
  getSteps: ({ state, inputs: { remote, branch, folder } }) =>
    gitActions.pullCommits({
      remoteNames: remote ? [remote] : [],
      sourceBranch: branch,
      subtreeFolderPath: folder,
      isNewFolder: !state.gitContext.files.some(({ filePath }) => filePath.startsWith(`${folder}/`)),
    }),
  isMerging: true,
};

export const pushPanel: Panel = {
  action: 'push',
  heading: ['GIT_CONTEXT_ACTIONS__PUSH', 'GIT_CONTEXT_ACTIONS_PUSH__ACTION_TITLE'],
  tip: 'GIT_CONTEXT_ACTIONS_PUSH__TIP',
  fields: [{ kind: 'fact', label: 'GIT_CONTEXT_ACTIONS_PUSH__PUSH_TO', getValue: getPlaceName }],
  getNotice: (view) => getRemoteNotice(view) ?? getDetachmentNotice(view),
  describe: ({ state: { gitContext } }) => {
    const { commitsToPush, currentBranch, remotes } = gitContext;
    if (remotes.length === 0 || currentBranch.isDetached) return '';
    if (commitsToPush > 0) return getText('GIT_CONTEXT_ACTIONS_PUSH__COMMITS_NUMBER', { commitsToPush });
    // With no commits to push there are still two cases: a published branch is up to date, and an
    // unpublished one can still be published.
    return currentBranch.published
      ? getText('GIT_CONTEXT_ACTIONS_PUSH__ALL_COMMITS_ARE_PUSHED')
      : getText('GIT_CONTEXT_ACTIONS__TOOLTIP_PUBLISH_BRANCH');
  },
  getRange: ({ state: { gitContext } }) => {
    // The range begins where pushes go or, for a branch that isn't published, at the one it is
    // pulled from.
    const { current: to, pulledFrom, published: from = pulledFrom } = getReferences(gitContext);
    // With neither of the two there is no beginning, and the key is left out instead of being
    // passed empty.
    return gitContext.commitsToPush > 0 ? { to, ...(from && { from }) } : undefined;
  },
  reviewTooltip: 'GIT_CONTEXT_ACTIONS__TOOLTIP_REVIEW_PUSH_CHANGES',
  buttons: [
    {
      text: 'GIT_CONTEXT_ACTIONS_PUSH__PUSH_BUTTON',
      findObstacle: ({ state }) => {
        const { commitsToPush, currentBranch } = state.gitContext;
        // Commits that have to be pulled first are mentioned only if nothing else prevents the
        // push.
        const commitsToPull = countCommitsInTheWay(state);
        const obstacle = findPushObstacle(state);
        if (obstacle) return obstacle;
        if (commitsToPull > 0) return getText('GIT_CONTEXT_ACTIONS__TOOLTIP_PULLS_TO_PULL', { commitsToPull });
        // An unpublished branch may be pushed even with 0 commits, because pushing is what
        // publishes it.
        return commitsToPush === 0 && currentBranch.published
          ? getText('GIT_CONTEXT_ACTIONS__TOOLTIP_NOTHING_TO_PUSH')
          : undefined;
      },
      // `pushCommits` is the thunk itself and is handed over uncalled, whereas `pullCommits` has
      // to be called to get one.
      run: () => pushCommits,
    },
  ],
  getSteps: ({ state }) => getPushSteps(state),
};

/**
 * The commits are those that getCommitDetails stored for the merge panel. Until they have arrived
 * this is 0, and the merge buttons stay blocked.
 */
const countCommitsToMerge = (state: WindowState): number => getAction(state, 'merge').commits?.length ?? 0;

/** The branch of a remote is given by its whole reference where a local branch has the same name. */
const listOtherBranches = ({ currentBranch, localBranches, remoteBranches }: GitContextState): readonly string[] => {
  const local = localBranches.map(({ name }) => name);
  // Git prefers a local branch when a short name fits both, so a local branch called 'origin/main'
  // would otherwise be merged in place of the remote's. The current branch counts in this
  // comparison too, as it is left out only below.
  const remote = remoteBranches.map((name) => (local.includes(name) ? toRemoteReference(name) : name));
  return [...local.filter((name) => name !== currentBranch.name), ...remote];
};

const findBranchObstacle = (state: WindowState, branch: string): string | undefined => {
  const obstacle = findMergeObstacle(state);
  if (obstacle) return obstacle;
  // An empty input isn't reported as a branch that doesn't exist; it goes on to the count, which
  // is 0 without a range.
  if (branch !== '' && !listOtherBranches(state.gitContext).includes(branch)) {
    return getText('GIT_CONTEXT_ACTIONS__TOOLTIP_MERGE_BRANCH_DOES_NOT_EXIST');
  }
  return countCommitsToMerge(state) === 0 ? getText('GIT_CONTEXT_ACTIONS__TOOLTIP_NOTHING_TO_MERGE') : undefined;
};

const mergeAndPush = (branch: string): Thunk<Promise<boolean>> =>
  async function mergeAndPushAction(dispatch, getState) {
    // The push begins only after the merge has worked, and its result becomes the result of both.
    if (await dispatch(mergeBranch(branch))) return dispatch(pushAfter('merge'));
    // The merge may have stopped halfway, for instance at conflicts. The wish to push is then
    // noted in the state, which is read only now because the merge has changed it. False keeps the
    // inputs.
    if (getState().gitContext.isMergeInProgress) dispatch(gitContextChanged({ isPushedAfterMerge: true }));
    return false;
  };

export const mergePanel: Panel = {
  action: 'merge',
  heading: ['GIT_CONTEXT_ACTIONS__MERGE', 'GIT_CONTEXT_ACTIONS_MERGE_ACTION_TITLE'],
  tip: 'GIT_CONTEXT_ACTIONS_MERGE__TIP',
  fields: [
    {
      kind: 'choice',
      name: 'branch',
      label: 'GIT_CONTEXT_ACTIONS_MERGE__MERGE',
      placeholder: 'GIT_CONTEXT_TOP_BAR_BRANCH_SELECTOR___PLACEHOLDER_TEXT',
      getOptions: ({ state }) => listOtherBranches(state.gitContext).map(toOption),
      getEnd: ({ state }) =>
        getText('GIT_CONTEXT_ACTIONS_MERGE__INTO_BRANCH', { branch: state.gitContext.currentBranch.name }),
    },
  ],
  describe: ({ state, inputs: { branch } }) => {
    if (branch === '') return '';
    const commitsToMerge = countCommitsToMerge(state);
    return commitsToMerge > 0
      ? getText('GIT_CONTEXT_ACTIONS_MERGE_COMMITS_NUMBER', { commitsToMerge })
      : getText('GIT_CONTEXT_ACTIONS_NOTHING_TO_BE_MERGED');
  },
  // The branch is used just as the option gave it, so a name that exists on both sides is already
  // a whole reference here.
  getRange: ({ state, inputs: { branch } }) =>
    branch === '' ? undefined : { from: getReferences(state.gitContext).current, to: branch },
  reviewTooltip: 'GIT_CONTEXT_ACTIONS__TOOLTIP_REVIEW_MERGE_CHANGES',
  buttons: [
    {
      text: 'GIT_CONTEXT_ACTIONS__MERGE_BUTTON',
      findObstacle: ({ state, inputs: { branch } }) => findBranchObstacle(state, branch),
      run: ({ inputs: { branch } }) => mergeBranch(branch),
    },
    {
      text: 'GIT_CONTEXT_ACTIONS_MERGE__MERGE_AND_PUSH_BUTTON',
      // The merge is judged first, then the push. Something that prevents only the push leaves the
      // plain merge button usable.
      findObstacle: ({ state, inputs: { branch } }) => findBranchObstacle(state, branch) ?? findPushObstacle(state),
      tip: describePush,
      run: ({ inputs: { branch } }) => mergeAndPush(branch),
    },
  ],
  getSteps: ({ state, inputs: { branch } }) => [
    ...gitActions.mergeBranch({ sourceBranch: branch }),
    ...getPushSteps(state),
  ],
  isMerging: true,
};
