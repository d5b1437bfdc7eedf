/*
 * Sends requests through one shared window to temporary repositories, where bare ones play the
 * servers and a clone plays the person's folder. The tests pin down one rule from several sides: a
 * branch lives on one remote under its own name, whatever branch it follows, and status, push,
 * pull, checkout and the sync state of a file have to agree on that place. State is prepared with
 * plain git commands, then changed by a request, and the result is read both from the answers and
 * from the repositories themselves. Counts depend on the remote-tracking references, so a fetch
 * comes before each status that should see what others have pushed.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestRepository, type TestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';

const { request } = openGitWindow();

/** The last commit of each branch of a server. */
const listHeads = ({ git }: TestRepository) =>
  git('for-each-ref', '--format=%(refname:short) %(subject)', 'refs/heads');

// Each row gives the end of the test's name, the server on which the branch must land, and the
// commands that set up the clone.
test.each<[beginning: string, place: string, commands: readonly string[]]>([
  ['that follows nothing', 'origin', ['checkout -b orders']],
  ['made of the main one', 'origin', ['checkout -b orders origin/main']],
  [
    'whose settings push to the one it follows',
    'origin',
    ['config push.default upstream', 'checkout -b orders origin/main'],
  ],
  ['made of one whose name ends alike', 'origin', ['checkout -b orders origin/feature/orders']],
  ['pushed in a terminal, without following', 'origin', ['checkout -b orders', 'push origin orders']],
  ['that follows a fork', 'fork', ['checkout -b orders', 'push -u fork orders']],
  ['of a clone that pushes to a fork', 'fork', ['config remote.pushDefault fork', 'checkout -b orders origin/main']],
  [
    'with a remote of its own for pushes',
    'fork',
    ['checkout -b orders origin/main', 'config branch.orders.pushRemote fork'],
  ],
  ['made of a local one', 'origin', ['checkout -b orders --track main']],
  [
    'of a clone that fetches only the main one',
    'origin',
    ['config remote.origin.fetch +refs/heads/main:refs/remotes/origin/main', 'checkout -b orders'],
  ],
])('a branch %s lives on %s, for pushes, pulls and counts alike', async (_, place, commands) => {
  using origin = createTestRepository({ isBare: true, files: { 'shop.json': '1' } });
  // This name ends in "orders" too, so a lookup by ending would push the branch made of it into
  // the wrong one.
  origin.git('branch', 'feature/orders');
  using fork = createTestRepository({ isBare: true, cloneOf: origin.folder });
  using shop = createTestRepository({ cloneOf: origin.folder });
  shop.git('remote', 'add', 'fork', fork.folder);
  shop.git('fetch', '--quiet', '--all');
  // The commands are cut at each space, so no argument in the table may contain one.
  for (const command of commands) shop.git(...command.split(' '));
  const server = place === 'fork' ? fork : origin;
  const repositoryFolderPath = shop.folder;
  const readStatus = async () => {
    const { currentBranch, commitsToPush, commitsToPull } = await request('git:status', { repositoryFolderPath });
    return { ...currentBranch, commitsToPush, commitsToPull };
  };
  const push = async () => {
    const { upstream } = await readStatus();
    // An upstream is requested only if there is none: a branch made of origin/main sends false
    // here, and one that follows nothing sends true.
    return request('git:pushCommits', { repositoryFolderPath, sourceBranch: 'orders', setUpstream: !upstream });
  };

  shop.commit('Orders', { 'orders.json': '1' });
  // The branches beside "orders", read before the push. The pattern starts with a line break, so
  // it leaves "feature/orders" alone, and it works because git sorts by name and "main" comes
  // before "orders".
  const others = [origin, fork].map((each) => listHeads(each).replace(/\norders .*/, ''));
  expect(await readStatus()).toMatchObject({ place: { remoteName: place, name: 'orders' }, commitsToPush: 1 });
  expect((await push()).error).toBeUndefined();
  expect(listHeads(server)).toContain('orders Orders');
  // A push into the followed branch, such as main, would change the last subject there from
  // "First" to "Orders" and show up here.
  expect([origin, fork].map((each) => listHeads(each).replace(/\norders Orders/, ''))).toEqual(others);
  // In the clone that fetches only main, a push by git alone creates no
  // refs/remotes/origin/orders, yet the branch has to count as published there too.
  expect(await readStatus()).toMatchObject({ published: `${place}/orders`, commitsToPush: 0, commitsToPull: 0 });

  // What happens elsewhere is in nobody's way.
  using bob = createTestRepository({ cloneOf: server.folder, author: 'Bob' });
  // This commit goes to main only. If the pull looked at a followed origin/main instead of
  // "orders", this is the commit that it would count and bring.
  bob.commit('Prices', { 'prices.json': '1' });
  bob.git('checkout', '--quiet', 'orders');
  bob.commit('More orders', { 'orders.json': '2' });
  bob.git('push', '--quiet', 'origin', 'main', 'orders');
  await request('git:fetch', { repositoryFolderPath });
  const { pulledFrom, commitsToPull } = await readStatus();
  expect([pulledFrom, commitsToPull]).toEqual([`${place}/orders`, 1]);
  const pulled = await request('git:pullCommits', { repositoryFolderPath, sourceBranch: pulledFrom });
  expect([pulled.error, shop.read('orders.json')]).toEqual([undefined, '2']);
});

