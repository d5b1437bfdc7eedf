import type {
  ChainAnswer,
  CommitDetails,
  Comparison,
  ConflictedModel,
  ConflictSide,
  EntrySyncStatus,
  FileVersions,
  HistoryCommit,
  HistoryFilters,
  LocalBranch,
  LocalRepository,
  MergeType,
  ModelDetectionType,
  RemoteRecord,
  RepositoryFile,
  RepositoryStatus,
  Stash,
  TagRecord,
} from './records.ts';

/**
 * All that a window can do with a local repository. What fails rejects, with a `GitErrorCode` or git's own words; only
 * an operation of several steps (`ChainAnswer`) answers with its statuses, and with the error beside them.
 * Questions for a password come to the window as `git:askCredentials`, while the operation waits.
 */
export interface GitChannels
  extends ClientChannels, RepositoryChannels, FileVersionChannels, ConflictChannels, ActionChannels, TagChannels {
  /** Asked of the window by the main process. Without an answer, the operation ends with "authCanceledByUser". */
  'git:askCredentials': (question: CredentialQuestion) => CredentialAnswer | undefined;
  /** Asked of the window by the main process, before it runs git in a folder that wasn't cloned here. */
  'git:askTrust': (question: { readonly folder: string }) => boolean;
  /** Tells a window that branches, commits or the state of a merge have changed in its repository. */
  'git:statusChanged': (update: GitStatusUpdate) => void;
  /** Tells a window that files of its repository have changed. */
  'git:filesChanged': (update: GitFilesUpdate) => void;
  /**
   * Tells a window, while git merges, which large model both sides have changed. The window has to merge it afterwards,
   * and reading it takes as long as git needs. The text is that of this side.
   */
  'git:mergingModel': (model: InRepository & { readonly filePath: string; readonly text: string }) => void;
}

/**
 * A request about one repository. It calls branches and tags by their names, or by their references where two have the
 * same name (`references.ts`).
 */
interface InRepository {
  /** The root of the repository. */
  readonly repositoryFolderPath: string;
}

/** A request that may reach a remote. Its options come from the connection to the provider of that remote. */
interface WithRemote extends InRepository {
  readonly connectionOptions?: ConnectionOptions | undefined;
}

export interface ConnectionOptions {
  /**
   * The server whose certificates the authority signs, such as "git.example.com:8443". Other remotes may be on other
   * servers.
   */
  readonly domain: string;
  readonly useCustomCa?: boolean | undefined;
  readonly sslCustomCaPath?: string | undefined;
}

export interface Credentials {
  readonly username: string;
  readonly password: string;
}

interface ClientChannels {
  /** Fails with "gitClientNotFound", "gitClientExecutableWrongName" or "gitClientNotExecutable". */
  'git:checkGitClient': (request: {
    readonly useSystemGitClient: boolean;
    readonly gitBinaryPath?: string | undefined;
    /** At the start of the application, also looks for a git that the system doesn't name. */
    readonly isInit?: boolean | undefined;
  }) => GitClient;
  /** Chooses the git that runs from now on. Without a path, it is that of the system. */
  'git:setGitBinaryPath': (request: { readonly gitBinaryPath?: string | null | undefined }) => void;
  /** Reads a login from git's own store of passwords, without asking anybody. */
  'git:extractGitCredentialsFromCredentialsStore': (request: {
    readonly repoRemoteUrl: string;
  }) => { readonly username: string; readonly token: string } | undefined;
  'git:setGitCredentialsToCredentialsStore': (request: Credentials & { readonly url: string }) => void;
}

export interface GitClient {
  /** "2.43.0" */
  readonly gitVersion: string;
  readonly systemGitBinaryPath?: string;
  /** The path of a git that was found although the system names none. */
  readonly gitBinaryCustomFoundPath?: string;
}

interface RepositoryChannels {
  /**
   * Opens a repository for this window, and asks no remote. From then on, `git:statusChanged` and `git:filesChanged` tell
   * the window what happens there, until it opens another one or closes it.
   * Fails with "folderDoesNotExist", "isNotGitRepositoryFolder" or "isGitRepositorySubFolder".
   */
  'git:getLocalRepositoryData': (
    request: WithRemote & {
      readonly quorvelanModelDetectionType: ModelDetectionType;
      /** Whether the repository is open already. */
      readonly isRefresh?: boolean | undefined;
    },
  ) => LocalRepository;
  'git:clearSubscriptionsBeforeClosingRepository': () => void;
  /** Clones into a folder that is empty or missing. Fails with "notEmptyRepoCloneDestinationFolder" for any other. */
  'git:cloneRepository': (request: {
    readonly repositoryUrl: string;
    readonly destinationFolderPath: string;
    readonly connectionOptions?: ConnectionOptions | undefined;
  }) => void;
  /** Ends the cloning, and removes what was already copied. */
  'git:cancelCloning': () => void;
  /** Also says how models are told from other files in this window from now on. */
  'git:getRepositoryFiles': (
    request: InRepository & { readonly quorvelanModelDetectionType: ModelDetectionType },
  ) => readonly RepositoryFile[];
  /** `files` are those that differ from what is committed. */
  'git:status': (request: InRepository) => RepositoryStatus & { readonly files: readonly RepositoryFile[] };
  'git:fetch': (
    request: WithRemote & {
      readonly silent?: boolean | undefined;
      /** The first question for a login is answered with this one, without asking the person. */
      readonly gitCredentialsToSetUp?: Credentials | undefined;
    },
  ) => void;

