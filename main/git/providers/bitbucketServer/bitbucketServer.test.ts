/*
 * Tests the Bitbucket Server provider from the outside. Signing in runs against a small HTTP
 * server on this machine, whereas the operations are played with prepared exchanges: each test
 * lists the requests with their answers, names an operation with its request, and compares the
 * outcome. Parsing links needs no server and is called directly.
 */
import { createServer } from 'node:http';
import { expect, test } from 'vitest';
import type { GitProviderConnection } from '../../../../common/git/providers.ts';
import { bitbucketServer, bitbucketServerStage as stage } from '../../../../testing/providers/bitbucketServer.ts';
import { openProviders } from '../../../../testing/providers/openProviders.ts';
import { playProvider } from '../../../../testing/providers/playProvider.ts';
import { listen } from '../../../../testing/servers/listen.ts';
import { pullRequest, repository } from './routes.ts';
import { findLinkedFile } from './links.ts';

/**
 * Shared by the requests below, which add their own members to it.
 */
const place = { repoOwner: 'shop', repoName: 'models' };

// Each row has the text that the server answers when asked for the current user, and a part of the
// expected result. The user "1" has no record on this server, and the connection still succeeds
// without a display name. A web page instead of a name points to the host and not to the
// credentials.
test.each([
  ['ann@shop b', { username: 'ann@shop b', displayName: 'Ann' }],
  ['1', { username: '1' }],
  ['', { code: 'providerBadCredentials' }],
  ['<html>Sign in to the network</html>', { code: 'providerHostIssue' }],
])('whoever the server calls %j', async (name, outcome) => {
  // The keys contain "/base", so the path of the configured domain must be kept in requests. In
  // the second one the "@" of "ann@shop b" has become "_", while the space stays and is only
  // escaped.
  const answers: Readonly<Record<string, string>> = {
    '/base/plugins/servlet/applinks/whoami': name,
    '/base/rest/api/latest/users/ann_shop%20b': '{ "displayName": "Ann" }',
  };
  // `await using` disposes of the server when the test ends, even if an expectation fails.
  await using server = await listen(
    createServer(({ url = '' }, response) => response.writeHead(url in answers ? 200 : 404).end(answers[url])),
  );
  const connection: GitProviderConnection = {
    id: 'own',
    provider: 'bitbucketServer',
    domain: `http://127.0.0.1:${server.port}/base`,
    connectWith: 'token',
  };
  // Turning a rejection into a value lets the same expectation check both successful rows and
  // error codes.
  const connected = await openProviders()
    .connect(connection)
    .catch((error: Error) => error);
  expect(connected).toMatchObject(outcome);
});

test('an empty repository has no branches, and is no failure', async () => {
  // Neither route for the default branch names one: the first answers with 404, the second with
  // 204 and thus without a body.
  const { outcome } = await playProvider({
    stage,
    exchanges: [
      bitbucketServer(`GET ${repository}/branches`, { answer: { values: [], isLastPage: true } }),
      bitbucketServer(`GET ${repository}/default-branch`, { status: 404 }),
      bitbucketServer(`GET ${repository}/branches/default`, { status: 204 }),
    ],
    operation: 'getRepositoryBranches',
    request: place,
  });
  expect(outcome).toMatchObject({ list: [] });
});

test('a repository without a default branch shows the branch that was changed last', async () => {
  // Both requests for the directory share these parameters. The second one only adds `at` with the
  // branch that was found in between.
  const query = { start: 0, limit: 1000, blame: true, noContent: true };
  const { outcome, asked, expected } = await playProvider({
    stage,
    exchanges: [
      bitbucketServer(`GET ${repository}/browse`, {
        query,
        status: 404,
        raw: { errors: [{ message: 'No default branch is defined' }] },
      }),
      bitbucketServer(`GET ${repository}/branches`, {
        query: { orderBy: 'MODIFICATION', limit: 1 },
        answer: { values: [{ displayId: 'next' }] },
      }),
      bitbucketServer(`GET ${repository}/browse`, {
        query: { ...query, at: 'next' },
        answer: { children: { values: [{ path: { components: ['a.json'] }, type: 'FILE' }] } },
      }),
    ],
    operation: 'getRepositoryDirectoryEntries',
    request: { ...place, directoryPath: '' },
  });
  // The outcome alone wouldn't show how the branch was chosen, so the requests are compared as
  // well.
  expect(asked).toEqual(expected);
  expect(outcome).toMatchObject({ list: [{ entryPath: 'a.json' }] });
});

