/*
 * Drives comparisons from start to end through the store and real files. A typical test writes two
 * models, or hands over versions as a repository would, dispatches the comparison without awaiting
 * it, and waits until its window is up. It then acts through the same actions as the window and
 * checks the state, the merged model or the file on disk. The comparison window is the first entry
 * in the list of dialogs and whatever opens in front of it is the last, so the helpers depend on
 * that order. The promise of a comparison that has opened its window is awaited only after the
 * window was answered, otherwise the test would hang.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import type { FileVersions } from '../../common/git/records.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { readModelFile } from '../../formats/modelFile/readModelFile.ts';
import type { Document } from '../../model/document.ts';
import type { Field } from '../../model/field.ts';
import { changeChildren } from '../../modelling/edits/fieldTree.ts';
import { answer, pathOf, rename, shop, store } from '../../testing/windowRun.ts';
import { closeWindow as closeApplication } from '../lifecycle/closeModel.ts';
import { saveProject } from '../lifecycle/saving/saveModel.ts';
import { openModelFile } from '../lifecycle/withoutQuestions.ts';
import { targetsChanged } from '../store/targets.ts';
import { compareFiles, openModel } from './compareFiles.ts';
import { getComparedRows, getCurrentRow, getShownFile } from './comparing.ts';
import { pressSideBox } from './decide.ts';
import { listUndecided } from './conflicts.ts';
import { gitAutoModelComparison, gitModelComparison } from './gitComparison.ts';
import { changeFilter, chooseRow, getDifferenceIndex, goToDifference } from './rowActions.ts';
import { changeControls, showFile, swapModels } from './runComparison.ts';
import { saveDecisions } from './saveDecisions.ts';
import { saveDeltaModel, turnDelta } from './saveDeltaModel.ts';
import { saveModelToFile } from './saveMergedModel.ts';

/**
 * The application version is fixed, so two texts of equal documents can be compared as strings.
 */
const toText = (document: Document): string =>
  prepareModelContentForSave({ document, target: mongoDbTarget, applicationVersion: '6.3.0' });

/**
 * Writing a name a second time replaces the file, which is how a test changes a file behind the
 * back of a running comparison.
 */
const write = (name: string, document: Document): string => {
  const path = pathOf(name);
  writeFileSync(path, toText(document));
  return path;
};

/**
 * Copies the shop and replaces properties of one entity. The layout stays that of the shop, and an
 * id that matches no entity gives an unchanged model. The change may contain an id of its own, as
 * where "orders" becomes "renewed".
 */
const changeEntity = (id: string, change: object): Document => ({
  ...shop,
  model: {
    ...shop.model,
    collections: shop.model.collections?.map((entity) => (entity.id === id ? { ...entity, ...change } : entity)),
  },
});

const note: Field = { id: 'note', name: 'note', type: 'string' };
const [, orders] = shop.model.collections!;
/**
 * Against the shop this gives exactly two differences, "orders modified" for the name and
 * "orders/note added" for the field. Several tests rely on that pair: one can be decided without
 * the other.
 */
const renamed = changeEntity('orders', { collectionName: 'purchases', properties: [...orders!.properties!, note] });

/**
 * Files are read and compared asynchronously, so the window has to be polled for. It must be the
 * first dialog; a message that came up instead lets the wait fail.
 */
const waitForWindow = () => expect.poll(() => store.getState().dialogs[0]?.name).toBe('comparisonDialog');
/**
 * Each difference becomes its key and its types, as in "orders/note added". The result is
 * undefined as long as no file is shown or the shown one has no comparison.
 */
const listDifferences = () =>
  getShownFile(store.getState())?.comparison?.differences.map(({ key, types }) => `${key} ${types.join()}`);
/**
 * Looks only among the rows of the shown file. A key without a row makes this throw, so a mistyped
 * key can't pass as a press without effect.
 */
const press = (key: string, side: 'left' | 'right') =>
  store.dispatch(pressSideBox(getComparedRows(store.getState()).find(({ row }) => row.key === key)!.row, side));
