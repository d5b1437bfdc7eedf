/*
 * Plays whole stories of a remotely stored model through the store and its dialogs, with an
 * emulated GitHub as the provider. A new emulator is seeded before each test with the shop at
 * crm/shop.json on main, and then a window with a saved account starts. An action that asks
 * something is dispatched without being awaited, its dialogs are answered in order, and its
 * promise is awaited last; awaited at once, it would wait for an answer that can't come. Other
 * people's commits go straight to the emulator, past the window, and the repository is read back
 * the same way, so what was committed and what is shown are checked independently of each other.
 */
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { createEmulator, type Emulator } from 'emulate';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { createCancellation } from '../../common/cancellation.ts';
import type {} from '../../common/channels/proxy.ts';
import { readModelLink } from '../../common/git/modelLinks.ts';
import type { RepositorySource } from '../../common/git/modelSource.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { listen } from '../../testing/servers/listen.ts';
import { answer, countBackups, host, pathOf, shop, startWindow, store } from '../../testing/windowRun.ts';
import { pressSideBox } from '../comparing/decide.ts';
import { getComparedRows, getShownFile } from '../comparing/comparing.ts';
import { saveDecisions } from '../comparing/saveDecisions.ts';
import { findCommand } from '../frame/commands/commands.ts';
import { runImport } from '../importing/runImport.ts';
import { handleBackupModelOnStartup } from '../lifecycle/backups/restoreBackup.ts';
import { showDocument } from '../lifecycle/opening/showDocument.ts';
import { autoSaveModel } from '../lifecycle/saving/autoSave.ts';
import { saveProject } from '../lifecycle/saving/saveModel.ts';
import { startLifecycle } from '../lifecycle/startLifecycle.ts';
import { getWindowTitle } from '../lifecycle/windowTitle.ts';
import { readAccounts } from '../providers/accounts.ts';
import { layoutChanged } from '../store/layout.ts';
import { gitOptions } from '../store/gitOptions.ts';
import { undo } from '../store/history.ts';
import { modelPropertiesChanged } from '../store/mainModel.ts';
import { documentSaved, isModelChanged } from '../store/openFile.ts';
import { changeGeneralOptions } from '../store/options.ts';
import { rememberSource } from './manager/dataSources.ts';
import { addFolders } from './manager/remotePlace.ts';
import { openLink } from './openLink.ts';
import type { Reconciliation } from './saving/conflictDialog.ts';
import { watchRemoteModel, getRepositorySource } from './saving/checkForRemoteChanges.ts';
import { saveModelTo } from './saving/saveModelTo.ts';
import { getShareModelLink } from './sharing/getShareModelLink.ts';
import { findMissingChanges, shareModelLink } from './sharing/shareDialog.ts';

/**
 * Sharing has to give back exactly this string, so the order of the parameters and the encoded
 * slash (%2F) matter as much as their values.
 */
const link =
  'quorvelan://open?gitProvider=github&repoOwner=ann&repoName=models&filePath=crm%2Fshop.json&branchName=main';

/**
 * Replaced before each test, so that no commit or branch of one test is there in the next.
 */
let emulator: Emulator;

beforeEach(async () => {
  vi.stubEnv('TEST_ENV', '1');
  emulator = await createEmulator({
    service: 'github',
    port: 0,
    seed: {
      tokens: { secret: { login: 'ann' } },
      github: { users: [{ login: 'ann' }], repos: [{ owner: 'ann', name: 'models', auto_init: true }] },
    },
  });
  // Goes straight to the emulator and needs no window. It puts the file there that the link names,
  // with "customers" as the first collection, which is the common base of the later changes on
  // both sides.
  await commit(name('customers'));
  await sitDown();
});
// The promise is returned so that the runner waits until the emulator has closed.
afterEach(() => {
  vi.unstubAllEnvs();
  return emulator.close();
});

