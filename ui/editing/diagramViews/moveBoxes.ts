import type { Id } from '../../../model/ids.ts';
import type { BoxMove } from '../../../diagrams/actions.ts';
import { changeBoxes, moveBoxesOn, moveContainersOn, putInFront } from '../../../diagrams/layout/boxes.ts';
import { fixChangedSides } from '../../../diagrams/layout/boxOptions.ts';
import { createBoxFinder, createContainerFinder, getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';
import { isGround } from '../../../diagrams/layout/units.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Point, Rectangle } from '../../../model/layout.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import { findTyingSource } from '../../../modelling/views/tiedViews.ts';
import { changeLayout } from '../../store/layout.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { changeContainer } from '../containers/changeContainer.ts';
import { arrangeNested } from './arrangeNested.ts';
import { autoExpandEntities } from './fitBoxes.ts';
import { fitContainers } from './fitContainers.ts';
import { moveHiddenMembers } from './hiddenBoxes.ts';
import { getFrames, keepApart, keepFramesApart } from './keepApart.ts';
import { moveShapedLines } from './lineShapes.ts';

/**
 * Puts boxes where a person dragged them, into another container if they were dropped there. Answers how far they had to
 * move on with their frames.
 */
export const moveBoxes = (move: BoxMove, diagramId?: Id): Thunk<Point> =>
  function moveBoxesAction(dispatch, getState) {
    const { containers, targetContainerId } = move;
    const { layout: before } = getState();
    const carried = new Set(containers.map(({ id }) => id));
    const formerFrames = getFrames(getState(), diagramId).filter(({ id }) => !carried.has(id));
    const shown = withoutTiedViews({ target: getTarget(getState()), model: getState().mainModel }, move);
    const boxes = [...shown, ...moveHiddenMembers(getState(), containers, diagramId)];
    // A container that loses its last member stays where that was, and doesn't follow it.
    if (targetContainerId) dispatch(fitContainers());
    dispatch(changeLayout((layout) => moveContainersOn(moveBoxesOn(layout, boxes, diagramId), containers, diagramId)));
    // Rectangles are in the order that the person has given them.
    const notes = indexById(getState().mainModel.decorativeSymbols);
    const moved = new Set(boxes.map(({ id }) => id).filter((id) => !notes.has(id)));
    dispatch(changeLayout((layout) => putInFront(layout, moved, diagramId)));
    dispatch(moveShapedLines(before, diagramId));
    if (targetContainerId) {
      const findContainer = createContainerFinder(getState().mainModel);
      const ids = boxes
        .filter((box) => !carried.has(findContainer(box.id) ?? '') && !isGround(getState().mainModel, box))
        .map(({ id }) => id);
      dispatch(changeContainer({ ids, bucketId: targetContainerId, placedOn: { diagramId } }));
    }
    const carriedFrames = getFrames(getState(), diagramId).filter(({ id }) => carried.has(id));
    dispatch(keepFramesApart([...formerFrames, ...carriedFrames], diagramId));

    const [first] = boxes;
    const put = first && createBoxFinder(getState().layout, diagramId)(first.id);
    return put ? { x: put.x - first.x, y: put.y - first.y } : { x: 0, y: 0 };
  };

/** A view that can't go into the other container without what it shows is back where it was. */
const withoutTiedViews = (where: ModelOfTarget, { boxes, targetContainerId }: BoxMove): BoxMove['boxes'] => {
  if (!targetContainerId) return boxes;
  const dragged = new Set(boxes.map(({ id }) => id));
  return boxes.filter(({ id }) => {
    const view = indexById(where.model.views).get(id);
    const source = view && findTyingSource(where, view);
    return !source || source.bucketId === targetContainerId || dragged.has(source.id);
  });
};

interface ResizedBox extends Rectangle {
  readonly id: Id;
}

/** Gives a box the size that a person pulled it to. From then on the sides that they changed stay so. */
export const resizeBoxes = (changes: readonly ResizedBox[], diagramId?: Id): Thunk =>
  function resizeBoxesAction(dispatch, getState) {
    const { layout: before } = getState();
    const former = indexById(getAllBoxesFromDbLevel(before, diagramId));
    const ids = changes.map(({ id }) => id);
    const areas = new Map(changes.map(({ id, ...area }) => [id, area]));
    dispatch(
      changeLayout((layout) =>
        changes.reduce(
          (resized, area) => fixChangedSides(resized, area.id, former.get(area.id), area),
          changeBoxes(layout, areas, diagramId),
        ),
      ),
    );
    dispatch(autoExpandEntities(ids));
    dispatch(arrangeNested(ids));
    dispatch(keepApart(before));
  };
