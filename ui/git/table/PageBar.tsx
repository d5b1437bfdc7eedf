/*
 * Draws the bar that leads through a paged list: a step back, a jump to the first page and a step
 * forward. It keeps no page of its own. It shows what the flags say and passes a press on through
 * onGo, so the owner has to move the page and hand in new flags. The step buttons are disabled at
 * their end of the list.
 */
import firstIcon from 'lucide-static/icons/circle.svg?raw';
import { getText } from '../../../config/texts/getText.ts';
import { Icon } from '../../look/Icon.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import './gitTable.css';

interface PageBarProps {
  readonly isFirst: boolean;
  readonly hasMore: boolean;
  /** Whether the things have a time: then pages lead to newer and older ones. */
  readonly isByTime?: boolean;
  /**
   * Names a direction, not a page number: the owner works out the page. 'previous' comes only
   * while isFirst is false, 'next' only while hasMore is true.
   */
  readonly onGo: (where: 'first' | 'previous' | 'next') => void;
}

/** Leads from page to page. Where one page holds all, there is nothing to see. */
export const PageBar = ({ isFirst, hasMore, isByTime = false, onGo }: PageBarProps) =>
  (!isFirst || hasMore) && (
    <div className="git-page-bar">
      <button
        type="button"
        className="toolbar-item with-text git-toggle"
        data-step
        disabled={isFirst}
        onClick={() => onGo('previous')}
      >
        <Icon name="chevronLeft" />
        {isByTime
          ? getText('GIT_CONTEXT_TABLE_PAGINATION_BUTTON___NEWER')
          : getText('GIT_CONTEXT_TABLE_PAGINATION_BUTTON___PREVIOUS')}
      </button>
      <ToolButton
        icon={{ drawing: firstIcon }}
        text={getText('GIT_CONTEXT_TABLE___FIRST_PAGE')}
        onPress={() => onGo('first')}
      />
      <button
        type="button"
        className="toolbar-item with-text git-toggle"
        data-step
        disabled={!hasMore}
        onClick={() => onGo('next')}
      >
        {isByTime
          ? getText('GIT_CONTEXT_TABLE_PAGINATION_BUTTON___OLDER')
          : getText('GIT_CONTEXT_TABLE_PAGINATION_BUTTON___NEXT')}
        <Icon name="chevronRight" />
      </button>
    </div>
  );