  /** `remoteBranch`: "origin/feature", which becomes a local branch that follows it. */
  'git:checkoutBranch': (
    request: InRepository & {
      readonly branchName: string;
      readonly createBranch?: boolean | undefined;
      readonly remoteBranch?: boolean | undefined;
    },
  ) => void;
  /** Returns the hash of the branch's last commit; of the current branch where none is named. */
  'git:getBranchHeadCommitHash': (request: InRepository & { readonly branchName?: string | undefined }) => string;
  /**
   * Counts the commits that would be lost with a branch, and those that would be lost if the remote's branch went too.
   */
  'git:countOwnCommits': (
    request: InRepository & { readonly branchName: string; readonly remoteBranch?: string | undefined },
  ) => OwnCommits;
  'git:checkIsSourceBranchOutOfDate': (
    request: WithRemote & { readonly sourceBranch: string; readonly targetBranch: string },
  ) => boolean;

  /** Whether a pull request of the one to the other would change any file: the first half of `checkIfPRCanBeCreated`. */
  'git:isDiffForMerge': (
    request: InRepository & { readonly baseBranch: string; readonly headBranch: string },
  ) => boolean;

  /** Adds a remote and fetches it. One that has the name already is replaced. */
  'git:addNewRemote': (request: WithRemote & { readonly remoteName: string; readonly remoteUrl: string }) => Remotes;
  'git:removeRemote': (request: InRepository & { readonly remoteName: string }) => Remotes;

  'git:getStashes': (request: InRepository) => readonly Stash[];
  'git:getStashChangedFiles': (request: InRepository & { readonly stashHash: string }) => readonly RepositoryFile[];

  'git:getCommitsLog': (
    request: InRepository & {
      readonly skip: number;
      readonly maxCount: number;
      readonly filters?: HistoryFilters | undefined;
    },
  ) => { readonly commits: readonly HistoryCommit[]; readonly hasMore: boolean };
  'git:getCommitsAuthors': (request: InRepository) => readonly string[];
  /** Lists the commits that `to` has and `from` lacks, the newest first. Without `from`, those that no remote has. */
  'git:getCommitDetails': (
    request: InRepository & {
      readonly from?: string | undefined;
      readonly to: string;
      readonly maxCount?: number | undefined;
    },
  ) => readonly CommitDetails[];
  /** `commit` is any revision: a hash, a branch, a hash with "^". */
  'git:getCommitInfo': (request: InRepository & { readonly commit: string }) => CommitDetails;
  /**
   * Lists the files that differ between `from` and `to`. Without `from`, `to` is compared with its first parent; in the
   * very first commit, all files are new.
   */
  'git:getCommitChangedFiles': (
    request: InRepository & { readonly from?: string | undefined; readonly to: string },
  ) => readonly RepositoryFile[];
  /** Finds the last commit of each file. A file without one is missing in the answer. */
  'git:getRecentCommitForFiles': (
    request: InRepository & { readonly filePaths: readonly string[] },
  ) => readonly { readonly filePath: string; readonly commit: CommitDetails }[];

