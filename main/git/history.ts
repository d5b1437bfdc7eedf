import type { HistoryCommit, HistoryFilters } from '../../common/git/records.ts';
import { toTagReference } from '../../common/git/references.ts';
import { toRevision } from './branches.ts';
import { addColorsToCommits } from './commitColors.ts';
import { findObject, type Repository } from './repository.ts';

interface Page {
  readonly skip: number;
  readonly maxCount: number;
  readonly filters?: HistoryFilters | undefined;
}

/** Returns a page of the history. One more commit is read, to know whether there is another page. */
export const getCommitsLog = async (
  repository: Repository,
  { skip, maxCount, filters = {} }: Page,
): Promise<{ readonly commits: readonly HistoryCommit[]; readonly hasMore: boolean }> => {
  const { git } = repository;
  const [anyCommit, head] = await Promise.all([
    git(['rev-list', '--max-count=1', '--all']),
    findObject(repository, 'HEAD'),
  ]);
  const chosen = anyCommit ? await chooseCommits(repository, { filters, head }) : undefined;
  if (!chosen) return { commits: [], hasMore: false };
  const range = [`--skip=${skip}`, `--max-count=${maxCount + 1}`];
  const log = await git(['log', ...logOptions, ...range, ...toArguments(filters), ...chosen.args], chosen);
  const commits = log
    .split('\n')
    .filter(Boolean)
    .map((line) => {
      const [date = '', author = '', message = '', refNames = '', commitHash = '', parents = ''] = line.split('\0');
      return { date, author, message, refNames, commitHash, parents };
    });
  const colored = addColorsToCommits(commits);
  return { commits: colored.slice(0, maxCount), hasMore: colored.length > maxCount };
};

const logOptions = [
  '--format=%ad%x00%an%x00%s%x00%D%x00%H%x00%P',
  '--date=format-local:%Y-%m-%d %H:%M:%S',
  '--decorate=full',
];

/** Filters are texts, not patterns: names may contain "[bot]", and messages "[SHOP-12]". */
const toArguments = ({ author, commitMessage }: HistoryFilters): readonly string[] => [
  '--fixed-strings',
  ...(author ? [`--author=${author.value}`] : []),
  ...(commitMessage ? [`--grep=${commitMessage}`, '--regexp-ignore-case'] : []),
];

/**
 * The commits of a file are looked for first, and all of them: git can't follow a file through a commit that another
 * filter hides or that is on an earlier page.
 */
const chooseCommits = async (
  repository: Repository,
  { filters, head }: { readonly filters: HistoryFilters; readonly head: string | undefined },
): Promise<{ readonly args: readonly string[]; readonly input?: string } | undefined> => {
  const { fileName, branchTag, remote } = filters;
  const start = [
    '--full-history',
    '--date-order',
    ...(branchTag ? [] : ['--branches', '--tags', ...(remote ? [] : ['--remotes'])]),
    ...(remote && branchTag?.type !== 'branch' ? [`--remotes=${remote.value}`] : []),
    // Perhaps no branch is checked out.
    ...(branchTag ? [await findStart(repository, branchTag)] : head ? [head] : []),
  ];
  if (!fileName) return { args: [...start, '--'] };
  const hashes = await findCommitsOfFile(repository, { start, filePath: fileName.filePath });
  return hashes.length > 0 ? { args: ['--no-walk=unsorted', '--stdin'], input: hashes.join('\n') } : undefined;
};

/**
 * Also under the names that the file had before. Following these, git leaves out all merges. Those of two sides that
 * have both changed the file belong to its history: there, somebody has decided.
 */
const findCommitsOfFile = async (
  { git }: Repository,
  { start, filePath }: { readonly start: readonly string[]; readonly filePath: string },
): Promise<readonly string[]> => {
  const followed = await git(['log', '--format=%x01%H', '--name-only', '-z', '--follow', ...start, '--', filePath]);
  const words = followed.split('\0').map((word) => word.replace(/^\n/, ''));
  const [hashes = [], names = []] = [true, false].map((isHash) =>
    words.filter((word) => word !== '' && word.startsWith('\u0001') === isHash),
  );
  if (hashes.length === 0) return [];

  const own = new Set(hashes.map((hash) => hash.slice(1)));
  const all = await git(['log', '--format=%H %P', '--simplify-merges', ...start, '--', ...new Set(names)]);
  // Another file may have had one of the names since.
  return all.split('\n').flatMap((line) => {
    const [hash = '', ...parents] = line.split(' ');
    return own.has(hash) || parents.length > 1 ? [hash] : [];
  });
};

const findStart = async (repository: Repository, { type, value }: NonNullable<HistoryFilters['branchTag']>) =>
  type === 'tag' ? toTagReference(value) : toRevision(repository, value);
