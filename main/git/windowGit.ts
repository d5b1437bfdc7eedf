import { homedir } from 'node:os';
import { setTimeout } from 'node:timers/promises';
import { createCancellation } from '../../common/cancellation.ts';
import type { ConnectionOptions, Credentials } from '../../common/git/channels.ts';
import type { ModelDetectionType } from '../../common/git/records.ts';
import type { Peer } from '../../common/messages/peer.ts';
import type { Login, PassphraseStore } from './askpass/attempt.ts';
import { logGitError } from './gitLog.ts';
import { openRepository, type Repository } from './repository.ts';
import { removeUpdate, type PendingUpdate } from './sourceBranchUpdate.ts';
import { findUntrusted, nameOf, trustRepository } from './trust.ts';
import type { RepositoryWatch } from './watchRepository.ts';

interface Request {
  /** Undefined if there is no repository yet. */
  readonly repositoryFolderPath?: string;
  readonly connectionOptions?: ConnectionOptions | undefined;
  readonly silent?: boolean | undefined;
  /** Cancels the transfers of this request, even if the window stays open. */
  readonly signal?: AbortSignal | undefined;
}

/** The state that the requests of a window share. It ends with the window at the latest. */
export interface WindowGit {
  detection: ModelDetectionType;
  update?: PendingUpdate | undefined;
  watch?: RepositoryWatch | undefined;
  /** The hash of the stash that was applied last, if it has left conflicts. */
  conflictingStash?: string | undefined;
  cloning?: AbortController | undefined;
  /** Opens a repository whose commands ask this window for passwords. */
  readonly open: (request: Request, sent?: Credentials & { readonly host: string }) => Repository;
  /**
   * Asks whether the person trusts a folder, before the first command that could run foreign programs. "No" cancels the
   * operation.
   */
  readonly askForTrust: (folder: string) => Promise<void>;
  /** Runs a request about a repository. */
  readonly run: <Answer>(request: () => Promise<Answer>) => Promise<Answer>;
  /** Resolves when no such request is running, or soon: one may wait for a password or a server. */
  readonly whenIdle: () => Promise<void>;
  /** Closes the window's current repository. */
  readonly close: () => Promise<void>;
}

export const createWindowGit = (window: Peer, passphrases: PassphraseStore): WindowGit => {
  const life = new AbortController();
  const questions = new Map<string, Promise<boolean>>();
  let runningCount = 0;
  const state: WindowGit = {
    detection: 'qzvSuffix',
    open: ({ repositoryFolderPath, connectionOptions, silent, signal }, sent) => {
      const place = repositoryFolderPath === undefined ? {} : { repositoryFolderPath };
      const ask: Login['ask'] = (question) =>
        window.request('git:askCredentials', { ...question, ...place, ...(silent && { isInBackground: true }) });
      return openRepository(repositoryFolderPath ?? homedir(), {
        connectionOptions,
        signal: signal ? AbortSignal.any([life.signal, signal]) : life.signal,
        login: { sent, passphrases, ask, silent },
        onMergingModel: (filePath, text) => {
          if (repositoryFolderPath !== undefined)
            window.push('git:mergingModel', { repositoryFolderPath, filePath, text });
        },
      });
    },
    askForTrust: async (folder) => {
      const place = await findUntrusted(folder);
      if (place === undefined) return;
      const asked = questions.get(place) ?? window.request('git:askTrust', { folder: nameOf(place) });
      questions.set(place, asked);
      const isTrusted = await asked.finally(() => questions.delete(place));
      if (!isTrusted) throw createCancellation();
      await trustRepository(folder);
    },
    run: async (request) => {
      runningCount += 1;
      try {
        return await request();
      } finally {
        runningCount -= 1;
      }
    },
    whenIdle: async () => {
      for (let waits = 0; runningCount > 0 && waits < 20; waits += 1) await setTimeout(100);
    },
    close: async () => {
      const { update, watch } = state;
      Object.assign(state, { watch: undefined, update: undefined });
      watch?.stop();
      if (update) await removeUpdate(update);
    },
  };
  window.onClose(() => {
    life.abort();
    state.close().catch(logGitError);
  });
  return state;
};
