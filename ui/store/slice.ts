import type { WindowState } from './state.ts';

export interface PlainAction {
  readonly type: string;
  readonly payload?: unknown;
}

type Change<State> = (state: State, payload: never) => State;
type Changes<State> = Readonly<Record<string, Change<State>>>;

/** One action creator for each change; it takes what the change takes after the state. */
type ActionsOf<Made> = {
  readonly [Type in keyof Made]: Made[Type] extends (state: never, ...words: infer Words) => unknown
    ? (...words: Words) => PlainAction
    : never;
};

interface KnownChange {
  readonly slice: keyof WindowState;
  readonly change: Change<never>;
}

const initialStates = new Map<keyof WindowState, unknown>();
const knownChanges = new Map<string, KnownChange>();

/**
 * A part of the window's state with every change that it knows, named after what happened: `entityRemoved`.
 * A change copies only the path that it touches, and returns the same state when nothing is different.
 * Every window has the slice from the moment in which its file is loaded.
 */
export const createSlice = <Name extends keyof WindowState, Made extends Changes<WindowState[Name]>>(
  name: Name,
  initial: WindowState[Name],
  changes: Made,
): { readonly actions: ActionsOf<Made> } => {
  if (initialStates.has(name)) throw new Error(`Two slices are called "${name}"`);
  initialStates.set(name, initial);

  const actions = Object.entries(changes).map(([type, change]) => {
    const known = knownChanges.get(type);
    if (known) throw new Error(`The slices "${known.slice}" and "${name}" both have a change "${type}"`);
    knownChanges.set(type, { slice: name, change: change as unknown as Change<never> });
    return [type, (payload?: unknown): PlainAction => ({ type, payload })];
  });
  return { actions: Object.fromEntries(actions) as ActionsOf<Made> };
};

export const countSlices = (): number => initialStates.size;

/** Adds the slices that a state doesn't have yet. */
export const completeState = (state: Partial<WindowState>): WindowState =>
  ({ ...Object.fromEntries(initialStates), ...state }) as WindowState;

/** An action that changes nothing gives back the same state. */
export const reduceWindow = (state: WindowState, { type, payload }: PlainAction): WindowState => {
  const known = knownChanges.get(type);
  if (!known) throw new Error(`No slice has a change "${type}"`);

  const changed = known.change(state[known.slice] as never, payload as never);
  return changed === state[known.slice] ? state : { ...state, [known.slice]: changed };
};
