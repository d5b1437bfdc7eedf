/*
 * Maps cursor paging onto numbered pages and back: a cursor is an entry's index in text form, so
 * one that came with an entry can set the start of a later request.
 */
import type { CursorPaging, PageInfo, WithCursor } from '../../../common/git/providers.ts';

/** Converts a cursor for providers with numbered pages: it is the entry's index in the whole list. */
export const toOffset = ({
  first,
  last,
  after,
  before,
}: CursorPaging): { readonly start: number; readonly size: number; readonly page: number } => {
  const size = first ?? last ?? usualSize;
  const earliest = before === undefined ? 0 : Math.max(0, Number(before) - size);
  // With size 25, `after` "24" starts at 25 on page 2; `before` "25" starts at 0.
  const start = after === undefined ? earliest : Number(after) + 1;
  return { start, size, page: Math.floor(start / size) + 1 };
};

const usualSize = 25;

export const withCursors = <Entry>(entries: readonly Entry[], start: number): readonly WithCursor<Entry>[] =>
  entries.map((entry, index) => ({ ...entry, cursor: String(start + index) }));

export const toPageInfo = (start: number, hasNextPage: boolean): PageInfo => ({
  startCursor: String(start),
  hasNextPage,
  hasPreviousPage: start > 0,
});
