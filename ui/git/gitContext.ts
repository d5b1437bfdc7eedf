import type { GitErrorCode } from '../../common/git/errorCodes.ts';
import type { NewPullRequest } from '../../common/git/providers.ts';
import type { CommitDetails, GitFileStatus, GitOperationStatus, LocalRepository } from '../../common/git/records.ts';
import { mapValues } from '../../common/records.ts';
import { createSlice } from '../store/slice.ts';
import type { WindowState } from '../store/state.ts';

/** What the window knows of the repository that is open in it. */
export interface GitContextState extends LocalRepository {
  /** The root of the open repository; empty while none is open. */
  readonly repositoryFolderPath: string;
  readonly screen: GitScreen;
  /** What the person has come to the screen for, where it isn't its first panel. */
  readonly wantedAction?: GitAction | undefined;
  /** The person wants to push as soon as the merge in progress is done. */
  readonly isPushedAfterMerge?: boolean;
  /** How many operations run. They overlap and nest, and the screens are disabled until the last one has ended. */
  readonly runningCount: number;
  readonly actions: Readonly<Partial<Record<GitAction, ActionState>>>;
  /** What was typed and chosen in repositories that were open before, by folder. */
  readonly leftActions: Readonly<Record<string, GitContextState['actions']>>;
  /** What the list of files is narrowed to. */
  readonly filesFilters: FilesFilters;
  /** The last commits of files that a screen has asked for. */
  readonly recentCommits: Readonly<Record<string, RecentCommit>>;
  /** False after the person has refused to log in: from then on nobody asks the remote unbidden. */
  readonly isRepoCredentialsValid: boolean;
  /** Whether the numbers of commits are those of now: only the remotes can tell what others have pushed. */
  readonly newsOfRemotes: 'unknown' | 'asking' | 'known';
  readonly gitClient: GitClientState;
  /** Whether the models and folders that were used last lie in a repository, by path. */
  readonly recentFilesVersionedGit: Readonly<Record<string, boolean>>;
  readonly recentPlacesVersionedGit: Readonly<Record<string, boolean>>;
}

/** Empty until it has been looked for. */
export interface GitClientState {
  readonly gitVersion?: string;
  /** Why it can't be used. */
  readonly problem?: GitErrorCode | undefined;
}

/** What the repository can be looked at as, and done with. `gitMenu.ts` lists them, `gitViews.tsx` draws them. */
export type GitScreen =
  | 'models'
  | 'files'
  | 'history'
  | 'tags'
  | 'stashes'
  | 'commit'
  | 'pull'
  | 'push'
  | 'solveConflicts'
  | 'submitForReview'
  | 'openByMe'
  | 'assignedToMe'
  | 'myReviews'
  | 'allReviews'
  | 'otherActions';

/** What a person does to the repository in several steps. Each has a panel that shows them. */
export type GitAction =
  | 'commit'
  | 'stash'
  | 'discard'
  | 'pull'
  | 'pullSubtree'
  | 'push'
  | 'merge'
  | 'solveConflicts'
  | 'applyStash'
  | 'dropStash'
  | 'createTag'
  | 'pushTag'
  | 'deleteTag'
  | 'checkoutTag'
  | 'updateSourceBranch'
  | 'openPullRequest';

export interface ActionState {
  readonly isLoading: boolean;
  /** The results of the steps that the action has taken, this time or the last. */
  readonly actionStatuses: readonly GitOperationStatus[];
  /** Changed files that the person has left out. */
  readonly filesToSkip: readonly string[];
  /** The commits that the action would bring along, once they are known. */
  readonly commits?: readonly CommitDetails[] | undefined;
  /** What the person has typed and chosen for it so far. */
  readonly inputs: Partial<ActionInputs>;
}

export interface ActionInputs extends PullRequestChoices {
  /** The message of a commit, a stash or a tag. */
  readonly message: string;
  /** The name of a new tag, or of a new branch. */
  readonly name: string;
  readonly remote: string;
  readonly branch: string;
  readonly folder: string;
  /** All that has changed, rather than chosen files. */
  readonly isAll: boolean;
  /** Whether the action's one tick box is ticked. */
  readonly isMore: boolean;
}

