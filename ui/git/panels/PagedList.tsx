/*
 * Shows a list five items at a time with a bar for the pages, and leaves the drawing of an item to
 * the caller.
 */
import type { ReactNode } from 'react';
import { PageBar } from '../table/PageBar.tsx';
import { usePages } from '../table/usePages.tsx';

interface PagedListProps<Item> {
  readonly label: string;
  readonly items: readonly Item[];
  readonly isByTime?: boolean;
  readonly children: (item: Item) => ReactNode;
}

/** Few enough that the panels below stay where they are. */
const perPage = 5;

/**
 * The function given as children must put a key on what it returns, because its results go
 * straight into the list.
 */
export const PagedList = <Item,>({ label, items, isByTime = false, children }: PagedListProps<Item>) => {
  const { shown, bar } = usePages(items, perPage);
  return (
    items.length > 0 && (
      <div className="git-paged-list">
        <ul aria-label={label}>{shown.map(children)}</ul>
        <PageBar {...bar} isByTime={isByTime} />
      </div>
    )
  );
};
