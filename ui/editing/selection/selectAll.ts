/*
 * Gathers the ids of all boxes in the model, drops those not on view in the diagram in front, and
 * hands the rest to selectBoxes.
 */
import type { Thunk } from '../../store/store.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { getShownBoxes } from '../diagramViews/hiddenBoxes.ts';
import { getHiddenContainers } from '../diagramViews/hiddenContainers.ts';
import { selectBoxes } from './selectObjects.ts';

/** Selects every entity, view and annotation of the diagram in front. */
export const selectAllBoxes: Thunk = function selectAllBoxesAction(dispatch, getState) {
  const { collections = [], views = [], decorativeSymbols = [] } = getState().mainModel;
  const { diagramId } = getShownDiagram(getState());
  const shown = new Set(getShownBoxes(getState(), diagramId).map(({ id }) => id));
  const hidden = new Set(getHiddenContainers(getState(), diagramId));

  // Boxes are hidden in two ways, by themselves or with their container, so both sets are checked.
  // If nothing remains, selectBoxes resets the selection.
  const ids = [...collections, ...views, ...decorativeSymbols].flatMap(({ id, bucketId = '' }) =>
    hidden.has(bucketId) ? [] : id,
  );
  dispatch(selectBoxes(ids.filter((id) => shown.has(id))));
};