/** Answers what has opened in front of the comparison. */
const answerInFront = async (name: string, given?: unknown): Promise<void> => {
  // Waiting for the name, and not just for some dialog, keeps the answer from going to the
  // comparison window while the expected one hasn't opened yet.
  await expect.poll(() => store.getState().dialogs.at(-1)?.name).toBe(name);
  store.getState().dialogs.at(-1)!.answer(given);
};
/**
 * Answers with nothing, and does nothing if no dialog is left.
 */
const closeWindow = () => store.getState().dialogs[0]?.answer();

test('two files of one name are told apart by their folders', async () => {
  // The write helper creates no folders, so this one has to be there first.
  mkdirSync(pathOf('models/old'));
  const paths = { left: write('models/shop.json', shop), right: write('models/old/shop.json', shop) };
  const shown = store.dispatch(compareFiles(paths));
  await waitForWindow();
  const { left, right } = getShownFile(store.getState())!.sides;
  // Both files lie under "models/", so only what differs below it is shown: nothing for the left
  // one, "old/" for the right one.
  expect([left, right].map(({ title, detail }) => [title, detail])).toEqual([
    ['shop.json', ''],
    ['shop.json', 'old/'],
  ]);
  closeWindow();
  await shown;
});

test('the merged file has what was decided, and opens as it is; no save that fails takes a decision away', async () => {
  const shown = store.dispatch(compareFiles({ left: write('a.json', shop), right: write('b.json', renamed) }));
  await waitForWindow();
  expect(listDifferences()).toEqual(['orders modified', 'orders/note added']);

  // Takes the old name back and leaves the added field alone. The merged file therefore has
  // "orders" from the left and "note" from the right.
  press('orders', 'left');
  const { decisions } = getShownFile(store.getState())!;
  const save = async (path?: string) => {
    const saved = store.dispatch(saveDecisions);
    // Without a path the file dialog is answered with undefined, which counts as cancelled.
    await answerInFront('fileDialog', path && [path]);
    return saved;
  };
  expect(await save()).toBe(false);
  // The folder doesn't exist, so writing fails and the person gets a message before the save ends
  // with false.
  const failed = save(pathOf('missing/merged.json'));
  await answerInFront('messageBox');
  expect(await failed).toBe(false);
  // Compares by identity: neither the cancelled nor the failed save may even replace the decisions
  // by an equal copy.
  expect(getShownFile(store.getState())!.decisions).toBe(decisions);

  expect(await save(pathOf('merged.json'))).toBe(true);
  const text = readFileSync(pathOf('merged.json'), 'utf8');
  const reading = readModelFile(text, store.getState().targets);
  // The shop as a fallback can't hide a failed reading, as its orders have no "note" and its id is
  // the one ruled out below.
  const merged = reading.kind === 'document' ? reading.document : shop;
  expect(
    merged.model.collections?.map((entity) => [entity.collectionName, ...entity.properties!.map(({ name }) => name)]),
  ).toEqual([
    ['customers', 'customerId', 'address'],
    ['orders', 'orderId', 'buyer', 'note'],
  ]);
  // Two files of one id would count as one model.
  expect(merged.model.id).not.toBe(shop.model.id);
  // Only the version may differ between the saved text and the one that the helper writes. With
  // that evened out, reading the file and writing it again has to give the same text.
  expect(toText(merged)).toBe(text.replace(/"version": ".*"/, '"version": "6.3.0"'));
  store.getState().dialogs.forEach((dialog) => dialog.answer());
  expect(await shown).toBe(true);
  // Closing the window also clears the compared files from the state.
  expect(store.getState().comparing.files.size).toBe(0);
});

