/*
 * Checks which events arrangeStory shows at once: events with numbered ids go in, and the result
 * is written as ranges such as 1-10 … 31-40 to compare.
 */
import { expect, test } from 'vitest';
import type { ReviewEvent } from '../../../common/git/providers.ts';
import { arrangeStory } from './arrangeStory.ts';

/**
 * Both ends count, so [91, 100] makes ten events.
 */
const toEvents = ([from, to]: readonly [number, number]): readonly ReviewEvent[] =>
  Array.from({ length: to - from + 1 }, (_, index) => ({
    event: 'commented',
    id: String(from + index),
    message: '',
  }));

test.each([
  ['a short story is shown whole', [1, 8], undefined, 'asc', '1-8'],
  ['of a long one, beginning and end are', [1, 40], undefined, 'asc', '1-10 … 31-40'],
  ['the end comes from the provider while there are other pages', [1, 30], [91, 100], 'asc', '1-10 … 91-100'],
  ['one that is told from its end begins with a gap', [1, 40], undefined, 'desc', ' … 31-40'],
] as const)('%s', (_, loaded, recent, direction, shown) => {
  // A recent range stands for a provider with further pages, so hasMoreReviewEvents follows from
  // it.
  const known = {
    reviewEvents: toEvents(loaded),
    recentReviewEvents: recent ? toEvents(recent) : [],
    hasMoreReviewEvents: recent !== undefined,
  };
  const { before, hasGap, after } = arrangeStory(known, { direction, shownCount: 10 });
  // An empty list gives '', which is why the last case begins with the gap.
  const toRange = (events: readonly ReviewEvent[]) =>
    events.length > 0 ? `${events[0]?.id}-${events.at(-1)?.id}` : '';
  expect(`${toRange(before)}${hasGap ? ' … ' : ''}${toRange(after)}`).toBe(shown);
});
