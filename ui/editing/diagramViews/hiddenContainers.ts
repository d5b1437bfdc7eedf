import type { Id } from '../../../model/ids.ts';
import { changeDiagramView, findDiagramView } from '../../../model/layoutLists.ts';
import { changeLayout } from '../../store/layout.ts';
import { createSlice } from '../../store/slice.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';

declare module '../../store/state.ts' {
  interface WindowState {
    readonly hiddenContainers: readonly Id[];
  }
}

/**
 * Containers that are hidden on the model's own diagram. They aren't saved: a model opens with all its containers
 * shown.
 */
const hiddenContainers = createSlice('hiddenContainers', [], {
  containersHidden: (_, ids: readonly Id[]): readonly Id[] => ids,
});

const none: readonly Id[] = [];

export const getHiddenContainers = (state: WindowState, diagramId: Id | undefined): readonly Id[] =>
  diagramId ? (findDiagramView(state.layout, diagramId)?.hiddenBuckets ?? none) : state.hiddenContainers;

/** Takes these containers off a diagram with all that is in them, and shows all others. */
export const hideContainers = (ids: readonly Id[], diagramId: Id | undefined): Thunk =>
  function hideContainersAction(dispatch) {
    if (!diagramId) dispatch(hiddenContainers.actions.containersHidden(ids));
    else
      dispatch(
        changeLayout((layout) => changeDiagramView(layout, diagramId, (view) => ({ ...view, hiddenBuckets: ids }))),
      );
  };
