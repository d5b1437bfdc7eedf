/*
 * Shows the stashes as a table with pages, and the details of the selected one below it. The
 * screen holds the selected hash and the open tab; a click on a row sets the first, the row's menu
 * sets both. `StashDetails` gets the stash found by that hash, requests its changed files, and
 * passes the hash on to the panels that apply or drop it.
 */
import { useEffect, useState } from 'react';
import type { Comparison, RepositoryFile, Stash } from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { showGitScreen } from '../gitMenu.ts';
import { ActionPanel } from '../panels/ActionPanel.tsx';
import { applyStashPanel, dropStashPanel } from '../panels/stashPanels.ts';
import { ScreenFrame } from '../ScreenFrame.tsx';
import { DetailPane } from '../table/DetailPane.tsx';
import { GitTable, type Column } from '../table/GitTable.tsx';
import { Moment } from '../table/Moment.tsx';
import { PageBar } from '../table/PageBar.tsx';
import { ReviewList } from '../table/ReviewList.tsx';
import { usePages } from '../table/usePages.tsx';
import { usePageSize } from '../table/usePageSize.tsx';
import { getStashChangedFiles } from './stashFiles.ts';

type StashTab = 'review' | 'apply' | 'drop';

/**
 * The row menu lists its entries in the order of these keys. `satisfies` turns a tab without a
 * text into a type error.
 */
const menuTexts = {
  review: getText('GIT_STASH_VIEW___CONTEXT_MENU_OPEN_REVIEW'),
  apply: getText('GIT_STASH_VIEW___CONTEXT_MENU_OPEN_APPLY'),
  drop: getText('GIT_STASH_VIEW___CONTEXT_MENU_OPEN_DROP'),
} as const satisfies Readonly<Record<StashTab, string>>;

/** The changes that were put aside for later. */
const StashesScreen = () => {
  const dispatch = useWindowDispatch();
  const stashes = useWindowState(({ gitContext }) => gitContext.stashes);
  const [selected, setSelected] = useState<string>();
  // Kept here and not in the details, so that the menu can set it and it stays the same when
  // another stash is selected.
  const [tab, setTab] = useState<StashTab>('review');
  const [area, pageSize] = usePageSize();
  const { shown, bar } = usePages(stashes, pageSize);
  // Searched in all stashes, not just in the page shown, so the details stay open when the person
  // turns the page. Once the stash has left the list, nothing is found and the details vanish.
  const stash = stashes.find(({ hash }) => hash === selected);

  const title = getText('GIT_STASH_VIEW___SCREEN_TITLE');
  const stashButton = (
    <button type="button" className="button" onClick={() => dispatch(showGitScreen('commit', 'stash'))}>
      {getText('GIT_STASH_VIEW___STASH_CHANGES_BUTTON')}
    </button>
  );
  // Without stashes the button moves from the tools into the table's placeholder, so it is never
  // shown twice.
  return (
    <ScreenFrame title={title} tools={stashes.length > 0 && stashButton}>
      <div ref={area} className="git-table-area">
        <GitTable
          id="stashes"
          label={title}
          columns={columns}
          rows={shown}
          getKey={({ hash }) => hash}
          selected={selected}
          onSelect={({ hash }) => setSelected(hash)}
          getMenu={({ hash }) => [
            (Object.keys(menuTexts) as StashTab[]).map((id) => ({
              id,
              text: menuTexts[id],
              isEnabled: true,
              // Both are set in one go, so the details open on the chosen tab even if another
              // stash was selected before.
              run: () => {
                setSelected(hash);
                setTab(id);
              },
            })),
          ]}
          placeholder={
            <>
              <p className="git-lines">{getText('GIT_STASH_VIEW___PLACEHOLDER_MESSAGE')}</p>
              {stashButton}
            </>
          }
        />
        <PageBar {...bar} isByTime />
        {stash && <StashDetails stash={stash} tab={tab} onTabChange={setTab} onClose={() => setSelected(undefined)} />}
      </div>
    </ScreenFrame>
  );
};

export default StashesScreen;

/**
 * Defined outside the component so that the array stays the same between renders: `GitTable` sorts
 * its rows again whenever it gets another one.
 */
const columns: readonly Column<Stash>[] = [
  {
    id: 'date',
    title: getText('GIT_STASH_VIEW___TABLE_HEADER_CREATED_AT'),
    width: '140px',
    Cell: ({ date }) => <Moment date={date} />,
  },
  {
    id: 'message',
    title: getText('GIT_STASH_VIEW___TABLE_HEADER_DESCRIPTION'),
    width: '1fr',
    Cell: ({ message }) => (
      <span className="name" title={message}>
        {message}
      </span>
    ),
  },
];

interface StashDetailsProps {
  readonly stash: Stash;
  readonly tab: StashTab;
  readonly onTabChange: (tab: StashTab) => void;
  readonly onClose: () => void;
}

const StashDetails = ({ stash: { hash, message }, ...pane }: StashDetailsProps) => {
  const dispatch = useWindowDispatch();
  // The files are stored with the hash they belong to. If stash A is shown and B gets selected,
  // this still holds A's files under A's hash, so the list gets undefined instead of the wrong
  // files.
  const [found, setFound] = useState<{ readonly hash: string; readonly files: readonly RepositoryFile[] }>();
  useEffect(() => {
    // After a failure `files` is undefined and nothing is stored; the error has been shown by
    // then. An empty list is stored like any other.
    void dispatch(getStashChangedFiles(hash)).then((files) => files && setFound({ hash, files }));
  }, [dispatch, hash]);
  const comparison: Comparison = { compareType: 'stash', comparisonData: { stash: hash } };
  return (
    <DetailPane
      {...pane}
      title={message}
      tabs={[
        {
          id: 'review',
          text: getText('GIT_DETAIL_PANE___TAB_REVIEW'),
          // The answer for another stash may come late.
          content: <ReviewList comparison={comparison} files={found?.hash === hash ? found.files : undefined} />,
        },
        {
          id: 'apply',
          text: getText('GIT_DETAIL_PANE___TAB_APPLY'),
          content: <ActionPanel panel={applyStashPanel} subject={hash} isMain />,
        },
        {
          id: 'drop',
          text: getText('GIT_DETAIL_PANE___TAB_DROP'),
          content: <ActionPanel panel={dropStashPanel} subject={hash} isMain />,
        },
      ]}
    />
  );
};
