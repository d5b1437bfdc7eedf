/*
 * Runs options from the draft to the disk and back, with a main process and a window store working
 * on temporary folders. Each call of start is one run of the application, so two calls with the
 * same home show what outlasts a run, and two homes stand for two machines. Its apply takes a
 * fresh draft, changes it and waits for the settings to be written. Other tests call the checks
 * and readers directly, with limits and unusable input.
 */
import { mkdtempSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type {} from '../../common/channels/userData.ts';
import { getDiagramContent } from '../../diagrams/scene/diagramContent.ts';
import { createMainProcess } from '../../main/mainProcess.ts';
import { openSettings } from '../../main/settings/settings.ts';
import { openNodeWindow } from '../../main/window/nodeWindow.ts';
import { readNamingOptions } from '../../modelling/names/conventions/namingOptions.ts';
import { addContainer } from '../editing/containers/addContainer.ts';
import { bucketPasswordKey, loadBucketPassword } from '../editing/containers/bucketPassword.ts';
import { getDiagramSource } from '../editing/diagramViews/diagramSource.ts';
import { toggleNameAppearance } from '../editing/names/namingConvention.ts';
import { renameItem } from '../editing/names/renameItem.ts';
import { toggleShownNames, withShownNames } from '../editing/names/shownNames.ts';
import { showDocument } from '../lifecycle/opening/showDocument.ts';
import { getDocument } from '../store/document.ts';
import { redo, undo } from '../store/history.ts';
import { createShopStore } from '../../testing/exampleShop.ts';
import { createNewProjectHandle } from '../lifecycle/newModel/newModel.ts';
import { loadPackages } from '../plugins/loadPackages.ts';
import { reloadCustomProperties } from './customProperties.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { getTarget } from '../store/targets.ts';
import { applyOptions } from './applyOptions.ts';
import { createDraft, findGitProblem, readPercent, validateOptions, type OptionsDraft } from './draft.ts';
import { changeGeneralOptions } from '../store/options.ts';
import { optionsFeature } from './feature.ts';
import { readSharedNaming } from './namingFiles.ts';

// The window opened here doesn't register the hooks of this feature by itself in these tests, and
// the test of boxes and names needs them when it shows a document.
for (const hook of optionsFeature.hooks ?? []) hook.register();

/**
 * Another folder with each call, so that tests share no settings unless they pass the same home
 * on.
 */
const createHome = () => mkdtempSync(join(tmpdir(), 'options-'));

/** A run of the application for the person whose home this is. */
const start = async (home: string, target = 'MONGODB') => {
  // The home folder is found through HOME on Unix and USERPROFILE on Windows, so both have to
  // point to the temporary one before anything is opened.
  vi.stubEnv('HOME', home).stubEnv('USERPROFILE', home);
  const settings = openSettings(join(home, 'settings'));
  const main = createMainProcess({ settings });
  // Runs at the end of the test, not before the next start: the first run is still open while a
  // second one reads the same home. The main process closes before the real environment comes
  // back.
  onTestFinished(async () => {
    await main.close();
    vi.unstubAllEnvs();
  });
  const store = await openNodeWindow({ ...main, unattended: { report: () => {}, warn: () => {}, progress: () => {} } });
  await store.dispatch(loadPackages());
  store.dispatch(createNewProjectHandle({ target }));
  // The host is only handed to thunks, so a thunk is dispatched to get hold of it.
  const { request } = store.dispatch((_dispatch, _getState, { host }) => host.main);
  // The change replaces whole groups of the draft, not single options within them. A test that
  // changes one option of a group has to spread the rest of it, as with general below.
  const apply = async (change: (draft: OptionsDraft) => Partial<OptionsDraft>) => {
    const draft = createDraft(store.getState());
    await store.dispatch(applyOptions({ ...draft, ...change(draft) }));
    // The options first have to arrive in the settings and then reach the disk. Without both
    // waits, a second start could read the home too early.
    await expect.poll(() => settings.get('options')).toBeDefined();
    await settings.whenWritten();
  };
  return { ...store, settings, request, apply };
};

/**
 * Passed through the reader so that it has the complete form in which the options come back; the
 * tests compare with toEqual.
 */
const namingConventions = readNamingOptions({
  nameCoupling: 'businessToTechnical',
  businessToTechnicalConversion: { caseType: 'snakeCase' },
});

test('what is applied holds in the next run, and naming options only for their own target', async () => {
  const home = createHome();
  const first = await start(home);
  await first.apply(({ general }) => ({
    general: { ...general, modelNameFormat: '<modelName> of <target>', diagramDisplay: { hideDataTypes: true } },
    targetOptions: { MONGODB: { namingConventions } },
  }));
  // Made outside the dialog, yet expected in the next run together with the applied options:
  // displayName is technical there.
  await first.dispatch(toggleNameAppearance);

  const { getState, dispatch } = await start(home);
  // The new model is named by the applied format, and its code follows from that name in snake
  // case: MongoDB becomes mongo_db.
  expect(getState().mainModel).toMatchObject({ modelName: 'New Model of MongoDB', code: 'new_model_of_mongo_db' });
  expect(getState().options.namingConvention).toEqual({ ...namingConventions, displayName: 'technical' });
  expect(getDiagramContent(getDiagramSource(getState())).displayOptions).toMatchObject({ hideDataTypes: true });
  dispatch(createNewProjectHandle({ target: 'JSON' }));
  // The other target gets what the reader makes of an empty record, that is, the defaults.
  expect(getState().options.namingConvention).toEqual(readNamingOptions({}));
});

test('a polyglot model finds its naming options in the next run, though its folder is written in capital letters', async () => {
  const home = createHome();
  // The open model is for MONGODB here, so this also applies options for a target other than the
  // open one.
  await (await start(home)).apply(() => ({ targetOptions: { Vodaravo: { namingConventions } } }));
  const custom = join(home, '.quorvelan/custom');
  renameSync(join(custom, 'Vodaravo'), join(custom, 'VODARAVO'));

  const { getState } = await start(home, 'Vodaravo');
  expect(getState().options.namingConvention).toEqual(namingConventions);
});

test('the options of targets come along into a folder of custom properties that has none', async () => {
  const home = createHome();
  const customPropertiesPath = createHome();
  const { apply } = await start(home);
  await apply(() => ({ targetOptions: { MONGODB: { namingConventions } } }));
  // This second draft is a new one and has no target options. The file expected in the new folder
  // can therefore only come from what the first call had saved.
  await apply(({ paths }) => ({ paths: { ...paths, customPropertiesPath } }));

  const text = readFileSync(join(customPropertiesPath, 'MONGODB/namingConventions.json'), 'utf8');
  expect(JSON.parse(text)).toEqual(namingConventions);
});

test('a proxy is kept, and its password stays with the main process', async () => {
  const { apply, request, settings } = await start(createHome());
  const proxy = { type: 'manual', address: 'gate.example', port: '3128', username: 'ann', pacFileUrl: '' } as const;
  // The spaces around the password are there on purpose: it is expected without them below.
  await apply(() => ({ proxy: { ...proxy, password: ' secret ' } }));
  // The form now comes without a password, as it does when the person leaves that field alone. The
  // stored one has to outlast this.
  await apply(() => ({ proxy }));

  // The comparison would fail if the answer had a password in it.
  expect(await request('proxy:read')).toEqual(proxy);
  expect(settings.getSecret('proxySettings')).toMatchObject([{ username: 'ann', password: 'secret' }]);
});

test('a backup opens on another machine, with its password alone', async () => {
  const own = await start(createHome());
  const other = await start(createHome());
  const path = join(createHome(), 'backup');
  const password = 'open sesame';
  const preferences = { options: { general: { autoSave: true } }, appearance: 'dark' } as const;
  await own.settings.setSecret('connections', [{ name: 'Shop', password: 'tiger' }]);
  await own.request('userData:backUp', { path, password, preferences });

  // Latin-1 turns each byte into one character, so readable text would show up wherever it stands
  // in the file.
  expect(readFileSync(path, 'latin1')).not.toMatch(/tiger|Shop/);
  expect(await other.request('userData:restore', { path, password: 'a guess' })).toBeUndefined();
  expect(await other.request('userData:restore', { path, password })).toEqual(preferences);
  // A file that is no backup gives the same answer as a wrong password, and the connections
  // restored before it stay in place.
  writeFileSync(path, '{}');
  expect(await other.request('userData:restore', { path, password })).toBeUndefined();
  expect(other.settings.getSecret('connections')).toEqual([{ name: 'Shop', password: 'tiger' }]);
});

// The rows sit at the edges: 10,000 records are still allowed and 10,001 are not, while a sample
// as large as the page of 1000 passes and 999 doesn't. The smaller sample matters for COUCHBASE
// alone, and only with pagination on.
test.each([
  ['MONGODB', 10_000, true, undefined],
  ['MONGODB', 10_001, false, 'absoluteSampling'],
  ['MONGODB', 999, true, undefined],
  ['COUCHBASE', 1000, true, undefined],
  ['COUCHBASE', 999, true, 'pagination'],
  ['COUCHBASE', 999, false, undefined],
])('%s with a sample of %i records, pagination %s: %s', async (target, value, enabled, option) => {
  const draft = createDraft((await start(createHome())).getState());
  // The active kind of sampling and its maximum stay as the draft has them. The expected results
  // hold only while absolute sampling is the default.
  const reverseEngineering = {
    ...draft.reverseEngineering,
    recordSampling: { ...draft.reverseEngineering.recordSampling, absolute: { value } },
    pagination: { enabled, value: 1000 },
  };
  expect(validateOptions({ ...draft, reverseEngineering }, target)?.option).toBe(option);
});

test('a path to git is only applied if git is there', async () => {
  const { dispatch, getState } = await start(createHome());
  const draft = createDraft(getState());
  // The new home is empty, so there is no git at this path on any machine.
  const chosen = { ...draft.git, useSystemGitClient: false, gitBinaryPath: join(createHome(), 'git') };
  expect(await dispatch(findGitProblem({ ...draft, git: chosen }))).toMatchObject({ page: 'git', option: 'gitClient' });
  // An unchanged choice gives no problem because nothing is looked up, so this holds on machines
  // without git as well.
  expect(await dispatch(findGitProblem(draft))).toBeUndefined();
});

test('a share of records is a whole number up to 100', () => {
  // 101 is cut to 100 and -1 raised to 0. A fraction or a word counts as 0, while an empty text
  // gives undefined, which means no change.
  expect(['100', '101', '-1', '10.5', 'ten', ''].map(readPercent)).toEqual([100, 100, 0, 0, 0, undefined]);
});

// In turn: a file for a known target, one for an unknown target, one without the marker, and no
// content at all. The refusals are recognised by a part of their sentence, so a change of those
// texts shows here.
test.each([
  [
    { info: { type: 'namingConventions', target: 'JSON' }, options: namingConventions },
    { target: 'JSON', options: namingConventions },
  ],
  [{ info: { type: 'namingConventions', target: 'OTHER' }, options: {} }, expect.stringContaining('for OTHER but')],
  [{ info: { target: 'JSON' }, options: {} }, expect.stringContaining('does not contain naming conventions')],
  [undefined, expect.stringContaining('does not contain naming conventions')],
])('a file of naming options: %j', (content, expected) => {
  expect(readSharedNaming(content, new Set(['JSON']))).toEqual(expected);
});

test('a new bucket has a password only where the person has set one', async () => {
  const home = createHome();
  const first = await start(home, 'COUCHBASE');
  first.dispatch(addContainer());
  expect(first.getState().mainModel.buckets?.at(-1)).not.toHaveProperty('password');
  // Set through the main process, without changing the first window. The bucket is then added in a
  // second run of the same home, after the password is loaded.
  await first.dispatch((_dispatch, _getState, { host }) =>
    host.main.request('secrets:set', { key: bucketPasswordKey, value: '4711' }),
  );

  const next = await start(home, 'COUCHBASE');
  await next.dispatch(loadBucketPassword);
  next.dispatch(addContainer());
  expect(next.getState().mainModel.buckets?.at(-1)).toHaveProperty('password', '4711');
});

test('boxes and the kind of names stay together: over undo and redo, and in a model saved with the other kind', async () => {
  const { dispatch, getState } = await start(createHome());
  const id = 'orders';
  // The long code set below needs a box wider than 350 and the business name doesn't, so the width
  // tells which kind of name the box was fitted to.
  const isWide = () => getState().layout.erd.some((box) => box.id === id && box.width > 350);
  const look = () => [getState().options.namingConvention.displayName, isWide()];
  dispatch(showDocument({ document: getDocument(createShopStore().getState()) }));
  const value = 'a_very_long_technical_name_for_the_orders_of_our_shop';
  dispatch(renameItem({ category: 'collection', id, fieldKeyword: 'code', value }));
  // Kept from before the switch, with boxes that fit the business names. It is shown again below
  // while the window shows technical names.
  const withBusinessNames = getDocument(getState());

  dispatch(toggleShownNames);
  dispatch(withShownNames(undo));
  expect(look()).toEqual(['business', false]);
  dispatch(withShownNames(redo));
  expect(look()).toEqual(['technical', true]);

  dispatch(showDocument({ document: withBusinessNames }));
  expect(look()).toEqual(['technical', true]);
  // Fitting the boxes of a model that has just been shown must not become a step the person could
  // undo.
  expect(getState().history.undoable).toEqual([]);
});

test('a dialog that stood open does not write its old options over newer ones', async () => {
  const { dispatch, getState, apply } = await start(createHome());
  await apply(() => ({ targetOptions: { MONGODB: { namingConventions } } }));
  // Taken before the names are switched, as by a dialog that is already open. Its target options
  // are empty because nothing in it was changed, so applying it has no older naming options to
  // write.
  const draft = createDraft(getState());
  await dispatch(toggleNameAppearance);
  // Returning the whole old draft covers every option of the fresh one that apply makes.
  await apply(() => draft);
  expect(getState().options.namingConvention.displayName).toBe('technical');
});

// The folder of a template is named after the level, its properties are looked up by category, and
// the two names differ for containers and entities.
test.each([
  ['model', 'model'],
  ['container', 'bucket'],
  ['entity', 'collection'],
  ['view', 'view'],
  ['field', 'field'],
] as const)('the template of the %s level adds its properties once it is no comment', async (level, category) => {
  const { dispatch, getState, request } = await start(createHome());
  const customPropertiesPath = createHome();
  const prepare = () =>
    request('plugins:prepareCustomization', { target: 'MONGODB', customPropertiesPath, withTemplates: true });
  const hasSteward = async () => {
    // Reloads first, since the files change while the window is open.
    await dispatch(reloadCustomProperties(customPropertiesPath));
    const properties = getConfigStructureByItemAndCategory({
      target: getTarget(getState()),
      item: { type: 'string' },
      category,
    });
    return properties.some(({ fieldKeyword }) => fieldKeyword === 'steward');
  };
  const path = join(await prepare(), 'properties_pane', `${level}_level`, `${level}LevelConfig.json`);
  // As delivered, the template must add no property and also raise no error dialog.
  expect([await hasSteward(), getState().dialogs]).toEqual([false, []]);

  // Takes the slashes off the lines that hold JSON and leaves the prose: a line such as "// Some
  // words" has a space and a letter after the slashes and stays a comment, while "//{" becomes
  // "{".
  writeFileSync(path, readFileSync(path, 'utf8').replace(/^\/\/(?! \w)/gm, ''));
  // Preparing the folder again has to leave the edited template alone, or the property would be
  // missing below.
  await prepare();
  expect(await hasSteward()).toBe(true);
});

test('where settings can’t be written, the window says why, once, and sends nobody to the helpdesk', async () => {
  // The path leads through this test file as if it were a folder, so nothing can be created there
  // on any system.
  const settings = openSettings(join(import.meta.filename, 'settings'));
  const store = await openNodeWindow(createMainProcess({ settings }));
  // The other tests never start the feature. Here it has to run, since start is what watches for
  // the failure.
  store.dispatch((_dispatch, _getState, { host }) => optionsFeature.start?.({ host, store }));
  // Any change of the options will do: it causes the write that fails.
  store.dispatch(changeGeneralOptions({ autoSave: true }));
  await expect
    .poll(() => store.getState().dialogs.map(({ request }) => request))
    .toMatchObject([
      { message: expect.stringContaining('A file is in the place of a folder'), buttons: { close: 'Close' } },
    ]);
});
