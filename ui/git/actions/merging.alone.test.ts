/*
 * Runs stashes, merges and rebases with git itself and checks what they leave in the repository
 * and in the window's state. Each model commit starts from the same shop, so the changes a test
 * picks decide whether the models can be merged unasked or a person is needed. The tests share one
 * store, and each opens its own repository there before it dispatches a git action. Where an
 * action asks something or is disturbed midway, its promise is kept and awaited only afterwards.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../../formats/modelFile/writeModelFile.ts';
import type { Entity } from '../../../model/entity.ts';
import { createTestRepository } from '../../../testing/gitRepository.ts';
import { answer, shop, store } from '../../../testing/windowRun.ts';
import { getAction, gitContextChanged } from '../gitContext.ts';
import { openLocalRepository } from '../repository.ts';
import { applyStash, mergeBranch } from './merging.ts';
import { resolveConflicts } from './resolveConflicts.ts';

/**
 * Starts from the unchanged shop each time, so changes don't add up from commit to commit: after
 * write(rename('orders')), write(rename('customers')) has the old name of orders again.
 */
const write = (change: (entity: Entity) => Entity) => {
  const collections = shop.model.collections?.map(change);
  const document = { ...shop, model: { ...shop.model, collections } };
  return { 'shop.json': prepareModelContentForSave({ document, target: mongoDbTarget, applicationVersion: '6.3.0' }) };
};
const rename = (id: string) => (entity: Entity) =>
  entity.id === id ? { ...entity, collectionName: `new_${id}` } : entity;
const dropFields = (entity: Entity) => (entity.id === 'orders' ? { ...entity, properties: [] } : entity);
/**
 * The index refers to the first field of orders by its id. dropFields takes that field away, so
 * the two changes touch different parts of the model and still can't simply be put together.
 */
const addIndex = (entity: Entity) => {
  const key = [{ keyId: entity.properties?.[0]?.id ?? '', type: 'ascending' }];
  return entity.id === 'orders' ? { ...entity, indexes: [{ id: 'first', name: 'first', key }] } : entity;
};

/**
 * The first change is stashed before the second is committed, so the stash rests on the initial
 * commit while the branch has moved on by one. Applying it has to bring both changes together.
 */
const stashAndMeet = async (stashed: typeof addIndex, since: typeof addIndex) => {
  using repository = createTestRepository({ files: write((entity) => entity) });
  repository.write(write(stashed));
  repository.git('stash', 'push');
  repository.commit('Since', write(since));
  await store.dispatch(openLocalRepository(repository.folder));
  const [stash] = store.getState().gitContext.stashes;
  const isApplied = await store.dispatch(applyStash(stash!.hash, { shouldPopStash: true }));
  // Parsing is a check as well: marks of git left in the file would make it throw, even in the
  // case that ends in a conflict.
  const { collections } = JSON.parse(repository.read('shop.json'));
  const steps = getAction(store.getState(), 'applyStash').actionStatuses.map(({ result }) => result);
  return { isApplied, steps, isKept: repository.git('stash', 'list') !== '', collections };
};

test('a stashed model is merged as a model with what came since, and asks where it needs what is gone', async () => {
  expect(await stashAndMeet(rename('orders'), rename('customers'))).toMatchObject({
    isApplied: true,
    steps: ['success', 'success'],
    isKept: false,
    collections: [{ collectionName: 'new_customers' }, { collectionName: 'new_orders' }],
  });
  // The stash adds an index on a field that the later commit has dropped. That is left to a
  // person, so applyStash doesn't drop the stash.
  expect(await stashAndMeet(addIndex, dropFields)).toMatchObject({ isApplied: false, isKept: true });
  expect(store.getState().gitContext.mergeConflicts).toMatchObject([{ filePath: 'shop.json', conflictsNumber: 0 }]);
});

