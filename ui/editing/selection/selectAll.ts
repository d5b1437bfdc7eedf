import { getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Thunk } from '../../store/store.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { getHiddenContainers } from '../diagramViews/hiddenContainers.ts';
import { selectBoxes } from './selectObjects.ts';

/** Selects every entity, view and annotation of the diagram in front. */
export const selectAllBoxes: Thunk = function selectAllBoxesAction(dispatch, getState) {
  const { collections = [], views = [], decorativeSymbols = [], diagramViews } = getState().mainModel;
  const view = indexById(diagramViews).get(getShownDiagram(getState()).diagramId ?? '');
  // Notes stand on one diagram only.
  const drawn = new Set(getAllBoxesFromDbLevel(getState().layout).map(({ id }) => id));
  const shown = view ? new Set(view.entities) : drawn;
  const hidden = new Set(getHiddenContainers(getState(), view?.id));

  const ids = [...collections, ...views, ...decorativeSymbols].flatMap(({ id, bucketId = '' }) =>
    hidden.has(bucketId) ? [] : id,
  );
  dispatch(selectBoxes(ids.filter((id) => shown.has(id))));
};
