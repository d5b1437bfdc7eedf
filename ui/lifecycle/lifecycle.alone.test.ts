/*
 * Drives a window's store through the whole life of a model file: showing, editing, saving,
 * closing and opening it, auto-save with its backups, and changes that others make to the file on
 * disk. An action that raises a dialog can't finish before it is answered, so the tests dispatch
 * it without awaiting, reply through answer, which hands back the dialog's message, and only then
 * await the result. Real files are written, so a test can play another program by touching them
 * directly. The imported store and host belong to the current window: startWindow puts new ones in
 * their place, and code that runs after it works with those.
 */
import {
  existsSync,
  lstatSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { createHandlers as createFileHandlers } from '../../main/handlers/files.ts';
import { viewRested } from '../editing/diagramViews/sight.ts';
import {
  answer,
  countBackups,
  host,
  id,
  main,
  nameIn,
  pathOf,
  printShop,
  rename,
  saveAs,
  settings,
  shop,
  startWindow,
  store,
} from '../../testing/windowRun.ts';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { openTab } from '../editing/tabs/tabActions.ts';
import { getActivity, showActivity } from '../frame/activity.ts';
import { togglePane } from '../frame/panes/panes.ts';
import { saveDecisions } from '../comparing/saveDecisions.ts';
import { getDocument } from '../store/document.ts';
import { undo } from '../store/history.ts';
import { changeGeneralOptions, isAutoSaveOn, restoreOptions } from '../store/options.ts';
import { offerBackupOf } from './backups/restoreBackup.ts';
import { closeProject } from './closeModel.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { propertyGroupToggled } from '../properties/propertiesPane.ts';
import { createNewProject } from './newModel/newModel.ts';
import { modelPropertiesChanged } from '../store/mainModel.ts';
import { isModelChanged } from '../store/openFile.ts';
import { openProject } from './opening/openModel.ts';
import { reportSchemaViolation } from './opening/reportSchemaViolation.ts';
import { showDocument } from './opening/showDocument.ts';
import { autoSaveModel, toggleAutoSave } from './saving/autoSave.ts';
import { ensureModelSaved } from './saving/ensureModelSaved.ts';
import { findOutsideChange, noteLink } from './outsideChanges.ts';
import { offerToReload, offerToReloadAtOnce } from './reloadChangedFile.ts';
import { saveProjectFromModel } from './saving/saveGivenModel.ts';
import { saveProject, saveProjectAs } from './saving/saveModel.ts';
import { saveModelFile } from './withoutQuestions.ts';
import { startLifecycle } from './startLifecycle.ts';
import { getWindowTitle } from './windowTitle.ts';

test('a model is saved, closed and opened again, and is as it was', async () => {
  store.dispatch(showDocument({ document: shop }));
  rename('Riverside shop');
  expect(getWindowTitle(store.getState())).toBe('Riverside shop *');
  // Taken after the rename, so that the comparison at the end covers an edit that reached the file
  // and not only the model as it was shown.
  const before = getDocument(store.getState());

  expect(await saveAs('shop')).toBe(true);
  expect(getWindowTitle(store.getState())).toBe('shop.json');
  expect(await store.dispatch(closeProject())).toBe(true);
  expect(getWindowTitle(store.getState())).toBe('Quorvelan');

  expect(await store.dispatch(openProject({ path: pathOf('models/shop.json') }))).toBe(true);
  // The document is read anew from the file, so it can be equal to the earlier one but not the
  // same object. The undo history does not come back with it: a model that has just been opened
  // has nothing to undo.
  expect(getDocument(store.getState())).toEqual(before);
  expect(isModelChanged(store.getState())).toBe(false);
  expect(store.getState().history.undoable).toEqual([]);
  expect(store.getState().recent.recentFiles).toEqual([{ filePath: pathOf('models/shop.json') }]);
});

test('whoever stashes a model reads that it is as committed; what comes back with the stash isn’t', async () => {
  // The using declaration disposes of the repository when the test's scope ends, also when an
  // expectation fails.
  using repository = createTestRepository({ files: { 'shop.json': printShop('Committed') } });
  await store.dispatch(openProject({ path: join(repository.folder, 'shop.json') }));
  rename('Saved');
  await store.dispatch(saveProject());
  // Answering with yes loads the file each time, so the next question compares with what this one
  // brought in. After the stash the window holds "Committed", and that is why the pop is then
  // reported as a difference named "Saved".
  const readQuestion = async () => {
    const offered = store.dispatch(offerToReload);
    const message = await answer('yes');
    await offered;
    return message;
  };
  repository.git('stash');
  // A dot doesn't match a line break, so the pattern also fixes the paragraphs of the message, and
  // the final $ makes sure that nothing is listed after the one name that differs.
  expect(await readQuestion()).toMatch(
    /as it is committed in git.*\n\nCommit: .+, Today.*\nDifferent there: Committed$/,
  );
  repository.git('stash', 'pop');
  expect(await readQuestion()).toMatch(/changed elsewhere.*\n\nSaved last: Today.*\nDifferent there: Saved$/);
});

test('a model that is opened again comes back from behind the welcome page', async () => {
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  // The model stays open behind the welcome page. Opening the same path again must therefore
  // switch the activity even though the file is already the open one.
  store.dispatch(showActivity('welcomePage'));
  await store.dispatch(openProject({ path: pathOf('models/shop.json') }));
  expect(getActivity(store.getState())).toBe('modelView');
});

test('a window can’t be closed with unsaved work in it, unless the person gives it up', async () => {
  // From here on timers made with the global setInterval never fire, so nothing periodic can
  // interfere with the calls counted below. setTimeout stays real, because the test itself waits
  // with it.
  vi.stubGlobal('setInterval', vi.fn());
  // The listener is attached before the lifecycle starts; attached afterwards, it could miss the
  // event and the await would never end.
  const isStarted = new Promise((resolve) => main.listen('window:started', resolve));
  startLifecycle({ host, store });
  await isStarted;
  store.dispatch(showDocument({ document: shop }));
  rename('Not saved');
  // Three titles, but only two calls to holdClosing: going from no model to an unchanged one
  // alters the title and not the answer to whether closing must be held. The first edit turns that
  // answer to true.
  expect(vi.mocked(host.setTitle).mock.calls.flat()).toEqual(['Quorvelan', 'Shop', 'Not saved *']);
  expect(vi.mocked(host.holdClosing).mock.calls.flat()).toEqual([false, true]);

  const isClosed = new Promise((resolve) => host.main.onClose(resolve));
  // The first attempt is dismissed, and the model must still be there with its star. The second is
  // answered with discard, and awaiting isClosed is the check itself: without the close callback
  // the test runs into its time limit.
  main.push('window:closeAttempted');
  await answer();
  expect(getWindowTitle(store.getState())).toBe('Not saved *');
  // Lets one turn of the event loop pass, so that promise callbacks left over from the first
  // attempt have run before the second begins.
  await new Promise((resolve) => setTimeout(resolve));
  main.push('window:closeAttempted');
  await answer('discard');
  await isClosed;
  vi.unstubAllGlobals();
});

test('a new model begins empty, in the version that was chosen, and shows its properties', async () => {
  store.dispatch(togglePane('propertiesPane'));
  const created = store.dispatch(createNewProject());
  // The answer has the form of the dialog's result. Its two values turn up in the model under
  // other names: target as appTarget, and targetVersion as dbVersion.
  await answer({ target: 'MONGODB', targetVersion: 'v6.x' });
  await created;
  expect(store.getState().mainModel).toMatchObject({ appTarget: 'MONGODB', dbVersion: 'v6.x', collections: [] });
  expect(getWindowTitle(store.getState())).toBe('New Model');
  expect(store.getState().panes.propertiesPane.isVisible).toBe(true);

  // Nobody has named it: it is called like its file.
  await saveAs('shop.qzv.json');
  // The name loses the whole ending ".qzv.json", not just ".json". Although the save itself gives
  // the model this name, the model counts as unchanged afterwards.
  expect([nameIn(pathOf('models/shop.qzv.json')), isModelChanged(store.getState())]).toEqual(['shop', false]);
});

describe('changes', () => {
  // Leaves each test with an unchanged model named "Shop" that is stored in models/shop.json.
  // Tests that expect "Shop" after something was given up or not written rely on this.
  beforeEach(async () => {
    store.dispatch(showDocument({ document: shop }));
    await saveAs('shop');
  });

  test('an undone edit is no change', () => {
    rename('Other');
    expect(isModelChanged(store.getState())).toBe(true);
    // Whether a model is changed depends on how it compares with what was saved, not on whether an
    // edit ever happened. Undoing the only edit therefore clears the mark without any save.
    store.dispatch(undo);
    expect(isModelChanged(store.getState())).toBe(false);
  });

  test('an edit made while the file is written stays unsaved', async () => {
    rename('Written');
    // Nothing is awaited between the dispatch and the second rename, so the save has to hold on to
    // the content of the moment it was started. On completion it may only count that content as
    // saved: the file has "Written", while the window has "Typed meanwhile" and stays changed.
    const saved = store.dispatch(saveProject());
    rename('Typed meanwhile');
    await saved;
    expect(nameIn(pathOf('models/shop.json'))).toBe('Written');
    expect(isModelChanged(store.getState())).toBe(true);
  });

  test('a write that fails keeps the model changed, and says why', async () => {
    rename('On a disk that is gone');
    // Moving the folder away makes the write fail with a real error from the disk. It is moved
    // back further down, to show that the same edit can be saved later without being made again.
    renameSync(pathOf('models'), pathOf('unplugged'));
    const saved = store.dispatch(saveProject());
    expect(await answer()).toMatch(/^Your changes could not be saved.: There is no folder “.*models”/);
    // A failed save resolves to false once its message is dismissed; it doesn't reject. Callers
    // have to look at the result to know whether the file was written.
    expect(await saved).toBe(false);
    expect(isModelChanged(store.getState())).toBe(true);
    expect(getWindowTitle(store.getState())).toBe('shop.json *');

    renameSync(pathOf('unplugged'), pathOf('models'));
    expect(await store.dispatch(saveProject())).toBe(true);
    expect(nameIn(pathOf('models/shop.json'))).toBe('On a disk that is gone');
  });

  test('that can’t be written to another file leave the model with its own', async () => {
    const saved = store.dispatch(saveProjectAs());
    // The file dialog is answered with a list of paths. The folder in this one doesn't exist, so
    // the write fails, and the title shows that the new path is adopted only after a write that
    // succeeded.
    await answer([pathOf('unplugged/copy.json')]);
    expect(await answer()).toMatch(/There is no folder “.*unplugged”/);
    expect([await saved, getWindowTitle(store.getState())]).toEqual([false, 'shop.json']);
  });

  test('are asked about before another model is opened, and what is given up stays as it was saved', async () => {
    rename('Given up');
    // Opens the very file that is already open. After discard it has to be read again from disk,
    // which brings back "Shop"; keeping the model in memory would leave "Given up" in place.
    const opened = store.dispatch(openProject({ path: pathOf('models/shop.json') }));
    expect(await answer('discard')).toMatch('You have unsaved changes');
    expect(await opened).toBe(true);
    expect(store.getState().mainModel.modelName).toBe('Shop');
  });

  test('stay when the person cancels', async () => {
    rename('Kept');
    const closed = store.dispatch(closeProject());
    // An answer without a value stands for dismissing the dialog. Closing then resolves to false
    // and the edit stays in the window.
    await answer();
    expect([await closed, store.getState().mainModel.modelName]).toEqual([false, 'Kept']);
  });

  test('stay when they can’t be saved before closing', async () => {
    rename('Kept');
    renameSync(pathOf('models'), pathOf('unplugged'));
    const closed = store.dispatch(closeProject());
    // Two dialogs follow each other: the first asks whether to save, and the second appears
    // because the folder is gone. Cancelling the second must abandon the closing as well, or the
    // only copy of the edit would be lost.
    await answer('save');
    await answer('cancel');
    expect([await closed, store.getState().mainModel.modelName]).toEqual([false, 'Kept']);
  });

  test('can still be saved by who closes the window while another file is read', async () => {
    store.dispatch(showDocument({ document: shop, isUnsaved: true }));
    rename('Only here');
    // Discard lets the reading of the other file begin, but the current model must stay until that
    // file is there. Closing starts in this gap and has the last word: the opening resolves to
    // false, and "Only here" can still be given a file.
    const opened = store.dispatch(openProject({ path: pathOf('models/shop.json') }));
    await answer('discard');
    const closed = store.dispatch(closeProject());
    await answer('save');
    // The other file is read by the time that this one has a name.
    expect(await opened).toBe(false);
    await answer([pathOf('models/kept.json')]);
    expect([await closed, nameIn(pathOf('models/kept.json'))]).toEqual([true, 'Only here']);
  });

  test('made while another file is read are asked about, too', async () => {
    // The model is unchanged when opening starts, so no question comes at first. The rename falls
    // into the time of reading, which means that unsaved work has to be looked for once more
    // before the model is replaced.
    const opened = store.dispatch(openProject({ path: pathOf('models/shop.json') }));
    rename('Typed meanwhile');
    await answer();
    expect([await opened, store.getState().mainModel.modelName]).toEqual([false, 'Typed meanwhile']);
  });
});

// Each row holds a word for the title, the text of the file and a part of the expected message.
// The row without a text writes no file at all, while the row with an empty text writes one of no
// length; the two have different messages.
test.each([
  ['broken', '{ "modelName": ', 'not valid JSON'],
  ['foreign', '{ "customers": [] }', 'not a Quorvelan-compatible file'],
  ['empty', '', 'The file is empty'],
  ['missing', undefined, 'There is no file'],
])('a %s file leaves the open model alone', async (_kind, text, sentence) => {
  store.dispatch(showDocument({ document: shop }));
  const before = store.getState();
  const path = pathOf('models/other.json');
  if (text !== undefined) writeFileSync(path, text);

  const opened = store.dispatch(openProject({ path }));
  expect(await answer()).toMatch(sentence);
  expect(await opened).toBe(false);
  expect(getDocument(store.getState())).toEqual(getDocument(before));
  // Compares by identity, which is stricter than the line before: a failed opening must not even
  // replace this part of the state with an equal one.
  expect(store.getState().openFile).toBe(before.openFile);
});

test('a copy is another model, with its own id, and the first file stays as it was', async () => {
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  rename('Copy');
  await saveAs('copy');
  // The first file still has its old name and id, so saving under another path writes only there.
  // The copy gets an id of its own, by which the two models can be told apart.
  const [first, copy] = ['shop', 'copy'].map((name) => JSON.parse(readFileSync(pathOf(`models/${name}.json`), 'utf8')));
  expect([first.modelName, first.GUID]).toEqual(['Shop', id]);
  expect([copy.modelName, copy.GUID === id]).toEqual(['Copy', false]);

  rename('Copy, changed');
  await store.dispatch(saveProject());
  // The new id is given once, when the copy is made. A later save to the same file has to keep it,
  // or the model would become another one with each save.
  expect(JSON.parse(readFileSync(pathOf('models/copy.json'), 'utf8')).GUID).toBe(copy.GUID);
});

test('a command writes the models that it makes, and names them after their files', async () => {
  store.dispatch(showDocument({ document: shop }));
  store.dispatch(changeGeneralOptions({ enableQuorvelanExtensionSuffix: true }));
  const document = { ...shop, model: { ...shop.model, id: 'delta' } };
  // Both files are written at the same time and without touching the open model. The first gets no
  // name and takes "delta v1.2" from its path, where ".2" must not be mistaken for a file ending;
  // the suffix that the option asks for is added after it. The second is given its name.
  const [delta, copy] = await Promise.all([
    store.dispatch(saveProjectFromModel({ document, path: pathOf('models/delta v1.2'), chosen: 'file' })),
    store.dispatch(
      saveProjectFromModel({ document: shop, path: pathOf('models/copy.json'), chosen: 'file', name: 'Copy' }),
    ),
  ]);
  expect(delta).toBe(pathOf('models/delta v1.2.qzv.json'));
  // Reads from the paths that the action returns, since these can differ from the ones asked for
  // by the suffix.
  const [first, second] = [delta, copy].map((path) => JSON.parse(readFileSync(path, 'utf8')));
  // A document that brings an id of its own, "delta", keeps it, whereas the copy of the open model
  // doesn't end up with that model's id.
  expect([first.modelName, first.GUID]).toEqual(['delta v1.2', 'delta']);
  expect([second.modelName, second.GUID === id]).toEqual(['Copy', false]);
  expect(getDocument(store.getState())).toEqual(shop);
});

test('what needs the folder of a model asks to save one that has none', async () => {
  store.dispatch(showDocument({ document: shop }));
  const ensured = store.dispatch(ensureModelSaved());
  // Two dialogs: one asks whether to save, the next one for a path. Once the model has a file, the
  // second call below resolves to true with no question.
  expect(await answer('save')).toMatch('you should save the model first');
  await answer([pathOf('models/shop.json')]);
  expect(await ensured).toBe(true);
  expect(await store.dispatch(ensureModelSaved())).toBe(true);
});

test('what a model has in a form that its target doesn’t know is named; the model opens, under its file’s name if it has none', async () => {
  const file = prepareModelContentForSave({ document: shop, target: mongoDbTarget, applicationVersion: '6.3.0' });
  const path = pathOf('models/shop.json');
  // These replacements search for the exact text that the writer produces, spacing included. If
  // that format changes, replace returns the text as it was and the test no longer sets up its
  // case.
  const unnamed = file.replace('"modelName": "Shop"', '"modelName": ""');
  writeFileSync(path, unnamed.replace('"name": "street"', '"name": "street", "minLength": "short"'));
  // Text where a number belongs doesn't prevent opening: the action resolves to true, and the
  // message comes separately. It names the full path through the model to the property at fault.
  expect(await store.dispatch(openProject({ path }))).toBe(true);
  expect(await answer()).toMatch('collections/customers/properties/address/properties/street/minLength must');
  expect(store.getState().mainModel.modelName).toBe('shop');

  // The first time in a run takes longer, and the person may have begun to work.
  void store.dispatch(reportSchemaViolation());
  // The report is under way and has not been awaited, so this edit comes before its message. The
  // message has to appear all the same.
  rename('Mine');
  expect(await answer()).toMatch('street/minLength must');
});

test('what an entity took with it is named before a save drops it from the file', async () => {
  const { model, layout } = shop;
  // The collection is taken out, while the layout is kept and a view still points at it, both by
  // viewOn and by a reference to its city. Such leftovers would vanish with the next save.
  const collections = model.collections?.filter(({ collectionName }) => collectionName !== 'customers');
  const shown = { id: 'town', name: 'town', type: 'reference', refIdPath: ['customers', 'address', 'city'] };
  const views = [{ id: 'towns', name: 'towns', viewOn: 'customers', properties: [shown] }];
  const document = { model: { ...model, collections, views }, layout };
  const path = pathOf('models/shop.json');
  writeFileSync(path, prepareModelContentForSave({ document, target: mongoDbTarget, applicationVersion: '6.3.0' }));
  expect(await store.dispatch(openProject({ path }))).toBe(true);
  // [^]* matches line breaks too, unlike a dot, so other text may stand before the list. The list
  // has to end with "places" and with the view's field, written as "towns.town".
  expect(await answer()).toMatch(/lacks entities[^]*\nplaces\ntowns.town$/);
});

test('options last beyond a run, whatever another version made of them', async () => {
  store.dispatch(toggleAutoSave);
  // Read after auto-save was toggled, so the values called defaults here include that change.
  const { options: defaults } = store.getState();
  // The settings are written some time after the dispatch, hence the polling. toEqual treats an
  // undefined property like a missing one, so the line also says that namingConvention is not
  // among what is stored.
  await expect.poll(() => settings.get('options')).toEqual({ ...defaults, namingConvention: undefined });
  // "no" is not a boolean, so this one value falls back to its default. The valid values beside it
  // are kept: a single bad entry must not cost the person the rest of their options.
  await settings.set('options', { general: { autoSave: true, hideModelViews: 'no' }, git: { client: 'own' } });

  await startWindow();
  store.dispatch(restoreOptions(host.start.settings));
  expect(store.getState().options).toEqual({ ...defaults, git: { client: 'own' } });
});

test('a file in the encoding of an old editor keeps its letters', async () => {
  const file = prepareModelContentForSave({ document: shop, target: mongoDbTarget, applicationVersion: '6.3.0' });
  // In latin1 the letter ä is the single byte E4. In UTF-8 that byte opens a sequence of three,
  // and the "d" after it can't continue one, so the file is not valid UTF-8 and has to be read in
  // another way to keep its name.
  writeFileSync(pathOf('models/shop.json'), file.replace('"Shop"', '"Läden"'), 'latin1');
  await store.dispatch(openProject({ path: pathOf('models/shop.json') }));
  expect(store.getState().mainModel.modelName).toBe('Läden');
});

test('a file that is saved again by way of a link keeps its id', async () => {
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  // A junction is the kind of link to a folder that Windows allows without special rights; other
  // systems ignore this argument and make an ordinary link.
  symlinkSync(pathOf('models'), pathOf('linked'), 'junction');
  rename('By way of a link');
  // The path differs from that of the open file, but it leads to the same file. Comparing the
  // paths as text would take this for a copy and give it a new id.
  await saveAs('../linked/shop.json');
  expect(JSON.parse(readFileSync(pathOf('models/shop.json'), 'utf8'))).toMatchObject({
    modelName: 'By way of a link',
    GUID: id,
  });
});

test('auto-save writes to the model’s own file', async () => {
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  store.dispatch(toggleAutoSave);
  rename('Saved by itself');
  await store.dispatch(autoSaveModel());
  expect(nameIn(pathOf('models/shop.json'))).toBe('Saved by itself');
  // Once the file holds the edit, no backup is left behind.
  expect([isModelChanged(store.getState()), countBackups()]).toEqual([false, 0]);
});

test('auto-save that is switched on in another window leaves what was edited here until a person saves', async () => {
  const isSwitchedOn = () => store.getState().options.general.autoSave;
  // Options that arrive through restoreOptions are what another window has changed; toggleAutoSave
  // is the person's own choice in this window. The two are treated differently when there are
  // unsaved edits.
  const switchOnElsewhere = () => store.dispatch(restoreOptions({ options: { general: { autoSave: true } } }));
  const editAndWait = async (name: string) => {
    rename(name);
    await store.dispatch(autoSaveModel());
    return nameIn(pathOf('models/shop.json'));
  };
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  rename('Tried out');
  switchOnElsewhere();
  // The elements are evaluated in order, so both flags are read after the edit and the attempt to
  // auto-save. The option is on, yet auto-save doesn't count as on here, because "Tried out" was
  // unsaved when the option arrived.
  expect([await editAndWait('Tried on'), isSwitchedOn(), isAutoSaveOn(store.getState())]).toEqual([
    'Shop',
    true,
    false,
  ]);

  // After a crash, too.
  await startWindow();
  switchOnElsewhere();
  // The offer resolves to an action, and the backup is in the window only once that has been
  // dispatched. The restored edits are older than this window, and auto-save must leave them alone
  // too: the file still says "Shop".
  const restored = store.dispatch(offerBackupOf(pathOf('models/shop.json')));
  await answer('yes');
  store.dispatch((await restored)!);
  expect(await editAndWait('Tried again')).toBe('Shop');

  // Switching auto-save on in this window is consent, so the waiting edits are written. After that
  // it is switched off with nothing unsaved; when another window then switches it on, it applies
  // to later edits at once.
  store.dispatch(toggleAutoSave);
  expect(await editAndWait('Wanted')).toBe('Wanted');
  store.dispatch(toggleAutoSave);
  switchOnElsewhere();
  expect(await editAndWait('Edited later')).toBe('Edited later');
});

test('auto-save leaves the file alone while the person is asked whether to save', async () => {
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  store.dispatch(toggleAutoSave);
  rename('Unwanted');
  const closed = store.dispatch(closeProject());
  // The question must be standing before auto-save runs. The work then goes to a backup instead of
  // the file, and discarding removes that backup, so the unwanted edit isn't offered again.
  await expect.poll(() => store.getState().dialogs).toHaveLength(1);
  await store.dispatch(autoSaveModel());
  expect(countBackups()).toBe(1);
  await answer('discard');
  expect([await closed, nameIn(pathOf('models/shop.json')), countBackups()]).toEqual([true, 'Shop', 0]);
});

describe('a save that takes long', () => {
  // isSlow arms the handler below for one write to shop.json. The handler disarms it on arrival,
  // so a test can poll for false to learn that the write is being held. goOn then releases the
  // write, or makes it fail if it is given an error.
  let isSlow: boolean;
  let goOn: (error?: Error) => void;
  beforeEach(async () => {
    isSlow = false;
    await startWindow({
      'files:writeText': async (request) => {
        if (isSlow && request.path.endsWith('shop.json')) {
          isSlow = false;
          await new Promise<void>((resolve, reject) => {
            goOn = (error) => (error ? reject(error) : resolve());
          });
        }
        return createFileHandlers()['files:writeText'](request, main);
      },
    });
    store.dispatch(showDocument({ document: shop }));
    await saveAs('shop');
    store.dispatch(toggleAutoSave);
    rename('Changed');
    // Armed last, because the setup itself saves shop.json and would otherwise wait for a goOn
    // that nobody calls.
    isSlow = true;
  });

  test('comes to its end before the model is closed, and nobody is asked what they have just answered', async () => {
    void store.dispatch(saveProject());
    await expect.poll(() => isSlow).toBe(false);
    const closed = store.dispatch(closeProject());
    // Gives the closing a turn of the event loop in which it could raise a question. It has to
    // wait for the running save instead, since that save already answers what would be asked.
    await new Promise((resolve) => setTimeout(resolve));
    expect(store.getState().dialogs).toEqual([]);
    goOn();
    expect([await closed, nameIn(pathOf('models/shop.json'))]).toEqual([true, 'Changed']);
  });

  test('doesn’t lead back from the file that was chosen meanwhile', async () => {
    const autoSaved = store.dispatch(autoSaveModel());
    // The write to copy.json isn't held, so it finishes while the older one to shop.json still
    // waits. When the older one ends, it must not make shop.json the open file again.
    await saveAs('copy');
    goOn();
    await autoSaved;
    expect(getWindowTitle(store.getState())).toBe('copy.json');
  });

  test('and fails says nothing of a model that was given up meanwhile', async () => {
    const autoSaved = store.dispatch(autoSaveModel());
    const closed = store.dispatch(closeProject());
    await answer('discard');
    await closed;
    // The failure arrives after the model was closed. It must neither raise a dialog nor leave
    // auto-save suspended for whatever is opened next.
    goOn(new Error('The disk is gone'));
    await autoSaved;
    expect([store.getState().dialogs, store.getState().openFile.isAutoSaveSuspended]).toEqual([[], undefined]);
  });
});

test('a model opens as it was left: tabs, selection, what is in sight', async () => {
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  store.dispatch(openTab({ id: 'orders', page: 'schema' }));
  const view = { x: 100, y: 50, zoom: 0.5 };
  store.dispatch(viewRested({ view }));
  const { centralPane, selection } = store.getState();
  await store.dispatch(closeProject());
  // Closing empties the tabs, so what is found after opening must have been restored and can't be
  // left over.
  expect(store.getState().centralPane.topTabs).toEqual([]);

  await store.dispatch(openProject({ path: pathOf('models/shop.json') }));
  expect(store.getState()).toMatchObject({ centralPane, selection, sight: { '': view } });
});

test('tabs, the zoom and folded groups outlast a window that ends without a word', async () => {
  store.dispatch(showDocument({ document: shop }));
  await saveAs('shop');
  // The lifecycle has to run before the tab, the view and the group change, since nobody closes
  // the model here to have them stored.
  startLifecycle({ host, store });
  store.dispatch(openTab({ id: 'orders', page: 'schema' }));
  store.dispatch(viewRested({ view: { x: 100, y: 50, zoom: 0.5 } }));
  store.dispatch(propertyGroupToggled({ place: 'orders.indexes', isOpen: false }));
  const { centralPane, sight, propertiesPane } = store.getState();
  // Closing is held while these changes are still to be stored and let go afterwards. The last
  // false is thus the sign that the window may be replaced; doing so earlier could lose them.
  await expect.poll(() => vi.mocked(host.holdClosing).mock.calls.flat()).toEqual([false, true, false]);

  await startWindow();
  await store.dispatch(openProject({ path: pathOf('models/shop.json') }));
  expect(store.getState()).toMatchObject({ centralPane, sight, propertiesPane });
});

test.each([
  ['missing', undefined, 'Error opening file: The plugin "Oracle" is not installed!'],
  ['switched off', { isCompatible: true, isDisabled: true }, 'Error opening file: The plugin "Oracle" is disabled!'],
  ['too old', { isCompatible: false }, 'Old version of plugin: Oracle plugin: You have to update the plugin'],
])('a model whose plugin is %s says what to do, and stays closed', async (_case, plugin, expected) => {
  // The row is spread last, so its values win over isDisabled: true. The row "too old" doesn't set
  // that flag, which makes its plugin both disabled and incompatible: the advice to update has to
  // come first, as enabling it would not help.
  const installed = plugin ? [{ name: 'Oracle', title: 'Oracle plugin', path: '', isDisabled: true, ...plugin }] : [];
  await startWindow({
    'plugins:list': () => ({
      folder: '',
      installed,
      included: [],
      registryAddress: '',
      canInstall: true,
      canCheckForUpdates: true,
    }),
  });
  const text = prepareModelContentForSave({ document: shop, target: mongoDbTarget, applicationVersion: '6.3.0' });
  writeFileSync(
    pathOf('oracle.json'),
    text.replace('"MONGODB"', '"ORACLE"').replace('"dbVendor": "MongoDB"', '"dbVendor": "Oracle"'),
  );

  const opened = store.dispatch(openProject({ path: pathOf('oracle.json') }));
  expect(await answer('cancel')).toContain(expected);
  expect(await opened).toBe(false);
});

describe('somebody else changes the open file', () => {
  // Changes only the name inside the file and sets the modification time ahead, by one second for
  // the first change, two for the second and so on. The counter is shared by the tests of this
  // group and never goes back.
  const changeOutside = (modelName: string) => {
    const path = pathOf('models/shop.json');
    writeFileSync(path, readFileSync(path, 'utf8').replace(/"modelName": "[^"]*"/, `"modelName": "${modelName}"`));
    // Two writes may come within the same tick of the disk's clock.
    utimesSync(path, new Date(), new Date(Date.now() + changes++ * 1000));
  };
  let changes = 1;
  beforeEach(async () => {
    store.dispatch(showDocument({ document: shop }));
    await saveAs('shop');
    await store.dispatch(openProject({ path: pathOf('models/shop.json') }));
  });

  test('who comes back to the window is asked once, and sees the changes if they like', async () => {
    await store.dispatch(offerToReload);
    expect(store.getState().dialogs).toEqual([]);

    changeOutside('Kept away');
    const first = store.dispatch(offerToReload);
    expect(await answer('no')).toMatch(/changed elsewhere. .*\n\nSaved last: .*\nDifferent there: Kept away$/);
    await first;
    // Declining settles this one change: the same content isn't offered a second time. The next
    // change has new content and is asked about again.
    await store.dispatch(offerToReload);
    expect([store.getState().dialogs, store.getState().mainModel.modelName]).toEqual([[], 'Shop']);

    changeOutside('From a colleague');
    const second = store.dispatch(offerToReload);
    await answer('yes');
    await second;
    expect(store.getState().mainModel.modelName).toBe('From a colleague');
  });

  test('with unsaved work, one question says what has changed, and offers to merge, which saves both', async () => {
    rename('Mine');
    changeOutside('Theirs');
    const offered = store.dispatch(offerToReload);
    expect(await answer('merge')).toMatch(
      /unsaved changes. Merging keeps both.\n\nSaved last: .*\nDifferent there: Theirs/,
    );
    await expect.poll(() => store.getState().dialogs.at(-1)?.name).toBe('comparisonDialog');
    // Leaves the comparison without a decision. The offer must end as well, with no dialog left
    // open and the person's own edit untouched.
    store.getState().dialogs[0]?.answer(undefined);
    await offered;
    expect([store.getState().dialogs, store.getState().mainModel.modelName]).toEqual([[], 'Mine']);

    const path = pathOf('models/shop.json');
    // The file now differs from the one last saved only by its author, and the window only by its
    // name. Nothing conflicts, so the merge can take "Mine" from here and the author from there.
    writeFileSync(path, printShop('Shop', { author: 'A colleague' }));
    const again = store.dispatch(offerToReload);
    await answer('merge');
    await expect.poll(() => store.getState().dialogs.at(-1)?.name).toBe('comparisonDialog');
    expect(await store.dispatch(saveDecisions)).toBe(true);
    await answer();
    await again;
    expect(JSON.parse(readFileSync(path, 'utf8'))).toMatchObject({ modelName: 'Mine', author: 'A colleague' });
    expect(isModelChanged(store.getState())).toBe(false);
  });

  // The first row leaves nothing of the file, the second its first 500 characters, which is not
  // complete JSON.
  test.each([
    ['empty', () => ''],
    ['broken off', (text: string) => text.slice(0, 500)],
  ])('a file that a full disk has left %s is said to be damaged, and nobody merges it', async (_, damage) => {
    const path = pathOf('models/shop.json');
    const whole = readFileSync(path, 'utf8');
    writeFileSync(path, damage(whole));
    const told = store.dispatch(offerToReload);
    expect(await answer('ok')).toContain('is damaged');
    await told;
    // Only this window has the model now.
    expect(getWindowTitle(store.getState())).toBe('shop.json *');
    // The save is awaited before the file is read, as the elements are evaluated in order. It
    // replaces the damaged text without another question, and the result is identical to the file
    // before the damage.
    expect([await store.dispatch(saveProject()), readFileSync(path, 'utf8')]).toEqual([true, whole]);
  });

  test('a file that another program is still writing isn’t damaged', async () => {
    const path = pathOf('models/shop.json');
    const whole = readFileSync(path, 'utf8');
    writeFileSync(path, whole.slice(0, 500));
    const looked = store.dispatch(offerToReload);
    // The rest of the file arrives after 100 milliseconds. The look at the file therefore has to
    // go on for longer than that before it may call a file damaged.
    setTimeout(() => writeFileSync(path, whole), 100);
    await looked;
    expect(store.getState().dialogs).toEqual([]);
  });

  test('a merge elsewhere that stops at the open model is told, and shown once it is solved', async () => {
    const path = pathOf('models/shop.json');
    const merged = readFileSync(path, 'utf8');
    // Puts conflict markers around the model, as git does when a merge stops. The file is then no
    // valid JSON, but it has to be recognised as conflicted rather than damaged.
    const stopMerge = () => {
      writeFileSync(path, `<<<<<<< HEAD\n${merged}\n=======\n>>>>>>> other\n`);
      utimesSync(path, new Date(), new Date(Date.now() + changes++ * 1000));
    };
    stopMerge();
    // The immediate check stays silent about conflicts; the one for a person who comes back tells
    // them, and only once for the same conflicts.
    await store.dispatch(offerToReloadAtOnce);
    expect(store.getState().dialogs).toEqual([]);
    const told = store.dispatch(offerToReload);
    expect(await answer('close')).toContain('conflicts');
    await told;
    await store.dispatch(offerToReload);
    expect([store.getState().dialogs, store.getState().mainModel.modelName]).toEqual([[], 'Shop']);

    writeFileSync(path, merged);
    changeOutside('Solved');
    const early = store.dispatch(offerToReload);
    await expect.poll(() => store.getState().dialogs).toHaveLength(1);
    // Another merge stops while the question stands.
    stopMerge();
    // Yes was meant for the content that was on disk when the question was raised. The file has to
    // be read again after the answer, and as it now has conflicts, the model stays as it was.
    await answer('yes');
    expect(await answer('close')).toContain('Until they are solved');
    await early;
    expect(store.getState().mainModel.modelName).toBe('Shop');

    writeFileSync(path, merged);
    changeOutside('Solved');
    const offered = store.dispatch(offerToReload);
    await answer('yes');
    await offered;
    expect(store.getState().mainModel.modelName).toBe('Solved');

    stopMerge();
    rename('Mine');
    const saved = store.dispatch(saveProject());
    expect(await answer('close')).toContain('Solve the conflicts first');
    // The file must still begin with the markers: saving over them would discard the other side of
    // the merge.
    expect([await saved, readFileSync(path, 'utf8').slice(0, 7)]).toEqual([false, '<<<<<<<']);
  });

  test('a file that is gone makes the model unsaved: only the window still has it', async () => {
    const path = pathOf('models/shop.json');
    renameSync(path, pathOf('models/away.json'));
    const told = store.dispatch(offerToReload);
    expect(await answer('ok')).toContain('Saving writes it anew');
    await told;
    expect(getWindowTitle(store.getState())).toBe('shop.json *');
    store.dispatch(toggleAutoSave);
    // Auto-save doesn't bring the file back but keeps the model in a backup.
    await store.dispatch(autoSaveModel());
    // Whoever removed it meant to.
    expect([existsSync(path), countBackups()]).toEqual([false, 1]);

    renameSync(pathOf('models/away.json'), path);
    await store.dispatch(offerToReload);
    // The file is back with the content that was last saved, so the model counts as saved again.
    expect(getWindowTitle(store.getState())).toBe('shop.json');
  });

  test.each([
    ['saving asks', false],
    ['auto-save tells, and leaves it so', true],
  ])(
    'a file that vanishes where no disk reports changes isn’t written anew without a word: %s',
    async (_, isAutoSave) => {
      // No check for outside changes runs between the removal and the save, so the save has to
      // notice by itself that the file is gone.
      const path = pathOf('models/shop.json');
      rename('Mine');
      rmSync(path);
      if (isAutoSave) store.dispatch(toggleAutoSave);
      const saved = isAutoSave ? store.dispatch(autoSaveModel()) : store.dispatch(saveProject());
      expect(await answer(isAutoSave ? 'ok' : 'cancel')).toContain('The file of this model is gone');
      // An auto-save may resolve without a value, which ?? turns into false so that one
      // expectation fits both rows. Number gives the expected backups: one for auto-save, none for
      // a cancelled save.
      expect([(await saved) ?? false, existsSync(path), countBackups()]).toEqual([false, false, Number(isAutoSave)]);
      if (isAutoSave) expect([await store.dispatch(saveProject()), nameIn(path)]).toEqual([true, 'Mine']);
    },
  );

  // Skipped on Windows, where making a link to a file usually needs special rights.
  test.skipIf(process.platform === 'win32')(
    'a link that somebody has put in its place is named, and not followed before',
    async () => {
      const [path, own] = [pathOf('models/shop.json'), pathOf('models/notes.txt')];
      // Notes where the path leads while it is still an ordinary file. Without this there would be
      // nothing to tell the later link from one that had been there from the start.
      await store.dispatch(noteLink);
      renameSync(path, own);
      symlinkSync(own, path);
      const offered = store.dispatch(offerToReload);
      expect(await answer('no')).toContain(`leads to this file: ${own}`);
      await offered;
      rename('Mine');
      store.dispatch(toggleAutoSave);
      await store.dispatch(autoSaveModel());
      const saved = store.dispatch(saveProject());
      expect(await answer('overwrite')).toContain(`leads to this file: ${own}`);
      // Overwriting writes through the link: the text lands in notes.txt, and the link itself
      // remains.
      expect([await saved, nameIn(own), lstatSync(path).isSymbolicLink()]).toEqual([true, 'Mine', true]);

      // The person has agreed to it.
      await store.dispatch(noteLink);
      rename('Mine again');
      expect([await store.dispatch(saveProject()), nameIn(own)]).toEqual([true, 'Mine again']);
    },
  );

  test('a question about it that waits for a pause gives way to that of a save', async () => {
    const isAskedFor = vi.fn(() => false);
    // A pause in typing that never comes keeps the reload question waiting for good. Only
    // isAskedFor can then bring a dialog forward.
    Object.assign(host, { isAskedFor, untilKeysRest: () => new Promise(() => {}) });
    changeOutside('Theirs');
    rename('Mine');
    const listWaiting = () => store.getState().dialogs.map(({ isWaiting = false }) => isWaiting);
    const offered = store.dispatch(offerToReload);
    await expect.poll(listWaiting).toEqual([true]);

    isAskedFor.mockReturnValue(true);
    const saved = store.dispatch(saveProject());
    await expect.poll(listWaiting).toEqual([false]);
    expect(await answer('overwrite')).toContain('Saving would replace');
    // The reload offer ends although nobody answered it: the question of the save takes its place,
    // and no dialog is left over.
    await offered;
    expect([await saved, store.getState().dialogs]).toEqual([true, []]);
  });

  test('nobody is asked about it while another model opens', async () => {
    changeOutside('Theirs');
    const opened = store.dispatch(openProject({ path: pathOf('models/shop.json') }));
    await store.dispatch(offerToReload);
    // The dialogs are read before the opening is awaited, so this looks at the time when both are
    // under way.
    expect([store.getState().dialogs, await opened]).toEqual([[], true]);
  });

  test('a file that only went to another branch and back is the same', async () => {
    changeOutside('On a branch');
    // The file has a new modification time but its old content. Content decides here, otherwise
    // each change of branch would raise a question. The second half shows the same for a save,
    // measured against the "Mine" that was saved in between.
    changeOutside('Shop');
    await store.dispatch(offerToReload);
    expect(store.getState().dialogs).toEqual([]);
    rename('Mine');
    expect(await store.dispatch(saveProject())).toBe(true);

    changeOutside('Theirs');
    changeOutside('Mine');
    rename('Mine again');
    expect(await store.dispatch(saveProject())).toBe(true);
  });

  test('a second tab of this run is somebody else, too', async () => {
    const path = pathOf('models/shop.json');
    // Keeps the first window's store, since the imported binding refers to the second one after
    // startWindow. The rename further down acts on that second window, which is why the first is
    // changed by a direct dispatch.
    const first = store;
    await startWindow();
    await store.dispatch(openProject({ path }));
    first.dispatch(modelPropertiesChanged({ modelName: 'Theirs' }));
    // A window's own write is no outside change to itself, while for the other window the same
    // write is one.
    expect([await first.dispatch(saveProject()), await first.dispatch(findOutsideChange)]).toEqual([true, undefined]);

    rename('Mine');
    const saved = store.dispatch(saveProject());
    expect(await answer('cancel')).toContain('Saving would replace');
    expect([await saved, nameIn(path)]).toEqual([false, 'Theirs']);
  });

  test('nor does it replace what somebody saves between the look at the file and the write', async () => {
    const path = pathOf('models/shop.json');
    const files = createFileHandlers();
    // Runs at the last moment, when the save has already looked at the file and handed over its
    // text. It is cleared after one use, so the write that follows the answer "overwrite" meets no
    // further change.
    let saveElsewhere: (() => void) | undefined;
    await startWindow({
      'files:writeText': async (request, writer) => {
        if (request.path === path) saveElsewhere?.();
        // Whoever watches the file leaves the question to the save.
        if (request.path === path && saveElsewhere) await store.dispatch(offerToReloadAtOnce);
        saveElsewhere = undefined;
        return files['files:writeText'](request, writer);
      },
    });
    await store.dispatch(openProject({ path }));
    rename('Mine');
    saveElsewhere = () => changeOutside('Theirs');
    const saved = store.dispatch(saveProject());
    expect(await answer('overwrite')).toContain('Saving would replace');
    expect([await saved, nameIn(path)]).toEqual([true, 'Mine']);

    rename('Mine again');
    saveElsewhere = () => changeOutside('Theirs');
    // Saving without questions can't ask whether to overwrite, so it rejects and leaves "Theirs"
    // in the file.
    await expect(store.dispatch(saveModelFile)).rejects.toThrow('Nothing was saved');
    store.dispatch(toggleAutoSave);
    saveElsewhere = () => changeOutside('Theirs again');
    await store.dispatch(autoSaveModel());
    // The file still says "Theirs" and not "Theirs again", so auto-save never came to write it:
    // the earlier change was already in its way, and the work went to a backup without a dialog.
    expect([store.getState().dialogs, nameIn(path), countBackups()]).toEqual([[], 'Theirs', 1]);
  });

  test('saving doesn’t replace their work unasked, nor does auto-save', async () => {
    rename('Mine');
    changeOutside('Theirs');
    // Whoever doesn't want to see it has not agreed to lose it.
    const offered = store.dispatch(offerToReload);
    await answer('no');
    await offered;
    store.dispatch(toggleAutoSave);
    await store.dispatch(autoSaveModel());
    // Saying no to a reload only keeps the window as it is. Auto-save must not take it as leave to
    // overwrite, so it makes a backup, and a save by hand still has to ask.
    expect([nameIn(pathOf('models/shop.json')), countBackups()]).toEqual(['Theirs', 1]);

    const saved = store.dispatch(saveProject());
    expect(await answer('cancel')).toContain('Saving would replace');
    expect(await saved).toBe(false);
    expect(isModelChanged(store.getState())).toBe(true);

    const overwritten = store.dispatch(saveProject());
    await answer('overwrite');
    expect(await overwritten).toBe(true);
    expect(nameIn(pathOf('models/shop.json'))).toBe('Mine');
    rename('Mine again');
    // Overwriting makes the written file the new basis for comparison, so the next save has
    // nothing to ask.
    expect(await store.dispatch(saveProject())).toBe(true);
  });
});
