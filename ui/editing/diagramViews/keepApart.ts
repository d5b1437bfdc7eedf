import { makeRoom } from '../../../diagrams/layout/makeRoom.ts';
import type { Id } from '../../../model/ids.ts';
import type { ErdLayout } from '../../../model/layout.ts';
import { findDiagramView } from '../../../model/layoutLists.ts';
import { changeLayout } from '../../store/layout.ts';
import type { Thunk } from '../../store/store.ts';
import { fitContainers } from './fitContainers.ts';
import { moveShapedLines } from './lineShapes.ts';
import { getRoomierLayouts, rememberRoomierLayout } from './roomierLayouts.ts';

/**
 * After boxes have grown or appeared: pushes aside what they newly touch, on every diagram that has changed. Each step
 * that enlarges boxes or adds some ends with this, except where a person has dragged something onto another.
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

const hasSameBoxes = (one: ErdLayout, other: ErdLayout, diagramId: Id | undefined): boolean =>
  diagramId
    ? findDiagramView(one, diagramId)?.entities === findDiagramView(other, diagramId)?.entities
    : one.erd === other.erd && one.decorativeSymbols === other.decorativeSymbols;
