import type {
  AssignableUser,
  ConnectionData,
  CursorPaging,
  DirectoryEntry,
  GitProviderConnection,
  GitProviderId,
  ListPage,
  MergeBase,
  MergeMethod,
  NewPullRequest,
  OpenPullRequestCounts,
  PageInfo,
  PagedList,
  PRComment,
  PullRequest,
  PullRequestList,
  PullRequestState,
  RemoteRepository,
  RepoForks,
  RepoMetadata,
  RepositoryGroup,
  ReviewEvent,
  ReviewType,
  WithCursor,
} from './providers.ts';

/**
 * What can be asked of a hosting provider. Pull requests are those of the connection's `targetRepoData`, or else of its
 * `currentRepo`; files and branches are those of the repository that the request names, without a clone.
 *
 * Each is a channel, to which the window adds its connection:
 *
 *     const pullRequest = await main.request('providers:getPullRequestByNumber', { connectionData, prNumber });
 *
 * A failure is an error with a sentence for the person, mostly with a `GitErrorCode` as its `code`. Some have more:
 * `status`, `retryAfter` (seconds), `expirationDate` (of a token).
 */
export interface ProviderOperations extends CommonOperations, SpecialOperations {}

/** Every provider has these. */
export interface CommonOperations {
  openPullRequest(request: { readonly pullRequest: NewPullRequest }): PullRequest;
  /** Lists the open pull requests between two branches. */
  getSimplePullRequests(request: {
    readonly headBranch?: string;
    readonly baseBranch?: string;
    /** The owner of the fork, where the head branch is in one. */
    readonly headBranchOwner?: string;
  }): readonly PullRequest[];
  getPullRequests(request: PullRequestQuery): PullRequestPage;
  getOpenPullRequestCounts(request: object): OpenPullRequestCounts;
  getPullRequestByNumber(request: { readonly prNumber: number }): PullRequest;
  /** Changes title and description, and also the way of merging, where the provider stores that. */
  updatePR(request: { readonly pullRequest: PullRequest }): PullRequest;
  closePR(request: { readonly pullRequest: SeenPullRequest }): PullRequest;
  mergePR(request: {
    readonly pullRequest: PullRequest;
    readonly mergeMethod?: MergeMethod;
    readonly commitTitle?: string;
    readonly deleteSourceBranch?: boolean;
  }): PullRequest;
  getDefaultMergeMethod(request: {
    readonly targetBranchName: string;
    /** The method that the person chose last. */
    readonly recentMergeMethod?: MergeMethod;
    /** The methods that the provider allows where a repository has no rule of its own. */
    readonly defaultEnabledMethods: readonly MergeMethod[];
  }): {
    readonly defaultMergeMethod?: MergeMethod;
    readonly enabledMergeMethods: readonly MergeMethod[];
    readonly isTargetBranchDoesNotExist?: boolean;
  };
  /** Fails where the person may not write to the repository. */
  checkRepositoryPermissions(request: object): void;

  getReviewEvents(request: {
    readonly prNumber: number;
    /** Counts from 1. */
    readonly reviewEventsPage: number;
    readonly elementsPerPage: number;
  }): {
    readonly reviewEvents: readonly ReviewEvent[];
    readonly hasMoreReviewEvents: boolean;
    /** The newest ones, where the provider begins with the oldest and there are more pages. */
    readonly recentReviewEvents?: readonly ReviewEvent[];
  };
  createPRReview(request: {
    readonly pullRequest: SeenPullRequest;
    readonly event: ReviewType;
    readonly body?: string;
  }): void;
  createPRComment(request: {
    readonly pullRequest: SeenPullRequest;
    readonly body: string;
    /** The thread of the comment that this one replies to. */
    readonly threadId?: string;
  }): void;
  /** Returns the changed comment. For a comment in a thread, that is a `commented` event, too. */
  updatePRComment(request: {
    readonly comment: PRComment & { readonly body: string };
    readonly prNumber: number;
  }): ReviewEvent;
  deletePRComment(request: { readonly comment: PRComment; readonly prNumber: number }): void;

