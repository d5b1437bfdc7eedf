/*
 * Runs the history thunks against real temporary repositories and checks what arrives in the
 * store. A test opens its repository first, then sets a page or filter, and then reads, because
 * turning and filtering only change the state and load nothing. The tests share one store, so
 * filters are taken off again before a test ends.
 */
import { expect, test } from 'vitest';
import { createTestRepository } from '../../../testing/gitRepository.ts';
import { store } from '../../../testing/windowRun.ts';
import { openLocalRepository } from '../repository.ts';
import { deleteTag } from '../tags/tagActions.ts';
import { getCommitChangedFiles, getHistoryCommits, setHistoryViewFilter, turnHistoryPage } from './historyPage.ts';

/**
 * Small enough that five commits and the row of uncommitted changes need two pages.
 */
const perPage = 3;

/**
 * Loads the page at the current `skip` and returns its messages, with `more` at the end if further
 * commits follow.
 */
const readPage = async () => {
  await store.dispatch(getHistoryCommits(perPage));
  const { commits, hasMore } = store.getState().gitHistory;
  return [...commits.map(({ message }) => message), hasMore && 'more'].filter(Boolean);
};

test('the history goes back page by page, and can be narrowed to a file or a tag', async () => {
  using repository = createTestRepository({ files: { 'a.json': '1' } });
  for (const text of ['2', '3', '4']) repository.commit(`a is ${text}`, { 'a.json': text });
  repository.git('tag', 'v1');
  repository.commit('b', { 'b.json': '1' });
  repository.write({ 'a.json': '5' });
  await store.dispatch(openLocalRepository(repository.folder));

  // The uncommitted changes take one of the three places, so only two commits are requested.
  expect(await readPage()).toEqual(['Uncommitted changes', 'b', 'a is 4', 'more']);
  store.dispatch(turnHistoryPage('next', perPage));
  // The next page skips 2, not 3, since the top row is no commit.
  expect(await readPage()).toEqual(['a is 3', 'a is 2', 'First']);
  store.dispatch(turnHistoryPage('previous', perPage));
  // Going back computes 2 - 3 = -1, which is raised to 0.
  expect(await readPage()).toEqual(['Uncommitted changes', 'b', 'a is 4', 'more']);

  store.dispatch(setHistoryViewFilter({ fileName: { filePath: 'b.json' } }));
  // A narrowed history has no row for uncommitted changes, although `a.json` is still modified.
  expect(await readPage()).toEqual(['b']);
  store.dispatch(setHistoryViewFilter({ fileName: undefined, branchTag: { value: 'v1', type: 'tag' } }));
  expect(await readPage()).toEqual(['a is 4', 'a is 3', 'a is 2', 'more']);

  await store.dispatch(deleteTag('v1', false));
  // Reading drops the filter by the deleted tag, so the full first page is back.
  expect(await readPage()).toEqual(['Uncommitted changes', 'b', 'a is 4', 'more']);
});

test('a merge shows what it has overruled', async () => {
  using repository = createTestRepository({ files: { 'a.json': '1' } });
  repository.git('checkout', '--quiet', '-b', 'feature');
  repository.commit('Theirs', { 'a.json': '600' });
  repository.git('checkout', '--quiet', 'main');
  repository.commit('Ours', { 'a.json': '500' });
  // The `ours` strategy keeps 500 and records `feature` as second parent, so the merge equals its
  // first parent and differs from its second.
  repository.git('merge', '--quiet', '--strategy=ours', 'feature', '--message', 'Merge');
  await store.dispatch(openLocalRepository(repository.folder));
  store.dispatch(setHistoryViewFilter({ fileName: { filePath: 'a.json' } }));
  expect(await readPage()).toEqual(['Merge', 'Ours', 'Theirs', 'more']);

  // The page must be read before this: the second parent is looked up among the loaded commits.
  await store.dispatch(getCommitChangedFiles(repository.git('rev-parse', 'HEAD')));
  const { changedFiles, overruledFiles } = store.getState().gitHistory;
  expect([changedFiles, overruledFiles]).toMatchObject([[], [{ filePath: 'a.json' }]]);
  store.dispatch(setHistoryViewFilter({ fileName: undefined }));
});

test('of two commits that are selected quickly, the files of the second are shown', async () => {
  using repository = createTestRepository({ files: { 'a.json': '1', 'b.json': '1' } });
  const first = repository.git('rev-parse', 'HEAD');
  const second = repository.commit('Second', { 'b.json': '2' });
  await store.dispatch(openLocalRepository(repository.folder));

  // Both thunks select their commit before either answer arrives, so the answer for the first no
  // longer matches the selection and is dropped.
  await Promise.all([first, second].map((hash) => store.dispatch(getCommitChangedFiles(hash))));
  expect(store.getState().gitHistory.changedFiles).toMatchObject([{ filePath: 'b.json', fileStatus: 'modified' }]);
  await store.dispatch(getCommitChangedFiles(first));
  // The first commit has no parent, so both of its files count as added.
  expect(store.getState().gitHistory.changedFiles).toMatchObject([{ fileStatus: 'added' }, { fileStatus: 'added' }]);
});