/** A person with an account at the provider. */
const sitDown = async () => {
  // The window has to start first: `host` is read after it, and the redirect and the account are
  // requests to that host. Calling this again within a test stands for the next person, or for a
  // restart after a crash.
  await startWindow();
  const { main } = host;
  // What the application sends to GitHub's public API ends up at the emulator. This is set before
  // the account is saved, so that nothing from here on can go to the real service.
  await main.request('proxy:setHttpRedirects', { routesMap: { 'https://api.github.com/*': emulator.url } });
  // The id "own" is what the tests expect later, where a dialog names the source it begins with.
  const account = { id: 'own', provider: 'github', domain: 'github.com', connectWith: 'token' } as const;
  await main.request('providers:saveConnection', { connection: { ...account, accessToken: 'secret' } });
};

const { collections = [] } = shop.model;

/** The shop, with another name of its first collection, or a description of the second. */
const name = (collectionName: string, description?: string) =>
  collections.map((each, index) => ({
    ...each,
    ...(index === 0 ? { collectionName } : description && { description }),
  }));

/**
 * Talks to the emulator without the window, so neither the redirect nor an interception affects
 * it. Without a body, spreading `undefined` adds nothing, which suits GET and DELETE.
 */
const send = (method: string, path: string, body?: object) =>
  fetch(`${emulator.url}/repos/ann/models/${path}`, {
    method,
    headers: { authorization: 'Bearer secret', 'content-type': 'application/json' },
    ...(body && { body: JSON.stringify(body) }),
  });

/**
 * A body turns the reading into a writing. The status isn't checked: for a file that isn't there,
 * the answer is an error object without `sha` or `content`.
 */
const ask = async (path: string, body?: object) => {
  const answered = await send(body ? 'PUT' : 'GET', `contents/crm/shop.json${path}`, body);
  return (await answered.json()) as { readonly sha?: string; readonly content: string };
};

/** As somebody else does it. */
const commit = async (changed: typeof collections, applicationVersion = '6.3.0'): Promise<void> => {
  const document = { ...shop, model: { ...shop.model, collections: changed } };
  // The version is written into the file as that of the application that saved it, so a test can
  // play a colleague with a newer one by passing "999.0.0".
  const text = prepareModelContentForSave({ document, target: mongoDbTarget, applicationVersion });
  // GitHub replaces an existing file only if it is given the current blob's hash. At the very
  // first commit there is none; `sha` is then undefined, JSON leaves it out, and the file is
  // created.
  const { sha } = await ask('?ref=main');
  await ask('', { message: 'Theirs', branch: 'main', sha, content: Buffer.from(text).toString('base64') });
};

/**
 * Makes short strings that are easy to compare: a name alone gives "buyers", a name with a
 * description gives "orders: What was bought".
 */
const describeCollections = (list: readonly object[] = []) =>
  (list as typeof collections).map(({ collectionName, description }) =>
    [collectionName, description].filter(Boolean).join(': '),
  );

/**
 * Reads what the branch really contains. The contents API delivers the file in base64, so it is
 * decoded before it is parsed.
 */
const readRepository = async (branch = 'main') => {
  const { content } = await ask(`?ref=${branch}`);
  return describeCollections(JSON.parse(Buffer.from(content, 'base64').toString()).collections);
};

/**
 * The window's side of the comparison, in the same form as `readRepository` gives the
 * repository's.
 */
const shown = () => describeCollections(store.getState().mainModel.collections);

const open = async () => {
  // Not awaited yet, because opening waits for the consent that the next line gives.
  const opened = store.dispatch(openLink(link));
  expect(await answer('open')).toContain('shop.json from ann/models on github.com. It refers to the branch main.');
  expect(await opened).toBe(true);
};

