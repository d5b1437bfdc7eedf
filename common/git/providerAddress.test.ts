import { expect, test } from 'vitest';
import { findCloudProvider, findRemoteConnection, toProviderRepository } from './providerAddress.ts';
import type { GitProviderId } from './providers.ts';
import { parseRemoteAddress } from './remoteAddress.ts';

const connections: readonly { readonly provider: GitProviderId; readonly domain: string }[] = [
  { provider: 'github', domain: 'github.com' },
  { provider: 'gitlabServer', domain: 'https://git.shop.example:8443/lab/' },
  { provider: 'bitbucketServer', domain: 'code.shop.example/ctx' },
  { provider: 'azureDevOps', domain: 'dev.azure.com' },
];

test.each([
  ['https://github.com/shop/models.git', 'github', { owner: 'shop', name: 'models' }],
  ['ssh://git@ssh.github.com:443/shop/models.git', 'github', { owner: 'shop', name: 'models' }],
  ['https://git.shop.example:8443/lab/crm/eu/models', 'gitlabServer', { owner: 'crm/eu', name: 'models' }],
  ['git@git.shop.example:crm/eu/models.git', 'gitlabServer', { owner: 'crm/eu', name: 'models' }],
  ['https://code.shop.example/ctx/scm/~ann/models.git', 'bitbucketServer', { owner: '~ann', name: 'models' }],
  ['ssh://git@code.shop.example:7999/CRM/models.git', 'bitbucketServer', { owner: 'CRM', name: 'models' }],
  [
    'https://acme@dev.azure.com/acme/Our%20Shop/_git/models',
    'azureDevOps',
    { organizationName: 'acme', owner: 'Our Shop', name: 'models' },
  ],
  [
    'git@ssh.dev.azure.com:v3/acme/shop/models',
    'azureDevOps',
    { organizationName: 'acme', owner: 'shop', name: 'models' },
  ],
  [
    'https://acme.visualstudio.com/DefaultCollection/_git/models',
    'azureDevOps',
    { organizationName: 'acme', owner: 'models', name: 'models' },
  ],
])('%s belongs to %s', (address, provider, repository) => {
  const remote = parseRemoteAddress(address)!;
  const connection = findRemoteConnection(remote, connections)!;
  expect(connection.provider).toBe(provider);
  expect(toProviderRepository(remote, connection)).toEqual(repository);
});

test.each([
  ['git@gitlab.com:shop/models.git', 'gitlab'],
  ['https://gitlab.com.evil.example/shop/models.git', undefined],
])('%s lies in the cloud of %s', (address, provider) => {
  expect(findRemoteConnection(parseRemoteAddress(address)!, connections)).toBeUndefined();
  expect(findCloudProvider(parseRemoteAddress(address)!)).toBe(provider);
});
