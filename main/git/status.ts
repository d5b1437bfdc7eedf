import type {
  CurrentBranch,
  GitFileStatus,
  RemoteRecord,
  RepositoryFile,
  RepositoryStatus,
} from '../../common/git/records.ts';
import { toRemoteReference } from '../../common/git/references.ts';
import { splitRemoteBranch } from '../../common/git/remoteAddress.ts';
import { findBranch, listBranches, readReferences } from './branches.ts';
import { countConflicts } from './conflictMarks.ts';
import { getRemotes } from './remotes.ts';
import { orUndefined, splitAtNul, splitOnce, type Repository } from './repository.ts';
import { findStoppedOperation } from './stoppedOperation.ts';

/** Returns the current branch, its distance from the remote, and the files that differ from the last commit. */
export const getStatus = async (
  repository: Repository,
  reading = readReferences(repository),
): Promise<RepositoryStatus & { readonly workTreeFiles: readonly RepositoryFile[] }> => {
  const [status, references, stoppedOperation, remotes] = await Promise.all([
    readStatus(repository),
    reading,
    findStoppedOperation(repository),
    getRemotes(repository),
  ]);
  const { workTreeFiles, ahead, behind } = status;
  const branches = listBranches(references, remotes);
  // The names are those of the references, since git would write "remotes/origin/main" if there is a tag "origin/main".
  const { name, isDetached } = status.currentBranch;
  const branch = isDetached ? status.currentBranch : findBranch({ ...branches, remotes }, name);
  const { commitsToPush, commitsToPull, ...source } = await compareWithServer(repository, {
    branch,
    ahead,
    behind,
    remotes,
  });
  const conflicts = workTreeFiles.filter(({ fileStatus }) => fileStatus === 'conflict');
  return {
    currentBranch: { ...branch, ...source },
    ...branches,
    commitsToPull,
    commitsToPush,
    mergeConflicts: await countInFiles(repository, conflicts),
    isMergeInProgress: stoppedOperation !== null,
    stoppedOperation,
    remotes,
    workTreeFiles,
  };
};

type Conflicts = Pick<RepositoryStatus, 'mergeConflicts' | 'isMergeInProgress' | 'stoppedOperation'>;

/**
 * Returns the part of the status that is about conflicts. It comes from the index alone: for a whole status, git would
 * read a large model again that was only just written.
 */
export const getConflicts = async (repository: Repository): Promise<Conflicts> => {
  const [output, stoppedOperation] = await Promise.all([
    repository.git(['ls-files', '--unmerged', '-z']),
    findStoppedOperation(repository),
  ]);
  // Each side has a line: "100644 6b0c6cf… 2\tshop.json"
  const filePaths = new Set(splitAtNul(output).map((line) => splitOnce(line, '\t')[1]));
  const files = [...filePaths].map((filePath) => ({ filePath, fileStatus: 'conflict' }) as const);
  return {
    mergeConflicts: await countInFiles(repository, files),
    isMergeInProgress: stoppedOperation !== null,
    stoppedOperation,
  };
};

const countInFiles = (repository: Repository, files: readonly RepositoryFile[]): Promise<readonly RepositoryFile[]> =>
  Promise.all(
    files.map(async (file) => ({ ...file, conflictsNumber: await countConflicts(repository, file.filePath) })),
  );

export const getWorkTreeFiles = async (repository: Repository): Promise<readonly RepositoryFile[]> =>
  (await readStatus(repository)).workTreeFiles;

const readStatus = async ({ git }: Repository) => {
  const options = ['--branch', '--untracked-files=all', '--no-renames', '--ignore-submodules=dirty'];
  const lines = splitAtNul(await git(['status', '--porcelain=v2', '-z', ...options]));
  const headers = new Map(lines.filter((line) => line.startsWith('# ')).map((line) => splitOnce(line.slice(2), ' ')));

  return {
    currentBranch: toCurrentBranch(headers),
    // "+2 -1"
    ahead: parseInt(headers.get('branch.ab') ?? '0', 10),
    behind: Number(headers.get('branch.ab')?.split('-')[1] ?? 0),
    workTreeFiles: readFiles(lines),
  };
};

