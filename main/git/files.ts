import type { ModelDetectionType, RepositoryFile, RepositoryStatus } from '../../common/git/records.ts';
import type { Reference } from './branches.ts';
import { markModels } from './modelDetection.ts';
import { splitAtNul, type Repository } from './repository.ts';
import { getStatus, getWorkTreeFiles } from './status.ts';

export interface Snapshot {
  readonly status: RepositoryStatus & { readonly workTreeFiles: readonly RepositoryFile[] };
  /** All tracked and new files that git doesn't ignore. */
  readonly files: readonly RepositoryFile[];
}

export const readSnapshot = async (
  repository: Repository,
  detection: ModelDetectionType,
  references?: Promise<readonly Reference[]>,
): Promise<Snapshot> => {
  const [tracked, status] = await Promise.all([repository.git(['ls-files', '-z']), getStatus(repository, references)]);
  // The index has a file in conflict several times, once for each side.
  const found = new Map<string, RepositoryFile>(splitAtNul(tracked).map((filePath) => [filePath, { filePath }]));
  for (const file of status.workTreeFiles) found.set(file.filePath, file);
  const files = await markModels(repository, { files: [...found.values()], detection });
  return { files, status: withMarks(status, files) };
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
  const mark = (file: RepositoryFile) => ({ ...file, ...byPath.get(file.filePath) });
  return { ...status, workTreeFiles: status.workTreeFiles.map(mark), mergeConflicts: status.mergeConflicts.map(mark) };
};

/** The files with these paths, as they are now. */
export const getFilesByPaths = async (
  repository: Repository,
  { filePaths, detection }: { readonly filePaths: readonly string[]; readonly detection: ModelDetectionType },
): Promise<readonly RepositoryFile[]> => {
  const changed = new Map((await getWorkTreeFiles(repository)).map((file) => [file.filePath, file]));
  const files = filePaths.map((filePath) => changed.get(filePath) ?? { filePath });
  return markModels(repository, { files, detection });
};
