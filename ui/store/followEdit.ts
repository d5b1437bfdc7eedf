/*
 * After an edit within the same open model, carries its changes on into the views, then lists the
 * views that this altered in `expandCollections`, so that model and layout change together.
 */
import { followInViews } from '../../formats/mongoDb/pipeline/followInViews.ts';
import { layoutChanged } from './layout.ts';
import { modelReplaced } from './mainModel.ts';
import { reduceWindow } from './slice.ts';
import type { WindowState } from './state.ts';
import { findTarget } from './targets.ts';

/** What any edit of the model may lead to, wherever it was made: views read the names and fields of collections. */
export const followEdit = (before: WindowState, after: WindowState): WindowState => {
  const target = findTarget(after);
  // Another id means that another model was opened, which is no edit to follow.
  if (!target || after.mainModel === before.mainModel || after.mainModel.id !== before.mainModel.id) return after;

  const model = followInViews({ target, model: after.mainModel, before: before.mainModel });
  if (model === after.mainModel) return after;

  // Compares views by position, so `followInViews` has to keep their order.
  const changed = model.views?.filter(
    ({ properties }, place) => properties !== after.mainModel.views?.[place]?.properties,
  );
  // The set keeps a view that is waiting already from being listed twice.
  const waiting = new Set([...(after.layout.expandCollections ?? []), ...(changed ?? []).map(({ id }) => id)]);
  const followed = reduceWindow(after, modelReplaced({ model }));
  return reduceWindow(followed, layoutChanged({ layout: { ...after.layout, expandCollections: [...waiting] } }));
};
