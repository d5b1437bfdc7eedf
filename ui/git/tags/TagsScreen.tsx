/*
 * Shows the tags of the repository as a filtered, paged table, with details of the selected one
 * below it. The tags come from the window state; findTags filters and sorts them, usePages cuts
 * out the page that fits the measured area, and GitTable draws it. Selected name, tab, filter and
 * comparison marks live here, so they outlast a change of page. Menu, table and buttons all reach
 * the details through open.
 */
import { useMemo, useState } from 'react';
import type { TagRecord } from '../../../common/git/records.ts';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import type { ShownItem, ShownMenu } from '../../frame/commands/commands.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { openHistoryForTaggedCommit } from '../history/historyPage.ts';
import { shortenHash } from '../history/shortenHash.ts';
import { ScreenFrame } from '../ScreenFrame.tsx';
import { GitTable, type Column } from '../table/GitTable.tsx';
import { Moment } from '../table/Moment.tsx';
import { PageBar } from '../table/PageBar.tsx';
import { TextFilter } from '../table/TextFilter.tsx';
import {
  CompareButton,
  listMarkEntries,
  MarkButtons,
  useComparisonMarks,
  type ComparisonMarks,
} from '../table/useComparisonMarks.tsx';
import { usePages } from '../table/usePages.tsx';
import { usePageSize } from '../table/usePageSize.tsx';
import { TagDetails, type TagTab } from './TagDetails.tsx';

/** The tags of the repository, the newest commits first. */
const TagsScreen = () => {
  const dispatch = useWindowDispatch();
  const tags = useWindowState(({ gitContext }) => gitContext.tags);
  const hasRemote = useWindowState(({ gitContext }) => gitContext.remotes.length > 0);
  const [filter, setFilter] = useState('');
  // A name, not a record: the details look it up among all tags, not just the found ones. They
  // stay open when the filter hides the row, and vanish when the tag is gone.
  const [selected, setSelected] = useState<string>();
  const [tab, setTab] = useState<TagTab>('review');
  // The measuring is set up once, after the first render, so the element with this ref must be
  // there from the start and not depend on a condition. Until then pageSize is 0 and no rows are
  // shown.
  const [area, pageSize] = usePageSize();
  const marks = useComparisonMarks();
  const found = useMemo(() => findTags(tags, filter), [tags, filter]);
  // With 45 tags and 20 to a page, the last page is 2 and holds 5. If the filter then leaves 15,
  // the last page is 0 and that one is shown.
  const { shown, bar } = usePages(found, pageSize);

  const title = getText('GIT_TAGS_VIEW___SCREEN_TITLE');
  // Name and tab change together, because 'create' goes with no tag and the other tabs need one. A
  // press on a row keeps the current tab, so one can go through several tags in the same tab; only
  // 'create' gives way to 'review'.
  const open = (name: string | undefined, wanted: TagTab) => {
    setSelected(name);
    setTab(wanted);
  };
  return (
    <ScreenFrame
      title={title}
      tools={
        <>
          <TextFilter
            label={getText('GIT_TAGS_VIEW___TAG_NAME_FILTER_PLACEHOLDER')}
            value={filter}
            onChange={setFilter}
          />
          <CompareButton marks={marks} />
          <button type="button" className="button" onClick={() => open(undefined, 'create')}>
            {getText('GIT_TAGS_VIEW___CREATE_TAG_BUTTON')}
          </button>
        </>
      }
    >
      <div ref={area} className="git-table-area">
        <GitTable
          id="tags"
          label={title}
          columns={getColumns(marks)}
          rows={shown}
          getKey={({ name }) => name}
          selected={selected}
          onSelect={({ name }) => open(name, tab === 'create' ? 'review' : tab)}
          getMenu={(tag) => [
            listMarkEntries({ marks, hash: tag.commitHash }),
            ...getTagMenu({ tag, hasRemote, onOpen: (wanted) => open(tag.name, wanted) }),
          ]}
          placeholder={
            tags.length > 0
              ? getText('GIT_TAGS_VIEW___TAG_NAME_FILTER_EMPTY_PLACEHOLDER')
              : getText('GIT_TAGS_VIEW___PLACEHOLDER_MESSAGE')
          }
        />
        <PageBar {...bar} />
        <TagDetails
          tag={tags.find(({ name }) => name === selected)}
          tab={tab}
          onTabChange={setTab}
          onShowInHistory={(tag) => dispatch(openHistoryForTaggedCommit(tag))}
          onClose={() => open(undefined, 'review')}
        />
      </div>
    </ScreenFrame>
  );
};

