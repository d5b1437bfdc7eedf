/*
 * Tests logins, abandoned clones and certificates by sending requests through a test window to
 * local servers. `createLockedClone` supplies a clone whose remote wants a password, and the
 * function given to `openGitWindow` supplies the answers to its questions; without such a
 * function, questions for a login are refused. `window.questions` collects what was asked, so the
 * tests compare it to prove both that a question came and that none did.
 */
import { chmodSync, existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type RequestListener } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { isCancellation } from '../../common/cancellation.ts';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';
import { createCertificate } from '../../testing/servers/certificate.ts';
import { serveRepository, startGitServer } from '../../testing/servers/gitServer.ts';
import { listen } from '../../testing/servers/listen.ts';

const password = 'open sesame';

/** A clone whose next fetch needs a password: that of "ann". */
const createLockedClone = async () => {
  const remote = createTestRepository({ isBare: true, files: { 'shop.json': '{}' } });
  const server = await startGitServer({ repository: remote, password });
  const clone = createTestRepository({ cloneOf: remote.folder });
  // The clone is made from the folder and gets the server's address afterwards, so that the
  // preparation itself needs no login.
  clone.git('remote', 'set-url', 'origin', server.address);
  return {
    address: server.address,
    clone,
    repositoryFolderPath: clone.folder,
    // The server stops before the folder that it serves is removed.
    [Symbol.asyncDispose]: async () => {
      await server.stop();
      remote[Symbol.dispose]();
      clone[Symbol.dispose]();
    },
  };
};

test('a wrong password is asked for again, with what the server said, and the right one never again', async () => {
  await using locked = await createLockedClone();
  // Each question takes the next entry. A third question would get "asked too often", which the
  // server refuses, so it would show up in the list below.
  const typed = ['wrong', password];
  using window = openGitWindow(() => ({ username: 'ann', password: typed.shift() ?? 'asked too often' }));
  const { repositoryFolderPath, address } = locked;

  const destinationFolderPath = join(repositoryFolderPath, 'second');
  await window.request('git:cloneRepository', { repositoryUrl: address, destinationFolderPath });
  // This fetch runs in another folder than the clone, but at the same server. It passes without a
  // question because the password that worked for the clone is used again.
  await window.request('git:fetch', { repositoryFolderPath, silent: true });
  const url = new URL(address).origin;
  // The second question carries the server's complaint about "wrong". The first has no
  // `errorMessage`, since nothing had failed yet.
  expect(window.questions).toEqual([
    { kind: 'login', url },
    { kind: 'login', url, errorMessage: expect.stringContaining('Authentication failed') as string },
  ]);
});

test('a login in an address is handed to git unseen, and stands in no file', async () => {
  await using locked = await createLockedClone();
  using window = openGitWindow();
  const { address, repositoryFolderPath } = locked;
  // The space in the password has to be encoded in an address: "://" becomes
  // "://ann:open%20sesame@".
  const repositoryUrl = address.replace('://', `://ann:${encodeURIComponent(password)}@`);
  const destinationFolderPath = join(repositoryFolderPath, 'second');
  await window.request('git:cloneRepository', { repositoryUrl, destinationFolderPath });
  // The new clone's configuration holds the address without the login, so this fetch passes with
  // what the window remembers from the clone.
  await window.request('git:fetch', { repositoryFolderPath: destinationFolderPath });

  expect(window.questions).toEqual([]);
  // The line break belongs to the check: the line must end after the plain address.
  expect(readFileSync(join(destinationFolderPath, '.git/config'), 'utf8')).toContain(`url = ${address}\n`);
});

test('a refusal ends the operation, and the background disturbs nobody', async () => {
  await using locked = await createLockedClone();
  using window = openGitWindow();
  const { repositoryFolderPath } = locked;
  const fetch = (silent: boolean) => window.request('git:fetch', { repositoryFolderPath, silent });

  await expect(fetch(true)).rejects.toMatchObject({ code: 'authCanceledByUser' });
  await expect(fetch(false)).rejects.toMatchObject({ code: 'authCanceledByUser' });
  // Both fetches end with the same error code, but the question of the silent one is marked, so
  // that a window can tell them apart. The other question doesn't have the mark at all.
  expect(window.questions.map(({ isInBackground }) => isInBackground)).toEqual([true, undefined]);
});

