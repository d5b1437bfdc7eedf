/*
 * Two sets of listeners share one flag: a port sends to the set of the other end, and closing
 * either end tells both.
 */
import type { Message, Port } from './peer.ts';

/** Two ends of a wire inside one process. Messages arrive later, as they do from elsewhere. */
export const createLocalPorts = (): readonly [Port, Port] => {
  const ends = [0, 1].map(() => ({
    messages: new Set<(message: Message) => void>(),
    closings: new Set<(reason: Error) => void>(),
  }));
  let isOpen = true;

  const close = () => {
    if (!isOpen) return;
    // Set before the listeners run, so that one that closes again doesn't start a second round.
    isOpen = false;
    for (const { closings } of ends) for (const listener of closings) listener(new Error('The window is closed'));
  };
  const createPort = (own: number): Port => ({
    send: (message) =>
      queueMicrotask(() => {
        // Checked on arrival: a message still queued when the wire closes is dropped.
        if (isOpen) for (const listener of ends[1 - own]?.messages ?? []) listener(message);
      }),
    onMessage: (listener) => void ends[own]?.messages.add(listener),
    onClose: (listener) => void ends[own]?.closings.add(listener),
    close,
  });
  return [createPort(0), createPort(1)];
};
