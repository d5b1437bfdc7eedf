/*
 * Runs the import from cloud storages and registries as a whole, with a real main process and
 * window against local servers. Each test starts an action, answers its dialogs in the order in
 * which they open and then looks at the model, the temporary folder, the logs or the requests that
 * the server got. A helper gives every window a home of its own, so that copies and logs of one
 * run can't be mistaken for those of another.
 */
import { globSync, mkdirSync, mkdtempSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { azureAuthMethods, cloudTypes, signInMethods } from '../../config/connections/cloudConnections.ts';
import { createMainProcess } from '../../main/mainProcess.ts';
import { openSettings } from '../../main/settings/settings.ts';
import { openNodeWindow } from '../../main/window/nodeWindow.ts';
import { openExternally } from '../../main/window/openExternally.ts';
import { installServerPlugin } from '../../testing/serverPlugin/install.ts';
import { cloud } from '../../testing/servers/storageServers.ts';
import { refuseWith, startTableServer } from '../../testing/servers/tableServer.ts';
import { readInstance } from '../instances/readInstance.ts';
import { createNewProjectHandle } from '../lifecycle/newModel/newModel.ts';
import { loadPackages } from '../plugins/loadPackages.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { reverseFromCloudStorage } from './readCloud.ts';

// With the module mocked no browser opens, and the address that would have been opened can be read
// from the recorded calls.
vi.mock('../../main/window/openExternally.ts');

/**
 * The marked word stays the same under URL encoding while the blank and the slash change, so a
 * search for the word also finds an encoded copy. In base64 it can't be recognised, which is why
 * one test compares the masked message itself.
 */
const secretAccessKey = 'MARKED s3cret/';
const patience = { timeout: 30_000 };
/**
 * Read once, before the variables for the temporary folder are stubbed. A call made later would
 * return the folder of an earlier window and nest the next home in it.
 */
const temporary = tmpdir();
const subjects = (...names: string[]) => names.map((name) => ({ kind: 'subject', path: name, name }));
/**
 * The registry sends a schema as a string of JSON inside its JSON answer, hence the inner
 * stringify.
 */
const registered = (schema: object) => ({ schemaType: 'JSON', schema: JSON.stringify({ type: 'object', ...schema }) });

/** A window with an empty model, and real workers. The test answers its dialogs. */
const openWindow = async (target = 'JSON') => {
  const home = mkdtempSync(join(temporary, 'clouds-'));
  mkdirSync(join(home, 'temporary'));
  // The variables have to be set before the main process is created, so that what it and its
  // workers look up lies in this home. They cover the names used on both Windows and Unix.
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home);
  for (const name of ['TMPDIR', 'TEMP']) vi.stubEnv(name, join(home, 'temporary'));
  const { takeCalls } = installServerPlugin(home);
  const main = createMainProcess({ settings: openSettings(join(home, 'settings')) });
  // Registered with the test and not called at its end, so the process is also closed when an
  // expectation fails.
  onTestFinished(main.close);
  const store = await openNodeWindow({ windows: main.windows, handlers: main.handlers });
  await store.dispatch(loadPackages());
  store.dispatch(createNewProjectHandle({ target }));

  // Waits until the named dialog is the one and only open dialog, answers it and returns what it
  // was asked with. An unexpected dialog, such as a failure message, makes the wait run out and so
  // fails the test. Without a given value the dialog is closed without a choice.
  const answer = async (name: string, given?: unknown) => {
    await expect.poll(() => store.getState().dialogs.map((dialog) => dialog.name), patience).toEqual([name]);
    const [dialog] = store.getState().dialogs;
    dialog?.answer(given);
    return dialog?.request;
  };
  // Shortens the model to names, with a star on required properties: an entity with a required id
  // and an optional note becomes "id*" and "note" after its own name.
  const outline = () =>
    store
      .getState()
      .mainModel.collections?.map(({ collectionName, properties = [] }) => [
        collectionName,
        ...properties.map(({ name, required }) => `${name}${required ? '*' : ''}`),
      ]) ?? [];
  const waitForBrowser = async () => {
    await expect.poll(() => store.getState().longRuns.at(-1)?.title, patience).toBe('External browser authentication');
    await expect.poll(() => vi.mocked(openExternally).mock.calls).toHaveLength(1);
    // Taking the call out of the record leaves it empty, so a second sign-in in the same test
    // again finds exactly one.
    const [address = ''] = vi.mocked(openExternally).mock.calls.pop() ?? [];
    return Object.fromEntries(new URL(address).searchParams);
  };
  const listCopies = () => globSync(join(home, 'temporary', 'quorvelan-cloud-*'));
  // The second pattern adds the folders whose names begin with a dot. Paths with "plugins" in them
  // are left out, so what an installed plugin holds doesn't count as a log.
  const readLogs = () =>
    globSync([join(home, '**'), join(home, '.*/**')])
      .filter((path) => statSync(path).isFile() && !path.includes('plugins'))
      .map((path) => readFileSync(path, 'utf8'))
      .join();
  return { ...store, answer, outline, waitForBrowser, listCopies, readLogs, takeCalls };
};

