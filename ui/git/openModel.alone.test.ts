/*
 * Runs the window's git actions on real repositories and checks what becomes of an open model when
 * its file changes beneath it. All tests share one store, so each first opens its own repository
 * and model, and the last one only borrows the state. An action that asks something is started
 * without await, since it ends only after its questions are answered in turn; then the window's
 * state and the files are compared.
 */
import { symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { answer, rename, printShop, store } from '../../testing/windowRun.ts';
import { closeProject } from '../lifecycle/closeModel.ts';
import { openProject } from '../lifecycle/opening/openModel.ts';
import { saveProject } from '../lifecycle/saving/saveModel.ts';
import { isModelChanged } from '../store/openFile.ts';
import { discardChanges, getDiscardRequest } from './actions/localChanges.ts';
import { resolveConflicts } from './actions/resolveConflicts.ts';
import { checkBeforeCheckoutBranch, createBranch } from './branches.ts';
import { changeWorkTree, findPathInRepository } from './openModel.ts';
import { openLocalRepository, refreshLocalRepositoryData, refreshRepositoryFiles } from './repository.ts';

/** On main the model is called "Shop", on "other" it has another name, and "empty" has no model. */
const openShop = async () => {
  const repository = createTestRepository({ files: { 'shop.json': printShop('Shop') } });
  repository.git('checkout', '--quiet', '-b', 'other');
  repository.commit('Other', { 'shop.json': printShop('Other shop') });
  repository.git('checkout', '--quiet', '-b', 'empty');
  repository.git('rm', '--quiet', 'shop.json');
  repository.commit('Empty');
  repository.git('checkout', '--quiet', 'main');
  // The repository is opened before the model, and main is checked out again before both, so the
  // window reads "Shop".
  await store.dispatch(openLocalRepository(repository.folder));
  await store.dispatch(openProject({ path: join(repository.folder, 'shop.json') }));
  // From here on the window differs from the file, which still says "Shop".
  rename('Unsaved');
  return repository;
};

test('a model that is opened by other letters than the disk has is found in its repository', async () => {
  using repository = createTestRepository({ files: { 'Öl.json': printShop('Oil') } });
  // So it looks on a disk that ignores case and takes umlauts in two parts.
  const other = join(repository.folder, 'öl.JSON'.normalize('NFD'));
  symlinkSync('Öl.json', other);
  await store.dispatch(openLocalRepository(repository.folder));
  await store.dispatch(openProject({ path: other }));
  // findPathInRepository only cuts the folder off the open file's path, so this holds only if
  // opening has already put the disk's own spelling into the state.
  expect(findPathInRepository(store.getState())).toBe('Öl.json');
});

const describeWindow = () => {
  const { gitContext, mainModel } = store.getState();
  // Without an id no model is shown, whatever name the state may still hold.
  const name = mainModel.id ? mainModel.modelName : 'no model';
  return `${name}${isModelChanged(store.getState()) ? ' *' : ''} on ${gitContext.currentBranch.name}`;
};

test.each([
  { branchName: 'other', given: ['cancel'], shown: 'Unsaved * on main' },
  { branchName: 'other', given: ['discard'], shown: 'Other shop on other' },
  { branchName: 'empty', given: ['discard'], shown: 'no model on empty' },
  // Git doesn't write over what isn't committed, and says so.
  { branchName: 'other', given: ['save', 'close'], shown: 'Unsaved on main' },
])(
  'going to $branchName with unsaved changes, answered by $given, shows $shown',
  async ({ branchName, given, shown }) => {
    using _repository = await openShop();
    const gone = store.dispatch(checkBeforeCheckoutBranch({ branchName }));
    const said: string[] = [];
    // One by one, because a later question may open only after the earlier answer. The text of
    // each question is kept for the check below.
    for (const choice of given) said.push(await answer(choice));
    if (given.includes('close')) expect(said.at(-1)).toMatch(/Commit or stash your changes first.*shop\.json$/s);
    await gone;
    expect(describeWindow()).toBe(shown);
    if (branchName === 'empty') expect(store.getState().toast.text).toContain('shop.json is closed');
    // The count has to come back to zero after a cancelled or failed checkout too, not just after
    // a successful one.
    expect(store.getState().gitContext.runningCount).toBe(0);
  },
);

test('who closes the window while the branch changes can still save what they had given up', async () => {
  using repository = await openShop();
  const gone = store.dispatch(checkBeforeCheckoutBranch({ branchName: 'other' }));
  await answer('discard');
  // Closing starts while the checkout is still at work, so the window asks about the same unsaved
  // changes once more.
  const closed = store.dispatch(closeProject());
  await gone;
  // Git has changed the branch, but the model wasn't replaced, because the question about closing
  // is still open.
  expect(describeWindow()).toBe('Unsaved * on other');
  await answer('save');
  // The file now holds the version of "other", so a plain save would write over it. The model goes
  // to another file instead, and shop.json stays as git left it.
  expect(await answer('saveAs')).toContain('Saving would replace');
  await answer([join(repository.folder, 'kept.json')]);
  expect(await closed).toBe(true);
  expect(repository.read('kept.json')).toContain('"modelName": "Unsaved"');
});

test('what is edited during a pull, and saved over the pulled file, is what the window shows', async () => {
  using repository = await openShop();
  // With nothing unsaved, changeWorkTree asks nothing before the work. The questions below can
  // come only from the edit made during it.
  await store.dispatch(saveProject());
  const pull = async () => {
    repository.write({ 'shop.json': printShop('Pulled') });
    rename('Edited');
  };
  // After the work the file has changed and the model is edited again. So "save" meets a newer
  // file and asks a second time, and "overwrite" lets "Edited" win over "Pulled".
  const pulled = store.dispatch(changeWorkTree(pull));
  await answer('save');
  expect(await answer('overwrite')).toContain('Saving would replace');
  await pulled;
  expect(describeWindow()).toBe('Edited on main');
  expect(repository.read('shop.json')).toContain('"modelName": "Edited"');
});

test('undoing a merge that has stopped at the open model keeps its unsaved changes', async () => {
  using repository = await openShop();
  // Main and "other" now both change the name, so the merge must stop with a conflict in
  // shop.json, and git's failure is expected.
  repository.commit('Mine', { 'shop.json': printShop('My shop') });
  expect(() => repository.git('merge', 'other')).toThrow();
  // The store has to know of the conflict first, since changeWorkTree looks for the open model
  // among mergeConflicts.
  await store.dispatch(refreshLocalRepositoryData);
  const undone = store.dispatch(resolveConflicts('undoOperation'));
  // The terminal has committed another version meanwhile.
  expect(await answer('no')).toContain('Merging keeps both');
  // After the undo the file says "My shop", while the window had read "Shop". Declining to merge
  // leaves the edited model in place.
  expect(await undone).toBe(true);
  expect(describeWindow()).toBe('Unsaved * on main');
});

test('a new branch asks nothing, and takes unsaved changes along', async () => {
  using repository = await openShop();
  await store.dispatch(createBranch('new'));
  expect(describeWindow()).toBe('Unsaved * on new');
  expect(repository.git('branch', '--show-current')).toBe('new');
});

test('discarding what has changed asks nothing about a model that is not among it, and leaves new files alone', async () => {
  using repository = await openShop();
  repository.write({ 'notes.txt': 'draft' });
  await store.dispatch(refreshRepositoryFiles);
  // The request is built from the files listed by the refresh, so it holds notes.txt but not
  // late.txt, which is written only afterwards.
  const discarded = store.dispatch(discardChanges(getDiscardRequest(store.getState())));
  repository.write({ 'late.txt': 'written by another program' });
  expect(await discarded).toBe(true);
  expect(describeWindow()).toBe('Unsaved * on main');
  // Only the late file is left: notes.txt is gone, and shop.json was never changed on disk.
  expect(repository.git('status', '--short')).toBe('?? late.txt');
});

// Windows paths match in any case: the folder has 12 characters, the next one is a backslash, and
// the rest becomes "models/a.json". Other paths must match exactly. In the last case the folder is
// a prefix, but a "-" follows it instead of a separator.
test.each([
  ['c:\\Work\\Shop\\models\\a.json', 'C:\\work\\shop', 'models/a.json'],
  ['/home/ann/Shop/a.json', '/home/ann/shop', undefined],
  ['/home/ann/shop-old/a.json', '/home/ann/shop', undefined],
])('the model %s in the repository %s', (path, repositoryFolderPath, found) => {
  const { openFile, gitContext } = store.getState();
  const state = { openFile: { ...openFile, path }, gitContext: { ...gitContext, repositoryFolderPath } };
  expect(findPathInRepository(state)).toBe(found);
});
