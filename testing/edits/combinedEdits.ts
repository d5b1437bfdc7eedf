import type { Id } from '../../model/ids.ts';
import { createNewDiagramView } from '../../ui/editing/diagramViews/addDiagramView.ts';
import { getMembersOfSelection } from '../../ui/editing/diagramViews/members.ts';
import { removeObjects } from '../../ui/editing/items/removeObjects.ts';
import { getSelectedItems } from '../../ui/editing/selection/selectObjects.ts';
import type { Thunk } from '../../ui/store/store.ts';

/** Removes a container with everything in it. Removing the container alone leaves its entities outside of any. */
export const removeBucketAndCollections = (bucketId: Id): Thunk =>
  function removeBucketAndCollectionsAction(dispatch, getState) {
    const { collections, views, decorativeSymbols } = getState().mainModel;
    const members = [collections, views, decorativeSymbols].flatMap(
      (list: readonly { readonly id: Id; readonly bucketId?: Id }[] = []) =>
        list.filter((item) => item.bucketId === bucketId),
    );
    dispatch(removeObjects([bucketId, ...members.map(({ id }) => id)]));
  };

/** A diagram view of what is selected, with no wait for an arrangement: boxes stand as in the model's diagram. */
export const createDiagramViewOfSelection: Thunk<Id> = function createDiagramViewOfSelectionAction(dispatch, getState) {
  const { mainModel, selection } = getState();
  return dispatch(createNewDiagramView(getMembersOfSelection(mainModel, getSelectedItems(selection))));
};
