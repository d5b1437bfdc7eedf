import type {
  CurrentBranch,
  GitFileStatus,
  RemoteRecord,
  RepositoryFile,
  RepositoryStatus,
} from '../../common/git/records.ts';
import { toRemoteReference } from '../../common/git/references.ts';
import { getDefaultRemote } from '../../common/git/remoteAddress.ts';
import { listBranches, readReferences } from './branches.ts';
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
  const { workTreeFiles, ahead } = status;
  const branches = listBranches(references);
  // The short name is used, since git would write "remotes/origin/main" if there is a tag named "origin/main".
  const { name: currentName, isDetached } = status.currentBranch;
  const upstream = isDetached ? undefined : branches.localBranches.find(({ name }) => name === currentName)?.upstream;
  const currentBranch = { ...status.currentBranch, ...(upstream && { upstream }) };
  const { published, commitsToPush } = await compareWithRemote(repository, {
    currentBranch,
    ahead,
    remote: getDefaultRemote(remotes),
    remoteBranches: branches.remoteBranches,
  });
  const conflicts = workTreeFiles.filter(({ fileStatus }) => fileStatus === 'conflict');
  return {
    currentBranch: { ...currentBranch, ...(published && { published }) },
    ...branches,
    commitsToPull: status.behind,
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
  readonly currentBranch: CurrentBranch;
  /** The number of commits that the tracked branch doesn't have. */
  readonly ahead: number;
  readonly remote: RemoteRecord | undefined;
  readonly remoteBranches: readonly string[];
}

/**
 * Counts the commits to push. Branches are pushed to the one with the same name, even if they track another. If that
 * doesn't exist yet, all commits count that are on no remote branch. Without a remote, nothing can be pushed.
 */
const compareWithRemote = async (
  repository: Repository,
  { currentBranch: { name, isDetached, upstream }, ahead, remote, remoteBranches }: Distance,
): Promise<{ readonly published?: string; readonly commitsToPush: number }> => {
  if (!remote) return { commitsToPush: 0 };
  const place = `${remote.name}/${name}`;
  const isPublished = !isDetached && remoteBranches.includes(place);
  if (isPublished && upstream === place) return { commitsToPush: ahead, published: place };
  const known = isPublished ? toRemoteReference(place) : '--remotes';
  const count = await orUndefined(repository.git(['rev-list', '--count', 'HEAD', '--not', known, '--']));
  return { commitsToPush: Number(count ?? 0), ...(isPublished && { published: place }) };
};
