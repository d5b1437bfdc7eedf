/*
 * Has a merge with a conflict committed twice, once refused by the hook for commits and once let
 * through with the hooks of a merge.
 */
import { chmodSync, existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';

const { request } = openGitWindow();

test('where nobody may commit, a merge that nobody was asked about is still made', async () => {
  using repository = createTestRepository({ files: { 'shop.json': '1' } });
  const { folder, git } = repository;
  git('checkout', '--quiet', '-b', 'other');
  repository.commit('Other', { 'shop.json': '2' });
  git('checkout', '--quiet', 'main');
  repository.commit('Mine', { 'shop.json': '3' });
  // The first hook refuses each commit. The other two only leave a file, which shows that they
  // ran.
  const hooks = {
    'pre-commit': 'echo "Not on main."; exit 1',
    'pre-merge-commit': 'touch asked',
    'commit-msg': 'touch read',
  };
  for (const [name, script] of Object.entries(hooks)) {
    // The space and the apostrophe check that the path is quoted in the scripts that call these
    // hooks.
    repository.write({ [`it's hooks/${name}`]: `#!/bin/sh\n${script}\n` });
    chmodSync(join(folder, "it's hooks", name), 0o755);
  }
  git('config', 'core.hooksPath', "it's hooks");

  const merge = { repositoryFolderPath: folder, sourceBranch: 'other' };
  expect((await request('git:mergeBranch', merge)).mergeConflicts).toHaveLength(1);
  repository.write({ 'shop.json': '4' });
  const end = { repositoryFolderPath: folder, mergeType: 'markAsResolved' } as const;
  expect((await request('git:resolveConflicts', end)).error?.message).toContain('Not on main.');
  expect((await request('git:resolveConflicts', { ...end, isUnasked: true })).error).toBeUndefined();
  expect(git('log', '-1', '--format=%s')).toBe("Merge branch 'other'");
  // Git itself runs pre-merge-commit only for merges without conflicts, so "asked" shows that it
  // took the place of pre-commit.
  expect(['asked', 'read'].map((name) => existsSync(join(folder, name)))).toEqual([true, true]);
});
