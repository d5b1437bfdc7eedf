/*
 * Runs the search in files through a window's store: thunks are dispatched, and the rows and
 * dialogs are then read from the state. One test covers the outcomes a file can have, the other
 * the way out when no file is chosen.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../../formats/modelFile/writeModelFile.ts';
import { shopLayout, shopModel } from '../../../testing/exampleShop.ts';
import { createWindowWithFiles } from '../../../testing/windowWithFiles.ts';
import { openModelFile } from '../../lifecycle/withoutQuestions.ts';
import { filesChosen, searchChanged } from '../navigationPane.ts';
import { findInFiles } from './findInFiles.ts';

test('shows what the files have, and names those that could not be searched', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'find-'));
  const shop = prepareModelContentForSave({
    document: { model: shopModel, layout: shopLayout },
    target,
    applicationVersion: '6.3.0',
  });
  // Two files match. 'without.json' can be searched but has no match, so it shows up neither in
  // the rows nor in the box. The last three each bring about a different problem.
  const files = {
    'shop.json': shop,
    'copy.json': shop,
    'without.json': shop.replaceAll('street', 'road'),
    'other.json': shop.replace('"MONGODB"', '"JSON"'),
    'data.json': '{}',
    'cut.json': shop.slice(0, 500),
  };
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text);
  const { dispatch, getState } = createWindowWithFiles(folder);
  await dispatch(openModelFile(join(folder, 'shop.json')));

  dispatch(searchChanged({ text: 'street' }));
  // 'gone.json' was never written, so reading it fails.
  dispatch(filesChosen([...Object.keys(files), 'gone.json'].map((name) => join(folder, name))));
  // Not awaited, since the thunk waits in turn for an answer to its message box, which this test
  // never gives.
  void dispatch(findInFiles);

  await expect.poll(() => getState().dialogs).toHaveLength(1);
  const way = ['sales', 'Collections', 'customers', 'address', 'street'];
  const { rows = [] } = getState().navigationPane.foundInFiles ?? {};
  expect(rows.map(({ name, note }) => note || name)).toEqual(['shop.json', ...way, 'copy.json', ...way]);
  // The box has full paths, so the temporary folder is cut out. `String.raw` keeps `\n` as the two
  // characters that `JSON.stringify` writes for a line break.
  expect(JSON.stringify(getState().dialogs[0]?.request).replaceAll(`${folder}/`, '')).toContain(
    String.raw`read these files: \ngone.json\nModels are of a different target: \nother.json\nFiles are not Quorvelan models: \ndata.json\nFailed to work with these files: \ncut.json`,
  );
});

test('asks for files when none are chosen, and shows nothing when the person chooses none', async () => {
  const { dispatch, getState } = createWindowWithFiles('/');
  dispatch(searchChanged({ text: 'street' }));
  const finding = dispatch(findInFiles);

  await expect.poll(() => getState().dialogs).toHaveLength(1);
  // An answer without a value leaves the chosen files empty, so the thunk returns before it stores
  // any result.
  getState().dialogs[0]!.answer();
  await finding;
  expect(getState().navigationPane.foundInFiles).toBeUndefined();
});
