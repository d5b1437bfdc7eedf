/*
 * Checks that git operations refuse to start where they would destroy work that is stored nowhere
 * else. The tests follow one pattern: they build a dangerous state with plain git and file writes,
 * send the request, and then read the files to prove that a refusal left them alone. Several go on
 * to remove the obstacle and repeat the request, which shows that the refusal isn't too broad.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';

/**
 * All tests share this window, and with it what it remembers between requests, such as a stash
 * with conflicts. Their repositories are their own.
 */
const { request } = openGitWindow();

test('a deleted file comes back only where no folder with other files has its name', async () => {
  using shop = createTestRepository({ files: { shop: '1' } });
  rmSync(join(shop.folder, 'shop'));
  shop.write({ 'shop/a.json': 'new', 'shop/eu/b.json': 'new' });
  // `shop` is the file to restore; the arguments are the new files that the user agrees to lose.
  const discard = (...addedFilePaths: readonly string[]) =>
    request('git:discardChanges', { repositoryFolderPath: shop.folder, addedFilePaths, modifedFilePaths: ['shop'] });
  // "shop/eu/b.json" isn't in the list, so the folder can't make way for the file. The refusal
  // comes before anything is deleted: "shop/a.json" was given up and is still there.
  await expect(discard('shop/a.json')).rejects.toThrow('"shop" is a folder now');
  expect([shop.read('shop/a.json'), shop.read('shop/eu/b.json')]).toEqual(['new', 'new']);

  // Now both new files are given up, the folder can go, and the committed file returns.
  expect((await discard('shop/a.json', 'shop/eu/b.json')).error).toBeUndefined();
  expect(shop.read('shop')).toBe('1');
});

test('a deleted file comes back only where no other file has the name of its folder', async () => {
  using shop = createTestRepository({ files: { 'sales/eu/b.json': '1' } });
  rmSync(join(shop.folder, 'sales'), { recursive: true });
  // The reverse case: the committed file needs a folder where a new file has taken the name.
  shop.write({ sales: 'mine' });
  const discard = (...addedFilePaths: readonly string[]) =>
    request('git:discardChanges', {
      repositoryFolderPath: shop.folder,
      addedFilePaths,
      modifedFilePaths: ['sales/eu/b.json'],
    });
  await expect(discard()).rejects.toThrow('"sales" is a file now');
  // Stashing a deletion brings the committed file back as well, so it meets the same obstacle and
  // is refused too.
  const stashed = request('git:stashFiles', { repositoryFolderPath: shop.folder, filePaths: ['sales/eu/b.json'] });
  await expect(stashed).rejects.toThrow('"sales" is a file now');
  // The refusal must come before the stash is made, otherwise a useless entry would remain.
  expect(shop.git('stash', 'list')).toBe('');
  expect(shop.read('sales')).toBe('mine');

  // With "sales" listed as given up, the folder can be made again.
  expect((await discard('sales')).error).toBeUndefined();
  expect(shop.read('sales/eu/b.json')).toBe('1');
});

test('a stash is applied whole or not at all', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1' } });
  shop.write({ 'shop.json': 'stashed', 'new.json': 'stashed' });
  const repositoryFolderPath = shop.folder;
  // Without `filePaths`, the stash takes the new file along with the changed one.
  await request('git:stashFiles', { repositoryFolderPath });
  shop.write({ 'new.json': 'mine' });
  const [{ hash = '' } = {}] = await request('git:getStashes', { repositoryFolderPath });
  const apply = () => request('git:applyStash', { repositoryFolderPath, stash: hash, shouldPopStash: true });
  // "new.json" exists again with another content, which the stash would have to overwrite.
  expect((await apply()).error?.message).toContain('"new.json" is new in the stash');
  // "shop.json" could have been applied, but still has "1": one obstacle stops the whole stash.
  expect([shop.read('shop.json'), shop.read('new.json')]).toEqual(['1', 'mine']);
  rmSync(join(shop.folder, 'new.json'));
  shop.write({ 'shop.json': 'mine' });
  // This time the obstacle is a changed file that git itself reports.
  expect((await apply()).error?.message).toContain('would be overwritten by merge:\n\tshop.json');
  // "new.json" doesn't appear in the status, so the new files weren't brought back ahead of the
  // refusal.
  expect(shop.git('status', '--porcelain')).toBe(' M shop.json');

  // An identical file isn't in the way.
  shop.write({ 'shop.json': '1', 'new.json': 'stashed' });
  expect((await apply()).error).toBeUndefined();
  expect([shop.read('shop.json'), shop.read('new.json')]).toEqual(['stashed', 'stashed']);
});

