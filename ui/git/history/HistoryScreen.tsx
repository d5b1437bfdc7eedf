/*
 * Loads the history one page at a time and shows it as a table with the graph drawn over its rows.
 * The size of the table's area gives the page size, which goes to getHistoryCommits; the commits
 * come back through gitHistory, and the graph is laid out from them. Changing the page or a filter
 * alters the state, which makes the effect load again. Selecting a row asks for its changed files,
 * and CommitDetails shows them from the same state.
 */
import { useEffect, useMemo } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { ScreenFrame } from '../ScreenFrame.tsx';
import { GitTable, type Column } from '../table/GitTable.tsx';
import { Moment } from '../table/Moment.tsx';
import { PageBar } from '../table/PageBar.tsx';
import { CompareButton, MarkButtons, useComparisonMarks, type ComparisonMarks } from '../table/useComparisonMarks.tsx';
import { usePageSize } from '../table/usePageSize.tsx';
import { CommitDetails } from './CommitDetails.tsx';
import { layOutGraph } from './graph.ts';
import { HistoryFilters } from './HistoryFilters.tsx';
import { getGraphWidth, HistoryGraph } from './HistoryGraph.tsx';
import { getHistoryMenu } from './historyMenu.tsx';
import {
  getCommitChangedFiles,
  getCommitsAuthors,
  getHistoryCommits,
  isNarrowed,
  turnHistoryPage,
  type HistoryRow,
} from './historyPage.ts';
import { RefNames } from './RefNames.tsx';
import './history.css';

/** What was committed, by whom and on which branch, page by page. */
const HistoryScreen = () => {
  const dispatch = useWindowDispatch();
  const history = useWindowState(({ gitHistory }) => gitHistory);
  // Commits, fetches and changed files may change what is on the page.
  const { currentBranch, files, tags } = useWindowState(({ gitContext }) => gitContext);
  // The ref in area has to be on the element around the table for the size to be measured. A
  // pageSize of 0 shows no placeholder, so the screen doesn't claim an empty history before
  // anything could be asked for.
  const [area, pageSize] = usePageSize();
  // One set of marks serves the column of buttons, the menu of a row and the button that compares,
  // so they agree on what is marked.
  const marks = useComparisonMarks();
  // skip and filters aren't passed to getHistoryCommits, yet the effect must list them, or turning
  // the page and filtering would load nothing new.
  const { commits, filters, skip, hasMore, isLoading, selectedCommit } = history;
  useEffect(() => {
    void dispatch(getHistoryCommits(pageSize));
  }, [dispatch, pageSize, skip, filters, currentBranch, files, tags]);
  // Runs apart from the loading of pages, since it depends on neither page nor filters. The void
  // matters: an effect may return only a cleanup function, not a promise.
  useEffect(() => void dispatch(getCommitsAuthors), [dispatch]);

  // Laid out again only when the commits or filters change, so that selecting or marking a row
  // doesn't repeat the work.
  const graph = useMemo(() => layOutGraph(commits, { isNarrowed: isNarrowed(filters) }), [commits, filters]);
  const title = getText('GIT_HISTORY_SCREEN_TITLE');
  return (
    <ScreenFrame
      title={title}
      tools={
        <>
          <HistoryFilters />
          <CompareButton marks={marks} filePath={filters.fileName?.filePath} />
        </>
      }
    >
      <div ref={area} className="git-table-area">
        <GitTable
          id="history"
          label={title}
          columns={getColumns(getGraphWidth(graph), marks)}
          rows={commits}
          getKey={getRowKey}
          selected={selectedCommit === undefined ? undefined : (selectedCommit ?? '')}
          onSelect={({ commitHash }) => void dispatch(getCommitChangedFiles(commitHash))}
          getMenu={(row) => getHistoryMenu(row, marks)}
          placeholder={
            isLoading || pageSize === 0
              ? null
              : isNarrowed(filters)
                ? getText('GIT_HISTORY_VIEW_WITH_FILTERS_PLACEHOLDER_MESSAGE')
                : getText('GIT_HISTORY_VIEW_PLACEHOLDER_MESSAGE')
          }
        >
          <HistoryGraph graph={graph} />
        </GitTable>
        <PageBar
          isByTime
          isFirst={skip === 0}
          hasMore={hasMore}
          onGo={(where) => dispatch(turnHistoryPage(where, pageSize))}
        />
        <CommitDetails />
      </div>
    </ScreenFrame>
  );
};

/**
 * gitViews loads this module through lazy, which takes the default export.
 */
export default HistoryScreen;

/**
 * Uncommitted changes have no hash and get the empty string as their key. The table's selected
 * value turns null into the same string but keeps undefined, which means that no row is selected;
 * the two conversions have to stay alike.
 */
const getRowKey = ({ commitHash }: HistoryRow): string => commitHash ?? '';

/**
 * Built while rendering, because the cells depend on the current marks and on the width of the
 * graph.
 */
const getColumns = (graphWidth: number, marks: ComparisonMarks): readonly Column<HistoryRow>[] => [
  {
    id: 'comparison',
    title: getText('GIT_HISTORY_VIEW_TABLE_HEADER_COMPARISON'),
    width: '72px',
    // Uncommitted changes have no hash to compare by, so their cell stays empty.
    Cell: ({ commitHash }) => commitHash && <MarkButtons marks={marks} hash={commitHash} />,
  },
  {
    id: 'message',
    title: getText('GIT_HISTORY_VIEW_TABLE_HEADER_DESCRIPTION'),
    width: '1fr',
    // The empty span keeps the text clear of the graph: three lanes of 12 pixels make it 36 wide,
    // and from twelve lanes on it stays at 144. With flex set to none, a long message can't
    // squeeze it.
    Cell: (row) => (
      <>
        {/* The graph is drawn over all rows. */}
        <span style={{ flex: 'none', width: graphWidth }} />
        {row.commitHash !== null && <RefNames refs={row.refs} />}
        <span className="name" title={row.message}>
          {row.message}
        </span>
      </>
    ),
  },
  {
    id: 'date',
    title: getText('GIT_HISTORY_VIEW_TABLE_HEADER_DATE'),
    width: '130px',
    // Local time, with a blank in the middle.
    Cell: (row) => row.commitHash !== null && <Moment date={row.date.replace(' ', 'T')} />,
  },
  {
    id: 'author',
    title: getText('GIT_HISTORY_VIEW_TABLE_HEADER_AUTHOR'),
    width: '160px',
    // The check for null also tells TypeScript that the row is a commit and has an author. For
    // uncommitted changes it yields false, which React renders as nothing.
    Cell: (row) =>
      row.commitHash !== null && (
        <span className="name" title={row.author}>
          {row.author}
        </span>
      ),
  },
];