  getAssignableUsers(request: {
    readonly searchQuery?: string;
    readonly elementsPerPage: number;
    /** The `nextPage` of the page before. */
    readonly after?: string;
  }): {
    readonly assignableUsers: readonly AssignableUser[];
    readonly hasMoreAssignableUsers: boolean;
    readonly nextPage?: string;
  };
  addReviewers(request: {
    readonly pullRequest: PullRequest;
    readonly reviewers: readonly AssignableUser[];
    readonly optionalReviewers?: readonly AssignableUser[];
  }): PullRequest;
  removeReviewers(request: { readonly pullRequest: PullRequest; readonly reviewers: readonly AssignableUser[] }): void;

  getRepositories(request: GroupQuery & { readonly groupId?: string }): PagedList<RemoteRepository>;
  /** The first is that of the repository, where the list of repositories doesn't tell. */
  getRepositoryBranches(request: RepositoryPlace & { readonly page?: ListPage }): PagedList<{ readonly name: string }>;
  getRepositoryDirectoryEntries(
    request: RepositoryPlace & {
      readonly branchName?: string;
      readonly directoryPath: string;
      readonly searchName?: string;
      readonly page?: ListPage;
    },
  ): PagedList<DirectoryEntry>;
  /** Fails where the repository itself can't be read. */
  checkRepositoryFileExists(request: FilePlace): { readonly exists: boolean };
  getRepositoryFile(request: FilePlace): RemoteFile & { readonly fileTextContent: string };
  /** The latest commit of the branch that touches the path, or of the whole branch. */
  getRepositoryLocationHeadReference(
    request: RepositoryPlace & { readonly branchName?: string; readonly pathToLocation?: string },
  ): Pick<RemoteFile, 'commitSHA'>;
  /** Fails with `requestConflictError` where somebody else has changed the file since `parentCommitSHA`. */
  createCommitInRemoteRepository(
    request: RepositoryPlace & {
      readonly branchName: string;
      readonly filePath: string;
      readonly fileTextContent: string;
      readonly commitMessage: string;
      readonly changeType: 'add' | 'edit';
      /** The last commit that the person has seen. */
      readonly parentCommitSHA?: string;
      /** GitHub only, as `getRepositoryFile` has given it. */
      readonly parentFileSHA?: string;
    },
  ): RemoteFile;
  /** Fails with `createBranchValidationError` where the provider refuses the name. */
  createBranchInRemoteRepository(
    request: RepositoryPlace & { readonly branchName: string; readonly parentCommitSHA: string },
  ): Pick<RemoteFile, 'commitSHA'>;
  getRepoMetadata(request: object): RepoMetadata;
  getRepoForks(request: CursorPaging): RepoForks;
}

/** Some providers have these. The others fail with `gitProviderDoesNotSupport`. */
export interface SpecialOperations {
  /** Azure DevOps and GitLab. */
  getRepoPRDefaultData(request: object): {
    readonly repoDefaultBranch: string;
    readonly deleteSourceBranchDefault?: boolean;
    readonly squashCommitsDefaultOptions?: { readonly isChecked: boolean; readonly isDisabled: boolean };
  };
  /** GitHub: the text of a review, which is no comment there. */
  updatePRReview(request: {
    readonly prNumber: number;
    readonly commentId: string;
    readonly body: string;
  }): ReviewEvent;
  /** GitHub and GitLab. */
  addAssignees(request: AssigneeChange): PullRequest;
  removeAssignees(request: AssigneeChange): PullRequest;
  /** GitHub and both Bitbuckets. The others say it with the pull request. */
  getMergeBase(request: { readonly pullRequest: Pick<PullRequest, 'number' | 'mergeCommitSha'> }): MergeBase;
  /** Both Bitbuckets. */
  getDefaultReviewers(request: {
    readonly sourceBranch: string;
    readonly targetBranch: string;
  }): readonly AssignableUser[];
  /** GitLab: which verdicts this person can give now. */
  getPRReviewTypeOptions(request: {
    readonly pullRequest: SeenPullRequest;
    readonly reviewTypes: readonly ReviewType[];
  }): readonly { readonly type: ReviewType; readonly isDisabled: boolean }[];
  /** Azure DevOps and Bitbucket Cloud. */
  getOrganizations(request: GroupQuery): PagedList<RepositoryGroup>;
  /** Bitbucket Server. */
  getProjects(request: GroupQuery): PagedList<RepositoryGroup>;
  /** GitHub and both Bitbuckets. Only the provider's own hosts get the person's credentials, whatever the link says. */
  getRepositoryFileFromUrl(request: { readonly url: string }): { readonly fileTextContent: string };
}

