import { applyPatch, createPatch, type Patch } from '../../common/patch.ts';
import type { Document } from '../../model/document.ts';
import { selectionChanged, type SelectionState } from './selection.ts';
import type { Moment } from './document.ts';
import { layoutChanged } from './layout.ts';
import { modelReplaced } from './mainModel.ts';
import { createSlice, type PlainAction } from './slice.ts';
import type { Thunk } from './store.ts';

/** One edit of the person: undo goes back to what was before it, redo to what was after. */
interface Step {
  readonly name: string;
  /** What was selected before the edit, and after it. */
  readonly selections: Readonly<Record<'before' | 'after', SelectionState>>;
  /** Leads to its other end, from the end that is nearer to the present. */
  readonly way: Patch | undefined;
}

/**
 * Old states aren't kept, only the ways to them: whatever is known of a state, such as indexes, rows and texts, hangs on
 * its objects, and would stay as long as they do.
 */
interface HistoryState {
  readonly undoable: readonly Step[];
  readonly redoable: readonly Step[];
  /** Where the ways of the last steps begin. */
  readonly present: Document | undefined;
}

/** A step costs what it changed; the limit bounds what a day's work keeps alive. */
const stepLimit = 500;

declare module './state.ts' {
  interface WindowState {
    readonly history: HistoryState;
  }
}

const emptyHistory: HistoryState = { undoable: [], redoable: [], present: undefined };

interface Edit {
  readonly name: string;
  readonly before: Moment;
  readonly after: Moment;
}

const history = createSlice('history', emptyHistory, {
  stepTaken: (state, { name, before, after }: Edit): HistoryState => {
    const from = toDocument(after);
    const to = toDocument(before);
    const selections = { before: before.selection, after: after.selection };
    const step: Step = { name, selections, way: createPatch(from, to) };
    return { undoable: [...beginAt(state, to).undoable.slice(1 - stepLimit), step], redoable: [], present: from };
  },
  /**
   * What follows from an edit but arrives later, such as the size of a box with another text, is undone with it. It may
   * arrive after an undo, and is no reason to forget what could be redone.
   */
  stepExtended: (state, { after }: Pick<Edit, 'after'>): HistoryState => {
    const { undoable, ...others } = beginAt(state, toDocument(after));
    const last = undoable.at(-1) as Step;
    const selections = { ...last.selections, after: after.selection };
    return { ...others, undoable: undoable.with(-1, { ...last, selections }) };
  },
  stepUndone: ({ undoable, redoable, present }, document: Document): HistoryState => ({
    undoable: undoable.slice(0, -1),
    redoable: [...redoable, { ...(undoable.at(-1) as Step), way: createPatch(document, present) }],
    present: document,
  }),
  stepRedone: ({ undoable, redoable, present }, document: Document): HistoryState => ({
    undoable: [...undoable, { ...(redoable.at(-1) as Step), way: createPatch(document, present) }],
    redoable: redoable.slice(0, -1),
    present: document,
  }),
  /** For what is no edit, and so must hold in every state that undo and redo lead to. */
  historyRewritten: (state, change: (document: Document) => Document): HistoryState => {
    const { undoable, redoable, present } = state;
    if (!present) return state;
    const changed = change(present);
    const rewrite = (steps: readonly Step[]): readonly Step[] => {
      let from = present;
      let changedFrom = changed;
      const rewritten = steps.toReversed().map((step) => {
        const to = applyPatch(from, step.way);
        const changedTo = change(to);
        const way = createPatch(changedFrom, changedTo);
        [from, changedFrom] = [to, changedTo];
        return { ...step, way };
      });
      return rewritten.toReversed();
    };
    return { undoable: rewrite(undoable), redoable: rewrite(redoable), present: changed };
  },
  /**
   * Another model is open now: going back would bring the previous one into its file. Always a new record, for by that
   * the store tells that opening it was no edit.
   */
  historyDropped: (): HistoryState => ({ ...emptyHistory }),
});

const toDocument = ({ model, layout }: Document): Document => ({ model, layout });

/** Since the last step, something may have changed that is no edit, such as what is folded. */
const beginAt = (state: HistoryState, document: Document): HistoryState => {
  const { present } = state;
  if (!present || (present.model === document.model && present.layout === document.layout)) return state;

  const lead = (steps: readonly Step[]): readonly Step[] => {
    const last = steps.at(-1);
    return last ? steps.with(-1, { ...last, way: createPatch(document, applyPatch(present, last.way)) }) : steps;
  };
  return { undoable: lead(state.undoable), redoable: lead(state.redoable), present: document };
};

const { stepRedone, stepUndone } = history.actions;
export const { historyDropped, historyRewritten, stepExtended, stepTaken } = history.actions;

export const undo: Thunk = function undoAction(dispatch, getState) {
  const { undoable } = getState().history;
  const document = findStateBefore(getState().history);
  if (document) dispatch(goTo(document, undoable.at(-1)?.selections.before, stepUndone(document)));
};

/** What the next undo leads to. */
export const findStateBefore = ({ undoable, present }: HistoryState): Document | undefined => follow(present, undoable);

export const redo: Thunk = function redoAction(dispatch, getState) {
  const { redoable, present } = getState().history;
  const document = follow(present, redoable);
  if (document) dispatch(goTo(document, redoable.at(-1)?.selections.after, stepRedone(document)));
};

const follow = (present: Document | undefined, steps: readonly Step[]): Document | undefined => {
  const step = steps.at(-1);
  return step && present && applyPatch(present, step.way);
};

const goTo =
  ({ model, layout }: Document, selection: SelectionState | undefined, moved: PlainAction): Thunk =>
  (dispatch) => {
    dispatch(modelReplaced({ model }));
    dispatch(layoutChanged({ layout }));
    if (selection) dispatch(selectionChanged(selection));
    dispatch(moved);
  };
