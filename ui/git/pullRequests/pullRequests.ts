import type {
  AssignableUser,
  CursorPaging,
  MergeMethod,
  OpenPullRequestCounts,
  PageInfo,
  PullRequest,
  PullRequestList,
  PullRequestState,
  RepoForks,
  RepoMetadata,
  ReviewEvent,
  ReviewType,
  WithCursor,
} from '../../../common/git/providers.ts';
import type { ProviderOperations } from '../../../common/git/providerOperations.ts';
import type { TableOrder } from '../table/tableSettings.ts';
import { omit } from '../../../model/objects.ts';
import type { ProviderAccount } from '../../providers/accounts.ts';
import { createSlice } from '../../store/slice.ts';
import type { WindowState } from '../../store/state.ts';

/** What the window knows of the open repository's pull requests. */
export interface PullRequestsState {
  readonly lists: Readonly<Partial<Record<PullRequestList, ListState>>>;
  readonly counts?: OpenPullRequestCounts | undefined;
  /** The pull request that is looked at, in one of the lists. */
  readonly review?: ReviewState | undefined;
  /** Whether the person may write to the repository. Nothing until the provider has said it. */
  readonly isCollaborator?: boolean;
  /** The repository that this one was forked from. */
  readonly metadata?: RepoMetadata;
  readonly forks?: RepoForks;
  readonly users?: FoundUsers;
  /** How the repository wants new ones to begin. */
  readonly openingDefaults?: ReturnType<ProviderOperations['getRepoPRDefaultData']>;
  /** What is known about the branches that a new pull request would be between. */
  readonly creation?: CreationCheck;
  /** The page of the pull request that the person has opened last. */
  readonly openedUrl?: string;
  /** The questions that are being asked, by topic: only the answer to the last one counts. */
  readonly pending: Readonly<Record<string, string>>;
  /** Why there is no answer, by topic. */
  readonly failures: Readonly<Record<string, Failure>>;
  /** What people have typed and not sent yet. It outlives its page, and the repository. */
  readonly drafts: Readonly<Record<string, string>>;
  /** The way to merge that the person chose last, wherever that was. */
  readonly recentMergeMethod?: MergeMethod | undefined;
}

interface FoundUsers {
  readonly searchQuery: string;
  readonly found: readonly AssignableUser[];
  /** Set when there are more events. */
  readonly nextPage?: string | undefined;
}

interface CreationCheck {
  /** The names of both branches. */
  readonly key: string;
  readonly isDiffForMerge: boolean;
  /** The pull request that is open already. */
  readonly existingPRData?: PullRequest | undefined;
  /** Whom the repository wants to look at it. */
  readonly defaultReviewers?: readonly AssignableUser[] | undefined;
}

interface Failure {
  readonly message: string;
  readonly code?: unknown;
}

export interface ListState {
  readonly state: PullRequestState | 'all';
  readonly paging: CursorPaging;
  /** The order in which the pages of the list were read. */
  readonly order?: TableOrder | undefined;
  /** Nothing until they are read. */
  readonly pullRequests?: readonly WithCursor<PullRequest>[];
  readonly pageInfo?: PageInfo;
}

export interface ReviewState {
  readonly list: PullRequestList;
  readonly number: number;
  readonly pullRequest?: PullRequest;
  /** Ordered from the oldest on. */
  readonly reviewEvents: readonly ReviewEvent[];
  /** The newest ones, where there are others between them and the rest. */
  readonly recentReviewEvents: readonly ReviewEvent[];
  /** The page that was loaded last. */
  readonly reviewEventsPage: number;
  readonly hasMoreReviewEvents: boolean;
  /** Nothing until git has fetched both branches. */
  readonly isSourceBranchOutOfDate?: boolean | undefined;
  readonly verdict: ReviewType | 'comment' | 'close';
  /** What the provider says of each verdict, where it does. */
  readonly verdictOptions?: readonly { readonly type: ReviewType; readonly isDisabled: boolean }[];
  readonly merging?: {
    readonly defaultMergeMethod?: MergeMethod;
    readonly enabledMergeMethods: readonly MergeMethod[];
    readonly isTargetBranchDoesNotExist?: boolean;
  };
}

