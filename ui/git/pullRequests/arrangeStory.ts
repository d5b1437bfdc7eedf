import type { ReviewEvent } from '../../../common/git/providers.ts';
import { getEventKey } from './mergeReviewEvents.ts';
import type { ReviewState } from './pullRequests.ts';

/** So many events come into sight with each step. */
export const storyStep = 10;

interface Story {
  readonly before: readonly ReviewEvent[];
  /** Between both there are others, which aren't shown yet. */
  readonly hasGap: boolean;
  readonly after: readonly ReviewEvent[];
}

type Known = Pick<ReviewState, 'reviewEvents' | 'recentReviewEvents' | 'hasMoreReviewEvents'>;

/**
 * A long story is shown in part: what is new stands at its end, where the person writes. Where the provider tells it from
 * its beginning, that is shown too.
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
