/*
 * Checks the pages, filters and reviews of the history against real repositories. Each test builds
 * its commits with git, then asks through the requests of one window that all tests share, and
 * compares messages, files or hashes with what git was told to do. The dates of the commits are
 * kept in the environment of the process, so they also reach later tests that set none themselves.
 */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';

const { request } = openGitWindow();

/** Each commit an hour after the one before: their order is that of their dates. */
const createHistory = () => {
  const shop = createTestRepository({ files: { 'shop.json': '1' } });
  let hour = 10;
  const commit = (message: string, files = {}) => {
    // Counting starts before the first commit, which is made at 11:00. A history has room for 13
    // commits, as the last valid hour is 23.
    const date = `2026-03-01T${++hour}:00:00Z`;
    // They stay set after the commit. A git process that inherits them, such as one for a merge,
    // uses the date of the latest commit.
    Object.assign(process.env, { GIT_AUTHOR_DATE: date, GIT_COMMITTER_DATE: date });
    return shop.commit(message, files);
  };
  return { shop, commit, repositoryFolderPath: shop.folder };
};

test('a page of the history keeps the colours of its lines, and says whether older commits follow', async () => {
  const { shop, commit, repositoryFolderPath } = createHistory();
  commit('Start');
  shop.git('checkout', '--quiet', '-b', 'feature');
  commit('Of the branch', { 'branch.json': '1' });
  shop.git('checkout', '--quiet', 'main');
  commit('Of main', { 'main.json': '1' });
  shop.git('merge', '--quiet', 'feature', '--message', 'Merge');
  shop.git('tag', 'v1');

  // There are five commits. One more than the four of the page is read, so "First" proves that
  // older ones follow, but is cut off.
  const { commits, hasMore } = await request('git:getCommitsLog', { repositoryFolderPath, skip: 0, maxCount: 4 });
  const described = commits.map(({ message, color, refs }) => [
    message,
    color,
    ...refs.map(({ type, name }) => `${type} ${name}`),
  ]);
  expect([described, hasMore]).toEqual([
    [
      ['Merge', 1, 'head main', 'tag v1'],
      ['Of main', 1],
      ['Of the branch', 2, 'branch feature'],
      ['Start', 1],
    ],
    true,
  ]);
  const rest = await request('git:getCommitsLog', { repositoryFolderPath, skip: 4, maxCount: 4 });
  expect(rest).toMatchObject({ commits: [{ message: 'First', parents: [] }], hasMore: false });
});

test('the filters of the history narrow it together', async () => {
  const { shop, commit, repositoryFolderPath } = createHistory();
  commit('Add prices', { 'shop.json': '2' });
  shop.git('mv', 'shop.json', 'store.json');
  commit('Rename the shop');
  commit('Add another PRICE', { 'other.json': '1' });
  const find = async (filters: object, skip = 0) =>
    (await request('git:getCommitsLog', { repositoryFolderPath, skip, maxCount: 9, filters })).commits.map(
      ({ message }) => message,
    );
  expect(await find({ commitMessage: 'price' })).toEqual(['Add another PRICE', 'Add prices']);
  // Also under the name that it had before.
  const fileName = { filePath: 'store.json' };
  expect(await find({ fileName })).toEqual(['Rename the shop', 'Add prices', 'First']);
  // The three commits of the file are found first, and the other filters choose among them. "Add
  // another PRICE" has the message, but not the file.
  expect(await find({ fileName, commitMessage: 'price', author: { value: 'Ann' } })).toEqual(['Add prices']);
  expect(await find({ fileName }, 2)).toEqual(['First']);
  expect(await find({ fileName: { filePath: 'nowhere.json' } })).toEqual([]);
  // As a pattern this would match the lower-case letters in each message, but filters are plain
  // texts, and no message contains these brackets.
  expect(await find({ commitMessage: '[a-z]' })).toEqual([]);
  expect(await find({ branchTag: { value: 'main~1' }, author: { value: 'Bob' } })).toEqual([]);
});

test('the history of a file has the merges that have changed it, and no others', async () => {
  const { shop, commit, repositoryFolderPath } = createHistory();
  commit('Lengths', { 'shop.json': '500' });
  // This side begins at "First", so both sides change the file from 1: to 500 on main, to 600
  // here. Their merge is a decision, though main keeps 500.
  shop.git('checkout', '--quiet', '-b', 'feature', 'main~1');
  commit('Longer', { 'shop.json': '600' });
  shop.git('checkout', '--quiet', 'main');
  // The file stays as it was there: the other side is overruled.
  shop.git('merge', '--quiet', '--strategy=ours', 'feature', '--message', 'Decided');
  shop.git('checkout', '--quiet', '-b', 'elsewhere');
  commit('Elsewhere', { 'other.json': '1' });
  shop.git('checkout', '--quiet', 'main');
  // Main hasn't moved since, so git would just move it forward. The option forces a merge commit,
  // which changes nothing about shop.json and must be missing below.
  shop.git('merge', '--quiet', '--no-ff', 'elsewhere', '--message', 'Nothing new');
  const filters = { fileName: { filePath: 'shop.json' } };
  const { commits } = await request('git:getCommitsLog', { repositoryFolderPath, skip: 0, maxCount: 9, filters });
  expect(commits.map(({ message }) => message)).toEqual(['Decided', 'Longer', 'Lengths', 'First']);
});

