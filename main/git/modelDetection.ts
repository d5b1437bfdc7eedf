/*
 * Decides for each file of a list whether it is a model, by its name or by its content.
 * `markModels` chooses the way by the detection type and hands the content case to
 * `markModelsByContent`, with the working tree as the incoming side and HEAD as the current one.
 * Other callers can compare other sources in the same way.
 */
import { assertNever } from '../../common/assertNever.ts';
import type { ModelDetectionType, RepositoryFile } from '../../common/git/records.ts';
import { isModelText } from '../../formats/modelFile/modelKinds.ts';
import { mapTexts, workTree, type Source } from './fileTexts.ts';
import type { Repository } from './repository.ts';

/** Marks the files that are models at present. For a deleted file, its committed version decides. */
export const markModels = async (
  repository: Repository,
  { files, detection }: { readonly files: readonly RepositoryFile[]; readonly detection: ModelDetectionType },
): Promise<readonly RepositoryFile[]> => {
  switch (detection) {
    case 'qzvSuffix':
      return files.map((file) => ({ ...file, isQuorvelanModel: /\.qzv\.json$/i.test(file.filePath) }));
    case 'jsonSuffix':
      return files.map((file) => ({ ...file, isQuorvelanModel: isJsonPath(file.filePath) }));
    case 'content':
      return markModelsByContent(repository, { files, current: ['HEAD'], incoming: [workTree] });
    default:
      return assertNever(detection);
  }
};

/**
 * The incoming sources are asked first, the current ones for what is missing there.
 */
interface Compared {
  readonly files: readonly RepositoryFile[];
  readonly current: readonly Source[];
  readonly incoming: readonly Source[];
}

/** Marks files whose content is a model. If the incoming version doesn't exist, the current one decides. */
export const markModelsByContent = async (
  repository: Repository,
  { files, current, incoming }: Compared,
): Promise<readonly RepositoryFile[]> => {
  const findModels = (sources: readonly Source[], filePaths: readonly string[]) =>
    mapTexts(repository, { sources, filePaths, map: isModelText });
  const paths = files.map(({ filePath }) => filePath).filter(isJsonPath);
  const now = await findModels(incoming, paths);
  // Paths that were found in the incoming version aren't read a second time.
  const before = await findModels(
    current,
    paths.filter((path) => !now.has(path)),
  );
  // `??` passes over undefined but not over false: a file that is no model now stays unmarked,
  // even if its committed version was one. For other names than ".json", nothing was read, so the
  // status tells whether the file exists.
  return files.map((file) => ({
    ...file,
    isQuorvelanModel: now.get(file.filePath) ?? before.get(file.filePath) ?? false,
    exists: isJsonPath(file.filePath) ? now.has(file.filePath) : file.fileStatus !== 'deleted',
  }));
};

/**
 * Upper and lower case are equal here, so "Shop.JSON" counts too.
 */
export const isJsonPath = (path: string): boolean => /\.json$/i.test(path);
