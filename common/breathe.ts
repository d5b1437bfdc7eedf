/** Half a frame: the other half is for painting, and for what the person does. */
const sliceTime = 8;

/**
 * To be awaited often in a long computation. It throws when the computation was cancelled. Most of the time there is
 * nothing to wait for.
 */
export type Breathe = () => Promise<void> | undefined;

/** Lets a long computation share its thread: now and then it waits until input and pictures have had their turn. */
export const createBreather = (signal?: AbortSignal): Breathe => {
  let since = performance.now();

  const pause = async () => {
    await new Promise<void>(inNextTask);
    since = performance.now();
    signal?.throwIfAborted();
  };
  return () => {
    if (performance.now() - since >= sliceTime) return pause();
    signal?.throwIfAborted();
    return undefined;
  };
};

/** `map` for a long list. */
export const mapBreathing = <Item, Result>(
  items: readonly Item[] | undefined,
  change: (item: Item) => Result,
  breathe: Breathe,
): Promise<readonly Result[]> => inSlices(mapSliced(items, change), breathe);

/** A long computation as a generator: it yields wherever it can be interrupted. So it is written once for both uses. */
export type Sliced<Result> = Generator<void, Result, void>;

export const atOnce = <Result>(work: Sliced<Result>): Result => {
  let step = work.next();
  while (!step.done) step = work.next();
  return step.value;
};

/** The result of work that is done within so many milliseconds. Nothing of any other. */
export const inTime = <Result>(work: Sliced<Result>, time: number): { readonly result: Result } | undefined => {
  const end = performance.now() + time;
  let step = work.next();
  while (!step.done) {
    if (performance.now() > end) return undefined;
    step = work.next();
  }
  return { result: step.value };
};

export const inSlices = async <Result>(work: Sliced<Result>, breathe: Breathe): Promise<Result> => {
  let step = work.next();
  while (!step.done) {
    // Most steps take less time than waiting for a promise that is already there.
    const pause = breathe();
    if (pause) await pause;
    step = work.next();
  }
  return step.value;
};

/** `map` inside of such a computation. */
export function* mapSliced<Item, Result>(
  items: readonly Item[] | undefined,
  change: (item: Item) => Result,
): Sliced<readonly Result[]> {
  const results: Result[] = [];
  for (const item of items ?? []) {
    results.push(change(item));
    yield;
  }
  return results;
}

interface Schedulers {
  readonly setImmediate?: (task: () => void) => unknown;
  readonly scheduler?: { readonly postTask: (task: () => void) => unknown };
}

/** Timers are the last choice: they wait 4 ms, and a whole second in a window that is out of sight. */
const inNextTask = (task: () => void): void => {
  const { setImmediate, scheduler } = globalThis as Schedulers;
  if (setImmediate) setImmediate(task);
  else if (scheduler) scheduler.postTask(task);
  else setTimeout(task);
};
