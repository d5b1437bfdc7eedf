import { followNames } from '../../formats/following/followNames.ts';
import { layoutChanged } from './layout.ts';
import { modelReplaced } from './mainModel.ts';
import { reduceWindow } from './slice.ts';
import type { WindowState } from './state.ts';
import { findTarget } from './targets.ts';

/** After any edit of the model, all texts follow what they name, and views that have grown get larger boxes. */
export const followNamesAfterEdit = (before: WindowState, after: WindowState): WindowState => {
  const target = findTarget(after);
  if (!target || after.mainModel === before.mainModel || after.mainModel.id !== before.mainModel.id) return after;

  const model = followNames({ target, model: after.mainModel, before: before.mainModel });
  if (model === after.mainModel) return after;

  const changed = model.views?.filter(
    ({ properties }, place) => properties !== after.mainModel.views?.[place]?.properties,
  );
  const waiting = new Set([...(after.layout.expandCollections ?? []), ...(changed ?? []).map(({ id }) => id)]);
  const updated = reduceWindow(after, modelReplaced({ model }));
  return reduceWindow(updated, layoutChanged({ layout: { ...after.layout, expandCollections: [...waiting] } }));
};
