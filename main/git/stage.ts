import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import { succeeds } from '../../common/succeeds.ts';
import { createTemporaryFolder } from '../files/temporaryFolder.ts';
import { findObject, runCommand, splitAtNul, type Repository, type RunOptions } from './repository.ts';

/**
 * For commits and stashes of some files: other files that are staged would go along. `base` is the commit that this stage
 * was filled from.
 */
export const withEmptyStage = async <Result>(
  repository: Repository,
  work: (options: RunOptions, base: string | undefined) => Promise<Result>,
): Promise<Result> => {
  const base = await findObject(repository, 'HEAD');
  const folder = createTemporaryFolder('git-index');
  const environment = { GIT_INDEX_FILE: join(folder.get(), 'index') };
  try {
    // Before the first commit, stashing itself says what is missing.
    if (base) await repository.git(['read-tree', base], { environment });
    return await work({ environment }, base);
  } finally {
    folder.remove();
  }
};

/** A file that is gone from the folder and from the index is staged already, and unknown to "git add". */
export const stageFiles = async (repository: Repository, filePaths: readonly string[]): Promise<void | 'empty'> => {
  const isThere = await Promise.all(filePaths.map((path) => succeeds(lstat(join(repository.folder, path)))));
  const gone = filePaths.filter((_, index) => !isThere[index]);
  const listed = gone.length === 0 ? '' : await runCommand(repository, { args: ['ls-files', '-z'], paths: gone });
  const known = new Set(splitAtNul(listed));
  const paths = filePaths.filter((path, index) => isThere[index] || known.has(path));
  // Without any, git would take all that there are.
  if (paths.length === 0) return 'empty';
  await runCommand(repository, { args: ['add'], paths });
  return undefined;
};
