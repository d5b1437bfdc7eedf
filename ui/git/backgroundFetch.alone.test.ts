/*
 * Runs the background fetch against real repositories: one clone pushes a commit, and the window
 * that has the other clone open must count it unasked. The remote then moves behind a password,
 * which must end in invalid credentials and no dialog.
 */
import { expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { startGitServer } from '../../testing/servers/gitServer.ts';
import { host, store } from '../../testing/windowRun.ts';
import { gitOptions } from '../store/gitOptions.ts';
import { startBackgroundFetch } from './backgroundFetch.ts';
import { answerCredentialQuestions } from './credentials/credentials.ts';
import { watchRepository } from './watchRepository.ts';
import { gitContextChanged } from './gitContext.ts';
import { openLocalRepository } from './repository.ts';

test('new commits of others show by themselves; where a password is missing, nobody is asked unbidden', async () => {
  using remote = createTestRepository({ isBare: true, files: { 'shop.json': '{}' } });
  using own = createTestRepository({ cloneOf: remote.folder });
  using other = createTestRepository({ cloneOf: remote.folder });
  store.dispatch(answerCredentialQuestions);
  store.dispatch(watchRepository);
  // The unit is seconds, so the timer ticks every 1000 ms.
  store.dispatch(gitOptions.change({ autoDetectRemoteTimeout: 1 }));
  await store.dispatch(openLocalRepository(own.folder));
  startBackgroundFetch({ host, store });

  other.commit('Of somebody else', { 'shop.json': '{ }' });
  other.git('push', '--quiet');
  await expect.poll(() => store.getState().gitContext.commitsToPull).toBe(1);

  const server = await startGitServer({ repository: remote, password: 'secret' });
  own.git('remote', 'set-url', 'origin', server.address);
  // Once this is false, fetchUnasked returns early on each tick, so the missing password isn't met
  // again and again.
  await expect.poll(() => store.getState().gitContext.isRepoCredentialsValid).toBe(false);
  expect(store.getState().dialogs).toEqual([]);
  // Without remotes getWantedFetch gives undefined, and the store's subscriber clears the
  // interval, which would otherwise go on ticking.
  store.dispatch(gitContextChanged({ remotes: [] }));
});
