import { selectionChanged } from './selection.ts';
import type { Moment } from './document.ts';
import { layoutChanged } from './layout.ts';
import { modelReplaced } from './mainModel.ts';
import { createSlice, type PlainAction } from './slice.ts';
import type { Thunk } from './store.ts';

/** One edit of the person: undo goes back to what was before it, redo to what was after. */
interface Step {
  readonly name: string;
  readonly before: Moment;
  readonly after: Moment;
}

interface HistoryState {
  readonly undoable: readonly Step[];
  readonly redoable: readonly Step[];
}

/** States share what an edit left alone, so a step costs little; the limit bounds what a day's work keeps alive. */
const stepLimit = 500;

declare module './state.ts' {
  interface WindowState {
    readonly history: HistoryState;
  }
}

const history = createSlice(
  'history',
  { undoable: [], redoable: [] },
  {
    stepTaken: ({ undoable }, step: Step): HistoryState => ({
      undoable: [...undoable.slice(1 - stepLimit), step],
      redoable: [],
    }),
    /**
     * What follows from an edit but arrives later, such as the size of a box with another text, is undone with it. It may
     * arrive after an undo, and is no reason to forget what could be redone.
     */
    stepExtended: ({ undoable, redoable }, { after }: { readonly after: Moment }): HistoryState => ({
      undoable: undoable.with(-1, { ...(undoable.at(-1) as Step), after }),
      redoable,
    }),
    stepUndone: ({ undoable, redoable }): HistoryState => ({
      undoable: undoable.slice(0, -1),
      redoable: [...redoable, ...undoable.slice(-1)],
    }),
    stepRedone: ({ undoable, redoable }): HistoryState => ({
      undoable: [...undoable, ...redoable.slice(-1)],
      redoable: redoable.slice(0, -1),
    }),
    /** For what is no edit, and so must hold in every state that undo and redo lead to. */
    historyRewritten: ({ undoable, redoable }, change: (moment: Moment) => Moment): HistoryState => {
      const rewrite = ({ name, before, after }: Step): Step => ({ name, before: change(before), after: change(after) });
      return { undoable: undoable.map(rewrite), redoable: redoable.map(rewrite) };
    },
    /** Another model is open now: going back would bring the previous one into its file. */
    historyDropped: (): HistoryState => ({ undoable: [], redoable: [] }),
  },
);

const { stepRedone, stepUndone } = history.actions;
export const { historyDropped, historyRewritten, stepExtended, stepTaken } = history.actions;

export const undo: Thunk = function undoAction(dispatch, getState) {
  const step = getState().history.undoable.at(-1);
  if (step) dispatch(goTo(step.before, stepUndone()));
};

export const redo: Thunk = function redoAction(dispatch, getState) {
  const step = getState().history.redoable.at(-1);
  if (step) dispatch(goTo(step.after, stepRedone()));
};

const goTo =
  ({ model, layout, selection }: Moment, moved: PlainAction): Thunk =>
  (dispatch) => {
    dispatch(modelReplaced({ model }));
    dispatch(layoutChanged({ layout }));
    dispatch(selectionChanged(selection));
    dispatch(moved);
  };
