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
  /** Resolves when the window waits for no answer about the repository. */
  readonly whenIdle: () => Promise<void>;
}

export interface RepositoryWatch {
  readonly folder: string;
  /** Reads the repository again, and sends changes to the window. */
  readonly update: () => Promise<View>;
  readonly stop: () => void;
}

/** The state that the window knows. */
interface View extends Snapshot, Pick<LocalRepository, 'stashes' | 'tags'> {
  /** The references change with every commit and tag, even if the status stays the same. */
  readonly references: readonly Reference[];
}

/**
 * Watches a repository, and sends the window all changes since the last ones, whoever has made them. Events only show
 * that something may have changed: for a new folder, they don't include its files.
 */
export const watchRepository = async ({
  repository,
  window,
  getDetection,
  whenIdle,
}: Watching): Promise<RepositoryWatch> => {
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
  // Each start of git holds this process up, so changes are read when the window's own requests are done.
  let isWaiting = false;
  const updateWhenIdle = async () => {
    if (isWaiting) return;
    isWaiting = true;
    await whenIdle();
    isWaiting = false;
    await update();
  };
  worker.listen('watching:changed', () => updateWhenIdle().catch((error) => logGitError(error, folder)));
  try {
    await worker.request('watching:start', await findFolders(repository));
  } catch (error) {
    // The system limits how much can be watched, and some file systems report no changes. People can still use the
    // refresh buttons.
    logGitError(error, folder);
  }
  return { folder, update, stop };
};

/**
 * Reads the current state. Tags are only read if a reference to one has changed, since they are read with their
 * commits, which takes longer.
 */
const readView = async (
  repository: Repository,
  detection: ModelDetectionType,
  known: View | undefined,
): Promise<View> => {
  const reading = readReferences(repository);
  const [snapshot, references] = await Promise.all([
    readSnapshot(repository, detection, { references: reading, last: known }),
    reading,
  ]);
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

/** Runs the work one call at a time, with at most one waiting. With more of them, an older state could be sent last. */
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
 * Files that change without a visible effect, such as the head of a fetch without new commits. The log of the stash
 * isn't among them, as older stashes are only listed there. Files of other work trees are ignored.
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

/**
 * Temporary files that git or this application writes before it renames them, which takes seconds for a large model.
 */
const ignoredOfFiles = ['.git', '.merge_file_*', '**/.quorvelan-*'];

/**
 * Returns the folders to watch. The repository's own folder may be elsewhere, and a second work tree shares files with
 * the first.
 */
const findFolders = async ({ folder, git }: Repository) => {
  const gitFolder = await findGitFolder(folder);
  const ownFolders = new Set([gitFolder, await findSharedFolder(gitFolder)]);
  const ignored = await git(['ls-files', '--others', '--ignored', '--exclude-standard', '--directory', '-z']);
  // Installed packages alone can have more folders than the system can watch.
  const ignoredFolders = splitAtNul(ignored).filter((path) => path.endsWith('/'));
  return [
    {
      folder,
      ignored: [...ignoredOfFiles, ...ignoredFolders.map((path) => path.slice(0, -1))],
    },
    ...[...ownFolders].map((own) => ({ folder: own, ignored: ignoredOfGit })),
  ];
};
