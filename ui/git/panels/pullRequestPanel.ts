/*
 * Builds the panel that opens a pull request from the current branch. Its functions take a
 * PanelView, the window's state together with what was entered, and work their answers out of it
 * anew, so nothing is kept here between calls. findBranches settles the pair of source and target
 * branch, and the check, the range, the obstacle and the submission all start from that pair.
 * Loading the panel runs checkBranches for the pair, and getCheck then finds the result in the
 * state. Submitting opens the pull request, records its address and checks the same pair again,
 * which turns the notice into one of success.
 */
import { toProviderRepository } from '../../../common/git/providerAddress.ts';
import { toRemoteReference } from '../../../common/git/references.ts';
import { getDefaultRemote } from '../../../common/git/remoteAddress.ts';
import type { AssignableUser, NewPullRequest, PullRequest } from '../../../common/git/providers.ts';
import { getText } from '../../../config/texts/getText.ts';
import { openAddress } from '../../frame/openAddress.ts';
import { showToast } from '../../frame/toast/toast.ts';
import { isModelChanged } from '../../store/openFile.ts';
import type { Thunk } from '../../store/store.ts';
import { showGitScreen } from '../gitMenu.ts';
import {
  checkIfPRCanBeCreated,
  creationTopic,
  openPullRequest,
  type PullRequestBranches,
} from '../pullRequests/newPullRequest.ts';
import { pullRequestsChanged } from '../pullRequests/pullRequests.ts';
import { reviewTraits, type ReviewTraits } from '../pullRequests/traits.ts';
import { findPathInRepository } from '../openModel.ts';
import { findRepositoryAccount, findRepositoryProvider } from '../repositoryAccount.ts';
import { getChangedFiles } from '../repositoryFiles.ts';
import { getPanelView, type Panel, type PanelNotice, type PanelView } from './panel.ts';
import { getTargetOptions, ensureTargetRemote } from './targetRepository.ts';

/**
 * An empty input counts as no choice, hence `||`. Without a default remote the result is '', and
 * the beginning that getTargetBranches looks for is then a bare slash, so no target is found.
 */
const getTargetRemote = ({ state, inputs }: PanelView): string =>
  inputs.remote || (getDefaultRemote(state.gitContext.remotes)?.name ?? '');

/**
 * The name includes the remote, as in 'origin/feature', since it is compared with the entries of
 * `remoteBranches`.
 */
const findSourceBranch = ({ state }: PanelView): string | undefined => state.gitContext.currentBranch.published;

const getTargetBranches = (view: PanelView): readonly string[] => {
  // The slash keeps 'origin' from also matching 'origin2/main'. With the source 'origin/feature',
  // the list 'origin/main', 'origin/feature', 'origin2/main' comes down to 'origin/main'.
  const beginning = `${getTargetRemote(view)}/`;
  const sourceBranch = findSourceBranch(view);
  return view.state.gitContext.remoteBranches.filter((name) => name.startsWith(beginning) && name !== sourceBranch);
};

/** What most repositories call the branch that work goes to. */
const usualTargets = /\/(main|master|develop|trunk)$/;

const getTargetBranch = (view: PanelView): string => {
  const branches = getTargetBranches(view);
  const { metadata, openingDefaults } = view.state.pullRequests;
  // A chosen branch counts only while the target remote has it. After a change of remote, the old
  // choice is passed over and a default takes its place, without the input having to be cleared.
  const isChosen = branches.includes(view.inputs.branch);
  if (isChosen) return view.inputs.branch;
  // From the best guess to the weakest: the default branch of the parent, then that of the target
  // remote, then a usual name, then whatever comes first. The parent's can only be found while the
  // target remote is called 'upstream', as the list holds no other remote's branches. A default
  // that isn't known yet matches nothing in practice, and the next guess is tried.
  return (
    branches.find((name) => name === `upstream/${metadata?.parentDefaultBranch}`) ??
    branches.find((name) => name === `${getTargetRemote(view)}/${openingDefaults?.repoDefaultBranch}`) ??
    branches.find((name) => usualTargets.test(name)) ??
    branches[0] ??
    ''
  );
};

