import type { Remotes } from '../../common/git/channels.ts';
import { refuse } from '../../common/git/errorCodes.ts';
import type { BranchPlace, RemoteRecord } from '../../common/git/records.ts';
import { toBranchReference } from '../../common/git/references.ts';
import { getDefaultRemote, maskAddress, parseRemoteAddress } from '../../common/git/remoteAddress.ts';
import { listBranches, readReferences } from './branches.ts';
import { findConfigurationVersion } from './gitFolder.ts';
import { writeGitLog } from './gitLog.ts';
import { orUndefined, type Repository } from './repository.ts';

interface KnownRemotes {
  /** The version of the settings file from which they were read. */
  readonly version: string | undefined;
  readonly remotes: readonly RemoteRecord[];
}

const known = new Map<string, KnownRemotes>();

/**
 * Returns the remotes. Nearly every request needs them and they rarely change, so git is only asked again when the file
 * with the settings has changed.
 */
export const getRemotes = async (repository: Repository): Promise<readonly RemoteRecord[]> => {
  const { folder } = repository;
  const version = await findConfigurationVersion(folder);
  const last = known.get(folder);
  if (last && last.version === version) return last.remotes;
  const remotes = await readRemotes(repository);
  if (version !== undefined) known.set(folder, { version, remotes });
  return remotes;
};

/** Removes the remembered remotes, since changes in the person's own settings may affect their addresses, too. */
export const forgetRemotes = (folder: string): void => void known.delete(folder);

const readRemotes = async ({ git }: Repository): Promise<readonly RemoteRecord[]> =>
  [...(await git(['remote', '--verbose'])).matchAll(/^(.*)\t(.*) \(fetch\)/gm)].map(([, name = '', ref = '']) => {
    const refData = parseRemoteAddress(ref);
    return { name, ref, ...(refData && { refData }) };
  });

/**
 * Fetches the remotes one after another, since git reports no progress for several at once. If one fails, the others
 * are still fetched.
 */
export const fetchRemotes = async (repository: Repository): Promise<void> => {
  const failures: unknown[] = [];
  for (const { name } of await getRemotes(repository)) {
    await repository.git(['fetch', '--prune', '--progress', name]).catch((error: unknown) => failures.push(error));
  }
  if (failures.length > 0) throw failures[0];
};

export const noRemote = 'The repository has no remote to push to.';

/** Returns the remote to which tags are pushed. */
export const getDefaultRemoteName = async (repository: Repository): Promise<string> => {
  const remote = getDefaultRemote(await getRemotes(repository));
  if (!remote) throw refuse(noRemote);
  return remote.name;
};

/**
 * A shallow clone, or one of a single branch, fetches only that one, so git wouldn't notice what becomes of another
 * after it was pushed. With the "*", fetching doesn't fail once the server has deleted the branch.
 */
export const fetchBranchFromNowOn = async ({ git }: Repository, { remoteName, name }: BranchPlace): Promise<void> => {
  const fetched = await orUndefined(git(['config', '--get-all', `remote.${remoteName}.fetch`]));
  const isFetched = fetched?.split('\n').some((line) => {
    const [beginning = '', end] = line.replace(/^\+|:.*$/g, '').split('*');
    const branch = toBranchReference(name);
    return end === undefined ? branch === beginning : branch.startsWith(beginning) && branch.endsWith(end);
  });
  if (isFetched === false) await git(['remote', 'set-branches', '--add', remoteName, `${name}*`]);
};

export const getBranches = async (repository: Repository): Promise<Remotes> => {
  const [remotes, references] = await Promise.all([getRemotes(repository), readReferences(repository)]);
  return { remotes, ...listBranches(references, remotes) };
};

/** Adds or replaces a remote. If it can't be reached, the change is undone. */
export const addNewRemote = async (
  repository: Repository,
  { remoteName, remoteUrl }: { readonly remoteName: string; readonly remoteUrl: string },
): Promise<Remotes> => {
  const { git } = repository;
  const replaced = (await getRemotes(repository)).find(({ name }) => name === remoteName);
  await git(
    replaced ? ['remote', 'set-url', remoteName, '--', remoteUrl] : ['remote', 'add', '--', remoteName, remoteUrl],
  );
  try {
    await git(['fetch', '--prune', '--progress', remoteName]);
  } catch (error) {
    await git(replaced ? ['remote', 'set-url', remoteName, '--', replaced.ref] : ['remote', 'remove', remoteName]);
    throw Object.assign(error as Error, { repositoryUrl: maskAddress(remoteUrl) });
  }
  return getBranches(repository);
};

export const removeRemote = async (repository: Repository, remoteName: string): Promise<Remotes> => {
  await repository.git(['remote', 'remove', remoteName]);
  return getBranches(repository);
};

export const logRepositoryRemotes = (repositoryFolderPath: string, remotes: readonly RemoteRecord[]): void => {
  const lines = remotes.map(
    ({ name, ref, refData }) => `\n\t${name}: ${maskAddress(ref)} (host: "${refData?.host ?? ''}")`,
  );
  const message =
    lines.length > 0 ? `Opened local repository with remotes:${lines.join('')}` : 'Opened local-only repository';
  writeGitLog({ type: 'info', message, repositoryFolderPath });
};
