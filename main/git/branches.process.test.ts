/*
 * Runs the requests for branches, merges, tags, stashes and commits against temporary repositories
 * that are built to mislead git: names shared by a branch, a tag and a file, names that look like
 * options, a hook that fails. Each test prepares its state with plain git commands, sends requests
 * through the one shared window, and then checks the answer or the files and references. The
 * misleading twin usually stands at an older commit than the right one, so a mix-up shows as a
 * missing commit or old content rather than as an error.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';

const { request } = openGitWindow();

test('a branch is merged, not the tag that has its name', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1' } });
  // The tag stays at the first commit while the branch moves on. Git prefers tags when a short
  // name is ambiguous, so merging "v1" unqualified would find nothing new and leave "1" in the
  // file.
  shop.git('tag', 'v1');
  shop.git('checkout', '--quiet', '-b', 'v1');
  shop.commit('On the branch', { 'shop.json': '2' });
  shop.git('checkout', '--quiet', 'main');
  await request('git:mergeBranch', { repositoryFolderPath: shop.folder, sourceBranch: 'v1' });
  expect(shop.read('shop.json')).toBe('2');
});

test('a pull takes the branch of the remote, not what else has its name', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'shop.json': '1' } });
  using ann = createTestRepository({ cloneOf: remote.folder });
  using bob = createTestRepository({ cloneOf: remote.folder, author: 'Bob' });
  bob.commit('Of Bob', { 'shop.json': '2' });
  bob.git('push', '--quiet');
  // Both decoys stand at Ann's old commit, and git looks among tags and local branches before
  // remote ones. Taking either would pull nothing.
  ann.git('tag', 'origin/main');
  ann.git('branch', 'origin/main');
  const repositoryFolderPath = ann.folder;
  await request('git:fetch', { repositoryFolderPath });
  const range = { from: 'refs/heads/main', to: 'refs/remotes/origin/main' };
  expect(await request('git:getCommitDetails', { repositoryFolderPath, ...range })).toHaveLength(1);
  const pulled = await request('git:pullCommits', { repositoryFolderPath, sourceBranch: 'origin/main' });
  expect([pulled.error, ann.read('shop.json')]).toEqual([undefined, '2']);
});

test('branches, tags and files may have the names that git uses itself', async () => {
  // The files bear the names too, because git may read a bare argument as either a revision or a
  // path.
  using shop = createTestRepository({ files: { 'shop.json': '1', HEAD: '1', 'main/a.json': '1', stash: '1' } });
  const repositoryFolderPath = shop.folder;
  const hash = shop.git('rev-parse', 'HEAD');
  const names = ['HEAD', 'stash', 'main', hash.slice(0, 7), hash];
  // These are written with update-ref, since git's branch command refuses a name such as "HEAD".
  for (const name of names) shop.git('update-ref', `refs/tags/${name}`, hash);
  for (const name of names) shop.git('update-ref', `refs/heads/${name}`, hash);
  for (const branchName of names) {
    await request('git:checkoutBranch', { repositoryFolderPath, branchName });
    const { currentBranch } = await request('git:status', { repositoryFolderPath });
    // The symbolic reference proves that the branch itself is checked out. A name that is read as
    // a hash would leave HEAD detached.
    expect([shop.git('symbolic-ref', 'HEAD'), currentBranch.name]).toEqual([`refs/heads/${branchName}`, branchName]);
    shop.commit(branchName, { [`${branchName}.json`]: '1' });
    await request('git:checkoutBranch', { repositoryFolderPath, branchName: 'main' });
    await request('git:mergeBranch', { repositoryFolderPath, sourceBranch: branchName });
  }
  // The tags all remain at the first commit, so a file arrives in main only if the branch was
  // merged and not its tag.
  expect(shop.git('ls-files').split('\n')).toEqual(expect.arrayContaining(names.map((name) => `${name}.json`)));

  shop.write({ 'shop.json': '2' });
  await request('git:stashFiles', { repositoryFolderPath });
  // The stash is passed on by its hash, while a branch and a tag called "stash" exist beside it.
  const [{ hash: stash = '' } = {}] = await request('git:getStashes', { repositoryFolderPath });
  const popped = await request('git:applyStash', { repositoryFolderPath, stash, shouldPopStash: true });
  expect([popped.error, shop.read('shop.json')]).toEqual([undefined, '2']);
});

test('a branch follows none that its remote has no longer', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'shop.json': '1' } });
  using shop = createTestRepository({ cloneOf: remote.folder });
  shop.git('checkout', '--quiet', '-b', 'feature');
  shop.git('push', '--quiet', '--set-upstream', 'origin', 'feature');
  remote.git('branch', '--delete', '--force', 'feature');
  const repositoryFolderPath = shop.folder;
  await request('git:fetch', { repositoryFolderPath });
  const { currentBranch } = await request('git:status', { repositoryFolderPath });
  // The clone's settings still name the deleted branch, but neither `upstream` nor `published` may
  // appear. The place stays, as it says where a push would go.
  expect(currentBranch).toEqual({ name: 'feature', place: { remoteName: 'origin', name: 'feature' } });
});

test('a branch is counted, compared and listed, not the tag that has its name', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'shop.json': '1' } });
  using shop = createTestRepository({ cloneOf: remote.folder });
  const repositoryFolderPath = shop.folder;
  // Both tags mark the first commit, so each wrong choice below yields one commit too few.
  for (const name of ['v1', 'origin/main']) shop.git('tag', name);
  shop.git('checkout', '--quiet', '-b', 'v1');
  shop.commit('On the branch', { 'shop.json': '2' });
  const range = { repositoryFolderPath, from: 'main', to: 'v1' };
  const list = async (type: string) => {
    const filters = { branchTag: { value: 'v1', type } };
    const log = await request('git:getCommitsLog', { repositoryFolderPath, skip: 0, maxCount: 9, filters });
    return log.commits.map(({ message }) => message);
  };

  // Read as the tag, "v1" would equal main and the list would be empty.
  expect(await request('git:getCommitDetails', range)).toMatchObject([{ message: 'On the branch' }]);
  expect(await request('git:isDiffForMerge', { repositoryFolderPath, baseBranch: 'main', headBranch: 'v1' })).toBe(
    true,
  );
  const comparison = { compareType: 'pr', comparisonData: { from: 'main', to: 'v1' } } as const;
  expect(await request('git:retrieveFilesForReview', { repositoryFolderPath, ...comparison })).toHaveLength(1);
  // The branch is given by its full reference, but the message for the person shows the short
  // name.
  const deleted = { compareType: 'pr', comparisonData: { from: 'main', to: 'refs/remotes/origin/v2' } } as const;
  await expect(request('git:retrieveFilesForReview', { repositoryFolderPath, ...deleted })).rejects.toThrow(
    'The branch origin/v2 doesn’t exist any more.',
  );
  // The type decides between the two: the branch has both commits, the tag only the first.
  expect([await list('branch'), await list('tag')]).toEqual([['On the branch', 'First'], ['First']]);
  shop.git('checkout', '--quiet', 'main');
  const { currentBranch } = await request('git:status', { repositoryFolderPath });
  // Because of the tag "origin/main", git's own unambiguous short form would be
  // "remotes/origin/main", which must not reach the answer.
  expect(currentBranch).toMatchObject({ name: 'main', upstream: 'origin/main' });
});

test('what is lost with a branch is counted, here and at the remote', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'shop.json': '1' } });
  using shop = createTestRepository({ cloneOf: remote.folder });
  shop.git('checkout', '--quiet', '-b', 'crm/work');
  shop.commit('Pushed', { 'shop.json': '2' });
  shop.git('push', '--quiet', '--set-upstream', 'origin', 'crm/work');
  shop.commit('Mine alone', { 'shop.json': '3' });
  const branch = { branchName: 'crm/work', remoteBranch: 'origin/crm/work' };
  const count = () => request('git:countOwnCommits', { repositoryFolderPath: shop.folder, ...branch });
  // "First" is in main and never counts. Here, only "Mine alone" is lost, as origin/crm/work still
  // holds "Pushed". If the remote branch goes too, both are lost, which makes 2.
  expect(await count()).toEqual({ here: 1, everywhere: 2 });
  // A second branch at the same commit holds everything, so nothing would be lost.
  shop.git('branch', 'kept');
  expect(await count()).toEqual({ here: 0, everywhere: 0 });
});

test('a name that begins with "-" is never an option', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1' } });
  // An unsaved change is the bait: a checkout that took "--force" as an option would overwrite it.
  shop.write({ 'shop.json': 'unsaved' });
  const repositoryFolderPath = shop.folder;
  const all = [
    request('git:checkoutBranch', { repositoryFolderPath, branchName: '--force' }),
    request('git:getCommitDetails', { repositoryFolderPath, from: '--output=x', to: 'HEAD' }),
    request('git:getCommitsLog', {
      repositoryFolderPath,
      skip: 0,
      maxCount: 1,
      filters: { branchTag: { value: '--output=x' } },
    }),
  ];
  for (const refused of all) await expect(refused).rejects.toThrow('can\'t begin with "-"');
  // The space before "M" means changed but not staged. Had "--output=x" worked as an option, a new
  // file x would be listed as well.
  expect([shop.read('shop.json'), shop.git('status', '--short')]).toEqual(['unsaved', ' M shop.json']);
});

test('what a branch has to push is counted from where it was pushed, whichever other it follows', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'shop.json': '1' } });
  using shop = createTestRepository({ cloneOf: remote.folder });
  const repositoryFolderPath = shop.folder;
  // The branch follows origin/main but will be pushed to origin/work, so the two give different
  // counts.
  shop.git('checkout', '--quiet', '-b', 'work', '--track', 'origin/main');
  shop.commit('Work', { 'shop.json': '2' });
  expect(await request('git:status', { repositoryFolderPath })).toMatchObject({ commitsToPush: 1 });
  await request('git:pushCommits', { repositoryFolderPath, sourceBranch: 'work' });
  // The branch is still one commit ahead of origin/main, which it follows. The count is 0 because
  // origin/work has that commit.
  expect(await request('git:status', { repositoryFolderPath })).toMatchObject({
    commitsToPush: 0,
    currentBranch: { name: 'work', upstream: 'origin/main', published: 'origin/work' },
  });

  // Without a local main, the checkout of origin/main has to create one. It also leaves "work",
  // which git wouldn't delete while it is checked out.
  shop.git('branch', '--delete', '--force', 'main');
  await request('git:checkoutBranch', { repositoryFolderPath, branchName: 'origin/main', remoteBranch: true });
  expect(shop.git('symbolic-ref', '--short', 'HEAD')).toBe('main');
  const deletion = { branchName: 'work', deleteFromRemoteRepository: true };
  await request('git:deleteBranch', { repositoryFolderPath, ...deletion });
  // The deletion must hit origin/work. Going by the upstream would aim at main instead.
  expect(remote.git('branch', '--format=%(refname:short)').split('\n')).toEqual(['main']);
});

test('a hook that fails after a checkout does not undo it', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1' } });
  const repositoryFolderPath = shop.folder;
  shop.git('branch', 'other');
  // Git runs this hook after the switch is done but returns its exit code, so a successful
  // checkout looks failed. The mode matters, as git ignores hooks that aren't executable.
  writeFileSync(join(shop.folder, '.git/hooks/post-checkout'), '#!/bin/sh\necho No; exit 1\n', { mode: 0o755 });
  await request('git:checkoutBranch', { repositoryFolderPath, branchName: 'other' });
  shop.write({ 'shop.json': '2', 'new.json': '1' });
  const discarded = { modifedFilePaths: ['shop.json'], addedFilePaths: ['new.json'] };
  await request('git:discardChanges', { repositoryFolderPath, ...discarded });
  // The single line says that "other" is checked out and that no changed or new file is left.
  expect(shop.git('status', '--short', '--branch')).toBe('## other');
  // A checkout that really fails must still be reported, so errors can't simply be swallowed.
  await expect(request('git:checkoutBranch', { repositoryFolderPath, branchName: 'none' })).rejects.toThrow('none');
});

test('what a person writes keeps its lines, also those that begin with "#"', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1' } });
  const repositoryFolderPath = shop.folder;
  const text = '#42 is solved\n\n# Orders\nAll of them';
  // With this setting git drops lines that begin with "#", and only "All of them" would remain of
  // the text.
  shop.git('config', 'commit.cleanup', 'strip');
  shop.write({ 'shop.json': '2' });
  await request('git:commitFiles', { repositoryFolderPath, filePaths: ['shop.json'], commitMessage: text });
  // Git cleans the text of a tag separately from `commit.cleanup` and strips such lines by
  // default, so the tag needs its own protection.
  await request('git:createTag', { repositoryFolderPath, tagName: 'v1', tagDescription: text });
  expect(shop.git('log', '-1', '--format=%B').trim()).toBe(text);
  expect(await request('git:getRepositoryTags', { repositoryFolderPath })).toMatchObject([{ tagDescription: text }]);
});
