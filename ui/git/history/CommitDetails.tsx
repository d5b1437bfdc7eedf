/*
 * Shows the pane for the selected row of the history, which is either a commit or the changes not
 * committed yet. The row is looked up among the loaded commits, and its kind decides which tabs
 * are built. Changing the tab or closing the pane only writes to gitHistory, from which the pane
 * is then drawn again.
 */
import type { Comparison, HistoryCommit, RepositoryFile } from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import type { WindowState } from '../../store/state.ts';
import { ActionPanel } from '../panels/ActionPanel.tsx';
import { discardPanel } from '../panels/changesPanels.ts';
import { tagCommitPanel } from '../panels/tagPanels.ts';
import { DetailPane, type DetailTab } from '../table/DetailPane.tsx';
import { ReviewList } from '../table/ReviewList.tsx';
import { getChangesOfCommit, getOverruled, gitHistoryChanged, type CommitTab } from './historyPage.ts';
import { shortenHash } from './shortenHash.ts';

/** What a commit has changed, or what isn't committed yet, and what can be done with it. */
export const CommitDetails = () => {
  const dispatch = useWindowDispatch();
  const history = useWindowState(({ gitHistory }) => gitHistory);
  const { commits, selectedCommit, detailTab } = history;
  // The row of uncommitted changes has null as its hash, so a selectedCommit of null finds that
  // row, while undefined finds none and closes the pane. A selected commit that isn't among the
  // loaded ones shows no pane either.
  const row = commits.find(({ commitHash }) => commitHash === selectedCommit);
  return (
    row && (
      <DetailPane
        title={[row.commitHash && shortenHash(row.commitHash), row.message].filter(Boolean).join(' ')}
        tabs={row.commitHash === null ? getTabsOfChanges(row.files) : getTabsOfCommit(row, history)}
        tab={detailTab}
        onTabChange={(tab) => dispatch(gitHistoryChanged({ detailTab: tab }))}
        onClose={() => dispatch(gitHistoryChanged({ selectedCommit: undefined }))}
      />
    )
  );
};

type Tabs = readonly DetailTab<CommitTab>[];

/**
 * Only a merge, a commit with more than one parent, gets the tab of overruled files. Both lists of
 * files come from the history's state, not from the commit, and may still be undefined.
 */
const getTabsOfCommit = (
  commit: HistoryCommit,
  { changedFiles, overruledFiles }: Pick<WindowState['gitHistory'], 'changedFiles' | 'overruledFiles'>,
): Tabs => [
  getReviewTab(getChangesOfCommit(commit), changedFiles),
  ...(commit.parents.length > 1
    ? [
        {
          id: 'overruled',
          text: getText('GIT_DETAIL_PANE___TAB_OVERRULED'),
          content: <ReviewList comparison={getOverruled(commit)} files={overruledFiles} />,
        } as const,
      ]
    : []),
  {
    id: 'tag',
    text: getText('GIT_DETAIL_PANE___TAB_TAG'),
    content: <ActionPanel panel={tagCommitPanel} subject={commit.commitHash} />,
  },
];

/**
 * Here the files come with the row itself, so there is nothing to wait for.
 */
const getTabsOfChanges = (files: readonly RepositoryFile[]): Tabs => [
  getReviewTab({ compareType: 'commit' }, files),
  {
    id: 'discard',
    text: getText('GIT_DETAIL_PANE___TAB_DISCARD'),
    content: <ActionPanel panel={discardPanel} />,
  },
];

/**
 * Both kinds of row use the id "review", so a detailTab of "review" fits either, whereas "tag" and
 * "discard" each belong to one kind.
 */
const getReviewTab = (comparison: Comparison, files: readonly RepositoryFile[] | undefined): Tabs[number] => ({
  id: 'review',
  text: getText('GIT_DETAIL_PANE___TAB_REVIEW'),
  content: <ReviewList comparison={comparison} files={files} />,
});