test('conflicts of a terminal are not taken for those of what comes next', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1', 'other.json': '1' } });
  const repositoryFolderPath = shop.folder;
  // The hash is returned because positions shift: the first stash is "stash@{0}" until the second
  // one pushes it to "stash@{1}".
  const stash = (files: Readonly<Record<string, string>>): string => {
    shop.write(files);
    shop.git('stash', 'push', '--include-untracked');
    return shop.git('rev-parse', 'refs/stash');
  };
  const first = stash({ 'shop.json': 'first', 'new.json': 'first' });
  const second = stash({ 'other.json': 'second' });
  shop.commit('Since', { 'shop.json': 'since', 'other.json': 'since' });
  // The second stash changes "other.json" from "1", which meanwhile is "since", so git stops with
  // a conflict. The window didn't apply it and knows nothing of it.
  expect(() => shop.git('stash', 'apply', 'stash@{0}')).toThrow();
  // They go along to a new branch.
  await request('git:checkoutBranch', { repositoryFolderPath, branchName: 'aside', createBranch: true });
  const refused = { error: { message: expect.stringContaining('still in conflict') } };
  expect(await request('git:mergeBranch', { repositoryFolderPath, sourceBranch: 'main' })).toMatchObject(refused);
  const apply = () => request('git:applyStash', { repositoryFolderPath, stash: first, shouldPopStash: true });
  const answer = await apply();
  expect(answer).toMatchObject(refused);
  // The conflicts present belong to the terminal. Reporting them here would make the window
  // remember the wrong stash.
  expect(answer.mergeConflicts).toBeUndefined();

  // Another try is refused, and undoing still takes away all that the first has brought.
  shop.git('reset', '--quiet', '--hard');
  // After the reset, this one does cause conflicts: "first" against "since" in "shop.json". It
  // also brings "new.json".
  await apply();
  expect(await apply()).toMatchObject(refused);
  // The refused second try must not have made the window forget the stash. "new.json" came from
  // it, and undoing has to remove that file too.
  await request('git:resolveConflicts', { repositoryFolderPath, mergeType: 'undoOperation' });
  expect(shop.git('status', '--short')).toBe('');

  // What a solved stash has brought is no part of the next one.
  await apply();
  // Solving the conflicts makes the window forget the stash, while its changes stay in the files.
  await request('git:resolveConflicts', { repositoryFolderPath, mergeType: 'keepIncomingChanges' });
  await request('git:dropStash', { repositoryFolderPath, stash: first });
  expect(() => shop.git('stash', 'apply', second)).toThrow();
  // These conflicts are the terminal's again, in "other.json". Undoing them returns that file to
  // "since" and must not take away the two files with "first", which now belong to the user.
  await request('git:resolveConflicts', { repositoryFolderPath, mergeType: 'undoOperation' });
  expect(['shop.json', 'new.json', 'other.json'].map((path) => shop.read(path))).toEqual(['first', 'first', 'since']);
});

test('a repository inside of this one is not discarded from here', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1' } });
  using types = createTestRepository({ files: { 'types.json': '1' } });
  // Git refuses local folders as the source of a submodule by default, so the setting allows it
  // for this command.
  shop.git('-c', 'protocol.file.allow=always', 'submodule', '--quiet', 'add', types.folder, 'types');
  shop.commit('With types');
  // An empty commit inside moves the inner repository on. The outer one now sees "types" as
  // changed, though no file differs.
  shop.git('-C', 'types', 'commit', '--quiet', '--allow-empty', '--message=More');
  const discarded = request('git:discardChanges', { repositoryFolderPath: shop.folder, modifedFilePaths: ['types'] });
  await expect(discarded).rejects.toThrow('"types" is a repository of its own');
});

test('no other branch writes over a file that is ignored here', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1' } });
  shop.git('checkout', '--quiet', '-b', 'other');
  shop.commit('With the local file', { 'local.json': 'theirs' });
  shop.git('checkout', '--quiet', 'main');
  // The exclude file ignores "local.json" in this repository without a commit. Git regards ignored
  // files as expendable and would overwrite this one without asking when a branch brings its own.
  shop.write({ 'local.json': 'mine', '.git/info/exclude': 'local.json' });
  const repositoryFolderPath = shop.folder;

  const merged = await request('git:mergeBranch', { repositoryFolderPath, sourceBranch: 'other' });
  expect(merged.error?.message).toContain('"local.json" is ignored here');
  await expect(request('git:checkoutBranch', { repositoryFolderPath, branchName: 'other' })).rejects.toThrow(
    'local.json',
  );
  // The repository serves as its own remote, so "library/other" is the branch from above. Placed
  // under "types", its file would land on "types/local.json", which the same pattern ignores,
  // since a name without a slash matches in every folder.
  shop.git('remote', 'add', 'library', shop.folder);
  shop.write({ 'types/local.json': 'mine' });
  const subtree = { sourceBranch: 'library/other', subtreeFolderPath: 'types' };
  const pulled = await request('git:pullCommits', { repositoryFolderPath, ...subtree });
  expect(pulled.error?.message).toContain('"types/local.json" is ignored here');
  // Neither the merge, the checkout nor the pull has touched the user's versions.
  expect([shop.read('local.json'), shop.read('types/local.json')]).toEqual(['mine', 'mine']);
});

test('what was committed on no branch is not left behind', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1' } });
  const checkOut = (branchName: string, createBranch = false) =>
    request('git:checkoutBranch', { repositoryFolderPath: shop.folder, branchName, createBranch });
  // HEAD is detached, but at the commit of main, so leaving it loses nothing and is allowed.
  shop.git('checkout', '--quiet', '--detach');
  await checkOut('main');
  shop.git('checkout', '--quiet', '--detach');
  // No branch contains this commit. After a checkout, just the reflog would still lead to it.
  const hash = shop.commit('On no branch', { 'shop.json': '2' });
  await expect(checkOut('main')).rejects.toThrow('Please create a branch');
  // The new branch begins at the detached commit and holds it, so going to main is allowed again.
  await checkOut('kept', true);
  await checkOut('main');
  expect(shop.git('rev-parse', 'kept')).toBe(hash);
});