// Here main follows upstream/main but is pushed to origin, so there are two candidates for a pull.
test('who works in a fork pulls from the repository that it comes from, unless the fork has news', async () => {
  using parent = createTestRepository({ isBare: true, files: { 'shop.json': '1' } });
  using fork = createTestRepository({ isBare: true, cloneOf: parent.folder });
  using shop = createTestRepository({ cloneOf: fork.folder });
  const repositoryFolderPath = shop.folder;
  shop.git('remote', 'add', 'upstream', parent.folder);
  shop.git('fetch', '--quiet', 'upstream');
  shop.git('branch', '--quiet', '--set-upstream-to=upstream/main');
  shop.git('config', 'remote.pushDefault', 'origin');
  const readSource = async () => {
    await request('git:fetch', { repositoryFolderPath });
    const { currentBranch, commitsToPull } = await request('git:status', { repositoryFolderPath });
    return [currentBranch.pulledFrom, commitsToPull];
  };
  // Pushes one commit to the given server from a clone that exists only during this call.
  const commitTo = ({ folder }: TestRepository, name: string) => {
    using bob = createTestRepository({ cloneOf: folder, author: 'Bob' });
    bob.commit(name, { [name]: '1' });
    bob.git('push', '--quiet');
  };

  commitTo(parent, 'prices.json');
  expect(await readSource()).toEqual(['upstream/main', 1]);
  // Both servers are now one commit ahead. The fork wins, and the count stays 1 because it covers
  // only the named source, not the sum of both.
  commitTo(fork, 'orders.json');
  expect(await readSource()).toEqual(['origin/main', 1]);
});

test('a pull lets a branch that follows nothing follow its place, which the server may delete', async () => {
  using server = createTestRepository({ isBare: true, files: { 'shop.json': '1' } });
  using shop = createTestRepository({ cloneOf: server.folder });
  const repositoryFolderPath = shop.folder;
  // With this setting, a plain fetch brings main alone and knows nothing of "orders".
  shop.git('config', 'remote.origin.fetch', '+refs/heads/main:refs/remotes/origin/main');
  shop.git('checkout', '--quiet', '-b', 'orders');
  await request('git:pushCommits', { repositoryFolderPath, sourceBranch: 'orders' });
  const pull = { repositoryFolderPath, sourceBranch: 'origin/orders', setUpstream: true };
  expect((await request('git:pullCommits', pull)).error).toBeUndefined();
  // Git resolves this only if the fetch settings map the branch to a remote-tracking reference, so
  // writing the upstream alone wouldn't be enough after the narrowing above.
  expect(shop.git('rev-parse', '--abbrev-ref', '@{upstream}')).toBe('origin/orders');

  server.git('branch', '--delete', '--force', 'orders');
  await request('git:fetch', { repositoryFolderPath });
  const { remoteBranches } = await request('git:status', { repositoryFolderPath });
  // The fetch also has to remove the reference of a branch that the server has deleted.
  expect(remoteBranches).toEqual(['origin/main']);
});

test('a remote branch is checked out as the local one that lives there, or beside it', async () => {
  using origin = createTestRepository({ isBare: true, files: { 'shop.json': '1' } });
  origin.git('branch', 'orders');
  using shop = createTestRepository({ cloneOf: origin.folder });
  // Both remotes point to the same folder and so offer equal names, which makes each local name a
  // possible clash.
  shop.git('remote', 'add', 'upstream', origin.folder);
  shop.git('fetch', '--quiet', 'upstream');
  // It follows nothing, but lives on origin by its name, so the checkout of origin/orders must
  // reuse it.
  shop.git('branch', '--no-track', 'orders');
  const goTo = async (branchName: string) => {
    await request('git:checkoutBranch', { repositoryFolderPath: shop.folder, branchName, remoteBranch: true });
    return shop.git('symbolic-ref', '--short', 'HEAD');
  };
  expect(await goTo('origin/orders')).toBe('orders');
  expect(await goTo('upstream/main')).toBe('upstream-main');
  expect(await goTo('origin/main')).toBe('main');
  // The second visit returns to the branch made by the first one instead of failing because the
  // name is taken.
  expect(await goTo('upstream/main')).toBe('upstream-main');
  // This one follows nothing either, so it doesn't belong to upstream. With "orders" taken as
  // well, both possible names are used up and the checkout has to refuse.
  shop.git('branch', '--no-track', 'upstream-orders');
  await expect(goTo('upstream/orders')).rejects.toThrow('"upstream-orders" are branches already');
});

test('a new branch isn’t on the server because another one has its commits', async () => {
  using server = createTestRepository({ isBare: true, files: { 'shop.json': '1' } });
  using shop = createTestRepository({ cloneOf: server.folder });
  const filePath = join(shop.folder, 'shop.json');
  const isThere = async () => (await request('git:getRepositoryFileSyncStatus', { filePath })).isCommitExistsInRemote;
  shop.git('checkout', '--quiet', '-b', 'orders', 'origin/main');
  // The commit is on the server through origin/main, but the branch "orders" isn't, and that
  // decides.
  expect(await isThere()).toBe(false);
  await request('git:pushCommits', { repositoryFolderPath: shop.folder, sourceBranch: 'orders' });
  expect(await isThere()).toBe(true);
  shop.git('checkout', '--quiet', '--detach');
  // A detached HEAD has no branch to look for, and its commit is on the server.
  expect(await isThere()).toBe(true);
});
