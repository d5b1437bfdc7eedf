import type { Port } from '../common/messages/peer.ts';
import { createSocketPort, type Socket } from '../common/messages/socketPort.ts';

/** The other process: a worker, or the one that started it. Either can write to the other. */
interface OtherProcess {
  send?(message: { readonly portion: string }, onWritten: () => void): boolean;
  on(event: 'message', listener: (message: unknown) => void): unknown;
  on(event: 'disconnect', listener: () => void): unknown;
  disconnect?(): void;
}

/** A channel between a process and its worker, for messages of any size. */
export const createProcessPort = (other: OtherProcess, name: string): Port => {
  const socket = {
    bufferedAmount: 0,
    send: (text: string) => {
      socket.bufferedAmount += text.length;
      // An error means that the other process has just ended, which all pending requests learn anyway.
      other.send?.({ portion: text }, () => (socket.bufferedAmount -= text.length));
    },
    close: () => other.disconnect?.(),
    addEventListener: (type: 'message' | 'close', listener: (event: { readonly data: unknown }) => void) =>
      type === 'message'
        ? other.on('message', (message) => isPortion(message) && listener({ data: message.portion }))
        : other.on('disconnect', () => listener({ data: undefined })),
  } satisfies Socket;
  // Data is only written between tasks. With small portions, one side reads a portion while the other creates the next.
  return createSocketPort(socket, name, 64 * 1024);
};

/** A plugin's code, or a library, may write to the same channel. */
const isPortion = (message: unknown): message is { readonly portion: string } =>
  typeof message === 'object' && message !== null && 'portion' in message && typeof message.portion === 'string';