test('what a nightly import has put into a compared file meanwhile is not replaced unasked, and joins the comparison', async () => {
  const paths = { left: write('a.json', shop), right: write('b.json', renamed) };
  const shown = store.dispatch(compareFiles(paths));
  await waitForWindow();
  // Changes the right file after the comparison has read it, so the version on disk is no longer
  // the one that was compared.
  write('b.json', { ...renamed, model: { ...renamed.model, modelName: 'Nightly' } });
  const saved = store.dispatch(saveDecisions);
  await answerInFront('fileDialog', [paths.right]);
  // Choosing to merge ends this save with false. The file keeps its new content, and the right
  // side is read again, so the new model name turns up in the comparison.
  await answerInFront('messageBox', 'merge');
  expect(await saved).toBe(false);
  expect(readFileSync(paths.right, 'utf8')).toContain('Nightly');
  expect(getShownFile(store.getState())?.sides.right.document?.model.modelName).toBe('Nightly');
  closeWindow();
  await shown;
});

test('a second tick while the first one is compared counts as well', async () => {
  const shown = store.dispatch(compareFiles({ left: write('a.json', shop), right: write('b.json', renamed) }));
  await waitForWindow();
  // Deliberately not awaited: the second change has to arrive while the first is still being
  // worked on. If each started from the controls of the last finished comparison, the first
  // setting would be lost.
  const first = store.dispatch(changeControls({ ignoreExtraProperties: true }));
  await store.dispatch(changeControls({ matching: 'businessName' }));
  await first;
  expect(getShownFile(store.getState())?.controls).toEqual({ ignoreExtraProperties: true, matching: 'businessName' });
  closeWindow();
  await shown;
});

test('an entity that was deleted and created anew is there once, beside one that was renamed', async () => {
  // The same entity under a new id and with one more field, so only its name still connects it
  // with "orders" on the left.
  const again = changeEntity('orders', { id: 'renewed', properties: [...orders!.properties!, note] }).model;
  // The other entity is the reverse case: it keeps its id and loses its name. One pair has to be
  // found by name and the other by id within the same comparison.
  const collections = again.collections?.map((each) =>
    each.id === 'renewed' ? each : { ...each, collectionName: 'us' },
  );
  // Without relationships none can refer to the id "orders", which this model no longer has.
  const model = { ...shop.model, collections, relationships: [] };
  const right = write('again.json', { ...shop, model });
  const shown = store.dispatch(compareFiles({ left: write('shop.json', shop), right }));
  await waitForWindow();
  // The added field is listed under "orders", so the renewed entity was paired with the old one.
  // Unpaired, it would show as one deletion and one addition.
  expect(listDifferences()).toEqual(expect.arrayContaining(['customers modified', 'orders/note added']));
  expect(listDifferences()).not.toContain('orders deleted');
  closeWindow();
  await shown;
});

test('an entity that is left out after all goes with its relationships, and brings them back', async () => {
  const { collections, relationships } = shop.model;
  // Keeps only the second entity, so "customers" is gone on the right, and with it the
  // relationships.
  const without = { ...shop.model, collections: [collections![1]!], relationships: [] };
  void store.dispatch(
    compareFiles({ left: write('a.json', shop), right: write('b.json', { ...shop, model: without }) }),
  );
  await waitForWindow();
  const listMerged = () => {
    const { comparison, decisions } = getShownFile(store.getState())!;
    // The merging is written to run in slices. Here atOnce runs it through without pauses, so the
    // result can be checked in the same step.
    return atOnce(mergeModels(comparison!, decisions)).model.relationships?.map(({ id }) => id);
  };
  const all = relationships?.map(({ id }) => id);
  // That a diagram view no longer shows it says nothing of its relationships.
  press('overview/customers', 'left');
  expect(listMerged()).toEqual(all);
  // The merged model starts with the relationships although the right side has none. This press
  // leaves the entity out and takes them along; the same press again restores both.
  press('customers', 'left');
  expect(listMerged()).toEqual([]);
  press('customers', 'left');
  expect(listMerged()).toEqual(all);
  closeWindow();
});

