import { arriving, waitingForRest } from './arrivals.ts';

/**
 * Applies what a person is typing: an input does so when it loses the focus, and it gets the focus back. Returns
 * undefined if the model has all of it already.
 */
export const endTyping = (): Promise<unknown> | undefined => {
  for (const report of waitingForRest) report();
  const { activeElement: input, body } = document;
  if (input instanceof HTMLElement && input.matches('input, select, textarea, [contenteditable]')) {
    input.blur();
    // The input of a name may be gone with it, or be another one now.
    const next = input.isConnected ? input : document.getElementById(input.id);
    if (document.activeElement === body) next?.focus({ preventScroll: true });
  }
  return arriving.size > 0 ? Promise.allSettled(arriving) : undefined;
};

/** All that a key, a menu or a button asks for runs through this, so that the model has what was typed before. */
export const afterTyping = (run: () => void): void => {
  const arrival = endTyping();
  if (arrival) void arrival.then(run);
  else run();
};
