/**
 * The hosting providers, as connections, links and models name them. Connections are stored, so these names never
 * change.
 */
export const gitProviderIds = [
  'github',
  'githubServer',
  'gitlab',
  'gitlabServer',
  'bitbucketCloud',
  'bitbucketServer',
  'azureDevOps',
] as const;
export type GitProviderId = (typeof gitProviderIds)[number];

/** `oAuth` is a sign-in in the person's browser. */
export type ConnectWith = 'oAuth' | 'token' | 'usernamePassword';

/** A person's account at a provider. It holds secrets: it is kept encrypted, and no log gets it. */
export interface GitProviderConnection {
  readonly id: string;
  readonly provider: GitProviderId;
  /** As it was typed: a host, a host and port, or an address with its scheme and path. */
  readonly domain: string;
  readonly connectWith: ConnectWith;
  readonly username?: string;
  readonly password?: string;
  readonly email?: string;
  readonly accessToken?: string;
  readonly refreshToken?: string;
  /** Of an `oAuth` connection: when its access token is replaced, in seconds since 1970. */
  readonly accessTokenExpiration?: number;
  /** The day on which a personal access token ends, as an ISO date, where the provider tells it. */
  readonly tokenExpirationDate?: string;
  /** The id that the provider gives to the account, where it tells it. */
  readonly userId?: string;
  readonly displayName?: string;
  /** Azure DevOps only. */
  readonly organizationName?: string;
  /** Trusts the certificate authority in the file at `sslCustomCaPath` beside those that the system trusts. */
  readonly useCustomCa?: boolean;
  readonly sslCustomCaPath?: string;
  /** Whether the provider has refused the login. */
  readonly error?: boolean;
}

/** A repository as its provider addresses it: the owner is a user, a group, a workspace or a project. */
export interface ProviderRepository {
  readonly owner: string;
  readonly name: string;
  /** Azure DevOps only, where it isn't the connection's own. */
  readonly organizationName?: string;
}

/** The person's connection, and the repository that a request is about. */
export interface ConnectionData extends GitProviderConnection {
  /** The repository of the open clone. */
  readonly currentRepo?: ProviderRepository;
  /** Where a pull request goes to another repository. `repoId` is still that of `currentRepo`. */
  readonly targetRepoData?: ProviderRepository & Pick<RepoMetadata, 'repoId'>;
}

/** Somebody who can review a pull request, or have it assigned. */
export interface AssignableUser {
  /** Tells two people with the same name apart. */
  readonly userId: string;
  readonly login: string;
  readonly displayName: string;
  readonly avatarUrl?: string;
  /** Whether the pull request can't be merged without the approval of this reviewer. */
  readonly isRequired?: boolean;
  /** Whether the reviewer has voted already, and can't be removed any more. */
  readonly disableRemoval?: boolean;
  /** Whether the person has voted without being asked to review. */
  readonly participant?: boolean;
}

export type PullRequestState = 'open' | 'closed' | 'merged';

/** Where the target branch stood before the merge, if that has brought it more than one commit. */
export interface MergeBase {
  readonly mergeBaseSha?: string;
  /** Whether the provider tells too little to say if the merge has brought more than one commit. */
  readonly isUnclear?: boolean;
}

export interface PullRequest {
  /** Its page in the browser. */
  readonly url: string;
  readonly number: number;
  /** Bitbucket Server only: whoever changes the pull request says which revision was seen. */
  readonly version?: number;
  readonly title: string;
  readonly description: string;
  readonly state: PullRequestState;
  readonly sourceBranch: string;
  readonly targetBranch: string;
  /** ISO dates. */
  readonly created?: string;
  readonly updated?: string;
  readonly user: { readonly login: string; readonly name: string };
  readonly mergeCommitSha?: string;
  /** Where the target branch stood before the merge. Where it isn't said, `getMergeBase` finds it. */
  readonly mergeBaseSha?: string;
  /** Azure DevOps only: merging names it. */
  readonly lastMergeSourceCommitId?: string;
  readonly reviewers: readonly AssignableUser[];
  /** Empty where the provider knows no assignees. */
  readonly assignees: readonly AssignableUser[];
  readonly deleteSourceBranch?: boolean;
  /** GitLab only. */
  readonly squashCommits?: boolean;
  /** GitHub only: conflicts keep its commits from being put on top of the target branch. */
  readonly hasRebaseConflicts?: boolean;
  /**
   * The owner of the fork that the source branch is in. Empty where it is in the repository that the pull request goes
   * to.
   */
  readonly sourceBranchOwner: string;
  readonly sourceBranchRepoUrl?: { readonly ssh: string; readonly https: string };
}

/** What a pull request begins with. */
export interface NewPullRequest {
  readonly title: string;
  readonly description: string;
  readonly currentBranch: string;
  readonly targetBranch: string;
  /** The owner of the fork, where the branch is in one. */
  readonly currentBranchOwner?: string;
  readonly deleteSourceBranch?: boolean;
  readonly squashCommits?: boolean;
  readonly reviewers?: readonly AssignableUser[];
  readonly optionalReviewers?: readonly AssignableUser[];
  readonly assignees?: readonly AssignableUser[];
}