test('a person goes through the differences that the filter shows, from the first one on', async () => {
  void store.dispatch(compareFiles({ left: write('a.json', shop), right: write('b.json', renamed) }));
  await waitForWindow();
  const goOn = () => {
    // The index may run past the last difference. The third step in the list below shows what
    // happens then: the last one stays chosen.
    store.dispatch(goToDifference(getDifferenceIndex(store.getState()) + 1));
    return getShownFile(store.getState())!.currentKey;
  };
  store.dispatch(chooseRow(getComparedRows(store.getState())[0]!.row.key));
  expect([goOn(), goOn(), goOn()]).toEqual(['orders', 'orders/note', 'orders/note']);
  store.dispatch(chooseRow('orders'));
  store.dispatch(changeFilter('modifications'));
  // The added field is hidden by this filter, which leaves "orders" as the only difference. Going
  // on from it has nowhere to go and stays there.
  expect([goOn(), getShownFile(store.getState())!.filter]).toEqual(['orders', 'modifications']);

  // Neither shows the chosen row.
  for (const filter of ['moves', 'matches'] as const) {
    store.dispatch(chooseRow('orders'));
    store.dispatch(changeFilter(filter));
    // The filter has to take effect even though it hides the row that was chosen just before.
    expect(getShownFile(store.getState())!.filter).toBe(filter);
  }
  closeWindow();
});

test('closing the application asks about decisions that no file has yet', async () => {
  void store.dispatch(compareFiles({ left: write('a.json', shop), right: write('b.json', renamed) }));
  await waitForWindow();
  press('orders', 'left');
  // Runs beside the open comparison, whose one decision is unsaved. Cancelling the question has to
  // leave the comparison window where it was.
  const closed = store.dispatch(closeApplication());
  await answerInFront('messageBox', 'cancel');
  await closed;
  expect(store.getState().dialogs[0]?.name).toBe('comparisonDialog');
  closeWindow();
});

test('the open model is compared as it is in the window', async () => {
  const path = write('a.json', shop);
  await store.dispatch(openModelFile(path));
  // Changes the model in the window only, the file keeps the old name. The single difference
  // therefore proves that the right side wasn't read from disk.
  rename('Store');
  void store.dispatch(compareFiles({ left: path, right: openModel }));
  await waitForWindow();
  expect(listDifferences()).toHaveLength(1);
  closeWindow();
});

test('a merged model in the file of the open one is offered in its place, and no save takes it away unasked', async () => {
  const path = write('a.json', shop);
  await store.dispatch(openModelFile(path));
  // Writes a different model over the file that the open one came from. The save is complete
  // before the offer to show the new file is answered.
  const saved = store.dispatch(saveModelToFile(renamed, 'merged'));
  await answer([path]);
  expect(await saved).toBe(true);
  expect(await answer()).toContain('replaced the file of the open model');

  rename('Store');
  // The offer got no answer, so the old model is still open while its file holds the merged one.
  // Saving has to ask first, and cancelling ends it with false.
  const savedAgain = store.dispatch(saveProject());
  expect(await answer('cancel')).toContain('Saving would replace');
  expect(await savedAgain).toBe(false);
});

test('a delta model is no version of a model: neither takes the place of the other', async () => {
  const right = write('b.json', renamed);
  void store.dispatch(compareFiles({ left: write('a.json', shop), right }));
  await waitForWindow();
  const saved = store.dispatch(saveDeltaModel);
  // Picks one of the two compared files as the place for the delta model. A message follows, and
  // the file has to stay the same to the last character.
  await answerInFront('fileDialog', [right]);
  await answerInFront('messageBox');
  expect(await saved).toBe(false);
  expect(readFileSync(right, 'utf8')).toBe(toText(renamed));

  const apart = store.dispatch(saveDeltaModel);
  await answerInFront('fileDialog', [pathOf('changes.json')]);
  // A message also comes after a save that worked, so only the returned value tells the two cases
  // apart.
  await answerInFront('messageBox');
  expect(await apart).toBe(true);
  const reading = readModelFile(readFileSync(pathOf('changes.json'), 'utf8'), store.getState().targets);
  // The cast checks nothing at run time. If the reading had failed there would be no document, and
  // taking the layout from it would throw and fail the test.
  const { layout } = (reading as Extract<typeof reading, { kind: 'document' }>).document;
  // Its box shows more than the first rows.
  expect(layout.erd[0]?.height).toBeGreaterThan(300);
  closeWindow();

  // The flag alone makes this copy of the shop a delta model. The comparison is refused with a
  // message and ends with false, without a window.
  const delta = write('delta.json', { ...shop, model: { ...shop.model, compMode: true } });
  const shown = store.dispatch(compareFiles({ left: right, right: delta }));
  expect(await answer()).toContain('delta model');
  expect(await shown).toBe(false);
});

