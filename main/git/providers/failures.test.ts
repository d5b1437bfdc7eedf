/*
 * Starts small local servers that refuse, break off or redirect, sends provider operations to
 * them, and checks the code, message and extra fields of the error that reaches the caller. On the
 * usual path connectionTo points a connection at a server, answerWith fixes one answer for
 * whatever is requested, and askFor turns the rejection into a value that can be matched. Servers
 * are held with `await using`, so they are disposed at the end of their test even if an
 * expectation fails. The tests share one temporary home directory. The last test takes a longer
 * way, through the message handlers and saved settings, to see what a window gets.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createLocalPorts } from '../../../common/messages/localPorts.ts';
import { createPeer } from '../../../common/messages/peer.ts';
import type { ConnectionData, PullRequest } from '../../../common/git/providers.ts';
import { openProviders } from '../../../testing/providers/openProviders.ts';
import { createCertificate } from '../../../testing/servers/certificate.ts';
import { listen, type TestServer } from '../../../testing/servers/listen.ts';
import { createHandlers } from '../../handlers/providers.ts';
import { createHttpClient } from '../../http/httpClient.ts';
import { logPath } from '../../log/logFile.ts';
import { openSettings } from '../../settings/settings.ts';

/**
 * Made once for the whole file, so what one test writes here is still present in the next. That is
 * why the two authority files further down have different names.
 */
const home = mkdtempSync(join(tmpdir(), 'providers-'));
// Node takes the home directory from HOME on POSIX systems and from USERPROFILE on Windows, so
// both are set. `void` drops the chained value, because Vitest treats a function that this hook
// returns as a cleanup.
beforeEach(() => void vi.stubEnv('HOME', home).stubEnv('USERPROFILE', home));
afterEach(() => vi.unstubAllEnvs());

/**
 * `given` is spread last, so a test can replace any field, the server's address included, and
 * keeps the rest. The token is the text that the log is searched for below; if it changes only
 * here, that search proves nothing.
 */
const connectionTo = (server: TestServer, given: Partial<ConnectionData> = {}): ConnectionData => ({
  id: 'own',
  provider: 'githubServer',
  domain: `http://${server.host}:${server.port}`,
  connectWith: 'token',
  accessToken: 'ghp_secret',
  currentRepo: { owner: 'shop', name: 'models' },
  ...given,
});

/**
 * Neither the method nor the path is looked at, so an operation that sends several requests gets
 * the same status for each of them.
 */
const answerWith = (status: number, headers: Readonly<Record<string, string>> = {}, body: object = {}) =>
  listen(createServer((_, response) => response.writeHead(status, headers).end(JSON.stringify(body))));

/**
 * A rejection becomes the resolved value. If the operation succeeds against expectation, its
 * result is returned instead, and the match on an error's code or message fails.
 */
const askFor = (connectionData: ConnectionData) =>
  openProviders()
    .ask('getPullRequestByNumber', { connectionData, prNumber: 7 })
    .catch((error: Error) => error);

// The message is compared by pattern, the other fields by value. Two rows share status 403, and
// only the exhausted limit in the headers tells them apart. There the reset time is second 1 of
// the Unix epoch, long past, so the difference to now is negative; the wait expected is still 1
// second. With `retry-after: 30` the wait is 30.
test.each([
  ['a token that is wrong', 401, {}, { code: 'providerBadCredentials', message: /^Bad credentials/ }],
  ['a missing right', 403, {}, { code: 'providerPermissionsError', message: /^Insufficient permissions/ }],
  ['a repository that isn’t there', 404, {}, { code: 'providerHostIssue', message: /shop\/models is wrong/ }],
  [
    'too many requests',
    403,
    { 'x-ratelimit-remaining': '0', 'x-ratelimit-reset': '1' },
    { code: 'providerRateLimitError', retryAfter: 1, message: /GitHub Enterprise Server.* wait 1 seconds/ },
  ],
  [
    'too many of them at once',
    429,
    { 'retry-after': '30' },
    { code: 'providerRateLimitError', retryAfter: 30, message: /wait 30/ },
  ],
  ['what only the provider knows', 422, {}, { message: /^GitHub Enterprise Server error: ghp_secret is no good$/ }],
])('%s is said', async (_, status, headers, { message, ...error }) => {
  // The server repeats the token in its own message. The last row shows that these words reach the
  // person, while the checks below demand that the log doesn't contain them.
  await using server = await answerWith(status, headers, { message: 'ghp_secret is no good' });
  expect(await askFor(connectionTo(server))).toMatchObject({ ...error, message: expect.stringMatching(message) });

  // Read as soon as the error has arrived, so the entry must be on the disk by then. The path is
  // asked for inside the test because the home directory is only stubbed while a test runs.
  const log = readFileSync(logPath('QuorvelanGit.log'), 'utf8');
  expect(log).toContain(`getPullRequestByNumber failed with status ${status}`);
  expect(log).not.toContain('ghp_secret');
});