/** Fills in the form in front. */
const order = async (changes: object) => {
  // A form may appear only after requests to the provider, hence the polling. Exactly one dialog
  // is expected, so a second one on top would fail here.
  await expect.poll(() => store.getState().dialogs).toHaveLength(1);
  const { request } = store.getState().dialogs[0]!;
  // Answers with the complete form, as the save dialog does, and not with the changes alone.
  // `changes` comes last and wins, so `{ newBranchName: 'mine' }` turns the commit into one to a
  // new branch.
  await answer({ ...(request as object), commitMessage: 'Mine', ...changes });
};

/** `pass` gets what the window asks the provider for, and may keep it. */
const intercept = (operation: string, pass: (send: () => unknown) => unknown): void => {
  // Taken out before `host.main` is replaced; looked up later, it would be the wrapper itself and
  // call itself without end.
  const { request } = host.main;
  const send = (channel: string, ...words: unknown[]) => {
    // The request is sent only when `pass` calls this. A test can therefore fail before anything
    // has reached the provider, or after the provider has already done its work.
    const ask = () => Reflect.apply(request, undefined, [channel, ...words]);
    return channel === `providers:${operation}` ? pass(ask) : ask();
  };
  // The same `host` object is changed in place, so code that already holds it gets the wrapped
  // request too.
  Object.assign(host, { main: { ...host.main, request: send } });
};

test('a model is opened by a link, changed by two people, saved, shared and opened by the next', async () => {
  await open();
  expect(getWindowTitle(store.getState())).toBe('Shop (remote)');
  // The person renames the first collection while somebody else describes the second. The two
  // changes don't touch, so merging can be offered without a conflict.
  store.dispatch(modelPropertiesChanged({ collections: name('buyers') }));
  await commit(name('customers', 'What was bought'));

  const saved = store.dispatch(saveProject());
  // Two dialogs follow: the commit form, and then the question what to do about the newer commit.
  await order({});
  await answer('merge');
  expect(await saved).toBe(true);
  // Merged from three versions: the base has "customers" and "orders", this side contributes
  // "buyers", the other one the description. The window has to show the same result as the
  // repository.
  expect(await readRepository()).toEqual(['buyers', 'orders: What was bought']);
  expect(shown()).toEqual(['buyers', 'orders: What was bought']);
  expect(isModelChanged(store.getState())).toBe(false);

  expect((await store.dispatch(getShareModelLink)).shareModelLink).toBe(link);
  // The next person's desktop starts the application with it.
  await sitDown();
  // Has to be in place before the lifecycle starts, which opens the link and asks for consent as
  // it does for a link that is followed later.
  Object.assign(host, { start: { ...host.start, linkToOpen: link } });
  startLifecycle({ host, store });
  await answer('open');
  await expect.poll(shown).toEqual(['buyers', 'orders: What was bought']);
  // A remote model is remembered by its repository, with no path on this computer.
  expect(store.getState().recent.recentFiles).toMatchObject([
    { filePath: null, modelSourceMeta: { repoName: 'models' } },
  ]);
});

