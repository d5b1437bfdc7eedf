/*
 * Serves requests with which tests provoke a worker: plain answers, pushed messages, an endless
 * computation, a late failure and a question back to the asker.
 */
import type {} from '../common/channels/secrets.ts';
import { serveWorker } from '../workers/serveWorker.ts';

declare module '../common/messages/channels.ts' {
  interface Channels {
    'example:reverse': (items: readonly string[]) => readonly string[];
    'example:countTo': (last: number) => void;
    'example:count': (reached: number) => void;
    'example:computeForEver': () => void;
    'example:failLater': () => void;
    'example:processId': () => number;
    'example:askFor': (key: string) => unknown;
  }
}

serveWorker({
  'example:reverse': (items) => items.toReversed(),
  'example:countTo': (last, asking) => {
    for (let reached = 1; reached <= last; reached++) asking.push('example:count', reached);
  },
  'example:computeForEver': () => {
    // Blocks the event loop, so this process can't handle another message meanwhile.
    for (;;);
  },
  'example:failLater': () =>
    new Promise(() => {
      // Thrown from a timer, the error doesn't reject the promise, which stays pending, but is
      // uncaught in the process.
      setTimeout(() => {
        throw Object.assign(new Error('The connection broke'), { code: 'ECONNRESET' });
      });
    }),
  'example:processId': () => process.pid,
  'example:askFor': (key, asking) => {
    process.send?.({ from: 'a library' });
    return asking.request('secrets:get', { key });
  },
});
