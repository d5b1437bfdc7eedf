import type { Id } from '../../model/ids.ts';
import { createNewDiagramView } from '../../ui/editing/diagramViews/addDiagramView.ts';
import { findObjects, getMembersOfSelection } from '../../ui/editing/diagramViews/members.ts';
import { addEntity } from '../../ui/editing/entities/addEntity.ts';
import { removeObjects } from '../../ui/editing/items/removeObjects.ts';
import { addRelationship } from '../../ui/editing/relationships/addRelationship.ts';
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

/** A node of a graph, and an edge to it. What edits add and change in fields reaches those of edges, too. */
export const addNodeWithEdge = (bucketId: Id): Thunk =>
  function addNodeWithEdgeAction(dispatch, getState) {
    const childCollection = dispatch(addEntity({ bucketId }));
    const [{ id: parentCollection } = { id: childCollection }] = getState().mainModel.collections ?? [];
    dispatch(addRelationship({ relationship: { parentCollection, childCollection } }));
  };
