/*
 * Runs the tag and stash panels against real git repositories and checks both the window state and
 * what git itself reports. The helper press stands for filling in a panel and pressing its first
 * button; where a dialog comes up, answer replies to it. Both tests share one store, and each
 * opens a repository of its own in it.
 */
import { expect, test } from 'vitest';
import { createTestRepository } from '../../../testing/gitRepository.ts';
import { answer, store } from '../../../testing/windowRun.ts';
import { gitActionChanged, type GitAction } from '../gitContext.ts';
import type { Panel } from '../panels/panel.ts';
import { runPanel } from '../panels/runPanel.ts';
import { applyStashPanel, dropStashPanel } from '../panels/stashPanels.ts';
import { checkoutTagPanel, deleteTagPanel, tagCommitPanel } from '../panels/tagPanels.ts';
import { openLocalRepository } from '../repository.ts';

/**
 * The inputs have to be in the store first: runPanel is handed only the panel, the button and the
 * subject.
 */
const press = (panel: Panel, subject: string, inputs = {}) => {
  store.dispatch(gitActionChanged({ action: panel.action as GitAction, inputs }));
  return store.dispatch(runPanel({ panel, button: panel.buttons[0]!, subject }));
};
const listTags = () => store.getState().gitContext.tags.map(({ name, tagDescription }) => `${name} ${tagDescription}`);

test('a commit is tagged, a branch begins there, and the tag goes again', async () => {
  // Declared with using, so the repository is disposed of at the end of the test, even when an
  // expectation fails.
  using repository = createTestRepository({ files: { 'a.json': '1' } });
  const first = repository.git('rev-parse', 'HEAD');
  repository.commit('Second', { 'a.json': '2' });
  await store.dispatch(openLocalRepository(repository.folder));

  // Git allows no space in a tag name. The promise isn't awaited yet, because it settles only
  // after the dialog is answered; awaiting it here would hang.
  const wrong = press(tagCommitPanel, first, { name: 'v 1' });
  expect(await answer()).toContain('Error');
  expect(await wrong).toBe(false);
  // Quotes and a blank line show that the message arrives unchanged.
  expect(await press(tagCommitPanel, first, { name: 'v1', message: 'The "first"\n\nof all' })).toBe(true);
  expect(listTags()).toEqual(['v1 The "first"\n\nof all']);

  expect(await press(checkoutTagPanel, 'v1', { name: 'patch' })).toBe(true);
  // The new branch stands on the first commit, although the second was checked out before.
  expect(repository.git('log', '-1', '--format=%s %D')).toBe('First HEAD -> patch, tag: v1');
  const kept = press(deleteTagPanel, 'v1');
  expect(await answer('cancel')).toContain('The tag v1 is about to be deleted.');
  // Cancelling counts as not done, and the tag is still listed.
  expect(await kept).toBe(false);
  expect(listTags()).toHaveLength(1);
  const deleted = press(deleteTagPanel, 'v1');
  await answer('delete');
  expect(await deleted).toBe(true);
  expect(listTags()).toEqual([]);
});

test('changes that were put aside come back, or go for good after a yes', async () => {
  using repository = createTestRepository({ files: { 'a.json': '1' } });
  for (const text of ['2', '3']) {
    repository.write({ 'a.json': text });
    repository.git('stash', 'push', '--message', text);
  }
  await store.dispatch(openLocalRepository(repository.folder));
  // Stashes are listed newest first, so these hold '3' and '2'.
  const [newest, oldest] = store.getState().gitContext.stashes;

  // With isMore the stash also goes once applied: the list is empty at the end, though only the
  // newest is dropped.
  expect(await press(applyStashPanel, oldest!.hash, { isMore: true })).toBe(true);
  expect(repository.git('diff', '--unified=0')).toContain('+2');
  const dropped = press(dropStashPanel, newest!.hash);
  expect(await answer('drop')).toContain('Your stashed changes will be lost!');
  expect(await dropped).toBe(true);
  expect(repository.git('stash', 'list')).toBe('');
});
