/*
 * Runs the import from a server end to end: a temporary home folder, a plugin installed there and
 * real worker processes. A test dispatches an action, which then waits in a dialog; answer() waits
 * for that dialog, notes its request and lets the action go on. An action's promise is therefore
 * awaited after its dialogs are answered, or the test would hang. What the plugin was called with
 * comes back from takeCalls, with the process id that tells whether a worker has ended.
 */
import { globSync, mkdtempSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { serializeTarget } from '../../config/registry/serializeTarget.ts';
import { startSession } from '../../main/databases/session.ts';
import { createMainProcess } from '../../main/mainProcess.ts';
import { openSettings } from '../../main/settings/settings.ts';
import { openNodeWindow } from '../../main/window/nodeWindow.ts';
import { isRunning } from '../../testing/isRunning.ts';
import { installServerPlugin } from '../../testing/serverPlugin/install.ts';
import { parseConnectionString } from '../connections/chooseConnection.ts';
import { exportConnection, importConnection, readConnectionFile } from '../connections/connectionFiles.ts';
import { saveConnection } from '../connections/storedConnections.ts';
import { runImport } from '../importing/runImport.ts';
import { createNewProjectHandle } from '../lifecycle/newModel/newModel.ts';
import { loadPackages } from '../plugins/loadPackages.ts';
import { getTarget } from '../store/targets.ts';
import { readInstance } from './readInstance.ts';

/**
 * The secrecy test searches for the word MARKED alone, so a copy counts even where the space and
 * the slash are percent-encoded.
 */
const pin = 'MARKED s3cret/';
const customers = { containers: [{ name: 'shop', entities: ['customers'], views: [] }] };

/** A window with an empty model of the plugin's target, and real workers. The test answers its dialogs. */
const openWindow = async () => {
  // Each window gets a home of its own, so files of one test can't reach another. Both variables
  // are set because Windows looks at USERPROFILE and other systems at HOME.
  const home = mkdtempSync(join(tmpdir(), 'instances-'));
  vi.stubEnv('HOME', home).stubEnv('USERPROFILE', home);
  const { takeCalls } = installServerPlugin(home);
  const main = createMainProcess({ settings: openSettings(join(home, 'settings')) });
  onTestFinished(main.close);
  const store = await openNodeWindow({ windows: main.windows, handlers: main.handlers });
  await store.dispatch(loadPackages());
  store.dispatch(createNewProjectHandle({ target: 'PLAINSQL' }));

  const seen: string[] = [];
  const answer = async (name: string, given?: unknown) => {
    // Exactly one open dialog is expected: another one in its place, or a second one beside it,
    // fails the poll after 30 seconds.
    await expect.poll(() => store.getState().dialogs.map((dialog) => dialog.name), { timeout: 30_000 }).toEqual([name]);
    const [dialog] = store.getState().dialogs;
    seen.push(JSON.stringify([dialog?.request, store.getState().longRuns]));
    dialog?.answer(given);
    return dialog?.request;
  };
  /** Up to where the server is read. */
  const start = async (connection: ConnectionInfo) => {
    const done = store.dispatch(readInstance);
    await answer('connections', { name: 'Shop', host: 'db', pin, ...connection });
    await answer('instanceEntities', customers);
    // In an object, because an async function that returned the bare promise would wait for it,
    // and the caller could not answer dialogs or cancel in between.
    return { done };
  };
  const getNames = () => store.getState().mainModel.collections?.map(({ collectionName }) => collectionName) ?? [];
  return { ...store, home, takeCalls, answer, start, seen, getNames };
};

test('a database, its document kinds and its entities are chosen, and come in as one step', async () => {
  const { dispatch, getState, answer, takeCalls, getNames } = await openWindow();

  const done = dispatch(readInstance);
  await answer('connections', { host: 'old', scenario: 'getDatabases' });
  expect(await answer('instanceDatabase', 'archive')).toEqual({ databases: ['shop', 'archive'] });
  await answer('instanceDocumentKinds', { shop: { documentKindName: 'kind' } });
  // 'events' is not in the dialog's first listing, which ends with a loadMore entry, yet it can be
  // chosen and comes in as the third collection.
  const containers = [{ name: 'archive', entities: ['customers', 'orders', 'events'], views: ['names'] }];
  expect(await answer('instanceEntities', { database: 'archive', containers })).toMatchObject({
    remark: 'None is a weak PIN.',
    containers: [{ dbName: 'archive', dbCollections: ['customers', 'orders'], views: ['names'] }, { loadMore: true }],
  });
  await done;

  const { mainModel, history } = getState();
  const [first, second, third] = mainModel.collections ?? [];
  expect(getNames()).toEqual(['customers', 'orders', 'events']);
  expect(first?.properties).toMatchObject([
    { name: 'id', primaryKey: true },
    { name: 'extra', properties: [{ name: 'vip' }] },
  ]);
  // Without the fallback, a reference and a definition that are both missing would be undefined on
  // both sides, and the check would pass.
  expect(second?.properties?.[2]?.refIdPath?.at(-1)).toBe(mainModel.definitions?.properties?.[0]?.id ?? 'a definition');
  expect(third?.properties).toMatchObject([{ name: 'at', required: true }, { name: 'note' }]);
  expect(mainModel).toMatchObject({
    buckets: [{ name: 'archive', collectionIds: [first?.id, second?.id, third?.id] }],
    views: [{ name: 'names', viewOn: first?.id }],
    relationships: [{ name: 'buyer', parentCollection: first?.id, childCollection: second?.id }],
  });
  expect(history.undoable).toHaveLength(1);
  // A call without host and database leaves empty places in the joined text, hence the trim:
  // 'disconnect' would otherwise end in two spaces.
  expect(takeCalls().map(({ method, host, database }) => [method, host, database].join(' ').trim())).toEqual([
    'getDatabases old',
    'getDocumentKinds old archive',
    'getDbCollectionsNames old archive',
    'getDbCollectionsData old archive',
    'disconnect',
  ]);
});

test(
  'whatever goes wrong, a sentence tells it, nothing is left, and the next try works',
  { timeout: 120_000 },
  async () => {
    const { dispatch, getState, answer, start, takeCalls, getNames } = await openWindow();
    // Kept to compare by identity at the end: a failed import must not even replace the model by
    // an equal one.
    const { mainModel } = getState();

    const refused = dispatch(readInstance);
    await answer('connections', { id: 'mine', pin: 'wrong one' });
    expect(await answer('messageBox')).toMatchObject({ message: 'The shop cannot be reached.\n"*****" was refused' });
    // The list comes back with the failed connection selected. After the cancel below it does so
    // again, without a message box in between.
    expect(await answer('connections', { id: 'slow', host: 'silent' })).toMatchObject({ selectedId: 'mine' });
    await expect.poll(() => getState().longRuns).toHaveLength(1);
    getState().longRuns[0]?.cancel();
    expect(await answer('connections', {})).toMatchObject({ selectedId: 'slow' });
    // No answer means that the entities dialog is closed: the action ends there instead of
    // returning to the list.
    await answer('instanceEntities');
    await refused;

    const sentences = {
      dies: 'ended unexpectedly',
      forgets: 'without an answer',
      throwsLater: 'JSON',
      saysTrue: 'Reverse engineering error',
    };
    // These failures come after the entities are chosen, so a message box tells of them and the
    // action ends, without a way back to the list of connections.
    for (const [mishap, sentence] of Object.entries(sentences)) {
      const { done } = await start({ mishap });
      expect(await answer('messageBox')).toMatchObject({ type: 'error', message: expect.stringContaining(sentence) });
      await done;
    }

    const { done: cancelled } = await start({ mishap: 'hangs' });
    // Waits for the first row of progress, so the cancel meets a read that is under way and not
    // one about to begin.
    await expect.poll(() => getState().longRuns[0]?.rows.length).toBe(1);
    getState().longRuns[0]?.cancel();
    await cancelled;

    expect(getState()).toMatchObject({ dialogs: [], longRuns: [] });
    expect(getState().mainModel).toBe(mainModel);
    // The cancelled read says goodbye to its server, too, and once: a plugin has nothing left to close the second time.
    const calls = takeCalls();
    const pids = calls.map(({ pid }) => pid);
    // Once none of these processes is left, they can write nothing more, so the second takeCalls
    // below completes the list, a late disconnect included.
    await expect.poll(() => pids.filter(isRunning)).toEqual([]);
    const ofLast = [...calls, ...takeCalls()].filter(({ pid }) => pid === pids.at(-1));
    expect(ofLast.map(({ method }) => method)).toEqual(['getDbCollectionsNames', 'getDbCollectionsData', 'disconnect']);
    await (
      await start({})
    ).done;
    expect(getNames()).toEqual(['customers']);
  },
);

test('a server that says nothing is given up after the time limit', async () => {
  const { getState, takeCalls } = await openWindow();
  const { mainModel: model } = getState();
  // The limit is the sum of two values: 1000 ms from the settings and 7000 ms of grace make the 8
  // seconds in the message.
  const settings = { queryRequestTimeout: 1000 } as never;
  const request = { connection: { mishap: 'hangs' }, target: serializeTarget(getTarget(getState())), settings };
  const session = startSession({
    request,
    window: { push: () => {}, request: () => Promise.reject(new Error('Nobody is there')) },
    findProxy: async () => undefined,
    grace: 7000,
  });
  await session.step('databases:open', request);

  await expect(session.step('databases:read', { selection: customers as never, model, options: {} })).rejects.toThrow(
    'No answer came for 8 seconds',
  );
  const pids = takeCalls().map(({ pid }) => pid);
  await expect.poll(() => pids.map(isRunning)).toEqual([false]);
});

test('a secret is nowhere to be read, however loosely a plugin talks', async () => {
  const { dispatch, getState, answer, start, seen, home } = await openWindow();
  // The pattern names dot folders too, since a plain * skips them. latin1 gives every byte a
  // character, so binary files can be searched like text.
  const written = () =>
    globSync(join(home, '{*,.*}/**'))
      .filter((path) => statSync(path).isFile())
      .map((path) => readFileSync(path, 'latin1'));
  const texts: string[] = [];

  const connection = await dispatch(saveConnection({ name: 'Shop', target: 'PLAINSQL', host: 'old', pin }));
  await (
    await start(connection)
  ).done;
  texts.push(...written());
  const refused = dispatch(readInstance);
  await answer('connections', { pin: `wrong ${pin}` });
  await answer('messageBox');
  await answer('connections');
  await refused;

  const all = [...texts, ...written(), ...seen, JSON.stringify(getState())].join('\n');
  // Shows that the plugin's words did arrive, with the pin masked. Without this, the next check
  // would also pass if nothing had been recorded.
  expect(all).toContain('Signing in with *****');
  // With the g flag, match gives null when nothing is found. Otherwise the failure shows up to 60
  // characters before the word, which help to tell where it came from.
  expect(all.match(/.{0,60}MARKED.{0,20}/g)).toBeNull();
});

test('a connection is exported only when the question is answered, and is read again', async () => {
  const { dispatch, getState, answer, home } = await openWindow();
  const target = getTarget(getState());
  const connection = { name: 'prod', target: 'PLAINSQL', pin };

  const closed = dispatch(exportConnection(connection));
  await answer('messageBox');
  await closed;
  for (const extension of ['json', 'bin']) {
    const path = join(home, `prod.${extension}`);
    const done = dispatch(exportConnection(connection));
    await answer('messageBox', extension);
    // No two copies of the application have one in common.
    if (extension === 'bin') await answer('textPrompt', 'open sesame');
    // The chosen path has no extension, and the file is then found as prod.json or prod.bin: the
    // export adds it.
    expect(await answer('fileDialog', [join(home, 'prod')])).toMatchObject({
      fileName: `prod_PLAINSQL_connection.${extension}`,
    });
    await done;
    expect(readFileSync(path, 'latin1').includes(pin)).toBe(extension === 'json');
    expect(await dispatch(readConnectionFile(path, target, 'open sesame'))).toEqual(connection);
  }
  await expect(dispatch(readConnectionFile(join(home, 'prod.bin'), target))).rejects.toThrow('a different passphrase');
  const imported = dispatch(importConnection({ template: [] }));
  await answer('fileDialog', [join(home, 'prod.bin')]);
  await answer('textPrompt', 'open sesame');
  expect(await imported).toMatchObject(connection);

  // The last text breaks off and isn't JSON at all, yet it gets the same sentence as JSON that
  // holds no connection.
  const refusals = {
    '{"target": "MONGODB"}': 'not compatible',
    '{"name": "a"}': 'not a Quorvelan',
    [`{"pin": ${pin}`]: 'not a Quorvelan',
  };
  for (const [text, sentence] of Object.entries(refusals)) {
    writeFileSync(join(home, 'other.json'), text);
    await expect(dispatch(readConnectionFile(join(home, 'other.json'), target))).rejects.toThrow(sentence);
  }
});

test('a plugin takes a connection string apart, and reads its own files', async () => {
  const { dispatch, home, getNames } = await openWindow();
  const write = (name: string, text: string) => {
    writeFileSync(join(home, name), text);
    return { path: join(home, name), format: 'plugin' as const };
  };

  expect(await dispatch(parseConnectionString('shop://ann:pw@db.example/x'))).toEqual({ host: 'db.example' });
  // The empty file fails on its own: it is reported, while the two names in the other file still
  // become collections.
  const report = await dispatch(runImport({ files: [write('a.names', 'cats dogs'), write('b.names', '')] }));
  expect(report?.failures).toMatchObject([{ error: { code: 'UNREADABLE', message: 'The file is empty' } }]);
  expect(getNames()).toEqual(['cats', 'dogs']);
});
