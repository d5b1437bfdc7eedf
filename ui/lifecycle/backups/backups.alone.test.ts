/*
 * Tests what becomes of unsaved work when a window is killed, a disk hangs, or somebody else
 * writes to the model's file. The tests drive the real thunks through the shared store and look at
 * files under `own/backups` and `models`, so a result is mostly the name of the model in a file
 * and the number of backups left. Calling `startWindow` again without closing the former one plays
 * the crash, and its argument replaces single handlers to delay, record or disturb a request. A
 * thunk that asks something is dispatched without awaiting it, then answered, and awaited last;
 * awaiting it first would wait forever.
 */
import { copyFileSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { createHandlers as createFileHandlers } from '../../../main/handlers/files.ts';
import {
  answer,
  countBackups,
  host,
  id,
  nameIn,
  pathOf,
  printShop,
  rename,
  saveAs,
  shop,
  startWindow,
  store,
} from '../../../testing/windowRun.ts';
import { addEntity } from '../../editing/entities/addEntity.ts';
import { setSelectedObject } from '../../editing/selection/selectObjects.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { textEditor } from '../../frame/textEditor/textEditor.ts';
import { saveDecisions } from '../../comparing/saveDecisions.ts';
import type { Entity } from '../../../model/entity.ts';
import { modelPropertiesChanged } from '../../store/mainModel.ts';
import { getDocument } from '../../store/document.ts';
import { undo } from '../../store/history.ts';
import { saveBackupToTempDirectory } from './backupFiles.ts';
import { dropKeptWork, keepWork } from './keptWork.ts';
import { handleBackupModelOnStartup } from './restoreBackup.ts';
import { closeProject } from '../closeModel.ts';
import { getModelFolders } from '../linked/linkedFiles.ts';
import { documentSaved, isModelChanged, savedDocumentRewritten } from '../../store/openFile.ts';
import { showDocument } from '../opening/showDocument.ts';
import { openProject } from '../opening/openModel.ts';
import { autoSaveModel, toggleAutoSave } from '../saving/autoSave.ts';
import { saveProject, saveProjectAs } from '../saving/saveModel.ts';

/** This process has written the backups, and would know them again. */
const makeForeign = () => {
  // 1000 seconds after the epoch is 1970-01-01 00:16:40 UTC. The contents stay as they are, and
  // the files that lie beside a backup get the same time as the backup itself.
  for (const name of readdirSync(pathOf('own/backups'))) utimesSync(pathOf(`own/backups/${name}`), 1000, 1000);
};

// The last column is how many backups must be left. One stays as long as the edit "Not saved" is
// in no saved document: `{ ...shop }` lacks it, so both rows that pass it expect 1, while saving
// the current document expects 0. The actions are functions because `getDocument` has to read the
// state at the moment of the write, after the rename.
test.each([
  ['marks arrive', () => savedDocumentRewritten({ ...shop }), 1],
  ['the model is saved', () => documentSaved({ saved: getDocument(store.getState()) }), 0],
  ['what was there before the last edit is saved', () => documentSaved({ saved: { ...shop } }), 1],
])('while a backup is written, %s', async (_, createAction, backups) => {
  // The real handlers are needed beside the replaced one, which passes the request on to them, so
  // that the file does get written.
  const files = createFileHandlers();
  await startWindow({
    'files:writeText': (...request) => {
      // This comes before the real write, so the state has already changed when `autoSaveModel`
      // goes on after its request. A decision that it took from the state before the write would
      // be out of date by then.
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
      // The text to write is already in the request, so this rename can't reach the file any more:
      // `shop.json` gets "Before", and "Edited meanwhile" exists in the store alone until a backup
      // takes it. The check of the ending keeps writes of other files from triggering the edit.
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

test('each edit is in a backup, although the disk of the model doesn’t answer; where no disk does, the person is told', async () => {
  const files = createFileHandlers();
  let silentFolder: string | undefined;
  // A promise that never settles plays a disk that hangs. It differs from a failing one: no
  // `catch` ever runs, so the caller gets on only by a time limit of its own. The variable is read
  // at the time of the request, so setting it later affects the requests that follow.
  const whileAnswering = async (path: string) => {
    if (silentFolder && path.startsWith(pathOf(silentFolder))) await new Promise<never>(() => {});
  };
  await startWindow({
    'files:describe': (...given) => whileAnswering(given[0].path).then(() => files['files:describe'](...given)),
    'files:writeText': (...given) => whileAnswering(given[0].path).then(() => files['files:writeText'](...given)),
  });
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  // Set after `saveAs`, which needs the folder to answer. From here on, describing or writing
  // anything under `models` hangs, while `own` still works.
  silentFolder = 'models';
  rename('First');
  await store.dispatch(autoSaveModel());
  const readBackup = () => nameIn(store.getState().openFile.backup?.path ?? '');
  expect(readBackup()).toBe('First');

  // With auto-save, the model's own file comes first. Nobody waits for it as long as a person would have to.
  const wait = setTimeout;
  // Waiting times shrink to a fiftieth, so a limit of 5000 ms is over after 100 ms. The stub calls
  // the function remembered in `wait`; calling `setTimeout` there would call the stub itself
  // again.
  vi.stubGlobal('setTimeout', (run: () => void, milliseconds = 0) => wait(run, milliseconds / 50));
  store.dispatch(toggleAutoSave);
  rename('Second');
  await store.dispatch(autoSaveModel());
  expect(readBackup()).toBe('Second');

  // Now it is the folder of the backups that hangs, so "Third" can't get into a backup and a
  // message has to say so.
  silentFolder = 'own';
  rename('Third');
  // Not awaited here, because it ends only after the message has been answered below.
  const failing = store.dispatch(saveBackupToTempDirectory({ isSilent: true }));
  await expect.poll(() => store.getState().dialogs, { timeout: 5000 }).toHaveLength(1);
  vi.unstubAllGlobals();
  // The elements are evaluated from left to right: the answer closes the message, and only then
  // can `failing` resolve, with false for a backup that wasn't written.
  expect([await answer(), await failing]).toEqual([expect.stringContaining('would lose your unsaved changes'), false]);
});

test('after a crash, the work is offered although the disk of its file doesn’t answer', async () => {
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  rename('Not saved');
  await store.dispatch(saveBackupToTempDirectory());
  const files = createFileHandlers();
  // Just the description of files under `models` hangs. The backup lies in another folder, so it
  // can be found and read, and the start must not wait for the model's file without a limit.
  await startWindow({
    'files:describe': (...given) =>
      given[0].path.startsWith(pathOf('models')) ? new Promise<never>(() => {}) : files['files:describe'](...given),
  });
  const wait = setTimeout;
  vi.stubGlobal('setTimeout', (run: () => void, milliseconds = 0) => wait(run, milliseconds / 50));
  const offered = store.dispatch(handleBackupModelOnStartup());
  expect(await answer('yes')).toContain('Not saved');
  await offered;
  vi.unstubAllGlobals();
  expect(store.getState().mainModel.modelName).toBe('Not saved');
});

// The order of the writes is the point. The `json` file is the one that is offered after a crash,
// so it comes last: a process that is killed between two writes leaves at most companions without
// a backup, not a backup without them.
test('a backup is never there without what it was made of, which tells what others have changed', async () => {
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  const files = createFileHandlers();
  const written: string[] = [];
  await startWindow({
    'files:writeText': (...given) => {
      // The greedy pattern removes everything up to the last dot, so `own/backups/x.base` is
      // recorded as `base`.
      written.push(given[0].path.replace(/.*\./, ''));
      return files['files:writeText'](...given);
    },
  });
  await store.dispatch(openProject({ path: pathOf('models/shop.json') }));
  rename('Not saved');
  await store.dispatch(saveBackupToTempDirectory());
  expect(written).toEqual(['source', 'base', 'json']);
});

/** After another crash: the name is from the backup, and the author from the file. */
const restoreAndMerge = async () => {
  // Needs a backup named "Not saved" and a file whose author has become "A colleague". The two
  // sides have changed different properties, so the merge has nothing to ask and `saveDecisions`
  // returns true at once.
  await startWindow();
  const checked = store.dispatch(handleBackupModelOnStartup());
  await answer('yes');
  await checked;
  const saved = store.dispatch(saveProject());
  await answer('merge');
  // The comparison opens some time after the answer, so the test polls for it. The last element of
  // `dialogs` is the one that was opened last.
  await expect.poll(() => store.getState().dialogs.at(-1)?.name).toBe('comparisonDialog');
  expect(await store.dispatch(saveDecisions)).toBe(true);
  await answer();
  expect([await saved, countBackups()]).toEqual([true, 0]);
  const merged = JSON.parse(readFileSync(pathOf('models/shop.json'), 'utf8'));
  expect(merged).toMatchObject({ modelName: 'Not saved', author: 'A colleague' });
};

describe('after a crash', () => {
  // Leaves `shop.json` with the old name and one backup with "Not saved". The second window starts
  // without `closeProject` for the first, which is what a crash looks like to it.
  beforeEach(async () => {
    store.dispatch(showDocument({ document: shop }));
    await saveAs('shop');
    rename('Not saved');
    await store.dispatch(autoSaveModel());
    await startWindow();
  });

  test('the next start offers what was not saved; saving puts it into its own file, and ends the matter', async () => {
    const checked = store.dispatch(handleBackupModelOnStartup());
    expect(await answer('yes')).toMatch('the app was closed unexpectedly');
    await checked;
    // The whole document is compared, so a restored backup may differ from the original in its
    // name alone. It must also count as changed and know its path again, or the save below would
    // have no file to go to.
    expect(getDocument(store.getState())).toEqual({ ...shop, model: { ...shop.model, modelName: 'Not saved' } });
    expect(isModelChanged(store.getState())).toBe(true);
    expect(store.dispatch(getModelFolders).currentModelPath).toMatch(/shop\.json$/);

    const saved = await store.dispatch(saveProject());
    expect([saved, nameIn(pathOf('models/shop.json')), countBackups()]).toEqual([true, 'Not saved', 0]);
  });

  describe('a file that has got something since', () => {
    // A function, so that the path is asked for while a test runs and not when the tests are
    // collected.
    const path = () => pathOf('models/shop.json');
    // Runs after the outer preparation, so the backup exists already when the file gets its new
    // content. The question then has to mention that change, and "yes" still restores the backup.
    beforeEach(async () => {
      writeFileSync(path(), printShop('Newer'));
      const checked = store.dispatch(handleBackupModelOnStartup());
      expect(await answer('yes')).toContain('changed since this backup');
      await checked;
    });

    // The entries return the promise inside an object on purpose. An async function that returned
    // it directly would settle only with the save, which itself waits for an answer that the test
    // gives after `save()`, so the test would hang.
    test.each([
      ['saving', () => ({ saved: store.dispatch(saveProject()) })],
      [
        'saving under the same name',
        async () => {
          const saved = store.dispatch(saveProjectAs());
          await answer([path()]);
          return { saved };
        },
      ],
      [
        'saving while closing',
        async () => {
          const saved = store.dispatch(closeProject());
          await answer('save');
          return { saved };
        },
      ],
      [
        'saving after another crash',
        async () => {
          // The restored state gets a backup of its own before the next crash. That backup has to
          // carry on the knowledge that the file is newer, or the second restored window would
          // replace "Newer" without a question.
          await store.dispatch(saveBackupToTempDirectory());
          await startWindow();
          const checked = store.dispatch(handleBackupModelOnStartup());
          await answer('yes');
          await checked;
          return { saved: store.dispatch(saveProject()) };
        },
      ],
    ])('%s asks before it replaces that', async (_, save) => {
      const { saved } = await save();
      // No choice is given, which must count as a refusal: the save returns false and the file
      // keeps "Newer".
      expect(await answer()).toContain('Saving would replace');
      expect([await saved, nameIn(path())]).toEqual([false, 'Newer']);
      // The restored one goes when this run has written its own.
      await expect.poll(countBackups).toBe(1);
    });

    // Auto-save has nobody to ask, so the edit must go into a backup and not into a file that has
    // changed since.
    test('auto-save leaves it alone', async () => {
      store.dispatch(toggleAutoSave);
      rename('Edited after that');
      await store.dispatch(autoSaveModel());
      expect([nameIn(path()), countBackups()]).toEqual(['Newer', 1]);
    });

    test('both can be merged, also after another crash', async () => {
      // Replaces the "Newer" of the preparation. The name is again the one that was saved and only
      // the author differs, so file and backup don't contradict each other.
      writeFileSync(path(), printShop('Shop', { author: 'A colleague' }));
      await store.dispatch(saveBackupToTempDirectory());
      await restoreAndMerge();
    });
  });

  test('a file that was only written anew is not called newer', async () => {
    // Changes the time and not the content, as a sync tool or a copy may do. A comparison of times
    // alone would call this file changed; here even the save goes through without a question.
    utimesSync(pathOf('models/shop.json'), 1000, 1000);
    const checked = store.dispatch(handleBackupModelOnStartup());
    expect(await answer('yes')).not.toContain('changed since this backup');
    await checked;
    expect([await store.dispatch(saveProject()), nameIn(pathOf('models/shop.json'))]).toEqual([true, 'Not saved']);
  });

  test('a file that a full disk has left empty is no news, and the work is saved in its place', async () => {
    writeFileSync(pathOf('models/shop.json'), '');
    const checked = store.dispatch(handleBackupModelOnStartup());
    expect(await answer('yes')).not.toContain('changed since this backup');
    await checked;
    const saved = store.dispatch(saveProject());
    // Being empty doesn't count as a change by others, but the file can't be read as a model
    // either, so the save asks once before it writes over it.
    expect(await answer('overwrite')).toContain('is damaged');
    expect([await saved, nameIn(pathOf('models/shop.json'))]).toEqual([true, 'Not saved']);
  });

  test('who opens the file is offered it, too; who declines it sees the file', async () => {
    // Without a choice, the question is closed undecided: the file is shown and the backup stays.
    // "yes" shows the backup as a changed model, and "cancel" shows the file and takes the backup
    // away. The calls below depend on that order, since "cancel" leaves nothing to offer.
    const openShop = async (choice?: string) => {
      const opened = store.dispatch(openProject({ path: pathOf('models/shop.json') }));
      expect(await answer(choice)).toContain('Not saved');
      await opened;
      return store.getState().mainModel.modelName;
    };
    expect([await openShop(), countBackups()]).toEqual(['Shop', 1]);
    expect([await openShop('yes'), isModelChanged(store.getState())]).toEqual(['Not saved', true]);
    await store.dispatch(saveBackupToTempDirectory());
    await startWindow();
    expect([await openShop('cancel'), countBackups()]).toEqual(['Shop', 0]);
  });

  test('but not the backup of another instance that still runs', async () => {
    // With an owner that runs, no question may come. The test awaits `openProject` without
    // answering anything, so a dialog would make it hang here.
    await startWindow({ 'instances:isRunning': () => true });
    makeForeign();
    await store.dispatch(openProject({ path: pathOf('models/shop.json') }));
    expect([store.getState().mainModel.modelName, countBackups()]).toEqual(['Shop', 1]);
  });

  test('of two, the newest is offered, and the message names the other one; a damaged one hides none', async () => {
    // A backup has companions with other endings in the same folder, so the filter picks the file
    // that holds the model.
    const [name = ''] = readdirSync(pathOf('own/backups')).filter((each) => each.endsWith('.json'));
    const other = pathOf('own/backups/other.json');
    copyFileSync(pathOf(`own/backups/${name}`), other);
    utimesSync(other, 1000, 1000);
    const left = store.dispatch(handleBackupModelOnStartup());
    // The end of the pattern makes sure that the older one is the last thing listed. It is dated 1
    // January 1970 because of the 1000 seconds set above.
    expect(await answer()).toMatch(/Other unsaved work.*\nModel: Not saved, Backup: 1 January 1970$/);
    await left;

    // The newest backup is now unreadable. It is still offered first; after "yes" comes the error,
    // and then the older one is offered in the same run.
    writeFileSync(pathOf(`own/backups/${name}`), '\0\0\0');
    const offered = store.dispatch(handleBackupModelOnStartup());
    await answer('yes');
    expect(await answer()).toContain('not valid JSON');
    expect(await answer('yes')).toContain('Model: Not saved');
    await offered;
    expect(store.getState().mainModel.modelName).toBe('Not saved');
  });

  test('what is declined is offered no more; what is not answered stays', async () => {
    const left = store.dispatch(handleBackupModelOnStartup());
    // Closing the question without a choice isn't a refusal, so the backup is still there for the
    // next start. The explicit "cancel" further down is one.
    await answer();
    await left;
    expect(countBackups()).toBe(1);

    const declined = store.dispatch(handleBackupModelOnStartup());
    await answer('cancel');
    await declined;
    expect(countBackups()).toBe(0);

    // Who meant "not now" finds it again, as a model without a file.
    const folder = pathOf('own/backups/discarded');
    const [kept = ''] = readdirSync(folder);
    // The time is the ISO form without its fraction, with a space for the `T` and dots for the
    // colons: `1970-01-01T00:16:40.000Z` becomes `1970-01-01 00.16.40`.
    expect(kept).toMatch(/^Not saved \d{4}-\d\d-\d\d \d\d\.\d\d\.\d\d\.json$/);
    await store.dispatch(openProject({ path: join(folder, kept) }));
    const { mainModel, openFile } = store.getState();
    expect([mainModel.modelName, openFile.path, isModelChanged(store.getState())]).toEqual([
      'Not saved',
      undefined,
      true,
    ]);
    // Far older than the 30 days for which discarded backups are kept, so the next start removes
    // it.
    utimesSync(join(folder, kept), 1000, 1000);
    await startWindow();
    await store.dispatch(handleBackupModelOnStartup());
    expect(readdirSync(folder)).toEqual([]);
  });

  test('two of the same second can both be declined, and both opened later', async () => {
    const [name = ''] = readdirSync(pathOf('own/backups')).filter((each) => each.endsWith('.json'));
    copyFileSync(pathOf(`own/backups/${name}`), pathOf('own/backups/other.json'));
    // Gives both the same time, so together with the same model name they would get the same file
    // name when they are declined.
    makeForeign();
    for (let times = 0; times < 2; times++) {
      const declined = store.dispatch(handleBackupModelOnStartup());
      await answer('cancel');
      await declined;
    }
    // The first one declined gets the plain name. For the second, `discardBackup` finds that name
    // taken and counts on from 2. The numbered one is listed first because a space sorts before a
    // dot.
    expect([countBackups(), readdirSync(pathOf('own/backups/discarded'))]).toEqual([
      0,
      ['Not saved 1970-01-01 00.16.40 (2).json', 'Not saved 1970-01-01 00.16.40.json'],
    ]);
  });

  test('each start offers the next one that no window has', async () => {
    const [name = ''] = readdirSync(pathOf('own/backups')).filter((each) => each.endsWith('.json'));
    const other = pathOf('own/backups/other.json');
    writeFileSync(other, readFileSync(pathOf(`own/backups/${name}`), 'utf8').replace('Not saved', 'The other one'));
    makeForeign();
    // 900 seconds is older than the 1000 of the other backup, so "Not saved" is the newest and
    // goes to the first window.
    utimesSync(other, 900, 900);
    // Starts a window under the given name and returns the message of its question without
    // answering it. Only the first window counts as running, so what it has taken is in use for
    // the second, which must go on to the next backup.
    const startAs = async (instance: string): Promise<string> => {
      await startWindow({
        'instances:ownName': () => instance,
        'instances:isRunning': (asked) => asked.name === 'The first window',
      });
      void store.dispatch(handleBackupModelOnStartup());
      await expect.poll(() => store.getState().dialogs).toHaveLength(1);
      const [question] = store.getState().dialogs;
      return (question!.request as { readonly message: string }).message;
    };
    // The first question is still open when the second window starts.
    expect(await startAs('The first window')).toContain('Model: Not saved');
    expect(await startAs('The second window')).toContain('Model: The other one');
  });

  test('nothing is offered while another instance runs: the backup may be its own', async () => {
    await startWindow({ 'instances:isRunning': () => true });
    makeForeign();
    await store.dispatch(handleBackupModelOnStartup());
    expect([store.getState().dialogs, countBackups()]).toEqual([[], 1]);
  });

  test('nor while the page that wrote it is still open in another tab', async () => {
    // The times of the backups are left alone here, so it is the answer of `window:isOpenTwice`
    // that holds the question back.
    await startWindow({ 'window:isOpenTwice': () => true });
    await store.dispatch(handleBackupModelOnStartup());
    expect([store.getState().dialogs, countBackups()]).toEqual([[], 1]);
  });
});

test('a change that came before the first backup can be merged, too', async () => {
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  const collections = shop.model.collections?.map((each) => ({ ...each, code: 'the longer name of a colleague' }));
  // The colleague writes before this window has made any backup. What the backup is based on must
  // therefore be the version that the window saved last; taken from the disk now, it would contain
  // the colleague's author, and that change would go unnoticed.
  writeFileSync(pathOf('models/shop.json'), printShop('Shop', { author: 'A colleague', collections }));
  rename('Not saved');
  await store.dispatch(saveBackupToTempDirectory());
  await restoreAndMerge();
  // A diagram that fits boxes after the save would leave the model with unsaved changes.
  expect(store.getState().layout.expandCollections).toEqual([]);
});

/** Saves, and merges what the file has got since. Without `asked`, there is no question about what nobody has decided. */
const saveWithMerge = async (asked?: RegExp): Promise<void> => {
  const saved = store.dispatch(saveProject());
  await answer('merge');
  await expect.poll(() => store.getState().dialogs.at(-1)?.name).toBe('comparisonDialog');
  // Not awaited yet, because it may ask about undecided differences first. The answer "take" then
  // goes straight to that message box. In the tests below, the window's own value is what ends up
  // in the file after it.
  const decided = store.dispatch(saveDecisions);
  if (asked) {
    await expect.poll(() => store.getState().dialogs.at(-1)?.name).toBe('messageBox');
    expect(store.getState().dialogs.at(-1)?.request).toMatchObject({ message: expect.stringMatching(asked) });
    store.getState().dialogs.at(-1)?.answer('take');
  }
  expect(await decided).toBe(true);
  await answer();
  expect(await saved).toBe(true);
};

// Each function makes the new content of the file from an earlier state of it: unchanged, with
// another model id, or with a renamed collection.
test.each([
  ['a restored copy', (text: string) => text],
  ['another window’s “Save as”', (text: string) => text.replaceAll(id, '99999999-2222-4333-8444-555555555555')],
  ['a copy in which somebody has worked', (text: string) => text.replace('Name": "orders"', 'Name": "theirs"')],
])('a file that is again as this window had it takes nothing back unasked: %s', async (_, restore) => {
  const path = pathOf('models/shop.json');
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  // Read before the entity is added, so it lacks "New Collection". Compared with what was saved
  // last, that looks as if somebody had deleted the collection, and this must be asked and not
  // simply taken over.
  const former = readFileSync(path, 'utf8');
  store.dispatch(addEntity());
  expect(await store.dispatch(saveProject())).toBe(true);
  writeFileSync(path, restore(former));
  rename('Edited since');

  await saveWithMerge(/New Collection$/);
  expect(nameIn(path)).toBe('Edited since');
  expect(readFileSync(path, 'utf8')).toContain('New Collection');
});

// The columns are the saved state that the copy is made from, the time it gets, and what the
// question must name. "First" and "Opened" would take the description back from "Second", so they
// ask about `orders`. A copy of "Second" adds just an author, which needs no question.
test.each([
  ['has an earlier description', 'First', (path: string) => utimesSync(path, new Date(), new Date()), /orders/],
  ['was written before the model was opened', 'Opened', (path: string) => utimesSync(path, 1000, 1000), /orders/],
  ['continues what was saved last', 'Second', (path: string) => utimesSync(path, new Date(), new Date()), undefined],
])('an older copy in which somebody has worked: %s', async (_, copied, touch, asked) => {
  const path = pathOf('models/shop.json');
  // Saves the model with this description and returns a pair of the description and the text of
  // the file, which fits as an entry of the map below.
  const describeOrders = async (description: string) => {
    const { collections = [] } = store.getState().mainModel;
    const change = (each: Entity) => (each.id === 'orders' ? { ...each, description } : each);
    store.dispatch(modelPropertiesChanged({ collections: collections.map(change) }));
    expect(await store.dispatch(saveProject())).toBe(true);
    return [description, readFileSync(path, 'utf8')] as const;
  };
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  const before = await describeOrders('Opened');
  await store.dispatch(openProject({ path }));
  // The calls run one after the other, so the window has saved "Second" last when the copy is put
  // in place.
  const copies = new Map([before, await describeOrders('First'), await describeOrders('Second')]);
  // A string pattern replaces the first match only, so the author is added at the start of the
  // outermost object.
  writeFileSync(path, copies.get(copied)!.replace('{', '{ "author": "A colleague",'));
  touch(path);
  rename('Edited since');

  await saveWithMerge(asked);
  expect(nameIn(path)).toBe('Edited since');
  expect(readFileSync(path, 'utf8')).toContain('"description": "Second"');
  expect(readFileSync(path, 'utf8')).toContain('A colleague');
});

test('a copy from before a merge takes back nothing unasked; what a colleague goes on with does', async () => {
  const path = pathOf('models/shop.json');
  // Edits the file as a colleague would, past the window, and returns the text from before the
  // edit.
  const change = (from: string, to: string) => {
    const before = readFileSync(path, 'utf8');
    writeFileSync(path, before.replace(`Name": "${from}"`, `Name": "${to}"`));
    return before;
  };
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  rename('Mine');
  const older = change('orders', 'theirs');
  // No question is expected: only the colleague has renamed the collection, so "theirs" is taken.
  // The next merge, to "theirs later", passes silently as well, which requires that the first
  // merge has become the new common version.
  await saveWithMerge();

  rename('Edited since');
  change('theirs', 'theirs later');
  await saveWithMerge();
  // This text still has "orders", from before both merges. Going back to it would undo "theirs
  // later", so now the question has to come.
  writeFileSync(path, older);
  rename('Edited again');
  await saveWithMerge(/theirs later/);
  expect([nameIn(path), readFileSync(path, 'utf8')]).toEqual(['Edited again', expect.stringContaining('theirs later')]);
});

test('without a common version, a colleague’s value is never taken unasked', async () => {
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  rename('Not saved');
  await store.dispatch(saveBackupToTempDirectory());
  // The `base` companion holds the common version. Without it, nobody can tell which side has
  // changed the name, so the difference between "Not saved" and "Theirs" has to be decided by the
  // person.
  rmSync(store.getState().openFile.backup!.path.replace(/json$/, 'base'));
  writeFileSync(pathOf('models/shop.json'), printShop('Theirs'));
  await startWindow();
  const checked = store.dispatch(handleBackupModelOnStartup());
  await answer('yes');
  await checked;
  // Its result is ignored: the refused question keeps the comparison undecided, so the test never
  // gets to the end of the save.
  void store.dispatch(saveProject());
  await answer('merge');
  await expect.poll(() => store.getState().dialogs.at(-1)?.name).toBe('comparisonDialog');
  const decided = store.dispatch(saveDecisions);
  await expect.poll(() => store.getState().dialogs.at(-1)?.name).toBe('messageBox');
  expect(store.getState().dialogs.at(-1)?.request).toMatchObject({ message: expect.stringContaining('Theirs') });
  store.getState().dialogs.at(-1)?.answer('cancel');
  expect(await decided).toBe(false);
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
  // Without this check, the comparison below would also pass if both ids were undefined.
  expect(fileId).toBeDefined();
  expect(store.getState().mainModel.id).toBe(fileId);
});

test('an instance makes itself known at the start, so that no other one takes its backups for those of a crash', async () => {
  let isKnown = false;
  await startWindow({
    'instances:ownName': () => {
      isKnown = true;
      return '';
    },
  });
  // There is no backup to offer here, and the name must be asked for all the same: other instances
  // can only recognise the owner of later backups if it is known from the start.
  await store.dispatch(handleBackupModelOnStartup());
  expect(isKnown).toBe(true);
});

test('a text from an editor says which object it belongs to', async () => {
  Object.assign(host, { readTypedTexts: () => [{ place: 'Description', text: 'Since 1998' }] });
  store.dispatch(showDocument({ document: shop }));
  // The name in front of the place comes from the selection, and `typedTexts` uses that only while
  // a `textEditor` dialog is open. So both are needed, and the dialog is left open.
  store.dispatch(setSelectedObject({ category: 'collection', path: ['orders'] }));
  void store.dispatch(openDialog(textEditor, { title: 'Description', text: '' }));
  await store.dispatch(keepWork);
  const [name = ''] = readdirSync(pathOf('own/backups')).filter((each) => each.endsWith('.texts'));
  expect(readFileSync(pathOf(`own/backups/${name}`), 'utf8')).toContain('"place":"orders, Description"');
});

test('a text that is given up with the window comes back no more, although its dialog is open to the end', async () => {
  Object.assign(host, { readTypedTexts: () => [{ place: 'Description', text: 'Given up' }] });
  await store.dispatch(keepWork);
  expect(readdirSync(pathOf('own/backups'))).toHaveLength(1);
  // Marks the window as closing, waits for a write that is under way, and then removes the file.
  // The `keepWork` after it still gets "Given up" from the host, but returns before it writes
  // anything.
  await store.dispatch(dropKeptWork);
  await store.dispatch(keepWork);
  expect(readdirSync(pathOf('own/backups'))).toEqual([]);
});

test('no backup is left of a model that was saved, or given up, or whose changes were undone', async () => {
  store.dispatch(showDocument({ document: shop }));
  rename('First');
  // Not awaited, so that the save overlaps with the backup. Whichever finishes last, no backup of
  // the saved state may be left.
  const backup = store.dispatch(autoSaveModel());
  await saveAs('shop');
  await backup;
  expect(countBackups()).toBe(0);

  rename('Undone');
  await store.dispatch(autoSaveModel());
  store.dispatch(undo);
  // After the undo, the model is as it was saved. Asking for a backup now must remove the one of
  // "Undone" and write none.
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
