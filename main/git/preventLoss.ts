import { lstat, readdir } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { refuse } from '../../common/git/errorCodes.ts';
import type { StoppedOperation } from '../../common/git/records.ts';
import { getEmptyTree } from './comparisons.ts';
import { orUndefined, runCommand, splitAtNul, type Repository } from './repository.ts';
import { findStoppedOperation } from './stoppedOperation.ts';
import { listFoldersAbove } from '../../common/fileName.ts';

// Checks for what git would lose silently. Each of them throws before anything is done.

/**
 * Checks for commits that were made without a branch: after a switch to another commit, nothing would refer to them.
 */
export const checkNoCommitIsLost = async ({ git }: Repository): Promise<void> => {
  if ((await orUndefined(git(['symbolic-ref', '--quiet', 'HEAD']))) !== undefined) return;
  const count = Number(await git(['rev-list', '--count', 'HEAD', '--not', '--branches', '--remotes', '--tags', '--']));
  if (count === 0) return;
  throw refuse(`${count} commit(s) made here are on no branch, and would be lost. Please create a branch here first.`);
};

/**
 * Checks for an unfinished merge or another operation. After a switch to another branch, even a new one, git would
 * forget that the next commit is a merge.
 */
export const checkNoOperationHasStopped = async (repository: Repository): Promise<void> => {
  const operation = await findStoppedOperation(repository);
  if (operation) throw refuse(`${operationNames[operation]} is not finished. Please finish or undo it first.`);
};

/**
 * Checks for unsolved conflicts. Git would refuse to merge anything else, and the old conflicts would seem to be new
 * ones.
 */
export const checkNoConflictsExist = async (repository: Repository): Promise<void> => {
  await checkNoOperationHasStopped(repository);
  if ((await repository.git(['ls-files', '--unmerged'])) === '') return;
  throw refuse('Some files are still in conflict. Please solve these conflicts first.');
};

const operationNames: Readonly<Record<StoppedOperation, string>> = {
  merge: 'A merge',
  rebase: 'A rebase',
  'cherry-pick': 'A cherry-pick',
  revert: 'A revert',
  am: 'Applying patches',
};

interface Incoming {
  readonly reference: string;
  /** The folder for the merged files, if it isn't the root. */
  readonly subtreeFolderPath?: string | undefined;
}

/** Checks that a merge wouldn't overwrite ignored files. */
export const checkNoIgnoredFileIsLost = async (
  repository: Repository,
  { reference, subtreeFolderPath = '' }: Incoming,
): Promise<void> => {
  const { folder, git } = repository;
  const origin = (await orUndefined(git(['merge-base', 'HEAD', reference]))) ?? (await getEmptyTree(repository));
  const options = ['--name-only', '--no-renames', '--diff-filter=A', '-z'];
  const added = splitAtNul(await git(['diff', ...options, origin, reference, '--'])).map((path) =>
    posix.join(subtreeFolderPath, path),
  );
  const kinds = await Promise.all(added.map((path) => findKind(join(folder, path))));
  const paths = added.filter((_, index) => kinds[index]);
  if (paths.length === 0) return;
  const args = ['ls-files', '--others', '--ignored', '--exclude-standard', '-z'];
  const [ignored] = splitAtNul(await runCommand(repository, { args, paths }));
  if (ignored === undefined) return;
  throw refuse(`"${ignored}" is ignored here, and would be overwritten. Please move or rename it first.`);
};

interface NewInStash {
  /** The new files of the stash that git has never known, which it keeps apart. */
  readonly untracked: readonly string[];
  /** New files that are here already, exactly as in the stash. */
  readonly same: readonly string[];
}

/**
 * Checks that a stash can be applied, and returns its new files. Git would restore these before it refuses the others,
 * and then they would be in the way of the next try.
 */
