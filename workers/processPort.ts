import type { Port } from '../common/messages/peer.ts';
import { createSocketPort, type Socket } from '../common/messages/socketPort.ts';

/** A worker and the one who started it have this in common: each is a process that the other can write to. */
interface OtherProcess {
  send?(message: { readonly portion: string }, onWritten: () => void): boolean;
  on(event: 'message', listener: (message: unknown) => void): unknown;
  on(event: 'disconnect', listener: () => void): unknown;
  disconnect?(): void;
}

/** The channel between a process and its worker, as a wire for messages of any size. */
export const createProcessPort = (other: OtherProcess, name: string): Port => {
  const socket = {
    bufferedAmount: 0,
    send: (text: string) => {
      socket.bufferedAmount += text.length;
      // An error means that the other process has just ended: its end tells everyone who waits.
      other.send?.({ portion: text }, () => (socket.bufferedAmount -= text.length));
    },
    close: () => other.disconnect?.(),
    addEventListener: (type: 'message' | 'close', listener: (event: { readonly data: unknown }) => void) =>
      type === 'message'
        ? other.on('message', (message) => isPortion(message) && listener({ data: message.portion }))
        : other.on('disconnect', () => listener({ data: undefined })),
  } satisfies Socket;
  // A pipe is only written to between tasks. With little on the way, one side reads a portion while the other makes the next.
  return createSocketPort(socket, name, 64 * 1024);
};

/** A plugin's code, or a library that it uses, may write to the same channel. */
const isPortion = (message: unknown): message is { readonly portion: string } =>
  typeof message === 'object' && message !== null && 'portion' in message && typeof message.portion === 'string';
