import { applyPatch, createPatch, type Patch } from '../../common/patch.ts';
import type { Document } from '../../model/document.ts';
import { selectionChanged, type SelectionState } from './selection.ts';
import { modelPageShown, topTabShown } from './centralPane.ts';
import type { Moment, PageInFront } from './document.ts';
import { layoutChanged } from './layout.ts';
import { modelReplaced } from './mainModel.ts';
import { createSlice, type PlainAction } from './slice.ts';
import type { Thunk } from './store.ts';
import { findObject } from './tabObjects.ts';

/** One edit of the person: undo goes back to what was before it, redo to what was after. */
interface Step {
  readonly name: string;
  /** What was selected before the edit, and after it. */
  readonly selections: Readonly<Record<'before' | 'after', SelectionState>>;
  /** Where the person was then. Undo and redo go there, so that they see what changes. */
  readonly page: PageInFront;
  /** Turns the state on the present's side of the edit into the one on its other side. */
  readonly patch: Patch | undefined;
  /** What the edit has cut, as the clipboard has it. */
  readonly cut?: object | undefined;
}

/**
 * Only the patches between states are kept, not the states: indexes, rows and texts are cached by the objects of a
 * state, and would stay in memory as long as those.
 */
interface HistoryState {
  readonly undoable: readonly Step[];
  readonly redoable: readonly Step[];
  /** The state that the patches of the last steps start from. */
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
  readonly cut?: Step['cut'];
}

const history = createSlice('history', emptyHistory, {
  stepTaken: (state, { name, before, after, cut }: Edit): HistoryState => {
    const from = toDocument(after);
    const to = toDocument(before);
    const selections = { before: before.selection, after: after.selection };
    const step: Step = { name, selections, page: before.page, patch: createPatch(from, to), cut };
    return { undoable: [...rebaseSteps(state, to).undoable.slice(1 - stepLimit), step], redoable: [], present: from };
  },
  /**
   * What follows from an edit but arrives later, such as the size of a box with another text, is undone with it. It may
   * arrive after an undo, and is no reason to forget what could be redone.
   */
  stepExtended: (state, { after }: Pick<Edit, 'after'>): HistoryState => {
    const { undoable, ...others } = rebaseSteps(state, toDocument(after));
    const last = undoable.at(-1) as Step;
    const selections = { ...last.selections, after: after.selection };
    return { ...others, undoable: undoable.with(-1, { ...last, selections }) };
  },
  stepUndone: ({ undoable, redoable, present }, document: Document): HistoryState => ({
    undoable: undoable.slice(0, -1),
    redoable: [...redoable, { ...(undoable.at(-1) as Step), patch: createPatch(document, present) }],
    present: document,
  }),
  stepRedone: ({ undoable, redoable, present }, document: Document): HistoryState => ({
    undoable: [...undoable, { ...(redoable.at(-1) as Step), patch: createPatch(document, present) }],
    redoable: redoable.slice(0, -1),
    present: document,
  }),
  /**
   * Applies a change that is no edit to every state that undo and redo lead to. Before the first edit there is none, but
   * the record is another one in any case: the store knows by that that the change is no edit.
   */
  historyRewritten: (state, change: (document: Document) => Document): HistoryState => {
    const { undoable, redoable, present } = state;
    if (!present) return { ...state };
    const changed = change(present);
    const rewrite = (steps: readonly Step[]): readonly Step[] => {
      let from = present;
      let changedFrom = changed;
      const rewritten = steps.toReversed().map((step) => {
        const to = applyPatch(from, step.patch);
        const changedTo = change(to);
        const patch = createPatch(changedFrom, changedTo);
        [from, changedFrom] = [to, changedTo];
        return { ...step, patch };
      });
      return rewritten.toReversed();
    };
    return { undoable: rewrite(undoable), redoable: rewrite(redoable), present: changed };
  },
  /**
   * Another model is open now: an undo would bring the previous one into its file. It returns a new record in any case,
   * since the store knows by that that opening a model was no edit.
   */
  historyDropped: (): HistoryState => ({ ...emptyHistory }),
});

const toDocument = ({ model, layout }: Document): Document => ({ model, layout });

/**
 * Lets the patches start from this document: since the last step, something may have changed that is no edit, such as
 * what is folded.
 */
const rebaseSteps = (state: HistoryState, document: Document): HistoryState => {
  const { present } = state;
  if (!present || (present.model === document.model && present.layout === document.layout)) return state;

  const rebaseLastStep = (steps: readonly Step[]): readonly Step[] => {
    const last = steps.at(-1);
    return last ? steps.with(-1, { ...last, patch: createPatch(document, applyPatch(present, last.patch)) }) : steps;
  };
  return { undoable: rebaseLastStep(state.undoable), redoable: rebaseLastStep(state.redoable), present: document };
};

const { stepRedone, stepUndone } = history.actions;
export const { historyDropped, historyRewritten, stepExtended, stepTaken } = history.actions;

export const undo: Thunk = function undoAction(dispatch, getState) {
  const { undoable, present } = getState().history;
  const document = applyLastStep(present, undoable);
  const { selections, page } = undoable.at(-1) ?? {};
  if (document) dispatch(goTo(document, { selection: selections?.before, page }, stepUndone(document)));
};

export const redo: Thunk = function redoAction(dispatch, getState) {
  const { redoable, present } = getState().history;
  const document = applyLastStep(present, redoable);
  const { selections, page } = redoable.at(-1) ?? {};
  if (document) dispatch(goTo(document, { selection: selections?.after, page }, stepRedone(document)));
};

/** What undo leads to, the newest first. */
export function* listFormerDocuments({ undoable, present }: HistoryState): Generator<Document> {
  let document = present;
  for (const step of undoable.toReversed()) {
    document = document && applyPatch(document, step.patch);
    if (document) yield document;
  }
}

/** What was before the last edit, if that has cut this. */
export const findStateBeforeCut = ({ undoable, present }: HistoryState, cut: object): Document | undefined =>
  undoable.at(-1)?.cut === cut ? applyLastStep(present, undoable) : undefined;

const applyLastStep = (present: Document | undefined, steps: readonly Step[]): Document | undefined => {
  const step = steps.at(-1);
  return step && present && applyPatch(present, step.patch);
};

interface Place {
  readonly selection: SelectionState | undefined;
  readonly page: PageInFront | undefined;
}

const goTo =
  ({ model, layout }: Document, { selection, page }: Place, moved: PlainAction): Thunk =>
  (dispatch) => {
    dispatch(modelReplaced({ model }));
    dispatch(layoutChanged({ layout }));
    if (page) dispatch(showAgain(page));
    if (selection) dispatch(selectionChanged({ ...selection, isOffered: true }));
    dispatch(moved);
  };

/** A tab that was closed since, or whose object isn't there, stays gone. */
const showAgain =
  ({ id, page }: PageInFront): Thunk =>
  (dispatch, getState) => {
    const { centralPane, mainModel } = getState();
    if (id === undefined) dispatch(modelPageShown(page));
    else if (centralPane.topTabs.includes(id) && findObject(mainModel, id)) dispatch(topTabShown({ id, page }));
  };