  // Takes a file or folder of any repository, open or not, and finds the repository by itself.
  'git:getRepositoryRemoteUrl': (request: { readonly folderPath: string }) => {
    readonly isRepository: boolean;
    readonly originRemoteUrl?: RemoteRecord;
    readonly repositoryRootFolderPath?: string;
    /** The folder within the repository, such as "crm/eu/". Empty at the root. */
    readonly pathInRepository?: string;
  };
  'git:checkRepositoryFileForUncommittedChanges': (request: { readonly filePath: string }) => boolean;
  /** The commit that is checked out, if the file is as in it. Nobody has to trust the repository for that. */
  'git:findCommitOfFile': (request: {
    readonly filePath: string;
  }) => { readonly message: string; /** In milliseconds. */ readonly committedAt: number } | undefined;
  'git:getRepositoryFileSyncStatus': (request: { readonly filePath: string }) => EntrySyncStatus;
  'git:getCurrentHeadReference': (request: { readonly folderPath: string }) => {
    readonly branchName: string;
    readonly detachedState: { readonly latestCommitHash: string } | null;
    /** Where the branch lives, and the remote's branch once it exists there. */
    readonly remote?: RemoteRecord;
    readonly published?: string;
  };
  /** Says of each path whether the file, and whether its folder, lies in a repository. */
  'git:getRecentFilesVersionedGit': (request: { readonly recentFiles: readonly string[] }) => {
    readonly recentFilesVersionedGit: Readonly<Record<string, boolean>>;
    readonly recentPlacesVersionedGit: Readonly<Record<string, boolean>>;
  };
}

/** How many commits only one branch has: no other branch and no tag leads to them. */
export interface OwnCommits {
  readonly here: number;
  readonly everywhere: number;
}

export interface Remotes {
  readonly remotes: readonly RemoteRecord[];
  readonly localBranches: readonly LocalBranch[];
  readonly remoteBranches: readonly string[];
}

interface FileVersionChannels {
  /** Lists the files that differ, models first. For comparisons of the kind "commit", `filesData` can narrow them. */
  'git:retrieveFilesForReview': (
    request: WithRemote &
      Comparison & { readonly filesData?: readonly Pick<RepositoryFile, 'filePath' | 'fileStatus'>[] | undefined },
  ) => readonly RepositoryFile[];
  'git:getRepositoryFileVersions': (request: InRepository & Comparison & { readonly filePath: string }) => FileVersions;
}

interface ConflictChannels {
  'git:retrieveConflictedModels': (
    request: InRepository & { readonly unresolvableConflicts?: readonly string[] | undefined },
  ) => readonly ConflictedModel[];
  /**
   * Returns the versions of a file in conflict that has an `incomingName`, as "git:getRepositoryFileVersions" does for
   * others.
   */
  'git:getUnjoinedVersions': (request: InRepository & { readonly filePath: string }) => FileVersions;
  /**
   * Merges the lines of the files that have an `incomingName`. Returns the paths of those without overlapping changes.
   */
  'git:joinLines': (request: InRepository & { readonly files: readonly RepositoryFile[] }) => readonly string[];
  /** Lists the files without marks in which there is something else than git has left there. */
  'git:findEditedConflicts': (request: InRepository) => readonly RepositoryFile[];
  /** Takes one side of each file as it is, and stages it. */
  'git:autoSolveConflicts': (
    request: InRepository & {
      readonly filePaths: readonly string[];
      readonly corruptedModelResolutionStrategy: ConflictSide;
    },
  ) => void;
  /** Stages files after something else was written in the place of their conflicts. */
  'git:stageSolvedFiles': (request: InRepository & { readonly filePaths: readonly string[] }) => void;
  /**
   * Ends the merge, or what applying a stash has left. With "markAsResolved", files that still have the marks of their
   * conflicts are refused: they come back as `mergeConflicts`, with the code "mergeConflictsPresent".
   */
  'git:resolveConflicts': (
    request: WithRemote & {
      readonly mergeType: Exclude<MergeType, 'solveConflicts'>;
      /** Replaces the message that git has for the commit, which a hook may have refused. */
      readonly commitMessage?: string | undefined;
      /** Nobody had to decide anything: the repository's hooks take it for a merge without conflicts. */
      readonly isUnasked?: boolean;
    },
  ) => ChainAnswer & { readonly isSourceBranchOutOfDate?: boolean };
}

export interface FileVersion {
  readonly filePath: string;
  readonly text: string;
}

