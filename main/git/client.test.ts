/*
 * Checks how a Mac's own git is treated before and after the developer tools appear, by faking the
 * platform and putting a temporary folder first on the path.
 */
import { chmodSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { checkGitClient } from './client.ts';

const platform = process.platform;
afterEach(() => {
  Object.defineProperty(process, 'platform', { value: platform });
  vi.unstubAllEnvs();
});

test('a Mac’s own git is only started where the developer tools are', async () => {
  Object.defineProperty(process, 'platform', { value: 'darwin' });
  const folder = mkdtempSync(join(tmpdir(), 'tools-'));
  vi.stubEnv('PATH', `${folder}:/usr/bin:/bin`);
  // Gives true for a version that begins with a digit, and the message if the check fails.
  const isReady = () =>
    checkGitClient({ useSystemGitClient: false, gitBinaryPath: '/usr/bin/git' }).then(
      ({ gitVersion }) => /^\d/.test(gitVersion),
      ({ message }: Error) => message,
    );
  expect(await isReady()).toContain('xcode-select --install');
  // A script without commands ends with status 0, which counts as success.
  writeFileSync(join(folder, 'xcode-select'), '#!/bin/sh\n');
  chmodSync(join(folder, 'xcode-select'), 0o755);
  expect(await isReady()).toBe(true);
});
