import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { createGitError } from '../../common/git/errorCodes.ts';
import type { ChainAnswer, GitStepLabel } from '../../common/git/records.ts';
import { toBranchReference, toRemoteReference } from '../../common/git/references.ts';
import { splitRemoteBranch } from '../../common/git/remoteAddress.ts';
import { performActionChain, type ChainStep } from './actionChain.ts';
import { runMerge } from './actions.ts';
import { getDiffCommitCount } from './commits.ts';
import { fetchRemotes, getRemotes } from './remotes.ts';
import { openRepository, orUndefined, type Repository } from './repository.ts';
import { getConflicts } from './status.ts';

interface Branches {
  /** The name of the branch with its remote: "origin/feature". */
  readonly sourceBranch: string;
  readonly targetBranch: string;
}

/** A merge in a temporary folder that isn't pushed yet. */
export interface PendingUpdate extends Branches {
  readonly repository: Repository;
  readonly worktreeFolder: string;
  readonly temporaryBranch: string;
}

const label = (name: string): GitStepLabel => `GIT_CONTEXT_ACTIONS_COMMANDS_${name}`;

export const isSourceBranchOutOfDate = async (
  repository: Repository,
  { sourceBranch, targetBranch }: Branches,
): Promise<boolean> =>
  (await getDiffCommitCount(repository, {
    from: toRemoteReference(sourceBranch),
    to: toRemoteReference(targetBranch),
  })) > 0;

/**
 * Merges the target branch into the source branch in a temporary folder. If there are conflicts or a refused message,
 * the update is returned, too, so that the person can continue there. After any other failure, it is removed.
 */
export const updateSourceBranch = async (
  repository: Repository,
  branches: Branches,
): Promise<{ readonly answer: ChainAnswer; readonly update?: PendingUpdate }> => {
  const stamp = new Date().toISOString().replaceAll(/\D/g, '').slice(0, 14);
  const update: PendingUpdate = {
    ...branches,
    repository,
    worktreeFolder: await mkdtemp(join(tmpdir(), `${basename(repository.folder)}-`)),
    temporaryBranch: `tmp-${stamp}`,
  };
  const answer = await performActionChain(repository.folder, [
    { label: label('FETCH'), run: () => fetchRemotes(repository) },
    { label: label('CHECKOUT_SOURCE_BRANCH'), run: () => addWorktree(update) },
    { label: label('MERGE_CHANGES'), run: () => mergeTarget(update) },
  ]);
  if (!answer.error || answer.mergeConflicts || answer.refusedMessage !== undefined) return { answer, update };
  await removeUpdate(update);
  return { answer };
};

const addWorktree = async (update: PendingUpdate): Promise<void> => {
  const { repository, worktreeFolder, temporaryBranch, sourceBranch } = update;
  const source = toRemoteReference(sourceBranch);
  await repository.git(['worktree', 'add', '--no-track', '-b', temporaryBranch, worktreeFolder, source]);
};

const mergeTarget = (update: PendingUpdate): ReturnType<ChainStep['run']> => {
  const message = `Merge remote-tracking branch '${update.targetBranch}' into ${update.sourceBranch}`;
  const command = { args: ['merge', '--commit', `--message=${message}`, toRemoteReference(update.targetBranch)] };
  return runMerge(inWorktree(update), { label: label('MERGE_CHANGES'), commands: [command] });
};

const inWorktree = ({ repository, worktreeFolder }: PendingUpdate): Repository =>
  openRepository(worktreeFolder, repository.access);

/** The steps of the update itself are listed again: for the person, it is one operation. */
export const pushTemporaryBranch = async (
  update: PendingUpdate,
): Promise<ChainAnswer & { readonly isSourceBranchOutOfDate: boolean }> => {
  const done = async () => {};
  const answer = await performActionChain(update.repository.folder, [
    { label: label('FETCH'), run: done },
    { label: label('CHECKOUT_SOURCE_BRANCH'), run: done },
    { label: label('MERGE_CHANGES'), run: () => checkIsMerged(update) },
    { label: label('PUSH'), run: () => pushToSource(update) },
    { label: label('DELETE_TEMPORARY_WORKTREE'), run: () => removeWorktree(update) },
    { label: label('DELETE_TEMPORARY_BRANCH'), run: () => removeBranch(update) },
  ]);
  return {
    ...answer,
    isSourceBranchOutOfDate: !!answer.error || (await isSourceBranchOutOfDate(update.repository, update)),
  };
};

const checkIsMerged = async (update: PendingUpdate): Promise<void> => {
  const { mergeConflicts, isMergeInProgress } = await getConflicts(inWorktree(update));
  if (!isMergeInProgress) return;
  const data = { mergeConflicts, isMergeInProgress };
  throw createGitError('mergeConflictsPresent', `${mergeConflicts.length} file(s) still have conflicts.`, { data });
};

const pushToSource = async (update: PendingUpdate): Promise<void> => {
  const names = (await getRemotes(update.repository)).map(({ name }) => name);
  const { remoteName, name } = splitRemoteBranch(update.sourceBranch, names) ?? {
    remoteName: 'origin',
    name: update.sourceBranch,
  };
  await inWorktree(update).git(['push', '--progress', remoteName, `HEAD:${toBranchReference(name)}`]);
};

/** Removes the temporary folder and branch. This also happens when the window or the repository is closed. */
export const removeUpdate = async (update: PendingUpdate): Promise<void> => {
  await removeWorktree(update);
  await removeBranch(update);
};

const removeWorktree = async ({ repository, worktreeFolder }: PendingUpdate): Promise<void> => {
  await rm(worktreeFolder, { recursive: true, force: true, maxRetries: 5 });
  await openRepository(repository.folder).git(['worktree', 'prune']);
};

const removeBranch = async ({ repository, temporaryBranch }: PendingUpdate): Promise<void> => {
  await orUndefined(openRepository(repository.folder).git(['branch', '--delete', '--force', temporaryBranch]));
};
