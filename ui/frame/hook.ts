import type { Thunk } from '../store/store.ts';

/** Lets a lower folder call features without knowing them. A feature adds its entry with `addToHook`. */
export interface Hook<Entry> {
  readonly entries: Entry[];
}

export const defineHook = <Entry>(): Hook<Entry> => ({ entries: [] });

export interface HookEntry {
  readonly register: () => void;
}

export const addToHook = <Entry>({ entries }: Hook<Entry>, entry: NoInfer<Entry>): HookEntry => ({
  register: () => void entries.push(entry),
});

/** In the order of the features. */
export const listEntries = <Entry>({ entries }: Hook<Entry>): readonly Entry[] => entries;

/** For hooks whose entries are operations: runs all in this step, and gives what each answered. */
export const runHook = <Request, Answer>(
  hook: Hook<(request: Request) => Thunk<Answer>>,
  request: Request,
): Thunk<readonly Answer[]> =>
  function runHookAction(dispatch) {
    return listEntries(hook).map((entry) => dispatch(entry(request)));
  };
