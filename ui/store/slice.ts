import { ownValue } from '../../model/objects.ts';

export interface PlainAction {
  readonly type: string;
  readonly payload?: unknown;
}

export type Reducer<State> = (state: State | undefined, action: PlainAction) => State;

type Change<State> = (state: State, payload: never) => State;
type Changes<State> = Readonly<Record<string, Change<State>>>;

/** One action creator for each change; it takes what the change takes after the state. */
type ActionsOf<Made> = {
  readonly [Type in keyof Made]: Made[Type] extends (state: never, ...words: infer Words) => unknown
    ? (...words: Words) => PlainAction
    : never;
};

export interface Slice<State, Made> {
  readonly reducer: Reducer<State>;
  readonly actions: ActionsOf<Made>;
}

/**
 * A part of the window's state with every change that it knows, named after what happened: `entityRemoved`.
 * A change copies only the path that it touches, and returns the same state when nothing is different.
 */
export const createSlice = <State, Made extends Changes<State>>(initial: State, changes: Made): Slice<State, Made> => ({
  reducer: (state = initial, { type, payload }) => {
    const change = ownValue<Change<State>>(changes, type);
    return change ? change(state, payload as never) : state;
  },
  actions: Object.fromEntries(
    Object.keys(changes).map((type) => [type, (payload?: unknown): PlainAction => ({ type, payload })]),
  ) as ActionsOf<Made>,
});
