/*
 * Runs one table of cases through `describeRepositoryConnection` and compares just the fields that
 * each case names: no address, no account, a working account, a refused one and one whose token
 * ends within a day.
 */
import { expect, test } from 'vitest';
import type { ProviderAccount } from '../../providers/accounts.ts';
import { describeRepositoryConnection } from './repositoryConnection.ts';

const address = { protocol: 'https', host: 'github.com', owner: 'shop', name: 'models' } as const;
const account: ProviderAccount = {
  id: 'a1',
  provider: 'github',
  domain: 'github.com',
  connectWith: 'token',
  username: 'ann',
  displayName: 'Ann',
};
/**
 * 86,400,000 ms is one day. Counting from the moment of the run keeps the token unexpired yet
 * close to its end.
 */
const soon = new Date(Date.now() + 86_400_000).toISOString();

test.each<[string, Partial<Parameters<typeof describeRepositoryConnection>[0]>, object | undefined]>([
  ['nothing for a folder without a server', { provider: 'github' }, undefined],
  ['the provider to connect to', { address, provider: 'github' }, { title: expect.stringContaining('GitHub') }],
  ['the account', { address, account }, { title: 'ann', tooltip: 'Ann', trouble: undefined }],
  ['an account that was refused', { address, account: { ...account, error: true } }, { trouble: 'error' }],
  [
    'one whose token ends soon',
    { address, account: { ...account, tokenExpirationDate: soon } },
    { trouble: 'warning' },
  ],
])('the toolbar shows %s', (_, given, expected) => {
  const shown = describeRepositoryConnection({ address: undefined, provider: undefined, account: undefined, ...given });

  // Both sides sit in an array because `toMatchObject` takes no bare undefined, which the first
  // case expects.
  expect([shown]).toMatchObject([expected]);
});
