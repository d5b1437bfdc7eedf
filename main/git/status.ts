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
import { orNothing, splitAtNul, splitOnce, type Repository } from './repository.ts';
import { findStoppedOperation } from './stoppedOperation.ts';

/** What is checked out, how far it is from its remote, and which files differ from the last commit. */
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
  // The status would call it "remotes/origin/main" where a tag is called "origin/main".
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
    mergeConflicts: await Promise.all(
      conflicts.map(async (file) => ({ ...file, conflictsNumber: await countConflicts(repository, file.filePath) })),
    ),
    isMergeInProgress: stoppedOperation !== null,
    stoppedOperation,
    remotes,
    workTreeFiles,
  };
};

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
    // A folder in the list is a repository of its own.
    if (fields === undefined || line.endsWith('/')) continue;
    // Staged as new, and removed since: it is neither in the last commit nor in the folder.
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
 * The application itself is writing it, and renames it in a moment: see `writeWholeFile.ts`. Or git is, while models are
 * merged.
 */
const isDraft = (path: string): boolean => /(^|\/)\.quorvelan-|^\.merge_file_/.test(path);

const fieldsBeforePath: Readonly<Record<string, number>> = { '1': 8, u: 10, '?': 1 };

/** The first sign tells what is staged, the second what has changed since. */
const readChange = (signs: string): GitFileStatus => {
  if (signs.endsWith('D') || signs === 'D.') return 'deleted';
  return signs.startsWith('A') ? 'added' : 'modified';
};

interface Distance {
  readonly currentBranch: CurrentBranch;
  /** Of the branch that it follows. */
  readonly ahead: number;
  readonly remote: RemoteRecord | undefined;
  readonly remoteBranches: readonly string[];
}

/**
 * Pushes go to the branch of the same name, whichever the current one follows. Until that is there, they bring what
 * nobody else has seen. Where there is nobody else, nothing has to be pushed.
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
  const count = await orNothing(repository.git(['rev-list', '--count', 'HEAD', '--not', known, '--']));
  return { commitsToPush: Number(count ?? 0), ...(isPublished && { published: place }) };
};
