import { followNames } from '../../formats/following/followNames.ts';
import { forgetRemovedColumns } from '../../formats/sql/views/forgetRemovedColumns.ts';
import { followColumns } from '../../modelling/relationships/cardinalities.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { layoutChanged } from './layout.ts';
import { modelReplaced } from './mainModel.ts';
import { reduceWindow } from './slice.ts';
import type { WindowState } from './state.ts';
import type { Thunk } from './store.ts';
import { findTarget } from './targets.ts';

/**
 * After any edit of the model, all texts follow what they name, cardinalities their columns, and the boxes of views what
 * they show.
 */
export const followNamesAfterEdit = (before: WindowState, after: WindowState): WindowState => {
  const target = findTarget(after);
  if (!target || after.mainModel === before.mainModel || after.mainModel.id !== before.mainModel.id) return after;

  const former = formerModels.get(before.mainModel) ?? before.mainModel;
  formerModels.delete(before.mainModel);
  const named = followNames({ target, model: after.mainModel, before: former });
  const model = forgetRemovedColumns(followColumns({ target, model: named, before: former }), former);
  const updated = model === after.mainModel ? after : reduceWindow(after, modelReplaced({ model }));
  if (model.views === before.mainModel.views) return updated;

  // Views also lose what is deleted elsewhere.
  const views = indexById(before.mainModel.views);
  const changed = model.views?.filter(
    ({ id, properties }) => views.has(id) && views.get(id)?.properties !== properties,
  );
  const waiting = new Set([...(after.layout.expandCollections ?? []), ...(changed ?? []).map(({ id }) => id)]);
  if (waiting.size === (after.layout.expandCollections?.length ?? 0)) return updated;
  return reduceWindow(updated, layoutChanged({ layout: { ...after.layout, expandCollections: [...waiting] } }));
};

/**
 * For a step that starts again from an earlier model, and not from the present one: its texts have the names from there.
 * Comes first in the step.
 */
export const startFrom = (former: Model): Thunk =>
  function startFromAction(_dispatch, getState) {
    formerModels.set(getState().mainModel, former);
  };

/** The earlier models by those with which their steps begin. */
const formerModels = new WeakMap<Model, Model>();
