/*
 * Checks how mergeReviewEvents joins a page to the loaded events, in both directions and with
 * overlaps.
 */
import { expect, test } from 'vitest';
import type { ReviewEvent } from '../../../common/git/providers.ts';
import { mergeReviewEvents } from './mergeReviewEvents.ts';

/**
 * Each letter becomes the id of one event, so 'ab' makes two.
 */
const toEvents = (ids: string): readonly ReviewEvent[] =>
  [...ids].map((id) => ({ event: 'commented', id, message: '' }));

test.each([
  ['the next page of a story told from its beginning', 'ab', 'cd', { direction: 'asc' }, 'abcd'],
  ['the same page again, with a new comment', 'abcd', 'cde', { direction: 'asc' }, 'abcde'],
  ['the next page of a story told from its end', 'cd', 'ba', { direction: 'desc', isNext: true }, 'abcd'],
  ['its first page again, with a new comment', 'abcd', 'ed', { direction: 'desc' }, 'abcde'],
  ['a page that has moved because of a new comment', 'cd', 'cba', { direction: 'desc', isNext: true }, 'abcd'],
] as const)('%s', (_, loaded, answer, how, merged) => {
  // In the last case, c leaves 'cd' because it comes again, and 'cba' reversed goes before d:
  // 'abcd'.
  const events = mergeReviewEvents({ loaded: toEvents(loaded), answer: toEvents(answer), ...how });
  expect(events.map(({ id }) => id).join('')).toBe(merged);
});
