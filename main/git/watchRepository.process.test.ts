/*
 * Runs git requests through a test window against a repository in a folder, and checks what the
 * window learns of changes made outside it. The first test holds a commit open with a hook and
 * expects a pushed event in the meantime; the second asks for the list again after each change.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';

test('what others change is shown, even while a request of the window doesn’t end', async () => {
  using window = openGitWindow();
  using repository = createTestRepository({ files: { 'notes.txt': 'First' } });
  const { folder: repositoryFolderPath } = repository;
  const heard: string[] = [];
  window.listen('git:filesChanged', ({ updatedFiles }) => heard.push(...updatedFiles.map(({ filePath }) => filePath)));
  await window.request('git:getLocalRepositoryData', {
    repositoryFolderPath,
    quorvelanModelDetectionType: 'qzvSuffix',
  });

  // Git runs this hook in the top folder of the work tree, so the commit can't end before end.txt
  // appears there.
  const hook = '#!/bin/sh\nwhile ! test -e end.txt; do sleep 0.1; done\n';
  writeFileSync(join(repositoryFolderPath, '.git/hooks/pre-commit'), hook, { mode: 0o755 });
  repository.write({ 'notes.txt': 'Second' });
  const words = { repositoryFolderPath, filePaths: ['notes.txt'], commitMessage: 'Second' };
  const committing = window.request('git:commitFiles', words);
  repository.write({ 'others.txt': 'New' });
  // The watch waits about 2 seconds for running requests, 20 waits of 100 ms, then reads anyway.
  // The limit of 10 seconds leaves room for that and for git.
  await vi.waitFor(() => expect(heard).toContain('others.txt'), { timeout: 10_000 });

  repository.write({ 'end.txt': '' });
  expect((await committing).error).toBeUndefined();
});

test('a refresh lists the files as they are, whether others have changed them in git or only in the folder', async () => {
  using window = openGitWindow();
  using repository = createTestRepository({ files: { 'a.txt': '1' } });
  const request = { repositoryFolderPath: repository.folder, quorvelanModelDetectionType: 'qzvSuffix' } as const;
  const list = async () => {
    const { files } = await window.request('git:getLocalRepositoryData', { ...request, isRefresh: true });
    return files.map(({ filePath }) => filePath);
  };
  expect(await list()).toEqual(['a.txt']);
  repository.git('mv', 'a.txt', 'b.txt');
  repository.commit('Renamed');
  expect(await list()).toEqual(['b.txt']);
  repository.write({ 'c.txt': '1' });
  expect(await list()).toEqual(['b.txt', 'c.txt']);
});
