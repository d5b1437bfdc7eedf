import { assertNever } from '../../common/assertNever.ts';
import { hasBinaryBeginning } from '../../common/git/binaryText.ts';
import { refuse } from '../../common/git/errorCodes.ts';
import { isLfsPointer } from '../../common/git/lfsPointer.ts';
import type { Comparison, FileVersions, GitFileStatus, Origins, RepositoryFile } from '../../common/git/records.ts';
import { toShortName } from '../../common/git/references.ts';
import { toRevision } from './branches.ts';
import { mapTexts, readText, workTree, type Source } from './fileTexts.ts';
import { markModelsByContent } from './modelDetection.ts';
import { findObject, orUndefined, splitAtNul, type Repository } from './repository.ts';
import { getWorkTreeFiles } from './status.ts';
import { findConflictStages } from './stoppedOperation.ts';

/** For each side, the places where a file may be. */
interface Sides {
  readonly current: readonly [Source];
  readonly incoming: readonly [Source, ...Source[]];
}

const findSides = async (repository: Repository, comparison: Comparison): Promise<Sides> => {
  const { compareType, comparisonData } = comparison;
  switch (compareType) {
    case 'commit':
      return { current: ['HEAD'], incoming: [workTree] };
    case 'conflicts': {
      const { local, incoming } = await findConflictStages(repository);
      return { current: [`:${local}`], incoming: [`:${incoming}`] };
    }
    case 'stash': {
      const { stash } = comparisonData;
      // Stashed files that were new to git are in a separate commit.
      return { current: [`${stash}^`], incoming: [stash, `${stash}^3`] };
    }
    case 'history':
      return { current: [comparisonData.from ?? (await getEmptyTree(repository))], incoming: [comparisonData.to] };
    case 'pr': {
      const { mergeCommitSha, mergeBaseSha } = comparisonData;
      if (mergeCommitSha) {
        // In a shallow clone, this commit may be missing.
        const base = mergeBaseSha && (await findObject(repository, `${mergeBaseSha}^{commit}`));
        return { current: [base || `${mergeCommitSha}^`], incoming: [mergeCommitSha] };
      }
      const from = await toRevision(repository, comparisonData.from);
      const to = await toRevision(repository, comparisonData.to);
      const origin = await orUndefined(repository.git(['merge-base', from, to]));
      if (origin === undefined) await checkBranches(repository, [from, to]);
      // Branches without a common commit are compared directly.
      return { current: [origin ?? from], incoming: [to] };
    }
    default:
      return assertNever(compareType);
  }
};

/**
 * Checks that the branches still exist. People often open pull requests whose branch was deleted, which git reports as
 * a "bad revision".
 */
const checkBranches = async (repository: Repository, revisions: readonly string[]): Promise<void> => {
  for (const revision of revisions) {
    if (await findObject(repository, revision)) continue;
    throw refuse(`The branch ${toShortName(revision)} doesn’t exist any more.`);
  }
};

export const getFileVersions = async (
  repository: Repository,
  { filePath, ...comparison }: Comparison & { readonly filePath: string },
): Promise<FileVersions> => {
  const { current, incoming } = await findSides(repository, comparison);
  const read = async (sources: readonly Source[]) => (await readText(repository, { sources, filePath })) ?? '';
  const isConflict = comparison.compareType === 'conflicts';
  const findHash = async ([source]: readonly Source[]) =>
    isConflict ? undefined : findObject(repository, `${source}^{commit}`);
  // All versions are read at the same time, since git needs a while to unpack a large model.
  const [currentText, incomingText, base, currentCommitHash, incomingCommitHash] = await Promise.all([
    read(current),
    read(incoming),
    isConflict ? readBase(repository, filePath) : undefined,
    findHash(current),
    findHash(incoming),
  ]);
  return {
    current: currentText,
    incoming: incomingText,
    ...(base !== undefined && { base }),
    ...(currentCommitHash && { currentCommitHash }),
    ...(incomingCommitHash && { incomingCommitHash }),
  };
};

const readBase = async (repository: Repository, filePath: string): Promise<string | Origins> =>
  (await readSeveralOrigins(repository, filePath)) ?? (await readText(repository, { sources: [':1'], filePath })) ?? '';

/**
 * Reads the common version if both sides have several common ancestors. Git would join these into one text with marks
 * of conflicts.
 */
export const readSeveralOrigins = async (
  repository: Repository,
  filePath: string,
): Promise<string | Origins | undefined> => {
  const commits = await findOrigins(repository, 'HEAD', 'MERGE_HEAD');
  return commits.length > 1 ? readOrigins(repository, { commits, filePath }) : undefined;
};

const findOrigins = async ({ git }: Repository, ...commits: readonly string[]): Promise<readonly string[]> =>
  (await orUndefined(git(['merge-base', '--all', '--octopus', ...commits])))?.split('\n') ?? [];

