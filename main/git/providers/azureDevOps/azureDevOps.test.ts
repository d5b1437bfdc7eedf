/*
 * Checks how the Azure DevOps client signs in, tells failures apart, and converts reviews and
 * organizations. The first two tests send HTTP requests to a local server, to which leadTo
 * redirects the hosts of the service and of the sign-in. The other two play a list of expected
 * exchanges through playProvider and look at the outcome of one operation.
 */
import { createServer } from 'node:http';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import type { GitProviderConnection } from '../../../../common/git/providers.ts';
import { azureDevOps, azureDevOpsStage as stage } from '../../../../testing/providers/azureDevOps.ts';
import { openProviders } from '../../../../testing/providers/openProviders.ts';
import { playProvider } from '../../../../testing/providers/playProvider.ts';
import { listen } from '../../../../testing/servers/listen.ts';
import { hosts, nobody, nobodyAnywhere } from './constants.ts';
import { pullRequest } from './routes.ts';

const connection: GitProviderConnection = {
  id: 'own',
  provider: 'azureDevOps',
  domain: 'dev.azure.com',
  connectWith: 'token',
  accessToken: 'secret',
  organizationName: 'acme',
};

const signIn = 'https://login.microsoftonline.com';
/**
 * One local server takes the place of all these hosts, so a test tells requests apart by their
 * path alone.
 */
const leadTo = (port: number) => ({
  routesMap: Object.fromEntries(
    [signIn, ...Object.values(hosts)].map((host) => [`${host}/*`, `http://127.0.0.1:${port}`]),
  ),
});

/**
 * The answer of ConnectionData in the form that findMember reads, with the name of the account
 * wrapped in `$value`.
 */
const member = (id: string, name = '') => ({ authenticatedUser: { id, properties: { Account: { $value: name } } } });

// Each row gives the end of the title, the answer for the profile, the answer for everything else,
// and what the user or the error must contain. As the connection uses a token, the profile isn't
// asked for and findMember decides.
test.each([
  ['has no profile', undefined, member('12', 'bob'), { username: 'bob', userId: '12' }],
  ['isn’t taken', undefined, member(nobody, 'anonymous'), { code: 'providerBadCredentials' }],
  ['names no organization', undefined, member(nobodyAnywhere), { code: 'undefinedProviderOrganization' }],
  [
    'was never used there',
    undefined,
    { message: 'TF401444: Please sign in' },
    { code: 'undefinedProviderOrganization' },
  ],
  ['meets a sign-in page', undefined, '<html>', { code: 'providerHostIssue' }],
])('a token that %s', async (_, profile, inOrganization, outcome) => {
  await using server = await listen(
    createServer(({ url }, response) => {
      const answer = url === '/_apis/profile/profiles/me' ? profile : inOrganization;
      // Refusals get status 401. The other answers come with 200, even the placeholder users and
      // the page, so the client has to recognize these by their content.
      const isRefusal = !answer || JSON.stringify(answer).includes('TF401444');
      response.writeHead(isRefusal ? 401 : 200).end(typeof answer === 'string' ? answer : JSON.stringify(answer ?? {}));
    }),
  );
  const { http, connect } = openProviders();
  http.redirects.set(leadTo(server.port));
  // An error is turned into a value, so that one matcher serves both the users and the error
  // codes.
  expect(await connect(connection).catch((error: Error) => error)).toMatchObject(outcome);
});

test('a sign-in that has ended is done again, once', async () => {
  const grants: (string | null)[] = [];
  await using server = await listen(
    createServer(async (request, response) => {
      // Requests for data are refused even with the new token, so the connection ends up with an
      // error although the sign-in succeeded.
      if (!request.url?.endsWith('/token')) return void response.writeHead(401).end();
      const grant = new URLSearchParams(await text(request)).get('grant_type');
      grants.push(grant);
      if (grant === 'refresh_token') return void response.writeHead(400).end('{ "error": "invalid_grant" }');
      expect(request.headers.origin).toBe('http://localhost');
      response.end('{ "access_token": "new", "expires_in": 3600 }');
    }),
  );
  // The second argument plays the browser: it goes straight back to the redirect address with a
  // code, and with the state it was given.
  const { http, ask, connections } = openProviders({ gitProviderClientIds: { azureDevOps: 'app' } }, (address) => {
    const { redirect_uri: back = '', state = '' } = Object.fromEntries(new URL(address).searchParams);
    void fetch(`${back}?${new URLSearchParams({ code: 'real', state })}`);
  });
  http.redirects.set(leadTo(server.port));
  const expired = { ...connection, connectWith: 'oAuth', refreshToken: 'old', accessTokenExpiration: 1 } as const;
  await connections.save(expired);

  // The counts can't be read in this test, so their failure is ignored. Only the grants and the
  // saved connection matter.
  const count = () => ask('getOpenPullRequestCounts', { connectionData: expired }).catch(() => {});
  await count();
  expect(connections.getAll()).toMatchObject([{ accessToken: 'new', error: true }]);
  // Restores the old tokens, but with the error set. The next count tries a refresh and opens no
  // second sign-in when that fails, so there is one 'authorization_code' among the three grants.
  await connections.save({ ...expired, error: true });
  await count();
  expect(grants).toEqual(['refresh_token', 'authorization_code', 'refresh_token']);
});

