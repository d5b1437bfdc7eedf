import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import type { Repository } from './repository.ts';

/** Its folders tell: the reference "REBASE_HEAD" may outlive it. */
export const isRebasing = async ({ folder, git }: Repository): Promise<boolean> => {
  const places = await git(['rev-parse', '--git-path', 'rebase-merge', '--git-path', 'rebase-apply']);
  return places
    .trim()
    .split('\n')
    .some((path) => existsSync(resolve(folder, path)));
};

/**
 * Where the index has the two sides of a conflict. A rebase puts the person's commits on top of those of others, so git
 * calls the person "them" there.
 */
export const findConflictStages = async (
  repository: Repository,
): Promise<{ readonly local: '2' | '3'; readonly incoming: '2' | '3' }> =>
  (await isRebasing(repository)) ? { local: '3', incoming: '2' } : { local: '2', incoming: '3' };
