/*
 * Tries opening, cloning, refreshing and adding remotes with real repositories and local servers,
 * through the store of a window. Where a dialog is expected, the action is dispatched without
 * waiting, the dialog is answered, and only then is the result awaited. Waiting for the result
 * first would hang, since the action itself waits for the answer.
 */
import { mkdirSync } from 'node:fs';
import { createServer } from 'node:https';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { answer, host, pathOf, store } from '../../testing/windowRun.ts';
import { createCertificate } from '../../testing/servers/certificate.ts';
import { startGitServer } from '../../testing/servers/gitServer.ts';
import { listen } from '../../testing/servers/listen.ts';
import { saveAccount } from '../providers/accounts.ts';
import { pullCommits } from './actions/merging.ts';
import { addNewRemote } from './newRemote/addRemote.ts';
import { cloneRepository, openLocalRepository, refreshLocalRepositoryData } from './repository.ts';

afterEach(() => {
  // The variable belongs to the whole process, so it would otherwise replace ssh in the tests that
  // follow.
  delete process.env['GIT_SSH_COMMAND'];
});

test('a folder inside of a repository leads to its root', async () => {
  using repository = createTestRepository({ files: { 'models/sales/shop.json': '{}' } });
  // The first attempt only finds the root and offers it. After "open", the same action runs again
  // with the root as its path.
  const opened = store.dispatch(openLocalRepository(join(repository.folder, 'models/sales')));
  expect(await answer('open')).toContain(repository.folder);
  expect(await opened).toBe(true);
  expect(store.getState().gitContext.repositoryFolderPath).toBe(repository.folder);
});

test('a repository whose folder is gone leaves the recent ones when it is opened', async () => {
  const paths = () => store.getState().recent.recentRepositories.map(({ path }) => path);
  using kept = createTestRepository({ files: { 'shop.json': '{}' } });
  await store.dispatch(openLocalRepository(kept.folder));
  // This one is disposed of by hand instead of with "using", because its folder has to vanish in
  // the middle of the test.
  const gone = createTestRepository({ files: { 'shop.json': '{}' } });
  await store.dispatch(openLocalRepository(gone.folder));
  gone[Symbol.dispose]();
  // The repository opened last comes first, and a vanished folder stays in the list until somebody
  // tries to open it.
  expect(paths()).toEqual([gone.folder, kept.folder]);

  const opened = store.dispatch(openLocalRepository(gone.folder));
  expect(await answer()).toContain('exist');
  expect(await opened).toBe(false);
  expect(paths()).toEqual([kept.folder]);
});

const repositoryUrl = 'git@models.example.com:sales/shop.git';

// In the second case, the path of the file to mend has to be taken from what ssh said and repeated
// in the advice.
test.each([
  ['Permission denied (publickey).', `access to ${repositoryUrl}`],
  [
    'WARNING: REMOTE HOST IDENTIFICATION HAS CHANGED!\nAdd correct host key in /home/ann/hosts to get rid of this message.',
    'remove the old key from this file, then try again.\n\n/home/ann/hosts',
  ],
])('who can’t clone reads what to do: %s', async (said, advice) => {
  // Git runs this through a shell and appends its own arguments, which the final ":" takes up. The
  // message stands in single quotes, so it mustn't contain any. Code 255 is how ssh reports a
  // failure of its own.
  process.env['GIT_SSH_COMMAND'] = `echo '${said}' >&2; exit 255; :`;
  const destinationFolderPath = pathOf('clone');
  mkdirSync(destinationFolderPath, { recursive: true });
  const cloned = store.dispatch(cloneRepository({ repositoryUrl, destinationFolderPath }));
  expect(await answer()).toContain(advice);
  expect(await cloned).toBe(false);
});

test('who has to name a certificate authority comes to the connection with that server', async () => {
  await using server = await listen(createServer(createCertificate('localhost')));
  // With two connections saved, the test shows that the one with the address of the server is
  // selected, port included, and not simply the first.
  for (const domain of ['git.example.com', `localhost:${server.port}`]) {
    const connection = { id: domain, provider: 'gitlabServer', domain, connectWith: 'token' } as const;
    await store.dispatch(saveAccount(connection));
  }
  const cloned = store.dispatch(
    cloneRepository({
      repositoryUrl: `https://localhost:${server.port}/sales/shop.git`,
      destinationFolderPath: pathOf('clone'),
    }),
  );
  expect(await answer('manage')).toContain('certificate authority');
  // The dialog with the connections opens some time after the box was answered, hence the polling.
  await expect
    .poll(() => store.getState().dialogs[0]?.request)
    .toMatchObject({ selectedConnectionId: `localhost:${server.port}` });
  await answer();
  // Being led to the connections doesn't repeat the clone: this attempt still counts as failed.
  expect(await cloned).toBe(false);
});

test('who gives no password at a refresh is told that one is missing, until a pull has got it', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'shop.json': '{}' } });
  using own = createTestRepository({ cloneOf: remote.folder });
  await using server = await startGitServer({ repository: remote, password: 'secret' });
  // The copy was made straight from the folder, which takes no password. Only from here on does
  // its origin point to the server that wants one.
  own.git('remote', 'set-url', 'origin', server.address);
  let password = '';
  // The function reads the variable at each question, so changing it later changes the next
  // answer. Undefined stands for a person who gives no password.
  host.main.answer('git:askCredentials', () => (password === '' ? undefined : { username: 'ann', password }));
  const isTold = () => !store.getState().gitContext.isRepoCredentialsValid;
  await store.dispatch(openLocalRepository(own.folder));
  // Opening doesn't wait for its fetch, but a refresh does, so the state can be checked right
  // after it.
  await store.dispatch(refreshLocalRepositoryData);
  expect(isTold()).toBe(true);

  password = 'secret';
  expect(await store.dispatch(pullCommits())).toBe(true);
  expect(isTold()).toBe(false);
});

test('a remote that can’t be reached is typed but once, and then mended', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'shop.json': '{}' } });
  using own = createTestRepository({ files: { 'shop.json': '{}' } });
  await store.dispatch(openLocalRepository(own.folder));
  const added = store.dispatch(addNewRemote);
  // The added "x" makes a path where no repository lies, so the remote can't be reached.
  const typed = { remoteName: 'team', remoteUrl: `${remote.folder}x` };
  await answer(typed);
  expect(await answer()).toContain(`the repository url ${typed.remoteUrl} is wrong`);
  // The form comes back with what was typed before, so only the address has to be corrected.
  await expect.poll(() => store.getState().dialogs[0]?.request).toEqual(typed);
  await answer({ ...typed, remoteUrl: remote.folder });
  await added;
  expect(own.git('remote', 'get-url', 'team')).toBe(remote.folder);
});
