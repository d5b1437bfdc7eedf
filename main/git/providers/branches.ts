import { createGitError } from '../../../common/git/errorCodes.ts';
import type { PullRequest } from '../../../common/git/providers.ts';
import { writeLog } from '../../log/writeLog.ts';
import { isResponseError } from '../../http/responses.ts';
import { findProviderMessage } from './explainFailure.ts';

/** Removes the prefix of a full reference, which some providers return. */
export const toBranchName = (ref = ''): string => ref.replace(/^refs\/heads\//, '');

/**
 * The owner of a deleted fork whose name isn't known any more. It makes clear that the branch isn't one of the
 * repository itself.
 */
export const unknownOwner = 'unknown';

/**
 * Creates a handler for `catch` that explains why a branch can't be created. Each provider has its own statuses for a
 * name that exists or isn't allowed.
 */
export const refuseBranch =
  (...statuses: readonly number[]) =>
  (error: unknown): never => {
    if (!isResponseError(error) || !statuses.includes(error.status)) throw error;
    throw createGitError('createBranchValidationError', findProviderMessage(error.body) || error.message);
  };

/**
 * Deletes the branch after a merge. A failure is only logged, since the pull request is merged and the person can
 * delete the branch later.
 */
export const deleteMergedBranch = async (
  { sourceBranch, sourceBranchOwner }: PullRequest,
  deleteBranch: (name: string) => Promise<unknown>,
): Promise<void> => {
  // The branch belongs to a fork. One with the same name in this repository must not be deleted.
  if (sourceBranchOwner) return;
  await deleteBranch(sourceBranch).catch(({ message }: Error) =>
    writeLog({ kind: 'warn', data: `${sourceBranch} is merged but not deleted: ${message}` }),
  );
};
