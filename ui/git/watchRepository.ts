import type { GitFilesUpdate, GitStatusUpdate } from '../../common/git/channels.ts';
import type { Thunk } from '../store/store.ts';
import { gitContextChanged } from './gitContext.ts';
import { getRepositoryRequest } from './runOnRepository.ts';
import { applyFilesUpdate, applyWorkTreeFiles } from './repositoryFiles.ts';

/** Shows what happens in the repository, whoever does it: a terminal, another program, this window. */
export const watchRepository: Thunk = function watchRepositoryAction(dispatch, _getState, { host: { main } }) {
  main.listen('git:statusChanged', (update) => dispatch(updateGitStatus(update)));
  main.listen('git:filesChanged', (update) => dispatch(updateRepositoryFiles(update)));
};

const updateGitStatus = ({ repositoryFolderPath, workTreeFiles, ...status }: GitStatusUpdate): Thunk =>
  function updateGitStatusAction(dispatch, getState) {
    const { gitContext } = getState();
    // The message was sent before the repository was closed.
    if (gitContext.repositoryFolderPath !== repositoryFolderPath) return;
    dispatch(gitContextChanged({ ...status, files: applyWorkTreeFiles(gitContext.files, workTreeFiles) }));
    dispatch(markRecentCommitsAsStale);
  };

const updateRepositoryFiles = ({ repositoryFolderPath, ...update }: GitFilesUpdate): Thunk =>
  function updateRepositoryFilesAction(dispatch, getState) {
    const { gitContext } = getState();
    if (gitContext.repositoryFolderPath !== repositoryFolderPath) return;
    dispatch(gitContextChanged({ files: applyFilesUpdate(gitContext.files, update) }));
  };

/** After something was committed, pulled or checked out, other commits may be the last ones of the files. */
const markRecentCommitsAsStale: Thunk = function markRecentCommitsAsStaleAction(dispatch, getState) {
  const entries = Object.entries(getState().gitContext.recentCommits);
  const recentCommits = Object.fromEntries(entries.map(([path, known]) => [path, { ...known, isCurrent: false }]));
  dispatch(gitContextChanged({ recentCommits }));
};

/** Stashes and tags, at once after they were changed here. Without an answer, those that are known stay. */
export const updateLists: Thunk<Promise<void>> = async function updateListsAction(
  dispatch,
  getState,
  { host: { main } },
) {
  const request = getRepositoryRequest(getState());
  const lists = await Promise.all([
    main.request('git:getStashes', request),
    main.request('git:getRepositoryTags', request),
  ]).catch(() => undefined);
  if (!lists || getState().gitContext.repositoryFolderPath !== request.repositoryFolderPath) return;
  const [stashes, tags] = lists;
  dispatch(gitContextChanged({ stashes, tags }));
};
