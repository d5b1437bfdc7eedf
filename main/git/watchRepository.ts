import { realpath } from 'node:fs/promises';
import { resolve } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { GitFilesUpdate } from '../../common/git/channels.ts';
import type { ModelDetectionType, RepositoryFile } from '../../common/git/records.ts';
import type { Peer } from '../../common/messages/peer.ts';
import type {} from '../../workers/watchWorker.ts';
import { startWorker } from '../processes/startWorker.ts';
import { readSnapshot, type Snapshot } from './files.ts';
import { logGitError, writeGitLog } from './gitLog.ts';
import { orNothing, splitAtNul, type Repository } from './repository.ts';

interface Watching {
  readonly repository: Repository;
  readonly window: Peer;
  readonly getDetection: () => ModelDetectionType;
}

export interface RepositoryWatch {
  readonly folder: string;
  readonly stop: () => void;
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
  const look = oneAtATime(async () => {
    const [snapshot, references] = await Promise.all([
      readSnapshot(repository, getDetection()),
      readReferences(repository),
    ]);
    const now = { ...snapshot, references };
    if (known && !isStopped) tellChanges({ folder, window }, known, now);
    known = now;
  });
  worker.listen('watching:changed', () => look().catch((error) => logGitError(error, folder)));
  try {
    for (const request of await findFolders(repository)) await worker.request('watching:start', request);
  } catch (error) {
    // The system has a limit of its own, and some disks tell nothing. The refresh buttons remain.
    logGitError(error, folder);
  }
  await look();
  return { folder, stop };
};

interface View extends Snapshot {
  /** Every commit, tag and stash changes them, also one that leaves the status as it was. */
  readonly references: readonly unknown[];
}

const readReferences = ({ git }: Repository): Promise<View['references']> =>
  Promise.all([
    orNothing(git(['rev-parse', 'HEAD'])),
    git(['for-each-ref', '--format=%(refname) %(objectname)']),
    orNothing(git(['stash', 'list', '--format=%H'])),
  ]);

const tellChanges = (
  { folder, window }: { readonly folder: string; readonly window: Peer },
  before: View,
  now: View,
): void => {
  const files = findFileChanges(before.files, now.files);
  if (files) window.push('git:filesChanged', { ...files, repositoryFolderPath: folder });
  // Files alone are told above.
  const [{ workTreeFiles: _, ...statusBefore }, { workTreeFiles, ...status }] = [before.status, now.status];
  if (isDeepStrictEqual([statusBefore, before.references], [status, now.references])) return;
  writeGitLog({ type: 'action', message: 'Reacting to change in .git folder', repositoryFolderPath: folder });
  window.push('git:statusChanged', { ...status, workTreeFiles, repositoryFolderPath: folder });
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
const oneAtATime = (work: () => Promise<void>): (() => Promise<void>) => {
  let running: Promise<void> | undefined;
  let waiting: Promise<void> | undefined;
  const start = (): Promise<void> => {
    waiting = undefined;
    return (running = work().finally(() => (running = undefined)));
  };
  return () => (running ? (waiting ??= running.then(start, start)) : start());
};

/** A fetch that brings nothing still writes its head. The older stashes are only in the log of their reference. */
const ignoredOfGit = ['objects', 'logs/HEAD', 'logs/refs/heads', 'logs/refs/remotes', 'FETCH_HEAD', '**/*.lock'];

/** The repository's own folder may lie elsewhere, and that of a second work tree shares what is in the first. */
const findFolders = async ({ folder, git }: Repository) => {
  const [output, ignored] = await Promise.all([
    git(['rev-parse', '--absolute-git-dir', '--git-common-dir']),
    git(['ls-files', '--others', '--ignored', '--exclude-standard', '--directory', '-z']),
  ]);
  // Installed packages alone could be more folders than a system watches.
  const ignoredFolders = splitAtNul(ignored).filter((path) => path.endsWith('/'));
  const ownFolders = new Set(
    output
      .trim()
      .split('\n')
      .map((path) => resolve(folder, path)),
  );
  return [
    // A link itself never changes.
    { folder: await realpath(folder), ignored: ['.git', ...ignoredFolders.map((path) => path.slice(0, -1))] },
    ...[...ownFolders].map((own) => ({ folder: own, ignored: ignoredOfGit })),
  ];
};