/** `version` where the pull request has one. */
type SeenPullRequest = Pick<PullRequest, 'number' | 'version'>;

export interface PullRequestQuery extends CursorPaging {
  readonly list?: PullRequestList;
  readonly state?: PullRequestState | 'all';
  readonly sort?: 'created' | 'updated';
  readonly order?: 'asc' | 'desc';
}

interface PullRequestPage {
  readonly pullRequests: readonly WithCursor<PullRequest>[];
  readonly pageInfo: PageInfo;
  /** Where they come for free. */
  readonly openPullRequestCounts?: OpenPullRequestCounts;
}

export interface AssigneeChange {
  readonly pullRequest: PullRequest;
  readonly assignees: readonly AssignableUser[];
}

export interface GroupQuery {
  readonly searchName?: string;
  /** The `nextPage` of the part before. */
  readonly page?: ListPage;
}

export interface RepositoryPlace {
  readonly repoOwner: string;
  readonly repoName: string;
  /** Azure DevOps only. */
  readonly organizationName?: string;
}

/** Without a commit, the file as the branch has it; without a branch, the default one. */
export interface FilePlace extends RepositoryPlace {
  readonly filePath: string;
  readonly branchName?: string;
  readonly commitHash?: string;
}

/** The state of a file that was read or written. `commitSHA` goes into the next commit as `parentCommitSHA`. */
export interface RemoteFile {
  readonly commitSHA?: string;
  /** GitHub only. */
  readonly fileSHA?: string;
}

type ProviderOperationChannels = {
  [Name in keyof ProviderOperations as `providers:${Name}`]: (
    request: Parameters<ProviderOperations[Name]>[0] & { readonly connectionData: ConnectionData },
  ) => ReturnType<ProviderOperations[Name]>;
};

/** The main process keeps the connections, renews their access tokens, and marks those that were refused. */
export interface ProviderChannels extends ProviderOperationChannels {
  'providers:getConnections': () => readonly GitProviderConnection[];
  /** In place of the one with its id, or as a new one. */
  'providers:saveConnection': (request: { readonly connection: GitProviderConnection }) => void;
  'providers:removeConnection': (request: { readonly id: string }) => void;
  /**
   * Signs in where that takes a browser, and asks the provider who this is. Answers with the connection as it is to be
   * saved. Fails with `providerTokenScopesIssue`, `providerTokenExpired` or `oAuthRequestCanceled`, among others.
   */
  'providers:connectGitProvider': (request: { readonly connection: GitProviderConnection }) => GitProviderConnection;
  /** Where this application is registered, so that a person can sign in in the browser. Elsewhere it takes a token. */
  'providers:getSignInProviders': () => readonly GitProviderId[];
  /** Ends the wait for the person's browser. */
  'providers:cancelSignIn': () => void;
  /** Never fails. */
  'providers:checkProviderConnection': (request: { readonly connection: GitProviderConnection }) => {
    readonly isSuccessful: boolean;
    readonly username?: string;
    readonly userId?: string;
    readonly displayName?: string;
    readonly tokenExpirationDate?: string;
  };
  /** Without a connection, from a public repository on GitHub. */
  'providers:getPublicRepositoryFile': (
    request: FilePlace & { readonly providerDetails: Pick<GitProviderConnection, 'provider' | 'domain'> },
  ) => RemoteFile & { readonly fileTextContent: string };
}

declare module '../messages/channels.ts' {
  interface Channels extends ProviderChannels {}
}
