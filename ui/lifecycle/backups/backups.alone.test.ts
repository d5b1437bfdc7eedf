import { copyFileSync, readdirSync, utimesSync } from 'node:fs';
import { beforeEach, describe, expect, test } from 'vitest';
import { createHandlers as createFileHandlers } from '../../../main/handlers/files.ts';
import {
  answer,
  countBackups,
  nameIn,
  pathOf,
  rename,
  saveAs,
  shop,
  startWindow,
  store,
} from '../../../testing/windowRun.ts';
import { getDocument } from '../../store/document.ts';
import { undo } from '../../store/history.ts';
import { saveBackupToTempDirectory } from './backupFiles.ts';
import { handleBackupModelOnStartup } from './restoreBackup.ts';
import { closeProject } from '../closeModel.ts';
import { getModelFolders } from '../linked/linkedFiles.ts';
import { documentSaved, isModelChanged, savedDocumentRewritten } from '../../store/openFile.ts';
import { showDocument } from '../opening/showDocument.ts';
import { autoSaveModel } from '../saving/autoSave.ts';
import { saveProject } from '../saving/saveModel.ts';

test.each([
  ['marks arrive', () => savedDocumentRewritten({ ...shop }), 1],
  ['the model is saved', () => documentSaved({ saved: getDocument(store.getState()) }), 0],
  ['what was there before the last edit is saved', () => documentSaved({ saved: { ...shop } }), 1],
])('while a backup is written, %s', async (_, createAction, backups) => {
  const files = createFileHandlers();
  await startWindow({
    'files:writeText': (...request) => {
      store.dispatch(createAction());
      return files['files:writeText'](...request);
    },
  });
  store.dispatch(showDocument({ document: shop }));
  rename('Not saved');
  await store.dispatch(autoSaveModel());

  expect(countBackups()).toBe(backups);
});

test('an edit that is made during a save keeps a backup', async () => {
  const files = createFileHandlers();
  await startWindow({
    'files:writeText': (...request) => {
      if (request[0].path.endsWith('shop.json')) rename('Edited meanwhile');
      return files['files:writeText'](...request);
    },
  });
  store.dispatch(showDocument({ document: shop }));
  rename('Before');
  await store.dispatch(autoSaveModel());
  await saveAs('shop');

  const { backup } = store.getState().openFile;
  expect([nameIn(pathOf('models/shop.json')), nameIn(backup?.path ?? '')]).toEqual(['Before', 'Edited meanwhile']);
});

describe('after a crash', () => {
  beforeEach(async () => {
    store.dispatch(showDocument({ document: shop }));
    await saveAs('shop');
    rename('Not saved');
    await store.dispatch(autoSaveModel());
    await startWindow();
  });

  test('the next start offers what was not saved; saving asks where to, and ends the matter', async () => {
    const checked = store.dispatch(handleBackupModelOnStartup());
    expect(await answer('yes')).toMatch('the app was closed unexpectedly');
    await checked;
    expect(getDocument(store.getState())).toEqual({ ...shop, model: { ...shop.model, modelName: 'Not saved' } });
    expect(isModelChanged(store.getState())).toBe(true);
    expect(store.dispatch(getModelFolders).currentModelPath).toMatch(/shop\.json$/);

    const saved = store.dispatch(saveProject());
    // Under another name there would be two of the model, and the old one where others look for it.
    await expect.poll(() => store.getState().dialogs.at(-1)?.request).toMatchObject({ fileName: 'shop.json' });
    await answer([pathOf('models/restored.json')]);
    expect([await saved, nameIn(pathOf('models/restored.json')), countBackups()]).toEqual([true, 'Not saved', 0]);
    // The file of before is still there, and two with one id would count as one model.
    expect(store.getState().openFile.fileId).toBeDefined();
  });

  test('of two, the newest is offered, and the message says where the other one is', async () => {
    const [name = ''] = readdirSync(pathOf('own/backups')).filter((each) => each.endsWith('.json'));
    const other = pathOf('own/backups/other.json');
    copyFileSync(pathOf(`own/backups/${name}`), other);
    utimesSync(other, 1000, 1000);
    const left = store.dispatch(handleBackupModelOnStartup());
    expect(await answer()).toMatch(/Other unsaved work.*\n.*other\.json$/);
    await left;
  });

  test('what is declined is offered no more; what is not answered stays', async () => {
    const left = store.dispatch(handleBackupModelOnStartup());
    await answer();
    await left;
    expect(countBackups()).toBe(1);

    const declined = store.dispatch(handleBackupModelOnStartup());
    await answer('cancel');
    await declined;
    expect(countBackups()).toBe(0);
  });

  test('nothing is offered while another instance runs: the backup may be its own', async () => {
    await startWindow({ 'instances:isAnotherRunning': () => true });
    // This process has written it, and would know it again.
    for (const name of readdirSync(pathOf('own/backups'))) utimesSync(pathOf(`own/backups/${name}`), 1000, 1000);
    await store.dispatch(handleBackupModelOnStartup());
    expect([store.getState().dialogs, countBackups()]).toEqual([[], 1]);
  });

  test('nor while the page that wrote it is still open in another tab', async () => {
    await startWindow({ 'window:isOpenTwice': () => true });
    await store.dispatch(handleBackupModelOnStartup());
    expect([store.getState().dialogs, countBackups()]).toEqual([[], 1]);
  });
});

test('a copy is another file than the one that it was made of, also after a crash', async () => {
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  await saveAs('copy');
  const { fileId } = store.getState().openFile;
  rename('Not saved');
  await store.dispatch(autoSaveModel());
  await startWindow();
  const restored = store.dispatch(handleBackupModelOnStartup());
  await answer('yes');
  await restored;
  expect(fileId).toBeDefined();
  expect(store.getState().mainModel.id).toBe(fileId);
});

test('an instance makes itself known at the start, so that no other one takes its backups for those of a crash', async () => {
  let isKnown = false;
  await startWindow({
    'instances:isAnotherRunning': () => {
      isKnown = true;
      return false;
    },
  });
  await store.dispatch(handleBackupModelOnStartup());
  expect(isKnown).toBe(true);
});

test('no backup is left of a model that was saved, or given up, or whose changes were undone', async () => {
  store.dispatch(showDocument({ document: shop }));
  rename('First');
  const backup = store.dispatch(autoSaveModel());
  await saveAs('shop');
  await backup;
  expect(countBackups()).toBe(0);

  rename('Undone');
  await store.dispatch(autoSaveModel());
  store.dispatch(undo);
  await store.dispatch(saveBackupToTempDirectory());
  expect(countBackups()).toBe(0);

  rename('Second');
  await store.dispatch(autoSaveModel());
  expect(countBackups()).toBe(1);
  const closed = store.dispatch(closeProject());
  await answer('discard');
  await closed;
  expect(countBackups()).toBe(0);
});
