/*
 * Presses the buttons of the git panels against real repositories and compares what the panels say
 * with what git itself reports. The store is shared by the tests and isn't reset here, so each
 * test opens the repository that it needs. Questions are answered while the action that asks them
 * is still pending, and expect.poll waits where the store may catch up with git only after an
 * action has ended.
 */
import { beforeEach, expect, test } from 'vitest';
import { createTestRepository } from '../../../testing/gitRepository.ts';
import { answer, store } from '../../../testing/windowRun.ts';
import { askRemotes } from '../fetchRemotes.ts';
import { watchRepository } from '../watchRepository.ts';
import { unsentTexts } from '../unsentTexts.ts';
import { getAction, gitActionChanged, type GitAction } from '../gitContext.ts';
import { closeRepository, openLocalRepository, refreshLocalRepositoryStatus } from '../repository.ts';
import { commitPanel, discardPanel, stashPanel } from './changesPanels.ts';
import { getPanelView, type Panel } from './panel.ts';
import { mergePanel, pullPanel, pushPanel } from './remotePanels.ts';
import { changeInputs, endMerge, getCommitDetails, runPanel } from './runPanel.ts';

// The result of the dispatch is handed back to Vitest, which awaits a promise and calls a returned
// function after the test. Braces around the body would drop it.
beforeEach(() => store.dispatch(watchRepository));

/**
 * Button 0 is the panel's plain action; in the commit and merge panels, button 1 also pushes. The
 * obstacles aren't asked here, so a test has to look at them itself.
 */
const press = (panel: Panel, index = 0) => store.dispatch(runPanel({ panel, button: panel.buttons[index]! }));
/**
 * Gives the description first, then one entry for each button: the reason why it is disabled, or
 * undefined when it can be pressed. The commit panel has two buttons and so gives three entries.
 */
const look = ({ action, describe, buttons }: Panel) => {
  const view = getPanelView(store.getState(), action);
  return [describe?.(view), ...buttons.map((button) => button.findObstacle(view))];
};

test('a commit takes the chosen files, and what it needs is said until it is there', async () => {
  using repository = createTestRepository({ files: { 'a.json': '1', 'b.json': '1' } });
  repository.write({ 'a.json': '2', 'b.json': '2', 'new.json': '2' });
  await store.dispatch(openLocalRepository(repository.folder));
  expect(look(commitPanel)).toEqual(['3 files to commit', 'No commit message', 'No commit message']);

  store.dispatch(changeInputs('commit', { isAll: false, message: 'Both "a" and new' }));
  // Skipped files count only while isAll is false, which is why that was changed first: 3 files
  // less b.json leave 2.
  store.dispatch(gitActionChanged({ action: 'commit', filesToSkip: ['b.json'] }));
  expect(look(commitPanel)).toEqual([
    '2 files to commit',
    undefined,
    'Action not available for local-only repositories',
  ]);
  // Not awaited, so that the second press comes while the first still runs. The second is refused
  // with false, while the first goes through.
  const isTaken = press(commitPanel);
  expect([await press(commitPanel), await isTaken]).toEqual([false, true]);
  expect(repository.git('log', '-1', '--format=%s', '--name-only')).toBe('Both "a" and new\n\na.json\nnew.json');
  // What was left out isn't next.
  expect(look(commitPanel)).toEqual(['No changes to commit', 'Nothing to commit', 'Nothing to commit']);
  store.dispatch(changeInputs('commit', { isAll: true }));
  expect(look(commitPanel)[0]).toBe('1 file to commit');
});

test('a message that isn’t sent is asked about when the window closes, whatever is shown by then', async () => {
  using repository = createTestRepository({ files: { 'a.json': '1' } });
  repository.write({ 'a.json': '2' });
  const { mayBeThere, mayClose, readTexts } = unsentTexts;
  await store.dispatch(openLocalRepository(repository.folder));
  store.dispatch(changeInputs('commit', { isAll: true }));
  expect(mayBeThere(store.getState())).toBe(false);

  store.dispatch(changeInputs('commit', { message: 'Two orders' }));
  store.dispatch(closeRepository);
  expect(readTexts?.(store.getState())).toMatchObject([{ text: 'Two orders' }]);
  // Stays pending until the question is answered, so it can't be awaited before answer is called.
  const closing = store.dispatch(mayClose);
  expect(await answer('cancel')).toContain('Two orders');
  expect(await closing).toBe(false);

  // Opening the repository again brings the message back, so the commit goes through without
  // typing it anew.
  await store.dispatch(openLocalRepository(repository.folder));
  expect(await press(commitPanel)).toBe(true);
  expect(mayBeThere(store.getState())).toBe(false);
});

