/*
 * Shows the repository's files or just its models in a table, with the author and date of each
 * file's last commit as far as they are known. Files, filters and commits come from gitContext;
 * getShownFiles narrows and orders the rows, and an effect asks for commits that are missing or
 * outdated. Their answer arrives through the store, which gives the columns new recentCommits to
 * read. Opening a row, its name or its menu leads to the same thunk, and an empty table explains
 * itself through NoFiles.
 */
import { useEffect } from 'react';
import type { RepositoryFile } from '../../../common/git/records.ts';
import { getFileName } from '../../../common/fileName.ts';
import { memoize } from '../../../common/memoize.ts';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { createNewProject } from '../../lifecycle/newModel/newModel.ts';
import type { GitContextState } from '../gitContext.ts';
import { showGitScreen } from '../gitMenu.ts';
import { ScreenFrame } from '../ScreenFrame.tsx';
import { GitTable, type Column } from '../table/GitTable.tsx';
import { Moment } from '../table/Moment.tsx';
import { FilePath } from './FilePath.tsx';
import { FilesFilters } from './FilesFilters.tsx';
import { getShownFiles, isGitFilesFiltersEmpty, setGitFilesFilter, statusTexts } from './filesFilters.ts';
import { FileStatus } from './FileStatus.tsx';
import { getFileMenu, isModelToOpen, openProjectFromRepositoryContext } from './openFile.ts';
import { getRecentCommitForFiles, listUnknownCommits } from './recentCommits.ts';

/** The models of the repository, or all of its files, with what has changed in them. */
export const FilesScreen = ({ isModels }: { readonly isModels: boolean }) => {
  const dispatch = useWindowDispatch();
  const { files, filesFilters, recentCommits } = useWindowState(({ gitContext }) => gitContext);
  const shown = getShownFiles(files, filesFilters, isModels);
  // Taken from all files rather than the shown ones, so typing in a filter starts no new request.
  const isAsking = listUnknownCommits(files, recentCommits).length > 0;
  // The thunk marks the files as current before it waits, which turns isAsking false again. The
  // effect asks once more when a commit becomes outdated or a file without a known one appears.
  useEffect(() => {
    if (isAsking) void dispatch(getRecentCommitForFiles);
  }, [dispatch, isAsking]);

  const title = getText(isModels ? 'GIT_CONTEXT_MODELS_SCREEN__TITLE' : 'GIT_CONTEXT_FILES_SCREEN__TITLE');
  return (
    <ScreenFrame title={title} tools={<FilesFilters isModels={isModels} />}>
      <GitTable
        id={isModels ? 'models' : 'files'}
        label={title}
        columns={getColumns(recentCommits)}
        rows={shown}
        getKey={({ filePath }) => filePath}
        onOpen={(file) => void dispatch(openProjectFromRepositoryContext(file))}
        getMenu={getFileMenu}
        placeholder={<NoFiles isModels={isModels} />}
      />
    </ScreenFrame>
  );
};

/**
 * Cells and sort keys read the commits through this argument, so new commits need new columns.
 */
