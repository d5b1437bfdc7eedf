import type { Port } from '../common/messages/peer.ts';
import { createSocketPort, type Socket } from '../common/messages/socketPort.ts';

/** A worker and the one who started it have this in common: each is a process that the other can write to. */
interface OtherProcess {
  send?(text: string, onWritten: () => void): boolean;
  on(event: 'message', listener: (text: unknown) => void): unknown;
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
      other.send?.(text, () => (socket.bufferedAmount -= text.length));
    },
    close: () => other.disconnect?.(),
    addEventListener: (type: 'message' | 'close', listener: (event: { readonly data: unknown }) => void) =>
      type === 'message'
        ? other.on('message', (data) => listener({ data }))
        : other.on('disconnect', () => listener({ data: undefined })),
  } satisfies Socket;
  return createSocketPort(socket, name);
};
