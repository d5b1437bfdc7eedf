/*
 * Answers the git requests of windows from two tables: one written by hand, one derived from the
 * repository operations. Handlers that need state for a window share one WindowGit, kept in a weak
 * map. A repository operation first waits for the question of trust, then gets an opened
 * repository inside the window's run. Around both tables lies one more layer, which checks the
 * request and logs a failure before passing it on.
 */
import { dirname } from 'node:path';
import type { Handlers, Peer } from '../../common/messages/peer.ts';
import { mapValues } from '../../common/records.ts';
import type { PassphraseStore } from '../git/askpass/attempt.ts';
import { checkNames } from '../git/checkNames.ts';
import { checkGitClient } from '../git/client.ts';
import { extractGitCredentials, storeGitCredentials } from '../git/credentialStore.ts';
import { logGitError } from '../git/gitLog.ts';
import { setGitBinary } from '../git/gitProcess.ts';
import { getLocalRepositoryData } from '../git/localRepository.ts';
import { repositoryOperations, type GitOperation } from '../git/operations.ts';
import * as places from '../git/places.ts';
import type { Repository } from '../git/repository.ts';
import { cloneRepository, fetchRepository } from '../git/transfers.ts';
import { setTrustSettings } from '../git/trust.ts';
import { createWindowGit, type WindowGit } from '../git/windowGit.ts';
import type { HandlerContext } from '../mainProcess.ts';
import type { Settings } from '../settings/settings.ts';

/**
 * Whatever the shared operations don't cover has to be in the handwritten table, so the compiler
 * reports a channel that neither of them answers.
 */
type OtherOperation = Exclude<GitOperation, keyof typeof repositoryOperations>;

export const createHandlers = ({ settings }: HandlerContext): Handlers<GitOperation> => {
  setTrustSettings(settings);
  // Weak keys let the git state of a window go together with its peer, without any cleanup here.
  const windows = new WeakMap<Peer, WindowGit>();
  // Creates the state at the first request and returns the same object from then on. Cancelling
  // depends on this: it must find the cloning that an earlier request of the same window started.
  const getGit = (window: Peer): WindowGit => {
    const git = windows.get(window) ?? createWindowGit(window, rememberPassphrases(settings));
    windows.set(window, git);
    return git;
  };

  // Wraps an operation so that it starts after askForTrust has settled. If that rejects, the
  // operation doesn't run, and the rejection reaches the caller.
  const inTrusted =
    <Request extends InRepository, Answer>(run: (request: Request, git: WindowGit) => Promise<Answer>) =>
    async (request: Request, window: Peer): Promise<Answer> => {
      await getGit(window).askForTrust(request.repositoryFolderPath);
      return run(request, getGit(window));
    };

  const others: Handlers<OtherOperation> = {
    'git:checkGitClient': checkGitClient,
    'git:setGitBinaryPath': ({ gitBinaryPath }) => setGitBinary(gitBinaryPath),
    'git:extractGitCredentialsFromCredentialsStore': ({ repoRemoteUrl }) => extractGitCredentials(repoRemoteUrl),
    'git:setGitCredentialsToCredentialsStore': storeGitCredentials,

    'git:getLocalRepositoryData': (request, window) => getLocalRepositoryData(request, { window, git: getGit(window) }),
    'git:clearSubscriptionsBeforeClosingRepository': (_, window) => getGit(window).close(),
    'git:cloneRepository': (request, window) => cloneRepository(request, getGit(window)),
    'git:cancelCloning': (_, window) => getGit(window).cloning?.abort(),
    'git:fetch': inTrusted(fetchRepository),

    'git:getRepositoryRemoteUrl': ({ folderPath }) => places.getRepositoryRemoteUrl(folderPath),
    'git:checkRepositoryFileForUncommittedChanges': async ({ filePath }, window) => {
      // This request names a file instead of a repository, so its folder stands in: for
      // /work/shop/model.json the question is about /work/shop.
      await getGit(window).askForTrust(dirname(filePath));
      return places.hasUncommittedChanges(filePath);
    },
    'git:findCommitOfFile': ({ filePath }) => places.findCommitOfFile(filePath),
    'git:getRepositoryFileSyncStatus': async ({ filePath }, window) => {
      await getGit(window).askForTrust(dirname(filePath));
      return places.getRepositoryEntrySyncStatus(
        getGit(window).open({ repositoryFolderPath: dirname(filePath) }),
        filePath,
      );
    },
    'git:getCurrentHeadReference': ({ folderPath }) => places.getCurrentHeadReference(folderPath),
    'git:getRecentFilesVersionedGit': ({ recentFiles }) => places.getRecentFilesVersionedGit(recentFiles),
  };
  // The repository is opened inside the callback, thus not before git.run calls it. The cast is
  // needed because the table mixes operations with different requests.
  const inRepository = mapValues(repositoryOperations, (run: RunInRepository): AnyHandler =>
    inTrusted((request, git) => git.run(() => run(git.open(request), request as never, git))),
  );
  return mapValues({ ...others, ...inRepository }, checked) as Handlers<GitOperation>;
};

interface InRepository {
  readonly repositoryFolderPath: string;
}

/** A handler of any channel. The exact types are checked in the tables above. */
type AnyHandler = (request: never, window: Peer) => unknown;
type RunInRepository = (repository: Repository, request: never, git: WindowGit) => Promise<unknown>;

/** Logs each failure once. */
const checked =
  (handler: AnyHandler) =>
  async (request: unknown, window: Peer): Promise<unknown> => {
    // The names are checked inside the try block, so a refused request is logged like a failed
    // one. Without the await, a rejected promise would leave the function before the catch could
    // see it.
    try {
      checkNames(request);
      return await handler(request as never, window);
    } catch (error) {
      // Some requests have no repository folder or no content at all, in which case the error is
      // logged without a folder.
      logGitError(error, (request as { readonly repositoryFolderPath?: string } | undefined)?.repositoryFolderPath);
      throw error;
    }
  };

/**
 * All passphrases lie in a single secret, by the path of their key. Saving one therefore writes
 * the others back with it, and replaces an earlier one of the same path.
 */
const rememberPassphrases = (settings: Settings): PassphraseStore => {
  const getAll = () => (settings.getSecret('sshPassphrases') ?? {}) as Readonly<Record<string, string>>;
  return {
    get: (keyPath) => getAll()[keyPath],
    set: (keyPath, passphrase) => settings.setSecret('sshPassphrases', { ...getAll(), [keyPath]: passphrase }),
  };
};