test('in the background, the credential manager beside git asks nobody either', async () => {
  await using locked = await createLockedClone();
  using window = openGitWindow();
  const { repositoryFolderPath, clone } = locked;
  const told = join(repositoryFolderPath, 'told');
  // Git runs a helper that begins with "!" in a shell and appends the action as an argument. Git
  // also calls helpers to store and to erase, so the script notes the variable for "get" alone. It
  // prints no login, so git has to go on and ask the window, which refuses.
  clone.git(
    'config',
    'credential.helper',
    `!tell() { test "$1" = get && echo "$GCM_INTERACTIVE" >> '${told}'; }; tell`,
  );
  for (const silent of [true, false]) {
    await expect(window.request('git:fetch', { repositoryFolderPath, silent })).rejects.toThrow('canceled');
  }
  // The silent fetch has written "0", which forbids the manager to open a dialog. The other one
  // has written an empty line: there the variable isn't set, and the manager may ask.
  expect(readFileSync(told, 'utf8')).toBe('0\n\n');
});

test('a login that is sent along is tried once, at no other server than that of the default remote', async () => {
  await using locked = await createLockedClone();
  await using other = await createLockedClone();
  using window = openGitWindow();
  // The fetch goes to both remotes, and both servers want the same password. So the login that is
  // sent along would work at the second one too, if it were offered there.
  locked.clone.git('remote', 'add', 'another', other.address);
  const { repositoryFolderPath } = locked;
  const gitCredentialsToSetUp = { username: 'ann', password };

  await expect(window.request('git:fetch', { repositoryFolderPath, gitCredentialsToSetUp })).rejects.toMatchObject({
    code: 'authCanceledByUser',
  });
  // The list must match in length as well: there is one question, and it concerns the second
  // server. The default remote took the login without asking.
  expect(window.questions).toMatchObject([{ url: new URL(other.address).origin }]);
});

test('a wrong password in the address is no endless loop, and no log has it', async () => {
  await using locked = await createLockedClone();
  using window = openGitWindow();
  const { repositoryFolderPath, address } = locked;
  locked.clone.git('remote', 'set-url', 'origin', address.replace('//', '//ann:pa55word@'));

  // The error is the server's refusal and not a cancellation, so the operation ended by itself
  // instead of trying the same address again.
  await expect(window.request('git:fetch', { repositoryFolderPath })).rejects.toThrow('Authentication failed');
  const log = readFileSync(join(homedir(), 'Documents/QuorvelanLogs/QuorvelanGit.log'), 'utf8');
  // The first value shows that the failure did reach the log. Without it, an empty log would pass
  // the second check as well.
  expect([log.includes('Authentication failed'), log.includes('pa55word')]).toEqual([true, false]);
});

test("a login in git's own store needs no question, and can be read from there", async () => {
  // Git reads this file as the user's configuration. Its helper "store" keeps logins in a file,
  // where later git processes find them.
  writeFileSync(join(homedir(), '.gitconfig'), '[credential]\n\thelper = store\n');
  await using locked = await createLockedClone();
  using window = openGitWindow();
  const { repositoryFolderPath, address } = locked;
  // Nothing is stored yet, which gives undefined and no error.
  expect(await window.request('git:extractGitCredentialsFromCredentialsStore', { repoRemoteUrl: address })).toBe(
    undefined,
  );

  await window.request('git:setGitCredentialsToCredentialsStore', { url: address, username: 'ann', password });
  const stored = await window.request('git:extractGitCredentialsFromCredentialsStore', { repoRemoteUrl: address });
  // The stored password comes back under the name `token`.
  expect(stored).toEqual({ username: 'ann', token: password });
  await window.request('git:fetch', { repositoryFolderPath });
  expect(window.questions).toEqual([]);
});

test('what git has stored for another organization of the server is no wrong answer of the window', async () => {
  writeFileSync(join(homedir(), '.gitconfig'), '[credential]\n\thelper = store\n');
  await using locked = await createLockedClone();
  using window = openGitWindow(() => ({ username: 'ann', password }));
  const { repositoryFolderPath, address: url } = locked;
  // Git finds bob's login first and the server refuses it. That failure belongs to the store, so
  // the window's first question must come without an `errorMessage`.
  await window.request('git:setGitCredentialsToCredentialsStore', { url, username: 'bob', password: 'another' });
  await window.request('git:fetch', { repositoryFolderPath });
  expect(window.questions).toEqual([{ kind: 'login', url: new URL(url).origin, repositoryFolderPath }]);
});

