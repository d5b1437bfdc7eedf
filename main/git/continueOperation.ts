import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createGitError } from '../../common/git/errorCodes.ts';
import type { StoppedOperation } from '../../common/git/records.ts';
import type { StepConflicts } from './actionChain.ts';
import { createHooksOfMerge } from './hooksOfMerge.ts';
import { findOwnFile, type Repository } from './repository.ts';
import { getConflicts } from './status.ts';
import { stopAtJoinedModels } from './stopAtModels.ts';
import { findStoppedOperation, isOnlyWaiting } from './stoppedOperation.ts';

export interface SolvedCommit {
  readonly commitMessage?: string | undefined;
  /** All conflicts were solved without asking a person. */
  readonly isUnasked?: boolean | undefined;
}

/**
 * Commits the solved files, by default with git's own message. A rebase continues and may stop at the conflicts of its
 * next commit, which are returned.
 */
export const continueOperation = async (
  repository: Repository,
  { commitMessage, isUnasked = false }: SolvedCommit = {},
): Promise<void | StepConflicts> => {
  // This is faster than a status, which would read all staged files again.
  const [unmerged, stopped, hooks] = await Promise.all([
    repository.git(['ls-files', '--unmerged']),
    findStoppedOperation(repository),
    isUnasked ? createHooksOfMerge(repository) : undefined,
  ]);
  const isSolved = unmerged === '';
  const operation = stopped ?? 'merge';
  const isJoining = operation === 'rebase' && !(await isStoppingToEdit(repository));
  const models = isJoining ? await stopAtJoinedModels(repository, 'REBASE_HEAD') : undefined;
  const configuration = [hooks, models].flatMap((each) => each?.options.configuration ?? []);
  const options = { ...models?.options, configuration };
  try {
    if (commitMessage === undefined) {
      const way = (await isEmptied(repository, operation)) ? '--skip' : '--continue';
      await repository.git([operation, way], options);
    } else {
      await repository.git(['commit', `--message=${commitMessage}`]);
      if (await findStoppedOperation(repository)) await repository.git([operation, '--continue'], options);
    }
  } catch (error) {
    const { mergeConflicts, isMergeInProgress } = await getConflicts(repository);
    if (mergeConflicts.length === 0) throw await explainRefusal(repository, error as Error, commitMessage);
    const conflicts = { mergeConflicts, isMergeInProgress };
    if (isSolved) return { conflicts };
    throw createGitError('mergeConflictsPresent', (error as Error).message, { data: conflicts });
  } finally {
    hooks?.remove();
    models?.remove();
  }
};

/** Whether a person wants to edit a commit that is still to come. Git doesn't stop for that after a conflict. */
const isStoppingToEdit = async (repository: Repository): Promise<boolean> => {
  const todo = await readFile(await findOwnFile(repository, 'rebase-merge/git-rebase-todo'), 'utf8').catch(() => '');
  return /^e(dit)? /m.test(todo);
};

/** Whether the commit has become empty. Git would ask what to do about it, except in a merge or a rebase. */
const isEmptied = async (repository: Repository, operation: StoppedOperation): Promise<boolean> =>
  operation !== 'merge' &&
  operation !== 'rebase' &&
  !(await isOnlyWaiting(repository)) &&
  (await repository.git(['diff', '--cached', '--name-only', 'HEAD', '--'])) === '';

/**
 * Returns an error that lets the person change the message, if a hook may have refused it. A rebase runs no such hook.
 */
export const explainRefusal = async (repository: Repository, error: Error, commitMessage?: string): Promise<Error> => {
  const operation = await findStoppedOperation(repository);
  const isAsked = operation === 'merge' || operation === 'cherry-pick' || operation === 'revert';
  if (!isAsked || !existsSync(await findOwnFile(repository, 'hooks/commit-msg'))) return error;
  const input = commitMessage ?? (await readFile(await findOwnFile(repository, 'MERGE_MSG'), 'utf8').catch(() => ''));
  const refusedMessage = commitMessage ?? (await repository.git(['stripspace', '--strip-comments'], { input })).trim();
  return createGitError('commitMessageRefused', error.message, { data: { refusedMessage } });
};
