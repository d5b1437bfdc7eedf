import type { ReviewEvent } from '../../../common/git/providers.ts';
import { getEventKey } from './mergeReviewEvents.ts';
import type { ReviewState } from './pullRequests.ts';

/** How many more events each press shows. */
export const storyStep = 10;

interface Story {
  readonly before: readonly ReviewEvent[];
  /** Whether there are events between both that aren't shown yet. */
  readonly hasGap: boolean;
  readonly after: readonly ReviewEvent[];
}

type Known = Pick<ReviewState, 'reviewEvents' | 'recentReviewEvents' | 'hasMoreReviewEvents'>;

/**
 * A long story is shown in part: its newest events, which stand at the end, where the person writes. If the provider
 * lists the oldest events first, its beginning is shown, too.
 */
export const arrangeStory = (
  { reviewEvents, recentReviewEvents, hasMoreReviewEvents }: Known,
  { direction, shownCount }: { readonly direction: 'asc' | 'desc'; readonly shownCount: number },
): Story => {
  if (direction === 'desc') {
    return {
      before: [],
      hasGap: hasMoreReviewEvents || reviewEvents.length > shownCount,
      after: reviewEvents.slice(-shownCount),
    };
  }
  const before = reviewEvents.slice(0, shownCount);
  const known = new Set(before.map(getEventKey));
  const newest = hasMoreReviewEvents ? recentReviewEvents : reviewEvents.slice(-storyStep);
  const after = newest.filter((event) => !known.has(getEventKey(event)));
  return { before, hasGap: hasMoreReviewEvents || reviewEvents.length > before.length + after.length, after };
};
