import type {
  Comparison,
  HistoryCommit,
  HistoryFilters,
  RepositoryFile,
  TagRecord,
} from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
import { createSlice } from '../../store/slice.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getFilesOfAction } from '../actions/runGitAction.ts';
import { showGitError } from '../gitErrors.ts';
import { showGitScreen } from '../gitMenu.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';
import { getBranchTagOptions } from './filterOptions.ts';

/** A page of the history, with what it is narrowed to. It is there again when the person comes back to it. */
interface GitHistoryState {
  readonly commits: readonly HistoryRow[];
  readonly hasMore: boolean;
  readonly isLoading: boolean;
  /** How many commits come before the page. */
  readonly skip: number;
  readonly filters: HistoryFilters;
  /** The hash of the commit; null for the changes that aren't committed yet. */
  readonly selectedCommit?: string | null | undefined;
  readonly detailTab: CommitTab;
  /** The files that the commit has changed, once they are known. */
  readonly changedFiles?: readonly RepositoryFile[] | undefined;
  /** The files that a merge has otherwise than the branch that it has brought. */
  readonly overruledFiles?: readonly RepositoryFile[] | undefined;
  /** Whether it can be narrowed to files that are no models. */
  readonly showAllFiles: boolean;
  /** Everybody who has committed something. */
  readonly authors: readonly string[];
}

export type CommitTab = 'review' | 'overruled' | 'tag' | 'discard';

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

const noHistory: GitHistoryState = {
  commits: [],
  hasMore: false,
  isLoading: false,
  skip: 0,
  filters: {},
  detailTab: 'review',
  showAllFiles: false,
  authors: [],
};

const gitHistory = createSlice('gitHistory', noHistory, {
  gitHistoryChanged: (state, changes: Partial<GitHistoryState>): GitHistoryState => ({ ...state, ...changes }),
  gitHistoryCleared: (): GitHistoryState => noHistory,
});

export const { gitHistoryChanged, gitHistoryCleared } = gitHistory.actions;

export const isNarrowed = (filters: HistoryFilters): boolean => Object.values(filters).some(Boolean);

/** Reads the page at `skip`. Of several that are asked for, the last one counts. */
export const getHistoryCommits = (elementsPerPage: number): Thunk<Promise<void>> =>
  async function getHistoryCommitsAction(dispatch, getState, { host }) {
    const request = getRepositoryRequest(getState());
    dispatch(removeFilterOfGoneReference);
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
      const changes = files.length > 0 ? [describeChanges(files, page.commits)] : [];
      dispatch(gitHistoryChanged({ commits: [...changes, ...page.commits], hasMore: page.hasMore, isLoading: false }));
    } catch (error) {
      if (!isStillWanted(getState())) return;
      dispatch(gitHistoryChanged({ isLoading: false }));
      await dispatch(showGitError(error));
    }
  };

/** A branch or tag that was deleted meanwhile has no history. */
const removeFilterOfGoneReference: Thunk = function removeFilterOfGoneReferenceAction(dispatch, getState) {
  const { gitContext, gitHistory: history } = getState();
  const { branchTag } = history.filters;
  const isThere = getBranchTagOptions(gitContext, undefined).some(({ value }) => value === branchTag?.value);
  if (branchTag && !isThere) dispatch(setHistoryViewFilter({ branchTag: undefined }));
};

const describeChanges = (files: readonly RepositoryFile[], commits: readonly HistoryCommit[]): HistoryRow => {
  const last = commits.find(({ refs }) => refs.some(({ type }) => type === 'head'));
  return {
    commitHash: null,
    message: getText('GIT_HISTORY_VIEW_UNCOMMITTED_CHANGES_MESSAGE'),
    files,
    parents: last ? [last.commitHash] : [],
  };
};

/** The changes on top of the first page are no commit. */
const getSkipAfter = ({ skip, commits }: GitHistoryState): number =>
  skip + commits.filter(({ commitHash }) => commitHash !== null).length;