test('versions of subjects become entities, or one; no copy stays', async () => {
  const id = { type: 'integer' };
  await using server = await startTableServer({
    'GET /subjects': ['orders'],
    'GET /subjects/orders/versions/1': registered({ properties: { id, old: id }, required: ['id', 'old'] }),
    'GET /subjects/orders/versions/latest': {
      ...registered({ properties: { id, to: { $ref: 'address.json' } }, required: ['id'] }),
      references: [{ name: 'address.json', subject: 'address', version: 1 }],
    },
    'GET /subjects/address/versions/1': registered({ properties: { city: { type: 'string' } } }),
  });
  // The first file names no version and is fetched as the latest; the second asks for version 1 of
  // the same subject.
  const files = [...subjects('orders'), { ...subjects('orders')[0], version: '1' }];
  const read = async (combineSchemas: boolean) => {
    const { dispatch, answer, outline, listCopies } = await openWindow();
    const done = dispatch(reverseFromCloudStorage);
    await answer('connections', cloud(cloudTypes.confluent, server.origin));
    expect(await answer('cloudFiles', { files, combineSchemas })).toMatchObject({
      first: { entries: subjects('orders') },
    });
    await done;
    // Checked without polling: the copies have to be gone by the time the action is done, not some
    // time later.
    expect(listCopies()).toEqual([]);
    return outline();
  };

  expect(await read(false)).toEqual([
    ['orders', 'id*', 'to'],
    ['orders_v1', 'id*', 'old*'],
  ]);
  // The latest version gives id and to, and version 1 adds old. That property was required in
  // version 1 but isn't in the latest, and it ends up without a star.
  expect(await read(true)).toEqual([['orders', 'id*', 'to', 'old']]);
}, 90_000);

test('a subject keeps its name, and refers to what its registry has but to no file of this computer', async () => {
  const local = join(mkdtempSync(join(temporary, 'local-')), 'private.json');
  // If the import followed the reference to this local file, the marked description would turn up
  // in the model.
  writeFileSync(local, '{"description": "MARKED"}');
  const address = 'https://example.com/address.json';
  await using server = await startTableServer({
    'GET /subjects': [],
    'GET /subjects/%3A.eu%3Aorders/versions/latest': {
      ...registered({ properties: { to: { $ref: address }, loot: { $ref: local } } }),
      references: [{ name: address, subject: 'address', version: 1 }],
    },
    'GET /subjects/address/versions/1': registered({ properties: { city: { type: 'string' } } }),
  });
  const { dispatch, getState, answer, outline } = await openWindow();

  void dispatch(reverseFromCloudStorage);
  await answer('connections', cloud(cloudTypes.confluent, server.origin));
  await answer('cloudFiles', { files: subjects(':.eu:orders') });

  // The action isn't awaited here, so the test waits for the model to change instead.
  await expect.poll(outline, patience).toEqual([[':.eu:orders', 'to', 'loot']]);
  expect(JSON.stringify(getState().mainModel)).toContain('"city"');
  expect(JSON.stringify(getState().mainModel)).not.toContain('MARKED');
}, 90_000);