/** Nothing as long as no remote has the current branch, or there is none to go to. */
const findBranches = (view: PanelView): PullRequestBranches | undefined => {
  const sourceBranch = findSourceBranch(view);
  const targetBranch = getTargetBranch(view);
  // The published name alone isn't enough: the branch must also be among the known remote
  // branches, or there would be nothing to compare or to open a pull request from.
  if (!sourceBranch || !targetBranch || !view.state.gitContext.remoteBranches.includes(sourceBranch)) return undefined;
  return { sourceBranch, targetBranch, ...findOtherRepositories(view) };
};

/**
 * A pull request may go to another repository: the one that this was forked from, or another fork of it. It may also
 * come from another: the person's own fork, where the clone is of the team's repository.
 */
const findOtherRepositories = (view: PanelView): Pick<PullRequestBranches, 'currentRepo' | 'targetRepoData'> => {
  const { gitContext, pullRequests } = view.state;
  const { remotes, currentBranch } = gitContext;
  const account = findRepositoryAccount(view.state);
  const own = getDefaultRemote(remotes);
  const target = remotes.find(({ name }) => name === getTargetRemote(view));
  // The source is the remote where the current branch has its place. If that is unknown or not in
  // the list, the default remote stands in.
  const source = remotes.find(({ name }) => name === currentBranch.place?.remoteName) ?? own;
  // An empty result means that both sides are the default remote, or that too little is known to
  // name another one. The remotes are compared by identity, so `own` has to be the very entry from
  // `remotes` and not a copy.
  if (!account || !target?.refData || !source?.refData || (target === own && source === own)) return {};
  const targetRepoData = toProviderRepository(target.refData, account);
  // A source outside of the default remote needs both repositories named, even if the target is
  // the default one. findObstacle takes `currentRepo` as the sign of this case.
  if (source !== own) return { targetRepoData, currentRepo: toProviderRepository(source.refData, account) };
  const { repoId } = pullRequests.metadata ?? {};
  // Here only the target differs, as when 'origin' is a fork and the target is 'upstream'. The id
  // from the metadata is added if there is one; otherwise the key is left out.
  return { targetRepoData: { ...targetRepoData, ...(repoId && { repoId }) } };
};

const findOtherRepository = (view: PanelView): PullRequestBranches['targetRepoData'] =>
  findOtherRepositories(view).targetRepoData;

const getCheck = (view: PanelView) => {
  const { sourceBranch, targetBranch } = findBranches(view) ?? {};
  const { creation } = view.state.pullRequests;
  // A check belongs to one pair of branches, so the result for an earlier pair is ignored once
  // another target is chosen. The key is the source, a space and the target, as in 'origin/feature
  // origin/main'; whatever stores a check must build it in the same order.
  return creation?.key === `${sourceBranch} ${targetBranch}` ? creation : undefined;
};

const describeExisting = ({ number, sourceBranch }: PullRequest): string =>
  [
    getText('GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_PR_ALREADY_EXISTS1'),
    `#${number}`,
    getText('GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_PR_ALREADY_EXISTS2'),
    sourceBranch,
  ].join(' ');

/**
 * The parts are joined without spaces, unlike in describeExisting, so the texts have to bring
 * their own.
 */
const describeOpened = ({ number }: PullRequest, isElsewhere: boolean): string =>
  [
    getText('GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_PR_IS_OPEN_1'),
    `#${number}`,
    getText('GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_PR_IS_OPEN_2'),
    isElsewhere ? getText('GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_PR_IS_OPEN_3') : '',
  ].join('');

/** The open model counts with its unsaved changes. */
const countUncommitted = ({ state }: PanelView): number => {
  // The set counts a path once, however often it is listed. With a and b changed, an unsaved c
  // makes 3, while an unsaved b leaves it at 2. An open model without a path in the repository
  // adds nothing.
  const paths = new Set(getChangedFiles(state.gitContext.files).map(({ filePath }) => filePath));
  const openPath = isModelChanged(state) ? findPathInRepository(state) : undefined;
  return paths.size + (openPath === undefined || paths.has(openPath) ? 0 : 1);
};

/**
 * Only one notice is shown, and the first that applies wins: no published branch, an existing pull
 * request, a failure, uncommitted changes, commits to push. With 2 changed files and 3 commits to
 * push, the person therefore reads about the files first.
 */