/** A person's verdict. Which of them a provider knows is a matter of its configuration. */
export type ReviewType = 'approve' | 'approvedWithSuggestions' | 'requestChanges' | 'resetReview' | 'waitForAuthor';

export type ReviewEventState =
  | 'approved'
  | 'approvedWithSuggestions'
  | 'changesRequested'
  | 'rejected'
  | 'waitingForAuthor'
  | 'reset'
  | 'commented';

export interface ReviewAuthor {
  readonly username: string;
  readonly displayName: string;
}

export interface EventBase {
  readonly id: string;
  /** An ISO date. */
  readonly created?: string;
  readonly author?: ReviewAuthor;
}

export interface ReviewComment extends EventBase {
  readonly message: string;
  /** Bitbucket Server only, as in a pull request. */
  readonly version?: number;
  readonly isDeleted?: boolean;
}

export interface ReviewCommit extends EventBase {
  readonly sha: string;
  readonly message: string;
}

/** One entry in the story of a pull request. */
export type ReviewEvent = EventBase &
  (
    | { readonly event: 'opened' | 'closed' | 'reopened' | 'merged' }
    | ({ readonly event: 'commented' } & ReviewComment)
    | ({ readonly event: 'committed' } & ReviewCommit)
    | { readonly event: 'reviewed'; readonly state: ReviewEventState; readonly message?: string }
    | ReviewerEvent
    | { readonly event: 'assigned' | 'unassigned'; readonly assignee: ReviewAuthor }
    | { readonly event: 'renamed'; readonly rename: { readonly from: string; readonly to: string } }
    /** Commits were pushed to the source branch. */
    | { readonly event: 'rescoped'; readonly commits: readonly ReviewCommit[] }
    /** A comment with its replies. */
    | { readonly event: 'thread'; readonly comments: readonly ReviewComment[] }
    | {
        readonly event: 'updated';
        readonly addedReviewerEvents: readonly (EventBase & ReviewerEvent)[];
        readonly removedReviewerEvents: readonly (EventBase & ReviewerEvent)[];
      }
  );

interface ReviewerEvent {
  readonly event: 'reviewRequested' | 'reviewRequestRemoved';
  readonly reviewer: ReviewAuthor;
}

/** Names a comment that is edited or deleted. */
export interface PRComment {
  readonly id: string;
  readonly version?: number;
  /** The thread that holds it, where there is one. */
  readonly threadId?: string;
}

export type MergeMethod =
  | 'merge'
  | 'mergeCommit'
  | 'squash'
  | 'squashAndFastForwardOnly'
  | 'rebase'
  | 'rebaseAndMerge'
  | 'rebaseAndFastForwardOnly'
  | 'fastForward'
  | 'fastForwardOnly';

/** The lists in which a person looks for pull requests. */
export type PullRequestList = 'openByMe' | 'assignedToMe' | 'myReviews' | 'allReviews';

/** Where counting takes long, 26 stands for any number above 25. */
export type OpenPullRequestCounts = Readonly<Record<PullRequestList, number>>;

/** One page of a list, after or before an entry that an earlier page has given. */
export interface CursorPaging {
  readonly first?: number;
  readonly last?: number;
  readonly after?: string;
  readonly before?: string;
}

export interface PageInfo {
  readonly startCursor?: string;
  readonly hasNextPage: boolean;
  readonly hasPreviousPage: boolean;
}

/** An entry of a page, with what `after` and `before` name it by. */
export type WithCursor<Entry> = Entry & { readonly cursor: string };

/** Where a list goes on, in the provider's own terms: whoever asks for more only hands it back. */
export type ListPage = number | string;

/** A part of a list that grows as the person asks for more. */
export interface PagedList<Entry> {
  readonly list: readonly Entry[];
  readonly paginationData: {
    /** For the next request. Absent at the end of the list. */
    readonly nextPage?: ListPage;
    /** The provider shows no more entries than these, although there are more. */
    readonly elementsLimitation?: number;
  };
}

/** An organization or workspace, or a project. Requests name it by its id. */
export interface RepositoryGroup {
  readonly id: string;
  readonly name: string;
}

export interface RemoteRepository {
  readonly name: string;
  readonly ownerName: string;
  /** Empty where the repository is. */
  readonly defaultBranch: string;
}

export interface DirectoryEntry {
  readonly name: string;
  /** From the root of the repository. */
  readonly entryPath: string;
  readonly type: 'directory' | 'file';
}

/** What a repository was forked from. */
export interface RepoMetadata {
  readonly isFork: boolean;
  readonly repoId?: string;
  readonly parentRepoId?: string;
  readonly parentRepoGitUrl?: string;
  readonly parentRepoGitSSHUrl?: string;
  /** With its owner: "shop/models". */
  readonly parentRepoFullName?: string;
  readonly parentRepoHtmlUrl?: string;
  readonly parentDefaultBranch?: string;
  readonly parentPushedAt?: string;
}

export interface RepoFork {
  /** With its owner: "shop/models". */
  readonly nameWithOwner: string;
  /** For a clone by https. */
  readonly url: string;
  readonly sshUrl: string;
}

export interface RepoForks {
  /** The repository itself, where the provider tells it along. */
  readonly repository?: RepoFork;
  readonly childForks: readonly RepoFork[];
  readonly grandchildForks: readonly RepoFork[];
  readonly pageInfo?: PageInfo;
}
