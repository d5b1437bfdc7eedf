import type { CommitDetails, RepositoryFile } from '../../common/git/records.ts';
import { toRevision } from './branches.ts';
import { getDifferences } from './comparisons.ts';
import { markModelsByContent } from './modelDetection.ts';
import { findObject, type Repository } from './repository.ts';

const format = '--format=%H%x00%aI%x00%an%x00%s';

const readCommits = (output: string): readonly CommitDetails[] =>
  output
    .split('\n')
    .filter(Boolean)
    .map((line) => {
      const [hash = '', date = '', author = '', message = ''] = line.split('\0');
      return { hash, date, author, message };
    });

interface Range {
  readonly from: string;
  readonly to: string;
}

/** "refs/heads/main..refs/heads/feature" */
const toRange = async (repository: Repository, { from, to }: Range): Promise<string> =>
  (await Promise.all([from, to].map((name) => toRevision(repository, name)))).join('..');

export const getCommitDetails = async (
  repository: Repository,
  { from, to, maxCount }: Partial<Range> & { readonly to: string; readonly maxCount?: number | undefined },
): Promise<readonly CommitDetails[]> => {
  const limit = maxCount === undefined ? [] : [`--max-count=${maxCount}`];
  const range = from
    ? [await toRange(repository, { from, to })]
    : [await toRevision(repository, to), '--not', '--remotes'];
  return readCommits(await repository.git(['log', format, ...limit, ...range, '--']));
};

export const getDiffCommitCount = async (repository: Repository, range: Range): Promise<number> =>
  Number(await repository.git(['rev-list', '--count', await toRange(repository, range), '--']));

export const getCommitInfos = async (
  { git }: Repository,
  commits: readonly string[],
): Promise<readonly CommitDetails[]> => readCommits(await git(['log', format, '--no-walk=unsorted', ...commits, '--']));

export const getCommitInfo = async (repository: Repository, commit: string): Promise<CommitDetails> => {
  const [found] = await getCommitInfos(repository, [commit]);
  if (!found) throw new Error(`There is no commit "${commit}".`);
  return found;
};

export const getCommitsAuthors = async ({ git }: Repository): Promise<readonly string[]> =>
  (await git(['shortlog', '--summary', '--all'])).split('\n').flatMap((line) => line.split('\t')[1] ?? []);

/**
 * Returns the files that a commit has changed. Without `from`, it is compared with its first parent. The first commit
 * has none, so all its files were added.
 */
export const getCommitChangedFiles = async (
  repository: Repository,
  { from, to }: { readonly from?: string | undefined; readonly to: string },
): Promise<readonly RepositoryFile[]> => {
  const parent = from ?? (await findObject(repository, `${to}^`));
  const files = await getDifferences(repository, { from: parent, to });
  return markModelsByContent(repository, { files, current: parent ? [parent] : [], incoming: [to] });
};

interface RecentCommit {
  readonly filePath: string;
  readonly commit: CommitDetails;
}

/** Finds the last commit of each file in a single pass through the history, which stops when all are found. */
export const getRecentCommitForFiles = async (
  repository: Repository,
  filePaths: readonly string[],
): Promise<readonly RecentCommit[]> => {
  const missing = new Set(filePaths);
  const found: RecentCommit[] = [];
  const reader = createNameReader((filePath, commit) => {
    if (missing.delete(filePath)) found.push({ filePath, commit });
  });
  // Git is faster when it only looks for these files, but the length of a command is limited.
  const paths = filePaths.length <= filesInCommand ? filePaths : [];
  if (filePaths.length === 0) return found;
  // With "-c", a merge only lists files that differ from both sides, such as those of another repository that was
  // merged into a folder.
  await repository.git(['log', '-c', '--name-only', '-z', `--format=%x01%H%x00%aI%x00%an%x00%s`, '--', ...paths], {
    hasEnough: (piece) => {
      reader(piece);
      return missing.size === 0;
    },
  });
  return found;
};

const filesInCommand = 50;

/**
 * Reads the output piece by piece. Each commit consists of four fields, with a mark before the first, and its files.
 */
const createNameReader = (onFile: (filePath: string, commit: CommitDetails) => void) => {
  let rest = '';
  let fields: string[] = [];
  return (piece: string): void => {
    const words = (rest + piece).split('\0');
    rest = words.pop() ?? '';
    for (const word of words) {
      if (word.startsWith('\u0001')) fields = [word.slice(1)];
      else if (fields.length < 4) fields.push(word);
      else if (word) {
        const [hash = '', date = '', author = '', message = ''] = fields;
        onFile(word.replace(/^\n/, ''), { hash, date, author, message });
      }
    }
  };
};
