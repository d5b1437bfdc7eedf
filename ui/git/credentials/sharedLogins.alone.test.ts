/*
 * Runs the window's store against fake GitLab servers and a real clone, to show that git and the
 * provider share their logins in both directions. A login typed for git has to turn up as an
 * account, and a saved account has to answer git without a dialog. The rest covers the limits: a
 * removed account doesn't come back by itself, and a server keeps one account.
 */
import { beforeEach, expect, test } from 'vitest';
import { createTestRepository } from '../../../testing/gitRepository.ts';
import { startFakeGitlab } from '../../../testing/providers/fakeGitlab.ts';
import { answer, store } from '../../../testing/windowRun.ts';
import { removeAccount } from '../../providers/accounts.ts';
import { createConnection } from '../../providers/connectionForm.ts';
import { saveConnection, tryConnection } from '../../providers/connectionsDialog.ts';
import { fetchRemotes } from '../fetchRemotes.ts';
import { watchRepository } from '../watchRepository.ts';
import { openLocalRepository } from '../repository.ts';
import { findRepositoryAccount } from '../repositoryAccount.ts';
import { answerCredentialQuestions } from './credentials.ts';
import { adoptGitLogin } from './sharedLogins.ts';

// Both have to be in place before a repository is opened, or git's question for a login would find
// nobody to answer it.
beforeEach(() => {
  store.dispatch(watchRepository);
  store.dispatch(answerCredentialQuestions);
});

test('who logs in for git is known to the provider, and the other way round', { timeout: 60_000 }, async () => {
  await using gitlab = await startFakeGitlab({ 'shop.json': '{}' });
  using clone = createTestRepository({ cloneOf: gitlab.repository.folder });
  clone.git('remote', 'set-url', 'origin', `${gitlab.origin}/shop/shop.git`);

  // Not awaited yet, because opening waits for the login that the next line gives; awaiting it
  // here would hang.
  const opened = store.dispatch(openLocalRepository(clone.folder));
  await answer({ username: 'ann', password: 'glpat-ann' });
  await opened;
  // Polled, since credentials.ts gives git its answer without waiting for adoptGitLogin to check
  // and save the account.
  await expect.poll(() => findRepositoryAccount(store.getState())).toMatchObject({ username: 'ann', userId: '11' });
  expect(store.getState().gitContext.isRepoCredentialsValid).toBe(true);

  // Another server, which only the account knows.
  await using other = await startFakeGitlab({ 'shop.json': '{}' });
  // An address as copied from a clone, with a user and a slash at the end. The account is expected
  // under the bare origin.
  const copied = `${other.origin.replace('//', '//bob:copied@')}/`;
  const connection = { ...createConnection('gitlabServer', copied), accessToken: 'glpat-bob' };
  await store.dispatch(saveConnection({ connection: await store.dispatch(tryConnection(connection)) }));
  expect(store.getState().providerAccounts).toMatchObject([{ username: 'ann' }, { domain: other.origin }]);
  clone.git('remote', 'set-url', 'origin', `${other.origin}/shop/shop.git`);
  // The background asks no person.
  await store.dispatch(fetchRemotes({ silent: true }));
  expect(store.getState()).toMatchObject({ dialogs: [], gitContext: { isRepoCredentialsValid: true } });

  // Git can still log in there, but nobody has asked for it.
  await store.dispatch(removeAccount({ ...connection, domain: other.origin }));
  // Without a login passed in, adoptGitLogin stops at a host listed in partedDomains, before it
  // reads git's own store.
  await store.dispatch(adoptGitLogin({ url: `${other.origin}/shop/shop.git` }));
  expect(store.getState().providerAccounts).toMatchObject([{ username: 'ann' }]);
});

test('a server has one account, and what the person types counts', async () => {
  await using gitlab = await startFakeGitlab({});
  for (const name of ['ann', 'bob']) {
    const connection = { ...createConnection('gitlabServer', gitlab.origin), accessToken: `glpat-${name}` };
    await store.dispatch(saveConnection({ connection: await store.dispatch(tryConnection(connection)) }));
  }
  // toMatchObject also compares the length of arrays, so this fails if ann's account is still
  // there beside bob's.
  expect(store.getState().providerAccounts).toMatchObject([{ username: 'bob' }]);
});
