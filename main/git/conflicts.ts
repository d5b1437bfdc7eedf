import { createGitError, type GitErrorCode } from '../../common/git/errorCodes.ts';
import type { ChainAnswer, ConflictedModel, ConflictSide, MergeType } from '../../common/git/records.ts';
import { assertNever } from '../../common/assertNever.ts';
import { performActionChain, type ChainStep } from './actionChain.ts';
import { getCommitInfo } from './commits.ts';
import { getDifferentFiles } from './comparisons.ts';
import { countConflicts } from './conflictMarks.ts';
import { runCommand, splitAtNul, type Repository } from './repository.ts';
import { getStatus, mergeHeadExists } from './status.ts';

export const retrieveConflictedModels = async (
  repository: Repository,
  unresolvableConflicts: readonly string[] = [],
): Promise<readonly ConflictedModel[]> => {
  const files = await getDifferentFiles(repository, { compareType: 'conflicts' });
  const commits = (await mergeHeadExists(repository)) && {
    head: await getCommitInfo(repository, 'HEAD'),
    mergeHead: await getCommitInfo(repository, 'MERGE_HEAD'),
  };
  return Promise.all(
    files.map(async (file) => ({
      ...file,
      conflictsNumber: await countConflicts(repository, file.filePath),
      isUnresolvable: unresolvableConflicts.includes(file.filePath),
      ...commits,
    })),
  );
};

/** Takes one side of each file, and stages it. A side that deleted the file removes it. */
export const applySide = async (
  repository: Repository,
  { filePaths, side }: { readonly filePaths: readonly string[]; readonly side: ConflictSide },
): Promise<void> => {
  const [stage, option] = side === 'keepIncomingChanges' ? ['3', '--theirs'] : ['2', '--ours'];
  const entries = splitAtNul(await repository.git(['ls-files', '--stage', '-z']));
  // "100644 6b0c6cf… 2\tshop.json"
  const staged = new Set(
    entries.flatMap((entry) => (entry.split(/[ \t]/, 3)[2] === stage ? [entry.replace(/^.*?\t/s, '')] : [])),
  );
  const kept = filePaths.filter((path) => staged.has(path));
  const removed = filePaths.filter((path) => !staged.has(path));
  if (kept.length > 0) {
    await runCommand(repository, { args: ['checkout', option], paths: kept });
    await runCommand(repository, { args: ['add'], paths: kept });
  }
  if (removed.length > 0) await runCommand(repository, { args: ['rm', '--quiet', '--force'], paths: removed });
};

/** Applying a stash leaves conflicts without a merge. Then there is nothing to commit in the end. */
export const resolveConflicts = async (
  repository: Repository,
  mergeType: Exclude<MergeType, 'solveConflicts'>,
): Promise<ChainAnswer> => {
  const [{ mergeConflicts }, isMerge] = await Promise.all([getStatus(repository), mergeHeadExists(repository)]);
  const filePaths = mergeConflicts.map(({ filePath }) => filePath);
  const stage = (run: ChainStep['run']): ChainStep => ({ label: 'GIT_CONTEXT_ACTIONS_COMMANDS_ADD', run });
  const commit = (code: GitErrorCode): readonly ChainStep[] =>
    isMerge ? [{ label: 'GIT_CONTEXT_ACTIONS_COMMANDS_COMMIT', run: () => concludeMerge(repository, code) }] : [];

  switch (mergeType) {
    case 'markAsResolved':
      return performActionChain(repository.folder, [
        stage(() => stageResolved(repository, filePaths)),
        ...commit('solveConflictCommitProblem'),
      ]);
    case 'keepIncomingChanges':
    case 'keepLocalChanges':
      return performActionChain(repository.folder, [
        stage(() => applySide(repository, { filePaths, side: mergeType })),
        ...commit('autoResolveConflictCommitProblem'),
      ]);
    case 'undoOperation':
      return performActionChain(repository.folder, [
        { label: 'GIT_CONTEXT_ACTIONS_COMMANDS_RESET_HARD', run: () => undo(repository) },
      ]);
    default:
      return assertNever(mergeType);
  }
};

const stageResolved = async (repository: Repository, filePaths: readonly string[]): Promise<void | 'empty'> => {
  const { mergeConflicts } = await getStatus(repository);
  const unsolved = mergeConflicts.filter(({ conflictsNumber = 0 }) => conflictsNumber > 0);
  if (unsolved.length > 0) {
    const data = { mergeConflicts: unsolved, isMergeInProgress: true };
    throw createGitError('mergeConflictsPresent', `${unsolved.length} file(s) still have conflicts.`, { data });
  }
  if (filePaths.length === 0) return 'empty';
  await runCommand(repository, { args: ['add'], paths: filePaths });
};

const concludeMerge = async ({ git }: Repository, code: GitErrorCode): Promise<void> => {
  await git(['merge', '--continue']).catch((error: Error) => {
    throw createGitError(code, error.message);
  });
};

/** Both keep what was changed beside the merge. */
const undo = async (repository: Repository): Promise<void> => {
  const { git } = repository;
  await ((await mergeHeadExists(repository)) ? git(['merge', '--abort']) : git(['reset', '--merge']));
};
