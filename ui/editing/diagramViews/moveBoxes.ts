import type { Id } from '../../../model/ids.ts';
import type { BoxMove, LineShape } from '../../../diagrams/actions.ts';
import { changeBoxes, moveBoxesOn, moveContainersOn } from '../../../diagrams/layout/boxes.ts';
import { setBoxOptions } from '../../../diagrams/layout/boxOptions.ts';
import { createContainerFinder } from '../../../diagrams/layout/containers.ts';
import { isGround } from '../../../diagrams/layout/units.ts';
import type { Rectangle } from '../../../model/layout.ts';
import { changeLayout } from '../../store/layout.ts';
import type { Thunk } from '../../store/store.ts';
import { changeContainer } from '../containers/changeContainer.ts';
import { arrangeNested } from './arrangeNested.ts';
import { fitContainers } from './fitContainers.ts';
import { reshapeLines } from './followLines.ts';

/** Puts boxes where a person dragged them, into another container if they were dropped there. */
export const moveBoxes = ({ boxes, containers, targetContainerId, lines }: BoxMove, diagramId?: Id): Thunk =>
  function moveBoxesAction(dispatch, getState) {
    dispatch(changeLayout((layout) => moveContainersOn(moveBoxesOn(layout, boxes, diagramId), containers, diagramId)));
    if (targetContainerId) {
      const findContainer = createContainerFinder(getState().mainModel);
      const carried = new Set(containers.map(({ id }) => id));
      const ids = boxes
        .filter((box) => !carried.has(findContainer(box.id) ?? '') && !isGround(getState().mainModel, box))
        .map(({ id }) => id);
      dispatch(changeContainer({ ids, bucketId: targetContainerId, placedOn: { diagramId } }));
    }
    dispatch(reshapeLines(lines, diagramId));
    dispatch(fitContainers(diagramId));
  };

interface ResizedBox extends Rectangle {
  readonly id: Id;
  readonly lines: readonly LineShape[];
}

/** Gives a box the size that a person pulled it to. From then on it doesn't follow its content any more. */
export const resizeBox = ({ id, lines, ...area }: ResizedBox, diagramId?: Id): Thunk =>
  function resizeBoxAction(dispatch) {
    dispatch(
      changeLayout((layout) =>
        setBoxOptions(changeBoxes(layout, new Map([[id, area]]), diagramId), [id], {
          autoWidth: false,
          autoHeight: false,
        }),
      ),
    );
    dispatch(reshapeLines(lines, diagramId));
    dispatch(arrangeNested([id]));
    dispatch(fitContainers(diagramId));
  };
