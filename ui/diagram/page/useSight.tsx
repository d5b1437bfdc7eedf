/*
 * Connects a stage to the window's store. When the stage is ready, onReady shows the view that is
 * wanted and keeps the handle, which switches on the effects for focus, selection and renaming.
 * Views that the stage reports go to the store through onView, and the stored view comes back as
 * the zoom. If the stored view disappears while the stage is there, the stage is set up again from
 * the state.
 */
import { useCallback, useEffect, useState } from 'react';
import { getDiagramKey, type DiagramName } from '../../../diagrams/diagramName.ts';
import type { View } from '../../../diagrams/view.ts';
import { findView, viewRested } from '../../editing/diagramViews/sight.ts';
import { addSelectionPlace } from '../../frame/commands/selectionInSight.ts';
import { useWindowState, useWindowStore } from '../../frame/hooks.tsx';
import { useNameOffer } from '../../frame/panes/useNameOffer.tsx';
import type { StageHandle } from '../stage/createStage.tsx';
import { bringToFront } from './canvasInFront.ts';

interface Sight<Handle> {
  readonly handle: Handle | undefined;
  readonly zoom: number;
  /** Both are for the stage. */
  readonly onReady: (handle: Handle) => void;
  readonly onView: (view: View) => void;
}

/**
 * Ties a diagram of any kind to the window: it shows what it showed last, commands that zoom or rename reach it, and it
 * hands on the keys for what is selected.
 */
export const useSight = <Handle extends StageHandle>({ kind, diagramId }: DiagramName): Sight<Handle> => {
  const { dispatch, getState } = useWindowStore();
  const storedView = useWindowState(({ sight }) => findView(sight, { kind, diagramId }));
  const [handle, setHandle] = useState<Handle>();
  const onView = useCallback(
    (view: View) => dispatch(viewRested({ kind, diagramId, view })),
    [dispatch, kind, diagramId],
  );
  const showWanted = useCallback(
    (shown: Handle) => {
      // The state is read at the time of the call and not taken from storedView, so that this
      // callback doesn't change with each view that is reported.
      const { sight } = getState();
      const lastView = findView(sight, { kind, diagramId });
      if (lastView) shown.showAgain(lastView);
      else if (sight[getDiagramKey({ kind, diagramId })] === 'whole') shown.fit();
      else shown.open();
    },
    [getState, kind, diagramId],
  );
  const onReady = useCallback(
    (ready: Handle) => {
      // The view is set before the handle is published, so the effects below start from a stage
      // that already shows the right part.
      showWanted(ready);
      setHandle(ready);
    },
    [showWanted],
  );
  useNameOffer(() => handle?.editNameAt(getState().selection.selectedObject.path) ?? false);
  useEffect(() => handle && bringToFront(handle), [handle]);
  useEffect(() => {
    if (!handle) return undefined;
    return addSelectionPlace({
      hasFocus: handle.hasFocus,
      showsSelected: () => {
        const { category, path } = getState().selection.selectedObject;
        // A selected diagram view is the page as a whole and no box on it, so it counts as in
        // sight on its own page.
        const isPageItself = category === 'diagramView' && path[0] === diagramId;
        return isPageItself || handle.showsSelected();
      },
    });
  }, [handle, getState, diagramId]);
  useEffect(() => {
    // Storing the view below makes storedView defined, which keeps this effect from running on.
    if (!handle || storedView) return;
    showWanted(handle);
    // The diagram doesn't report a view that it had already.
    onView(handle.getView());
  }, [handle, storedView, showWanted, onView]);

  // Until a view is stored, the zoom counts as 1.
  return { handle, zoom: storedView?.zoom ?? 1, onReady, onView };
};