/** Their commands, with what each step is called, are in `actions.ts`. */
export interface ActionChannels {
  'git:commitFiles': (
    request: InRepository & {
      readonly filePaths: readonly string[];
      readonly commitMessage: string;
      /**
       * The texts that some of the files have in the commit. All other changes in them stay in the folder, uncommitted.
       */
      readonly versions?: readonly FileVersion[] | undefined;
      /** The commit ends a merge or another stopped operation, and git has its message already. */
      readonly isMergeCommit?: boolean | undefined;
    },
  ) => ChainAnswer & { readonly committedFiles?: readonly RepositoryFile[] };
  /** Fetches, then merges `sourceBranch`: that of a remote ("origin/main"), a local one, or a tag. */
  'git:pullCommits': (
    request: WithRemote & {
      readonly sourceBranch?: string | undefined;
      readonly subtreeFolderPath?: string | undefined;
      /** The current branch follows the source from now on. */
      readonly setUpstream?: boolean | undefined;
    },
  ) => ChainAnswer;
  /** Merges without fetching anything. */
  'git:mergeBranch': (
    request: InRepository & {
      readonly sourceBranch: string;
    },
  ) => ChainAnswer;
  /** Pushes a branch to its `place`. */
  'git:pushCommits': (
    request: WithRemote & { readonly sourceBranch: string; readonly setUpstream?: boolean | undefined },
  ) => ChainAnswer;
  'git:discardChanges': (
    request: InRepository & {
      readonly addedFilePaths?: readonly string[] | undefined;
      readonly modifedFilePaths?: readonly string[] | undefined;
    },
  ) => ChainAnswer;
  'git:stashFiles': (
    request: InRepository & {
      /** Without it, all files are stashed. */
      readonly filePaths?: readonly string[] | undefined;
      readonly stashMessage?: string | undefined;
    },
  ) => ChainAnswer & { readonly stashedFiles?: readonly RepositoryFile[] };
  /** `stash` is its hash, here and below. After conflicts it is kept, with `shouldPopStash` too. */
  'git:applyStash': (
    request: InRepository & { readonly stash: string; readonly shouldPopStash?: boolean | undefined },
  ) => ChainAnswer;
  'git:dropStash': (request: InRepository & { readonly stash: string }) => ChainAnswer;

  /**
   * Commits that no other branch has are lost: ask first. With `deleteFromRemoteRepository`, the branch that it follows
   * goes too, and goes first.
   */
  'git:deleteBranch': (
    request: WithRemote & {
      readonly branchName: string;
      readonly deleteFromRemoteRepository?: boolean | undefined;
    },
  ) => ChainAnswer;

  /**
   * Merges the target into the source branch of a pull request, in a folder of its own: the files that the person works
   * on stay as they are. Conflicts are solved in that folder, which the answer names. Then `git:pushTemporaryBranch`.
   */
  'git:updateSourceBranch': (
    request: WithRemote & { readonly sourceBranch: string; readonly targetBranch: string },
  ) => ChainAnswer & { readonly tempWorktreeFolderPath?: string };
  'git:pushTemporaryBranch': (request: WithRemote) => ChainAnswer & { readonly isSourceBranchOutOfDate: boolean };
  /** Brings that folder back to the commit that a person's decisions made, before they are written again. */
  'git:returnToDecisions': (request: InRepository & { readonly commit: string }) => void;
}

export interface TagChannels {
  'git:getRepositoryTags': (request: InRepository) => readonly TagRecord[];
  'git:createTag': (
    request: WithRemote & {
      readonly tagName: string;
      readonly tagDescription?: string | undefined;
      readonly commitHash?: string | undefined;
      readonly pushToRemoteRepository?: boolean | undefined;
    },
  ) => ChainAnswer;
  'git:pushTag': (request: WithRemote & { readonly tagName: string }) => ChainAnswer;
  'git:deleteTag': (
    request: WithRemote & { readonly tagName: string; readonly deleteFromRemoteRepository?: boolean | undefined },
  ) => ChainAnswer;
  'git:checkoutBranchFromTag': (
    request: InRepository & { readonly tagName: string; readonly branchName: string },
  ) => ChainAnswer;
}

interface CredentialQuestionBase {
  /** Left out while a repository is being cloned. */
  readonly repositoryFolderPath?: string;
  /** What the server replied to the previous answer. */
  readonly errorMessage?: string;
  /** The window may know the answer, but the person isn't disturbed. */
  readonly isInBackground?: boolean;
}

export type CredentialQuestion =
  | (CredentialQuestionBase & {
      readonly kind: 'login';
      readonly url: string;
      /** Given where the address names the user, who then can't be changed. */
      readonly username?: string;
    })
  | (CredentialQuestionBase & {
      readonly kind: 'sshHost';
      readonly host: string;
      readonly ip: string;
      /** "ED25519" */
      readonly keyType: string;
      /** "SHA256:…" */
      readonly fingerprint: string;
    })
  | (CredentialQuestionBase & { readonly kind: 'sshPassphrase'; readonly keyPath: string });

export type CredentialAnswer =
  | Credentials
  | { readonly isHostTrusted: true }
  | { readonly passphrase: string; readonly saveSSHPassphrase?: boolean };

export interface GitStatusUpdate extends Omit<LocalRepository, 'files'>, InRepository {
  readonly workTreeFiles: readonly RepositoryFile[];
}

export interface GitFilesUpdate extends InRepository {
  readonly updatedFiles: readonly RepositoryFile[];
  /** Files and folders. */
  readonly deletedPaths: readonly string[];
}

declare module '../messages/channels.ts' {
  interface Channels extends GitChannels {}
}
