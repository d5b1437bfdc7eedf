/*
 * Lists a repository's files and passes them through the model detection: as a full snapshot, as
 * the status alone, or for given paths. A snapshot lays the status over git's list of tracked
 * files. Handing the previous snapshot back in saves listing the tracked files while git's index
 * is the same.
 */
import { join } from 'node:path';
import type { ModelDetectionType, RepositoryFile, RepositoryStatus } from '../../common/git/records.ts';
import type { Reference } from './branches.ts';
import { findGitFolder, findVersion } from './gitFolder.ts';
import { markModels } from './modelDetection.ts';
import { splitAtNul, type Repository } from './repository.ts';
import { getStatus, getWorkTreeFiles } from './status.ts';

export interface Snapshot {
  readonly status: RepositoryStatus & { readonly workTreeFiles: readonly RepositoryFile[] };
  /** All tracked and new files that git doesn't ignore. */
  readonly files: readonly RepositoryFile[];
  readonly tracked: Tracked;
}

interface Tracked {
  /** The version of git's index from which they were read. */
  readonly version: string | undefined;
  readonly filePaths: readonly string[];
}

/** Git is only asked again when its index has changed. */
const readTracked = async ({ folder, git }: Repository, known: Tracked | undefined): Promise<Tracked> => {
  // The version is read before the list. If the index changes in between, the newer list is kept
  // under the older version, and the next call lists the files again.
  const version = await findVersion(join(await findGitFolder(folder), 'index'));
  // Without a version there is nothing to compare, so git is asked again.
  if (known && version !== undefined && known.version === version) return known;
  return { version, filePaths: splitAtNul(await git(['ls-files', '-z'])) };
};

interface Known {
  readonly references?: Promise<readonly Reference[]>;
  /**
   * Only its tracked paths are reused. The status and the marks are made anew.
   */
  readonly last?: Snapshot | undefined;
}

export const readSnapshot = async (
  repository: Repository,
  detection: ModelDetectionType,
  { references, last }: Known = {},
): Promise<Snapshot> => {
  const [tracked, status] = await Promise.all([
    readTracked(repository, last?.tracked),
    getStatus(repository, references),
  ]);
  // The index has a file in conflict several times, once for each side.
  const found = new Map<string, RepositoryFile>(tracked.filePaths.map((filePath) => [filePath, { filePath }]));
  // The status wins over the bare path. With a.json and b.json tracked, and b.json and new.json in
  // the status, this gives three files: a.json bare, the other two as the status has them.
  for (const file of status.workTreeFiles) found.set(file.filePath, file);
  const files = await markModels(repository, { files: [...found.values()], detection });
  return { files, tracked, status: withMarks(status, files) };
};

export const getMarkedStatus = async (
  repository: Repository,
  detection: ModelDetectionType,
): Promise<Snapshot['status']> => {
  const status = await getStatus(repository);
  return withMarks(status, await markModels(repository, { files: status.workTreeFiles, detection }));
};

const withMarks = (status: Snapshot['status'], marked: readonly RepositoryFile[]): Snapshot['status'] => {
  const byPath = new Map(marked.map((file) => [file.filePath, file]));
  // Members from the detection replace those of the status. A conflict whose path isn't among the
  // marked files stays as it is.
  const mark = (file: RepositoryFile) => ({ ...file, ...byPath.get(file.filePath) });
  return { ...status, workTreeFiles: status.workTreeFiles.map(mark), mergeConflicts: status.mergeConflicts.map(mark) };
};

/** The files with these paths, as they are now. */
export const getFilesByPaths = async (
  repository: Repository,
  { filePaths, detection }: { readonly filePaths: readonly string[]; readonly detection: ModelDetectionType },
): Promise<readonly RepositoryFile[]> => {
  const changed = new Map((await getWorkTreeFiles(repository)).map((file) => [file.filePath, file]));
  // Keeps the order and number of the given paths. One without changes gets only its path, and
  // isn't checked for existence.
  const files = filePaths.map((filePath) => changed.get(filePath) ?? { filePath });
  return markModels(repository, { files, detection });
};
