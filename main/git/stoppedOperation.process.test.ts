/*
 * Stops rebases, cherry-picks and merges at conflicts, partly with git directly as in a terminal,
 * and then ends, continues or undoes them by request. Most tests start from `createMeeting`, whose
 * branches disagree about two files. What counts afterwards is the log, the status and the text in
 * the folder, since an operation may stop again at its next commit.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';

const { request } = openGitWindow();

/** The branch "feature" has two commits that meet those of "main", and both change the same line. */
const createMeeting = () => {
  // Each file is a single line, so two different changes to it can't be merged. Replaying
  // "feature" stops once for each of its commits, first at "shop.json" and then at "types.json",
  // while a merge meets both conflicts at once. Neither branch touches "notes.txt", which is free
  // for unrelated changes.
  const shop = createTestRepository({ files: { 'shop.json': '1', 'types.json': '1', 'notes.txt': '1' } });
  shop.git('checkout', '--quiet', '-b', 'feature');
  shop.commit('My shop', { 'shop.json': 'mine' });
  shop.commit('My types', { 'types.json': 'mine' });
  shop.git('checkout', '--quiet', 'main');
  shop.commit('Theirs', { 'shop.json': 'theirs', 'types.json': 'theirs' });
  return shop;
};

test('a rebase of a terminal is told, can be undone, and goes on from conflict to conflict', async () => {
  using shop = createMeeting();
  const repositoryFolderPath = shop.folder;
  // Kept from before the rebase, which moves "feature" to new commits.
  const tip = shop.git('rev-parse', 'feature');
  // Git ends with a failing status when it stops at a conflict, and the helper throws then.
  const rebase = () => expect(() => shop.git('rebase', 'main', 'feature')).toThrow();
  const resolve = (mergeType: 'keepLocalChanges' | 'undoOperation') =>
    request('git:resolveConflicts', { repositoryFolderPath, mergeType });
  rebase();
  expect(await request('git:status', { repositoryFolderPath })).toMatchObject({
    stoppedOperation: 'rebase',
    mergeConflicts: [{ filePath: 'shop.json' }],
  });
  const conflict = { repositoryFolderPath, compareType: 'conflicts', filePath: 'shop.json' } as const;
  // While rebasing, git has "main" checked out and counts the replayed commit as the other side.
  // The answer turns this round: `current` is the text of the person's own branch.
  expect(await request('git:getRepositoryFileVersions', conflict)).toMatchObject({
    current: 'mine',
    incoming: 'theirs',
  });

  shop.write({ 'notes.txt': 'since then' });
  await resolve('undoOperation');
  expect(shop.git('rev-parse', 'HEAD')).toBe(tip);
  // Undoing returns to the branch, not just to its commit, and leaves the change made in the
  // meantime unstaged in the folder.
  expect(shop.git('status', '--short', '--branch')).toBe('## feature\n M notes.txt');
  expect(shop.read('notes.txt')).toBe('since then');
  // Git refuses to begin a rebase while tracked files have uncommitted changes.
  shop.git('checkout', 'notes.txt');

  rebase();
  // Settling the first conflict also continues the rebase, which stops again at the second commit.
  // That is reported as conflicts and not as an error.
  const next = await resolve('keepLocalChanges');
  expect(next).toMatchObject({ mergeConflicts: [{ filePath: 'types.json' }], isMergeInProgress: true });
  expect(next.error).toBeUndefined();
  expect((await resolve('keepLocalChanges')).error).toBeUndefined();
  expect(shop.git('log', '--format=%s', 'feature').split('\n')).toEqual(['My types', 'My shop', 'Theirs', 'First']);
  expect([shop.read('shop.json'), shop.git('status', '--short', '--branch')]).toEqual(['mine', '## feature']);
});

