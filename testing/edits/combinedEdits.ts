import type { Id } from '../../model/ids.ts';
import { createNewDiagramView } from '../../ui/editing/diagramViews/addDiagramView.ts';
import { findObjects, getMembersOfSelection } from '../../ui/editing/diagramViews/members.ts';
import { removeObjects } from '../../ui/editing/items/removeObjects.ts';
import { getSelectedItems } from '../../ui/editing/selection/selectObjects.ts';
import type { Thunk } from '../../ui/store/store.ts';

/** Removes a container with everything in it. Removing the container alone leaves its entities outside of any. */
export const removeContainerAndEntities = (bucketId: Id): Thunk =>
  function removeContainerAndEntitiesAction(dispatch, getState) {
    dispatch(removeObjects([bucketId, ...findObjects(getState().mainModel, [bucketId])]));
  };

/**
 * Creates a diagram view of the selected items. Boxes are placed as in the model's diagram, since an arrangement would
 * take time.
 */
export const createDiagramViewOfSelection: Thunk<Id> = function createDiagramViewOfSelectionAction(dispatch, getState) {
  const { mainModel, selection } = getState();
  return dispatch(createNewDiagramView(getMembersOfSelection(mainModel, getSelectedItems(selection))));
};
