/*
 * Decides what a drag from outside a diagram would do, and does it on request. findOutsideDrop
 * tries a new object from a dragged command first, then fields, then members for a diagram view,
 * and returns a thunk without dispatching anything. The caller can therefore show the kind of
 * result while the pointer moves and run the thunk when it is let go.
 */
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { fieldCategories, objectCategories } from '../../../model/itemKinds.ts';
import { addToDiagramView, withFamily } from '../../editing/diagramViews/members.ts';
import { moveBoxes } from '../../editing/diagramViews/moveBoxes.ts';
import { isDefinitionsDiagramShown } from '../../editing/diagramViews/onDefinitionsDiagram.ts';
import { addAtPoint, commandDragged } from '../../editing/items/addAtPoint.ts';
import { selectBoxes, setSelectedObject } from '../../editing/selection/selectObjects.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import type { OutsideDrag } from '../../../diagrams/actions.ts';
import { getBoundaries } from '../../../diagrams/geometry/rectangles.ts';
import { moveOntoCanvas } from '../../../diagrams/layout/putPosition.ts';
import { findDiagramView } from '../../../model/layoutLists.ts';
import type { Point } from '../../../model/layout.ts';
import { dropFields, findDroppedFields } from './dropFields.ts';

/**
 * The result names what would take the drop, and run carries it out.
 */
interface OutsideDrop {
  readonly result: 'field' | 'box';
  readonly run: Thunk;
}

/**
 * What becomes of things dragged out of the object browser: fields go into boxes, and objects join a diagram view. A
 * button of the toolbar becomes a new object.
 */
export const findOutsideDrop = (
  state: WindowState,
  { point, fieldPlace, isCopy, containerId }: OutsideDrag,
  diagramId: Id | undefined,
): OutsideDrop | undefined => {
  const place = moveOntoCanvas(point);
  const add = findDraggedNewObject(state, place, containerId);
  if (add) return { result: 'box', run: add };

  const { draggedItems } = state.navigationPane;
  // This must come before the test for fields, because every() is true for an empty list.
  if (draggedItems.length === 0) return undefined;

  if (draggedItems.every(({ category }) => fieldCategories.has(category))) {
    const paths = draggedItems.map(({ path }) => path);
    // The same lookup runs again inside dropFields when the thunk is dispatched, so the move
    // follows the state of that moment.
    const isTaken = fieldPlace !== undefined && findDroppedFields(state, paths, fieldPlace) !== undefined;
    return isTaken ? { result: 'field', run: dropFields(paths, fieldPlace, isCopy) } : undefined;
  }

  // Without a diagram id there are no members to add, so objects dropped there have no effect.
  const ids = diagramId ? findNewMembers(state, diagramId) : [];
  return diagramId && ids.length > 0 ? { result: 'box', run: addMembersAt(diagramId, ids, place) } : undefined;
};

/** New objects go into the container that is selected. */
export const findDraggedNewObject = (state: WindowState, { x, y }: Point, containerId?: Id): Thunk | undefined => {
  // A command without an entry in addAtPoint makes no new object, and neither does a drop on the
  // definitions diagram. The caller then goes on to the dragged items.
  const add = addAtPoint[state.draggedCommand ?? ''];
  if (!add || isDefinitionsDiagramShown(state)) return undefined;

  return function dropNewObjectAction(dispatch) {
    dispatch(commandDragged(null));
    // The selection has to be set before the object is added, since it decides the container. With
    // no container id the model itself is selected.
    dispatch(
      setSelectedObject(containerId ? { category: 'bucket', path: [containerId] } : { category: 'model', path: [] }),
    );
    dispatch(add({ x: Math.round(x), y: Math.round(y) }));
  };
};

export const findNewMembers = ({ mainModel, navigationPane }: WindowState, diagramId: Id): readonly Id[] => {
  // An unknown diagram id gives an empty set, so nothing counts as a member yet.
  const members = new Set(indexById(mainModel.diagramViews).get(diagramId)?.entities);
  const { draggedItems } = navigationPane;
  // A mixed drag is refused as a whole: one item that isn't an object leaves no members to add.
  if (!draggedItems.every(({ category }) => objectCategories.has(category))) return [];

  const ids = draggedItems.flatMap(({ path }) => path.slice(0, 1));
  // Members are filtered out after withFamily, so that ids it returns which the view already shows
  // aren't added twice either.
  return withFamily(mainModel, ids).filter((id) => !members.has(id));
};

/**
 * Places the objects as they stand to one another on the model's diagram, with the first corner where the pointer was.
 */
const addMembersAt = (diagramId: Id, ids: readonly Id[], point: Point): Thunk =>
  function addMembersAtAction(dispatch, getState) {
    // The boxes have to be in the view before their positions can be read from the layout below,
    // which is why the state is fetched again after this dispatch.
    dispatch(addToDiagramView(diagramId, { entities: ids, buckets: [] }));

    const added = new Set(ids);
    const boxes = findDiagramView(getState().layout, diagramId)?.entities.filter(({ id }) => added.has(id)) ?? [];
    // Without boxes there are no boundaries. The point then stands in, and the list of moved boxes
    // stays empty.
    const { x: left, y: top } = getBoundaries(boxes) ?? point;
    // All boxes shift by the same distance. Boxes at 100, 50 and 300, 80 that are dropped at 700,
    // 300 end up at 700, 300 and 900, 330.
    const moved = boxes.map(({ id, x, y }) => ({
      id,
      x: Math.round(x - left + point.x),
      y: Math.round(y - top + point.y),
    }));
    dispatch(moveBoxes({ boxes: moved, containers: [] }, diagramId));
    dispatch(selectBoxes(ids));
  };
