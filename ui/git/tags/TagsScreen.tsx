import { useMemo, useState } from 'react';
import type { TagRecord } from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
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
  const [selected, setSelected] = useState<string>();
  const [tab, setTab] = useState<TagTab>('review');
  const [area, pageSize] = usePageSize();
  const marks = useComparisonMarks();
  const found = useMemo(() => findTags(tags, filter), [tags, filter]);
  const { shown, bar } = usePages(found, pageSize);

  const title = getText(undefined, 'GIT_TAGS_VIEW___SCREEN_TITLE');
  const open = (name: string, wanted: TagTab) => () => {
    setSelected(name);
    setTab(wanted);
  };
  const toItem = (id: TagTab, text: string, name: string) => ({ id, text, isEnabled: true, run: open(name, id) });
  return (
    <ScreenFrame
      title={title}
      tools={
        <>
          <TextFilter
            label={getText(undefined, 'GIT_TAGS_VIEW___TAG_NAME_FILTER_PLACEHOLDER')}
            value={filter}
            onChange={setFilter}
          />
          <CompareButton marks={marks} />
          <button type="button" className="button" onClick={open('', 'create')}>
            {getText(undefined, 'GIT_TAGS_VIEW___CREATE_TAG_BUTTON')}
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
          onSelect={({ name }) => {
            setSelected(name);
            if (tab === 'create') setTab('review');
          }}
          getMenu={(tag) => [
            listMarkEntries({ marks, hash: tag.commitHash }),
            [
              {
                id: 'history',
                text: getText(undefined, 'GIT_TAGS_VIEW___CONTEXT_MENU_OPEN_SHOW_IN_HISTORY'),
                isEnabled: true,
                run: openHistoryForTaggedCommit(tag),
              },
            ],
            [
              toItem('review', getText(undefined, 'GIT_TAGS_VIEW___CONTEXT_MENU_OPEN_REVIEW'), tag.name),
              toItem('checkout', getText(undefined, 'GIT_TAGS_VIEW___CONTEXT_MENU_OPEN_CHECKOUT'), tag.name),
              toItem('delete', getText(undefined, 'GIT_TAGS_VIEW___CONTEXT_MENU_OPEN_DELETE'), tag.name),
              ...(hasRemote
                ? [toItem('push', getText(undefined, 'GIT_TAGS_VIEW___CONTEXT_MENU_OPEN_PUSH'), tag.name)]
                : []),
            ],
          ]}
          placeholder={
            tags.length > 0
              ? getText(undefined, 'GIT_TAGS_VIEW___TAG_NAME_FILTER_EMPTY_PLACEHOLDER')
              : getText(undefined, 'GIT_TAGS_VIEW___PLACEHOLDER_MESSAGE')
          }
        />
        <PageBar {...bar} />
        <TagDetails
          tag={tags.find(({ name }) => name === selected)}
          tab={tab}
          onTabChange={setTab}
          onShowInHistory={(tag) => dispatch(openHistoryForTaggedCommit(tag))}
          onClose={() => {
            setSelected(undefined);
            setTab('review');
          }}
        />
      </div>
    </ScreenFrame>
  );
};

export default TagsScreen;

const findTags = (tags: readonly TagRecord[], filter: string): readonly TagRecord[] => {
  const wanted = filter.trim().toLowerCase();
  return tags
    .filter(({ name }) => name.toLowerCase().includes(wanted))
    .toSorted((a, b) => Date.parse(b.commitCreationDate) - Date.parse(a.commitCreationDate));
};

const getColumns = (marks: ComparisonMarks): readonly Column<TagRecord>[] => [
  {
    id: 'comparison',
    title: getText(undefined, 'GIT_TAGS_VIEW___TABLE_HEADER_COMPARISON'),
    width: '72px',
    Cell: ({ commitHash }) => <MarkButtons marks={marks} hash={commitHash} />,
  },
  {
    id: 'name',
    title: getText(undefined, 'GIT_TAGS_VIEW___TABLE_COLUMN_TITLE__NAME'),
    width: '1fr',
    Cell: ({ name }) => <Text text={name} />,
  },
  {
    id: 'commitHash',
    title: getText(undefined, 'GIT_TAGS_VIEW___TABLE_COLUMN_TITLE__COMMIT'),
    width: '90px',
    Cell: ({ commitHash }) => <span title={commitHash}>{shortenHash(commitHash)}</span>,
  },
  {
    id: 'message',
    title: getText(undefined, 'GIT_TAGS_VIEW___TABLE_COLUMN_TITLE__MESSAGE'),
    width: '2fr',
    Cell: ({ commitMessage }) => <Text text={commitMessage} />,
  },
  {
    id: 'date',
    title: getText(undefined, 'GIT_TAGS_VIEW___TABLE_COLUMN_TITLE__DATE'),
    width: '130px',
    Cell: ({ commitCreationDate }) => <Moment date={commitCreationDate} />,
  },
  {
    id: 'author',
    title: getText(undefined, 'GIT_TAGS_VIEW___TABLE_COLUMN_TITLE__AUTHOR'),
    width: '160px',
    Cell: ({ commitAuthor }) => <Text text={commitAuthor} />,
  },
];

const Text = ({ text }: { readonly text: string }) => (
  <span className="name" title={text}>
    {text}
  </span>
);