// Each row has a status, the body of the answer and the expected error. The status alone doesn't
// decide: 403 occurs twice with different results, and 401 leads to a permissions error because of
// the exception's name. The last row expects the server's own message to be kept.
test.each([
  [403, 'XSRF check failed', { message: expect.stringContaining('XSRF validation') }],
  [401, { errors: [{ exceptionName: 'com.acme.AuthorisationException' }] }, { code: 'providerPermissionsError' }],
  [403, { message: 'Basic Authentication has been disabled on this instance.' }, { code: 'basicAuthIsDisabled' }],
  [
    400,
    { errors: [{ message: 'No such commit' }] },
    { code: 'createBranchValidationError', message: 'No such commit' },
  ],
])('a branch refused with %i and %j', async (status, raw, error) => {
  const { outcome } = await playProvider({
    stage,
    exchanges: [bitbucketServer(`POST ${repository}/branches`, { status, raw })],
    operation: 'createBranchInRemoteRepository',
    request: { ...place, branchName: 'next', parentCommitSHA: 'c1' },
  });
  expect(outcome).toMatchObject(error);
});

test('a story tells pushes, replies and changed reviewers', async () => {
  const ann = { name: 'ann' };
  const bob = { name: 'bob' };
  // Page 2 with 9 events per page has to start at 9, as one page of 9 comes before it.
  const { outcome } = await playProvider({
    stage,
    exchanges: [
      bitbucketServer(`GET ${pullRequest}/activities`, {
        query: { limit: 9, start: 9 },
        answer: {
          isLastPage: false,
          nextPageStart: 18,
          values: [
            { id: 4, action: 'RESCOPED', user: ann, added: { commits: [{ id: 'c1', message: 'Orders' }] } },
            { id: 3, action: 'COMMENTED', comment: { id: 1, text: 'Why?', comments: [{ id: 2, text: 'So' }] } },
            { id: 2, action: 'UPDATED', user: ann, addedReviewers: [bob], removedReviewers: [] },
            { id: 1, action: 'UPDATED', user: ann, addedReviewers: [], removedReviewers: [] },
          ],
        },
      }),
    ],
    operation: 'getReviewEvents',
    request: { prNumber: 7, reviewEventsPage: 2, elementsPerPage: 9 },
  });
  // Four activities lead to four events, but not one to one: the reply becomes an event of its
  // own, and the update without changed reviewers gives none. `toMatchObject` also compares the
  // length of arrays, so an additional event would fail.
  expect(outcome).toMatchObject({
    hasMoreReviewEvents: true,
    reviewEvents: [
      { event: 'rescoped', commits: [{ sha: 'c1' }] },
      { event: 'commented', message: 'Why?' },
      { event: 'commented', message: 'So' },
      { event: 'updated', addedReviewerEvents: [{ reviewer: { username: 'bob' } }] },
    ],
  });
});

// The first link has escapes in both the file's path and the branch, and they must be resolved.
// The second one belongs to a user, whose name becomes the project key "~ann", and it names no
// branch.
test.each([
  [
    '/projects/SHOP/repos/models/browse/crm/%C3%A4.json?at=refs%2Fheads%2Fnext',
    ['SHOP', 'crm/ä.json', 'refs/heads/next'],
  ],
  ['/users/ann/repos/models/raw/a.json', ['~ann', 'a.json', undefined]],
])('the link %s leads to a file', (path, [repoOwner, filePath, branchName]) => {
  const file = findLinkedFile(`https://git.example/base${path}`, { domain: 'git.example/base' });
  // `toEqual` ignores undefined members, so it doesn't matter whether `branchName` is undefined or
  // absent.
  expect(file).toEqual({ repoOwner, repoName: 'models', filePath, branchName });
});