const toCurrentBranch = (headers: ReadonlyMap<string, string>): CurrentBranch => {
  const name = headers.get('branch.head') ?? '';
  if (name === '(detached)') return { name: headers.get('branch.oid')?.slice(0, 7) ?? '', isDetached: true };
  return { name };
};

const readFiles = (lines: readonly string[]): readonly RepositoryFile[] => {
  const statuses = new Map<string, GitFileStatus>();
  for (const line of lines) {
    const [kind = ''] = line;
    const fields = fieldsBeforePath[kind];
    // Folders in the list are other repositories.
    if (fields === undefined || line.endsWith('/')) continue;
    // The file was staged as new and then deleted, so it is neither in the last commit nor in the folder.
    if (line.startsWith('1 AD ')) continue;
    const path = line.split(' ').slice(fields).join(' ');
    if (kind === '?' && isDraft(path)) continue;
    const status = kind === 'u' ? 'conflict' : kind === '?' ? 'added' : readChange(line.slice(2, 4));
    // The file was taken out of the index alone, and is still there.
    statuses.set(path, kind === '?' && statuses.has(path) ? 'modified' : status);
  }
  return [...statuses].map(([filePath, fileStatus]) => ({ filePath, fileStatus }));
};

/**
 * Whether a file is temporary: the application writes such files before it renames them (see `writeWholeFile.ts`), and
 * so does git while it merges models.
 */
const isDraft = (path: string): boolean => /(^|\/)\.quorvelan-|^\.merge_file_/.test(path);

const fieldsBeforePath: Readonly<Record<string, number>> = { '1': 8, u: 10, '?': 1 };

/** Reads the status: the first letter is for staged changes, the second for later ones. */
const readChange = (signs: string): GitFileStatus => {
  if (signs.endsWith('D') || signs === 'D.') return 'deleted';
  return signs.startsWith('A') ? 'added' : 'modified';
};

interface Distance {
  readonly branch: CurrentBranch;
  /** How many commits the branch has that the followed one doesn't have, and the other way round. */
  readonly ahead: number;
  readonly behind: number;
  readonly remotes: readonly RemoteRecord[];
}

/**
 * Counts the commits to push and to pull, both compared with the place where the branch lives, whichever other it
 * follows. If the server doesn't have it yet, all commits are to be pushed that are on no remote branch, and those of
 * the followed branch can be pulled. Without a remote, nothing can be pushed.
 */
const compareWithServer = async (
  repository: Repository,
  { branch: { upstream, published }, ahead, behind, remotes }: Distance,
): Promise<Pick<RepositoryStatus, 'commitsToPush' | 'commitsToPull'> & Pick<CurrentBranch, 'pulledFrom'>> => {
  const fromFollowed = { commitsToPull: behind, ...(upstream && { pulledFrom: upstream }) };
  if (remotes.length === 0) return { commitsToPush: 0, ...fromFollowed };
  if (published !== undefined && published === upstream) return { commitsToPush: ahead, ...fromFollowed };
  if (published === undefined) {
    const counted = await orUndefined(repository.git(['rev-list', '--count', 'HEAD', '--not', '--remotes', '--']));
    return { commitsToPush: Number(counted ?? 0), ...fromFollowed };
  }

  const range = `${toRemoteReference(published)}...HEAD`;
  // "1\t2"
  const counted = await orUndefined(repository.git(['rev-list', '--left-right', '--count', range, '--']));
  const [commitsToPull = 0, commitsToPush = 0] = counted?.split('\t').map(Number) ?? [];
  return commitsToPull === 0 && isSameBranchElsewhere({ upstream, published }, remotes)
    ? { commitsToPush, ...fromFollowed }
    : { commitsToPush, commitsToPull, pulledFrom: published };
};

/** Whoever works in a fork pushes to "origin/main", and pulls what others have done from "upstream/main". */
const isSameBranchElsewhere = (
  { upstream = '', published = '' }: Pick<CurrentBranch, 'upstream' | 'published'>,
  remotes: readonly RemoteRecord[],
): boolean => {
  const names = remotes.map(({ name }) => name);
  const followed = splitRemoteBranch(upstream, names);
  return followed !== undefined && followed.name === splitRemoteBranch(published, names)?.name;
};