// With `errors` and no `data`, askGraphql throws an error with the status that belongs to the
// type: FORBIDDEN becomes 403, RATE_LIMITED 429, and OTHER, which isn't in its table, 422. No
// header names a time to wait, hence the 60 seconds.
test.each([
  ['FORBIDDEN', 'providerPermissionsError', /^Insufficient permissions.* error: Ask Ann$/],
  ['RATE_LIMITED', 'providerRateLimitError', /wait 60 seconds/],
  ['OTHER', undefined, /^GitHub Enterprise Server error: Ask Ann$/],
])('a refusal of the kind %s is one, although GitHub calls it a success', async (type, code, words) => {
  await using server = await answerWith(200, {}, { errors: [{ type, message: 'Ask Ann' }] });
  const counting = openProviders().ask('getOpenPullRequestCounts', { connectionData: connectionTo(server) });
  const error = await counting.catch((given: Error) => given);
  // OTHER has no code to expect. Spreading undefined adds no property, so that row checks the
  // message alone.
  expect(error).toMatchObject({ message: expect.stringMatching(words), ...(code && { code }) });
});

test('GitHub hides one fork from this person, and all others are listed', async () => {
  const fork = { nameWithOwner: 'bob/models', url: '', sshUrl: '' };
  // The null stands inside a list, and `repository` itself is there, so askGraphql doesn't count
  // the answer as missing, in spite of the error. It drops the null, and one of the two nodes is
  // left.
  const repository = { ...fork, nameWithOwner: 'shop/models', forks: { nodes: [null, fork] } };
  const errors = [{ type: 'FORBIDDEN', path: ['repository', 'forks', 'nodes', 0], message: 'Not yours' }];
  await using server = await answerWith(200, {}, { data: { repository }, errors });
  const forks = await openProviders().ask('getRepoForks', { connectionData: connectionTo(server) });
  expect(forks.childForks).toHaveLength(1);
});

test('Bitbucket Cloud’s only word for a refused token isn’t taken for an expired one', async () => {
  // The text contains the word “expired”, yet the code has to be the one for bad credentials. A
  // later row expects “Token is expired.” to give providerTokenExpired, so a search for that word
  // alone can't decide between them.
  const message = 'Token is invalid, expired, or not supported for this endpoint.';
  await using server = await answerWith(401, {}, { type: 'error', error: { message } });
  const { http, ask } = openProviders();
  // The connection keeps its real domain, and only the requests are sent to the local server.
  // `http` and `ask` have to come from the same call, or the redirect would be set on another
  // client.
  http.redirects.set({ routesMap: { 'https://api.bitbucket.org/*': `http://${server.host}:${server.port}` } });
  const connectionData = connectionTo(server, { provider: 'bitbucketCloud', domain: 'bitbucket.org' });
  await expect(ask('getPullRequestByNumber', { connectionData, prNumber: 7 })).rejects.toMatchObject({
    code: 'providerBadCredentials',
    message: expect.stringMatching(/email address.*scopes/),
  });
});

