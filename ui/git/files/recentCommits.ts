import type { RepositoryFile } from '../../../common/git/records.ts';
import { memoizeWith } from '../../../common/memoize.ts';
import type { Thunk } from '../../store/store.ts';
import { gitContextChanged, type GitContextState, type RecentCommit } from '../gitContext.ts';
import { showGitError } from '../gitErrors.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';

type RecentCommits = GitContextState['recentCommits'];

/** The files whose last commit nobody has asked for since something was committed. A new file has none. */
export const listUnknownCommits = memoizeWith(
  (files: readonly RepositoryFile[], known: RecentCommits): readonly string[] =>
    files.flatMap(({ filePath, fileStatus }) =>
      fileStatus === 'added' || known[filePath]?.isCurrent ? [] : [filePath],
    ),
);

/** One question for all of them: git walks through its history once. Until it answers, the table shows what it knew. */
export const getRecentCommitForFiles: Thunk<Promise<void>> = async function getRecentCommitForFilesAction(
  dispatch,
  getState,
  { host },
) {
  const { files, recentCommits } = getState().gitContext;
  const filePaths = listUnknownCommits(files, recentCommits);
  if (filePaths.length === 0) return;
  const request = getRepositoryRequest(getState());
  const remember = (commits: readonly (readonly [path: string, commit: RecentCommit])[]) => {
    const known = getState().gitContext.recentCommits;
    dispatch(gitContextChanged({ recentCommits: { ...known, ...Object.fromEntries(commits) } }));
  };
  // Marked at once, so that the same files aren't asked for again meanwhile.
  remember(filePaths.map((path) => [path, { ...recentCommits[path], isCurrent: true }]));
  try {
    const found = await host.main.request('git:getRecentCommitForFiles', { ...request, filePaths });
    if (getState().gitContext.repositoryFolderPath !== request.repositoryFolderPath) return;
    const known = getState().gitContext.recentCommits;
    remember(
      found.map(({ filePath, commit }) => [
        filePath,
        { ...known[filePath], commit, isCurrent: known[filePath]?.isCurrent ?? false },
      ]),
    );
  } catch (error) {
    await dispatch(showGitError(error));
  }
};
