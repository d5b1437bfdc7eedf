import { homedir } from 'node:os';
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
  /** Nothing while there is none yet. */
  readonly repositoryFolderPath?: string;
  readonly connectionOptions?: ConnectionOptions | undefined;
  readonly silent?: boolean | undefined;
  /** Ends its transfers before the window does. */
  readonly signal?: AbortSignal | undefined;
}

/** What a window's requests have in common. It all ends with the window, at the latest. */
export interface WindowGit {
  detection: ModelDetectionType;
  update?: PendingUpdate | undefined;
  watch?: RepositoryWatch | undefined;
  /** The hash of the stash that was applied last, if it has left conflicts. */
  conflictingStash?: string | undefined;
  cloning?: AbortController | undefined;
  /** Its commands ask this window for passwords. */
  readonly open: (request: Request, sent?: Credentials & { readonly host: string }) => Repository;
  /** Before the first command that could run what a stranger has chosen. A "no" is a cancellation. */
  readonly askForTrust: (folder: string) => Promise<void>;
  /** The repository that it works on. */
  readonly close: () => Promise<void>;
}

export const createWindowGit = (window: Peer, passphrases: PassphraseStore): WindowGit => {
  const life = new AbortController();
  const questions = new Map<string, Promise<boolean>>();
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