describe('somebody else has changed the same thing', () => {
  // Both sides rename the same first collection, from "customers" to "buyers" here and to
  // "clients" there. That can't be merged without a decision.
  beforeEach(async () => {
    await open();
    store.dispatch(modelPropertiesChanged({ collections: name('buyers') }));
    await commit(name('clients'));
  });

  // `main` and `mine` are the first collection on these branches after the save, `shown` is the
  // one in the window. With "newBranch", for example, main keeps "clients" while "buyers" goes to
  // the new branch and stays in the window.
  test.each<[Reconciliation, object]>([
    ['keepLocal', { main: 'buyers', shown: 'buyers' }],
    ['keepIncoming', { main: 'clients', shown: 'clients' }],
    ['newBranch', { main: 'clients', mine: 'buyers', shown: 'buyers' }],
    ['solve', { main: 'buyers', shown: 'buyers' }],
  ])('%s: nothing is lost that nobody has given up', async (way, expected) => {
    const saved = store.dispatch(saveProject());
    await order({});
    await answer(way);
    // Choosing a new branch brings the commit form up a second time, now to be given the branch's
    // name.
    if (way === 'newBranch') await order({ newBranchName: 'mine' });
    if (way === 'solve') {
      // The comparison appears only after the other version has been read, so there are no rows to
      // decide on before this.
      await expect.poll(() => getShownFile(store.getState())).toBeDefined();
      const row = getComparedRows(store.getState()).find(({ row: { isConflict } }) => isConflict)!.row;
      // The left side is the person's own version, as the expected "buyers" shows.
      store.dispatch(pressSideBox(row, 'left'));
      expect(await store.dispatch(saveDecisions)).toBe(true);
      // A dialog follows the decisions and is closed without choosing a button; the save still
      // ends with true.
      await answer();
    }
    expect(await saved).toBe(true);
    // For the other ways this is `false`, and spreading it adds no `mine`, as in their expected
    // objects.
    const mine = way === 'newBranch' && { mine: (await readRepository('mine'))[0] };
    expect({ main: (await readRepository())[0], shown: shown()[0], ...mine }).toEqual(expected);
    expect(isModelChanged(store.getState())).toBe(false);
  });

  test('a conflict is solved once, also where the commit fails then', async () => {
    const saved = store.dispatch(saveProject());
    await order({});
    await answer('solve');
    await expect.poll(() => getShownFile(store.getState())).toBeDefined();
    // The first call finds 1 > 0 and throws before sending, leaving 0; the second finds 0 > 0
    // false and goes through.
    let failures = 1;
    intercept('createCommitInRemoteRepository', (send) => {
      if (failures-- > 0) throw new Error('The line is down.');
      return send();
    });
    const row = getComparedRows(store.getState()).find(({ row: { isConflict } }) => isConflict)!.row;
    store.dispatch(pressSideBox(row, 'left'));
    await store.dispatch(saveDecisions);
    await answer();
    // The failure doesn't end the save: the form comes back with the error's message in it.
    await expect.poll(() => store.getState().dialogs[0]?.request).toMatchObject({ problem: 'The line is down.' });
    // Nobody answers a conflict after this. If the question came up again, `saved` would stay
    // pending and the test would time out.
    await order({});
    expect([await saved, await readRepository()]).toEqual([true, ['buyers', 'orders']]);
  });

  test('who saves nothing keeps their work, also after a crash, and it still belongs into the repository', async () => {
    const saved = store.dispatch(saveProject());
    await order({});
    // The first answer dismisses the conflict, the second the dialog that follows it. Only then
    // does the save end, with false.
    await answer();
    await answer();
    expect(await saved).toBe(false);
    expect(shown()[0]).toBe('buyers');

    // The backup has to be written before the next window starts, as it is what the work is
    // restored from.
    await store.dispatch(autoSaveModel());
    await sitDown();
    const restored = store.dispatch(handleBackupModelOnStartup());
    await answer('yes');
    await restored;
    expect(shown()[0]).toBe('buyers');
    const savedLater = store.dispatch(saveProject());
    await order({});
    // Being asked about the conflict again proves that the backup kept the repository and the
    // commit the work is based on. After the successful save, no backup is left.
    await answer('keepLocal');
    expect([await savedLater, await readRepository(), countBackups()]).toEqual([true, ['buyers', 'orders'], 0]);
  });
});

