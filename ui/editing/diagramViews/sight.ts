import type { Id } from '../../../model/ids.ts';
import { getDiagramKey, type DiagramName } from '../../../diagrams/diagramName.ts';
import type { View } from '../../../diagrams/view.ts';
import { createSlice } from '../../store/slice.ts';

/**
 * How far each diagram is scrolled and how large it is shown, as it last came to rest; or that it is to show all that it
 * has. By `getDiagramKey`.
 */
export type SightState = Readonly<Record<Id, View | 'whole'>>;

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
    wholeShown: (state, diagram: DiagramName): SightState => ({ ...state, [getDiagramKey(diagram)]: 'whole' }),
    /** Without a stored view, a diagram is seen for the first time: whole if that can be read. */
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
export const { sightReset, viewForgotten, viewRested, wholeShown } = sight.actions;

/** Undefined until the diagram has come to rest somewhere. */
export const findView = (state: SightState, diagram: DiagramName): View | undefined => {
  const view = state[getDiagramKey(diagram)];
  return view === 'whole' ? undefined : view;
};

export const getView = (state: SightState, diagram: DiagramName): View =>
  findView(state, diagram) ?? { x: 0, y: 0, zoom: 1 };

export const isGrabbed = (
  { grabbedDiagrams: ids }: { readonly grabbedDiagrams: readonly Id[] },
  diagram: DiagramName,
): boolean => ids.includes(getDiagramKey(diagram));
