import type { GitErrorCode } from './errorCodes.ts';

/** Paths of files are relative to the repository, with "/" between their steps. */
export interface RepositoryFile {
  readonly filePath: string;
  /** Nothing for a file that is as it was committed. */
  readonly fileStatus?: GitFileStatus;
  readonly isQuorvelanModel?: boolean;
  /** Whether the compared version has the file. Only said where files were read. */
  readonly exists?: boolean;
  readonly isBinary?: boolean;
  /** How many places of the file are in conflict. */
  readonly conflictsNumber?: number;
  /**
   * The name of the incoming version in the marks of conflicts, for a model whose lines git hasn't merged yet: the file
   * holds all versions as a whole.
   */
  readonly incomingName?: string | undefined;
}

export type GitFileStatus = 'added' | 'modified' | 'deleted' | 'conflict';

/** By the end of a file's name, or by what a ".json" file says. */
export type ModelDetectionType = 'qzvSuffix' | 'jsonSuffix' | 'content';

export interface RepositoryStatus {
  readonly currentBranch: CurrentBranch;
  readonly localBranches: readonly LocalBranch[];
  /** "origin/main" */
  readonly remoteBranches: readonly string[];
  readonly commitsToPull: number;
  readonly commitsToPush: number;
  readonly mergeConflicts: readonly RepositoryFile[];
  /** Also while a merge without conflicts waits for its commit, and while any other operation is stopped. */
  readonly isMergeInProgress: boolean;
  readonly stoppedOperation: StoppedOperation | null;
  readonly remotes: readonly RemoteRecord[];
}

/** What git has begun and waits to go on with, by the name of its command. "am" applies patches that came by mail. */
export type StoppedOperation = 'merge' | 'rebase' | 'cherry-pick' | 'revert' | 'am';

export interface LocalBranch {
  readonly name: string;
  /** The branch that this one follows in git's settings: "origin/main". That may be another one, which it was made of. */
  readonly upstream?: string;
  /** Where the branch lives on a server, or will live after its first push. Nothing without a remote. */
  readonly place?: BranchPlace;
  /** The remote's branch in that place, once it exists: "origin/orders". */
  readonly published?: string;
}

export interface BranchPlace {
  /** The name of a remote, or the address of a repository that has none here. */
  readonly remoteName: string;
  readonly name: string;
}

export interface CurrentBranch extends LocalBranch {
  /** Where the commits to pull come from. */
  readonly pulledFrom?: string;
  /** Whether a commit is checked out and no branch. `name` is then the short hash of the commit. */
  readonly isDetached?: boolean;
}

export interface LocalRepository extends RepositoryStatus {
  readonly files: readonly RepositoryFile[];
  readonly stashes: readonly Stash[];
  readonly tags: readonly TagRecord[];
}

export interface RemoteRecord {
  readonly name: string;
  /** The address of the remote, or a folder. It may hold a password, which `maskAddress` hides before it is shown. */
  readonly ref: string;
  /** Missing where the remote is a folder. */
  readonly refData?: RemoteAddress;
}

export interface RemoteAddress {
  readonly protocol: 'https' | 'http' | 'ssh' | 'git';
  /** With the port, where the address names one. */
  readonly host: string;
  /** All steps between the host and the name: "group/subgroup". */
  readonly owner: string;
  /** Without ".git". */
  readonly name: string;
}

/** All dates but those of `HistoryCommit` are ISO texts with their time zone. */
export interface Stash {
  readonly hash: string;
  /** "stash@{0}": its place in the list, which changes with every new one. */
  readonly ref: string;
  readonly date: string;
  readonly message: string;
}

export interface TagRecord {
  readonly name: string;
  /** The commit that is tagged, not the tag's own object. */
  readonly commitHash: string;
  readonly commitAuthor: string;
  readonly commitCreationDate: string;
  readonly commitMessage: string;
  /** A lightweight tag has neither date nor author nor description. */
  readonly tagCreationDate?: string;
  readonly tagAuthor?: string;
  readonly tagDescription?: string;
}

export interface CommitDetails {
  readonly hash: string;
  readonly date: string;
  readonly author: string;
  readonly message: string;
}

export interface HistoryCommit {
  readonly commitHash: string;
  /** In local time: "2026-03-31 14:05:00". */
  readonly date: string;
  readonly author: string;
  readonly message: string;
  readonly parents: readonly string[];
  /** Of its lane in the graph. Each page is coloured afresh. */
  readonly color: number;
  readonly refs: readonly HistoryRef[];
}