test('what a person has set for the terminal changes nothing in the history', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1' } });
  const keyPath = join(shop.folder, '.git/key');
  execFileSync('ssh-keygen', ['-q', '-t', 'ed25519', '-N', '', '-f', keyPath]);
  // Stored in the repository, these apply to each git run there. Signature lines could break the
  // list of commits, and other encodings the letters of "Größe", unless a run overrides them.
  const settings = {
    'gpg.format': 'ssh',
    'user.signingKey': keyPath,
    'commit.gpgSign': 'true',
    'log.showSignature': 'true',
    'log.showRoot': 'false',
    'i18n.commitEncoding': 'ISO-8859-1',
    'i18n.logOutputEncoding': 'ISO-8859-1',
  };
  for (const [name, value] of Object.entries(settings)) shop.git('config', name, value);
  shop.write({ 'shop.json': '2' });
  const repositoryFolderPath = shop.folder;
  await request('git:commitFiles', { repositoryFolderPath, filePaths: ['shop.json'], commitMessage: 'Größe' });
  const filters = { fileName: { filePath: 'shop.json' } };
  const { commits } = await request('git:getCommitsLog', { repositoryFolderPath, skip: 0, maxCount: 9, filters });
  expect(commits.map(({ message }) => message)).toEqual(['Größe', 'First']);
  // Git notes any other encoding than UTF-8 in the commit, so without such a line the message was
  // stored as UTF-8.
  expect(shop.git('cat-file', 'commit', 'HEAD')).not.toMatch(/^encoding /m);
});

test('a review shows what a branch brings, and not what it lacks', async () => {
  const model = (name: string) =>
    JSON.stringify(
      {
        modelName: name,
        GUID: '0b9d2f4e-0000-4000-8000-000000000000',
        idToNameHashTable: {},
        persistenceSchemaVersion: 1,
      },
      null,
      4,
    );
  const { shop, commit, repositoryFolderPath } = createHistory();
  commit('Models', { 'a.json': model('A'), 'b.json': model('B') });
  shop.git('checkout', '--quiet', '-b', 'feature');
  commit('Of the branch', { 'a.json': model('New A'), 'notes.json': '{}' });
  shop.git('checkout', '--quiet', 'main');
  commit('Of main', { 'a.json': model('Other A'), 'b.json': model('New B') });

  // Both branches have changed a.json since "Models", where they part. Only main has changed
  // b.json, which the branch merely lacks, so it isn't listed.
  const comparison = { compareType: 'pr', comparisonData: { from: 'main', to: 'feature' } } as const;
  const files = await request('git:retrieveFilesForReview', { repositoryFolderPath, ...comparison });
  expect(files.map(({ filePath, fileStatus }) => [filePath, fileStatus])).toEqual([
    ['a.json', 'modified'],
    ['notes.json', 'added'],
  ]);
  const versions = { repositoryFolderPath, ...comparison, filePath: 'a.json' };
  // The current side is that of the merge base, so it has the name "A" and not the "Other A" which
  // main has by now.
  expect(await request('git:getRepositoryFileVersions', versions)).toEqual({
    current: model('A'),
    incoming: model('New A'),
    currentCommitHash: shop.git('merge-base', 'main', 'feature'),
    incomingCommitHash: shop.git('rev-parse', 'feature'),
  });
});

test('a merged pull request has all that it brought, also where that was no merge commit', async () => {
  const { shop, commit, repositoryFolderPath } = createHistory();
  const mergeBaseSha = shop.git('rev-parse', 'main');
  commit('Orders', { 'orders.json': '1' });
  commit('Invoices', { 'invoices.json': '1' });
  const merged = { from: 'main', to: 'gone', mergeCommitSha: shop.git('rev-parse', 'main') };
  const list = async (comparisonData: typeof merged & { readonly mergeBaseSha?: string }) => {
    const review = { repositoryFolderPath, compareType: 'pr', comparisonData } as const;
    return (await request('git:retrieveFilesForReview', review)).map(({ filePath }) => filePath);
  };
  // From "First" to "Invoices" there are two commits, each with a file. Without the base, only the
  // last one is compared with its parent, so orders.json is missing.
  expect(await list({ ...merged, mergeBaseSha })).toEqual(['invoices.json', 'orders.json']);
  expect(await list(merged)).toEqual(['invoices.json']);
  // As in a shallow clone.
  expect(await list({ ...merged, mergeBaseSha: '1'.repeat(40) })).toEqual(['invoices.json']);
});

test('the history also has what was committed on no branch, and begins where a shallow clone does', async () => {
  const { shop, commit } = createHistory();
  commit('Second');
  using clone = createTestRepository();
  const repositoryFolderPath = join(clone.folder, 'shallow');
  // Git ignores the depth for a plain path, so the source must be given as a file URL.
  clone.git('clone', '--quiet', '--depth=1', `file://${shop.folder}`, repositoryFolderPath);
  // Without a branch, only HEAD leads to the next commit, so a search of branches, tags and
  // remotes alone would miss it.
  clone.git('-C', repositoryFolderPath, 'checkout', '--quiet', '--detach');
  clone.git('-C', repositoryFolderPath, 'commit', '--quiet', '--allow-empty', '--message=On no branch');
  const { commits } = await request('git:getCommitsLog', { repositoryFolderPath, skip: 0, maxCount: 9 });
  expect(commits.map(({ message, refs }) => [message, ...refs.map(({ name }) => name)])).toEqual([
    ['On no branch', 'HEAD'],
    ['Second', 'origin/main', 'origin/HEAD', 'main'],
  ]);
});

test('a repository without commits has an empty history, and a folder that is gone has none', async () => {
  using shop = createTestRepository();
  const log = (repositoryFolderPath: string) =>
    request('git:getCommitsLog', { repositoryFolderPath, skip: 0, maxCount: 5 });
  // Without any commit there is nothing to start a log from, so the answer is empty rather than an
  // error.
  expect(await log(shop.folder)).toEqual({ commits: [], hasMore: false });
  await expect(log(`${shop.folder}/gone`)).rejects.toMatchObject({ code: 'folderDoesNotExist' });
});