test('a delta model leads to the open model, unless the person turns it', async () => {
  await store.dispatch(openModelFile(write('a.json', renamed)));
  // The open model is on the left here, so the test can tell "towards the open model" from
  // "towards the right side".
  void store.dispatch(compareFiles({ left: openModel, right: write('b.json', shop) }));
  await waitForWindow();
  const saveDelta = async (name: string) => {
    const saved = store.dispatch(saveDeltaModel);
    await answerInFront('fileDialog', [pathOf(name)]);
    await answerInFront('messageBox');
    await saved;
    // Finds the first old value in the saved delta. Leading from the file to the open model, the
    // name goes from "orders" to "purchases", so the old one is "orders"; turned around, it is
    // "purchases".
    return /"old": "(\w+)"/.exec(readFileSync(pathOf(name), 'utf8'))?.[1];
  };
  const there = await saveDelta('there.json');
  store.dispatch(turnDelta);
  const back = await saveDelta('back.json');
  expect([there, back]).toEqual(['orders', 'purchases']);
  closeWindow();
});

test('versions of a repository: what one lacks is all new, what is no model goes line by line', async () => {
  const lost = { compareType: 'commit', filesForReview: [{ filePath: 'a' }] } as const;
  const getVersions = () => Promise.reject(new Error('No such commit'));
  // A failure while the versions are fetched reaches the caller as a rejection.
  await expect(store.dispatch(gitModelComparison({ ...lost, getVersions }))).rejects.toThrow('No such commit');
  const versions: Readonly<Record<string, FileVersions>> = {
    'new.json': { current: '', incoming: toText(shop) },
    'notes.md': { current: 'old', incoming: 'new' },
    'logo.png': { current: '', incoming: '\x89PNG\0' },
  };
  void store.dispatch(
    gitModelComparison({
      compareType: 'commit',
      filesForReview: Object.keys(versions).map((filePath) => ({ filePath })),
      getVersions: ({ filePath }) => Promise.resolve(versions[filePath]!),
    }),
  );
  await waitForWindow();
  // There is a list of differences although one side has no model. That side is compared as if it
  // were empty, so each entity of the other one is an addition.
  expect(listDifferences()).toContain('customers added');
  expect(getShownFile(store.getState())!.sides.left).toMatchObject({
    title: 'Current',
    detail: 'Preview not available (new file)',
  });
  await store.dispatch(showFile(1));
  expect(getShownFile(store.getState())!.sides).toMatchObject({ left: { text: 'old' }, right: { text: 'new' } });
  await store.dispatch(showFile(2));
  expect(getShownFile(store.getState())!.sides.obstacle).toBe('Preview not available (binary file)');
  closeWindow();
});