export default TagsScreen;

interface TagMenuRequest {
  readonly tag: TagRecord;
  readonly hasRemote: boolean;
  readonly onOpen: (tab: TagTab) => void;
}

/**
 * The groups that follow the comparison marks in the menu of a row: first the way to the history,
 * then the tabs of the details. Push is offered only where there is a remote.
 */
const getTagMenu = ({ tag, hasRemote, onOpen }: TagMenuRequest): ShownMenu => {
  const toItem = (id: TagTab, text: TextKey): ShownItem => ({
    id,
    text: getText(text),
    isEnabled: true,
    // The menu dispatches this function, so the tab opens on the choice and not while the menu is
    // being built.
    run: () => onOpen(id),
  });
  return [
    [
      {
        id: 'history',
        text: getText('GIT_TAGS_VIEW___CONTEXT_MENU_OPEN_SHOW_IN_HISTORY'),
        isEnabled: true,
        run: openHistoryForTaggedCommit(tag),
      },
    ],
    [
      toItem('review', 'GIT_TAGS_VIEW___CONTEXT_MENU_OPEN_REVIEW'),
      toItem('checkout', 'GIT_TAGS_VIEW___CONTEXT_MENU_OPEN_CHECKOUT'),
      toItem('delete', 'GIT_TAGS_VIEW___CONTEXT_MENU_OPEN_DELETE'),
      ...(hasRemote ? [toItem('push', 'GIT_TAGS_VIEW___CONTEXT_MENU_OPEN_PUSH')] : []),
    ],
  ];
};

/**
 * Looks for the filter anywhere in the name, whatever the case: ' V1 ' becomes 'v1' and finds both
 * 'v1.0' and 'rev1'. A blank filter finds every tag. The order follows the date of the commit, not
 * that of the tag.
 */
const findTags = (tags: readonly TagRecord[], filter: string): readonly TagRecord[] => {
  const wanted = filter.trim().toLowerCase();
  return tags
    .filter(({ name }) => name.toLowerCase().includes(wanted))
    .toSorted((a, b) => Date.parse(b.commitCreationDate) - Date.parse(a.commitCreationDate));
};

/**
 * Built anew on each render, as the first column needs the current marks. A sortBy here would
 * order only the rows of one page, since GitTable gets them already cut out.
 */
const getColumns = (marks: ComparisonMarks): readonly Column<TagRecord>[] => [
  {
    id: 'comparison',
    title: getText('GIT_TAGS_VIEW___TABLE_HEADER_COMPARISON'),
    width: '72px',
    // Marks go by commit, so two tags on the same commit show as marked together.
    Cell: ({ commitHash }) => <MarkButtons marks={marks} hash={commitHash} />,
  },
  {
    id: 'name',
    title: getText('GIT_TAGS_VIEW___TABLE_COLUMN_TITLE__NAME'),
    width: '1fr',
    Cell: ({ name }) => <Text text={name} />,
  },
  {
    id: 'commitHash',
    title: getText('GIT_TAGS_VIEW___TABLE_COLUMN_TITLE__COMMIT'),
    width: '90px',
    // The full hash stays readable in the tooltip.
    Cell: ({ commitHash }) => <span title={commitHash}>{shortenHash(commitHash)}</span>,
  },
  {
    id: 'message',
    title: getText('GIT_TAGS_VIEW___TABLE_COLUMN_TITLE__MESSAGE'),
    width: '2fr',
    Cell: ({ commitMessage }) => <Text text={commitMessage} />,
  },
  {
    id: 'date',
    title: getText('GIT_TAGS_VIEW___TABLE_COLUMN_TITLE__DATE'),
    width: '130px',
    Cell: ({ commitCreationDate }) => <Moment date={commitCreationDate} />,
  },
  {
    id: 'author',
    title: getText('GIT_TAGS_VIEW___TABLE_COLUMN_TITLE__AUTHOR'),
    width: '160px',
    Cell: ({ commitAuthor }) => <Text text={commitAuthor} />,
  },
];

/**
 * The tooltip repeats the text for columns too narrow to show it whole.
 */
const Text = ({ text }: { readonly text: string }) => (
  <span className="name" title={text}>
    {text}
  </span>
);
