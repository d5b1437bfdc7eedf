/*
 * Checks the rules behind the connection form without rendering it: what blocks connecting, which
 * status is shown, and where a token link leads. Most cases spread small changes over the two
 * sample connections, so each names just what matters to it. Expected messages are compared with
 * the displayed texts, so rewording those can break a test.
 */
import { expect, test } from 'vitest';
import { gitProviderIds, type GitProviderConnection } from '../../common/git/providers.ts';
import {
  changeConnection,
  createConnection,
  describeConnection,
  findConnectObstacle,
  findTokenLink,
  resolveTokenLink,
} from './connectionForm.ts';
import { providerForms } from './providerForms.ts';

/**
 * Rows that keep the id `own` don't clash with the saved accounts, because an account is never
 * compared with itself. The port and the path are there for the link test.
 */
const github: GitProviderConnection = {
  id: 'own',
  provider: 'githubServer',
  domain: 'https://git.example:8443/base',
  connectWith: 'token',
  accessToken: 'ghp_1',
};
const azure = { ...github, provider: 'azureDevOps', domain: 'dev.azure.com' } as const;

// Rows with several gaps fix the order of the messages: host, token, authority file, organization.
test.each([
  ['is ready', {}, undefined],
  ['has no server', { domain: ' ', accessToken: '' }, 'Host domain name cannot be empty'],
  ['has a server that is none', { domain: 'https://' }, /^Host resolving error/],
  ['has a blank token', { accessToken: '  ' }, 'Personal access token cannot be empty'],
  ['has no token, file or organization', { ...azure, accessToken: '', useCustomCa: true }, /^Personal access token/],
  ['has no file and no organization', { ...azure, useCustomCa: true }, /^Please select/],
  ['has no organization', azure, 'Organization name cannot be empty'],
  ['has no file for its authority', { useCustomCa: true }, 'Please select Certificate Authority file'],
  ['is the second one to its server', { id: 'new', domain: 'GIT.example:8443' }, /already exist$/],
  ['is for a second organization', { ...azure, id: 'new', organizationName: 'globex' }, undefined],
  ['is the second one to its organization', { ...azure, id: 'new', organizationName: 'Acme' }, /already exist$/],
])('a connection that %s', (_, changes, obstacle) => {
  // `Acme` clashes with the saved `acme`, so case doesn't tell organizations apart, whereas
  // `globex` is free.
  const found = findConnectObstacle({ ...github, ...changes }, [github, { ...azure, organizationName: 'acme' }]);
  if (obstacle === undefined) expect(found).toBeUndefined();
  else expect(found).toMatch(obstacle);
});

test('every provider has a form, which says what is missing', () => {
  for (const provider of gitProviderIds) {
    for (const { connectWith, inputs } of providerForms[provider]) {
      // The explicit domain spares providers without a cloud host the message about an empty one,
      // which would hide what their form lacks.
      const connection = { ...createConnection(provider, 'git.example'), connectWith };
      expect(findConnectObstacle(connection, []) === undefined).toBe(inputs.length === 0);
    }
  }
});

test('a token is made on the person’s own server, and a link that isn’t complete leads nowhere', () => {
  expect(resolveTokenLink('settings/tokens', github)).toBe('https://git.example:8443/base/settings/tokens');
  // The user name in the address is dropped, and the scheme stays `http`.
  expect(resolveTokenLink('settings/tokens', { domain: 'http://ann@git.example' })).toBe(
    'http://git.example/settings/tokens',
  );
  // `address` is present but `undefined`, which `toEqual` treats like a missing property.
  expect(findTokenLink({ ...azure, accessToken: '' }, undefined)).toEqual({
    kind: 'generate',
    tooltip: 'Enter the organization name first',
  });
});

const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();

// Warnings start seven days before the end, so 40 days give none and 2 days do. A refusal outranks
// a coming end.
test.each([
  ['lasts', { tokenExpirationDate: inDays(40) }, undefined, undefined],
  ['soon ends', { tokenExpirationDate: inDays(2) }, 'providerTokenAlmostExpired', 'refresh'],
  ['has ended', { tokenExpirationDate: inDays(-1) }, 'providerTokenExpired', 'refresh'],
  ['was refused', { tokenExpirationDate: inDays(2), error: true }, 'providerBadCredentials', 'generate'],
])('a token that %s', (_, changes, code, link) => {
  const connection = { ...github, ...changes };
  // The warning about a coming end needs a connection equal to its stored one, hence the same
  // object twice.
  const status = describeConnection({ connection, stored: connection });
  expect([status?.code, findTokenLink(connection, status)?.kind]).toEqual([code, link]);
});

test('an app password gives way to an API token', () => {
  const old = { ...github, provider: 'bitbucketCloud', connectWith: 'usernamePassword', error: true } as const;
  // The message follows the old `connectWith`, which stays until something is changed.
  const status = describeConnection({ connection: old, stored: old });
  expect(status?.message).toMatch(/no longer takes app passwords/);
  expect(findTokenLink(old, status)?.address).toContain('api-tokens');
  expect(changeConnection(old, { accessToken: 'ATATT1' })).toMatchObject({ connectWith: 'token' });
});

test('what was said of a token doesn’t concern the next one', () => {
  const refused = { ...github, error: true, tokenExpirationDate: inDays(-1) };
  // Another authority clears the refusal but keeps the token's end, so it still counts as expired.
  // A new token drops both.
  expect(describeConnection({ connection: changeConnection(refused, { useCustomCa: true }) })).toBeDefined();
  expect(describeConnection({ connection: changeConnection(refused, { accessToken: 'ghp_2' }) })).toBeUndefined();
});