test('a commit ends whatever has stopped, and a side that leaves nothing of it passes it over', async () => {
  using shop = createMeeting();
  const repositoryFolderPath = shop.folder;
  const pick = () => expect(() => shop.git('cherry-pick', 'feature~1')).toThrow();
  pick();
  // The local side of a pick is "main". Keeping its text leaves the picked commit without any
  // change, so it is skipped: the log below has only one "My shop", from the second pick.
  await request('git:resolveConflicts', { repositoryFolderPath, mergeType: 'keepLocalChanges' });
  expect(shop.git('status', '--short', '--branch')).toBe('## main');

  pick();
  shop.write({ 'shop.json': 'both' });
  // With an empty message, the commit takes that of the picked one, "My shop".
  const words = { filePaths: ['shop.json'], commitMessage: '', isMergeCommit: true };
  expect((await request('git:commitFiles', { repositoryFolderPath, ...words })).error).toBeUndefined();
  expect(shop.git('log', '--format=%s').split('\n')).toEqual(['My shop', 'Theirs', 'First']);
  const { stoppedOperation } = await request('git:status', { repositoryFolderPath });
  expect(stoppedOperation).toBeNull();
});

test('of several commits that are picked, a message that a hook refuses is changed, and the others follow', async () => {
  using shop = createMeeting();
  const repositoryFolderPath = shop.folder;
  shop.git('checkout', '--quiet', 'feature');
  shop.commit('My notes', { 'notes.txt': 'mine' });
  shop.git('checkout', '--quiet', 'main');
  const hook = join(shop.folder, '.git/hooks/commit-msg');
  // Git passes the hook the path of a file with the message, and a failing status refuses the
  // commit. The mode matters, as git ignores hooks that aren't executable.
  writeFileSync(hook, '#!/bin/sh\ngrep "#12" "$1" || exit 1\n', { mode: 0o755 });
  // Picks "My shop" and "My notes" but not "My types" between them. Only the first meets a change
  // of "main".
  expect(() => shop.git('cherry-pick', 'feature~2', 'feature')).toThrow();
  shop.write({ 'shop.json': 'both' });
  const end = (commitMessage?: string) =>
    request('git:resolveConflicts', { repositoryFolderPath, mergeType: 'markAsResolved', commitMessage });
  // The refused message comes back so that it can be changed. The pick stays stopped, and the next
  // call can try again with another message.
  expect(await end()).toMatchObject({ error: { code: 'commitMessageRefused' }, refusedMessage: 'My shop' });
  expect((await end('#12 My shop')).error).toBeUndefined();
  expect(shop.git('log', '--format=%s').split('\n')).toEqual(['My notes', '#12 My shop', 'Theirs', 'First']);
});

test('of several commits that are picked, the others wait after a commit in a terminal, and follow', async () => {
  using shop = createMeeting();
  const repositoryFolderPath = shop.folder;
  expect(() => shop.git('cherry-pick', 'feature~1', 'feature')).toThrow();
  // This commit takes the place of "My shop" and ends its conflict, but "My types" is still
  // waiting. So the status names a cherry-pick without any conflicts.
  shop.commit('In a terminal', { 'shop.json': 'both' });
  const status = () => request('git:status', { repositoryFolderPath });
  expect(await status()).toMatchObject({ stoppedOperation: 'cherry-pick', mergeConflicts: [] });
  shop.write({ 'notes.txt': 'mine' });
  const words = { filePaths: ['notes.txt'], commitMessage: 'Notes', isMergeCommit: true };
  expect((await request('git:commitFiles', { repositoryFolderPath, ...words })).error).toBeUndefined();

  const resolve = (mergeType: 'markAsResolved' | 'keepIncomingChanges') =>
    request('git:resolveConflicts', { repositoryFolderPath, mergeType });
  // Nothing is left to resolve here, so this only continues with "My types", which then meets the
  // change of "main".
  expect(await resolve('markAsResolved')).toMatchObject({ mergeConflicts: [{ filePath: 'types.json' }] });
  expect((await resolve('keepIncomingChanges')).error).toBeUndefined();
  const subjects = shop.git('log', '--format=%s').split('\n');
  expect(subjects).toEqual(['My types', 'Notes', 'In a terminal', 'Theirs', 'First']);
  expect((await status()).stoppedOperation).toBeNull();
});

