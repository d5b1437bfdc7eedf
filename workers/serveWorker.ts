import { flushCompileCache } from 'node:module';
import type { LogRecord } from '../common/channels/log.ts';
import { createPeer, type Handlers, type Peer, type Port } from '../common/messages/peer.ts';
import { toPlainError } from '../common/messages/plainError.ts';
import { createProcessPort } from './processPort.ts';

/**
 * Makes this process a worker that answers the process that started it. A worker's file calls this once, and contains
 * little else:
 *
 *     serveWorker({ 'ddl:parseViewStatements': parseViewStatements });
 *
 * A handler gets the calling process as its second argument, and may push its progress there, or request what only that
 * process has: `startWorker` lists what it answers.
 */
export const serveWorker = (handlers: Partial<Handlers>): Peer => {
  if (!process.send) throw new Error('This file runs as a worker only: startWorker starts it');
  const unanswered = new Set<number>();
  const port = trackRequests(createProcessPort(process, 'the application'), unanswered);
  const peer = createPeer(port, handlers);
  peer.onClose(() => process.exit(0));
  // Many a worker is killed, and would keep nothing for the next one.
  setImmediate(flushCompileCache);

  // An error in a timer or an event, which no call catches. It isn't known which request caused it, so all pending ones
  // fail.
  process.on('uncaughtException', (thrown) => {
    const error = toPlainError(thrown);
    const record: LogRecord = { kind: 'error', title: 'Worker error', data: error };
    if (unanswered.size === 0) peer.push('log:write', record);
    for (const id of unanswered) port.send({ kind: 'failure', id, error });
  });
  return peer;
};

/** Tracks the requests that haven't been answered. */
const trackRequests = (port: Port, unanswered: Set<number>): Port => ({
  ...port,
  send: (message) => {
    if (message.kind === 'answer' || message.kind === 'failure') unanswered.delete(message.id);
    port.send(message);
  },
  onMessage: (listener) =>
    port.onMessage((message) => {
      if (message.kind === 'request') unanswered.add(message.id);
      listener(message);
    }),
});
