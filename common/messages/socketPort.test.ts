/*
 * Joins two ports over a pair of sockets in memory and checks what happens to a value that JSON
 * can't write. Whether the question or the answer holds it, the request that waits is rejected. A
 * last request shows that both queues still run.
 */
import { expect, test } from 'vitest';
import { createPeer } from './peer.ts';
import { createSocketPort, type Socket } from './socketPort.ts';

declare module './channels.ts' {
  interface Channels {
    'test:echo': (value: unknown) => unknown;
    'test:count': () => unknown;
  }
}

/** Two sockets that are connected, as the browser's and the server's are. */
const createSockets = (): readonly [Socket, Socket] => {
  const listeners: ((event: { readonly data: unknown }) => void)[][] = [[], []];
  const createSocket = (own: 0 | 1): Socket => ({
    bufferedAmount: 0,
    // The microtask delivers once `send` has returned, so no listener runs inside the call of the
    // one who sends.
    send: (data) => queueMicrotask(() => listeners[1 - own]?.forEach((listener) => listener({ data }))),
    close: () => {},
    addEventListener: (type: string, listener: (event: { readonly data: unknown }) => void) => {
      if (type === 'message') listeners[own]?.push(listener);
    },
  });
  return [createSocket(0), createSocket(1)];
};

test('what JSON can’t hold fails for whoever waits, and the connection goes on', async () => {
  const [near, far] = createSockets();
  const window = createPeer(createSocketPort(near, 'the application'));
  const large = 'x'.repeat(600_000);
  createPeer(createSocketPort(far, 'the window'), { 'test:echo': (value) => value, 'test:count': () => [large, 5n] });

  await expect(window.request('test:echo', [large, 5n])).rejects.toThrow('BigInt');
  // This time the other side can't write its answer, and puts a failure with the same id first in
  // its queue.
  await expect(window.request('test:count')).rejects.toThrow('BigInt');
  expect(await window.request('test:echo', 5)).toBe(5);
});