export const turnHistoryPage = (where: 'first' | 'previous' | 'next', elementsPerPage: number): Thunk =>
  function turnHistoryPageAction(dispatch, getState) {
    const history = getState().gitHistory;
    const skips = { first: 0, previous: Math.max(0, history.skip - elementsPerPage), next: getSkipAfter(history) };
    dispatch(gitHistoryChanged({ skip: skips[where] }));
  };

export const setHistoryViewFilter = (changes: HistoryFilters): Thunk =>
  function setHistoryViewFilterAction(dispatch, getState) {
    dispatch(gitHistoryChanged({ skip: 0, filters: { ...getState().gitHistory.filters, ...changes } }));
  };

export const clearHistoryScreenFilters: Thunk = function clearHistoryScreenFiltersAction(dispatch) {
  dispatch(gitHistoryChanged({ skip: 0, filters: {} }));
};

export const getCommitsAuthors: Thunk<Promise<void>> = async function getCommitsAuthorsAction(
  dispatch,
  getState,
  { host },
) {
  const request = getRepositoryRequest(getState());
  // The history can be shown without the list of authors.
  const authors = await host.main.request('git:getCommitsAuthors', request).catch(() => []);
  const { compare } = new Intl.Collator('en');
  if (getRepositoryRequest(getState()).repositoryFolderPath === request.repositoryFolderPath) {
    dispatch(gitHistoryChanged({ authors: authors.toSorted(compare) }));
  }
};

/** If several commits are selected quickly, only the files of the last one are shown. */
export const getCommitChangedFiles = (selectedCommit: string | null): Thunk<Promise<void>> =>
  async function getCommitChangedFilesAction(dispatch, getState, { host }) {
    const isSelected = () => getState().gitHistory.selectedCommit === selectedCommit;
    dispatch(gitHistoryChanged({ selectedCommit, changedFiles: undefined, overruledFiles: undefined }));
    if (selectedCommit === null) return;
    try {
      const request = { ...getRepositoryRequest(getState()), to: selectedCommit };
      const changedFiles = await host.main.request('git:getCommitChangedFiles', request);
      if (isSelected()) dispatch(gitHistoryChanged({ changedFiles }));
      const row = getState().gitHistory.commits.find(({ commitHash }) => commitHash === selectedCommit);
      const [, from] = row?.parents ?? [];
      const overruledFiles = from && (await host.main.request('git:getCommitChangedFiles', { ...request, from }));
      if (overruledFiles && isSelected()) dispatch(gitHistoryChanged({ overruledFiles }));
    } catch (error) {
      if (isSelected()) await dispatch(showGitError(error));
    }
  };

export const showCommitDetails = (commitHash: string | null, detailTab: CommitTab): Thunk =>
  function showCommitDetailsAction(dispatch) {
    dispatch(gitHistoryChanged({ detailTab }));
    void dispatch(getCommitChangedFiles(commitHash));
  };

/** Against its first parent. The first commit of all has none: there, everything was added. */
export const getChangesOfCommit = ({ commitHash: to, parents }: HistoryCommit): Comparison => ({
  compareType: 'history',
  comparisonData: { from: parents[0], to },
});

/** Against the branch that the merge has brought: what was decided against it is gone there. */
export const getOverruled = ({ commitHash: to, parents }: HistoryCommit): Comparison => ({
  compareType: 'history',
  comparisonData: { from: parents[1], to },
});

/** What led to the file as it is. */
export const openHistoryOfFile = ({ filePath }: RepositoryFile): Thunk =>
  function openHistoryOfFileAction(dispatch) {
    dispatch(gitHistoryChanged({ skip: 0, filters: { fileName: { filePath } } }));
    dispatch(showGitScreen('history'));
  };

export const openHistoryForTaggedCommit = ({ name, commitHash }: Pick<TagRecord, 'name' | 'commitHash'>): Thunk =>
  function openHistoryForTaggedCommitAction(dispatch) {
    dispatch(gitHistoryChanged({ skip: 0, filters: { branchTag: { value: name, type: 'tag' } } }));
    void dispatch(getCommitChangedFiles(commitHash));
    dispatch(showGitScreen('history'));
  };
