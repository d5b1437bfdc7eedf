/*
 * Prepares a store that shows one file of a merge, by opening a comparison and then showing the
 * file in it. Saving succeeds at once without storing anything.
 */
import { comparisonOpened, fileShown, type ShownFile } from '../ui/comparing/comparing.ts';
import type { WindowStore } from '../ui/store/store.ts';
import { createShopStore } from './exampleShop.ts';

/** A window in which a person decides about two versions of a model. */
export const showComparison = (compared: Pick<ShownFile, 'comparison' | 'decisions'>): WindowStore => {
  const store = createShopStore();
  store.dispatch(comparisonOpened({ files: [], merge: { action: 'Solve', save: () => () => Promise.resolve(true) } }));
  // The given decisions also serve as the starting ones and the proposals, so the three agree
  // until a test changes something.
  store.dispatch(
    fileShown({
      index: 0,
      file: {
        sides: { left: { title: 'Current' }, right: { title: 'Incoming' } },
        controls: { matching: 'id', ignoreExtraProperties: false },
        ...compared,
        startingDecisions: compared.decisions,
        proposals: compared.decisions,
        filter: 'conflicts',
        folds: new Map(),
        showsDeviations: false,
      },
    }),
  );
  return store;
};