const getNotice = (view: PanelView): PanelNotice | undefined => {
  const { commitsToPush } = view.state.gitContext;
  const push = {
    text: getText('GIT_CONTEXT_ACTIONS__NO_REMOTE_PUSH_ACTION_BUTTON'),
    run: showGitScreen('push'),
  };
  // Uncommitted changes wouldn't be pushed either. The screen for committing can do both.
  const commit = {
    text: getText('GIT_CONTEXT_COMMIT_CHANGES_SCREEN___TITLE'),
    run: showGitScreen('commit'),
  };
  const filesNumber = countUncommitted(view);
  if (!findSourceBranch(view)) {
    const button = filesNumber > 0 ? commit : push;
    return { text: getText('GIT_CONTEXT_ACTIONS__NO_REMOTE_BRANCH_WARNING'), button };
  }
  const existing = getCheck(view)?.existingPRData;
  if (existing) {
    const open = [
      getText('GIT_CONTEXT_ACTIONS__EXISTING_PR_OPEN'),
      getText('GIT_CONTEXT_ACTIONS__EXISTING_PR_OPEN_IN_BROWSER'),
    ].join(' ');
    const help = getText('GIT_CONTEXT_ACTIONS__EXISTING_PR_HELP_MESSAGE');
    // When the person has just opened the pull request, it is a success and not a warning.
    const isSuccess = view.state.pullRequests.openedUrl === existing.url;
    const text = isSuccess ? describeOpened(existing, Boolean(findOtherRepository(view))) : describeExisting(existing);
    return {
      text: `${text}. ${help}`,
      isSuccess,
      button: { text: open, run: openAddress(existing.url) },
    };
  }
  // A failure comes after an existing pull request, so a message from an earlier attempt doesn't
  // hide the one that is open by now.
  const failure = view.state.pullRequests.failures[creationTopic];
  if (failure) return { text: failure.message };
  if (filesNumber > 0) {
    const text = getText('GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_UNCOMMITTED_WARNING', { filesNumber });
    return { text, button: commit };
  }
  if (commitsToPush === 0) return undefined;
  const text =
    commitsToPush === 1
      ? getText('GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_LOCAL_COMMITS_WARNING_SIN', { commitsToPush })
      : getText('GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_LOCAL_COMMITS_WARNING_PLU', { commitsToPush });
  return { text, button: push };
};

/**
 * Undefined lets the button work; any string blocks it. Rights are an obstacle only when
 * `isCollaborator` is exactly false, so the button isn't blocked for this reason while they are
 * still unknown.
 */
const findObstacle = (view: PanelView): string | undefined => {
  if (!findBranches(view)) return getText('GIT_CONTEXT_ACTIONS__NO_REMOTE_BRANCH_WARNING');
  // Whoever has a fork needs no rights in the repository that it comes from.
  if (view.state.pullRequests.isCollaborator === false && !findOtherRepositories(view).currentRepo) {
    return getText('GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_SUBMIT_BUTTON_DISABLED_TOOLTIP');
  }
  const check = getCheck(view);
  if (check?.existingPRData) return describeExisting(check.existingPRData);
  // Until the check for this pair is there, describeCommits gives ''. That still blocks the
  // button, since runPanel compares with undefined, but there is no text to show.
  if (!check?.isDiffForMerge) return describeCommits(view);
  return view.inputs.name.trim() === '' ? getText('GIT_PR_TITLE_INPUT_PLACEHOLDER') : undefined;
};

/**
 * Serves both as the panel's description and as the reason why nothing can be submitted.
 */
const describeCommits = (view: PanelView): string => {
  const { sourceBranch, targetBranch } = findBranches(view) ?? {};
  const check = getCheck(view);
  if (!check) return '';
  if (!check.isDiffForMerge) {
    return `${targetBranch}${getText('GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_NO_DIFF_MESSAGE')}${sourceBranch}`;
  }
  // These commits are fetched separately from the check, for the range that the panel gives. Until
  // they arrive, the count is 0 and nothing is said.
  const count = view.state.gitContext.actions.openPullRequest?.commits?.length ?? 0;
  if (count === 0) return '';
  return `${count}${
    count === 1
      ? getText('GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_COMMITS_TO_BE_MERGED_SIN')
      : getText('GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_COMMITS_TO_BE_MERGED_PLU')
  }`;
};

const findTraits = ({ state }: PanelView): ReviewTraits | undefined => {
  // With an unknown provider there are no traits: the plain field for reviewers is offered, and
  // the fields for optional reviewers, assignees and the two ticks are not.
  const provider = findRepositoryProvider(state);
  return provider && reviewTraits[provider];
};