test('Bitbucket Server names the checks that forbid a merge', async () => {
  const vetoes = [{ summaryMessage: 'Not all builds are successful.', detailedMessage: 'Wait for “nightly”.' }];
  // The expected text has three lines from three fields: the error's message, then the summary and
  // the details of its veto.
  await using server = await answerWith(409, {}, { errors: [{ message: 'A check forbids it.', vetoes }] });
  const connectionData = connectionTo(server, { provider: 'bitbucketServer' });
  // The cast lets the fixture carry nothing but a number. If merging comes to read another field,
  // it gets undefined here, and the type checker won't say so.
  const merging = openProviders().ask('mergePR', { connectionData, pullRequest: { number: 7 } as PullRequest });
  await expect(merging).rejects.toMatchObject({
    code: 'providerMergePRIssue',
    message: 'A check forbids it.\nNot all builds are successful.\nWait for “nightly”.',
  });
});

test('GitLab says what a merge has to wait for only when it is asked', async () => {
  // Only PUT, the merge itself, is refused; any other method gets 200, so a question asked after
  // the refusal succeeds. “405 Method Not Allowed” explains nothing to a person, so the sentence
  // has to come from `draft_status`.
  await using server = await listen(
    createServer(({ method }, response) => {
      response.writeHead(method === 'PUT' ? 405 : 200);
      response.end('{ "message": "405 Method Not Allowed", "detailed_merge_status": "draft_status" }');
    }),
  );
  const connectionData = connectionTo(server, { provider: 'gitlabServer' });
  const merging = openProviders().ask('mergePR', { connectionData, pullRequest: { number: 7 } as PullRequest });
  await expect(merging).rejects.toMatchObject({ code: 'providerMergePRIssue', message: 'It is still a draft.' });
});

test.each(['githubServer', 'bitbucketServer'] as const)(
  'a merge at %s stays one, although the server fails right after it',
  async (provider) => {
    // GET fails with 503, and every other method succeeds, so the merge goes through while
    // whatever is read around it doesn't. If such a failure rejected the operation, people would
    // believe that nothing was merged and try again.
    await using server = await listen(
      createServer(({ method }, response) =>
        response.writeHead(method === 'GET' ? 503 : 200).end('{"state":"MERGED"}'),
      ),
    );
    const connectionData = connectionTo(server, { provider });
    const merging = openProviders().ask('mergePR', { connectionData, pullRequest: { number: 7 } as PullRequest });
    expect(await merging).toMatchObject({ state: 'merged' });
  },
);

test('a server that fails without a word is no riddle', async () => {
  // No reason phrase is given, so Node sends the standard one for 502, “Bad Gateway”, which the
  // message quotes. An HTML body with this status counts as a server in trouble, unlike the pages
  // with 200 and 403 further down.
  await using server = await listen(createServer((_, response) => response.writeHead(502).end('<h1>nginx</h1>')));
  expect(await askFor(connectionTo(server))).toMatchObject({
    message: 'GitHub Enterprise Server can’t answer now (502 Bad Gateway). Try again later.',
  });
});

test('a file is not missing because its server is busy', async () => {
  // Only the address of the file fails; a question about the repository would get 200. If
  // checkFileExists treated 503 like 404, it would go on to that question and return `exists:
  // false`.
  await using server = await listen(
    createServer(({ url = '' }, response) => response.writeHead(url.includes('contents') ? 503 : 200).end()),
  );
  const place = { repoOwner: 'shop', repoName: 'models', filePath: 'a.json' };
  const checking = openProviders().ask('checkRepositoryFileExists', { connectionData: connectionTo(server), ...place });
  await expect(checking).rejects.toThrow('503');
});

// The two providers refuse with different statuses and words. GitHub creates and updates files by
// the same request, so for a path that is taken it complains about the missing `sha` of the old
// file. Both refusals have to end in the same code, whatever the status.
test.each([
  ['githubServer', 422, 'Invalid request.\n\n"sha" wasn\'t supplied.'],
  ['gitlabServer', 400, 'A file with this name already exists'],
] as const)('a new file that %s has already is a conflict', async (provider, status, message) => {
  await using server = await answerWith(status, {}, { message });
  const saving = openProviders().ask('createCommitInRemoteRepository', {
    connectionData: connectionTo(server, { provider }),
    repoOwner: 'shop',
    repoName: 'models',
    branchName: 'main',
    filePath: 'a.json',
    fileTextContent: '{}',
    commitMessage: 'Orders',
    changeType: 'add',
  });
  await expect(saving).rejects.toMatchObject({ code: 'requestConflictError' });
});