interface OriginsOfFile {
  readonly commits: readonly string[];
  readonly filePath: string;
  /**
   * How often common ancestors of the ancestors are included. Each may be a large model, and branches that were merged
   * in both directions have many.
   */
  readonly levels?: number;
}

/** Undefined if a commit doesn't have the file. Git then looks for it under another name. */
const readOrigins = async (
  repository: Repository,
  { commits, filePath, levels = 3 }: OriginsOfFile,
): Promise<string | Origins | undefined> => {
  const texts = await Promise.all(commits.map((source) => readText(repository, { sources: [source], filePath })));
  const versions = [...new Set(texts)].filter((text) => text !== undefined);
  if (texts.includes(undefined)) return undefined;
  if (versions.length < 2) return versions[0];
  const before = levels > 0 ? await findOrigins(repository, ...commits) : [];
  const origins = await readOrigins(repository, { commits: before, filePath, levels: levels - 1 });
  return { versions, before: origins ?? '' };
};

/** Returns the files that differ, with their status in the incoming version, and whether their content is a model. */
export const getDifferentFiles = async (
  repository: Repository,
  comparison: Comparison,
): Promise<readonly RepositoryFile[]> => {
  const sides = await findSides(repository, comparison);
  const files = await listFiles(repository, { comparison, sides });
  const marked = await markModelsByContent(repository, { ...sides, files });
  return comparison.compareType === 'conflicts' ? markBinaryFiles(repository, marked) : marked;
};

const listFiles = async (
  repository: Repository,
  { comparison, sides }: { readonly comparison: Comparison; readonly sides: Sides },
): Promise<readonly RepositoryFile[]> => {
  if (comparison.compareType === 'commit') return getWorkTreeFiles(repository);
  if (comparison.compareType === 'conflicts')
    return (await getWorkTreeFiles(repository)).filter(({ fileStatus }) => fileStatus === 'conflict');
  const [changes, others] = await Promise.all([
    getDifferences(repository, { from: sides.current[0], to: sides.incoming[0] }),
    comparison.compareType === 'stash' ? getAllFiles(repository, `${comparison.comparisonData.stash}^3`) : [],
  ]);
  return [...changes, ...others];
};

/**
 * Marks binary files among those in conflict, which git doesn't do. Models are texts, and may be too large to be read
 * again.
 */
const markBinaryFiles = async (
  repository: Repository,
  files: readonly RepositoryFile[],
): Promise<readonly RepositoryFile[]> => {
  const filePaths = files.filter(({ isQuorvelanModel }) => !isQuorvelanModel).map(({ filePath }) => filePath);
  const map = (text: string) => hasBinaryBeginning(text) || isLfsPointer(text);
  const binary = await mapTexts(repository, { sources: [':2', ':3'], filePaths, map });
  return files.map((file) => ({ ...file, isBinary: binary.get(file.filePath) ?? false }));
};

/** Compares two commits. Without `from`, all files were added. */
export const getDifferences = async (
  repository: Repository,
  { from, to }: { readonly from?: string | undefined; readonly to: string },
): Promise<readonly RepositoryFile[]> => {
  const beginning = from ?? (await getEmptyTree(repository));
  const pieces = splitAtNul(
    await repository.git(['diff', '--raw', '--numstat', '--no-renames', '-z', beginning, to, '--']),
  );
  // The first part has two pieces for each file: ":100644 100644 6b0c6cf 4b48dee M" and the path. The second part has
  // one, with "-", "-" and the path separated by tabs.
  const firstCount = pieces.findIndex((piece, index) => index % 2 === 0 && !piece.startsWith(':'));
  const binary = new Set(
    pieces.slice(firstCount).flatMap((piece) => (piece.startsWith('-\t-\t') ? [piece.slice(4)] : [])),
  );
  return pieces.slice(0, firstCount).flatMap((piece, index, changes) => {
    if (index % 2 === 0) return [];
    const fileStatus = statusByLetter[changes[index - 1]?.at(-1) ?? ''] ?? 'modified';
    return [{ filePath: piece, fileStatus, isBinary: binary.has(piece) }];
  });
};

/**
 * The object that represents an empty folder, for comparisons with the first commit. Its hash depends on the
 * repository's format.
 */
export const getEmptyTree = async ({ git }: Repository): Promise<string> =>
  (await git(['hash-object', '-t', 'tree', '--stdin'], { input: '' })).trim();

const statusByLetter: Readonly<Record<string, GitFileStatus>> = { A: 'added', D: 'deleted', U: 'conflict' };

/** All files of a commit. None where there is no such commit. */
const getAllFiles = async ({ git }: Repository, commit: string): Promise<readonly RepositoryFile[]> =>
  splitAtNul((await orUndefined(git(['ls-tree', '-r', '--name-only', '-z', commit]))) ?? '').map((filePath) => ({
    filePath,
    fileStatus: 'added',
  }));
