/*
 * Lists the files in conflict and solves them, either by staging what the user has edited, by
 * taking one side for all files, or by undoing the operation. The index drives the choice of a
 * side: its numbered stages tell which versions exist, and files without such stages are taken
 * from the merged commits instead. Solving runs as a chain of steps, where staging comes before
 * the commit, and the commit is left out if no operation has stopped.
 */
import { createGitError, hasGitErrorCode, type GitErrorCode } from '../../common/git/errorCodes.ts';
import type {
  ChainAnswer,
  ConflictedModel,
  ConflictSide,
  MergeType,
  RepositoryStatus,
} from '../../common/git/records.ts';
import { assertNever } from '../../common/assertNever.ts';
import { performActionChain, type ChainStep } from './actionChain.ts';
import { getCommitInfos } from './commits.ts';
import { getDifferentFiles } from './comparisons.ts';
import { countConflicts } from './conflictMarks.ts';
import { continueOperation, type SolvedCommit } from './continueOperation.ts';
import { runCommand, splitAtNul, type Repository } from './repository.ts';
import { getConflicts } from './status.ts';
import { findConflictStages, findStoppedOperation } from './stoppedOperation.ts';
import { undoOperation } from './undoOperation.ts';

export const retrieveConflictedModels = async (
  repository: Repository,
  unresolvableConflicts: readonly string[] = [],
): Promise<readonly ConflictedModel[]> => {
  // MERGE_HEAD only exists during a merge, so git would fail if it were asked for after a stopped
  // rebase. Without it, both commits are left out of the result.
  const isMerge = (await findStoppedOperation(repository)) === 'merge';
  const [files, [head, mergeHead]] = await Promise.all([
    getDifferentFiles(repository, { compareType: 'conflicts' }),
    isMerge ? getCommitInfos(repository, ['HEAD', 'MERGE_HEAD']) : [],
  ]);
  return Promise.all(
    files.map(async (file) => ({
      ...file,
      conflictsNumber: await countConflicts(repository, file.filePath),
      isUnresolvable: unresolvableConflicts.includes(file.filePath),
      ...(head && mergeHead && { head, mergeHead }),
    })),
  );
};

interface Choice {
  readonly filePaths: readonly string[];
  readonly side: ConflictSide;
  /** Whether the last commit is a merge that may still be decided otherwise. */
  readonly isAmended?: boolean;
}

/** Uses one side's version of each file, and stages it. If that side has deleted the file, it is removed. */
export const applySide = async (repository: Repository, { filePaths, side, isAmended }: Choice): Promise<void> => {
  const stages = await findConflictStages(repository);
  const stage = side === 'keepIncomingChanges' ? stages.incoming : stages.local;
  // The option follows the number of the stage and not the name of the side, since git's "theirs"
  // is stage 3 whichever side that holds.
  const option = stage === '3' ? '--theirs' : '--ours';
  const inConflict = new Set<string>();
  const staged = new Map<string, string>();
  // "100644 6b0c6cf… 2\tshop.json"
  for (const entry of splitAtNul(await repository.git(['ls-files', '--stage', '-z']))) {
    // Only the part up to the first tab is cut off, so a path may itself contain tabs or line
    // breaks.
    const path = entry.replace(/^.*?\t/s, '');
    const [mode, hash, number] = entry.split(/[ \t]/, 3);
    // Stage 0 is a file without conflict. Stages 1 to 3 are the common, the "ours" and the
    // "theirs" version.
    if (number !== '0') inConflict.add(path);
    // The entry is written again with stage 0: "100644 6b0c6cf… 2" becomes "100644 6b0c6cf… 0",
    // followed by the path.
    if (number === stage) staged.set(path, `${mode} ${hash} 0\t${path}\0`);
  }
  const kept = filePaths.filter((path) => staged.has(path));
  // In conflict, but without a version on the chosen side: that side has deleted the file.
  const removed = filePaths.filter((path) => inConflict.has(path) && !staged.has(path));
  if (kept.length > 0) {
    // This must come before the index is updated. It writes the chosen version to the folder but
    // leaves the stages, which the entry with stage 0 then replaces.
    await runCommand(repository, { args: ['checkout', option], paths: kept });
    // "git add" isn't used, because for a submodule it would stage the commit that is checked out there.
    const input = kept.map((path) => staged.get(path)).join('');
    await repository.git(['update-index', '-z', '--index-info'], { input });
  }
  if (removed.length > 0) await runCommand(repository, { args: ['rm', '--quiet', '--force'], paths: removed });
  await applyMergedSide(repository, { filePaths: filePaths.filter((path) => !inConflict.has(path)), side, isAmended });
};