test('who comes back to the window hears of a newer version, once, and keeps their own changes', async () => {
  await open();
  // With 0 seconds, any time that has passed since the start makes a check due, so the test
  // needn't wait.
  store.dispatch(gitOptions.change({ autoDetectRemoteTimeout: 0 }));
  // Only a placeholder. `watchRemoteModel` registers its listener before it returns, so by the
  // time of the call below this is the real one.
  let comeBack = (_isActive: boolean): void => {};
  watchRemoteModel({ host: { ...host, onActivation: (listener) => (comeBack = listener) }, store });
  store.dispatch(modelPropertiesChanged({ collections: name('buyers') }));
  await commit(name('customers', 'What was bought'));

  comeBack(true);
  expect(await answer('merge')).toContain('newer version of this model');
  await expect.poll(shown).toEqual(['buyers', 'orders: What was bought']);
  // Merging commits nothing: the renaming exists only in the window and still has to be saved.
  expect(isModelChanged(store.getState())).toBe(true);
  // Saved after that, the model would lose what the other one has done.
  store.dispatch(undo);
  expect(shown()).toEqual(['buyers', 'orders: What was bought']);
});

test('who can’t merge what a newer application has committed is told so, and can save to another branch', async () => {
  await open();
  store.dispatch(modelPropertiesChanged({ collections: name('buyers') }));
  // The changes themselves would merge without a conflict, as in the first test; it is the version
  // in the file that stands in the way.
  await commit(name('customers', 'What was bought'), '999.0.0');
  const saved = store.dispatch(saveProject());
  await order({});
  const problem = expect.stringContaining('newer version of Quorvelan');
  // The problem arrives in the commit form, not in the conflict dialog, so the person can choose
  // another branch right there.
  await expect.poll(() => store.getState().dialogs[0]?.request).toMatchObject({ problem });

  await order({ newBranchName: 'mine' });
  expect([await saved, await readRepository('mine')]).toEqual([true, ['buyers', 'orders']]);
  // Main still has the other person's version, and the new branch has only the own change: nothing
  // was mixed.
  expect(await readRepository()).toEqual(['customers', 'orders: What was bought']);
});

test('who shares a model is told what the link doesn’t show of it, and what others have done meanwhile', async () => {
  await open();
  // Right after opening, the window and the repository agree, so there is nothing to warn of.
  expect(await store.dispatch(findMissingChanges)).toEqual([]);
  await commit(name('customers', 'What was bought'));
  store.dispatch(modelPropertiesChanged({ collections: name('buyers') }));
  // These are keys of texts, in the order in which the warnings are listed: first what isn't
  // pushed yet, then what isn't pulled.
  expect(await store.dispatch(findMissingChanges)).toEqual([
    'MODEL_SHARE_MANAGER__MODAL_WARNING_PUSH_CHANGES',
    'MODEL_SHARE_MANAGER__MODAL_WARNING_PULL_CHANGES',
  ]);
});

test('no other model can be opened, and take the place of this one, while the provider is asked', async () => {
  await open();
  // Holds the provider's answer back until the test has looked at the window, so the state in
  // between can be seen reliably.
  const late = Promise.withResolvers<void>();
  intercept('checkRepositoryFileExists', async (send) => {
    await late.promise;
    return send();
  });
  store.dispatch(modelPropertiesChanged({ collections: name('buyers') }));
  const saved = store.dispatch(saveProject());
  await order({});
  // While the request is pending, the save has to be registered as a long run, which is what keeps
  // the window occupied.
  await expect.poll(() => store.getState().longRuns).toHaveLength(1);
  late.resolve();
  expect(await saved).toBe(true);
});