test('a model in conflict that one side has deleted stays or goes whole; one that both have added is theirs', async () => {
  const versions: Readonly<Record<string, FileVersions>> = {
    deleted: { base: toText(shop), current: toText(renamed), incoming: '' },
    added: { current: toText(shop), incoming: toText(changeEntity('orders', { collectionName: 'purchases' })) },
  };
  // Stands in for the saving of a solved conflict: it reports success and writes nothing.
  const merge = { action: 'Solve', save: () => () => Promise.resolve(true) };
  void store.dispatch(
    gitModelComparison({
      compareType: 'conflicts',
      filesForReview: Object.keys(versions).map((filePath) => ({ filePath })),
      getVersions: ({ filePath }) => Promise.resolve(versions[filePath]!),
      merge,
    }),
  );
  await waitForWindow();
  // With one side deleted there are no two models to compare, so the file can only be decided as a
  // whole.
  expect(getShownFile(store.getState())!.comparison).toBeUndefined();

  // This file has no base, so nothing tells which side has changed the name, and the difference
  // needs a decision.
  await store.dispatch(showFile(1));
  const ask = async (choice: string) => {
    const saved = store.dispatch(saveDecisions);
    await expect.poll(() => store.getState().dialogs).toHaveLength(2);
    const { request, answer: choose } = store.getState().dialogs[1]!;
    // Either name may come first, because the sides are exchanged between the two calls.
    expect(request).toMatchObject({ message: expect.stringMatching(/added: (orders|purchases) \/ /) });
    choose(choice);
    return saved;
  };
  // Asking to see the conflict goes back to the window and saves nothing.
  expect(await ask('show')).toBe(false);
  await store.dispatch(swapModels);
  expect(await ask('take')).toBe(true);
  // Awaited without anyone answering: if the question came again, the test would hang here. The
  // answer given before must have been kept as a decision.
  expect(await store.dispatch(saveDecisions)).toBe(true);
  press('orders', 'left');
  expect(await store.dispatch(saveDecisions)).toBe(true);
  closeWindow();
});

test('conflicts are shown first, the question about them names each in full, and an answer decides only about them', async () => {
  // Builds one version of the address with changes to its first field, the street, and its second,
  // the city. The city's changes are also written into the description of "customers", so the
  // entity has a one-sided difference of its own, ahead of the conflict.
  const withFields = (street: object, city: object): string => {
    const { model } = changeEntity('customers', { description: JSON.stringify(city) });
    const inAddress = ['customers', 'address'];
    const changed = changeChildren(model, inAddress, ([first, second]) => [
      { ...first!, ...street },
      { ...second!, ...city },
    ]);
    return toText({ ...shop, model: changed });
  };
  // Only the maximum length of the street is changed on both sides, from 1 to 2 and to 3. The
  // description of the street comes from the current side alone and that of the city from the
  // incoming one, so neither is in conflict.
  const versions = {
    base: withFields({ maxLength: 1 }, {}),
    current: withFields({ maxLength: 2, description: 'Only here' }, {}),
    incoming: withFields({ maxLength: 3 }, { description: 'Nobody is asked about this' }),
  };
  void store.dispatch(
    gitModelComparison({
      compareType: 'conflicts',
      filesForReview: [{ filePath: 'shop.json' }],
      getVersions: () => Promise.resolve(versions),
      merge: { action: 'Solve', save: () => () => Promise.resolve(true) },
    }),
  );
  await waitForWindow();
  // The entity "customers" differs as well and comes earlier in the tree, but has no conflict.
  // Starting at the street shows that the first conflict goes before the first difference.
  expect(getCurrentRow(store.getState())?.row).toMatchObject({ isConflict: true, key: 'customers/address/street' });
  const saved = store.dispatch(saveDecisions);
  await expect.poll(() => store.getState().dialogs).toHaveLength(2);
  const { request, answer: choose } = store.getState().dialogs[1]!;
  // The pattern is anchored at the end, so a second line for the street's description or for the
  // city would fail it.
  expect(request).toMatchObject({ message: expect.stringMatching(/:\n\ncustomers\.address\.street: Max length$/) });
  choose('cancel');
  await saved;

  // Exchanging the sides decides nothing.
  for (const _ of ['there', 'back']) {
    await store.dispatch(swapModels);
    const { row } = getCurrentRow(store.getState())!;
    expect(listUndecided(getShownFile(store.getState())!, row)).toEqual(['maxLength']);
  }

  // Nothing is ticked yet, so the first press takes what the side has, though the merged model has that already.
  press('customers/address/street', 'right');
  // Pressing right settles the maximum length, which becomes 3. The description stays with the
  // left, the only side that has changed it, so "Only here" survives the press.
  const { decisions } = getShownFile(store.getState())!;
  expect(decisions.get('customers/address/street')).toEqual({
    properties: { maxLength: 'right', description: 'left' },
  });
  expect(await store.dispatch(saveDecisions)).toBe(true);
  closeWindow();
});

