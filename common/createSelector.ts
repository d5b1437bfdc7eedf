import { createSelectorCreator, lruMemoize } from 'reselect';

/**
 * Computes something of several parts of a state, and gives it again until one of them is another. It remembers the last
 * result alone: by default it would keep one for each state that there ever was.
 */
export const createSelector = createSelectorCreator({ memoize: lruMemoize, argsMemoize: lruMemoize });