test('a model of this computer moves into a repository, and replaces nothing there unasked', async () => {
  store.dispatch(showDocument({ document: shop, file: { path: pathOf('models/shop.json') } }));
  // The link supplies the repository and the branch, while the file path is replaced by one that
  // doesn't exist there yet.
  const target = { ...(readModelLink(link) as RepositorySource), filePath: 'crm/copy.qzv.json' };
  const repository = { name: 'models', ownerName: 'ann', defaultBranch: 'main' };
  const saveTo = async (filePath: string) => {
    const saved = store.dispatch(saveModelTo);
    // Dispatched while the save is already waiting for its target. The place includes the folder
    // "crm", whose entry is checked after the first save.
    store.dispatch(rememberSource({ source: 'own', place: addFolders({ repository, folders: [] }, 'crm') }));
    // The first dialog picks the target, the second is the commit form.
    await answer({ ...target, filePath });
    await order({});
    return saved;
  };
  expect(await saveTo('crm/copy.qzv.json')).toBe(true);
  // The local path is gone and the source has taken its place, so the next plain save goes to the
  // repository and not to the disk.
  expect(store.getState().openFile).toMatchObject({ path: undefined, source: { filePath: 'crm/copy.qzv.json' } });
  // The folder that was made for it is there from now on.
  expect(store.getState().lastSource?.place?.folders).toEqual([{ name: 'crm' }]);
  const asked = store.dispatch(saveModelTo);
  // Checked without polling: the dialog has to be open as soon as the dispatch returns. It
  // suggests the name of the file in the repository.
  expect(store.getState().dialogs).toMatchObject([{ request: { fileName: 'copy.qzv.json' } }]);
  await answer();
  expect(await asked).toBe(false);
  // Two files with one id would count as one model.
  expect(store.getState().openFile.fileId).not.toBe(shop.model.id);

  store.dispatch(modelPropertiesChanged({ collections: name('buyers') }));
  // This path is taken since the setup. The promise isn't awaited yet because a question about the
  // existing file comes after the commit form.
  const refused = saveTo('crm/shop.json');
  await expect.poll(() => store.getState().dialogs[0]?.request).toMatchObject({ title: 'File already exists' });
  await answer('cancel');
  await answer();
  // "customers" is still there, so the refused save has not written "buyers" over it.
  expect([await refused, await readRepository()]).toEqual([false, ['customers', 'orders']]);
});

test('where both have done the same, there is nothing to decide, and the diagram is committed too', async () => {
  await open();
  store.dispatch(modelPropertiesChanged({ collections: name('buyers') }));
  // The position is changed on this side only. The number is distinctive enough to be searched for
  // in the committed text further down.
  store.dispatch(
    layoutChanged({ layout: { ...shop.layout, erd: shop.layout.erd.map((box) => ({ ...box, x: 4321 })) } }),
  );
  // The other side makes the identical renaming, so both models are equal while the layouts
  // differ.
  await commit(name('buyers'));
  const saved = store.dispatch(saveProject());
  await order({});
  await answer('review');
  // Reviewing finds no differences in the model and says so instead of opening a comparison.
  // Confirming that continues the save.
  expect(await answer('ok')).toContain('identical in terms of modeling data');
  expect([await saved, isModelChanged(store.getState())]).toEqual([true, false]);
  const { content } = await ask('?ref=main');
  expect(Buffer.from(content, 'base64').toString()).toContain('4321');
});

test('what was made on a branch that is gone by now goes to a new one', async () => {
  await open();
  const source = getRepositorySource(store.getState())!;
  // The branch is made at the commit the model was opened from, so it has the same file as main.
  await send('POST', 'git/refs', { ref: 'refs/heads/side', sha: source.latestCommitSHA });
  // Makes the window believe that the model was last saved to "side", without going through a
  // save.
  store.dispatch(documentSaved({ source: { ...source, branchName: 'side' } }));
  store.dispatch(modelPropertiesChanged({ collections: name('buyers') }));
  await send('DELETE', 'git/refs/heads/side');

  const saved = store.dispatch(saveProject());
  await order({});
  const problem = 'Remote branch does not exist.';
  // An empty string, unlike `undefined`, means that a new branch is chosen but has no name yet, so
  // the form can't be submitted before the person types one.
  await expect.poll(() => store.getState().dialogs[0]?.request).toMatchObject({ problem, newBranchName: '' });
  await order({ newBranchName: 'mine' });
  expect([await saved, await readRepository('mine')]).toEqual([true, ['buyers', 'orders']]);
});

