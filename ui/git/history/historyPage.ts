import type { HistoryCommit, HistoryFilters, RepositoryFile, TagRecord } from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
import { createSlice } from '../../store/slice.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getFilesOfAction } from '../actions/runGitAction.ts';
import { showGitError } from '../gitErrors.ts';
import { showGitScreen } from '../gitMenu.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';

/** A page of the history, with what it is narrowed to. It is there again when the person comes back to it. */
export interface GitHistoryState {
  readonly commits: readonly HistoryRow[];
  readonly hasMore: boolean;
  readonly isLoading: boolean;
  /** How many commits come before the page. */
  readonly skip: number;
  readonly filters: HistoryFilters;
  /** Its hash; null for the changes that aren't committed yet. */
  readonly selectedCommit?: string | null | undefined;
}

/** The changes that aren't committed yet stand on top, and have no hash. */
export type HistoryRow =
  | HistoryCommit
  | {
      readonly commitHash: null;
      readonly message: string;
      readonly files: readonly RepositoryFile[];
      readonly parents: readonly string[];
    };

declare module '../../store/state.ts' {
  interface WindowState {
    readonly gitHistory: GitHistoryState;
  }
}

const noHistory: GitHistoryState = { commits: [], hasMore: false, isLoading: false, skip: 0, filters: {} };

const gitHistory = createSlice('gitHistory', noHistory, {
  gitHistoryChanged: (state, changes: Partial<GitHistoryState>): GitHistoryState => ({ ...state, ...changes }),
  gitHistoryCleared: (): GitHistoryState => noHistory,
});

export const { gitHistoryChanged, gitHistoryCleared } = gitHistory.actions;

const isNarrowed = (filters: HistoryFilters): boolean => Object.values(filters).some(Boolean);

/** Reads the page at `skip`. Of several that are asked for, the last one counts. */
export const getHistoryCommits = (elementsPerPage: number): Thunk<Promise<void>> =>
  async function getHistoryCommitsAction(dispatch, getState, { host }) {
    const request = getRepositoryRequest(getState());
    const { skip, filters } = getState().gitHistory;
    if (!request.repositoryFolderPath || elementsPerPage === 0) return;
    const isStillWanted = ({ gitContext, gitHistory: now }: WindowState) =>
      gitContext.repositoryFolderPath === request.repositoryFolderPath && now.skip === skip && now.filters === filters;

    const files = skip === 0 && !isNarrowed(filters) ? getFilesOfAction(getState(), 'commit') : [];
    const maxCount = files.length > 0 ? elementsPerPage - 1 : elementsPerPage;
    dispatch(gitHistoryChanged({ isLoading: true }));
    try {
      const page = await host.main.request('git:getCommitsLog', { ...request, skip, maxCount, filters });
      if (!isStillWanted(getState())) return;
      const changes = files.length > 0 ? [describeChanges(getState(), files, page.commits)] : [];
      dispatch(gitHistoryChanged({ commits: [...changes, ...page.commits], hasMore: page.hasMore, isLoading: false }));
    } catch (error) {
      if (!isStillWanted(getState())) return;
      dispatch(gitHistoryChanged({ isLoading: false }));
      await dispatch(showGitError(error));
    }
  };

const describeChanges = (
  { gitContext: { currentBranch } }: WindowState,
  files: readonly RepositoryFile[],
  commits: readonly HistoryCommit[],
): HistoryRow => {
  const last = commits.find(({ refs }) => refs.some(({ name }) => name === currentBranch.name));
  return {
    commitHash: null,
    message: getText(undefined, 'GIT_HISTORY_VIEW_UNCOMMITTED_CHANGES_MESSAGE'),
    files,
    parents: last ? [last.commitHash] : [],
  };
};

/** Where the next page begins. The changes on top of the first page are no commit. */
export const getSkipAfter = ({ skip, commits }: GitHistoryState): number =>
  skip + commits.filter(({ commitHash }) => commitHash !== null).length;

/** What led to the file as it is. */
export const openHistoryOfFile = ({ filePath }: RepositoryFile): Thunk =>
  function openHistoryOfFileAction(dispatch) {
    dispatch(gitHistoryChanged({ skip: 0, filters: { fileName: { filePath } } }));
    dispatch(showGitScreen('history'));
  };

export const openHistoryForTaggedCommit = ({ name, commitHash }: Pick<TagRecord, 'name' | 'commitHash'>): Thunk =>
  function openHistoryForTaggedCommitAction(dispatch) {
    dispatch(
      gitHistoryChanged({ skip: 0, filters: { branchTag: { value: name, type: 'tag' } }, selectedCommit: commitHash }),
    );
    dispatch(showGitScreen('history'));
  };
