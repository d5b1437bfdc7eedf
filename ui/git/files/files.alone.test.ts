/*
 * Runs the list of files against a real repository in a folder: it opens it through the store,
 * asks for the last commits and checks what getShownFiles returns under different filters.
 */
import { expect, test } from 'vitest';
import { createTestRepository } from '../../../testing/gitRepository.ts';
import { store } from '../../../testing/windowRun.ts';
import { openLocalRepository } from '../repository.ts';
import { getShownFiles, setGitFilesFilter } from './filesFilters.ts';
import { getRecentCommitForFiles } from './recentCommits.ts';

/**
 * Joins path, status and commit message, leaving out what is missing: an unchanged file has no
 * status, and a new one no commit.
 */
const listShown = (isModels: boolean) => {
  const { files, filesFilters, recentCommits } = store.getState().gitContext;
  return getShownFiles(files, filesFilters, isModels).map(({ filePath, fileStatus }) =>
    [filePath, fileStatus, recentCommits[filePath]?.commit?.message].filter(Boolean).join(', '),
  );
};

test('a person finds models and files, what became of them, and who committed them last', async () => {
  using repository = createTestRepository({ files: { 'b.json': '{}', 'sales/a.json': '{}', 'notes.md': '' } });
  repository.commit('Orders', { 'sales/a.json': '{ }' });
  repository.write({ 'sales/new.json': '{}', 'notes.md': 'x' });
  await store.dispatch(openLocalRepository(repository.folder));
  // Has to follow the opening, since it asks about the files that are in the state by then.
  await store.dispatch(getRecentCommitForFiles);

  expect(listShown(true)).toEqual(['sales/a.json, Orders', 'b.json, First', 'sales/new.json, added']);
  store.dispatch(setGitFilesFilter({ gitStatus: 'modified' }));
  expect(listShown(false)).toEqual(['notes.md, modified, First']);
  // Changes are merged into the filters, so the status of the step before has to be taken back
  // explicitly. The capitals and the slash show that case is ignored and folders are searched.
  store.dispatch(setGitFilesFilter({ gitStatus: null, fileName: 'SALES/' }));
  expect(listShown(false)).toEqual(['sales/a.json, Orders', 'sales/new.json, added']);
});