test('a commit whose answer was lost is found at the next try', async () => {
  await open();
  store.dispatch(modelPropertiesChanged({ collections: name('buyers') }));
  let commits = 0;
  intercept('createCommitInRemoteRepository', async (send) => {
    // The commit is made first and the error thrown afterwards: the repository has the change, but
    // the window is told that it failed.
    const done = await send();
    if ((commits += 1) === 1) throw Object.assign(new Error('The line is down.'), { status: 504 });
    return done;
  });
  const saved = store.dispatch(saveProject());
  await order({});
  const problem = expect.stringMatching(/^Something went wrong when saving .*\(code 504\).*\nThe line is down\.$/);
  await expect.poll(() => store.getState().dialogs[0]?.request).toMatchObject({ problem });
  await order({});
  // The count stays at 1 because the second try sends no further commit. It recognises its own
  // work in the repository and doesn't treat it as somebody else's change.
  expect([await saved, isModelChanged(store.getState()), commits]).toEqual([true, false, 1]);
});

test('a model that lives elsewhere refers to no file of this computer', async () => {
  await open();
  writeFileSync(pathOf('city.json'), '{"type":"string","maxLength":80}');
  // One file refers to the other by a relative path, which would mean nothing to a person who
  // opens the model from the repository.
  writeFileSync(pathOf('trip.json'), '{"type":"object","properties":{"to":{"$ref":"city.json"}}}');
  await store.dispatch(runImport({ files: [{ path: pathOf('trip.json'), format: 'json' }] }));
  const { mainModel } = store.getState();
  // The referenced definition has to be copied into the model, wherever it ends up there, and no
  // external definition may remain.
  expect(JSON.stringify(mainModel)).toContain('"maxLength":80');
  expect(mainModel.externalDefinitions?.properties ?? []).toEqual([]);

  // These commands would bring such references in or refresh them, so for a remote model each of
  // them only explains why it does nothing.
  for (const name of ['addExternalDefinition', 'updateExternalDefinitions', 'updateFromPolyglot'] as const) {
    const done = store.dispatch(findCommand(name)!.run);
    expect(await answer('close')).toContain('not supported for models opened directly from a remote repository');
    await done;
  }
});

test('a link calls nobody before the person agrees, and gives no login away', async () => {
  // Gets one entry per request: the login that came with it, or `undefined` if there was none. An
  // empty list means that nobody was called.
  const asked: (string | undefined)[] = [];
  await using server = await listen(
    createServer(({ headers }, response) => {
      asked.push(headers.authorization);
      response.end('{}');
    }),
  );
  const address = `http://${server.host}:${server.port}`;
  const place = '&repoOwner=ann&repoName=models&filePath=shop.json';
  const onServer = `quorvelan://open?gitProvider=githubServer&gitProviderDomain=${encodeURIComponent(address)}${place}`;
  const download = `quorvelan://open?host=github&modelUrl=${encodeURIComponent(`${address}/shop.json`)}`;

  // In the second case the person agrees to open but dismisses the dialog after that; the server
  // must not have been called even then. The list isn't emptied between the cases, so an early
  // request would also fail the later ones.
  for (const [sent, answers] of [
    [onServer, [undefined]],
    [onServer, ['open', undefined]],
    [download, [undefined]],
  ] as const) {
    const opened = store.dispatch(openLink(sent));
    for (const each of answers) await answer(each);
    expect([await opened, asked]).toEqual([false, []]);
  }
  const opened = store.dispatch(openLink(download));
  expect(await answer('open')).toContain(`${address}/shop.json`);
  await answer();
  // After the consent there is exactly one request, and its only entry is `undefined`: it carried
  // no login.
  expect([await opened, asked]).toEqual([false, [undefined]]);
});

test('whoever has followed a link is told that it can’t be opened', async () => {
  // Rejects without sending anything. The status has to turn up in the message as "code 502".
  intercept('getRepositoryFile', () => Promise.reject(Object.assign(new Error('Try again later.'), { status: 502 })));
  const opened = store.dispatch(openLink(link));
  await answer('open');
  expect(await answer('close')).toContain('opening the model in the link (code 502)');
  expect(await opened).toBe(false);
});

