import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import { succeeds } from '../../common/succeeds.ts';
import { createTemporaryFolder } from '../files/temporaryFolder.ts';
import { findObject, runCommand, splitAtNul, type Repository, type RunOptions } from './repository.ts';

/**
 * Runs the work with a temporary index, for commits and stashes of some files that must not include other staged ones.
 * `base` is the commit from which the index was filled.
 */
export const withEmptyStage = async <Result>(
  repository: Repository,
  work: (options: RunOptions, base: string | undefined) => Promise<Result>,
): Promise<Result> => {
  const base = await findObject(repository, 'HEAD');
  const folder = createTemporaryFolder('git-index');
  const environment = { GIT_INDEX_FILE: join(folder.get(), 'index') };
  try {
    // Before the first commit there is nothing to read. Stashing then explains that a commit is missing.
    if (base) await repository.git(['read-tree', base], { environment });
    return await work({ environment }, base);
  } finally {
    folder.remove();
  }
};

/**
 * Stages files. Those that are missing both in the folder and in the index are left out, since "git add" doesn't know
 * them.
 */
export const stageFiles = async (repository: Repository, filePaths: readonly string[]): Promise<void | 'empty'> => {
  const isThere = await Promise.all(filePaths.map((path) => succeeds(lstat(join(repository.folder, path)))));
  const gone = filePaths.filter((_, index) => !isThere[index]);
  const listed = gone.length === 0 ? '' : await runCommand(repository, { args: ['ls-files', '-z'], paths: gone });
  const known = new Set(splitAtNul(listed));
  const paths = filePaths.filter((path, index) => isThere[index] || known.has(path));
  // Without any paths, git would add all files.
  if (paths.length === 0) return 'empty';
  await runCommand(repository, { args: ['add'], paths });
  return undefined;
};