test('a copy that is given up ends at once, and leaves nothing behind', async () => {
  using window = openGitWindow();
  using parent = createTestRepository();
  // The server notes that a request has come and never answers it, so the clone hangs until it is
  // canceled.
  const asked = Promise.withResolvers<void>();
  await using server = await listen(createServer(() => asked.resolve()));
  const destinationFolderPath = join(parent.folder, 'copy');
  const copying = window.request('git:cloneRepository', {
    repositoryUrl: `http://${server.host}:${server.port}/shop.git`,
    destinationFolderPath,
  });
  // Canceling makes sense once git is waiting for the server. The race includes the clone itself,
  // so that one that fails early doesn't leave the test waiting for a request that never comes.
  await Promise.race([copying, asked.promise]);
  await window.request('git:cancelCloning');
  await expect(copying).rejects.toSatisfy(isCancellation);
  expect(existsSync(destinationFolderPath)).toBe(false);
});

test.runIf(process.platform !== 'win32')(
  'a copy that is given up can be begun again, also where git is ended before it tidies up',
  async () => {
    using window = openGitWindow();
    using parent = createTestRepository();
    // A script in place of git: the loop leaves the last argument, the destination, in `last`. It
    // creates the folder as a clone would and then sleeps. With `exec`, the sleeping process takes
    // the place of the shell, so ending it leaves no child behind, and nothing tidies up the
    // folder.
    parent.write({ git: '#!/bin/sh\nfor last; do :; done\nmkdir -p "$last/.git"\nexec sleep 60\n' });
    const gitBinaryPath = join(parent.folder, 'git');
    const destinationFolderPath = join(parent.folder, 'copy');
    chmodSync(gitBinaryPath, 0o755);
    await window.request('git:setGitBinaryPath', { gitBinaryPath });
    const copying = window.request('git:cloneRepository', { repositoryUrl: parent.folder, destinationFolderPath });
    // The clone may be canceled as soon as the half-made folder exists; earlier, there would be
    // nothing to tidy up.
    await expect.poll(() => existsSync(join(destinationFolderPath, '.git'))).toBe(true);
    await window.request('git:cancelCloning');
    await expect(copying).rejects.toSatisfy(isCancellation);
    await window.request('git:setGitBinaryPath', { gitBinaryPath: null });
    // The folder itself may stay, since git clones into an existing folder if it is empty. A
    // remaining ".git" would make the next try fail.
    expect(readdirSync(destinationFolderPath)).toEqual([]);
  },
);

test("a company's own certificate authority is trusted at the server of the connection alone", async () => {
  using remote = createTestRepository({ isBare: true, files: { 'shop.json': '{}' } });
  using place = createTestRepository();
  const certificate = createCertificate('localhost');
  // The server's own certificate is written as the authority file, so a client that is given this
  // file accepts the server.
  place.write({ 'authority.pem': certificate.cert });
  const serve = (...[request, response]: Parameters<RequestListener>) =>
    serveRepository(remote.folder, request, response);
  await using server = await listen(createSecureServer(certificate, serve));
  using window = openGitWindow();
  // Both calls use the same address and the same authority, and differ in the domain of the
  // connection alone.
  const clone = (domain: string) =>
    window.request('git:cloneRepository', {
      repositoryUrl: `https://localhost:${server.port}/shop.git`,
      destinationFolderPath: join(place.folder, 'clone'),
      connectionOptions: { domain, useCustomCa: true, sslCustomCaPath: join(place.folder, 'authority.pem') },
    });
  // The domain is another one, so the authority isn't used and the certificate is refused. The
  // second clone has the same destination, so the failed one must not leave files there.
  await expect(clone('git.example.com')).rejects.toMatchObject({ code: 'sslCertificateValidationFailed' });
  await clone(`localhost:${server.port}`);
  expect(existsSync(join(place.folder, 'clone/shop.json'))).toBe(true);
});