test('a schema of the target’s own kind goes to its plugin', async () => {
  await using server = await startTableServer({
    'GET /subjects': [],
    'GET /subjects/people/versions/latest': { schemaType: 'NAMES', schema: 'first last' },
  });
  const { dispatch, answer, outline } = await openWindow('PLAINSQL');

  const done = dispatch(reverseFromCloudStorage);
  await answer('connections', cloud(cloudTypes.confluent, server.origin));
  await answer('cloudFiles', { files: subjects('people') });
  await done;

  // One subject yields two entities because the plugin, not the JSON reader, interprets the text
  // "first last".
  expect(outline()).toEqual([
    ['first', 'id'],
    ['last', 'id'],
  ]);
}, 90_000);

test('topics of one name stay apart in their namespaces, and have one source', async () => {
  const schema = { type: 'JSON', data: '{"properties": {"id": {}}}' };
  await using server = await startTableServer({
    'GET /admin/v2/namespaces/public': [],
    'GET /admin/v2/schemas/public/eu/orders/schema': schema,
    'GET /admin/v2/schemas/public/us/orders/schema': schema,
  });
  const { dispatch, getState, answer } = await openWindow();
  // Lineage is switched on in the model first, since the test also counts the sources that the
  // import records.
  dispatch(modelReplaced({ model: { ...getState().mainModel, isLineageEnabled: true } }));

  const done = dispatch(reverseFromCloudStorage);
  await answer('connections', cloud(cloudTypes.pulsarschr, server.origin));
  await answer('cloudFiles', {
    files: ['eu', 'us'].map((each) => ({ ...subjects('orders')[0], path: `${each}/orders` })),
  });
  await done;

  // Lists must agree in length here, so the empty objects count: two containers cut from
  // "eu/orders" and "us/orders", two collections that weren't merged, and one source shared by
  // both.
  expect(getState().mainModel).toMatchObject({
    buckets: [{ name: 'eu' }, { name: 'us' }],
    collections: [{}, {}],
    sources: [{}],
  });
}, 90_000);

test('neither the signature nor the key of a connection enters a log', async () => {
  const { dispatch, answer, readLogs } = await openWindow();
  const secrets = {
    sharedAccessSignature: 'sv=1&se=MARKED',
    privateKey: 'MARKED',
    authMethod: azureAuthMethods.signature,
  };

  const done = dispatch(reverseFromCloudStorage);
  // Nothing is expected to listen at this address, so the connection fails and its details pass
  // through the error message and the log.
  await answer('connections', {
    ...cloud(cloudTypes.azure, 'http://127.0.0.1:1/shop/files'),
    storageAccount: 'shop',
    ...secrets,
  });
  expect(JSON.stringify(await answer('messageBox'))).not.toContain('MARKED');
  // After the failure the connections dialog opens again; closing it ends the action.
  await answer('connections');
  await done;

  // Shows that the connection did reach the log. Without this, the next expectation would also
  // hold for an empty one.
  expect(readLogs()).toContain('sharedAccessSignature');
  expect(readLogs()).not.toContain('MARKED');
}, 90_000);

