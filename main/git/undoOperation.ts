import { gitActions } from '../../common/git/actions.ts';
import { runStep } from './actionChain.ts';
import { mapTexts, workTree, type Source } from './fileTexts.ts';
import { checkNoOtherFileIsLost } from './preventLoss.ts';
import { findObject, orUndefined, runCommand, splitAtNul, type Repository } from './repository.ts';
import { stashFiles } from './stashes.ts';
import { findStoppedOperation } from './stoppedOperation.ts';

/**
 * Undoes an operation that has stopped with conflicts: a merge, a rebase, or applying the stash with this hash. Other
 * changes are kept.
 */
export const undoOperation = async (repository: Repository, stash: string | undefined): Promise<void> => {
  const operation = await findStoppedOperation(repository);
  await unstageOwnFiles(repository);
  // If another program has touched a file without changing it, git would refuse to undo the operation.
  await orUndefined(repository.git(['update-index', '-q', '--refresh']));
  if (operation === 'rebase') return abortRebase(repository);
  if (operation) return void (await repository.git([operation, '--abort']));
  await restoreCommitted(repository, stash);
  if (stash) await removeRestoredFiles(repository, stash);
};

/** Ends a rebase. Other changes are stashed before, since git would discard them here, unlike for other operations. */
const abortRebase = async (repository: Repository): Promise<void> => {
  const inConflict = new Set(await listChanges(repository, '--diff-filter=U'));
  const filePaths = (await listChanges(repository)).filter((path) => !inConflict.has(path));
  const hasEdits = filePaths.length > 0;
  if (hasEdits) {
    const { error } = await stashFiles(repository, { filePaths, stashMessage: 'Changed during a rebase' });
    if (error) throw new Error(error.message);
  }
  await repository.git(['rebase', '--abort']);
  if (hasEdits) await repository.git(['stash', 'pop', 'refs/stash@{0}']);
};

const listChanges = async ({ git }: Repository, ...range: readonly string[]): Promise<readonly string[]> =>
  splitAtNul(await git(['diff', '--name-only', '--no-renames', '-z', ...range, '--']));

/**
 * Unstages files that don't come from the merge, since ending it discards all staged changes, such as a new model whose
 * commit was refused.
 */
const unstageOwnFiles = async (repository: Repository): Promise<void> => {
  // The result of git's own merge of both sides.
  const merged = await findObject(repository, 'AUTO_MERGE');
  if (!merged) return;
  const brought = new Set(await listChanges(repository, 'HEAD', merged));
  const paths = (await listChanges(repository, '--cached', merged)).filter((path) => !brought.has(path));
  if (paths.length > 0) await runCommand(repository, { args: ['reset', '--quiet'], paths });
};

/**
 * Restores only the files that the stash has changed: "git reset --merge" would also discard what was staged before.
 */
const restoreCommitted = async (repository: Repository, stash: string | undefined): Promise<void> => {
  const stashed = new Set(stash ? await listChanges(repository, `${stash}^1`, stash) : []);
  const edited = new Set(await listChanges(repository));
  const staged = await listChanges(repository, '--cached');
  const brought = staged.filter((path) => stashed.has(path) && !edited.has(path));
  const paths = [...new Set(await listChanges(repository, '--diff-filter=U')), ...brought];

  const committed = new Set(splitAtNul(await repository.git(['ls-tree', '-r', '--name-only', '-z', 'HEAD'])));
  const discarding = {
    addedFilePaths: paths.filter((path) => !committed.has(path)),
    modifedFilePaths: paths.filter((path) => committed.has(path)),
  };
  await checkNoOtherFileIsLost(repository, discarding);
  const steps = gitActions.discardChanges(discarding);
  for (const step of steps) await runStep(repository, step);
};

/** Removes new files that came from the stash, since the stash couldn't be applied again if they existed. */
const removeRestoredFiles = async (repository: Repository, stash: string): Promise<void> => {
  const kept = await orUndefined(repository.git(['ls-tree', '-r', '--name-only', '-z', `${stash}^3`]));
  const filePaths = splitAtNul(kept ?? '');
  // Git may write files with other line breaks than it stores.
  const map = (text: string) => text.replaceAll('\r\n', '\n');
  const read = (source: Source) => mapTexts(repository, { sources: [source], filePaths, map });
  const [stashed, now] = await Promise.all([read(`${stash}^3`), read(workTree)]);
  const paths = filePaths.filter((path) => now.get(path) === stashed.get(path));
  if (paths.length > 0) await runCommand(repository, { args: ['clean', '--force', '-d'], paths });
};