test('a story is told from its end, with the commits of each push', async () => {
  // People are referred to by their key in `identities`: the text '2' in a property means bob. The
  // names of properties get a prefix, so ThreadType becomes CodeReviewThreadType.
  const system = (id: number, type: string, words: Readonly<Record<string, string>>) => ({
    id,
    comments: [{ commentType: 'system' as const }],
    identities: { '1': { id: '11', uniqueName: 'ann' }, '2': { id: '12', uniqueName: 'bob' } },
    properties: Object.fromEntries(
      Object.entries({ ThreadType: type, ...words }).map(([name, $value]) => [`CodeReview${name}`, { $value }]),
    ),
  });
  const { outcome, asked, expected } = await playProvider({
    stage,
    exchanges: [
      azureDevOps(`GET ${pullRequest}/threads`, {
        answer: {
          value: [
            system(1, 'RefUpdate', { RefNewCommits: 'c1;gone;' }),
            system(2, 'ReviewersUpdate', {
              ReviewersUpdatedByIdentity: '1',
              ReviewersUpdatedNumAdded: '1',
              ReviewersUpdatedAddedIdentity: '2',
            }),
            system(3, 'RefUpdate', { RefNewCommits: 'c2' }),
            system(4, 'VoteUpdate', { VotedByIdentity: '2', VoteResult: '-5' }),
            system(5, 'StatusUpdate', { StatusUpdatedByIdentity: '1', Status: 'Completed' }),
            system(6, 'MergeAttempt', {}),
          ],
        },
      }),
      azureDevOps(`GET ${pullRequest}/commits`, {
        headers: { 'x-ms-continuationtoken': 'more' },
        answer: { value: [{ commitId: 'c2' }] },
      }),
      azureDevOps(`GET ${pullRequest}/commits`, {
        query: { continuationToken: 'more' },
        answer: { value: [{ commitId: 'c1' }] },
      }),
    ],
    operation: 'getReviewEvents',
    request: { prNumber: 7, reviewEventsPage: 1, elementsPerPage: 20 },
  });
  expect(asked).toEqual(expected);
  // The last thread comes first. Six threads give five events, as the merge attempt isn't told.
  // The commit "gone" is on neither page of commits, and is missing from its push.
  expect(outcome).toMatchObject({
    reviewEvents: [
      { event: 'merged', author: { username: 'ann' } },
      { event: 'reviewed', state: 'waitingForAuthor', author: { username: 'bob' } },
      { event: 'rescoped', commits: [{ sha: 'c2' }] },
      { event: 'updated', addedReviewerEvents: [{ reviewer: { username: 'bob' } }], removedReviewerEvents: [] },
      { event: 'rescoped', commits: [{ sha: 'c1' }] },
    ],
  });
});

test.each(['token', 'oAuth'] as const)(
  'the organization of a person who may not list any is listed (%s)',
  async (connectWith) => {
    const listOrganizations = async (response: { readonly status: number } | { readonly answer: object }) => {
      const accounts = azureDevOps('GET /_apis/accounts', { query: { memberId: '11' }, ...response });
      const { outcome } = await playProvider({
        stage: { ...stage, connection: { ...stage.connection, connectWith } },
        exchanges: [accounts],
        operation: 'getOrganizations',
        request: {},
      });
      return outcome;
    };
    const toList = (...names: readonly string[]) => ({
      list: names.map((name) => ({ id: name, name })),
      paginationData: {},
    });

    // If the list is refused, a single organization is still offered.
    expect(await listOrganizations({ status: 401 })).toEqual(toList('acme'));
    // If the list can be read, it is taken as it is: "acme" isn't added beside "Acme".
    expect(await listOrganizations({ answer: { value: [{ accountName: 'Acme' }, { accountName: 'Shop' }] } })).toEqual(
      toList('Acme', 'Shop'),
    );
  },
);
