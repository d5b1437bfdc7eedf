/** Typed texts that are still being read: the model doesn't have them yet. */
export const arriving = new Set<Promise<unknown>>();

/** For a typed text that reaches the model only after a while: commands wait for it. */
export const trackArrival = (arrival: Promise<unknown>): void => {
  arriving.add(arrival);
  void arrival.finally(() => arriving.delete(arrival));
};

/** Each hands over at once what it reports once a person rests, such as how far a diagram is zoomed. */
export const waitingForRest = new Set<() => void>();
