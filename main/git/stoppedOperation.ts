import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { StoppedOperation } from '../../common/git/records.ts';
import { findGitFolder } from './gitFolder.ts';
import { findObject, type Repository } from './repository.ts';

/** What each of them leaves in git's folder. A rebase also leaves what a cherry-pick does, so it comes first. */
const traces: readonly (readonly [file: string, StoppedOperation])[] = [
  ['rebase-merge', 'rebase'],
  // Patches that are applied lie in the folder of a rebase, with this file more.
  ['rebase-apply/applying', 'am'],
  ['rebase-apply', 'rebase'],
  ['MERGE_HEAD', 'merge'],
  ['CHERRY_PICK_HEAD', 'cherry-pick'],
  ['REVERT_HEAD', 'revert'],
];

/** Conflicts may also be there without one: applying a stash leaves them so. */
export const findStoppedOperation = async ({ folder }: Repository): Promise<StoppedOperation | null> => {
  const gitFolder = await findGitFolder(folder);
  const trace = traces.find(([file]) => existsSync(join(gitFolder, file)));
  return trace?.[1] ?? findWaiting(join(gitFolder, 'sequencer/todo'));
};

/** Of several commits that are picked or reverted at once, a commit in a terminal ends only the one that has stopped. */
const findWaiting = async (todo: string): Promise<StoppedOperation | null> => {
  const commands = await readFile(todo, 'utf8').catch(() => '');
  if (commands.startsWith('pick ')) return 'cherry-pick';
  return commands.startsWith('revert ') ? 'revert' : null;
};

/** The one that had stopped is committed: others wait, and nothing stands in the way of a commit of something else. */
export const isOnlyWaiting = async (repository: Repository): Promise<boolean> => {
  const operation = await findStoppedOperation(repository);
  if (operation !== 'cherry-pick' && operation !== 'revert') return false;
  return !(await findObject(repository, operation === 'revert' ? 'REVERT_HEAD' : 'CHERRY_PICK_HEAD'));
};

/**
 * Where the index has the two sides of a conflict. A rebase puts the person's commits on top of those of others, so git
 * calls the person "them" there.
 */
export const findConflictStages = async (
  repository: Repository,
): Promise<{ readonly local: '2' | '3'; readonly incoming: '2' | '3' }> =>
  (await findStoppedOperation(repository)) === 'rebase' ? { local: '3', incoming: '2' } : { local: '2', incoming: '3' };
