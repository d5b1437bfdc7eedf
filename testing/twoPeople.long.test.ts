/*
 * Lets two people work on clones of one repository, each with a window store and a main process
 * but no page, against a git server that asks for a password. `sitDown` clones and opens the
 * model, and what it returns commits changes and lists the entities. The tests alternate commits,
 * pushes and pulls, so each step depends on what the other person has pushed before. They cover
 * changes that are joined without a question and those that need a decision.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { mongoDbTarget } from '../config/builtInTargets.ts';
import { readModelFile } from '../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../formats/modelFile/writeModelFile.ts';
import type { Entity } from '../model/entity.ts';
import '../ui/app/features.ts';
import { getComparedRows, getShownFile } from '../ui/comparing/comparing.ts';
import type { ShownRow } from '../ui/comparing/shownRows.ts';
import { takeSide } from '../ui/comparing/decide.ts';
import { saveDecisions } from '../ui/comparing/saveDecisions.ts';
import { commitFiles, pushCommits } from '../ui/git/actions/localChanges.ts';
import { pullCommits } from '../ui/git/actions/merging.ts';
import { resolveConflicts } from '../ui/git/actions/resolveConflicts.ts';
import { watchRepository } from '../ui/git/watchRepository.ts';
import { cloneRepository } from '../ui/git/repository.ts';
import { getAction } from '../ui/git/gitContext.ts';
import { getChangedFiles } from '../ui/git/repositoryFiles.ts';
import type { Host } from '../ui/host/host.ts';
import { openProject } from '../ui/lifecycle/opening/openModel.ts';
import { saveProject } from '../ui/lifecycle/saving/saveModel.ts';
import { modelPropertiesChanged } from '../ui/store/mainModel.ts';
import { createWindowStore } from '../ui/store/store.ts';
import { shopLayout, shopModel } from './exampleShop.ts';
import { createTestRepository } from './gitRepository.ts';
import { openGitWindow } from './gitWindow.ts';
import { startGitServer } from './servers/gitServer.ts';

/**
 * The clones of both tests lie in here, so each person needs a name that no other test uses.
 */
const folder = mkdtempSync(join(tmpdir(), 'two-people-'));
afterAll(() => rmSync(folder, { recursive: true }));

const shop = {
  model: { ...shopModel, id: '11111111-2222-4333-8444-555555555555', dbVendor: 'MongoDB' },
  layout: shopLayout,
};
const text = prepareModelContentForSave({ document: shop, target: mongoDbTarget, applicationVersion: '6.3.0' });

/** A window without a page, with somebody who knows the password, if not at once. */
const sitDown = async (name: string, address: string) => {
  // The first attempt to log in fails and the second succeeds, which also tests that the question
  // is repeated. Further questions would get an empty password.
  const passwords = ['wrong', 'secret'];
  const main = openGitWindow(() => ({ username: 'ann', password: passwords.shift() ?? '' }));
  // Only these two parts of a host exist here, hence the cast. An action that needs another part
  // would find `undefined`.
  const host = { main, start: await main.request('window:start') } as unknown as Host;
  const { dispatch, getState } = createWindowStore({ services: { host }, isChecked: true });
  dispatch(watchRepository);

  const destinationFolderPath = join(folder, name);
  expect(await dispatch(cloneRepository({ repositoryUrl: address, destinationFolderPath }))).toBe(true);
  expect(await dispatch(openProject({ path: join(destinationFolderPath, 'shop.json') }))).toBe(true);
  return {
    dispatch,
    getState,
    main,
    // Changes the model in the store, saves it and commits the file. `change` is called with each
    // entity and has to return those it doesn't mean as they are.
    commit: async (change: (entity: Entity) => Entity) => {
      const { collections = [] } = getState().mainModel;
      dispatch(modelPropertiesChanged({ collections: collections.map(change) }));
      expect(await dispatch(saveProject())).toBe(true);
      // The list of changed files catches up some time after saving, and a commit before that
      // would find nothing to commit.
      await expect.poll(() => getChangedFiles(getState().gitContext.files)).toHaveLength(1);
      expect(await dispatch(commitFiles('Change the shop'))).toBe(true);
    },
    /** What the window shows, which is what the file holds. */
    listEntities: () => {
      const { mainModel, targets } = getState();
      const reading = readModelFile(readFileSync(join(destinationFolderPath, 'shop.json'), 'utf8'), targets);
      // The saved file has to hold the same collections as the store, so the list that follows is
      // true of both.
      expect(reading).toMatchObject({ kind: 'document', document: { model: { collections: mainModel.collections } } });
      return mainModel.collections?.map(({ collectionName, properties = [] }) =>
        [collectionName, ...properties.map(({ name }) => name)].join(' '),
      );
    },
  };
};

/**
 * The id stays, so an entity can still be found by its old name after it was renamed.
 */
const renaming = (id: string, collectionName: string) => (entity: Entity) =>
  entity.id === id ? { ...entity, collectionName } : entity;

/**
 * The id of the new field equals its name, which lets an index refer to it as `paidAt`.
 */
const addingField = (id: string, name: string) => (entity: Entity) =>
  entity.id === id
    ? { ...entity, properties: [...(entity.properties ?? []), { id: name, name, type: 'string' }] }
    : entity;