/** What becomes of the branch and its commits, where the provider asks for it now. */
const getEnd = (view: PanelView): Pick<NewPullRequest, 'deleteSourceBranch' | 'squashCommits'> => {
  const { openingChoices = [] } = findTraits(view) ?? {};
  const { deleteSourceBranchDefault = false, squashCommitsDefaultOptions } =
    view.state.pullRequests.openingDefaults ?? {};
  // The defaults apply only to inputs that are undefined, so a tick that the person has removed
  // stays removed even if the default is true.
  const { deleteSourceBranch = deleteSourceBranchDefault, squashCommits = squashCommitsDefaultOptions?.isChecked } =
    view.inputs;
  // A missing key means that the choice isn't offered, and the tick fields test for just that. On
  // a main branch `deleteSourceBranch` is present but false, so the tick stays visible and can
  // explain why it is blocked.
  return {
    ...(openingChoices.includes('deleteSourceBranch') && {
      deleteSourceBranch: deleteSourceBranch && !isMainBranch(view),
    }),
    ...(openingChoices.includes('squashCommits') && squashCommits !== undefined && { squashCommits }),
  };
};

/** A main branch is never deleted after a merge. */
const isMainBranch = ({ state: { gitContext, pullRequests } }: PanelView): boolean => {
  const { place: { name = '' } = {} } = gitContext.currentBranch;
  const { repoDefaultBranch } = pullRequests.openingDefaults ?? {};
  // The known default branch decides alone. Without it the usual names do, and the slash is put in
  // front because the pattern asks for one: 'main' becomes '/main' and matches, 'domain' becomes
  // '/domain' and doesn't.
  return repoDefaultBranch ? name === repoDefaultBranch : usualTargets.test(`/${name}`);
};

/**
 * Someone who removes all reviewers leaves an empty list, which is kept; the defaults return only
 * while the input is undefined.
 */
const getReviewers = (view: PanelView): readonly AssignableUser[] =>
  view.inputs.reviewers ?? getCheck(view)?.defaultReviewers ?? [];

const submit = (view: PanelView): Thunk<Promise<boolean>> =>
  async function submitForReviewAction(dispatch) {
    // The pair is settled once, before anything is awaited, so the toast and the second check are
    // about the branches that were submitted.
    const branches = findBranches(view);
    if (!branches) return false;
    const { name, message, optionalReviewers = [], assignees = [] } = view.inputs;
    const opened = await dispatch(
      openPullRequest({
        ...branches,
        ...getEnd(view),
        title: name.trim(),
        description: message,
        reviewers: getReviewers(view),
        optionalReviewers,
        assignees,
      }),
    );
    // False makes runPanel keep the inputs, so the title and the description aren't lost when
    // opening fails.
    if (!opened) return false;
    // This comes before the check below: once that finds the pull request, getNotice compares its
    // address with `openedUrl` and must already recognise it as the new one.
    dispatch(pullRequestsChanged({ openedUrl: opened.url }));
    dispatch(showToast(describeOpened(opened, Boolean(branches.targetRepoData))));
    await dispatch(checkIfPRCanBeCreated(branches));
    return true;
  };

export const checkBranches: Thunk = function checkBranchesAction(dispatch, getState) {
  const branches = findBranches(getPanelView(getState(), 'openPullRequest'));
  if (branches) void dispatch(checkIfPRCanBeCreated(branches));
};