test('changes are discarded only after a yes, and new files with them', async () => {
  using repository = createTestRepository({ files: { 'a.json': '1' } });
  repository.write({ 'a.json': '2', 'sales/new.json': '2' });
  await store.dispatch(openLocalRepository(repository.folder));

  const kept = press(discardPanel);
  // Both files are counted, but only the new one is listed as deleted: a.json goes back to its
  // committed content.
  expect(await answer('keep')).toMatch(/2 files to discard\n\n.* deleted for good:\nsales\/new\.json$/);
  expect(await kept).toBe(false);
  expect(repository.read('a.json')).toBe('2');

  const discarded = press(discardPanel);
  await answer('discard');
  expect(await discarded).toBe(true);
  expect(repository.git('status', '--porcelain')).toBe('');
  await expect.poll(() => look(stashPanel)).toEqual(['No changes to stash', 'Nothing to stash']);
});

test('what was kept from being discarded is not next', async () => {
  using repository = createTestRepository({ files: { 'a.json': '1', 'b.json': '1' } });
  repository.write({ 'a.json': '2', 'b.json': '2' });
  await store.dispatch(openLocalRepository(repository.folder));
  store.dispatch(changeInputs('discard', { isAll: false }));
  store.dispatch(gitActionChanged({ action: 'discard', filesToSkip: ['a.json'] }));
  const discarded = press(discardPanel);
  await answer('discard');
  expect(await discarded).toBe(true);
  // a.json is still changed but stays skipped, so it isn't offered by itself for the next
  // discarding.
  await expect.poll(() => look(discardPanel)).toEqual(['No changes to discard', 'Nothing to discard']);
  expect(repository.git('status', '--short')).toBe(' M a.json');
});

test('commits come from others and go to them, and each panel tells which', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'a.json': '1' } });
  using other = createTestRepository({ cloneOf: remote.folder, author: 'Bob' });
  using repository = createTestRepository({ cloneOf: remote.folder });
  other.commit('Prices', { 'prices.json': '1' });
  other.git('push', '--quiet');
  // Both clones now have one commit that the other lacks, so the histories have diverged: one to
  // pull, one to push.
  repository.commit('Orders', { 'orders.json': '1' });
  await store.dispatch(openLocalRepository(repository.folder));
  await store.dispatch(refreshLocalRepositoryStatus);

  expect(look(pullPanel)).toEqual(['1 commit to pull', undefined]);
  expect(look(pushPanel)).toEqual(['1 commit to push', 'Need to pull 1 commit']);
  await store.dispatch(getCommitDetails(pullPanel));
  expect(getAction(store.getState(), 'pull').commits).toMatchObject([{ message: 'Prices', author: 'Bob' }]);

  expect(await press(pullPanel)).toBe(true);
  // The pull had to merge, so the merge commit waits along with Orders: 1 + 1 = 2.
  await expect.poll(() => look(pushPanel)).toEqual(['2 commits to push', undefined]);
  expect(await press(pushPanel)).toBe(true);
  // %p prints the parents of a commit, separated by spaces; two of them prove that the merge
  // commit has arrived.
  expect(remote.git('log', '-1', '--format=%p').split(' ')).toHaveLength(2);

  repository.write({ 'orders.json': '2' });
  await store.dispatch(refreshLocalRepositoryStatus);
  store.dispatch(changeInputs('commit', { message: 'More orders' }));
  expect(await press(commitPanel, 1)).toBe(true);
  const listResults = (action: GitAction) =>
    getAction(store.getState(), action).actionStatuses.map(({ result }) => result);
  // The push that follows a commit reports its results under commit, so the list of push is empty.
  expect([listResults('commit'), listResults('push')]).toEqual([['success', 'success', 'success'], []]);
});

