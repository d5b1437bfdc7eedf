/*
 * Runs whole reviews before a commit against real repositories in temporary test folders, through
 * the store that all tests here share. Each test opens a repository, starts a review without
 * awaiting it, decides in the comparison and then answers the dialog, because the review's promise
 * is awaited only after that. What counts is read back from git and from the folder, not from the
 * state.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { readModelFile } from '../../../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../../../formats/modelFile/writeModelFile.ts';
import type { Entity } from '../../../model/entity.ts';
import { createTestRepository } from '../../../testing/gitRepository.ts';
import { shop, store } from '../../../testing/windowRun.ts';
import { getComparedRows, getShownFile } from '../../comparing/comparing.ts';
import { pressSideBox } from '../../comparing/decide.ts';
import { mergeAll } from '../../comparing/decideListed.ts';
import { saveDecisions } from '../../comparing/saveDecisions.ts';
import { gitActionChanged } from '../gitContext.ts';
import { openLocalRepository } from '../repository.ts';
import { reviewChanges } from '../review.ts';

/**
 * Prints the shop model with the change applied to each collection. The identity function gives
 * the text for the first commit.
 */
const toText = (change: (entity: Entity) => Entity): string =>
  prepareModelContentForSave({
    document: { ...shop, model: { ...shop.model, collections: shop.model.collections!.map(change) } },
    target: mongoDbTarget,
    applicationVersion: '6.3.0',
  });

/**
 * Gives false when the text can't be read as a model, so that a broken file fails the comparison
 * with the expected names.
 */
const listNames = (text: string) => {
  const reading = readModelFile(text, store.getState().targets);
  return reading.kind === 'document' && reading.document.model.collections?.map((entity) => entity.collectionName);
};

test('of a reviewed model, what was approved is committed, and the rest stays in its file', async () => {
  using repository = createTestRepository({ files: { 'shop.json': toText((entity) => entity) } });
  // Both collections are renamed, customers to customers_new and orders to orders_new, so that
  // there is one change to approve and one to hold back.
  const changed = toText((entity) => ({ ...entity, collectionName: `${entity.collectionName}_new` }));
  repository.write({ 'shop.json': changed });
  await store.dispatch(openLocalRepository(repository.folder));
  // With a message already in the inputs, commitReviewed doesn't ask for one; a prompt would leave
  // saveDecisions waiting.
  store.dispatch(gitActionChanged({ action: 'commit', inputs: { message: 'Only orders' } }));

  const reviewed = store.dispatch(reviewChanges({ compareType: 'commit' }));
  await expect.poll(() => getShownFile(store.getState())).toBeDefined();
  const customers = getComparedRows(store.getState()).find(({ row }) => row.item.id === 'customers')!;
  // Left is the committed side: customers keeps its old name in the commit, while orders_new is
  // taken.
  store.dispatch(pressSideBox(customers.row, 'left'));
  expect(await store.dispatch(saveDecisions)).toBe(true);
  store.getState().dialogs[0]!.answer();
  await reviewed;

  expect(repository.git('log', '-1', '--format=%s')).toBe('Only orders');
  expect(listNames(repository.git('show', 'HEAD:shop.json'))).toEqual(['customers', 'orders_new']);
  // The file in the folder still has both new names, so the rename of customers is left for
  // another commit.
  expect(listNames(repository.read('shop.json'))).toEqual(['customers_new', 'orders_new']);
});

test('a model that was deleted is committed as deleted, also when somebody looked for what to keep of it', async () => {
  // The second file is there so that the commit still has something in it once the model is gone.
  using repository = createTestRepository({ files: { 'README.md': '', 'shop.json': toText((entity) => entity) } });
  rmSync(join(repository.folder, 'shop.json'));
  await store.dispatch(openLocalRepository(repository.folder));
  store.dispatch(gitActionChanged({ action: 'commit', inputs: { message: 'Closed' } }));
  const reviewed = store.dispatch(reviewChanges({ compareType: 'commit' }));
  await expect.poll(() => getShownFile(store.getState())?.comparison).toBeDefined();
  const customers = getComparedRows(store.getState()).find(({ row }) => row.item.id === 'customers')!;
  // Keeping the whole committed side means that nothing is deleted, and so nothing is left to
  // commit.
  store.dispatch(mergeAll('left'));
  // Not awaited yet: it ends only after the message box, which lies second in the list behind the
  // review's own dialog, has been answered.
  const refused = store.dispatch(saveDecisions);
  await expect.poll(() => store.getState().dialogs[1]?.request).toMatchObject({ message: 'No changes to commit' });
  store.getState().dialogs[1]!.answer();
  expect(await refused).toBe(false);

  store.dispatch(mergeAll('right'));
  // The box is pressed twice, so that the row has been touched although the deletion is still to
  // be committed whole.
  for (let times = 0; times < 2; times += 1) store.dispatch(pressSideBox(customers.row, 'left'));
  expect(await store.dispatch(saveDecisions)).toBe(true);
  store.getState().dialogs[0]!.answer();
  await reviewed;
  expect(repository.git('ls-tree', '--name-only', 'HEAD')).toBe('README.md');
});

test('a new model is reviewed as additions alone', async () => {
  using repository = createTestRepository({ files: { 'README.md': '' } });
  repository.write({ 'shop.json': toText((entity) => entity) });
  await store.dispatch(openLocalRepository(repository.folder));
  const reviewed = store.dispatch(reviewChanges({ compareType: 'commit' }));
  await expect.poll(() => getShownFile(store.getState())?.comparison).toBeDefined();
  const { differences = [] } = getShownFile(store.getState())?.comparison ?? {};
  // The set must hold undefined and nothing else. An empty list of differences would fail as well,
  // as its set would be empty.
  expect(new Set(differences.map(({ left }) => left))).toEqual(new Set([undefined]));
  store.getState().dialogs[0]!.answer();
  await reviewed;
});
