import { listFoldersAbove } from '../../common/fileName.ts';
import type { GitFilesUpdate } from '../../common/git/channels.ts';
import type { RepositoryFile } from '../../common/git/records.ts';
import { memoize } from '../../common/memoize.ts';
import { omit } from '../../model/objects.ts';

/** What differs from the last commit. */
export const getChangedFiles = memoize((files: readonly RepositoryFile[]) =>
  files.filter(({ fileStatus }) => fileStatus !== undefined),
);

/** After something was staged, committed or checked out: these are all that differ now from the last commit. */
export const applyWorkTreeFiles = (
  files: readonly RepositoryFile[],
  workTreeFiles: readonly RepositoryFile[],
): readonly RepositoryFile[] => {
  const changed = new Set(workTreeFiles.map(({ filePath }) => filePath));
  const unchanged = files.flatMap((file) => {
    if (changed.has(file.filePath) || !file.fileStatus) return file;
    return file.fileStatus === 'deleted' ? [] : omit(file, ['fileStatus']);
  });
  return replaceFiles(unchanged, workTreeFiles);
};

/** After files were written or removed. */
export const applyFilesUpdate = (
  files: readonly RepositoryFile[],
  { updatedFiles, deletedPaths }: Pick<GitFilesUpdate, 'updatedFiles' | 'deletedPaths'>,
): readonly RepositoryFile[] => {
  const deleted = new Set(deletedPaths);
  const isDeleted = ({ filePath }: RepositoryFile) =>
    [filePath, ...listFoldersAbove(filePath)].some((path) => deleted.has(path));
  return replaceFiles(deleted.size > 0 ? files.filter((file) => !isDeleted(file)) : files, updatedFiles);
};

/** Each in its place, and new ones at the end. */
const replaceFiles = (
  files: readonly RepositoryFile[],
  updated: readonly RepositoryFile[],
): readonly RepositoryFile[] => {
  if (updated.length === 0) return files;
  const rest = new Map(updated.map((file) => [file.filePath, file]));
  const replaced = files.map((file) => {
    const found = rest.get(file.filePath);
    rest.delete(file.filePath);
    return found ?? file;
  });
  return [...replaced, ...rest.values()];
};
