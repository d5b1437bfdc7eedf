/*
 * Recomputes the frames of one diagram's containers from where their members stand; without an id,
 * those of the model's own diagram.
 */
import { fitContainerBoxes } from '../../../diagrams/layout/containers.ts';
import type { Id } from '../../../model/ids.ts';
import { changeLayout } from '../../store/layout.ts';
import type { Thunk } from '../../store/store.ts';

/** Lets the stored boxes of a diagram's containers follow their members. */
export const fitContainers = (diagramId?: Id): Thunk =>
  function fitContainersAction(dispatch, getState) {
    const { mainModel: model, options } = getState();
    const { hideModelViews } = options.general;
    // Works on the layout that changeLayout passes in, not on one read beforehand.
    dispatch(changeLayout((layout) => fitContainerBoxes({ model, layout, diagramId, hideModelViews })));
  };
