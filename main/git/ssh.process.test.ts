/*
 * Runs git requests against an SSH server that the test starts itself, with a window that answers
 * the questions from a script and records them. What a test expects is mostly the exact list of
 * questions, so one too many fails as surely as one too few. The tests share GIT_SSH_COMMAND in
 * the environment of this process, and it has to be set before the first request that uses ssh.
 * One test logs in with a password, the others use a key locked by a passphrase.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import type { CredentialQuestion } from '../../common/git/channels.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';
import { startGitSshServer } from '../../testing/servers/gitSshServer.ts';

test('over ssh, the person trusts an unknown host once, and types a password until it is right', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'shop.json': '{}' } });
  await using server = await startGitSshServer({ repository: remote, password: 'open sesame' });
  using place = createTestRepository();
  // The person's own list of hosts stays as it is.
  process.env['GIT_SSH_COMMAND'] = `ssh -F /dev/null -o UserKnownHostsFile=${join(place.folder, 'hosts')}`;

  // The clone uses up both answers. If the fetch after it asked again, it would get "asked too
  // often", and a fourth question would be in the list.
  const typed = ['wrong', 'open sesame'];
  using window = openGitWindow(({ kind }) =>
    kind === 'sshHost' ? { isHostTrusted: true } : { username: 'ann', password: typed.shift() ?? 'asked too often' },
  );
  const repositoryFolderPath = join(place.folder, 'clone');
  await window.request('git:cloneRepository', {
    repositoryUrl: server.address,
    destinationFolderPath: repositoryFolderPath,
  });
  await window.request('git:fetch', { repositoryFolderPath });

  // ssh writes a host with a port of its own in brackets, while the login question names the host
  // without the port.
  const host = `[${server.host}]:${server.port}`;
  const login = { kind: 'login', url: `ssh://${server.host}`, username: 'ann' };
  expect(window.questions).toEqual([
    { kind: 'sshHost', host, ip: host, keyType: 'ECDSA', fingerprint: expect.stringMatching(/^SHA256:/) as string },
    login,
    { ...login, errorMessage: 'Permission denied, please try again.' },
  ]);
});

/** A repository behind a key with the passphrase "open sesame". Each host is trusted at once. */
const createLockedByKey = async () => {
  const remote = createTestRepository({ isBare: true, files: { 'shop.json': '{}' } });
  const clone = createTestRepository({ cloneOf: remote.folder });
  const keyPath = join(clone.folder, '.git/ann');
  execFileSync('ssh-keygen', ['-q', '-t', 'ed25519', '-N', 'open sesame', '-f', keyPath]);
  const server = await startGitSshServer({ repository: remote, publicKey: readFileSync(`${keyPath}.pub`, 'utf8') });
  // The clone is made from the folder first, so that preparing it needs no passphrase. Only later
  // requests go through the server.
  clone.git('remote', 'set-url', 'origin', server.address);
  // No agent of this machine helps.
  const options = ['UserKnownHostsFile=/dev/null', 'StrictHostKeyChecking=no', 'IdentityAgent=none'];
  // Git hands this text to a shell, so no part of it may contain a space. As the host check is
  // off, the questions are about the key alone.
  const command = ['ssh', '-F', '/dev/null', '-i', keyPath, ...options.flatMap((option) => ['-o', option])];
  process.env['GIT_SSH_COMMAND'] = command.join(' ');
  return {
    repositoryFolderPath: clone.folder,
    keyPath,
    git: clone.git,
    [Symbol.asyncDispose]: () => server[Symbol.asyncDispose](),
  };
};

test('the passphrase of a key is asked for until it is right, and no file has it', async () => {
  await using locked = await createLockedByKey();
  const { repositoryFolderPath, keyPath } = locked;
  // ssh gives up after three wrong passphrases, so the first fetch uses "one" to "three" and
  // fails. The second begins anew with "four", which is wrong although it is to be saved, and
  // succeeds with "open sesame", which is not to be saved.
  const typed = ['one', 'two', 'three', 'four', 'open sesame'].map((passphrase, index) => ({
    passphrase,
    saveSSHPassphrase: index === 3,
  }));
  using window = openGitWindow(() => typed.shift());
  const fetch = (silent = false) => window.request('git:fetch', { repositoryFolderPath, silent });
  await expect(fetch()).rejects.toMatchObject({ code: 'couldNotReadFromRemoteRepository' });
  await fetch();
  // The background needs nobody.
  await fetch(true);
  const first: CredentialQuestion = { kind: 'sshPassphrase', keyPath, repositoryFolderPath };
  const again = { ...first, errorMessage: 'The passphrase is wrong, please try again.' };
  // Three questions of the first fetch and two of the second. The silent one adds none, though no
  // answers are left by then.
  expect(window.questions).toEqual([first, again, again, first, again]);

  // That of the failure, and none with a passphrase to keep.
  const files = readdirSync(homedir(), { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  expect(files.map(({ name }) => name)).toEqual(['QuorvelanGit.log']);
  const [log] = files.map(({ parentPath, name }) => readFileSync(join(parentPath, name), 'utf8'));
  // "three" is the last answer of the fetch that failed, the one whose error is logged.
  expect(log).not.toMatch(/three|open sesame/);
});

test('a commit is signed with a key whose passphrase the person types', async () => {
  await using locked = await createLockedByKey();
  const { repositoryFolderPath, keyPath } = locked;
  // The setting names the public half of the key, but the question is expected to name the private
  // one, as that is what the passphrase unlocks.
  const settings = { 'gpg.format': 'ssh', 'user.signingKey': `${keyPath}.pub`, 'commit.gpgSign': 'true' };
  for (const [name, value] of Object.entries(settings)) locked.git('config', name, value);
  writeFileSync(join(repositoryFolderPath, 'shop.json'), '{ }');
  using window = openGitWindow(() => ({ passphrase: 'open sesame', saveSSHPassphrase: false }));
  const words = { filePaths: ['shop.json'], commitMessage: 'Signed' };
  const { error } = await window.request('git:commitFiles', { repositoryFolderPath, ...words });
  expect(error).toBeUndefined();
  expect(window.questions).toEqual([{ kind: 'sshPassphrase', keyPath, repositoryFolderPath }]);
  // Git keeps the signature within the commit object, so its raw text shows whether the commit was
  // signed.
  expect(locked.git('cat-file', 'commit', 'HEAD')).toContain('BEGIN SSH SIGNATURE');
});

test('who gives no passphrase ends the operation', async () => {
  await using locked = await createLockedByKey();
  using window = openGitWindow();
  const { repositoryFolderPath } = locked;
  await expect(window.request('git:fetch', { repositoryFolderPath })).rejects.toMatchObject({
    code: 'authCanceledByUser',
  });
  // A wrong passphrase is asked for again, but a missing answer must end the operation at the
  // first question, with a code of its own.
  expect(window.questions).toHaveLength(1);
});