export interface HistoryRef {
  readonly name: string;
  /** "head" is the branch that is checked out, or "HEAD" itself where none is. */
  readonly type: 'head' | 'branch' | 'remoteBranch' | 'tag';
  /** Of the lane that it belongs to. */
  readonly color: number;
}

/** Lanes are coloured by numbers from 0 up to this one. What these look like is up to the window. */
export const commitGraphColorCount = 8;

export interface HistoryFilters {
  readonly fileName?: { readonly filePath: string } | undefined;
  /** Where the log starts: the name of a branch or a tag. */
  readonly branchTag?: { readonly value: string; readonly type?: string | undefined } | undefined;
  readonly author?: { readonly value: string } | undefined;
  readonly commitMessage?: string | undefined;
  readonly remote?: { readonly value: string } | undefined;
}

/** One step of an operation that is made of several. Those after a failed one have none. */
export interface GitOperationStatus {
  readonly result: 'success' | 'empty' | 'error';
  /** The key of its text, as "Show Git commands" has it. */
  readonly label: GitStepLabel;
  /** Of a step that failed. */
  readonly error?: GitFailure;
}

export type GitStepLabel = `GIT_${string}`;

export interface GitFailure {
  readonly message: string;
  readonly code?: GitErrorCode | string | number;
  /** Of what was to be cloned. Other failures are those of the open repository. */
  readonly repositoryUrl?: string;
  /** Of "isGitRepositorySubFolder". */
  readonly rootFolderPath?: string;
}

/** The answer of an operation of several steps. It also arrives when a step failed, and then has an `error`. */
export interface ChainAnswer {
  readonly gitOperationStatuses: readonly GitOperationStatus[];
  readonly error?: GitFailure;
  /** Where the failure is one of conflicts, or a rebase has gone on to those of its next commit. */
  readonly mergeConflicts?: readonly RepositoryFile[];
  readonly isMergeInProgress?: boolean;
  /** The message of the last commit, where a hook of the repository has refused it. Another message may pass. */
  readonly refusedMessage?: string;
}

/** What to do about the conflicts of a merge. The first is for the window: it opens the comparison of the models. */
export type MergeType =
  | 'solveConflicts'
  | 'markAsResolved'
  | 'keepIncomingChanges'
  | 'undoOperation'
  | 'keepLocalChanges';

export type ConflictSide = 'keepIncomingChanges' | 'keepLocalChanges';

export interface ConflictedModel extends RepositoryFile {
  readonly isUnresolvable: boolean;
  /** Both sides of the merge. Applying a stash has none. */
  readonly head?: CommitDetails;
  readonly mergeHead?: CommitDetails;
}

/** Which two versions are compared. `current` is the first of them, `incoming` the second. */
export type Comparison =
  /** The last commit, and the file as it is now. */
  | { readonly compareType: 'commit'; readonly comparisonData?: undefined }
  /**
   * What `to` would bring to `from`: a pull request, and also a pull, a push and a merge. The current version is that
   * from which both come. Once it is merged, only the merge commit tells, and `mergeBaseSha` where it isn't the only one.
   */
  | {
      readonly compareType: 'pr';
      readonly comparisonData: {
        readonly from: string;
        readonly to: string;
        readonly mergeCommitSha?: string;
        readonly mergeBaseSha?: string;
      };
    }
  /** Two revisions as they are: commits, tags, branches. Without `from`, all that `to` has is new. */
  | {
      readonly compareType: 'history';
      readonly comparisonData: { readonly from?: string | undefined; readonly to: string };
    }
  /** `stash` is its hash. */
  | { readonly compareType: 'stash'; readonly comparisonData: { readonly stash: string } }
  /** Both sides of a merge: ours is the current one. */
  | { readonly compareType: 'conflicts'; readonly comparisonData?: undefined };

export type CompareType = Comparison['compareType'];

/** Branches that were merged both ways come from several versions, and these from others in turn. */
export interface Origins {
  readonly versions: readonly string[];
  readonly before: string | Origins;
}

/** A side that has no such file is an empty text. */
export interface FileVersions {
  readonly current: string;
  readonly incoming: string;
  /** Of conflicts: the version that both sides come from. */
  readonly base?: string | Origins;
  /** The commits that the versions are from, where they are from one. */
  readonly currentCommitHash?: string;
  readonly incomingCommitHash?: string;
}

export interface EntrySyncStatus {
  readonly isDetached: boolean;
  readonly isCommitExistsInRemote: boolean;
  readonly behindCommitsCount: number;
  readonly aheadCommitsCount: number;
}
