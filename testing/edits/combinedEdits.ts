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

/** A diagram view of what is selected, with no wait for an arrangement: boxes stand as in the model's diagram. */
export const createDiagramViewOfSelection: Thunk<Id> = function createDiagramViewOfSelectionAction(dispatch, getState) {
  const { mainModel, selection } = getState();
  return dispatch(createNewDiagramView(getMembersOfSelection(mainModel, getSelectedItems(selection))));
};
