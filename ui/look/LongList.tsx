/*
 * Draws rows either all at once, up to 80 items, or through TanStack's virtualizer, which places
 * just those near the visible part of the surrounding scroll element. The list is as high as all
 * rows together, so the scrollbar fits, and measured heights replace the estimate.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { useLayoutEffect, useRef, useState, type ReactNode } from 'react';

interface LongListProps<Item> {
  readonly items: readonly Item[];
  /** The height of most rows. Each is measured when it is drawn. */
  readonly rowHeight: number;
  /**
   * Used from 81 items on. In a shorter list the rows that children returns need keys of their
   * own.
   */
  readonly getKey: (item: Item, index: number) => string;
  readonly children: (item: Item, index: number) => ReactNode;
}

/** A short list is simply drawn. Of a long one only what is in sight of the `.scroll` around it. */
export const LongList = <Item,>(props: LongListProps<Item>) =>
  props.items.length > 80 ? <VirtualList {...props} /> : props.items.map(props.children);

const VirtualList = <Item,>({ items, rowHeight, getKey, children }: LongListProps<Item>) => {
  const list = useRef<HTMLDivElement>(null);
  const [scrollMargin, setScrollMargin] = useState(0);
  const findScroll = () => list.current?.closest<HTMLElement>('.scroll') ?? null;
  useLayoutEffect(() => {
    const scroll = list.current?.closest('.scroll');
    if (!scroll || !list.current) return;
    // Adding scrollTop makes the distance independent of scrolling: tops of 300 and 100 with 50
    // scrolled give 250. A row's start includes this margin, which is why it is subtracted again
    // when drawing.
    const top = list.current.getBoundingClientRect().top - scroll.getBoundingClientRect().top + scroll.scrollTop;
    setScrollMargin(Math.round(top));
  }, [items]);
  const virtualizer = useVirtualizer({
    count: items.length,
    getScrollElement: findScroll,
    estimateSize: () => rowHeight,
    getItemKey: (index) => getKey(items[index] as Item, index),
    overscan: 10,
    scrollMargin,
  });

  return (
    <div ref={list} className="long-list" style={{ height: virtualizer.getTotalSize() }}>
      {virtualizer.getVirtualItems().map(({ index, key, start }) => (
        <div
          key={key}
          ref={virtualizer.measureElement}
          data-index={index}
          style={{ translate: `0 ${start - scrollMargin}px` }}
        >
          {children(items[index] as Item, index)}
        </div>
      ))}
    </div>
  );
};
