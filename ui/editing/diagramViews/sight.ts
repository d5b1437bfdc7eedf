import type { Id } from '../../../model/ids.ts';
import { getDiagramKey, type DiagramName } from '../../../diagrams/diagramName.ts';
import type { View } from '../../../diagrams/view.ts';
import { createSlice } from '../../store/slice.ts';

/** How far each diagram is scrolled and how large it is shown, as it last came to rest. By `getDiagramKey`. */
export type SightState = Readonly<Record<Id, View>>;

declare module '../../store/state.ts' {
  interface WindowState {
    readonly sight: SightState;
  }
}

const sight = createSlice(
  'sight',
  {},
  {
    viewRested: (state, { view, ...diagram }: DiagramName & { readonly view: View }): SightState => ({
      ...state,
      [getDiagramKey(diagram)]: view,
    }),
    /** Without a stored view, a diagram is shown whole. */
    viewForgotten: (state, diagram: DiagramName): SightState =>
      Object.fromEntries(Object.entries(state).filter(([id]) => id !== getDiagramKey(diagram))),
    sightReset: (): SightState => ({}),
  },
);

declare module '../../store/state.ts' {
  interface WindowState {
    readonly grabbedDiagrams: readonly Id[];
  }
}

/** The diagrams on which dragging scrolls instead of selecting. */
const grabbedDiagrams = createSlice('grabbedDiagrams', [], {
  grabberToggled: (state, diagram: DiagramName): readonly Id[] => {
    const key = getDiagramKey(diagram);
    return state.includes(key) ? state.filter((id) => id !== key) : [...state, key];
  },
});

export const { grabberToggled } = grabbedDiagrams.actions;
export const { sightReset, viewForgotten, viewRested } = sight.actions;

export const getView = (state: SightState, diagram: DiagramName): View =>
  state[getDiagramKey(diagram)] ?? { x: 0, y: 0, zoom: 1 };

export const isGrabbed = (
  { grabbedDiagrams: ids }: { readonly grabbedDiagrams: readonly Id[] },
  diagram: DiagramName,
): boolean => ids.includes(getDiagramKey(diagram));
