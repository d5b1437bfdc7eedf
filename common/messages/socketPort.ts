import type { Message, Port } from './peer.ts';
import { createPortionReader, writePortions } from './portions.ts';

/** What the browser's WebSocket and the one of Node.js have in common. */
export interface Socket {
  readonly bufferedAmount: number;
  send(text: string): void;
  close(): void;
  addEventListener(type: 'message', listener: (event: { readonly data: unknown }) => void): void;
  addEventListener(type: 'close', listener: () => void): void;
}

const enoughOnTheWay = 4 * 1024 * 1024;

/** An open WebSocket as a wire for messages of any size. They arrive in the order in which they were sent. */
export const createSocketPort = (socket: Socket, otherSide: string): Port => {
  const queue: Message[] = [];
  let isSending = false;
  let isOpen = true;

  const sendQueue = async () => {
    isSending = true;
    for (let message = queue.shift(); message && isOpen; message = queue.shift()) {
      for (const portion of writePortions(message)) {
        if (!isOpen) break;
        socket.send(portion);
        while (isOpen && socket.bufferedAmount > enoughOnTheWay) await pause();
      }
    }
    isSending = false;
  };

  return {
    send: (message) => {
      queue.push(message);
      if (!isSending) void sendQueue();
    },
    onMessage: (listener) => {
      const read = createPortionReader();
      socket.addEventListener('message', ({ data }) => {
        const complete = read(String(data));
        if (complete) listener(complete.value as Message);
      });
    },
    onClose: (listener) =>
      socket.addEventListener('close', () => {
        isOpen = false;
        listener(new Error(`The connection to ${otherSide} is closed`));
      }),
    close: () => socket.close(),
  };
};

const pause = () => new Promise<void>((resolve) => setTimeout(resolve, 1));
