export interface Measure {
  readonly name: string;
  /** Repeats the work until the result is reliable, and returns it: "12 ms". */
  readonly run: () => Promise<string>;
}

/** Returns the median time of several runs. The first one isn't included, since it loads code that the others reuse. */
export const medianTime = async (work: () => unknown, times = 5): Promise<string> => {
  const durations: number[] = [];
  for (let run = 0; run <= times; run++) {
    const start = performance.now();
    await work();
    if (run > 0) durations.push(performance.now() - start);
  }
  return formatTime(durations.toSorted((a, b) => a - b)[times >> 1] ?? 0);
};

export const formatTime = (milliseconds: number): string =>
  milliseconds < 10 ? `${milliseconds.toFixed(2)} ms` : `${Math.round(milliseconds)} ms`;
