import { findSymbol } from '../../../diagrams/scene/referredSymbols.ts';
import { type Id } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import { isRecord } from '../../../model/objects.ts';
import type { BoxMove, LineShape } from '../../../diagrams/actions.ts';
import { changeBoxes, moveBoxesOn, moveContainersOn } from '../../../diagrams/layout/boxes.ts';
import { setBoxOptions } from '../../../diagrams/layout/boxOptions.ts';
import { createContainerFinder } from '../../../diagrams/layout/containers.ts';
import type { Point, Rectangle } from '../../../model/layout.ts';
import { changeLayout } from '../../store/layout.ts';
import { modelPropertiesChanged } from '../../store/mainModel.ts';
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
        .map(({ id }) => id)
        .filter(
          (id) => !carried.has(findContainer(id) ?? '') && findSymbol(getState().mainModel, id)?.type !== 'rectangle',
        );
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

/** Moves everything on the model's diagram, lines that a person shaped included. */
export const shiftDiagram = ({ x, y }: Point): Thunk =>
  function shiftDiagramAction(dispatch, getState) {
    const shift = <Item extends Point>(item: Item): Item => ({ ...item, x: item.x + x, y: item.y + y });
    dispatch(
      changeLayout((layout) => ({
        ...layout,
        erd: layout.erd.map(shift),
        buckets: layout.buckets.map(shift),
        decorativeSymbols: layout.decorativeSymbols.map(shift),
      })),
    );

    const relationships = mapList(getState().mainModel.relationships ?? [], (relationship) => {
      const { quorvelanStyles } = relationship;
      const shape: unknown = quorvelanStyles?.shape;
      if (!Array.isArray(shape)) return relationship;
      const shifted = shape.map((point: unknown) => (isRecord(point) ? shift(point as object as Point) : point));
      return { ...relationship, quorvelanStyles: { ...quorvelanStyles, shape: shifted } };
    });
    if (getState().mainModel.relationships) dispatch(modelPropertiesChanged({ relationships }));
  };
