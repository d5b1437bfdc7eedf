import { useState, type ComponentProps } from 'react';
import type { PageBar } from './PageBar.tsx';

/** A list in pages. Where it has become shorter than the page that was shown, its last page is. */
export const usePages = <Item,>(
  items: readonly Item[],
  perPage: number,
): {
  readonly shown: readonly Item[];
  readonly bar: Pick<ComponentProps<typeof PageBar>, 'isFirst' | 'hasMore' | 'onGo'>;
} => {
  const [chosen, setPage] = useState(0);
  const last = Math.max(0, Math.ceil(items.length / Math.max(1, perPage)) - 1);
  const page = Math.min(chosen, last);
  return {
    shown: items.slice(page * perPage, (page + 1) * perPage),
    bar: {
      isFirst: page === 0,
      hasMore: page < last,
      onGo: (where) => setPage({ first: 0, previous: page - 1, next: page + 1 }[where]),
    },
  };
};
