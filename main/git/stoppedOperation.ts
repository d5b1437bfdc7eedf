import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { StoppedOperation } from '../../common/git/records.ts';
import { findGitFolder } from './gitFolder.ts';
import { findObject, type Repository } from './repository.ts';

/** The files that show which operation has stopped. A rebase also creates that of a cherry-pick, so it comes first. */
const traces: readonly (readonly [file: string, StoppedOperation])[] = [
  ['rebase-merge', 'rebase'],
  // When patches are applied, git uses the folder of a rebase and adds this file.
  ['rebase-apply/applying', 'am'],
  ['rebase-apply', 'rebase'],
  ['MERGE_HEAD', 'merge'],
  ['CHERRY_PICK_HEAD', 'cherry-pick'],
  ['REVERT_HEAD', 'revert'],
];

/** Finds the operation that has stopped. Conflicts can also exist without one, after a stash was applied. */
export const findStoppedOperation = async ({
  folder,
}: Pick<Repository, 'folder'>): Promise<StoppedOperation | null> => {
  const gitFolder = await findGitFolder(folder);
  const trace = traces.find(([file]) => existsSync(join(gitFolder, file)));
  return trace?.[1] ?? findWaiting(join(gitFolder, 'sequencer/todo'));
};

/** Finds remaining commits when several are picked or reverted. A commit in a terminal only ends the current one. */
const findWaiting = async (todo: string): Promise<StoppedOperation | null> => {
  const commands = await readFile(todo, 'utf8').catch(() => '');
  if (commands.startsWith('pick ')) return 'cherry-pick';
  return commands.startsWith('revert ') ? 'revert' : null;
};

/**
 * Whether an operation only has remaining commits, while the one that had stopped is committed. Other changes can then
 * be committed, too.
 */
export const isOnlyWaiting = async (repository: Repository): Promise<boolean> => {
  const operation = await findStoppedOperation(repository);
  if (operation !== 'cherry-pick' && operation !== 'revert') return false;
  return !(await findObject(repository, operation === 'revert' ? 'REVERT_HEAD' : 'CHERRY_PICK_HEAD'));
};

/**
 * Returns the numbers of both sides in the index. A rebase adds the person's commits to those of others, so the
 * person's side is "theirs" there.
 */
export const findConflictStages = async (
  repository: Repository,
): Promise<{ readonly local: '2' | '3'; readonly incoming: '2' | '3' }> =>
  (await findStoppedOperation(repository)) === 'rebase' ? { local: '3', incoming: '2' } : { local: '2', incoming: '3' };
