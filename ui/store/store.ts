import './centralPane.ts';
import { getDocument, getMoment, isSameDocument, keepEqualParts } from './document.ts';
import { followNamesAfterEdit } from './followNamesAfterEdit.ts';
import { freezeDeep } from './freezeDeep.ts';
import { stepExtended, stepTaken } from './history.ts';
import type { WindowServices } from './services.ts';
import './openFile.ts';
import './options.ts';
import { completeState, countSlices, reduceWindow, type PlainAction } from './slice.ts';
import type { WindowState } from './state.ts';
import './targetOptions.ts';
import './targets.ts';
import './toast.ts';

export interface Dispatch {
  <Result>(thunk: Thunk<Result>): Result;
  (action: PlainAction): void;
}

/** An operation: it reads the state, asks the services it needs, and dispatches what follows. */
export type Thunk<Result = void> = (
  dispatch: Dispatch,
  getState: () => WindowState,
  services: WindowServices,
) => Result;

export interface WindowStore {
  readonly dispatch: Dispatch;
  readonly getState: () => WindowState;
  readonly subscribe: (listener: () => void) => () => void;
}

interface StoreOptions {
  readonly services: WindowServices;
  readonly preloadedState?: Partial<WindowState>;
  /** Freezes all that enters the state, so that a change in place fails at once and where it happens. */
  readonly isChecked?: boolean;
}

/**
 * Keeps the whole state of a window. What one call of `dispatch` from outside does is one step, however many
 * operations it runs inside: the window is drawn once, undo takes all of it back, and when it fails nothing of it
 * stays. What an operation dispatches after it has waited for something is a step of its own.
 */
export const createWindowStore = ({ services, preloadedState = {}, isChecked = false }: StoreOptions): WindowStore => {
  const listeners = new Set<() => void>();
  let state = completeState(preloadedState);
  let sliceCount = countSlices();
  let isInStep = false;

  const run = (action: PlainAction | Thunk<unknown>): unknown => {
    if (typeof action === 'function') return action(dispatch, getState, services);
    state = reduceWindow(getState(), action);
    return undefined;
  };

  const runStep = (action: PlainAction | Thunk<unknown>): unknown => {
    const before = getState();
    isInStep = true;
    try {
      const result = run(action);
      state = recordStep({ before, after: state, action });
      return result;
    } catch (error) {
      state = before;
      throw error;
    } finally {
      isInStep = false;
      if (isChecked) freezeDeep(state);
      if (state !== before) for (const listener of listeners) listener();
    }
  };

  const getState = () => {
    // Code that is loaded at first use may bring a slice.
    if (sliceCount !== countSlices()) [state, sliceCount] = [completeState(state), countSlices()];
    return state;
  };
  const dispatch = (action: PlainAction | Thunk<unknown>) => (isInStep ? run(action) : runStep(action));
  const subscribe = (listener: () => void) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  };
  return { dispatch, getState, subscribe };
};

const extensions = new WeakSet<object>();

/** For what follows from the last edit but comes later, such as a name derived from the one just typed: one undo. */
export const inLastStep = <Result>(thunk: Thunk<Result>): Thunk<Result> => {
  const extension: Thunk<Result> = (...words) => thunk(...words);
  extensions.add(extension);
  return extension;
};

interface Change {
  readonly before: WindowState;
  readonly after: WindowState;
  readonly action: PlainAction | Thunk<unknown>;
}

/**
 * A change of the history itself (undo, opening a model) is no step in it. An edit that was refused leaves nothing but
 * the notice that says why.
 */
const recordStep = ({ before, after: edited, action }: Change): WindowState => {
  if (before.history !== edited.history) return edited;
  if (edited.toast.remedy && edited.toast !== before.toast) return { ...before, toast: edited.toast };
  const momentBefore = getMoment(before);
  const named = followNamesAfterEdit(before, edited);
  if (isSameDocument(momentBefore, getDocument(named))) return named;

  const { model: mainModel, layout } = keepEqualParts(momentBefore, getDocument(named));
  const after = { ...named, mainModel, layout };
  const momentAfter = getMoment(after);
  if (isSameDocument(momentBefore, momentAfter)) return after;

  if (extensions.has(action)) {
    // Without a step to extend, the change belongs to the state that remains when everything is undone.
    return after.history.undoable.length > 0 ? reduceWindow(after, stepExtended({ after: momentAfter })) : after;
  }
  const name = typeof action === 'function' ? action.name : action.type;
  const cut = after.clipboard?.cut === before.clipboard?.cut ? undefined : after.clipboard.cut;
  return reduceWindow(after, stepTaken({ name, before: momentBefore, after: momentAfter, cut }));
};