test('a conflict in which no change meets another needs no person', async () => {
  // Every box moves 50 to the right while the model itself stays the same.
  const moved = { ...shop, layout: { ...shop.layout, erd: shop.layout.erd.map((box) => ({ ...box, x: box.x + 50 })) } };
  // Drops the first entity but keeps the relationships of the shop.
  const withoutEntity = { ...shop, model: { ...shop.model, collections: shop.model.collections!.slice(1) } };
  // Only the first two can be solved alone. In "moved" just the layout differs, and in "apart" the
  // base shows that one side changed the model and the other the layout. In "renamed" there is no
  // base to tell whose name is newer.
  const versions: Readonly<Record<string, FileVersions>> = {
    moved: { current: toText(shop), incoming: toText(moved) },
    apart: { base: toText(shop), current: toText(renamed), incoming: toText(moved) },
    renamed: { current: toText(shop), incoming: toText(renamed) },
    deleted: { current: toText(shop), incoming: '' },
    stubborn: { current: toText(shop), incoming: toText(shop) },
    // A relationship would be gone unseen.
    broken: { base: toText(shop), current: toText(shop), incoming: toText(withoutEntity) },
  };
  const sorted = await store.dispatch(
    gitAutoModelComparison({
      conflictedModels: Object.keys(versions).map((filePath) => ({
        filePath,
        isQuorvelanModel: true,
        isUnresolvable: filePath === 'stubborn',
      })),
      getVersions: ({ filePath }) => Promise.resolve(versions[filePath]!),
    }),
  );
  expect(sorted.resolvableConflicts.map(({ filePath }) => filePath)).toEqual(['moved', 'apart']);
  const [, apart] = sorted.resolvableConflicts;
  // The merged layout has the moved boxes, although the rename came from the other side.
  expect(apart!.merged.layout.erd.map(({ x }) => x)).toEqual(moved.layout.erd.map(({ x }) => x));
  expect(sorted.unresolvableConflicts).toHaveLength(4);
});

test.each(['id', 'technicalName'] as const)(
  'exchanged sides, matched by %s, give the same merged model',
  async (matching) => {
    // For matching by name, the copy gets other ids: "orders" becomes "orders 2" wherever it
    // doesn't directly follow a key that ends in "ame", so names stay. The helper is defined
    // further down, which works because this callback runs only after the whole module has been
    // evaluated.
    const changed = matching === 'id' ? renamed : withOtherIds(changeEntity('orders', { properties: [note] }));
    void store.dispatch(compareFiles({ left: write('a.json', shop), right: write('b.json', changed) }));
    await waitForWindow();
    // Nothing here has set the matching, so it must have been chosen from the two models.
    expect(getShownFile(store.getState())!.controls.matching).toBe(matching);
    // The key is what stands before the blank. Deciding something before the exchange shows that
    // decisions are carried over, too.
    press(listDifferences()![0]!.split(' ')[0]!, 'left');
    const merge = () => {
      const { comparison, decisions } = getShownFile(store.getState())!;
      const { collections } = atOnce(mergeModels(comparison!, decisions)).model;
      return collections!.map((entity) => [
        entity.collectionName,
        entity.properties!.map(({ name }) => name).toSorted(),
      ]);
    };
    const before = merge();
    await store.dispatch(swapModels);
    expect(merge()).toEqual(before);
    closeWindow();
  },
);

