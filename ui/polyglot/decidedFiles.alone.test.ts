/*
 * Checks when opening a derived model asks about its polyglot source and when it keeps silent. It
 * is one long story: each step relies on the files, the saved state and the decisions that the
 * steps before have left, so steps can't be moved or run alone. Helpers close and reopen the model
 * and answer its dialogs in turn.
 */
import { readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { emptyLayout } from '../../model/layout.ts';
import { acceptUpdates } from '../../testing/acceptUpdates.ts';
import { polyglotShop } from '../../testing/polyglotShop.ts';
import { answer, pathOf, rename, startWindow, store } from '../../testing/windowRun.ts';
import { closeProject } from '../lifecycle/closeModel.ts';
import { openProject } from '../lifecycle/opening/openModel.ts';
import { saveProject } from '../lifecycle/saving/saveModel.ts';
import { saveProjectFromModel } from '../lifecycle/saving/saveGivenModel.ts';
import { deriveModelFile } from './byCommand.ts';
import { updateFromLinks } from './update.ts';

test('whoever has decided about a polyglot model is asked again once it has changed', async () => {
  const source = pathOf('models/source.json');
  const path = pathOf('models/derived.json');
  const { dispatch, getState } = store;
  await dispatch(
    saveProjectFromModel({ document: { model: polyglotShop, layout: emptyLayout }, path: source, chosen: 'file' }),
  );
  const target = mongoDbTarget;
  await dispatch(deriveModelFile({ path, target, polyglotPaths: [source], kind: 'relative', normalization: false }));

  // The answers must match the questions exactly: one too few leaves the opening waiting, and at
  // the end no dialog may be left. Gives the text of the first question.
  const openAgain = async (...answers: readonly (string | undefined)[]) => {
    await dispatch(closeProject());
    const opening = dispatch(openProject({ path }));
    const questions = [];
    for (const given of answers) questions.push(await answer(given));
    expect([await opening, getState().dialogs]).toEqual([true, []]);
    return questions[0];
  };
  // Without answers this expects silence: whoever has just derived the file has seen its source.
  await openAgain();

  // Only the time of the file changes here, not its content, and that is enough for a question.
  // The answer "no" is a decision, so the next opening is silent.
  utimesSync(source, 1000, 1000);
  expect(await openAgain('no')).toContain(source);
  await openAgain();

  const discard = async () => {
    const closing = dispatch(closeProject());
    await answer('discard');
    await closing;
  };
  // Throwing away an unsaved change doesn't throw away the decision made before.
  rename('Changed');
  await discard();
  await openAgain();

  // The update is given up when its changes are seen.
  const [customers, orders] = polyglotShop.collections!;
  const changed = { ...polyglotShop, collections: [{ ...customers!, collectionName: 'people' }, orders!] };
  await dispatch(
    saveProjectFromModel({ document: { model: changed, layout: emptyLayout }, path: source, chosen: 'file' }),
  );
  // Agreeing to look and then closing the changes decides nothing, hence the same two answers a
  // second time.
  await openAgain('ok', undefined);
  await openAgain('ok', undefined);

  // Nobody saves what was taken at first.
  acceptUpdates(store);
  // The update was taken into the model but went with it, so the next opening asks again. Once
  // updated and saved, it is silent.
  await dispatch(updateFromLinks());
  await discard();
  await openAgain('no');
  await dispatch(updateFromLinks());
  await dispatch(saveProject());
  await openAgain();

  // Another branch, or a backup, has the model as it was before.
  const former = readFileSync(path, 'utf8');
  rename('Changed');
  await dispatch(saveProject());
  await openAgain();
  await dispatch(closeProject());
  // The file now holds an older state than the one last decided about.
  writeFileSync(path, former);
  // Whoever only looks decides nothing.
  await dispatch(openProject({ path, isReadOnly: true }));
  await openAgain('no');
  await openAgain();
  // So does a file that was replaced while its model stood in the window.
  writeFileSync(path, former);
  await openAgain('no');

  // A source that is gone counts as a change too.
  rmSync(source);
  await openAgain('no');

  // That window was closed at once. The next one reads what it hasn't written.
  await startWindow();
  // The store is used by its import here, since dispatch and getState above were taken before the
  // new window started. Opening twice shows that closing brings no question back.
  for (const _start of [1, 2]) {
    expect([await store.dispatch(openProject({ path })), store.getState().dialogs]).toEqual([true, []]);
    await store.dispatch(closeProject());
  }
});
