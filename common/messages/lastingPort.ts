import type { Message, Port } from './peer.ts';
import { toPlainError } from './plainError.ts';

/**
 * A wire that outlasts its connections: when one breaks, as it does when a browser puts a page to sleep, another one is
 * made. What was asked over the broken one fails; what is sent in between waits.
 * @param connect rejects when the other side is gone: only then does this wire close
 */
export const createLastingPort = (first: Port, connect: () => Promise<Port>): Port => {
  const messageListeners = new Set<(message: Message) => void>();
  const closeListeners = new Set<(reason: Error) => void>();
  const unanswered = new Set<number>();
  const waiting: Message[] = [];
  let current: Port | undefined;
  let isWanted = true;

  const receive = (message: Message) => {
    if (message.kind === 'answer' || message.kind === 'failure') unanswered.delete(message.id);
    for (const listener of messageListeners) listener(message);
  };
  const send = (message: Message) => {
    if (!current) return void waiting.push(message);
    if (message.kind === 'request') unanswered.add(message.id);
    current.send(message);
  };
  const takeOver = (port: Port) => {
    current = port;
    port.onMessage(receive);
    port.onClose((reason) => void replace(reason));
    waiting.splice(0).forEach(send);
  };
  const replace = async (reason: Error) => {
    current = undefined;
    for (const id of unanswered) receive({ kind: 'failure', id, error: toPlainError(reason) });
    const next = isWanted ? await connect().catch(() => undefined) : undefined;
    if (next) return takeOver(next);
    for (const listener of closeListeners) listener(reason);
  };

  takeOver(first);
  return {
    send,
    onMessage: (listener) => void messageListeners.add(listener),
    onClose: (listener) => void closeListeners.add(listener),
    close: () => {
      isWanted = false;
      current?.close();
    },
  };
};
