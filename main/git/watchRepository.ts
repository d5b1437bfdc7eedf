import { isDeepStrictEqual } from 'node:util';
import type { GitFilesUpdate } from '../../common/git/channels.ts';
import type { LocalRepository, ModelDetectionType, RepositoryFile } from '../../common/git/records.ts';
import { toTagReference } from '../../common/git/references.ts';
import type { Peer } from '../../common/messages/peer.ts';
import type {} from '../../workers/watchWorker.ts';
import { startWorker } from '../processes/startWorker.ts';
import { readReferences, type Reference } from './branches.ts';
import { readSnapshot, type Snapshot } from './files.ts';
import { findGitFolder, findSharedFolder } from './gitFolder.ts';
import { logGitError, writeGitLog } from './gitLog.ts';
import { splitAtNul, type Repository } from './repository.ts';
import { getStashes } from './stashes.ts';
import { getRepositoryTags } from './tags.ts';

interface Watching {
  readonly repository: Repository;
  readonly window: Peer;
  readonly getDetection: () => ModelDetectionType;
}

export interface RepositoryWatch {
  readonly folder: string;
  /** Reads all of it anew, and tells the window what has changed. */
  readonly update: () => Promise<View>;
  readonly stop: () => void;
}

/** What the window knows of the repository, once it was told. */
interface View extends Snapshot, Pick<LocalRepository, 'stashes' | 'tags'> {
  /** Every commit and tag changes them, also one that leaves the status as it was. */
  readonly references: readonly Reference[];
}

/**
 * From now on, tells the window what has changed since it was last told, whoever did it. Events only say that there may
 * be something: a new folder comes without the files in it.
 */
export const watchRepository = async ({ repository, window, getDetection }: Watching): Promise<RepositoryWatch> => {
  const { folder, access } = repository;
  const worker = startWorker({ name: 'watchWorker' });
  let isStopped = false;
  const stop = () => {
    isStopped = true;
    worker.close();
  };
  access.signal?.addEventListener('abort', stop);

  let known: View | undefined;
  const update = oneAtATime(async () => {
    const now = await readView(repository, getDetection(), known);
    if (known && !isStopped) sendChanges({ folder, window }, known, now);
    known = now;
    return now;
  });
  worker.listen('watching:changed', () => update().catch((error) => logGitError(error, folder)));
  try {
    await worker.request('watching:start', await findFolders(repository));
  } catch (error) {
    // The system limits how much can be watched, and some file systems report no changes. People can still use the
    // refresh buttons.
    logGitError(error, folder);
  }
  return { folder, update, stop };
};

/** Tags are read with what they stand for, which takes longer, and is only needed where one has changed. */
const readView = async (
  repository: Repository,
  detection: ModelDetectionType,
  known: View | undefined,
): Promise<View> => {
  const reading = readReferences(repository);
  const [snapshot, references] = await Promise.all([readSnapshot(repository, detection, reading), reading]);
  const [tagsBefore = [], tagsNow] = [known?.references, references].map((list) => list?.filter(isTag));
  const [stashes, tags] = await Promise.all([
    references.some(({ name }) => name === 'refs/stash') ? getStashes(repository) : [],
    isDeepStrictEqual(tagsBefore, tagsNow) ? (known?.tags ?? []) : getRepositoryTags(repository),
  ]);
  return { ...snapshot, references, stashes, tags };
};

const isTag = ({ name }: Reference): boolean => name.startsWith(toTagReference(''));

const sendChanges = (
  { folder, window }: { readonly folder: string; readonly window: Peer },
  before: View,
  now: View,
): void => {
  const files = findFileChanges(before.files, now.files);
  if (files) window.push('git:filesChanged', { ...files, repositoryFolderPath: folder });
  // Changes of files alone have been sent above.
  const [statusBefore, statusNow] = [before, now].map(({ status, references, stashes }) => [
    { ...status, workTreeFiles: [] },
    references,
    stashes,
  ]);
  if (isDeepStrictEqual(statusBefore, statusNow)) return;
  writeGitLog({ type: 'action', message: 'Reacting to change in .git folder', repositoryFolderPath: folder });
  const { status, stashes, tags } = now;
  window.push('git:statusChanged', { ...status, stashes, tags, repositoryFolderPath: folder });
};

const findFileChanges = (
  before: readonly RepositoryFile[],
  now: readonly RepositoryFile[],
): Omit<GitFilesUpdate, 'repositoryFolderPath'> | undefined => {
  const missing = new Map(before.map((file) => [file.filePath, file]));
  const updatedFiles = now.filter((file) => {
    const known = missing.get(file.filePath);
    missing.delete(file.filePath);
    return !isDeepStrictEqual(file, known);
  });
  return updatedFiles.length + missing.size > 0 ? { updatedFiles, deletedPaths: [...missing.keys()] } : undefined;
};

/** One runs and one waits. With more, an older state could arrive last. */
const oneAtATime = <Result>(work: () => Promise<Result>): (() => Promise<Result>) => {
  let running: Promise<Result> | undefined;
  let waiting: Promise<Result> | undefined;
  const start = (): Promise<Result> => {
    waiting = undefined;
    return (running = work().finally(() => (running = undefined)));
  };
  return () => waiting ?? (running ? (waiting = running.then(start, start)) : start());
};

/**
 * A fetch that brings nothing still writes its head. The older stashes are only in the log of their reference. What is
 * checked out in other work trees is theirs.
 */
const ignoredOfGit = [
  'worktrees',
  'objects',
  'logs/HEAD',
  'logs/refs/heads',
  'logs/refs/remotes',
  'FETCH_HEAD',
  '**/*.lock',
];

/** A large model takes seconds to write, for git while it merges and for this application. Then it gets its own name. */
const ignoredOfFiles = ['.git', '.merge_file_*', '**/.quorvelan-*'];

/** The repository's own folder may lie elsewhere, and that of a second work tree shares what is in the first. */
const findFolders = async ({ folder, git }: Repository) => {
  const gitFolder = await findGitFolder(folder);
  const ownFolders = new Set([gitFolder, await findSharedFolder(gitFolder)]);
  const ignored = await git(['ls-files', '--others', '--ignored', '--exclude-standard', '--directory', '-z']);
  // Installed packages alone could be more folders than a system watches.
  const ignoredFolders = splitAtNul(ignored).filter((path) => path.endsWith('/'));
  return [
    {
      folder,
      ignored: [...ignoredOfFiles, ...ignoredFolders.map((path) => path.slice(0, -1))],
    },
    ...[...ownFolders].map((own) => ({ folder: own, ignored: ignoredOfGit })),
  ];
};
