/*
 * Checks what goToBranch asks of the main process, through a host that only records requests, and
 * how judgeRemoval weighs a typed name and the commits at stake.
 */
import { expect, test } from 'vitest';
import type { Host } from '../host/host.ts';
import { createWindowStore } from '../store/store.ts';
import { goToBranch, judgeRemoval } from './branches.ts';
import type { BranchKind } from './branchOptions.ts';
import { gitContextChanged } from './gitContext.ts';

// The last row expects no request, as main is the current branch already.
test.each<[BranchKind, string, object | undefined]>([
  ['create', 'prices', { branchName: 'prices', createBranch: true }],
  ['remote', 'origin/prices', { branchName: 'origin/prices', remoteBranch: true }],
  ['local', 'orders', { branchName: 'orders', remoteBranch: false }],
  ['local', 'main', undefined],
])('who is on "main" and chooses the %s branch %s goes there', async (kind, value, expected) => {
  const asked: unknown[] = [];
  const main = { request: async (channel: string, request: object) => void asked.push({ channel, ...request }) };
  const { dispatch } = createWindowStore({ services: { host: { main } as unknown as Host } });
  // checkBeforeCheckoutBranch returns without a request unless a repository is open.
  dispatch(gitContextChanged({ repositoryFolderPath: '/models', currentBranch: { name: 'main' } }));
  await dispatch(goToBranch({ kind, value }));

  // Further fields of the request may differ, but the number of requests must match, so an empty
  // list means none.
  expect(asked).toMatchObject(expected ? [{ channel: 'git:checkoutBranch', ...expected }] : []);
});

test('a branch goes once its name is typed, with the commits that nothing else has', () => {
  // With the remote's branch kept, 1 commit is lost; with it deleted too, 3 are. "orders " counts
  // as typed because the ends are trimmed, "order" doesn't.
  const branch = { branchName: 'orders', published: 'origin/orders', ownCommits: { here: 1, everywhere: 3 } };
  const judge = (typed: string, deleteFromRemoteRepository = false) =>
    judgeRemoval(branch, { typed, deleteFromRemoteRepository });

  expect(judge('order')).toEqual({ isReady: false, lostCount: 1 });
  expect(judge('orders ', true)).toEqual({ isReady: true, lostCount: 3 });
});