test('whether there is something to pull is the remote’s to say', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'a.json': '1' } });
  using other = createTestRepository({ cloneOf: remote.folder, author: 'Bob' });
  using repository = createTestRepository({ cloneOf: remote.folder });
  const getState = () => look(pullPanel)[0];
  await store.dispatch(openLocalRepository(repository.folder));
  await expect.poll(getState).toBe('All commits pulled');
  other.commit('Prices', { 'prices.json': '1' });
  other.git('push', '--quiet');

  // Not awaited, since the text to check is shown only while the remote is being asked.
  const asked = store.dispatch(askRemotes);
  expect(getState()).toBe('Looking for new commits…');
  await asked;
  await expect.poll(getState).toBe('1 commit to pull');
  expect(await press(pullPanel)).toBe(true);
  await expect.poll(getState).toBe('All commits pulled');

  // The address now leads to a folder that doesn't exist, so asking fails. The panel then has to
  // admit that it doesn't know, instead of repeating that all is pulled.
  repository.git('remote', 'set-url', 'origin', `${remote.folder}-gone`);
  await store.dispatch(askRemotes);
  expect(getState()).toContain('hasn’t said whether there are new commits');
});

test('who is on no branch is told so before anything is committed or pushed', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'a.json': '1' } });
  using repository = createTestRepository({ cloneOf: remote.folder });
  // HEAD now points to a commit instead of a branch. No merge is in progress, which would suppress
  // the notice.
  repository.git('checkout', '--quiet', '--detach');
  await store.dispatch(openLocalRepository(repository.folder));
  for (const panel of [commitPanel, pullPanel, pushPanel]) {
    const notice = panel.getNotice?.(getPanelView(store.getState(), panel.action));
    expect(notice?.text).toContain('You are on no branch');
  }
  expect(look(pushPanel)).toEqual(['', expect.stringContaining('You are on no branch')]);
});

test('the commits of a branch that was never pushed are listed before its first push', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'a.json': '1' } });
  using repository = createTestRepository({ cloneOf: remote.folder });
  repository.git('checkout', '--quiet', '--no-track', '-b', 'feature');
  repository.commit('Orders', { 'orders.json': '1' });
  await store.dispatch(openLocalRepository(repository.folder));

  expect(look(pushPanel)).toEqual(['1 commit to push', undefined]);
  await store.dispatch(getCommitDetails(pushPanel));
  expect(getAction(store.getState(), 'push').commits).toMatchObject([{ message: 'Orders' }]);
});

test('a branch made of the main one is pushed to its own place, whatever happens to that', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'a.json': '1' } });
  using repository = createTestRepository({ cloneOf: remote.folder });
  // Starting from origin/main makes git track it by default: pulls come from main, while pushes go
  // to a place of the branch's own name, origin/orders.
  repository.git('checkout', '--quiet', '-b', 'orders', 'origin/main');
  repository.commit('Orders', { 'orders.json': '1' });
  // Uses a fresh clone for each call, disposed when the function ends. The file is named after the
  // branch, so the commit can't conflict with the changes made in the test.
  const commitTo = (branch: string) => {
    using other = createTestRepository({ cloneOf: remote.folder, author: 'Bob' });
    other.git('checkout', '--quiet', branch);
    other.commit(branch, { [branch]: '1' });
    other.git('push', '--quiet');
  };
  const listFacts = ({ action, fields = [] }: Panel) =>
    fields.flatMap((field) => (field.kind === 'fact' ? [field.getValue(getPanelView(store.getState(), action))] : []));
  commitTo('main');
  await store.dispatch(openLocalRepository(repository.folder));
  await store.dispatch(askRemotes);
  await expect.poll(() => look(pullPanel)).toEqual(['1 commit to pull', undefined]);
  expect([pullPanel, pushPanel].map(listFacts)).toEqual([['origin/main'], ['origin/orders']]);
  // The commit that waits on main doesn't block this push, because it isn't in the place that is
  // pushed to.
  expect(look(pushPanel)).toEqual(['1 commit to push', undefined]);
  expect(await press(pushPanel)).toBe(true);

  commitTo('orders');
  await store.dispatch(askRemotes);
  await expect.poll(() => look(pushPanel)).toEqual(['All commits pushed', 'Need to pull 1 commit']);
  expect(listFacts(pullPanel)).toEqual(['origin/orders']);
  expect(await press(pullPanel)).toBe(true);
  // The branch had no unpushed commits of its own, so the pull needed no merge commit and leaves
  // nothing to push.
  await expect.poll(() => look(pushPanel)).toEqual(['All commits pushed', 'Nothing to push']);
});