test('a token that has expired is told from a wrong one', async () => {
  // A bare 401 is what the first table takes for bad credentials. Here the date stored in the
  // connection has passed, and that alone changes the code; it also comes back as expirationDate.
  await using server = await answerWith(401);
  expect(await askFor(connectionTo(server, { tokenExpirationDate: '2020-01-31' }))).toMatchObject({
    code: 'providerTokenExpired',
    expirationDate: '2020-01-31',
  });
});

const page = '<!doctype html><h1>Sign in to the network</h1>';

// The same status can mean different things, so the body decides. A 403 with GitHub's words about
// a secondary limit is a limit, with 60 seconds to wait as no header names any. An HTML page is a
// host issue with either status: at 200 it would otherwise pass for data, and at 403 for a missing
// right.
test.each([
  [
    'a route that was removed',
    410,
    'Functionality has been deprecated',
    'gitProviderDoesNotSupport',
    /no longer offers/,
  ],
  ['a token that its provider calls expired', 401, 'Token is expired.', 'providerTokenExpired', /has expired/],
  [
    'a limit that no header names',
    403,
    'You have exceeded a secondary rate limit.',
    'providerRateLimitError',
    /wait 60/,
  ],
  ['a page in place of data', 200, page, 'providerHostIssue', /web page has come from 127\.0\.0\.1/],
  ['a proxy that forbids it', 403, page, 'providerHostIssue', /web page has come from 127\.0\.0\.1/],
] as const)('%s gets a sentence that helps', async (_, status, said, code, message) => {
  // `page` goes out as it is, while the other texts are wrapped as JSON, since the difference
  // between HTML and JSON is what the last two rows are about.
  await using server = await listen(
    createServer((_request, response) =>
      response.writeHead(status).end(said === page ? page : JSON.stringify({ error: { message: said } })),
    ),
  );
  expect(await askFor(connectionTo(server))).toMatchObject({ code, message: expect.stringMatching(message) });
});

test('a list that isn’t there is no wrong address of a repository', async () => {
  await using server = await answerWith(404, {}, { message: 'Project SHOP does not exist.' });
  // Destructuring removes the key altogether. With a current repository, a 404 is explained by its
  // name, as in the first table; without one there is no name to blame, and the server's own words
  // are shown.
  const { currentRepo: _, ...connectionData } = connectionTo(server, { provider: 'bitbucketServer' });
  const listing = openProviders().ask('getRepositories', { connectionData, groupId: 'SHOP' });
  await expect(listing).rejects.toThrow(/^Bitbucket Data Center error: Project SHOP does not exist\.$/);
});

test('a connection that breaks is no host that nobody knows', async () => {
  // The socket is closed before any answer, so there is no status to explain, only a network
  // error.
  await using server = await listen(createServer((request) => void request.socket.destroy()));
  expect(await askFor(connectionTo(server))).toMatchObject({ message: expect.stringContaining('can’t be reached') });
  // This text can't be a host name, so the fault lies in the address and not in the network,
  // although the server above is still running.
  expect(await askFor(connectionTo(server, { domain: 'not a host!' }))).toMatchObject({ code: 'providerHostIssue' });
});

test('whoever is offline has a connection that works; only one that is being typed may name a wrong host', async () => {
  const offline = { id: 'own', connectWith: 'token', accessToken: 'secret' } as const;
  // Names under `.invalid` are reserved and never resolve, so the lookup fails with or without a
  // network.
  const own = { ...offline, provider: 'gitlabServer', domain: 'git.invalid' } as const;
  const { ask, connect, http } = openProviders();
  // Keeps the test from reaching the real service, and makes its address fail like the one above.
  http.redirects.set({ routesMap: { 'https://api.github.com/*': 'https://api.github.invalid' } });
  const unreachable = { code: 'remoteUnreachable', message: expect.stringContaining('Check your connection') };

  // The same failed lookup is judged by the situation. A connection in use gets remoteUnreachable,
  // and so does github.com when connecting, as nobody typed that address. Only `connect` with a
  // server's own domain may suspect the host.
  await expect(ask('getPullRequestByNumber', { connectionData: own, prNumber: 7 })).rejects.toMatchObject(unreachable);
  await expect(connect({ ...offline, provider: 'github', domain: 'github.com' })).rejects.toMatchObject(unreachable);
  await expect(connect(own)).rejects.toMatchObject({ code: 'providerHostIssue' });
});