test('two people change one model, and the shared one holds the work of both', { timeout: 300_000 }, async () => {
  // `using` disposes of the repository when the test ends, even if it fails.
  using shared = createTestRepository({ isBare: true, files: { 'shop.json': text } });
  const server = await startGitServer({ repository: shared, password: 'secret' });
  const ann = await sitDown('ann', server.address);
  const ben = await sitDown('ben', server.address);

  // Both add an attribute in the same place. Git stops there, but nobody is asked about it.
  await ann.commit(addingField('orders', 'paidAt'));
  expect(await ann.dispatch(pushCommits)).toBe(true);
  await ben.commit(addingField('orders', 'note'));
  // The push isn't awaited yet, since it ends only after its dialog was answered.
  const refused = ben.dispatch(pushCommits);
  await expect.poll(() => ben.getState().dialogs).toHaveLength(1);
  expect(ben.getState().dialogs[0]!.request).toMatchObject({ message: expect.stringContaining('Pull them first') });
  ben.getState().dialogs[0]!.answer();
  expect(await refused).toBe(false);
  expect(await ben.dispatch(pullCommits())).toBe(true);
  // Joining the two lines of work takes a commit, which is listed among the steps of the pull.
  expect(getAction(ben.getState(), 'pull').actionStatuses.map(({ label }) => label)).toContain(
    'GIT_CONTEXT_ACTIONS_COMMANDS_COMMIT',
  );
  // Both fields are kept: the one from Ben's window comes first and the pulled one behind it.
  expect(ben.listEntities()).toEqual(['customers customerId address', 'orders orderId buyer note paidAt']);
  expect(await ben.dispatch(pushCommits)).toBe(true);

  // Now both rename the same entity.
  expect(await ann.dispatch(pullCommits())).toBe(true);
  await ann.commit(renaming('customers', 'buyers'));
  expect(await ann.dispatch(pushCommits)).toBe(true);
  // The inner call renames first. The field is added all the same, because the id is still
  // `customers`.
  await ben.commit((entity) => addingField('customers', 'email')(renaming('customers', 'people')(entity)));
  // Two different names for one entity can't be joined, so the pull stops and leaves the merge
  // open.
  expect(await ben.dispatch(pullCommits())).toBe(false);
  expect(ben.getState().gitContext).toMatchObject({
    isMergeInProgress: true,
    mergeConflicts: [{ filePath: 'shop.json' }],
  });

  // This runs until the conflicts are decided and saved, so it is awaited further down.
  const solved = ben.dispatch(resolveConflicts('solveConflicts', 'pull'));
  await expect.poll(() => getShownFile(ben.getState())).toBeDefined();
  // The rename is expected as a conflict of a collection. Other rows are differences that need no
  // decision here.
  const [{ row }] = getComparedRows(ben.getState()).filter(
    ({ row: { isConflict, category } }) => isConflict && category === 'collection',
  ) as [ShownRow];
  expect(row.item.id).toBe('customers');
  // The right side is the pulled one, with the name `buyers`. The decision covers only this row,
  // so the field `email` survives.
  ben.dispatch(takeSide(row, 'right'));
  expect(await ben.dispatch(saveDecisions)).toBe(true);
  ben.getState().dialogs[0]!.answer();
  expect(await solved).toBe(true);
  expect(await ben.dispatch(pushCommits)).toBe(true);
  expect(await ann.dispatch(pullCommits())).toBe(true);
  expect(ann.listEntities()).toEqual(['buyers customerId address email', 'orders orderId buyer note paidAt']);
  // After the last pull, both clones show the same model.
  expect(ben.listEntities()).toEqual(ann.listEntities());
});

test(
  'a model whose lines git could join is merged as a model, and asks where one side needs what is gone',
  { timeout: 300_000 },
  async () => {
    using shared = createTestRepository({ isBare: true, files: { 'shop.json': text } });
    const server = await startGitServer({ repository: shared, password: 'secret' });
    const ann = await sitDown('ann-joins', server.address);
    const ben = await sitDown('ben-joins', server.address);

    // The two changes are in different entities, so the pull joins them without a question.
    await ann.commit(addingField('orders', 'paidAt'));
    expect(await ann.dispatch(pushCommits)).toBe(true);
    await ben.commit(renaming('customers', 'buyers'));
    expect(await ben.dispatch(pullCommits())).toBe(true);
    expect(ben.listEntities()).toEqual(['buyers customerId address', 'orders orderId buyer paidAt']);
    expect(ben.getState().gitContext).toMatchObject({ isMergeInProgress: false, mergeConflicts: [] });
    expect(await ben.dispatch(pushCommits)).toBe(true);
    expect(await ann.dispatch(pullCommits())).toBe(true);

    // One drops a field, and the other one has an index on it.
    const index = { id: 'byPayment', name: 'byPayment', key: [{ keyId: 'paidAt', type: 'ascending' }] };
    // This runs over all entities, but only `orders` has a field with this id.
    await ann.commit((entity) => ({
      ...entity,
      properties: entity.properties?.filter(({ id }) => id !== 'paidAt'),
    }));
    expect(await ann.dispatch(pushCommits)).toBe(true);
    await ben.commit((entity) => (entity.id === 'orders' ? { ...entity, indexes: [index] } : entity));
    expect(await ben.dispatch(pullCommits())).toBe(false);
    // The file counts as conflicted though its number of conflicts is zero: no single place was
    // changed by both, but the index needs a field that the other side has dropped.
    expect(ben.getState().gitContext.mergeConflicts).toMatchObject([{ filePath: 'shop.json', conflictsNumber: 0 }]);
    // Undoing leads back to the state before the pull. `paidAt` is there again, and the file
    // agrees, since `listEntities` compares it too.
    expect(await ben.dispatch(resolveConflicts('undoOperation'))).toBe(true);
    expect(ben.listEntities()).toEqual(['buyers customerId address', 'orders orderId buyer paidAt']);
  },
);