test('a merge that stops on a conflict can be undone, after a warning', async () => {
  using repository = createTestRepository({ files: { 'a.txt': '1' } });
  repository.git('checkout', '--quiet', '-b', 'feature');
  repository.commit('Two', { 'a.txt': '2' });
  repository.git('checkout', '--quiet', 'main');
  // Both branches change the same line of a.txt, from 1 to 2 and from 1 to 3, so git can't merge
  // them by itself.
  repository.commit('Three', { 'a.txt': '3' });
  await store.dispatch(openLocalRepository(repository.folder));

  store.dispatch(changeInputs('merge', { branch: 'feature' }));
  await store.dispatch(getCommitDetails(mergePanel));
  expect(look(mergePanel)[0]).toBe('1 commit to merge');
  expect(await press(mergePanel)).toBe(false);
  expect(look(mergePanel)[1]).toBe('You need to solve conflicts in 1 file');

  const undone = store.dispatch(endMerge('undoOperation', 'merge'));
  expect(await answer('go')).toContain('This is a temporary solution');
  expect(await undone).toBe(true);
  expect(repository.git('status', '--porcelain')).toBe('');
  expect(look(mergePanel)[1]).toBeUndefined();
});

test('a merge that is also to be pushed is pushed once its conflicts are solved, and no other merge', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'a.txt': '1' } });
  using repository = createTestRepository({ cloneOf: remote.folder });
  // Gives the new branch and main different texts for a.txt, so merging the one into the other
  // stops on a conflict. It ends on main, where the merge has to start.
  const branchOff = (name: string, text: string) => {
    repository.git('checkout', '--quiet', '-b', name);
    repository.commit(name, { 'a.txt': text });
    repository.git('checkout', '--quiet', 'main');
    repository.commit(`beside ${name}`, { 'a.txt': `not ${text}` });
  };
  branchOff('feature', '2');
  await store.dispatch(openLocalRepository(repository.folder));
  // Begins a merge, ends its conflict in the given way and answers with the subject of the last
  // commit on the remote's main, which changes only if something was pushed.
  const merge = async (branch: string, button: number, end: 'undoOperation' | 'keepIncomingChanges') => {
    store.dispatch(changeInputs('merge', { branch }));
    await store.dispatch(getCommitDetails(mergePanel));
    expect(await press(mergePanel, button)).toBe(false);
    const ended = store.dispatch(endMerge(end, 'merge'));
    await answer('go');
    expect(await ended).toBe(true);
    return remote.git('log', '-1', '--format=%s', 'main');
  };

  const before = remote.git('log', '-1', '--format=%s', 'main');
  expect(await merge('feature', 1, 'undoOperation')).toBe(before);
  // This merge is completed, but was begun without a push. The wish to push from the undone one
  // before must not carry over to it.
  expect(await merge('feature', 0, 'keepIncomingChanges')).toBe(before);
  branchOff('other', '4');
  await store.dispatch(refreshLocalRepositoryStatus);
  expect(await merge('other', 1, 'keepIncomingChanges')).toContain("Merge branch 'other'");
});

test('what was typed for a commit is there again when the person comes back to the repository', async () => {
  using shop = createTestRepository({ files: { 'a.json': '1' } });
  using other = createTestRepository({ files: { 'a.json': '1' } });
  const getMessage = () => getPanelView(store.getState(), 'commit').inputs.message;
  await store.dispatch(openLocalRepository(shop.folder));
  store.dispatch(changeInputs('commit', { message: 'All about orders' }));
  await store.dispatch(openLocalRepository(other.folder));
  // The message belongs to the repository it was typed in, and must not turn up in another.
  expect(getMessage()).toBe('');
  await store.dispatch(openLocalRepository(shop.folder));
  expect(getMessage()).toBe('All about orders');
});
