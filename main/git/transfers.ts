/*
 * Gets data from remotes by fetching and cloning, and hands git a login only together with the
 * host it belongs to. A fetch opens the repository twice: first without a login to read its
 * remotes, then with one for the fetch itself. A clone needs an empty destination, runs git with a
 * signal that can end it, and then records the new folder as trusted.
 */
import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { createCancellation } from '../../common/cancellation.ts';
import { createGitError } from '../../common/git/errorCodes.ts';
import { getDefaultRemote, maskAddress, parseRemoteAddress, splitLogin } from '../../common/git/remoteAddress.ts';
import type { RequestOf } from '../../common/messages/channels.ts';
import { logGitError } from './gitLog.ts';
import { fetchRemotes, getRemotes } from './remotes.ts';
import { trustRepository } from './trust.ts';
import type { WindowGit } from './windowGit.ts';

export const fetchRepository = async (
  { gitCredentialsToSetUp, ...request }: RequestOf<'git:fetch'>,
  git: WindowGit,
): Promise<void> => {
  // Without credentials the remotes aren't read here, and without a host in the default remote's
  // address the fetch runs without the given login.
  const host = gitCredentialsToSetUp && getDefaultRemote(await getRemotes(git.open(request)))?.refData?.host;
  await fetchRemotes(git.open(request, host ? { ...gitCredentialsToSetUp, host } : undefined));
};

export const cloneRepository = async (request: RequestOf<'git:cloneRepository'>, git: WindowGit): Promise<void> => {
  const { repositoryUrl, destinationFolderPath, connectionOptions } = request;
  const listContent = () => readdir(destinationFolderPath).catch(() => []);
  // A folder that doesn't exist yet counts as empty. The cleanup after a cancelled clone relies on
  // this check, since it deletes whatever the folder then holds.
  if ((await listContent()).length > 0) {
    throw createGitError('notEmptyRepoCloneDestinationFolder', 'The folder that you have selected is not empty.');
  }
  const cloning = new AbortController();
  git.cloning = cloning;
  const { address, login } = splitLogin(repositoryUrl);
  const host = parseRemoteAddress(`${address}/`)?.host;
  const { git: run } = git.open(
    { connectionOptions, signal: cloning.signal },
    login && host ? { ...login, host } : undefined,
  );
  try {
    await run(['clone', '--progress', '--', address, destinationFolderPath]);
    await trustRepository(destinationFolderPath);
  } catch (error) {
    if (cloning.signal.aborted) {
      // On Windows, git is ended before it can remove its files, and a folder with files can't be used for a clone.
      for (const name of await listContent()) {
        const place = join(destinationFolderPath, name);
        await rm(place, { recursive: true, force: true, maxRetries: 5 }).catch(logGitError);
      }
      throw createCancellation();
    }
    // The address may contain a login, so the error only carries its masked form.
    throw Object.assign(error as Error, { repositoryUrl: maskAddress(repositoryUrl) });
  }
};
