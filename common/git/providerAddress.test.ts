/*
 * Feeds clone addresses through parseRemoteAddress and checks what is derived from the result: the
 * matching connection, the repository as its provider names it, and its page in the browser. The
 * connection chosen in the first table supplies the provider and domain for the two steps after
 * it. Further tables cover hosts without a connection, the choice between accounts of different
 * organizations, and the base path of a Bitbucket server.
 */
import { expect, test } from 'vitest';
import {
  findBitbucketPath,
  findCloudProvider,
  findRemoteConnection,
  toProviderRepository,
  toRepositoryPage,
} from './providerAddress.ts';
import type { GitProviderConnection, GitProviderId } from './providers.ts';
import { parseRemoteAddress } from './remoteAddress.ts';

/**
 * The domains differ in form on purpose: bare host, full address with port and closing slash, host
 * with path. The Azure DevOps entry names no organization, so it matches a remote of any.
 */
const connections: readonly { readonly provider: GitProviderId; readonly domain: string }[] = [
  { provider: 'github', domain: 'github.com' },
  { provider: 'gitlabServer', domain: 'https://git.shop.example:8443/lab/' },
  { provider: 'bitbucketServer', domain: 'code.shop.example/ctx' },
  { provider: 'azureDevOps', domain: 'dev.azure.com' },
];

// For ssh remotes ports are dropped on both sides, so port 7999 or none still finds its server,
// and the page takes port 8443 from the connection. In the last row, DefaultCollection and _git
// are filtered out, which leaves no project, so the repository name "models" stands in for it.
test.each([
  ['https://github.com/shop/models.git', 'github', { owner: 'shop', name: 'models' }, 'github.com/shop/models'],
  [
    'ssh://git@ssh.github.com:443/shop/models.git',
    'github',
    { owner: 'shop', name: 'models' },
    'github.com/shop/models',
  ],
  [
    'https://git.shop.example:8443/lab/crm/eu/models',
    'gitlabServer',
    { owner: 'crm/eu', name: 'models' },
    'git.shop.example:8443/lab/crm/eu/models',
  ],
  [
    'git@git.shop.example:crm/eu/models.git',
    'gitlabServer',
    { owner: 'crm/eu', name: 'models' },
    'git.shop.example:8443/lab/crm/eu/models',
  ],
  [
    'https://code.shop.example/ctx/scm/~ann/models.git',
    'bitbucketServer',
    { owner: '~ann', name: 'models' },
    'code.shop.example/ctx/users/ann/repos/models',
  ],
  [
    'ssh://git@code.shop.example:7999/CRM/models.git',
    'bitbucketServer',
    { owner: 'CRM', name: 'models' },
    'code.shop.example/ctx/projects/CRM/repos/models',
  ],
  [
    'https://acme@dev.azure.com/acme/Our%20Shop/_git/models',
    'azureDevOps',
    { organizationName: 'acme', owner: 'Our Shop', name: 'models' },
    'dev.azure.com/acme/Our%20Shop/_git/models',
  ],
  [
    'git@ssh.dev.azure.com:v3/acme/shop/models',
    'azureDevOps',
    { organizationName: 'acme', owner: 'shop', name: 'models' },
    'dev.azure.com/acme/shop/_git/models',
  ],
  [
    'https://acme.visualstudio.com/DefaultCollection/_git/models',
    'azureDevOps',
    { organizationName: 'acme', owner: 'models', name: 'models' },
    'dev.azure.com/acme/models/_git/models',
  ],
])('%s belongs to %s', (address, provider, repository, page) => {
  const remote = parseRemoteAddress(address)!;
  const connection = findRemoteConnection(remote, connections)!;
  expect(connection.provider).toBe(provider);
  expect(toProviderRepository(remote, connection)).toEqual(repository);
  // Starts from the expected repository, not the computed one. The space in "Our Shop" has to be
  // escaped again, while the slash in "crm/eu" still separates steps.
  expect(toRepositoryPage(repository, connection)).toBe(`https://${page}`);
});

// Hosts are compared whole, so one that merely begins with gitlab.com belongs to no cloud.
test.each([
  ['git@gitlab.com:shop/models.git', 'gitlab'],
  ['https://gitlab.com.evil.example/shop/models.git', undefined],
])('%s lies in the cloud of %s', (address, provider) => {
  expect(findRemoteConnection(parseRemoteAddress(address)!, connections)).toBeUndefined();
  expect(findCloudProvider(parseRemoteAddress(address)!)).toBe(provider);
});

const globex = 'https://dev.azure.com/globex/shop/_git/models';
type Account = Pick<GitProviderConnection, 'domain' | 'organizationName' | 'connectWith'>;
const acme: Account = { domain: 'dev.azure.com', organizationName: 'acme', connectWith: 'token' };
// The number is the expected index, -1 for none. The acme token comes first in each list, so 1
// proves that it was passed over. "Globex" matches "globex" because case is ignored.
test.each<[string, string, readonly Account[], number]>([
  ['its own', globex, [acme, { ...acme, organizationName: 'Globex' }], 1],
  ['no token of another', globex, [acme], -1],
  ['a sign-in, which is good for all', globex, [acme, { ...acme, connectWith: 'oAuth' }], 1],
  ['one that names none', globex, [acme, { ...acme, organizationName: '' }], 1],
  ['any, if it isn’t known', 'https://dev.azure.com/', [acme], 0],
])('an organization has %s', (_, address, accounts, position) => {
  const found = findRemoteConnection(parseRemoteAddress(address)!, accounts);
  expect(accounts.findIndex((account) => account === found)).toBe(position);
});

test('the address of a clone tells where a Bitbucket server is', () => {
  const find = (address: string) => findBitbucketPath(parseRemoteAddress(address)!);
  expect(find('http://git.shop.example/bitbucket/scm/crm/models.git')).toBe('/bitbucket');
  // Empty means that the server sits at the root; undefined means that the address doesn't tell.
  expect(find('https://git.shop.example/scm/~ann/models.git')).toBe('');
  expect(find('https://git.shop.example/crm/models.git')).toBeUndefined();
});
