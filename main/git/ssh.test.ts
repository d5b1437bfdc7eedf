/*
 * Clones and then fetches through an SSH server with a password, and compares all questions the
 * window was asked with the expected three. The window trusts the host and takes passwords from a
 * list, one for each login question. The list of known hosts lies in a temporary repository, so
 * both requests share it.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';
import { startGitSshServer } from '../../testing/servers/gitSshServer.ts';

test('over ssh, the person trusts an unknown host once, and types a password until it is right', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'shop.json': '{}' } });
  await using server = await startGitSshServer({ repository: remote, password: 'open sesame' });
  using place = createTestRepository();
  // The person's own list of hosts stays as it is.
  process.env['GIT_SSH_COMMAND'] = `ssh -F /dev/null -o UserKnownHostsFile=${join(place.folder, 'hosts')}`;

  const typed = ['wrong', 'open sesame'];
  using window = openGitWindow(({ kind }) =>
    kind === 'sshHost' ? { isHostTrusted: true } : { username: 'ann', password: typed.shift() ?? 'asked too often' },
  );
  const repositoryFolderPath = join(place.folder, 'clone');
  await window.request('git:cloneRepository', {
    repositoryUrl: server.address,
    destinationFolderPath: repositoryFolderPath,
  });
  // Both passwords are used up by the clone, so this passes only if the host and the login are
  // still known from there.
  await window.request('git:fetch', { repositoryFolderPath });

  const host = `[${server.host}]:${server.port}`;
  const login = { kind: 'login', url: `ssh://${server.host}`, username: 'ann' };
  expect(window.questions).toEqual([
    { kind: 'sshHost', host, ip: host, keyType: 'ECDSA', fingerprint: expect.stringMatching(/^SHA256:/) as string },
    login,
    { ...login, errorMessage: 'Permission denied, please try again.' },
  ]);
});
