/*
 * Runs the dictionary commands from end to end: a window's store, a main process with its workers,
 * and a local server that plays the dictionary and the identity provider. The test takes the
 * user's place. It starts a command without awaiting it, answers the dialogs in the order in which
 * they must appear, and awaits the command at the end. One test follows a publication through a
 * browser login up to the ids noted in the model; the other goes through a refused login and a
 * cancelled read, which must leave the model as it was.
 */
import { globSync, mkdtempSync, readFileSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { dictionaryLogins, identityProviders } from '../../config/connections/dataDictionary.ts';
import { createMainProcess } from '../../main/mainProcess.ts';
import { openSettings } from '../../main/settings/settings.ts';
import { openNodeWindow } from '../../main/window/nodeWindow.ts';
import { openExternally } from '../../main/window/openExternally.ts';
import { shopModel } from '../../testing/exampleShop.ts';
import { startDictionary } from '../../testing/servers/dictionaryServer.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { withAssetIds } from './assetIds.ts';
import { publishFromMenu } from './publishFromMenu.ts';
import { readDictionary } from './readDictionary.ts';

// No browser opens in the test. The mock records the address instead, and the first test reads it
// from there.
vi.mock('../../main/window/openExternally.ts');

/**
 * For each poll, well within the 90 seconds that a whole test may take.
 */
const patience = { timeout: 30_000 };
const domain = 'Shops / Shop';

/** A window with a model, and real workers. The test answers its dialogs. */
const openWindow = async () => {
  const home = mkdtempSync(join(tmpdir(), 'dictionary-'));
  // Node takes the home directory from HOME on POSIX systems and from USERPROFILE on Windows. With
  // both replaced, what is written below the home directory lands in the temporary one, where
  // readLogs searches.
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home);
  const main = createMainProcess({ settings: openSettings(join(home, 'settings')) });
  onTestFinished(main.close);
  const store = await openNodeWindow({ windows: main.windows, handlers: main.handlers });
  store.dispatch(modelReplaced({ model: shopModel }));

  const answer = async (name: string, given?: unknown) => {
    // Waits until exactly one dialog is open and has this name. A dialog that nobody expected
    // therefore fails the test instead of getting an answer meant for another.
    await expect.poll(() => store.getState().dialogs.map((dialog) => dialog.name), patience).toEqual([name]);
    const [dialog] = store.getState().dialogs;
    // Without a given value the dialog is answered with undefined. The request is returned so that
    // a test can check what the user was asked.
    dialog?.answer(given);
    return dialog?.request;
  };
  const readLogs = () =>
    globSync(join(home, '**/*.log'))
      .filter((path) => statSync(path).isFile())
      .map((path) => readFileSync(path, 'utf8'))
      .join();
  return { ...store, answer, readLogs };
};

const connect = (path: string, more: object = {}) => ({
  id: 'c',
  name: 'Company',
  connectionSourceType: 'dataDictionary',
  path,
  username: 'ann',
  dictionaryPassword: 'right',
  ...more,
});

