import { createGitError } from '../../common/git/errorCodes.ts';
import type { StoppedOperation } from '../../common/git/records.ts';
import type { Repository } from './repository.ts';
import { getStatus } from './status.ts';
import type { StepConflicts } from './actionChain.ts';

/** Commits what has been solved. A rebase then goes on, and may stop at the conflicts of its next commit: these come back. */
export const continueOperation = async (repository: Repository): Promise<void | StepConflicts> => {
  const { mergeConflicts: unsolved, stoppedOperation } = await getStatus(repository);
  const operation = stoppedOperation ?? 'merge';
  try {
    await repository.git([operation, (await isEmptied(repository, operation)) ? '--skip' : '--continue']);
  } catch (error) {
    const { mergeConflicts, isMergeInProgress } = await getStatus(repository);
    if (mergeConflicts.length === 0) throw error;
    const conflicts = { mergeConflicts, isMergeInProgress };
    if (unsolved.length === 0) return { conflicts };
    throw createGitError('mergeConflictsPresent', (error as Error).message, { data: conflicts });
  }
};

/** Nothing of the commit is left: git would ask what to do about it. A merge and a rebase know. */
const isEmptied = async ({ git }: Repository, operation: StoppedOperation): Promise<boolean> =>
  operation !== 'merge' &&
  operation !== 'rebase' &&
  (await git(['diff', '--cached', '--name-only', 'HEAD', '--'])) === '';
