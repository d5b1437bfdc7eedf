import type { ReviewEvent } from '../../../common/git/providers.ts';

/** Comments, reviews and commits are numbered each for themselves. */
export const getEventKey = ({ event, id }: ReviewEvent): string => `${event} ${id}`;

interface Events {
  /** Ordered from the oldest on, here and in the result. */
  readonly loaded: readonly ReviewEvent[];
  /** A page, in the provider's order. */
  readonly answer: readonly ReviewEvent[];
  readonly direction: 'asc' | 'desc';
  /** Whether the page is one that follows those that are loaded. */
  readonly isNext?: boolean;
}

/** Adds a page to the events that are loaded. Events that come again replace the old ones. */
export const mergeReviewEvents = ({ loaded, answer, direction, isNext = false }: Events): readonly ReviewEvent[] => {
  const known = new Set(answer.map(getEventKey));
  const rest = loaded.filter((event) => !known.has(getEventKey(event)));
  if (direction === 'asc') return [...rest, ...answer];
  // Newer events begin each of these pages.
  return isNext ? [...answer.toReversed(), ...rest] : [...rest, ...answer.toReversed()];
};
