/*
 * Merges two branches through a test window and waits until the window has heard of exactly one
 * model, the large one that both sides have changed.
 */
import { expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';

test('while git merges, the window gets the large model that both sides have changed', async () => {
  using window = openGitWindow();
  const heard: unknown[] = [];
  window.listen('git:mergingModel', (model) => heard.push(model));
  const write = (name: string) => `{ "name": "${name}", "note": "${'x'.repeat(1_000_000)}" }`;
  // Only `c.json` qualifies: `a.json` changes just in `other`, `d.json` just in `main`, and
  // `b.json` on both sides, but it is tiny.
  using repository = createTestRepository({
    files: { 'a.json': write('a'), 'b.json': '{}', 'c.json': write('c'), 'd.json': write('d') },
  });
  repository.git('checkout', '--quiet', '-b', 'other');
  repository.commit('Other', { 'a.json': write('other'), 'b.json': '{ "a": 1 }', 'c.json': write('other') });
  repository.git('checkout', '--quiet', 'main');
  repository.commit('Mine', { 'b.json': '{ "a": 2 }', 'c.json': write('mine'), 'd.json': write('mine') });

  const { folder: repositoryFolderPath } = repository;
  await window.request('git:mergeBranch', { repositoryFolderPath, sourceBranch: 'other' });
  // Polls, because the merge doesn't wait for the announcement.
  await expect.poll(() => heard).toEqual([{ repositoryFolderPath, filePath: 'c.json', text: write('mine') }]);
});