test('no branch is left or begun while a merge waits for its commit', async () => {
  using shop = createMeeting();
  const repositoryFolderPath = shop.folder;
  await request('git:mergeBranch', { repositoryFolderPath, sourceBranch: 'feature' });
  // The text of "main" is staged for both files, so the index has no conflicts and equals the last
  // commit. Only the waiting merge can be the reason for the refusal below.
  shop.write({ 'shop.json': 'theirs', 'types.json': 'theirs' });
  shop.git('add', '--all');
  for (const branch of [{ branchName: 'feature' }, { branchName: 'new', createBranch: true }]) {
    await expect(request('git:checkoutBranch', { repositoryFolderPath, ...branch })).rejects.toThrow(
      'A merge is not finished',
    );
  }
  await request('git:resolveConflicts', { repositoryFolderPath, mergeType: 'markAsResolved' });
  // Unlike a picked commit without changes, a merge that changes no file is still committed, since
  // it records the second parent.
  expect(shop.git('log', '-1', '--format=%s')).toBe("Merge branch 'feature'");
});

test('undoing a merge keeps what was staged beside it', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1', 'notes.txt': '1', 'clean.json': '1' } });
  const repositoryFolderPath = shop.folder;
  shop.git('checkout', '--quiet', '-b', 'other');
  // Three ways a merge can touch a file: "shop.json" conflicts, "clean.json" is changed on this
  // side alone, and "added.json" is new.
  shop.commit('Theirs', { 'shop.json': 'theirs', 'clean.json': 'theirs', 'added.json': 'theirs' });
  shop.git('checkout', '--quiet', 'main');
  shop.commit('Mine', { 'shop.json': 'mine' });
  await request('git:mergeBranch', { repositoryFolderPath, sourceBranch: 'other' });
  shop.write({ 'shop.json': 'solved', 'notes.txt': 'mine', 'new.json': 'mine' });
  shop.git('add', '--all');

  await request('git:resolveConflicts', { repositoryFolderPath, mergeType: 'undoOperation' });
  // The person's files keep their text but are no longer staged. "clean.json" and "added.json"
  // aren't listed, so nothing of the merge remains.
  expect(shop.git('status', '--short').split('\n')).toEqual([' M notes.txt', '?? new.json']);
  expect(shop.read('shop.json')).toBe('mine');
});

test('what git solves as the person has solved it before is told as a conflict, and only has to be confirmed', async () => {
  using shop = createMeeting();
  const repositoryFolderPath = shop.folder;
  shop.git('config', 'rerere.enabled', 'true');
  // Git then also stages what it solves from memory, so the index alone no longer shows that there
  // was a conflict.
  shop.git('config', 'rerere.autoUpdate', 'true');
  const tip = shop.git('rev-parse', 'feature');
  const rebase = () => expect(() => shop.git('rebase', 'main', 'feature')).toThrow();
  const resolve = (mergeType: 'keepLocalChanges' | 'markAsResolved') =>
    request('git:resolveConflicts', { repositoryFolderPath, mergeType });
  rebase();
  await resolve('keepLocalChanges');
  await resolve('keepLocalChanges');
  // Puts "feature" back on its old commits, so that the second rebase meets the conflicts whose
  // solutions git has just recorded.
  shop.git('reset', '--quiet', '--hard', tip);

  rebase();
  expect(await resolve('markAsResolved')).toMatchObject({ mergeConflicts: [{ filePath: 'types.json' }] });
  expect((await resolve('markAsResolved')).error).toBeUndefined();
  expect(shop.git('log', '--format=%s', 'feature').split('\n')).toEqual(['My types', 'My shop', 'Theirs', 'First']);

  shop.git('checkout', '--quiet', 'main');
  // Git doesn't move a branch by force while it is checked out, hence the change to "main" before.
  shop.git('branch', '--force', 'feature', tip);
  const merge = await request('git:mergeBranch', { repositoryFolderPath, sourceBranch: 'feature' });
  expect(merge.mergeConflicts).toMatchObject([{ filePath: 'shop.json' }, { filePath: 'types.json' }]);
  expect((await resolve('markAsResolved')).error).toBeUndefined();
  // On "main" the local text would be "theirs". That "mine" is there shows that the remembered
  // solution was confirmed.
  expect([shop.read('shop.json'), shop.git('status', '--short', '--branch')]).toEqual(['mine', '## main']);
});
