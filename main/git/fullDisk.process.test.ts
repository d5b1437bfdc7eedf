/*
 * Pulls with a git whose file size is limited, then checks that the pull fails and that the status
 * is what it was before. This is done for a fast-forward, for diverged histories and for a file
 * that both sides have changed. In between, a pull with the usual git has to succeed from the
 * state that the failures left.
 */
import { chmodSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';

const { request } = openGitWindow();

/** A git that can't write more than some kilobytes into a file, as on a full disk. */
const script = `#!/bin/sh\ntrap '' XFSZ\nulimit -f 40\nexec git "$@"\n`;

test.runIf(process.platform !== 'win32')(
  'what git couldn’t write whole is as before, and what the person has changed stays',
  async () => {
    const files = { 'a.json': '1', 'gone.json': '1', 'long.json': '1', 'own.json': 'long', 'shop.json': '1' };
    using remote = createTestRepository({ files });
    using shop = createTestRepository({ cloneOf: remote.folder });
    // Each repetition has 3 bytes in UTF-8, so the file has 300,000, far above the limit. Such
    // repetitive text takes little room in git's compressed objects.
    const long = 'ä\n'.repeat(100_000);
    rmSync(join(remote.folder, 'gone.json'));
    remote.commit('Long', { 'a.json': '2', 'long.json': long, 'more/long.json': long, 'shop.json': '2' });
    // The script lies inside .git, where it doesn't appear in the compared status.
    shop.write({ 'own.json': '', 'new.json': '', '.git/full': script });
    chmodSync(join(shop.folder, '.git/full'), 0o755);
    const repositoryFolderPath = shop.folder;
    const pull = () => request('git:pullCommits', { repositoryFolderPath, sourceBranch: 'origin/main' });
    const pullOntoFullDisk = async (status = ' M own.json\n?? new.json') => {
      await request('git:setGitBinaryPath', { gitBinaryPath: join(shop.folder, '.git/full') });
      const { error } = await pull();
      await request('git:setGitBinaryPath', { gitBinaryPath: null });
      expect(error?.message).toContain('unable to write');
      expect(shop.git('status', '--porcelain')).toBe(status);
    };
    await pullOntoFullDisk();
    // The empty commit makes the histories diverge without touching a file, so the next pull can't
    // just fast-forward.
    shop.git('commit', '--quiet', '--allow-empty', '--message=Mine');
    await pullOntoFullDisk();

    expect((await pull()).error).toBeUndefined();
    expect(shop.read('more/long.json')).toBe(long);

    // Of what both have changed, git first writes all versions beside the file.
    remote.commit('Longer', { 'long.json': `${long}2` });
    shop.commit('Longer here', { 'long.json': `${long}3` });
    await pullOntoFullDisk('');
  },
);
