import { comparisonDialog } from '../ui/comparing/comparisonDialog.ts';
import { saveDecisions } from '../ui/comparing/saveDecisions.ts';
import type { WindowStore } from '../ui/store/store.ts';

/** For tests of updates: accepts all changes that the impact analysis shows, except those that `decide` excludes. */
export const acceptUpdates = ({ dispatch, getState, subscribe }: WindowStore, decide?: () => void): void => {
  const seen = new Set<string>();
  subscribe(() => {
    const dialog = getState().dialogs.find(({ name, id }) => name === comparisonDialog.name && !seen.has(id));
    if (!dialog) return;
    seen.add(dialog.id);
    void Promise.resolve()
      .then(decide)
      .then(() => dispatch(saveDecisions))
      .then((isDone) => isDone && dialog.answer());
  });
};
