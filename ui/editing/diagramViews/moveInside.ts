/*
 * Relocates chosen boxes that lie outside their container on the main diagram. The thunk reads
 * model and layout once, splits the container's boxes into those that stay and those that move,
 * finds a place for each mover in turn, and writes all the places in a single layout change.
 */
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import type { Id } from '../../../model/ids.ts';
import { contains } from '../../../diagrams/geometry/rectangles.ts';
import { changeBoxes } from '../../../diagrams/layout/boxes.ts';
import { getAllBoxesFromDbLevel, groupByContainer } from '../../../diagrams/layout/containers.ts';
import { calcDecorativeSymbolPutPosition } from '../../../diagrams/layout/putPosition.ts';
import type { ErdBox, Point, Rectangle } from '../../../model/layout.ts';
import { changeLayout } from '../../store/layout.ts';
import type { Thunk } from '../../store/store.ts';

/**
 * Brings the boxes of objects that have joined a container to where it is on the model's diagram. Otherwise it would
 * reach out for them, over everything between.
 */
export const moveInside = (ids: ReadonlySet<Id>, containerId: Id): Thunk =>
  function moveInsideAction(dispatch, getState) {
    const { mainModel, layout } = getState();
    const container = layout.buckets.find(({ id }) => id === containerId);
    if (!container) return;

    const members = groupByContainer(getAllBoxesFromDbLevel(layout), mainModel).get(containerId) ?? [];
    const area = { width: 0, height: 0, ...container };
    // A box named in `ids` that already lies within the container keeps its place, and so counts
    // among the obstacles below.
    const isMoved = (box: ErdBox): boolean => ids.has(box.id) && !contains(area, box);

    const placed: Rectangle[] = members.filter((box) => !isMoved(box));
    const moves = new Map<Id, Point>();
    // Each place found joins `placed` before the next one is calculated. Otherwise each call would
    // get the same input and the movers would land on one spot.
    for (const box of members.filter(isMoved)) {
      const place = calcDecorativeSymbolPutPosition(container, placed, erdConfig);
      placed.push({ ...box, ...place });
      moves.set(box.id, place);
    }
    dispatch(changeLayout((now) => changeBoxes(now, moves)));
  };
