/*
 * Runs ensureRemote in a window store whose host only records the channels it is asked on. Each
 * case sets the known remotes, answers the question if there is one, and compares the outcome with
 * what was requested.
 */
import { expect, test } from 'vitest';
import type { Host } from '../../host/host.ts';
import { createWindowStore } from '../../store/store.ts';
import { gitContextChanged } from '../gitContext.ts';
import { ensureRemote } from './setRemote.ts';

const upstream = { name: 'upstream', ref: 'https://git.example/ann/models.git' };

test.each([
  ['a new remote is added without a question', [], undefined, true],
  ['a yes lets a known one lead elsewhere', [upstream], 'yes', true],
  ['a no leaves it as it is', [upstream], 'no', false],
  ['and so does closing the question', [upstream], undefined, false],
])('%s', async (_, remotes, answer, isSet) => {
  const asked: unknown[] = [];
  // The empty object counts as a result; setRemote takes only undefined for a failure.
  const main = { request: async (channel: string) => (asked.push(channel), {}) };
  const { dispatch, getState } = createWindowStore({ services: { host: { main } as unknown as Host } });
  dispatch(gitContextChanged({ remotes }));
  const ensured = dispatch(
    ensureRemote({
      remoteName: 'upstream',
      remoteUrl: 'https://git.example/bob/models.git',
      title: 'Submit for review',
      warning: 'GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_UPSTREAM_REMOTE_REPLACE_WARNING',
    }),
  );
  // The question has to be open before anything is awaited: one with a known remote, none without.
  expect(getState().dialogs).toHaveLength(remotes.length);
  getState().dialogs[0]?.answer(answer);

  expect(await ensured).toBe(isSet);
  expect(asked).toEqual(isSet ? ['git:addNewRemote'] : []);
});
