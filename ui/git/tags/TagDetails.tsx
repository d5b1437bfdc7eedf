/*
 * Shows the pane below the table of tags, either with the single tab for a new tag or with the
 * tabs for an existing one. The parent owns the tag and the tab; presses go back to it through the
 * callbacks. The tabs that do something are panels with the tag's name as subject, while the
 * review only lists facts.
 */
import type { ReactNode } from 'react';
import type { TagRecord } from '../../../common/git/records.ts';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { useWindowState } from '../../frame/hooks.tsx';
import { shortenHash } from '../history/shortenHash.ts';
import { ActionPanel } from '../panels/ActionPanel.tsx';
import type { Panel } from '../panels/panel.ts';
import { checkoutTagPanel, createTagPanel, deleteTagPanel, pushTagPanel } from '../panels/tagPanels.ts';
import { DetailPane, type DetailTab } from '../table/DetailPane.tsx';
import { Moment } from '../table/Moment.tsx';

export type TagTab = 'review' | 'checkout' | 'push' | 'delete' | 'create';

interface TagDetailsProps {
  readonly tag: TagRecord | undefined;
  readonly tab: TagTab;
  readonly onTabChange: (tab: TagTab) => void;
  readonly onShowInHistory: (tag: TagRecord) => void;
  readonly onClose: () => void;
}

/** What a tag says, and what can be done with it; or what a new one needs. */
export const TagDetails = ({ tag, tab, onTabChange, onShowInHistory, onClose }: TagDetailsProps) => {
  // Decides on the push tab. TagsScreen applies the same condition to the push entry of its menu;
  // the two have to agree, or the entry would lead to a tab that isn't there.
  const hasRemote = useWindowState(({ gitContext }) => gitContext.remotes.length > 0);
  const pane = { tab, onTabChange, onClose };
  // Comes before the check for a tag, since a new one has none yet.
  if (tab === 'create') {
    const text = getText('GIT_CONTEXT_ACTIONS___CREATE_TAG_BUTTON');
    return (
      <DetailPane
        {...pane}
        title={text}
        tabs={[{ id: tab, text, content: <ActionPanel panel={createTagPanel} isMain /> }]}
      />
    );
  }
  // Nothing is selected, or the selected tag is no longer among the tags.
  if (!tag) return null;

  // The key makes React build a new panel when another tag is selected, so that nothing held in
  // the old one carries over to a different subject.
  const toTab = (id: TagTab, text: TextKey, panel: Panel): DetailTab<TagTab> => ({
    id,
    text: getText(text),
    content: <ActionPanel key={tag.name} panel={panel} subject={tag.name} isMain />,
  });
  const tabs: readonly DetailTab<TagTab>[] = [
    {
      id: 'review',
      text: getText('GIT_DETAIL_PANE___TAB_REVIEW'),
      content: <Review tag={tag} onShowInHistory={onShowInHistory} />,
    },
    toTab('checkout', 'GIT_DETAIL_PANE___TAB_CHECKOUT', checkoutTagPanel),
    ...(hasRemote ? [toTab('push', 'GIT_DETAIL_PANE___TAB_PUSH', pushTagPanel)] : []),
    toTab('delete', 'GIT_DETAIL_PANE___TAB_DELETE', deleteTagPanel),
  ];
  return <DetailPane {...pane} title={tag.name} tabs={tabs} />;
};

const Review = ({
  tag,
  onShowInHistory,
}: Required<Pick<TagDetailsProps, 'onShowInHistory'>> & { readonly tag: TagRecord }) => {
  const commit = (
    <>
      {shortenHash(tag.commitHash)}{' '}
      <button type="button" className="git-link" onClick={() => onShowInHistory(tag)}>
        {getText('GIT_TAGS_VIEW___CONTEXT_MENU_OPEN_SHOW_IN_HISTORY')}
      </button>
    </>
  );
  // Rows without a value are dropped below. An element counts as a value even if it renders
  // nothing, hence the check of tagCreationDate before its Moment: without it, a tag lacking that
  // date would show a label with nothing beside it.
  const rows: readonly (readonly [TextKey, ReactNode])[] = [
    ['GIT_DETAIL_PANE___TAB_REVIEW_TAGGER', tag.tagAuthor],
    ['GIT_DETAIL_PANE___TAB_REVIEW_DESCRIPTION', tag.tagDescription],
    ['GIT_DETAIL_PANE___TAB_REVIEW_CREATION_DATE', tag.tagCreationDate && <Moment date={tag.tagCreationDate} />],
    ['GIT_DETAIL_PANE___TAB_REVIEW_COMMIT', commit],
    ['GIT_DETAIL_PANE___TAB_REVIEW_COMMIT_AUTHOR', tag.commitAuthor],
    ['GIT_DETAIL_PANE___TAB_REVIEW_COMMIT_DATE', <Moment key="date" date={tag.commitCreationDate} />],
    ['GIT_DETAIL_PANE___TAB_REVIEW_COMMIT_MESSAGE', tag.commitMessage],
  ];
  return (
    <dl className="git-facts">
      {rows.map(
        ([label, value]) =>
          value && (
            <div key={label} className="git-field">
              <dt>{getText(label)}</dt>
              <dd>{value}</dd>
            </div>
          ),
      )}
    </dl>
  );
};
