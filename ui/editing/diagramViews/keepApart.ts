import { isInside } from '../../../diagrams/geometry/rectangles.ts';
import { fitContainerBoxes, getContainerBoxes } from '../../../diagrams/layout/containers.ts';
import { makeRoom } from '../../../diagrams/layout/makeRoom.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { ContainerBox, ErdLayout } from '../../../model/layout.ts';
import { findDiagramView } from '../../../model/layoutLists.ts';
import { changeLayout } from '../../store/layout.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { fitContainers } from './fitContainers.ts';
import { moveShapedLines } from './lineShapes.ts';
import { getRoomierLayouts, rememberRoomierLayout } from './roomierLayouts.ts';

/**
 * After boxes have grown or appeared: pushes aside what they newly touch, on every diagram that has changed. Each step
 * that enlarges boxes or adds some ends with this.
 * @param newIds boxes that stood elsewhere before, and have just got their place
 */
export const keepApart = (before: ErdLayout, newIds?: readonly Id[]): Thunk =>
  function keepApartAction(dispatch, getState) {
    const { mainModel: model, layout: changed } = getState();
    for (const diagramId of [undefined, ...(changed.diagramViews ?? []).map(({ id }) => id)]) {
      if (hasSameBoxes(changed, before, diagramId)) continue;
      const roomier = getRoomierLayouts(getState(), diagramId);
      dispatch(rememberRoomierLayout(before, diagramId));
      dispatch(changeLayout((layout) => makeRoom({ model, layout, before, roomier, diagramId, newIds })));
      dispatch(moveShapedLines(before, diagramId));
      dispatch(fitContainers(diagramId));
    }
  };

const noSize = { width: 0, height: 0 };

/** The frames of a diagram as they are around their members. */
export const getFrames = ({ mainModel, layout, options }: WindowState, diagramId?: Id): readonly ContainerBox[] => {
  const { hideModelViews } = options.general;
  return getContainerBoxes(fitContainerBoxes({ model: mainModel, layout, diagramId, hideModelViews }), diagramId);
};

/**
 * After a person has put boxes in other places: they may lie on others, but the frames that follow them push aside what
 * they newly surround.
 * @param formerFrames where they were before, and those that were moved themselves, where they are
 */
export const keepFramesApart = (formerFrames: readonly ContainerBox[], diagramId?: Id): Thunk =>
  function keepFramesApartAction(dispatch, getState) {
    dispatch(fitContainers(diagramId));
    const { mainModel: model, layout: before } = getState();
    const isKept = (frame: ContainerBox): boolean => {
      const was = indexById(formerFrames).get(frame.id);
      return was !== undefined && isInside({ ...noSize, ...frame }, { ...noSize, ...was });
    };
    if (getContainerBoxes(before, diagramId).every(isKept)) return;
    dispatch(changeLayout((layout) => makeRoom({ model, layout, before, formerFrames, diagramId })));
    dispatch(moveShapedLines(before, diagramId));
    dispatch(fitContainers(diagramId));
  };

const hasSameBoxes = (one: ErdLayout, other: ErdLayout, diagramId: Id | undefined): boolean =>
  diagramId
    ? findDiagramView(one, diagramId)?.entities === findDiagramView(other, diagramId)?.entities
    : one.erd === other.erd && one.decorativeSymbols === other.decorativeSymbols;