test('whoever approves a move into a container that was left out gets the container, too', async () => {
  // The right side has a new bucket and has moved "orders" into it, so the move depends on a
  // second difference, the bucket itself.
  const bucket = { id: 'new', name: 'new', collectionIds: ['orders'] };
  const moved = changeEntity('orders', { bucketId: 'new' });
  const right = { ...moved, model: { ...moved.model, buckets: [...moved.model.buckets!, bucket] } };
  void store.dispatch(compareFiles({ left: write('a.json', shop), right: write('b.json', right) }));
  await waitForWindow();
  const findPlace = () => {
    const { comparison, decisions } = getShownFile(store.getState())!;
    return atOnce(mergeModels(comparison!, decisions)).model.collections?.find(({ id }) => id === 'orders')?.bucketId;
  };
  press('new', 'left');
  press('new', 'right');
  press('new', 'right');
  // After the three presses the bucket is left out. The entity can't stay in a bucket that the
  // merged model lacks, so it is back in "sales".
  expect(findPlace()).toBe('sales');
  // Approving the move needs its destination, so this press also overrides the earlier decision
  // against the bucket.
  press('orders', 'right');
  expect(findPlace()).toBe('new');
  closeWindow();
});

test('exchanged sides leave neighbours that have changed places where they were', async () => {
  // Reversing makes a copy, so the shop keeps "orderId" before "buyer" and only the right file has
  // them the other way round.
  const reordered = changeEntity('orders', { properties: orders!.properties!.toReversed() });
  void store.dispatch(compareFiles({ left: write('a.json', shop), right: write('b.json', reordered) }));
  await waitForWindow();
  const listMerged = () => {
    const { comparison, decisions } = getShownFile(store.getState())!;
    return atOnce(mergeModels(comparison!, decisions)).model.collections?.[1]?.properties?.map(({ id }) => id);
  };
  // Before any decision the merged model follows the order of the right file. Exchanging the sides
  // must not turn that into the order of whichever file is on the right now.
  expect(listMerged()).toEqual(['buyer', 'orderId']);
  await store.dispatch(swapModels);
  expect(listMerged()).toEqual(['buyer', 'orderId']);
  // The sides are exchanged at this point, so the right one is the untouched shop. Taking it
  // restores "orderId" before "buyer", and the next exchange has to keep that.
  press(listDifferences()![0]!.split(' ')[0]!, 'right');
  await store.dispatch(swapModels);
  expect(listMerged()).toEqual(['orderId', 'buyer']);
  closeWindow();
});

/** As if it had been made a second time. */
const withOtherIds = (document: Document): Document =>
  JSON.parse(
    JSON.stringify(document).replace(/(?<!ame":)"(customers|orders|customerId|address|orderId|buyer|note)"/g, '"$1 2"'),
  );

test('models of a plugin that is missing are merged as models once the person has installed it', async () => {
  const { targets } = store.getState();
  // Takes the target of the shop's models out of the registry, as if its plugin weren't installed.
  // The full map is kept to be put back later.
  store.dispatch(targetsChanged(new Map([...targets].filter(([link]) => link !== 'MONGODB'))));
  // Not awaited, since it can't finish before the question about the plugin is answered.
  const sorted = store.dispatch(
    gitAutoModelComparison({
      conflictedModels: [{ filePath: 'shop.json', isQuorvelanModel: true }],
      getVersions: () => Promise.resolve({ base: toText(shop), current: toText(shop), incoming: toText(renamed) }),
    }),
  );
  await expect.poll(() => store.getState().dialogs).toHaveLength(1);
  // Stands in for the installation. The target has to be back before the plugin manager is closed,
  // because the sorting then goes on and needs it to read the versions as models.
  store.dispatch(targetsChanged(targets));
  store.getState().dialogs[0]!.answer('ok');
  await expect.poll(() => store.getState().dialogs.at(-1)?.name).toBe('pluginManager');
  store.getState().dialogs.at(-1)!.answer();
  // Only the incoming side differs from the base, so once the versions are read as models the file
  // can be solved without a person.
  expect(await sorted).toMatchObject({ resolvableConflicts: [{ filePath: 'shop.json' }] });
});
