import type { OwnCommits, Remotes } from '../../common/git/channels.ts';
import type { RequestOf } from '../../common/messages/channels.ts';
import type { BranchPlace, LocalBranch, RemoteRecord } from '../../common/git/records.ts';
import { toBranchReference, toRemoteReference, toShortName, toTagReference } from '../../common/git/references.ts';
import { getDefaultRemote, parseRemoteAddress, toBranchOfRemote } from '../../common/git/remoteAddress.ts';
import { orUndefined, type Repository } from './repository.ts';

interface Branches {
  readonly localBranches: readonly LocalBranch[];
  readonly remoteBranches: readonly string[];
}

/** A branch, a tag or the last stash. */
export interface Reference {
  /** "refs/heads/main" */
  readonly name: string;
  /** The hash of its commit or tag object. */
  readonly hash: string;
  /** For a branch, the remote branch that it tracks, which may be deleted. */
  readonly upstream: string;
  /** For a branch, the remote that its settings name for pushes: `pushRemote`, `remote.pushDefault` or the tracked one. */
  readonly pushRemote: string;
  /** For a symbolic reference, the name of the other reference. */
  readonly pointsTo: string;
}

export const readReferences = async ({ git }: Repository): Promise<readonly Reference[]> =>
  (await git(['for-each-ref', '--format=%(refname)%00%(objectname)%00%(upstream)%00%(push:remotename)%00%(symref)']))
    .split('\n')
    .filter(Boolean)
    .map((line) => {
      const [name = '', hash = '', upstream = '', pushRemote = '', pointsTo = ''] = line.split('\0');
      return { name, hash, upstream, pushRemote, pointsTo };
    });

export const listBranches = (references: readonly Reference[], remotes: readonly RemoteRecord[]): Branches => {
  const known = new Set(references.map(({ name }) => name));
  const below = (folder: string) =>
    references.flatMap((reference) =>
      reference.name.startsWith(folder) && !reference.pointsTo
        ? [{ ...reference, name: reference.name.slice(folder.length) }]
        : [],
    );
  const remoteBranches = below('refs/remotes/').map(({ name }) => name);
  const published = new Set(remoteBranches);
  const localBranches = below('refs/heads/').flatMap((reference): readonly LocalBranch[] => {
    const { name, upstream } = reference;
    if (isTemporaryBranch(name)) return [];
    const place = findPlace(reference, remotes);
    const placeName = place ? toBranchOfRemote(place) : '';
    return [
      {
        name,
        // A branch may follow one that was removed from its remote.
        ...(known.has(upstream) && { upstream: toShortName(upstream) }),
        ...(place && { place }),
        ...(published.has(placeName) && { published: placeName }),
      },
    ];
  });
  return { localBranches, remoteBranches };
};

/** A branch without commits isn't in the list, and lives somewhere all the same. */
export const findBranch = (
  { localBranches, remotes }: Pick<Remotes, 'localBranches' | 'remotes'>,
  name: string,
): LocalBranch => {
  const place = findPlace({ name }, remotes);
  return localBranches.find((branch) => branch.name === name) ?? { name, ...(place && { place }) };
};

/**
 * Where a branch lives on a server: in the remote that git itself would push to, and there always under its own name.
 * It may follow a branch of another name, which it was made of. Git refuses to choose then, or pushes into that one.
 */
const findPlace = (
  { name, pushRemote = '' }: Pick<LocalBranch, 'name'> & Partial<Pick<Reference, 'pushRemote'>>,
  remotes: readonly RemoteRecord[],
): BranchPlace | undefined => {
  const named = remotes.find((remote) => remote.name === pushRemote || remote.ref === pushRemote)?.name;
  // The settings may also name a repository that is no remote here, as after the checkout of somebody's pull request.
  const remoteName =
    named ?? (parseRemoteAddress(pushRemote) ? pushRemote : undefined) ?? getDefaultRemote(remotes)?.name;
  return remoteName === undefined ? undefined : { remoteName, name };
};

/** Whether this is the temporary branch on which the source branch of a pull request is updated. */
const isTemporaryBranch = (name: string): boolean => /^tmp-\d{14}$/i.test(name);

/** Finds branches and tags with this name, branches first. */
export const findReferences = async ({ git }: Repository, name: string): Promise<readonly string[]> => {
  if (name.startsWith('refs/')) return [name];
  const references = [toBranchReference, toRemoteReference, toTagReference].map((toReference) => toReference(name));
  // Git also lists what is below a name.
  const found = (await git(['for-each-ref', '--format=%(refname)', ...references])).split('\n');
  return references.filter((reference) => found.includes(reference));
};

/**
 * Returns the full name of a branch, since git itself would prefer a tag with the same name. A hash, "HEAD" and
 * "main~1" are returned as they are.
 */
export const toRevision = async (repository: Repository, name: string): Promise<string> =>
  name === 'HEAD' ? name : ((await findReferences(repository, name))[0] ?? name);

/**
 * The name of a branch or tag for a merge. The short name is used, as it appears in the commit's message, unless git
 * would read that differently: as a tag of the same name, or its own "HEAD" and "stash".
 */
export const nameForMerge = async ({ git }: Repository, reference: string): Promise<string> => {
  const name = toShortName(reference);
  return (await orUndefined(git(['rev-parse', '--verify', '--symbolic-full-name', name]))) === reference
    ? name
    : reference;
};

/** Names of branches can't contain the special characters of patterns. */
export const countOwnCommits = async (
  { git }: Repository,
  { branchName, remoteBranch }: Pick<RequestOf<'git:countOwnCommits'>, 'branchName' | 'remoteBranch'>,
): Promise<OwnCommits> => {
  const count = async (remotes: readonly string[]) => {
    const others = ['--not', `--exclude=${branchName}`, '--branches', ...remotes, '--remotes', '--tags', '--'];
    return Number(await git(['rev-list', '--count', toBranchReference(branchName), ...others]));
  };
  const [here, everywhere] = await Promise.all([count([]), count(remoteBranch ? [`--exclude=${remoteBranch}`] : [])]);
  return { here, everywhere };
};
