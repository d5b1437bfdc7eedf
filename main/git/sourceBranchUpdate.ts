import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { createGitError, refuse } from '../../common/git/errorCodes.ts';
import type { ChainAnswer, GitStepLabel } from '../../common/git/records.ts';
import { toBranchReference, toRemoteReference } from '../../common/git/references.ts';
import { splitRemoteBranch } from '../../common/git/remoteAddress.ts';
import { performActionChain, type ChainStep } from './actionChain.ts';
import { runMerge } from './actions.ts';
import { getDiffCommitCount } from './commits.ts';
import { fetchRemotes, getRemotes } from './remotes.ts';
import { findObject, openRepository, orUndefined, type Repository } from './repository.ts';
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
  /** The last commit of the source branch when the update began. */
  readonly sourceCommit: string;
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
  let sourceCommit = '';
  const stamp = new Date().toISOString().replaceAll(/\D/g, '').slice(0, 14);
  const place = {
    ...branches,
    repository,
    worktreeFolder: await mkdtemp(join(tmpdir(), `${basename(repository.folder)}-`)),
    temporaryBranch: `tmp-${stamp}`,
  };
  const getUpdate = (): PendingUpdate => ({ ...place, sourceCommit });
  const answer = await performActionChain(repository.folder, [
    { label: label('FETCH'), run: () => fetchRemotes(repository) },
    {
      label: label('CHECKOUT_SOURCE_BRANCH'),
      run: async () => {
        await addWorktree(getUpdate());
        sourceCommit = (await findObject(repository, toBranchReference(place.temporaryBranch))) ?? '';
      },
    },
    { label: label('MERGE_CHANGES'), run: () => mergeIntoUpdate(getUpdate(), branches.targetBranch) },
  ]);
  const update = getUpdate();
  if (!answer.error || answer.mergeConflicts || answer.refusedMessage !== undefined) return { answer, update };
  await removeUpdate(update);
  return { answer };
};

const addWorktree = async (update: PendingUpdate): Promise<void> => {
  const { repository, worktreeFolder, temporaryBranch, sourceBranch } = update;
  const source = toRemoteReference(sourceBranch);
  await repository.git(['worktree', 'add', '--no-track', '-b', temporaryBranch, worktreeFolder, source]);
};

const mergeIntoUpdate = (update: PendingUpdate, branch: string): ReturnType<ChainStep['run']> => {
  const message = `Merge remote-tracking branch '${branch}' into ${update.sourceBranch}`;
  const command = { args: ['merge', '--commit', `--message=${message}`, toRemoteReference(branch)] };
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
    { label: label('MERGE_CHANGES'), run: () => commitDecisions(update) },
    { label: label('PUSH'), run: () => pushToSource(update) },
    { label: label('DELETE_TEMPORARY_WORKTREE'), run: () => removeWorktree(update) },
    { label: label('DELETE_TEMPORARY_BRANCH'), run: () => removeBranch(update) },
  ]);
  return {
    ...answer,
    isSourceBranchOutOfDate: !!answer.error || (await isSourceBranchOutOfDate(update.repository, update)),
  };
};

const commitDecisions = async (update: PendingUpdate): Promise<void> => {
  const { git } = inWorktree(update);
  const { mergeConflicts, isMergeInProgress } = await getConflicts(inWorktree(update));
  if (!isMergeInProgress) {
    // After a push that has failed, the person may have decided otherwise.
    if ((await git(['diff', '--cached', '--name-only'])) !== '') await git(['commit', '--amend', '--no-edit']);
    return;
  }
  const data = { mergeConflicts, isMergeInProgress };
  throw createGitError('mergeConflictsPresent', `${mergeConflicts.length} file(s) still have conflicts.`, { data });
};

const pushToSource = async (update: PendingUpdate): Promise<void> => {
  const names = (await getRemotes(update.repository)).map(({ name }) => name);
  const { remoteName, name } = splitRemoteBranch(update.sourceBranch, names) ?? {
    remoteName: 'origin',
    name: update.sourceBranch,
  };
  const push = () => inWorktree(update).git(['push', '--progress', remoteName, `HEAD:${toBranchReference(name)}`]);
  try {
    await push();
  } catch (error) {
    if (!/\[rejected\].*\((?:fetch first|non-fast-forward)\)/.test((error as Error).message)) throw error;
    await joinNewCommits(update);
    await push();
  }
};

/** Also ends a merge that has stopped since. */
export const returnToCommit = async (update: PendingUpdate, commit: string): Promise<void> => {
  await inWorktree(update).git(['reset', '--hard', commit]);
};

/** Somebody has pushed to the source branch since the update began, and their work belongs to it, too. */
const joinNewCommits = async (update: PendingUpdate): Promise<void> => {
  const { repository, sourceBranch, sourceCommit } = update;
  await fetchRemotes(repository);
  const source = toRemoteReference(sourceBranch);
  // A merge would bring back what they have taken out of the branch.
  if ((await orUndefined(repository.git(['merge-base', '--is-ancestor', sourceCommit, source]))) === undefined) {
    throw refuse(`Somebody has rewritten ${sourceBranch} since this update began. Please close it, and begin again.`);
  }
  const result = await mergeIntoUpdate(update, sourceBranch);
  if (typeof result !== 'object' || !result.conflicts) return;
  const message = `Your decisions are kept. ${sourceBranch} has new commits meanwhile, and some of their changes meet yours.`;
  throw createGitError('mergeConflictsOnPull', message, { data: result.conflicts });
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
