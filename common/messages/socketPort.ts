import type { Message, Port } from './peer.ts';
import { toPlainError } from './plainError.ts';
import { createPortionReader, forgetText, writePortions, type Crossed } from './portions.ts';

/** What the browser's WebSocket and the one of Node.js have in common. */
export interface Socket {
  readonly bufferedAmount: number;
  send(text: string): void;
  close(): void;
  addEventListener(type: 'message', listener: (event: { readonly data: unknown }) => void): void;
  addEventListener(type: 'close', listener: () => void): void;
}

/**
 * An open WebSocket as a wire for messages of any size. They arrive in the order in which they were sent.
 * @param enoughOnTheWay while more than this many bytes wait to be written, no further portion is made
 */
export const createSocketPort = (socket: Socket, otherSide: string, enoughOnTheWay = 4 * 1024 * 1024): Port => {
  const queue: Message[] = [];
  const listeners = new Set<(message: Message) => void>();
  const crossed: Crossed = {};
  let isSending = false;
  let isOpen = true;
  let forgetting: ReturnType<typeof setTimeout> | undefined;

  /** Somebody waits for the answer: here, if it is the question that can't be written, or else on the other side. */
  const fail = (message: Message, error: unknown) => {
    if (message.kind === 'push') return console.error(`"${message.channel}" can't be sent`, error);
    const failure: Message = { kind: 'failure', id: message.id, error: toPlainError(error) };
    if (message.kind === 'request') for (const listener of listeners) listener(failure);
    else queue.unshift(failure);
  };

  /** A text may take as much memory as a model, so neither side keeps it for long. */
  const forgetLater = () => {
    if (crossed.firstText !== undefined && isOpen)
      forgetting = setTimeout(() => socket.send(forgetText(crossed)), rememberedFor);
  };

  const sendQueue = async () => {
    clearTimeout(forgetting);
    isSending = true;
    for (let message = queue.shift(); message && isOpen; message = queue.shift()) {
      try {
        for (const portion of writePortions(message, crossed)) {
          if (!isOpen) break;
          socket.send(portion);
          while (isOpen && socket.bufferedAmount > enoughOnTheWay) await pause();
        }
      } catch (error) {
        fail(message, error);
      }
    }
    isSending = false;
    forgetLater();
  };

  return {
    send: (message) => {
      queue.push(message);
      if (!isSending) void sendQueue();
    },
    onMessage: (listener) => {
      listeners.add(listener);
      const read = createPortionReader();
      socket.addEventListener('message', ({ data }) => {
        const complete = read(String(data));
        if (complete) listener(complete.value as Message);
      });
    },
    onClose: (listener) =>
      socket.addEventListener('close', () => {
        isOpen = false;
        clearTimeout(forgetting);
        listener(new Error(`The connection to ${otherSide} is closed`));
      }),
    close: () => socket.close(),
  };
};

/** In milliseconds. */
const rememberedFor = 10_000;

const pause = () => new Promise<void>((resolve) => setTimeout(resolve, 1));
