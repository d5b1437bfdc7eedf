import { getPositionInTheView } from '../../../diagrams/layout/putPosition.ts';
import { moveToFreePlaces } from '../../../diagrams/layout/moveToFreePlaces.ts';
import type { Id } from '../../../model/ids.ts';
import type { Point } from '../../../model/layout.ts';
import { changeLayout } from '../../store/layout.ts';
import type { Thunk } from '../../store/store.ts';
import { fitContainers } from './fitContainers.ts';
import { moveShapedLines } from './lineShapes.ts';
import { findDiagramInFront } from './diagramInFront.ts';
import { getView } from './sight.ts';

interface NewBoxes {
  /** Boxes and containers. */
  readonly ids: readonly Id[];
  readonly diagramId?: Id | undefined;
  /** Where to look first; by default in the upper left corner of what is in sight. */
  readonly near?: Point | undefined;
}

/** Brings what is new on a diagram, or new in its container, to the nearest free place. */
export const moveBoxesToFreePlaces = ({ ids, diagramId, near }: NewBoxes): Thunk =>
  function moveBoxesToFreePlacesAction(dispatch, getState) {
    const { mainModel: model, layout: before, sight } = getState();
    const front = findDiagramInFront(getState());
    const start = near ?? getPositionInTheView(getView(sight, front?.kind === 'definitions' ? front : { diagramId }));
    dispatch(changeLayout((layout) => moveToFreePlaces({ model, layout, diagramId, ids, near: start })));
    dispatch(moveShapedLines(before, diagramId));
    dispatch(fitContainers(diagramId));
  };