export const pullRequestPanel: Panel = {
  action: 'openPullRequest',
  heading: ['GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW', 'GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_TITLE_GITHUB'],
  tip: 'GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_TIP',
  proTip: 'GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_PRO_TIP',
  // Afterwards, the panel tells of the pull request that is open there.
  keptInputs: ['remote', 'branch'],
  fields: [
    {
      kind: 'choice',
      name: 'remote',
      label: 'GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_SELECT_TARGET_REPOSITORY',
      placeholder: 'GIT_CONTEXT_TOP_BAR_REPOSITORY_SELECTOR___PLACEHOLDER_TEXT',
      getOptions: ({ state }) => getTargetOptions(state),
      getValue: getTargetRemote,
      prepare: ensureTargetRemote,
    },
    {
      kind: 'fact',
      label: 'GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_REQUEST_MESSAGE_1',
      // This is the local name, which may differ from the published branch that the pull request
      // really comes from.
      getValue: ({ state }) => state.gitContext.currentBranch.name,
    },
    {
      kind: 'choice',
      name: 'branch',
      label: 'GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_REQUEST_MESSAGE_2',
      placeholder: 'GIT_CONTEXT_TOP_BAR_BRANCH_SELECTOR___PLACEHOLDER_TEXT',
      getOptions: (view) => getTargetBranches(view).map((value) => ({ value, label: value })),
      getValue: getTargetBranch,
    },
    { kind: 'text', name: 'name', label: 'GIT_PR_MODAL_PR_TITLE', placeholder: 'GIT_PR_TITLE_INPUT_PLACEHOLDER' },
    {
      kind: 'markdown',
      name: 'message',
      label: 'GIT_DETAIL_PANE___TAB_REVIEW_DESCRIPTION',
      placeholder: 'GIT_PR_MODAL_PR_DESCRIPTION_PLACEHOLDER',
    },
    {
      kind: 'people',
      name: 'reviewers',
      label: 'GIT_CONTEXT_ASSIGNEES_BAR___TITLE_REVIEWERS',
      // This field and the next one fill the same input. Their conditions are opposites, so one of
      // them is offered at a time.
      isOffered: (view) => !findTraits(view)?.hasOptionalReviewers,
      getValue: getReviewers,
      getRepository: findOtherRepository,
    },
    {
      kind: 'people',
      name: 'reviewers',
      label: 'GIT_CONTEXT_ASSIGNEES_BAR___TITLE_REQUIRED_REVIEWERS',
      isOffered: (view) => findTraits(view)?.hasOptionalReviewers === true,
      getValue: getReviewers,
      getRepository: findOtherRepository,
    },
    {
      kind: 'people',
      name: 'optionalReviewers',
      label: 'GIT_CONTEXT_ASSIGNEES_BAR___TITLE_OPTIONAL_REVIEWERS',
      isOffered: (view) => findTraits(view)?.hasOptionalReviewers === true,
      getValue: ({ inputs }) => inputs.optionalReviewers ?? [],
      getRepository: findOtherRepository,
    },
    {
      kind: 'people',
      name: 'assignees',
      label: 'GIT_CONTEXT_ASSIGNEES_BAR___TITLE_ASSIGNEES',
      isOffered: (view) => findTraits(view)?.hasAssignees === true,
      getValue: ({ inputs }) => inputs.assignees ?? [],
      getRepository: findOtherRepository,
    },
    {
      kind: 'tick',
      name: 'deleteSourceBranch',
      label: 'GIT_CONTEXT_ASSIGNEES_BAR___TITLE_DELETE_SOURCE_BRANCH',
      isOffered: (view) => 'deleteSourceBranch' in getEnd(view),
      getValue: (view) => getEnd(view).deleteSourceBranch === true,
      findObstacle: (view) =>
        isMainBranch(view)
          ? getText('GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_DELETE_SOURCE_BRANCH_DISABLED_TOOLTIP')
          : undefined,
    },
    {
      kind: 'tick',
      name: 'squashCommits',
      label: 'GIT_CONTEXT_ASSIGNEES_BAR___TITLE_SQUASH_COMMITS',
      isOffered: (view) => 'squashCommits' in getEnd(view),
      getValue: (view) => getEnd(view).squashCommits === true,
      findObstacle: ({ state }) =>
        state.pullRequests.openingDefaults?.squashCommitsDefaultOptions?.isDisabled
          ? getText('GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_SQUASH_COMMITS_DISABLED_TOOLTIP')
          : undefined,
    },
  ],
  getNotice,
  load: checkBranches,
  describe: describeCommits,
  getRange: (view) => {
    const branches = findBranches(view);
    // The range runs from the target to the source, so it covers what the source would add.
    // getCommitDetails asks for the commits of this same range.
    return branches && { from: toRemoteReference(branches.targetBranch), to: toRemoteReference(branches.sourceBranch) };
  },
  reviewTooltip: 'GIT_CONTEXT_ACTIONS__TOOLTIP_REVIEW_MERGE_CHANGES',
  buttons: [{ text: 'GIT_CONTEXT_ACTIONS__SUBMIT_FOR_REVIEW_SUBMIT_BUTTON', findObstacle, run: submit }],
};