test('a merge ends in its own repository, though another one has been opened meanwhile', async () => {
  using repository = createTestRepository({ files: write((entity) => entity) });
  using another = createTestRepository({ files: { 'readme.md': 'Another' } });
  const { git, commit, folder } = repository;
  git('checkout', '--quiet', '-b', 'other');
  commit('Theirs', write(addIndex));
  git('checkout', '--quiet', 'main');
  commit('Mine', write(rename('orders')));
  await store.dispatch(openLocalRepository(folder));

  const merged = store.dispatch(mergeBranch('other'));
  // The merge hasn't been awaited when the state names another folder. beginMerge reads the folder
  // once, at its start, and hands it on to the solving, which would otherwise look for shop.json
  // in a repository that has only a readme.
  store.dispatch(gitContextChanged({ repositoryFolderPath: another.folder }));
  expect(await merged).toBe(true);
  expect(git('status', '--short')).toBe('');
  expect(git('log', '--merges', '--format=%H')).not.toBe('');
});

test('the conflicts of a merge are none of the repository that has been opened meanwhile', async () => {
  using repository = createTestRepository({ files: write((entity) => entity) });
  using another = createTestRepository({ files: { 'readme.md': 'Another' } });
  const { git, commit, folder } = repository;
  git('checkout', '--quiet', '-b', 'other');
  commit('Theirs', write(addIndex));
  git('checkout', '--quiet', 'main');
  commit('Mine', write(dropFields));
  await store.dispatch(openLocalRepository(folder));

  const merged = store.dispatch(mergeBranch('other'));
  store.dispatch(gitContextChanged({ repositoryFolderPath: another.folder }));
  expect(await merged).toBe(false);
  // The index lacks its field, so the conflict stays. runMerging compares the open folder with the
  // one it began in and notes conflicts only when they are the same, which they aren't here.
  expect(store.getState().gitContext).toMatchObject({ isMergeInProgress: false, mergeConflicts: [] });
});

test('models that git keeps elsewhere, as Git LFS does, are merged like any others', async () => {
  using repository = createTestRepository({
    files: { '.gitattributes': '*.json filter=kept -text\n' },
  });
  const { git, commit, folder } = repository;
  // The clean filter stores the content as a blob of its own and passes on a pointer with its
  // hash; the smudge filter below looks the hash up and gives the content back. Git therefore
  // merges pointers, whose oid lines differ on both sides, and not the JSON.
  const pointer = String.raw`printf 'version https://git-lfs.github.com/spec/v1\noid %s\n' $(git hash-object -w --stdin)`;
  git('config', 'filter.kept.clean', pointer);
  git('config', 'filter.kept.smudge', "git cat-file blob $(sed -n 's/^oid //p')");
  // The filter has to be configured before a model is committed, or the content itself would go
  // into the commit instead of a pointer.
  commit(
    'Begin',
    write((entity) => entity),
  );
  git('checkout', '--quiet', '-b', 'other');
  commit('Theirs', write(rename('orders')));
  git('checkout', '--quiet', 'main');
  commit('Mine', write(rename('customers')));
  await store.dispatch(openLocalRepository(folder));

  expect(await store.dispatch(mergeBranch('other'))).toBe(true);
  expect(JSON.parse(readFileSync(join(folder, 'shop.json'), 'utf8')).collections).toMatchObject([
    { collectionName: 'new_customers' },
    { collectionName: 'new_orders' },
  ]);
  // git show gives what is stored, without the smudge filter, so this proves that the merged model
  // was staged through the clean filter.
  expect(git('show', 'HEAD:shop.json')).toMatch(/^version https:.*\noid \w+$/);
});

test('what a terminal has stopped at is merged without a question, as far as no change meets another', async () => {
  using repository = createTestRepository({ files: write((entity) => entity) });
  const { git, commit, folder } = repository;
  // Each commit names both values, since write begins with the plain shop: a value left out would
  // fall back to the shop's own.
  const set = (id: string, values: Partial<Entity>) => (entity: Entity) =>
    entity.id === id ? { ...entity, ...values } : entity;
  commit('Base', write(set('orders', { comments: 'Base', description: 'Base' })));
  git('checkout', '--quiet', '-b', 'other');
  commit('Theirs', write(set('orders', { comments: 'Base', description: 'Theirs' })));
  git('checkout', '--quiet', 'main');
  commit('First', write(set('orders', { comments: 'First', description: 'Base' })));
  commit('Second', write(set('orders', { comments: 'Second', description: 'Base' })));
  expect(() => git('rebase', 'other')).toThrow('git rebase');
  await store.dispatch(openLocalRepository(folder));

  expect(await store.dispatch(resolveConflicts('solveConflicts'))).toBe(true);
  expect(store.getState().toast?.text).toContain('without a question');
  // Newest first. The last line is the repository's initial commit, which has the same subject as
  // the one made above.
  expect(git('log', '--format=%s')).toBe('Second\nFirst\nTheirs\nBase\nFirst');
  const { collections } = JSON.parse(repository.read('shop.json'));
  expect(collections).toContainEqual(expect.objectContaining({ comments: 'Second', description: 'Theirs' }));
});

