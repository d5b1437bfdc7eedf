import { useEffect, useRef } from 'react';
import { useWindowState, useWindowStore } from '../../frame/hooks.tsx';
import type { WindowState } from '../../store/state.ts';
import type { StageHandle } from '../stage/createStage.tsx';
import { wasSelectedByHand } from './selectedByHand.ts';

/** Selections that were brought into sight before: a page that is shown again stays as it was left. */
const reached = new WeakSet<object>();

/** Brings into sight what was selected, found or added by anything but a press on it. */
export const useRevealSelected = (
  diagram: StageHandle | undefined,
  getSelection = (state: WindowState) => state.selection,
): void => {
  const selected = useWindowState((state) => getSelection(state).selectedObject);
  const last = useRef(selected);
  const store = useWindowStore();

  useEffect(() => {
    // A large one is there later, and then shows what was selected meanwhile.
    if (!diagram) return;
    const before = last.current;
    last.current = selected;
    const [id] = selected.path;
    if (!id) return;
    if (selected.isSought && !reached.has(selected)) {
      reached.add(selected);
      return diagram.reveal(id);
    }
    const { selection, contextMenu } = store.getState();
    // The diagram's menu was opened on something that the person sees.
    const isPointedAt = wasSelectedByHand(selection.selectedObject) || contextMenu?.point !== undefined;
    const isAmongOthers = diagram.hasFocus() && selection.selectedObjects.length > 0;
    if (before === selected || isPointedAt || isAmongOthers) return;
    // Fields that are added one after the other leave the view alone.
    if (selected.objectBrowser || before.path[0] !== id) diagram.reveal(id);
  }, [diagram, selected, store]);
};