test('a company’s own certificate authority is trusted once the connection names it', async () => {
  // One certificate plays both parts: the server presents it, and the file names it as the
  // authority. It is made out to localhost, so the address has to use that name rather than
  // server.host.
  const { cert, key } = createCertificate('localhost');
  const sslCustomCaPath = join(home, 'authority.pem');
  writeFileSync(sslCustomCaPath, cert);
  await using server = await listen(
    createSecureServer({ cert, key }, (_, response) => response.writeHead(403).end('{}')),
  );
  const domain = `https://localhost:${server.port}`;
  const withAuthority = { domain, useCustomCa: true, sslCustomCaPath };

  expect(await askFor(connectionTo(server, { domain }))).toMatchObject({
    code: 'sslCertificateValidationFailed',
    message: expect.stringContaining('provide a Certificate Authority file'),
  });
  // A permissions error is the success here: the 403 can only be read once the TLS handshake has
  // been accepted.
  expect(await askFor(connectionTo(server, withAuthority))).toMatchObject({ code: 'providerPermissionsError' });
  // A file that can't be found must not hide the cause. The code stays the same as without an
  // authority, but the advice now points to the file.
  expect(await askFor(connectionTo(server, { ...withAuthority, sslCustomCaPath: 'missing.pem' }))).toMatchObject({
    code: 'sslCertificateValidationFailed',
    message: expect.stringContaining('check the provided Certificate Authority file'),
  });
});

test('a server that has no https is told from a broken connection', async () => {
  // The client begins a TLS handshake with a server that speaks plain HTTP, so the status 200 is
  // never received.
  await using server = await answerWith(200);
  expect(await askFor(connectionTo(server, { domain: `https://${server.host}:${server.port}` }))).toMatchObject({
    code: 'providerHostIssue',
    message: expect.stringContaining('“http://”'),
  });
});

test('a server that only answers by https is told from a wrong token', async () => {
  const { cert, key } = createCertificate('localhost');
  const sslCustomCaPath = join(home, 'redirected.pem');
  writeFileSync(sslCustomCaPath, cert);
  // Tells by its status whether the token came along: 200 with an authorization header, 401
  // without.
  await using secure = await listen(
    createSecureServer({ cert, key }, ({ headers }, response) =>
      response.writeHead(headers.authorization ? 200 : 401).end('{}'),
    ),
  );
  await using server = await answerWith(301, { location: `https://localhost:${secure.port}/` });
  const domain = `http://localhost:${server.port}`;

  expect(await askFor(connectionTo(server, { domain, useCustomCa: true, sslCustomCaPath }))).toMatchObject({
    code: 'providerHostIssue',
    message: expect.stringContaining('“https://”'),
  });
});

test.each([
  ['a token that GitLab no longer knows', 401, 'providerBadCredentials'],
  ['a right that is missing at GitLab', 200, 'providerNotEnoughPermissions'],
])('%s is told when somebody approves', async (_, status, code) => {
  // The approval gets 401 in both rows, so that status alone doesn't show what is wrong. The
  // answer for `/user` settles it: 401 means that the token is refused everywhere, 200 that it
  // works and only the right is missing.
  await using server = await listen(
    createServer(({ url = '' }, response) => response.writeHead(url.endsWith('/user') ? status : 401).end('{}')),
  );
  const connectionData = connectionTo(server, { provider: 'gitlabServer' });
  const pullRequest = { number: 7 } as PullRequest;
  const approving = openProviders().ask('createPRReview', { connectionData, pullRequest, event: 'approve', body: '' });
  await expect(approving).rejects.toMatchObject({ code });
});