const say = (comments: string, description: string, change = (entity: Entity): Entity => entity) =>
  write((entity) => change(entity.id === 'customers' ? { ...entity, comments, description } : entity));

/** A rebase that has stopped at the first of two commits. */
const stopRebase = (theirs: typeof addIndex, second: typeof addIndex) => {
  // Held without using, so that the repository outlives this function. The caller has to take it
  // with using.
  const repository = createTestRepository({ files: say('Base', 'Base') });
  const { git, commit } = repository;
  git('checkout', '--quiet', '-b', 'other');
  commit('Theirs', say('Base', 'Theirs', theirs));
  git('checkout', '--quiet', 'main');
  commit('First', say('First', 'Base'));
  // The comments are still those of First, so this commit adds nothing but the change passed as
  // second.
  commit('Second', say('First', 'Base', second));
  expect(() => git('rebase', 'other')).toThrow('git rebase');
  return repository;
};

test('the next commits of a rebase are merged as models, too, and ask where they need what is gone', async () => {
  using repository = stopRebase(dropFields, addIndex);
  const { git, folder } = repository;
  await store.dispatch(openLocalRepository(folder));

  const solved = store.dispatch(resolveConflicts('solveConflicts'));
  expect(await answer()).toContain('The next commit has conflicts');
  await solved;
  expect([git('log', '-1', '--format=%s'), git('status', '--short')]).toEqual(['First', 'UU shop.json']);
});

test('whoever cancels a rebase has it at the commit where it was, and can go on from there', async () => {
  using repository = stopRebase((entity) => entity, rename('orders'));
  const { git, folder } = repository;
  await store.dispatch(openLocalRepository(folder));
  // While the rebase is stopped at First, HEAD is Theirs, so this turns true once git has
  // completed First. The run that sorts the first conflicts is thus left alone, and the one for
  // the next commit is cancelled.
  const isFirstDone = () => git('log', '-1', '--format=%s') === 'First';
  const stopListening = store.subscribe(() => {
    const [run] = store.getState().longRuns;
    if (run && isFirstDone()) run.cancel();
  });
  const solved = store.dispatch(resolveConflicts('solveConflicts'));
  expect(await answer()).toContain('The next commit has conflicts');
  await solved;
  // HEAD stays at First, so a listener left in place would cancel the second attempt, too.
  stopListening();
  expect(git('status', '--short')).toBe('UU shop.json');

  expect(await store.dispatch(resolveConflicts('solveConflicts'))).toBe(true);
  expect(git('log', '--format=%s')).toBe('Second\nFirst\nTheirs\nFirst');
  expect(JSON.parse(repository.read('shop.json')).collections).toMatchObject([
    { comments: 'First', description: 'Theirs' },
    { collectionName: 'new_orders' },
  ]);
});

test('a rebase stops at the commit that a person wants to edit', async () => {
  using repository = stopRebase((entity) => entity, rename('orders'));
  const todo = '.git/rebase-merge/git-rebase-todo';
  // Only Second is left to do, and replace changes just the first match, so its pick becomes an
  // edit.
  repository.write({ [todo]: repository.read(todo).replace('pick', 'edit') });
  await store.dispatch(openLocalRepository(repository.folder));

  await store.dispatch(resolveConflicts('solveConflicts'));
  expect(repository.git('status')).toContain('You are currently editing a commit');
});
