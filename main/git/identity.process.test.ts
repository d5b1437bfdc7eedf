/*
 * Commits through the application as people whose name or address git doesn't know, and checks
 * what git has recorded or which refusal they get.
 */
import { userInfo } from 'node:os';
import { expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';

const { request } = openGitWindow();

test('who never told git a name commits under that of their account, unless git must not guess', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1' } });
  shop.git('config', '--remove-section', 'user');
  const commit = async (text: string) => {
    shop.write({ 'shop.json': text });
    const filePaths = ['shop.json'];
    const { error } = await request('git:commitFiles', {
      repositoryFolderPath: shop.folder,
      filePaths,
      commitMessage: text,
    });
    return error?.message ?? shop.git('log', '-1', '--format=%s %cn');
  };
  expect(await commit('second')).toBe(`second ${userInfo().username}`);

  shop.git('config', 'user.useConfigOnly', 'true');
  shop.git('config', 'user.name', 'Ann');
  // A name alone isn't enough: the address is still missing, and git may not guess it.
  expect(await commit('third')).toContain('git config user.email ann@example.com');
  // The refused attempt made no commit, so the one before is still the latest.
  expect(shop.git('log', '-1', '--format=%s')).toBe('second');

  shop.git('config', 'user.email', 'ann@work.example');
  expect(await commit('third')).toBe('third Ann');
});
