import type { HistoryCommit, HistoryFilters } from '../../common/git/records.ts';
import { addColorsToCommits } from './commitColors.ts';
import { orNothing, type Repository } from './repository.ts';

interface Page {
  readonly skip: number;
  readonly maxCount: number;
  readonly filters?: HistoryFilters | undefined;
}

/** One commit more than is shown tells whether others follow. */
export const getCommitsLog = async (
  { git }: Repository,
  { skip, maxCount, filters = {} }: Page,
): Promise<{ readonly commits: readonly HistoryCommit[]; readonly hasMore: boolean }> => {
  const isEmpty = (await orNothing(git(['rev-list', '--max-count=1', '--all']))) === '';
  if (isEmpty) return { commits: [], hasMore: false };
  const [log, tips] = await Promise.all([
    git(['log', ...logOptions, `--skip=${skip}`, `--max-count=${maxCount + 1}`, ...toArguments(filters)]),
    git(['for-each-ref', '--format=%(objectname)', 'refs/heads', 'refs/remotes']),
  ]);
  const commits = log
    .split('\n')
    .filter(Boolean)
    .map((line) => {
      const [date = '', author = '', message = '', refNames = '', commitHash = '', parents = ''] = line.split('\0');
      return { date, author, message, refNames, commitHash, parents };
    });
  const colored = addColorsToCommits(commits, new Set(tips.split('\n')));
  return { commits: colored.slice(0, maxCount), hasMore: colored.length > maxCount };
};

const logOptions = [
  '--format=%ad%x00%an%x00%s%x00%D%x00%H%x00%P',
  '--date=format-local:%Y-%m-%d %H:%M:%S',
  '--full-history',
  '--date-order',
  '--decorate=full',
];

const toArguments = ({ fileName, branchTag, author, commitMessage, remote }: HistoryFilters): readonly string[] => [
  ...(author ? [`--author=${author.value}`] : []),
  ...(commitMessage ? [`--grep=${commitMessage}`, '--regexp-ignore-case'] : []),
  ...(branchTag ? [] : ['--branches', '--tags', ...(remote ? [] : ['--remotes'])]),
  ...(remote && branchTag?.type !== 'branch' ? [`--remotes=${remote.value}`] : []),
  ...(fileName ? ['--follow'] : []),
  ...(branchTag ? [branchTag.value] : []),
  '--',
  ...(fileName ? [fileName.filePath] : []),
];
