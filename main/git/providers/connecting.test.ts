/*
 * Tests how an account at a provider is connected: by a token whose scopes and expiry are checked,
 * by signing in through the browser, and by renewing an expired access token. A local server
 * usually plays the provider. Cloud addresses are redirected to it, while self-hosted providers
 * simply get its address as their domain. The tests then compare what `connect` returns or throws,
 * and often also which requests arrived. Servers are held by `await using`, so they are disposed
 * of even if an expectation fails.
 */
import { mkdtempSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import type { GitProviderConnection } from '../../../common/git/providers.ts';
import { openProviders } from '../../../testing/providers/openProviders.ts';
import { startJsonServer } from '../../../testing/servers/httpServers.ts';
import { listen } from '../../../testing/servers/listen.ts';
import { logPath } from '../../log/logFile.ts';

// Restores the home directory that the test of the log replaces, even when that test fails.
afterEach(() => vi.unstubAllEnvs());

const token: GitProviderConnection = {
  id: 'own',
  provider: 'github',
  domain: 'github.com',
  connectWith: 'token',
  accessToken: 'secret',
  error: true,
};

// A missing scope header is accepted, but an empty one isn't. `public_repo` contains the text
// `repo` and is still refused, so scopes have to be compared as whole words. In the last row the
// scope suffices, and the expiry date in the past decides.
test.each([
  [{ 'x-oauth-scopes': 'gist, repo' }, { username: 'ann', displayName: 'Ann', accessToken: 'secret' }],
  [{ 'x-oauth-scopes': 'public_repo' }, { code: 'providerTokenScopesIssue' }],
  // One that is fine-grained.
  [{}, { username: 'ann' }],
  [{ 'x-oauth-scopes': '' }, { code: 'providerTokenScopesIssue' }],
  [
    { 'x-oauth-scopes': 'repo', 'github-authentication-token-expiration': '2020-05-01 14:03:00 UTC' },
    { code: 'providerTokenExpired', expirationDate: '2020-05-01T14:03:00.000Z' },
  ],
])('a token of GitHub with %j', async (headers, outcome) => {
  await using server = await listen(
    createServer(({ url }, response) =>
      url === '/user'
        ? response.writeHead(200, headers).end('{ "login": "ann", "name": "Ann" }')
        : response.writeHead(404).end(),
    ),
  );
  const { http, connect } = openProviders();
  http.redirects.set({ routesMap: { 'https://api.github.com/*': `http://127.0.0.1:${server.port}` } });
  // An error becomes an ordinary value here, so one comparison serves the rows that connect and
  // those that fail.
  const connected = await connect(token).catch((error: Error) => error);
  expect(connected).toMatchObject(outcome);
  // The connection passed in has `error: true`, so a successful one must have dropped this mark.
  expect(connected).not.toHaveProperty('error');
});

test.each(['github', 'githubServer'] as const)(
  'a company in the cloud has an API of its own, for %s',
  async (provider) => {
    const asked: (string | undefined)[] = [];
    await using server = await listen(
      createServer(({ url }, response) => {
        asked.push(url);
        // One answer serves both requests: `login` is for `/user`, and `data` is for `/graphql`.
        response.end('{ "login": "ann", "data": {} }');
      }),
    );
    const { http, ask, connect } = openProviders();
    http.redirects.set({ routesMap: { 'https://api.shop.ghe.com/*': `http://127.0.0.1:${server.port}` } });
    const connection = await connect({ ...token, provider, domain: 'shop.ghe.com' });
    // Only the requested paths matter, so it makes no difference whether the empty `data` is
    // enough for the counts.
    await ask('getOpenPullRequestCounts', { connectionData: connection }).catch(() => {});
    expect(asked).toEqual(expect.arrayContaining(['/user', '/graphql']));
  },
);

// `read_api` contains the text `api` but is refused, while `granular` is accepted just like `api`.
test.each([
  [['api'], { username: 'ann', tokenExpirationDate: '2099-06-01' }],
  [['granular'], { username: 'ann', tokenExpirationDate: '2099-06-01' }],
  [['read_api'], { code: 'providerTokenScopesIssue' }],
])('a token of GitLab for %j', async (scopes, outcome) => {
  await using server = await startJsonServer(({ url }) => {
    if (url.pathname === '/api/v4/user') return { id: 11, username: 'ann', name: 'Ann' };
    return url.pathname.endsWith('/self') ? { scopes, expires_at: '2099-06-01' } : undefined;
  });
  const domain = `http://127.0.0.1:${server.port}`;
  const connected = openProviders().connect({ ...token, provider: 'gitlabServer', domain });
  expect(await connected.catch((error: Error) => error)).toMatchObject(outcome);
});

test('a page that answers in place of the provider connects nobody', async () => {
  // The status is 200, as with the sign-in page of a public network, so only the body shows that
  // this isn't the provider.
  await using server = await listen(createServer((_, response) => response.end('<h1>Sign in to the network</h1>')));
  const domain = `http://127.0.0.1:${server.port}`;
  const connected = openProviders().connect({ ...token, provider: 'githubServer', domain });
  await expect(connected).rejects.toMatchObject({ code: 'providerHostIssue' });
});

test('whoever connects reads which right the provider misses', async () => {
  const body = '{ "message": "Your credentials lack the scope read:user." }';
  await using server = await listen(createServer((_, response) => response.writeHead(403).end(body)));
  const domain = `http://127.0.0.1:${server.port}`;
  // The expression is anchored at both ends: the explanation comes first, and the provider's own
  // sentence ends the message without a second full stop.
  await expect(openProviders().connect({ ...token, provider: 'githubServer', domain })).rejects.toThrow(
    /^You are not authorised .* error: Your credentials lack the scope read:user\.$/,
  );
});

const signedIn: GitProviderConnection = { id: 'gl', provider: 'gitlab', domain: 'gitlab.com', connectWith: 'oAuth' };

/** GitLab's pages for tokens and for the person who signs in. */
const startGitlab = () => {
  // Keeps the form of each token request, so that tests can see how many were made. Their number
  // also names the tokens: the first request gets `access1` and `refresh1`.
  const grants: Readonly<Record<string, string>>[] = [];
  return startJsonServer(({ url, headers, body }) => {
    if (url.pathname === '/oauth/token') {
      grants.push(Object.fromEntries(new URLSearchParams(body)));
      const number = grants.length;
      return { access_token: `access${number}`, refresh_token: `refresh${number}`, expires_in: 7200, created_at: 1000 };
    }
    // The user name repeats the authorization header, so a connection reveals which access token
    // was used to ask for the person.
    if (url.pathname === '/api/v4/user') return { id: 11, username: String(headers['authorization']), name: 'Ann' };
    return undefined;
  }).then((server) => Object.assign(server, { grants }));
};
const clientIds = { gitProviderClientIds: { gitlab: 'app' } };

test('a person signs in at GitLab in the browser', async () => {
  await using server = await startGitlab();
  const opened: URL[] = [];
  // This callback plays the browser: it gets the address to open, and calls the redirect address
  // found in it.
  const { http, connect, signIn } = openProviders(clientIds, async (address) => {
    const { redirect_uri: back = '', state = '' } = Object.fromEntries(new URL(address).searchParams);
    opened.push(new URL(address));
    // An answer with a foreign `state` is refused but must not end the sign-in, since the real one
    // only follows afterwards.
    expect((await fetch(`${back}?code=forged&state=foreign`)).status).toBe(400);
    await fetch(`${back}?${new URLSearchParams({ code: 'real', state })}`);
  });
  http.redirects.set({ routesMap: { 'https://gitlab.com/*': `http://127.0.0.1:${server.port}` } });

  // Only a provider with a client ID is offered: none without these settings, and GitLab with
  // them.
  expect([openProviders().signIn.getProviders(), signIn.getProviders()]).toEqual([[], ['gitlab']]);
  // The expiry is `created_at` plus `expires_in`, less 120 seconds: 1000 + 7200 - 120 = 8080.
  expect(await connect(signedIn)).toEqual({
    ...signedIn,
    accessToken: 'access1',
    refreshToken: 'refresh1',
    accessTokenExpiration: 1000 + 7200 - 120,
    username: 'Bearer access1',
    userId: '11',
    displayName: 'Ann',
  });
  expect(opened.map(({ origin, pathname }) => origin + pathname)).toEqual(['https://gitlab.com/oauth/authorize']);
  // The lists must have the same length, so this also proves that the forged code was never
  // exchanged for a token.
  expect(server.grants).toMatchObject([{ client_id: 'app', grant_type: 'authorization_code', code: 'real' }]);
});

test.each(['githubServer', 'gitlabServer', 'bitbucketServer'] as const)(
  'a silent %s is given up after 10 seconds',
  async (provider) => {
    // Keeps the real function before the spy replaces it. The spy waits a hundredth of the time,
    // so 10 seconds pass in 100 milliseconds, while its recorded calls still hold the full limit.
    const wait = AbortSignal.timeout.bind(AbortSignal);
    using limits = vi.spyOn(AbortSignal, 'timeout').mockImplementation((time) => wait(time / 100));
    await using server = await listen(createServer(() => {}));
    const connecting = openProviders().connect({ ...token, provider, domain: `http://127.0.0.1:${server.port}` });
    await expect(connecting).rejects.toThrow();
    // The set allows several requests, as long as each of them has the same limit.
    expect(new Set(limits.mock.calls.flat())).toEqual(new Set([10_000]));
  },
);

test('the code of a sign-in is in no log, whatever the provider quotes', async () => {
  // Sends the body of the request back as the refusal, so the error text contains the one-time
  // code.
  await using server = await listen(
    createServer((request, response) => response.writeHead(400) && request.pipe(response)),
  );
  const home = mkdtempSync(join(tmpdir(), 'sign-in-'));
  vi.stubEnv('HOME', home).stubEnv('USERPROFILE', home);
  const { http, connect } = openProviders(clientIds, (address) => {
    const { redirect_uri: back = '', state = '' } = Object.fromEntries(new URL(address).searchParams);
    void fetch(`${back}?${new URLSearchParams({ code: 'one-time-code', state })}`);
  });
  http.redirects.set({ routesMap: { 'https://gitlab.com/*': `http://127.0.0.1:${server.port}` } });

  await expect(connect(signedIn)).rejects.toMatchObject({ code: 'oAuthConnectionError' });
  const log = readFileSync(logPath('QuorvelanGit.log'), 'utf8');
  // Proves that the code was logged in masked form. Without this, an empty log would pass the next
  // check.
  expect(log).toContain('code=*****');
  expect(log).not.toContain('one-time-code');
});

test('whoever comes back too late is asked to sign in once more', async () => {
  await using server = await listen(
    createServer((_, response) =>
      response.writeHead(400).end('{ "error": "invalid_grant", "error_description": "E70008" }'),
    ),
  );
  const { http, connect } = openProviders(clientIds, (address) => {
    const { redirect_uri: back = '', state = '' } = Object.fromEntries(new URL(address).searchParams);
    void fetch(`${back}?${new URLSearchParams({ code: 'old', state })}`);
  });
  http.redirects.set({ routesMap: { 'https://gitlab.com/*': `http://127.0.0.1:${server.port}` } });
  await expect(connect(signedIn)).rejects.toThrow('This sign-in has expired. Connect once more.');
});

test('whoever gives up signing in hears nothing more', async () => {
  // `signIn` is used before its declaration is complete. That works because the callback only runs
  // once `connect` opens the address.
  const { connect, signIn } = openProviders(clientIds, () => signIn.cancel());
  await expect(connect(signedIn)).rejects.toMatchObject({ code: 'oAuthRequestCanceled' });
});

test('an access token is renewed once for all who need it, and nothing else in the list is lost', async () => {
  await using server = await startGitlab();
  const { http, ask, connections } = openProviders(clientIds);
  http.redirects.set({ routesMap: { 'https://gitlab.com/*': `http://127.0.0.1:${server.port}` } });
  // An expiry of 1 is one second after the start of 1970, so both requests below find the token
  // expired.
  const expired = { ...signedIn, accessToken: 'access0', refreshToken: 'refresh0', accessTokenExpiration: 1 };
  await connections.save(expired);

  // Both requests start without waiting for each other, so they need the new token at the same
  // time. The server has no answer for the counts themselves, hence the ignored failures.
  const asking = ['a', 'b'].map((name) => {
    const connectionData = { ...expired, currentRepo: { owner: 'shop', name } };
    return ask('getOpenPullRequestCounts', { connectionData }).catch(() => {});
  });
  // Saved while the renewal may still be under way. If the renewal wrote back a list it had read
  // earlier, `own` would be lost.
  await connections.save(token);
  await Promise.all(asking);

  // Exactly one request may arrive, because a refresh token can be used only once.
  expect(server.grants).toMatchObject([{ grant_type: 'refresh_token', refresh_token: 'refresh0' }]);
  expect(connections.getAll()).toMatchObject([{ id: 'gl', refreshToken: 'refresh1' }, { id: 'own' }]);
});