const getColumns = memoize((recentCommits: GitContextState['recentCommits']): readonly Column<RepositoryFile>[] => {
  // Undefined for a file that has no commit yet or whose commit hasn't arrived; the columns below
  // have to cope with both.
  const findCommit = ({ filePath }: RepositoryFile) => recentCommits[filePath]?.commit;
  return [
    {
      id: 'file',
      title: getText('GIT_CONTEXT_MODELS_SCREEN_TABLE_COLUMN_TITLE__FILE'),
      width: '3fr',
      // The name leads and the path settles ties: 'sales/a.json' sorts as 'a.json/sales/a.json'.
      // It is the same key by which orderFiles sorts the rows.
      sortBy: ({ filePath }) => `${getFileName(filePath)}/${filePath}`,
      Cell: (file) => <ModelName file={file} />,
    },
    {
      id: 'author',
      title: getText('GIT_CONTEXT_MODELS_SCREEN_TABLE_COLUMN_TITLE__LAST_COMMIT_AUTHOR'),
      width: '1fr',
      sortBy: (file) => findCommit(file)?.author ?? '',
      Cell: (file) => <span className="name">{findCommit(file)?.author}</span>,
    },
    {
      id: 'date',
      title: getText('GIT_CONTEXT_MODELS_SCREEN_TABLE_COLUMN_TITLE__LAST_COMMIT_DATE'),
      width: '140px',
      // Noon at +02:00 and 10:00 UTC on the same day give the same key, though their texts differ.
      sortBy: (file) => toTime(findCommit(file)?.date),
      Cell: (file) => <Moment date={findCommit(file)?.date} />,
    },
    {
      id: 'status',
      title: getText('GIT_CONTEXT_MODELS_SCREEN_TABLE_COLUMN_TITLE__GIT_STATUS'),
      width: '100px',
      // Sorts by the text that is shown, so the order follows the language and not the names of
      // the statuses in the code.
      sortBy: ({ fileStatus }) => (fileStatus ? getText(statusTexts[fileStatus]) : ''),
      Cell: ({ fileStatus }) => <FileStatus status={fileStatus} />,
    },
  ];
});

/** Makes dates comparable that were written in different time zones. */
const toTime = (date: string | undefined): string => (date ? String(Date.parse(date)) : '');

/**
 * A component of its own because a column's Cell is a plain function here, while the dispatch
 * comes from a hook. Without onOpen, FilePath draws plain text, as for a deleted model.
 */
const ModelName = ({ file }: { readonly file: RepositoryFile }) => {
  const dispatch = useWindowDispatch();
  const open = () => void dispatch(openProjectFromRepositoryContext(file));
  return <FilePath file={file} onOpen={isModelToOpen(file) ? open : undefined} />;
};

/** Says why there is nothing to see, and offers what helps. */
const NoFiles = ({ isModels }: { readonly isModels: boolean }) => {
  const dispatch = useWindowDispatch();
  const { filesFilters } = useWindowState(({ gitContext }) => gitContext);
  const isOfModels = isModels || filesFilters.showOnlyModels;
  // Both steps are needed: the screen of files would still hide everything but models if the
  // toggle stayed on. The typed name and the chosen status are kept.
  const showAll = () => {
    dispatch(setGitFilesFilter({ showOnlyModels: false }));
    dispatch(showGitScreen('files'));
  };

  // The toggle is ignored because it changes nothing on the screen of models. Left on, it would
  // otherwise make a repository without models look like one whose models were filtered out.
  if (isModels && isGitFilesFiltersEmpty({ ...filesFilters, showOnlyModels: false })) {
    return (
      <>
        <p>{getText('GIT_CONTEXT_FILES_SCREEN_NO_MODELS_PLACEHOLDER_TEXT')}</p>
        <button type="button" className="button" onClick={() => void dispatch(createNewProject())}>
          {getText('GIT_CONTEXT_MODELS_SCREEN__CREATE_NEW_MODEL_BUTTON')}
        </button>
      </>
    );
  }
  // With isModels, empty filters have already returned above, so this is about the screen of files
  // alone.
  if (isGitFilesFiltersEmpty(filesFilters)) return getText('GIT_HISTORY_VIEW_PLACEHOLDER_MESSAGE');
  return (
    <>
      <p>
        {getText(
          isOfModels
            ? 'GIT_CONTEXT_FILES_SCREEN_NO_MODELS_FOUND_AFTER_FILTERING'
            : 'GIT_CONTEXT_MODELS_SCREEN_TABLE__NO_FILES_FOUND_AFTER_FILTERING',
        )}
      </p>
      {isOfModels && (
        <button type="button" className="button" onClick={showAll}>
          {getText('GIT_CONTEXT_FILES_SCREEN_NO_MODELS_FOUND_AFTER_FILTERING_SHOW_ALL_FILES')}
        </button>
      )}
    </>
  );
};
