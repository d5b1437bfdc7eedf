import { arriving } from './arrivals.ts';

/**
 * Brings in what a person is typing. An input hands it over when it is left, and they go on in it afterwards. Nothing
 * comes back where all has arrived.
 */
export const endTyping = (): Promise<unknown> | undefined => {
  const { activeElement: input, body } = document;
  if (input instanceof HTMLElement && input.matches('input, select, textarea, [contenteditable]')) {
    input.blur();
    // The input of a name may be gone with it, or be another one now.
    const next = input.isConnected ? input : document.getElementById(input.id);
    if (document.activeElement === body) next?.focus({ preventScroll: true });
  }
  return arriving.size > 0 ? Promise.allSettled(arriving) : undefined;
};

/** The one way to whatever a key, a menu or a button asks for: it finds in the model what was typed before it. */
export const afterTyping = (run: () => void): void => {
  const arrival = endTyping();
  if (arrival) void arrival.then(run);
  else run();
};