test('a failure or a cancel halfway leaves the model, and neither copy, socket nor secret', async () => {
  // The server repeats the secret both as plain text and in the base64 form of basic
  // authentication, and both have to be masked.
  const refusal = { message: `Not for ${secretAccessKey}, ${btoa(`key:${secretAccessKey}`)}` };
  await using server = await startTableServer({
    'GET /subjects': [],
    'GET /subjects/good/versions/latest': registered({}),
    'GET /subjects/denied/versions/latest': refuseWith(403, refusal),
    'GET /subjects/failing/versions/latest': refuseWith(503, refusal),
    'GET /subjects/silent/versions/latest': () => {},
  });
  const { dispatch, getState, answer, listCopies, readLogs } = await openWindow();
  const before = getState().mainModel;
  const start = async (...names: string[]) => {
    const done = dispatch(reverseFromCloudStorage);
    await answer('connections', { ...cloud(cloudTypes.confluent, server.origin), accessKeyId: 'key', secretAccessKey });
    await answer('cloudFiles', { files: subjects(...names) });
    // The promise is wrapped in an object because an async function that returned it directly
    // would wait for it. The caller has to answer more dialogs before it can settle.
    return { done };
  };

  const failing = await start('good', 'failing');
  // One good file doesn't rescue the import here: a 503 for the other one is reported, and the
  // model comparison at the end shows that nothing was taken over.
  expect(await answer('messageBox')).toMatchObject({
    message: expect.stringMatching(/^failing: Not for \*+, \*+ \(503/),
  });
  await failing.done;
  const denied = await start('denied');
  expect(await answer('messageBox')).toMatchObject({ message: '1) denied: Not for *****, ***** (403 Forbidden)' });
  await denied.done;
  expect(readLogs()).toContain('Not for *****');
  expect(readLogs()).not.toContain('MARKED');

  const cancelled = await start('good', 'silent');
  // Once this request has arrived, the good file already has its copy, so the cancel is sure to
  // fall in the middle of the work.
  await expect.poll(() => server.requests.some(({ line }) => line.includes('silent')), patience).toBe(true);
  expect(listCopies()).toHaveLength(1);
  getState().longRuns[0]?.cancel();
  await cancelled.done;
  // Polled, because sockets and copies may go a moment after the cancelled action has ended.
  await expect.poll(() => [server.countConnections(), listCopies()], patience).toEqual([0, []]);
  // Compares identity and not content, so it holds for the failed runs above as well: none of them
  // replaced the model.
  expect(getState().mainModel).toBe(before);
}, 90_000);

test('a person signs in to a registry in their browser, or gives that up', async () => {
  await using server = await startTableServer({
    'POST /acme/oauth2/v2.0/token': { access_token: 'granted' },
    'GET /$schemaGroups?api-version=2022-10': { Value: ['sales'] },
  });
  // Sends the sign-in to the local server, and is set before the window opens so that its
  // processes start with it.
  vi.stubEnv('AZURE_AUTHORITY_HOST', server.origin);
  const { dispatch, getState, answer, waitForBrowser } = await openWindow();
  const login = { signInMethod: signInMethods.browser, tenant: 'acme', accessKeyId: 'client' };
  const start = async () => {
    const done = dispatch(reverseFromCloudStorage);
    await answer('connections', { ...cloud(cloudTypes.azschr, server.origin), ...login });
    const { redirect_uri: address, state = '' } = await waitForBrowser();
    // The state from the opened address is sent back with the code, as a real browser redirect
    // would do. The promise of the action is wrapped for the same reason as in the test before.
    return { done, comeBack: () => fetch(`${address}/?${new URLSearchParams({ code: 'real', state })}`) };
  };

  const givenUp = await start();
  getState().longRuns.at(-1)?.cancel();
  await answer('connections');
  await givenUp.done;
  // Giving up has to close the local address that waits for the browser. A late return then fails
  // to connect, which the catch turns into a value to poll for.
  await expect.poll(() => givenUp.comeBack().catch(() => 'closed'), patience).toBe('closed');

  const { done, comeBack } = await start();
  await comeBack();
  expect(await answer('cloudFiles')).toMatchObject({ first: { entries: [{ name: 'sales' }] } });
  await done;
  // This is the first request that the server got at all, so the sign-in that was given up sent
  // none. It trades the code for a token together with the verifier that ties it to this sign-in.
  expect(server.requests[0]?.body).toMatch(/grant_type=authorization_code&code=real&.*code_verifier=/);
  expect(getState().longRuns).toEqual([]);
}, 90_000);

test('a plugin gets the token of a sign-in in the browser, and no log does', async () => {
  const { dispatch, answer, waitForBrowser, takeCalls, readLogs } = await openWindow('PLAINSQL');

  const done = dispatch(readInstance);
  await answer('connections', { host: 'db', authType: 'externalbrowser' });
  // Plays the browser's part: the opened address names the port on which the program waits, and
  // the token is handed over there.
  await fetch(`http://127.0.0.1:${(await waitForBrowser())['port']}/?token=MARKED`);
  await answer('instanceEntities');
  await done;

  // The plugin's recorded call proves that the token arrived, which gives the search of the logs
  // below something to miss.
  expect(takeCalls()).toContainEqual(expect.objectContaining({ method: 'getDbCollectionsNames', token: 'MARKED' }));
  expect(readLogs()).not.toContain('MARKED');
}, 90_000);
