import { updatePipelinesAfterEdit } from '../../formats/mongoDb/pipeline/updatePipelinesAfterEdit.ts';
import { hasPipelines } from '../../formats/mongoDb/pipeline/updateView.ts';
import { updateQueriesAfterEdit } from '../../formats/sql/views/updateQueriesAfterEdit.ts';
import { layoutChanged } from './layout.ts';
import { modelReplaced } from './mainModel.ts';
import { reduceWindow } from './slice.ts';
import type { WindowState } from './state.ts';
import { findTarget } from './targets.ts';

/**
 * After any edit of the model, views are brought up to date with the names and fields of the collections that they read,
 * and their queries with the fields that somebody has edited.
 */
export const updateViewsAfterEdit = (before: WindowState, after: WindowState): WindowState => {
  const target = findTarget(after);
  if (!target || after.mainModel === before.mainModel || after.mainModel.id !== before.mainModel.id) return after;

  const edit = { target, model: after.mainModel, before: before.mainModel };
  const model = hasPipelines(target) ? updatePipelinesAfterEdit(edit) : updateQueriesAfterEdit(edit);
  if (model === after.mainModel) return after;

  const changed = model.views?.filter(
    ({ properties }, place) => properties !== after.mainModel.views?.[place]?.properties,
  );
  const waiting = new Set([...(after.layout.expandCollections ?? []), ...(changed ?? []).map(({ id }) => id)]);
  const updated = reduceWindow(after, modelReplaced({ model }));
  return reduceWindow(updated, layoutChanged({ layout: { ...after.layout, expandCollections: [...waiting] } }));
};
