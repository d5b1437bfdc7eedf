import { createGitError } from '../../../common/git/errorCodes.ts';
import type { PullRequest } from '../../../common/git/providers.ts';
import { writeLog } from '../../log/writeLog.ts';
import { isResponseError } from '../../http/responses.ts';
import { findProviderMessage } from './explainFailure.ts';

/** Some providers say the whole name of a branch. */
export const toBranchName = (ref = ''): string => ref.replace(/^refs\/heads\//, '');

/** In place of a fork's owner, where both are gone. The branch is none of the repository's own, whatever its name. */
export const unknownOwner = 'unknown';

/** For `catch`: each provider has statuses of its own for a name that is taken or not allowed. */
export const refuseBranch =
  (...statuses: readonly number[]) =>
  (error: unknown): never => {
    if (!isResponseError(error) || !statuses.includes(error.status)) throw error;
    throw createGitError('createBranchValidationError', findProviderMessage(error.body) || error.message);
  };

/** A failure is only logged: the pull request is merged all the same, and the person can delete the branch at any time. */
export const deleteMergedBranch = async (
  { sourceBranch, sourceBranchOwner }: PullRequest,
  deleteBranch: (name: string) => Promise<unknown>,
): Promise<void> => {
  // A branch of that name in this repository is another one.
  if (sourceBranchOwner) return;
  await deleteBranch(sourceBranch).catch(({ message }: Error) =>
    writeLog({ kind: 'warn', data: `${sourceBranch} is merged but not deleted: ${message}` }),
  );
};