test('a person signs in at their provider, agrees to new types, and the model learns of its assets', async () => {
  await using server = await startDictionary({
    instead: {
      'GET /acme/v2.0/.well-known/openid-configuration': () => ({
        authorization_endpoint: 'https://login.example.com/authorize',
        token_endpoint: `${server.origin}/token`,
        scopes_supported: ['openid', 'email', 'offline_access'],
      }),
      'POST /token': ({ body }) => {
        // Kept in order of arrival, so the test can see that the code is exchanged first and a
        // renewal follows.
        grants.push(Object.fromEntries(new URLSearchParams(body)));
        // It is over at once, so that each request renews it.
        return { access_token: 'MARKED granted', refresh_token: 'MARKED again', expires_in: 60 };
      },
    },
  });
  // The handler above uses this list although it is declared later. That works because the handler
  // runs upon a request, and none comes before this line.
  const grants: Record<string, string>[] = [];
  vi.stubEnv('AZURE_AUTHORITY_HOST', server.origin);
  const { dispatch, getState, answer, readLogs } = await openWindow();
  const authentication = {
    authenticationType: dictionaryLogins.oAuth,
    identityProvider: identityProviders.entraId,
    tenantId: 'acme',
    clientId: 'client',
  };

  // Not awaited here: the command waits for the dialogs that the lines below answer, so awaiting
  // it now would block the test.
  const done = dispatch(publishFromMenu);
  await answer('connections', connect(server.origin, authentication));
  await expect.poll(() => vi.mocked(openExternally).mock.calls, patience).toHaveLength(1);
  const [address = ''] = vi.mocked(openExternally).mock.calls.pop() ?? [];
  const { redirect_uri: back, state = '', scope } = Object.fromEntries(new URL(address).searchParams);
  // The provider offers email too, but the login must not ask for it.
  expect(scope).toBe('client/.default openid offline_access');
  // Does what a browser would do after the login: it calls the redirect address with a code and
  // the state taken from the login address.
  await fetch(`${back}/?${new URLSearchParams({ code: 'real', state })}`);

  await answer('instanceDatabase', domain);
  // The entity customers is left out, so the checks below can tell published objects from others.
  await answer('selectionDialog', new Set(['sales', 'orders', 'openOrders']));
  expect(await answer('messageBox', 'create')).toMatchObject({ advice: expect.stringContaining('QZV Identifier') });
  await done;

  expect(grants.slice(0, 2)).toMatchObject([{ code: 'real' }, { refresh_token: 'MARKED again' }]);
  expect(getState().toast.text).toContain('published');
  const metadata = { domainId: 'shop', assetId: 'id of shop/sales.orders' };
  expect(getState().mainModel.collections).toMatchObject([{ id: 'customers' }, { collibraMetadata: metadata }]);
  // toMatchObject above would overlook additional properties. Being the same object proves that
  // customers, which wasn't chosen, was left untouched.
  expect(getState().mainModel.collections?.[0]).toBe(shopModel.collections?.[0]);
  expect(server.assets.get('shop/sales.openOrders')?.attributes).toMatchObject({
    'QZV View Script': [{ value: expect.stringContaining('db.createView("openOrders", "orders"') }],
  });
  // Both tokens carry this word, so a token that got into any log under the home directory would
  // be found.
  expect(readLogs()).not.toContain('MARKED');
}, 90_000);

test('a refused login leads back to the list, and a cancel ends all and changes nothing', async () => {
  await using server = await startDictionary({ instead: { 'POST outputModule/export/json-job': () => undefined } });
  const { dispatch, getState, answer } = await openWindow();
  const published = { domainId: 'shop', assetIds: { orders: 'asset' } };
  // Gives orders a domain id before the reading starts, so findDomainId has 'shop' to send along
  // when the domains are listed.
  dispatch(modelReplaced({ model: withAssetIds(getState().mainModel, published) }));
  const before = getState().mainModel;

  const done = dispatch(readDictionary);
  await answer('connections', connect(server.origin, { dictionaryPassword: 'wrong' }));
  // Answering the box without a value closes it, after which the list of connections must open
  // again.
  expect(await answer('messageBox')).toMatchObject({
    title: 'Failed connection to the data dictionary',
    message: expect.stringContaining('Wrong user name or password'),
  });
  await answer('connections', connect(server.origin));
  expect(await answer('instanceDatabase', domain)).toMatchObject({ databases: [domain, 'Shops / Concepts'] });
  // Waits for the export to reach the server, so that the cancel hits the reading and not the
  // login or the list.
  await expect.poll(() => server.lines, patience).toContain('POST outputModule/export/json-job');
  getState().longRuns[0]?.cancel();
  await done;

  // The cancel must reach the server too: no connection may stay open there.
  await expect.poll(server.countConnections, patience).toBe(0);
  // Compares identity, not content: even an equal copy would mean that the model had been
  // replaced.
  expect(getState().mainModel).toBe(before);
  expect([getState().dialogs, getState().longRuns]).toEqual([[], []]);
}, 90_000);
