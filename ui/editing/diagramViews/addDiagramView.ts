/*
 * Creates a diagram view, registers it in both model and layout, and brings it to the front.
 * Starting from the selection, the async action first collects the members and waits for their
 * arrangement, and then hands both to `createNewDiagramView`. That one runs without waiting: it
 * makes one id, and the steps after it find the new view by this id.
 */
import { getTargetText } from '../../../config/texts/getText.ts';
import { completeMembers, findBoxesAnywhere, type Members } from '../../../diagrams/layout/viewMembers.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { getCheckedName } from '../../../modelling/names/uniqueNames.ts';
import { changeLayout } from '../../store/layout.ts';
import { diagramViewsAdded } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { getSelectedItems, setSelectedObject } from '../selection/selectObjects.ts';
import { openTab } from '../tabs/tabActions.ts';
import { findArrangement, moveArranged, type ArrangedDiagram } from './arrangeBoxes.ts';
import { getDiagramSource } from './diagramSource.ts';
import { getMembersOfSelection, setDiagramViewMembers } from './members.ts';

/** Makes a diagram of what is selected, and opens it. It is arranged before it is there: so one undo takes it back. */
export const createArrangedDiagramView: Thunk<Promise<void>> = async function createArrangedDiagramViewAction(
  dispatch,
  getState,
) {
  const source = getDiagramSource(getState());
  const members = completeMembers(
    source.model,
    getMembersOfSelection(source.model, getSelectedItems(getState().selection)),
  );
  const boxes = findBoxesAnywhere(source.layout, members.entities);
  // With one box or none there is nothing to arrange, so `arranged` stays undefined and the view
  // is still made. With two or more, undefined means that the person cancelled, and the action
  // ends without a view.
  const isArranged = boxes.length > 1;
  const arranged = isArranged ? await dispatch(findArrangement(boxes, members.buckets)) : undefined;
  if (isArranged && !arranged) return;

  // By now the person may have opened another model.
  if (getState().mainModel.id === source.model.id) dispatch(createNewDiagramView(members, arranged));
};

export const createNewDiagramView = (members: Members, arranged?: ArrangedDiagram): Thunk<Id> =>
  function createNewDiagramViewAction(dispatch, getState) {
    const { diagramViews = [] } = getState().mainModel;
    const text = getTargetText(getTarget(getState()), 'NEW___DIAGRAM_VIEW');
    const name = getCheckedName({ name: text, fieldKeyword: 'name', siblings: diagramViews });

    const id = getNewGuid();
    // The entry in the model and its counterpart in the layout both start with empty lists under
    // the same id. `setDiagramViewMembers` fills them afterwards, so both have to exist by then.
    dispatch(diagramViewsAdded({ items: [{ id, name, description: '', comments: '', entities: [], buckets: [] }] }));
    dispatch(
      changeLayout((layout) => ({
        ...layout,
        diagramViews: [...(layout.diagramViews ?? []), { id, entities: [], buckets: [] }],
      })),
    );
    dispatch(setDiagramViewMembers(id, members));
    // Comes after the members, because it moves boxes that must already stand in the view.
    if (arranged) dispatch(moveArranged(arranged, id));
    dispatch(openTab({ id }));
    dispatch(setSelectedObject({ category: 'diagramView', path: [id], focusNameField: true }));
    return id;
  };
