/*
 * Takes a branch from its first commit to an opened pull request, against fake GitLab and GitHub
 * servers and real git clones. No panel is rendered: the tests dispatch to the store and read the
 * texts that the panel derives from its state. The order of the steps counts, since the connection
 * is saved before the repository is opened, and the target remote is ensured before the pull
 * request is sent. Both tests use the same store.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestRepository } from '../../../testing/gitRepository.ts';
import { startFakeGithub } from '../../../testing/providers/fakeGithub.ts';
import { startFakeGitlab } from '../../../testing/providers/fakeGitlab.ts';
import { store } from '../../../testing/windowRun.ts';
import { createConnection } from '../../providers/connectionForm.ts';
import { saveConnection, tryConnection } from '../../providers/connectionsDialog.ts';
import { watchRepository } from '../watchRepository.ts';
import { getRepoMetadataFromProvider } from '../pullRequests/newPullRequest.ts';
import { openLocalRepository } from '../repository.ts';
import { getPanelView, type Panel } from './panel.ts';
import { checkBranches, pullRequestPanel } from './pullRequestPanel.ts';
import { pushPanel } from './remotePanels.ts';
import { getTargetOptions, ensureTargetRemote } from './targetRepository.ts';
import { changeInputs, getCommitDetails, runPanel } from './runPanel.ts';

/**
 * Derives the texts anew from the current state on each call, so it can be handed to `expect.poll`
 * as it is.
 */
const look = () => {
  const view = getPanelView(store.getState(), 'openPullRequest');
  const { describe, getNotice, buttons } = pullRequestPanel;
  return { state: describe?.(view), notice: getNotice?.(view)?.text, obstacle: buttons[0]!.findObstacle(view) };
};

/**
 * Runs a panel's first button, the same one whose obstacle `look` reports, and resolves to whether
 * it succeeded.
 */
const press = (panel: Panel) => store.dispatch(runPanel({ panel, button: panel.buttons[0]! }));

test('a branch is submitted for review once, and the panel says what is missing', async () => {
  store.dispatch(watchRepository);
  // Disposal happens at the end of the test even if it fails, in reverse order: first the clone,
  // then the server that it talks to.
  await using gitlab = await startFakeGitlab({ 'shop.json': '{}' });
  using clone = createTestRepository({ cloneOf: gitlab.repository.folder });
  // A fresh clone has the server's folder as its origin. From here on, both remotes lead to the
  // server's address instead.
  clone.git('remote', 'set-url', 'origin', gitlab.getAddress('ann'));
  clone.git('remote', 'add', 'upstream', gitlab.getAddress('ann'));
  clone.git('checkout', '--quiet', '-b', 'orders');
  clone.commit('Orders', { 'orders.json': '{}' });
  const connection = { ...createConnection('gitlabServer', gitlab.origin), accessToken: 'glpat-ann' };
  await store.dispatch(saveConnection({ connection: await store.dispatch(tryConnection(connection)) }));
  await store.dispatch(openLocalRepository(clone.folder));
  expect(getTargetOptions(store.getState())).toMatchObject([{ value: 'origin' }, { value: 'upstream' }]);
  expect(await store.dispatch(ensureTargetRemote('upstream'))).toBe(true);
  expect(look().notice).toBe('You need to push your local commits before opening a pull request');
  const getButton = () => pullRequestPanel.getNotice?.(getPanelView(store.getState(), 'openPullRequest'))?.button?.text;
  expect(getButton()).toBe('Push...');
  // The commit is still not pushed, yet the button changes: uncommitted files are mentioned before
  // unpushed commits. Nothing here asks for a refresh, hence the polling.
  writeFileSync(join(clone.folder, 'draft.json'), '{}');
  await expect.poll(getButton).toBe('Commit local changes');

  // The draft doesn't stop the push. It stays behind as an uncommitted file, and the notice now
  // warns that it won't be included.
  expect(await press(pushPanel)).toBe(true);
  await expect
    .poll(() => look().notice)
    .toBe('Changes in 1 file won’t be part of this pull request until you commit and push them');
  rmSync(join(clone.folder, 'draft.json'));
  await expect.poll(() => look().notice).toBeUndefined();
  // The one commit is 'Orders'. With the draft gone and the branch pushed, a missing title is all
  // that still holds the button back.
  store.dispatch(checkBranches);
  await store.dispatch(getCommitDetails(pullRequestPanel));
  await expect.poll(look).toEqual({
    state: '1 commit to be merged',
    notice: undefined,
    obstacle: 'Enter a title for this pull request',
  });

  const bob = { userId: '12', login: 'bob', displayName: 'Bob Stone' };
  store.dispatch(changeInputs('openPullRequest', { name: 'Add orders', message: '**All** of them', reviewers: [bob] }));
  expect(await press(pullRequestPanel)).toBe(true);
  // This is the "once" of the test's name: the pull request that was just opened becomes the
  // obstacle to a second one.
  expect(look().obstacle).toBe('Pull request #1 is already opened for orders');
  expect(look().notice).toMatch(/^Pull request #1 is opened\. /);
  expect(store.getState().pullRequests.creation?.existingPRData?.reviewers).toMatchObject([{ login: 'bob' }]);
});

test('work in a fork is submitted to the repository that it was forked from', async () => {
  store.dispatch(watchRepository);
  await using github = await startFakeGithub({ 'shop.json': '{}' });
  using clone = createTestRepository({ cloneOf: github.repository.folder });
  clone.git('checkout', '--quiet', '-b', 'orders');
  clone.commit('Orders', { 'orders.json': '{}' });
  // This push has to come before the next line, while origin is still the server's folder.
  // Afterwards origin has the address of the fork, ann/models.
  clone.git('push', '--quiet', '--set-upstream', 'origin', 'orders');
  clone.git('remote', 'set-url', 'origin', github.getAddress('ann').replace('/shop/', '/ann/'));
  const connection = { ...createConnection('githubServer', github.origin), accessToken: 'ghp-ann' };
  await store.dispatch(saveConnection({ connection: await store.dispatch(tryConnection(connection)) }));
  await store.dispatch(openLocalRepository(clone.folder));
  // Whether this is a fork, and of what, comes from this metadata. The clone has no remote named
  // upstream yet, so that option can only come from here.
  await store.dispatch(getRepoMetadataFromProvider);
  expect(getTargetOptions(store.getState())).toMatchObject([
    { value: 'origin', subLabel: 'ann/models' },
    { value: 'upstream', label: 'shop/models' },
  ]);

  // Unlike in the first test, the remote is missing, so it has to be added with the parent's
  // address.
  expect(await store.dispatch(ensureTargetRemote('upstream'))).toBe(true);
  store.dispatch(changeInputs('openPullRequest', { remote: 'upstream', name: 'Add orders' }));
  store.dispatch(checkBranches);
  await expect.poll(() => look().obstacle).toBeUndefined();
  expect(await press(pullRequestPanel)).toBe(true);
  // Proves that the request went to the parent repository and not to the fork that origin leads
  // to.
  expect(github.asked).toContain('POST /repos/shop/models/pulls');
  expect(look().obstacle).toBe('Pull request #1 is already opened for orders');
});