export const checkStashIsApplicable = async (repository: Repository, stash: string): Promise<NewInStash> => {
  const { folder, git } = repository;
  const list = async (...args: readonly string[]) => splitAtNul(await git([...args, '-z']));
  const [untracked, changed, created, unstaged, different] = await Promise.all([
    list('ls-tree', '-r', '--name-only', `${stash}^3`).catch((): readonly string[] => []),
    list('diff', '--name-only', '--no-renames', `${stash}^1`, stash),
    list('diff', '--name-only', '--no-renames', '--diff-filter=A', `${stash}^1`, stash),
    list('diff', '--name-only', '--no-renames'),
    list('diff', '--name-only', '--no-renames', '--cached', stash),
  ]);
  const tracked = new Set(created.length > 0 ? await list('ls-files') : []);
  const added = [...untracked, ...created.filter((path) => !tracked.has(path))];
  const kinds = await Promise.all(added.map((path) => findKind(join(folder, path))));
  const present = added.filter((_, index) => kinds[index]);
  const isSame = async (path: string): Promise<boolean> => {
    const source = untracked.includes(path) ? `${stash}^3` : stash;
    const hashes = [git(['rev-parse', `${source}:${path}`]), git(['hash-object', '--', path])].map(orUndefined);
    const [stored, own] = await Promise.all(hashes);
    return own !== undefined && own === stored;
  };
  for (const path of present) {
    if (await isSame(path)) continue;
    throw refuse(`"${path}" is new in the stash, and there is one here already. Please move or rename it first.`);
  }
  const inTheWay = changed.filter((path) => unstaged.includes(path) && different.includes(path));
  if (inTheWay.length === 0) return { untracked, same: present };
  // In git's own words, which the window explains.
  const files = inTheWay.map((path) => `\t${path}`).join('\n');
  throw new Error(`Your local changes to the following files would be overwritten by merge:\n${files}`);
};

interface Discarding {
  readonly addedFilePaths?: readonly string[] | undefined;
  readonly modifedFilePaths?: readonly string[] | undefined;
}

/**
 * Checks that discarding changes removes no other files. To restore a file, git removes what has replaced it: a folder
 * of the same name, or a file with the name of its folder.
 */
export const checkNoOtherFileIsLost = async (repository: Repository, discarding: Discarding): Promise<void> => {
  const { addedFilePaths = [], modifedFilePaths = [] } = discarding;
  const named = new Set([...addedFilePaths, ...modifedFilePaths]);
  await checkFolders(repository, named);
  await checkFilesAbove(repository, { named, restored: modifedFilePaths });
};

const checkFolders = async ({ folder, git }: Repository, named: ReadonlySet<string>): Promise<void> => {
  const paths = [...named];
  const kinds = await Promise.all(paths.map((path) => findKind(join(folder, path))));
  const places = new Set(paths.map((path) => join(folder, path)));
  for (const path of paths.filter((_, index) => kinds[index] === 'folder')) {
    const wasFile = (await orUndefined(git(['cat-file', '-t', `HEAD:${path}`]))) === 'blob';
    if (!wasFile && (await findKind(join(folder, path, '.git')))) {
      throw refuse(`"${path}" is a repository of its own. Please open it to discard what has changed there.`);
    }
    const entries = await readdir(join(folder, path), { recursive: true, withFileTypes: true });
    if (entries.every((entry) => entry.isDirectory() || places.has(join(entry.parentPath, entry.name)))) continue;
    throw refuse(`"${path}" is a folder now, and files in it would be lost. Please move or discard them first.`);
  }
};

const checkFilesAbove = async (
  { folder }: Repository,
  { named, restored }: { readonly named: ReadonlySet<string>; readonly restored: readonly string[] },
): Promise<void> => {
  for (const path of new Set(restored.flatMap(listFoldersAbove))) {
    if (named.has(path) || (await findKind(join(folder, path))) !== 'file') continue;
    throw refuse(`"${path}" is a file now, and would be lost. Please move or discard it first.`);
  }
};

/** Returns the kind of an entry. For git, a link is a file, wherever it leads. */
const findKind = (path: string): Promise<'folder' | 'file' | undefined> =>
  lstat(path).then(
    (entry) => (entry.isDirectory() ? 'folder' : 'file'),
    () => undefined,
  );
