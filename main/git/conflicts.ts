import { gitActions } from '../../common/git/actions.ts';
import { createGitError, type GitErrorCode } from '../../common/git/errorCodes.ts';
import type { ChainAnswer, ConflictedModel, ConflictSide, MergeType } from '../../common/git/records.ts';
import { assertNever } from '../../common/assertNever.ts';
import { performActionChain, runStep, type ChainStep } from './actionChain.ts';
import { getCommitInfo } from './commits.ts';
import { getDifferentFiles } from './comparisons.ts';
import { countConflicts } from './conflictMarks.ts';
import { mapTexts, workTree, type Source } from './fileTexts.ts';
import { findConflictStages, isRebasing } from './rebase.ts';
import { orNothing, runCommand, splitAtNul, type Repository } from './repository.ts';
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
  const stages = await findConflictStages(repository);
  const stage = side === 'keepIncomingChanges' ? stages.incoming : stages.local;
  const option = stage === '3' ? '--theirs' : '--ours';
  const inConflict = new Set<string>();
  const staged = new Set<string>();
  // "100644 6b0c6cf… 2\tshop.json"
  for (const entry of splitAtNul(await repository.git(['ls-files', '--stage', '-z']))) {
    const path = entry.replace(/^.*?\t/s, '');
    const number = entry.split(/[ \t]/, 3)[2];
    if (number !== '0') inConflict.add(path);
    if (number === stage) staged.add(path);
  }
  const kept = filePaths.filter((path) => staged.has(path));
  const removed = filePaths.filter((path) => inConflict.has(path) && !staged.has(path));
  if (kept.length > 0) {
    await runCommand(repository, { args: ['checkout', option], paths: kept });
    await runCommand(repository, { args: ['add'], paths: kept });
  }
  if (removed.length > 0) await runCommand(repository, { args: ['rm', '--quiet', '--force'], paths: removed });
  await applyMergedSide(repository, { filePaths: filePaths.filter((path) => !inConflict.has(path)), side });
};

/** The index has no sides of a file that was solved before, but the commits that are merged still do. */
const applyMergedSide: typeof applySide = async (repository, { filePaths, side }) => {
  if (filePaths.length === 0 || !(await mergeHeadExists(repository))) return;
  const commit = side === 'keepIncomingChanges' ? 'MERGE_HEAD' : 'HEAD';
  const there = new Set(splitAtNul(await repository.git(['ls-tree', '-r', '--name-only', '-z', commit])));
  const [kept, removed] = [true, false].map((isThere) => filePaths.filter((path) => there.has(path) === isThere));
  if (kept?.length) await runCommand(repository, { args: ['checkout', commit], paths: kept });
  const removal = ['rm', '--quiet', '--force', '--ignore-unmatch'];
  if (removed?.length) await runCommand(repository, { args: removal, paths: removed });
};

interface Resolution {
  readonly mergeType: Exclude<MergeType, 'solveConflicts'>;
  /** The one that the conflicts come from, where it is known. */
  readonly stash?: string | undefined;
}

/** Applying a stash leaves conflicts without a merge. Then there is nothing to commit in the end. */
export const resolveConflicts = async (
  repository: Repository,
  { mergeType, stash }: Resolution,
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
        { label: 'GIT_CONTEXT_ACTIONS_COMMANDS_RESET_HARD', run: () => undo(repository, stash) },
      ]);
    default:
      return assertNever(mergeType);
  }
};

const stageResolved = async (repository: Repository, filePaths: readonly string[]): Promise<void | 'empty'> => {
  const { mergeConflicts, isMergeInProgress } = await getStatus(repository);
  const unsolved = mergeConflicts.filter(({ conflictsNumber = 0 }) => conflictsNumber > 0);
  if (unsolved.length > 0) {
    const data = { mergeConflicts: unsolved, isMergeInProgress };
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

/** What git has stopped in, by the reference that it leaves there. */
const stoppedCommands = {
  MERGE_HEAD: 'merge',
  CHERRY_PICK_HEAD: 'cherry-pick',
  REVERT_HEAD: 'revert',
} as const;

/** What was changed beside the conflicts stays. */
const undo = async (repository: Repository, stash: string | undefined): Promise<void> => {
  if (await isRebasing(repository)) return void (await repository.git(['rebase', '--abort']));
  await unstageOwnFiles(repository);
  for (const [head, command] of Object.entries(stoppedCommands)) {
    const isStopped = (await orNothing(repository.git(['rev-parse', '--quiet', '--verify', head]))) !== undefined;
    if (isStopped) return void (await repository.git([command, '--abort']));
  }
  await restoreCommitted(repository, stash);
  if (stash) await removeRestoredFiles(repository, stash);
};

const listChanges = async ({ git }: Repository, ...range: readonly string[]): Promise<readonly string[]> =>
  splitAtNul(await git(['diff', '--name-only', '--no-renames', '-z', ...range]));

/** Ending a merge takes back all that is staged: also a new model, if a commit of it was refused. */
const unstageOwnFiles = async (repository: Repository): Promise<void> => {
  // What git has made of the two sides by itself.
  const merged = await orNothing(repository.git(['rev-parse', '--quiet', '--verify', 'AUTO_MERGE']));
  if (!merged) return;
  const brought = new Set(await listChanges(repository, 'HEAD', merged));
  const paths = (await listChanges(repository, '--cached', merged)).filter((path) => !brought.has(path));
  if (paths.length > 0) await runCommand(repository, { args: ['reset', '--quiet'], paths });
};

/** Only what the stash has brought: "git reset --merge" would also take back what was staged before. */
const restoreCommitted = async (repository: Repository, stash: string | undefined): Promise<void> => {
  const stashed = new Set(stash ? await listChanges(repository, `${stash}^1`, stash) : []);
  const edited = new Set(await listChanges(repository));
  const staged = await listChanges(repository, '--cached');
  const brought = staged.filter((path) => stashed.has(path) && !edited.has(path));
  const paths = [...new Set(await listChanges(repository, '--diff-filter=U')), ...brought];

  const committed = new Set(splitAtNul(await repository.git(['ls-tree', '-r', '--name-only', '-z', 'HEAD'])));
  const steps = gitActions.discardChanges({
    addedFilePaths: paths.filter((path) => !committed.has(path)),
    modifedFilePaths: paths.filter((path) => committed.has(path)),
  });
  for (const step of steps) await runStep(repository, step);
};

/** Files that were new when they were stashed would be in the way when the stash is applied again. */
const removeRestoredFiles = async (repository: Repository, stash: string): Promise<void> => {
  const kept = await orNothing(repository.git(['ls-tree', '-r', '--name-only', '-z', `${stash}^3`]));
  const filePaths = splitAtNul(kept ?? '');
  const read = (source: Source) => mapTexts(repository, { sources: [source], filePaths, map: (text) => text });
  const [stashed, now] = await Promise.all([read(`${stash}^3`), read(workTree)]);
  const paths = filePaths.filter((path) => now.get(path) === stashed.get(path));
  if (paths.length > 0) await runCommand(repository, { args: ['clean', '--force', '-d'], paths });
};
