/*
 * Holds the rules by which the list of files is narrowed and ordered. The setters write to
 * gitContext.filesFilters, and getShownFiles applies these filters to the files of the repository,
 * which orderFiles has sorted first.
 */
import type { GitFileStatus, RepositoryFile } from '../../../common/git/records.ts';
import { getFileName } from '../../../common/fileName.ts';
import { memoize, memoizeWith } from '../../../common/memoize.ts';
import type { TextKey } from '../../../config/texts/getText.ts';
import type { Thunk } from '../../store/store.ts';
import { gitContextChanged, noFilesFilters, type FilesFilters } from '../gitContext.ts';

/** In the order in which they are offered. */
export const statusTexts = {
  added: 'GIT_CONTEXT_MODELS_SCREEN_TABLE_GIT_STATUS__ADDED',
  modified: 'GIT_CONTEXT_MODELS_SCREEN_TABLE_GIT_STATUS__MODIFIED',
  conflict: 'GIT_CONTEXT_MODELS_SCREEN_TABLE_GIT_STATUS__CONFLICT',
  deleted: 'GIT_CONTEXT_MODELS_SCREEN_TABLE_GIT_STATUS__DELETED',
} as const satisfies Readonly<Record<GitFileStatus, TextKey>>;

export const setGitFilesFilter = (changes: Partial<FilesFilters>): Thunk =>
  function setGitFilesFilterAction(dispatch, getState) {
    // gitContextChanged replaces filesFilters as a whole, so the filters that don't change have to
    // be copied along.
    const { filesFilters } = getState().gitContext;
    dispatch(gitContextChanged({ filesFilters: { ...filesFilters, ...changes } }));
  };

/**
 * noFilesFilters names each filter, so the merge leaves nothing of the old ones, the toggle for
 * models included.
 */
export const clearGitFilesFilters: Thunk = setGitFilesFilter(noFilesFilters);

export const isGitFilesFiltersEmpty = ({ fileName, gitStatus, showOnlyModels }: FilesFilters): boolean =>
  fileName === '' && gitStatus === null && !showOnlyModels;

/** Orders files by their names, which the table shows first. */
const orderFiles = memoize((files: readonly RepositoryFile[]) => {
  // Builds each key once instead of at every comparison. With numeric collation 'a2.json' comes
  // before 'a10.json', and toSorted leaves the array of the state as it is.
  const keys = new Map(files.map((file) => [file, `${getFileName(file.filePath)}/${file.filePath}`]));
  const { compare } = new Intl.Collator('en', { numeric: true });
  return files.toSorted((a, b) => compare(keys.get(a) ?? '', keys.get(b) ?? ''));
});

/** What was typed may stand in the name or in the folder. */
export const getShownFiles = memoizeWith(
  (files: readonly RepositoryFile[], filters: FilesFilters, isModels: boolean): readonly RepositoryFile[] => {
    // An empty text is part of any path, so without a typed name this condition lets every file
    // through.
    const wanted = filters.fileName.trim().toLowerCase();
    return orderFiles(files).filter(
      ({ filePath, fileStatus, isQuorvelanModel }) =>
        (isQuorvelanModel || !(isModels || filters.showOnlyModels)) &&
        (!filters.gitStatus || fileStatus === filters.gitStatus) &&
        filePath.toLowerCase().includes(wanted),
    );
  },
);
