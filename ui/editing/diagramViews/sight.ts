import type { Id } from '../../../model/ids.ts';
import type { View } from '../../../diagrams/view.ts';
import { createSlice } from '../../store/slice.ts';

/** How far each diagram is scrolled and how large it is shown, as it last came to rest. The model's is under ''. */
export type SightState = Readonly<Record<Id, View>>;

declare module '../../store/state.ts' {
  interface WindowState {
    readonly sight: SightState;
  }
}

export const sight = createSlice(
  'sight',
  {},
  {
    viewRested: (
      state,
      { diagramId = '', view }: { readonly diagramId?: Id | undefined; readonly view: View },
    ): SightState => ({
      ...state,
      [diagramId]: view,
    }),
    /** Without one, a diagram shows all that it has. */
    viewForgotten: (state, { diagramId = '' }: { readonly diagramId?: Id | undefined }): SightState =>
      Object.fromEntries(Object.entries(state).filter(([id]) => id !== diagramId)),
    sightReset: (): SightState => ({}),
  },
);

declare module '../../store/state.ts' {
  interface WindowState {
    readonly grabbedDiagrams: readonly Id[];
  }
}

/** The diagrams on which a press takes hold of the paper instead of selecting. The model's is under ''. */
export const grabbedDiagrams = createSlice('grabbedDiagrams', [], {
  grabberToggled: (state, { diagramId = '' }: { readonly diagramId?: Id | undefined }): readonly Id[] =>
    state.includes(diagramId) ? state.filter((id) => id !== diagramId) : [...state, diagramId],
});

export const { grabberToggled } = grabbedDiagrams.actions;
export const { sightReset, viewForgotten, viewRested } = sight.actions;

export const getView = (state: SightState, diagramId: Id | undefined): View =>
  state[diagramId ?? ''] ?? { x: 0, y: 0, zoom: 1 };

export const isGrabbed = (
  { grabbedDiagrams: ids }: { readonly grabbedDiagrams: readonly Id[] },
  diagramId: Id | undefined,
): boolean => ids.includes(diagramId ?? '');