/** What a person has chosen for a new pull request. Everything else is as the repository wants it. */
type PullRequestChoices = Pick<
  NewPullRequest,
  'deleteSourceBranch' | 'squashCommits' | 'reviewers' | 'optionalReviewers' | 'assignees'
>;

export interface FilesFilters {
  readonly fileName: string;
  readonly gitStatus: GitFileStatus | null;
  readonly showOnlyModels: boolean;
}

export interface RecentCommit {
  readonly commit?: CommitDetails;
  /** False after something has happened in the repository: the known commit is shown until git is asked again. */
  readonly isCurrent: boolean;
}

declare module '../store/state.ts' {
  interface WindowState {
    readonly gitContext: GitContextState;
  }
}

export const noFilesFilters: FilesFilters = { fileName: '', gitStatus: null, showOnlyModels: false };

const noRepository: GitContextState = {
  repositoryFolderPath: '',
  screen: 'models',
  runningCount: 0,
  files: [],
  currentBranch: { name: '' },
  localBranches: [],
  remoteBranches: [],
  commitsToPull: 0,
  commitsToPush: 0,
  mergeConflicts: [],
  isMergeInProgress: false,
  stoppedOperation: null,
  remotes: [],
  stashes: [],
  tags: [],
  actions: {},
  leftActions: {},
  filesFilters: noFilesFilters,
  recentCommits: {},
  isRepoCredentialsValid: true,
  newsOfRemotes: 'unknown',
  gitClient: {},
  recentFilesVersionedGit: {},
  recentPlacesVersionedGit: {},
};

const noAction: ActionState = { isLoading: false, actionStatuses: [], filesToSkip: [], inputs: {} };

const gitContext = createSlice('gitContext', noRepository, {
  gitContextChanged: (state, changes: Partial<GitContextState>): GitContextState => ({
    ...state,
    // A merge that has ended, here or elsewhere, has nothing to do with the next one.
    ...(changes.isMergeInProgress === false && { isPushedAfterMerge: false }),
    ...changes,
  }),
  gitActionChanged: (
    state,
    { action, ...changes }: Partial<ActionState> & { readonly action: GitAction },
  ): GitContextState => ({
    ...state,
    actions: { ...state.actions, [action]: { ...noAction, ...state.actions[action], ...changes } },
  }),
  gitOperationStarted: (state): GitContextState => ({ ...state, runningCount: state.runningCount + 1 }),
  gitOperationEnded: (state): GitContextState => ({ ...state, runningCount: state.runningCount - 1 }),
  /** Operations that still run count themselves down when they end. */
  repositoryClosed: (state): GitContextState => {
    const { runningCount, gitClient, recentFilesVersionedGit, recentPlacesVersionedGit } = state;
    const left = mapValues(state.actions, (action = noAction) => ({
      ...noAction,
      inputs: action.inputs,
      filesToSkip: action.filesToSkip,
    }));
    const leftActions = { ...state.leftActions, [state.repositoryFolderPath]: left };
    return { ...noRepository, runningCount, gitClient, recentFilesVersionedGit, recentPlacesVersionedGit, leftActions };
  },
});

export const { gitActionChanged, gitContextChanged, gitOperationEnded, gitOperationStarted, repositoryClosed } =
  gitContext.actions;

type State = Pick<WindowState, 'gitContext'>;

export const isRepositoryOpen = ({ gitContext: { repositoryFolderPath } }: State): boolean =>
  repositoryFolderPath !== '';

/** The screens of the repository are disabled meanwhile. */
export const isRepositoryLoading = ({ gitContext: { runningCount } }: State): boolean => runningCount > 0;

export const getAction = ({ gitContext: { actions } }: State, action: GitAction): ActionState =>
  actions[action] ?? noAction;