test.each([
  [401, 'You are not authorised to open the model in the link.'],
  [500, 'opening the model in the link (code 500)'],
])('a link whose server answers with %i leads to the connections', async (status, message) => {
  // Answers with the bare status and no body, so the message can't come from the server.
  await using server = await listen(createServer((_, response) => response.writeHead(status).end()));
  const address = `http://${server.host}:${server.port}/shop.json`;
  const opened = store.dispatch(openLink(`quorvelan://open?modelUrl=${encodeURIComponent(address)}`));
  await answer('open');
  // Besides closing, the box has to offer a button that leads to the connections; its wording
  // doesn't matter here.
  await expect
    .poll(() => store.getState().dialogs)
    .toMatchObject([{ request: { buttons: { manage: expect.any(String) } } }]);
  expect(await answer('close')).toContain(message);
  expect(await opened).toBe(false);
});

test('“Open” begins where the person wants it to', async () => {
  // The option names a provider, the dialog an account. The accounts have to be read first so that
  // "github" can be resolved to the saved one, "own".
  await store.dispatch(readAccounts);
  store.dispatch(changeGeneralOptions({ openingSource: 'github' }));
  const opened = store.dispatch(findCommand('openModel')!.run);
  await expect.poll(() => store.getState().dialogs).toMatchObject([{ request: { source: 'own' } }]);
  await answer();
  expect(await opened).toBe(false);
});

test('a file of a clone is shared as its remote has it', async () => {
  using clone = createTestRepository({ files: { 'crm/shop.json': '{}' } });
  // Opens the file anew at each call, after the remotes have changed. A failure is turned into its
  // message, so both outcomes can be compared as strings.
  const share = async () => {
    const path = join(clone.folder, 'crm/shop.json');
    store.dispatch(showDocument({ document: shop, file: { path } }));
    return store.dispatch(getShareModelLink).then(
      ({ shareModelLink }) => shareModelLink,
      ({ message }: Error) => message,
    );
  };
  expect(await share()).toMatch('has no origin');
  clone.git('remote', 'add', 'origin', 'git@unknown.example:ann/models.git');
  expect(await share()).toMatch('host is unknown');
  // An SSH address leads to the same link as opening from GitHub does: owner, repository, path and
  // branch are all found from the clone.
  clone.git('remote', 'set-url', 'origin', 'git@github.com:ann/models.git');
  expect(await share()).toBe(link);

  clone.git('remote', 'add', 'fork', 'git@github.com:bob/models.git');
  // Git pushes to this remote in preference to origin, so the link has to name the fork. `replace`
  // changes the first "=ann", which is the owner.
  clone.git('config', 'branch.main.pushRemote', 'fork');
  expect(await share()).toBe(link.replace('=ann', '=bob'));
});

test('who wants to share a model, and then doesn’t trust its repository, is told nothing', async () => {
  using clone = createTestRepository({ files: { 'shop.json': '{}' } });
  clone.git('remote', 'add', 'origin', 'git@github.com:ann/models.git');
  // The first Git request ends as cancelled, as if the person had declined. That is a decision and
  // not an error to report.
  await startWindow({ 'git:getBranchHeadCommitHash': () => Promise.reject(createCancellation()) });
  store.dispatch(showDocument({ document: shop, file: { path: join(clone.folder, 'shop.json') } }));
  // Ends as soon as either the sharing is over or a dialog appears. Waiting for the sharing alone
  // would hang if a dialog came up by mistake, and the check below would never be reached.
  await Promise.race([store.dispatch(shareModelLink), expect.poll(() => store.getState().dialogs).toHaveLength(1)]);
  expect(store.getState().dialogs).toEqual([]);
});