test.each(['githubServer', 'gitlabServer', 'bitbucketServer'] as const)(
  'no other host gets the token of %s',
  async (provider) => {
    const credentials: unknown[] = [];
    await using other = await listen(
      createServer(({ headers }, response) => {
        credentials.push(headers.authorization);
        response.end('{}');
      }),
    );
    const elsewhere = `http://${other.host}:${other.port}/`;
    // The token could leave in two ways: by following this redirect, or by opening a link to the
    // other host. Both are tried.
    await using server = await answerWith(302, { location: elsewhere });
    const connectionData = connectionTo(server, { provider });

    await askFor(connectionData);
    await openProviders()
      .ask('getRepositoryFileFromUrl', { connectionData, url: elsewhere })
      .catch(() => {});
    // The set has to hold undefined and nothing else. An empty set would fail too, so this also
    // proves that the other host was really asked.
    expect(new Set(credentials)).toEqual(new Set([undefined]));
  },
);

test('an account takes no link away that everybody can read', async () => {
  const asked: (string | undefined)[] = [];
  await using server = await listen(
    createServer(({ url = '', headers }, response) => {
      const isFile = url === '/shop/models/raw/feature/orders/shop.json';
      // Notes 'API' for other requests, and for the plain file the header it came with, so
      // undefined means that it was fetched without the token.
      asked.push(isFile ? headers.authorization : 'API');
      if (url.includes('/blob/')) response.end('<html>');
      else response.writeHead(isFile ? 200 : 404).end('{"name":"shop"}');
    }),
  );
  const connectionData = connectionTo(server);
  // The branch is `feature/orders`, but findLinkedFile ends a branch at the first slash and finds
  // `orders/shop.json` on `feature`. The API answers that with 404, and only the plain link can
  // still deliver the file.
  const read = (way: string) =>
    openProviders().ask('getRepositoryFileFromUrl', {
      connectionData,
      url: `http://${server.host}:${server.port}/shop/models/${way}/feature/orders/shop.json`,
    });
  expect(await read('raw')).toEqual({ fileTextContent: '{"name":"shop"}' });
  expect(asked.at(-1)).toBeUndefined();
  // The blob address returns HTML with status 200, which must not be taken for the file. What is
  // reported is the 404 of the API.
  await expect(read('blob')).rejects.toMatchObject({ code: 'providerHostIssue', status: 404 });
});

test('a window hears what it has to say, and finds the connection marked until its provider takes it again', async () => {
  await using limited = await answerWith(429, { 'retry-after': '30' });
  // Read anew for each request, so the assignment further down changes what the running server
  // answers.
  let status = 401;
  await using refusing = await listen(createServer((_, response) => response.writeHead(status).end('{"login":"ann"}')));
  const window = connectWindow();
  const ask = (connectionData: ConnectionData) =>
    window.request('providers:getOpenPullRequestCounts', { connectionData }).catch((error: Error) => error);
  const connection = connectionTo(refusing);
  await window.request('providers:saveConnection', { connection });

  // The code and the seconds have to survive the way through the message port, not just the
  // message.
  expect(await ask(connectionTo(limited))).toMatchObject({ code: 'providerRateLimitError', retryAfter: 30 });
  // Same id, other token. Neither this refusal nor the limit above may mark the saved connection,
  // which is why it is still equal to what was saved.
  await ask({ ...connection, accessToken: 'another that a form tries' });
  expect(await window.request('providers:getConnections')).toEqual([connection]);
  await ask(connection);
  const [marked] = await window.request('providers:getConnections');
  expect(marked).toEqual({ ...connection, error: true });

  // From here on the provider accepts the token. The check has to set the mark to false, and it
  // does so on the connection that was read back with its mark.
  status = 200;
  await window.request('providers:checkProviderConnection', { connection: marked! });
  expect(await window.request('providers:getConnections')).toEqual([{ ...connection, error: false }]);
});

/**
 * Joins two peers by a pair of ports: one serves the handlers, the other is returned and plays the
 * window. The settings live in the temporary home. As a constant below its use, it is ready in
 * time because test bodies run after the whole module has been evaluated.
 */
const connectWindow = () => {
  const settings = openSettings(join(home, 'settings'));
  const loadHttp = async () => createHttpClient({ settings, windows: { find: () => undefined } });
  const [own, port] = createLocalPorts();
  createPeer(own, createHandlers({ settings, loadHttp }));
  return createPeer(port);
};
