/** Typed texts that are still being read: the model doesn't have them yet. */
export const arriving = new Set<Promise<unknown>>();

/** Whoever takes a typed text into the model only after a while says so here: commands wait for it. */
export const noteArrival = (arrival: Promise<unknown>): void => {
  arriving.add(arrival);
  void arrival.finally(() => arriving.delete(arrival));
};
