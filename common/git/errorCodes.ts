/** What went wrong with a repository or its hosting provider, for those who decide by it. It is the `code` of the error. */
export type GitErrorCode =
  // The git client
  | 'gitClientNotFound'
  | 'gitClientExecutableWrongName'
  | 'gitClientNotExecutable'
  // This application itself: its words say why, and what to do first.
  | 'refused'
  // The folder
  | 'folderDoesNotExist'
  | 'untrustedRepository'
  | 'isNotGitRepositoryFolder'
  | 'isGitRepositorySubFolder'
  | 'notEmptyRepoCloneDestinationFolder'
  // The remote
  | 'authCanceledByUser'
  | 'timeout'
  | 'remoteUnreachable'
  | 'writeAccessToRepositoryNotGranted'
  | 'repositoryNotFound'
  | 'sslCertificateValidationFailed'
  | 'couldNotReadFromRemoteRepository'
  | 'pushToProtectedBranchAzureDevOps'
  | 'remoteBrachNotExist'
  // Conflicts
  | 'mergeConflictsOnPull'
  | 'applyStashConflicts'
  | 'mergeConflictsPresent'
  | 'solveConflictCommitProblem'
  | 'autoResolveConflictCommitProblem'
  | 'commitMessageRefused'
  // Hosting providers
  | 'providerBadCredentials'
  | 'providerHostIssue'
  | 'providerMergePRIssue'
  | 'providerNotEnoughPermissions'
  | 'providerPermissionsError'
  | 'providerRateLimitError'
  | 'providerTokenExpired'
  | 'providerTokenAlmostExpired'
  | 'providerTokenScopesIssue'
  | 'undefinedProviderOrganization'
  | 'oAuthRequestCanceled'
  | 'oAuthConnectionError'
  | 'basicAuthIsDisabled'
  | 'corsError'
  | 'requestConflictError'
  | 'createBranchValidationError'
  | 'gitProviderDoesNotSupport';

export const hasGitErrorCode = (error: unknown, code: GitErrorCode): boolean =>
  error instanceof Error && 'code' in error && error.code === code;

/** The provider no longer takes the login that the connection has. */
export const isLoginRefused = (error: unknown): boolean =>
  hasGitErrorCode(error, 'providerBadCredentials') || hasGitErrorCode(error, 'providerTokenExpired');

/** Git would lose something, or could only fail. `message` is for the person. */
export const refuse = (message: string): Error => createGitError('refused', message);

export const createGitError = (code: GitErrorCode, message: string, added: object = {}): Error =>
  Object.assign(new Error(message), { code, ...added });