/** Files that were already solved have no versions in the index any more, so they are read from the merged commits. */
const applyMergedSide: typeof applySide = async (repository, { filePaths, side, isAmended }) => {
  const isStopped = (await findStoppedOperation(repository)) === 'merge';
  // Without a stopped merge, HEAD is only taken for a merge if the caller says so. Otherwise
  // HEAD^2 might not exist, and the files stay as they are.
  if (filePaths.length === 0 || (!isStopped && !isAmended)) return;
  // While the merge is stopped, its two sides are HEAD and MERGE_HEAD. Once it is committed, they
  // are the first and second parent of HEAD.
  const [local, incoming] = isStopped ? ['HEAD', 'MERGE_HEAD'] : ['HEAD^1', 'HEAD^2'];
  const commit = side === 'keepIncomingChanges' ? incoming : local;
  const there = new Set(splitAtNul(await repository.git(['ls-tree', '-r', '--name-only', '-z', commit])));
  // Splits the paths into those that the commit contains and those that it doesn't, which that
  // side has deleted.
  const [kept, removed] = [true, false].map((isThere) => filePaths.filter((path) => there.has(path) === isThere));
  // Checking out from a commit updates the index too, so nothing has to be staged afterwards.
  if (kept?.length) await runCommand(repository, { args: ['checkout', commit], paths: kept });
  // A file that is already gone from the index would otherwise make the command fail.
  const removal = ['rm', '--quiet', '--force', '--ignore-unmatch'];
  if (removed?.length) await runCommand(repository, { args: removal, paths: removed });
};

interface Resolution extends SolvedCommit {
  readonly mergeType: Exclude<MergeType, 'solveConflicts'>;
  /** The stash that has caused the conflicts, if known. */
  readonly stash?: string | undefined;
}

/** Solves the conflicts. If they come from a stash, nothing is committed at the end. */
export const resolveConflicts = async (
  repository: Repository,
  { mergeType, stash, ...solved }: Resolution,
): Promise<ChainAnswer> => {
  const conflicts = await getConflicts(repository);
  const { mergeConflicts, stoppedOperation } = conflicts;
  const filePaths = mergeConflicts.map(({ filePath }) => filePath);
  const stage = (run: ChainStep['run']): ChainStep => ({ label: 'GIT_CONTEXT_ACTIONS_COMMANDS_ADD', run });
  // Gives no step at all when no operation has stopped, as after a stash, so the chain ends with
  // staging.
  const commit = (code: GitErrorCode): readonly ChainStep[] =>
    stoppedOperation ? [{ label: 'GIT_CONTEXT_ACTIONS_COMMANDS_COMMIT', run: () => endOperation(code) }] : [];
  const endOperation = (code: GitErrorCode): ReturnType<typeof continueOperation> =>
    continueOperation(repository, solved).catch((error: Error) => {
      // These two errors keep their own code and data. Others get the code of the chosen way of
      // solving, with the message unchanged.
      const isExplained = (['mergeConflictsPresent', 'commitMessageRefused'] as const).some((known) =>
        hasGitErrorCode(error, known),
      );
      throw isExplained ? error : createGitError(code, error.message);
    });

  switch (mergeType) {
    case 'markAsResolved':
      return performActionChain(repository.folder, [
        stage(() => stageResolved(repository, conflicts)),
        ...commit('solveConflictCommitProblem'),
      ]);
    case 'keepIncomingChanges':
    case 'keepLocalChanges':
      return performActionChain(repository.folder, [
        stage(() => applySide(repository, { filePaths, side: mergeType })),
        ...commit('autoResolveConflictCommitProblem'),
      ]);
    case 'undoOperation':
      // This is the only case that uses the stash, and it neither stages nor commits.
      return performActionChain(repository.folder, [
        { label: 'GIT_CONTEXT_ACTIONS_COMMANDS_RESET_HARD', run: () => undoOperation(repository, stash) },
      ]);
    default:
      return assertNever(mergeType);
  }
};

/**
 * Stages the files as they are in the folder, but refuses all of them if even one still has marks
 * of conflicts. A file without a number counts as solved.
 */
const stageResolved = async (
  repository: Repository,
  { mergeConflicts, isMergeInProgress }: Pick<RepositoryStatus, 'mergeConflicts' | 'isMergeInProgress'>,
): Promise<void | 'empty'> => {
  const unsolved = mergeConflicts.filter(({ conflictsNumber = 0 }) => conflictsNumber > 0);
  if (unsolved.length > 0) {
    const data = { mergeConflicts: unsolved, isMergeInProgress };
    // The error carries only the files that are still unsolved, not the whole list.
    throw createGitError('mergeConflictsPresent', `${unsolved.length} file(s) still have conflicts.`, { data });
  }
  if (mergeConflicts.length === 0) return 'empty';
  // Adding by path also stages the removal of a file that was deleted to solve its conflict.
  await runCommand(repository, { args: ['add'], paths: mergeConflicts.map(({ filePath }) => filePath) });
};
