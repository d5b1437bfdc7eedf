/*
 * Checks merges of models whose history makes them hard: branches that have merged each other, and
 * the same table added twice under different ids. The histories are built with plain git commands,
 * and only the merge under test goes through the store. The results are read from the file in the
 * folder.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { readModelFile } from '../../../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../../../formats/modelFile/writeModelFile.ts';
import type { Entity } from '../../../model/entity.ts';
import { emptyLayout } from '../../../model/layout.ts';
import { createTestRepository } from '../../../testing/gitRepository.ts';
import { store } from '../../../testing/windowRun.ts';
import { openLocalRepository } from '../repository.ts';
import { mergeBranch } from './merging.ts';

/**
 * Prints a model from short tuples of id, name and fields. The model's own id is fixed, so that
 * two texts differ only in what the tuples say.
 */
const print = (...collections: readonly (readonly [id: string, name: string, ...fields: string[]])[]): string =>
  prepareModelContentForSave({
    document: {
      model: {
        id: '11111111-2222-4333-8444-555555555555',
        modelName: 'Shop',
        appTarget: 'MONGODB',
        dbVendor: 'MongoDB',
        definitions: { id: 'definitions', type: 'definitions', properties: [] },
        collections: collections.map(([id, collectionName, ...fields]): Entity => {
          // A field's id comes from its collection's id: "a id" is the same on both branches,
          // whereas "b1 id" and "b2 id" differ although both fields are called id.
          const properties = fields.map((name) => ({ id: `${id} ${name}`, name, type: 'string' }));
          return { id, type: 'object', collectionName, properties };
        }),
      },
      layout: emptyLayout,
    },
    target: mongoDbTarget,
    applicationVersion: '6.3.0',
  });

test('after two branches were merged both ways, the next merge knows what each has done since', async () => {
  using repository = createTestRepository({ files: { 'shop.json': print(['a', 'a', 'id']) } });
  const { git, commit } = repository;
  const mergeInto = (branch: string, other: string, text: string): void => {
    git('checkout', '--quiet', branch);
    // The strategy leaves the files as they are on this branch, and the merge stays open, so that
    // the following commit records both parents together with the text given here.
    git('merge', '--quiet', '--no-commit', '--strategy', 'ours', other);
    commit('Merge', { 'shop.json': text });
  };
  git('branch', 'other');
  const mine = commit('Mine', { 'shop.json': print(['a', 'a', 'id', 'mine'], ['b1', 'b', 'id']) });
  git('checkout', '--quiet', 'other');
  const theirs = commit('Theirs', { 'shop.json': print(['a', 'a', 'id', 'theirs'], ['b2', 'b', 'id']) });
  mergeInto('main', theirs, print(['a', 'a', 'id', 'mine', 'theirs'], ['b1', 'b', 'id']));
  // Given by its hash, since main has already moved on to its merge. Merging main itself would
  // leave one common ancestor; this way there are two, Mine and Theirs.
  mergeInto('other', mine, print(['a', 'a', 'id', 'mine', 'theirs'], ['b2', 'b', 'id']));

  // One deletes what came from the other branch, and the other one adds something.
  commit('Add', { 'shop.json': print(['a', 'a', 'id', 'mine', 'theirs', 'new'], ['b2', 'b', 'id']) });
  // The commit that adds a field went to other, which mergeInto had left checked out. The deletion
  // goes to main.
  git('checkout', '--quiet', 'main');
  commit('Delete', { 'shop.json': print(['a', 'a', 'id', 'mine'], ['b1', 'b', 'id']) });
  await store.dispatch(openLocalRepository(repository.folder));
  expect(await store.dispatch(mergeBranch('other'))).toBe(true);

  const reading = readModelFile(repository.read('shop.json'), store.getState().targets);
  const { collections = [] } = reading.kind === 'document' ? reading.document.model : {};
  // The field theirs stays deleted and new arrives, which works only if the merge knows that both
  // branches already had theirs. Table b stays one, despite its ids b1 and b2.
  expect(
    collections.map(({ collectionName, properties = [] }) => [collectionName, ...properties.map(({ name }) => name)]),
  ).toEqual([
    ['a', 'id', 'mine', 'new'],
    ['b', 'id'],
  ]);
});

test('two people who have added the same table and pull have the same file, and the table stays one', async () => {
  using repository = createTestRepository({ files: { 'shop.json': print(['a', 'a', 'id']) } });
  const { git, commit } = repository;
  git('branch', 'other');
  const mine = commit('Mine', { 'shop.json': print(['a', 'a', 'id'], ['b2', 'invoices', 'id']) });
  git('checkout', '--quiet', 'other');
  const theirs = commit('Theirs', { 'shop.json': print(['a', 'a', 'id'], ['b1', 'invoices', 'id']) });
  // Merges one commit into another and gives the resulting text. Both branches are set anew on
  // each call, so that any two commits can be merged in either direction.
  const merge = async (own: string, other: string): Promise<string> => {
    git('checkout', '--quiet', '-B', 'own', own);
    git('branch', '--force', 'incoming', other);
    await store.dispatch(openLocalRepository(repository.folder));
    expect(await store.dispatch(mergeBranch('incoming'))).toBe(true);
    return repository.read('shop.json');
  };
  const merged = await merge(mine, theirs);
  // Noted now, because the next merge moves the branch own away from this commit.
  const end = git('rev-parse', 'HEAD');
  // Whoever pulls first must not matter: both directions give the same text, down to the id that
  // the table keeps.
  expect(await merge(theirs, mine)).toBe(merged);

  // One renames it after the merge; the other one, who hasn't pulled yet, adds a column.
  git('checkout', '--quiet', '--detach', end);
  const renamed = commit('Rename', {
    'shop.json': merged.replace('"collectionName": "invoices"', '"collectionName": "bills"'),
  });
  // Starts from mine and not from the merge, so its table still has the id b2, whichever id the
  // merged file has.
  git('checkout', '--quiet', '--detach', mine);
  const extended = commit('Extend', { 'shop.json': print(['a', 'a', 'id'], ['b2', 'invoices', 'id', 'total']) });
  const last = await merge(extended, renamed);
  expect(await merge(renamed, extended)).toBe(last);
  // Read in the order of the file: table a with its id, then one table that has both the new name
  // bills and the added total.
  expect([...last.matchAll(/"(?:collectionName|name)": "(\w+)"/g)].map(([, name]) => name)).toEqual([
    'a',
    'id',
    'bills',
    'id',
    'total',
  ]);
});