declare module '../../store/state.ts' {
  interface WindowState {
    readonly pullRequests: PullRequestsState;
  }
}

const nothingKnown: PullRequestsState = { lists: {}, pending: {}, failures: {}, drafts: {} };
const untouchedList: ListState = { state: 'open', paging: {} };

const pullRequests = createSlice('pullRequests', nothingKnown, {
  pullRequestsCleared: ({ drafts, recentMergeMethod }): PullRequestsState => ({
    ...nothingKnown,
    drafts,
    recentMergeMethod,
  }),
  pullRequestsChanged: (state, changes: Partial<PullRequestsState>): PullRequestsState => ({ ...state, ...changes }),
  pullRequestListChanged: (
    state,
    {
      list,
      counts = state.counts,
      ...changes
    }: Partial<ListState> & Pick<PullRequestsState, 'counts'> & { readonly list: PullRequestList },
  ): PullRequestsState => ({
    ...state,
    ...(counts && { counts }),
    lists: { ...state.lists, [list]: { ...untouchedList, ...state.lists[list], ...changes } },
  }),
  /** Changes of a pull request that isn't shown any more are dropped. */
  reviewChanged: (
    state,
    { number, ...changes }: Partial<ReviewState> & { readonly number: number },
  ): PullRequestsState =>
    state.review?.number === number ? { ...state, review: { ...state.review, ...changes } } : state,
  questionAsked: (
    state,
    { topic, question }: { readonly topic: string; readonly question: string },
  ): PullRequestsState => ({
    ...state,
    pending: { ...state.pending, [topic]: question },
    failures: omit(state.failures, [topic]),
  }),
  questionAnswered: (
    state,
    { topic, failure }: { readonly topic: string; readonly failure?: Failure },
  ): PullRequestsState => ({
    ...state,
    pending: omit(state.pending, [topic]),
    failures: failure ? { ...state.failures, [topic]: failure } : state.failures,
  }),
  draftChanged: (state, { key, text }: { readonly key: string; readonly text: string }): PullRequestsState => ({
    ...state,
    drafts: text === '' ? omit(state.drafts, [key]) : { ...state.drafts, [key]: text },
  }),
});

export const {
  draftChanged,
  pullRequestListChanged,
  pullRequestsChanged,
  pullRequestsCleared,
  questionAnswered,
  questionAsked,
  reviewChanged,
} = pullRequests.actions;

type State = Pick<WindowState, 'pullRequests'>;

export const getList = (state: State, list: PullRequestList): ListState =>
  state.pullRequests.lists[list] ?? untouchedList;

export const isPending = (state: State, topic: string): boolean => topic in state.pullRequests.pending;

interface Named {
  readonly userId?: string | undefined;
  readonly login?: string | undefined;
  readonly displayName?: string | undefined;
}

/**
 * Whether it is the one whom an account belongs to. Authors come without an id, and at Bitbucket Cloud under another name
 * than that of the login.
 */
export const isSamePerson = (
  {
    provider,
    userId,
    username,
    displayName,
  }: Pick<ProviderAccount, 'provider' | 'userId' | 'username' | 'displayName'>,
  person: Named,
): boolean =>
  (userId !== undefined && person.userId === userId) ||
  (username !== undefined && person.login?.toLowerCase() === username.toLowerCase()) ||
  (provider === 'bitbucketCloud' && person.userId === undefined && person.displayName === displayName);

export const isAuthor = (account: ProviderAccount, { user }: Pick<PullRequest, 'user'>): boolean =>
  isSamePerson(account, { login: user.login, displayName: user.name });
