import type { AnswerOf, ChannelName, RequestOf, RequestWords } from './channels.ts';
import { errorFromPlain, toPlainError, type PlainError } from './plainError.ts';

/** A wire to one other process. Messages arrive whole and in order; `onClose` is called once, with the reason. */
export interface Port {
  send(message: Message): void;
  onMessage(listener: (message: Message) => void): void;
  onClose(listener: (reason: Error) => void): void;
  close(): void;
}

export type Message =
  | { readonly kind: 'request'; readonly id: number; readonly channel: string; readonly payload?: unknown }
  | { readonly kind: 'answer'; readonly id: number; readonly result?: unknown }
  | { readonly kind: 'failure'; readonly id: number; readonly error: PlainError }
  | { readonly kind: 'push'; readonly channel: string; readonly payload?: unknown };

/** The other process, as this one sees it. Both ends of a wire have one, and either may ask. */
export interface Peer {
  /** Asks and waits. Rejects with the other side's error, or when the other side is gone. */
  request<Name extends ChannelName>(channel: Name, ...words: RequestWords<Name>): Promise<AnswerOf<Name>>;
  /** Tells, and doesn't wait: progress, changes of files or of the appearance. */
  push<Name extends ChannelName>(channel: Name, ...words: RequestWords<Name>): void;
  /** Listens for pushes; returns what ends the listening. */
  listen<Name extends ChannelName>(channel: Name, listener: (payload: RequestOf<Name>) => void): () => void;
  /** Answers a request from now on: for a side whose parts start after it has connected, as those of a window do. */
  answer<Name extends ChannelName>(channel: Name, handler: Handler<Name>): void;
  onClose(listener: (reason: Error) => void): void;
  close(): void;
}

export type Handler<Name extends ChannelName> = (
  request: RequestOf<Name>,
  asking: Peer,
) => AnswerOf<Name> | Promise<AnswerOf<Name>>;

/** What a process answers: one function a channel. */
export type Handlers<Names extends ChannelName = ChannelName> = { readonly [Name in Names]: Handler<Name> };

/** In place of a record of handlers, where they are loaded when they are first asked for. */
export type FindHandlers = (channel: string) => Promise<Partial<Handlers>>;

type AnyHandler = (request: unknown, asking: Peer) => unknown;
type Listener = (payload: unknown) => void;

export const createPeer = (port: Port, given: Partial<Handlers> | FindHandlers = {}): Peer => {
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const listeners = new Map<string, Set<Listener>>();
  const added = new Map<string, AnyHandler>();
  const closeListeners = new Set<(reason: Error) => void>();
  let closedBecause: Error | undefined;
  let lastId = 0;

  const answer = async (id: number, channel: string, payload: unknown) => {
    try {
      const handlers = typeof given === 'function' ? await given(channel) : given;
      const handler = Object.hasOwn(handlers, channel)
        ? (handlers as Record<string, AnyHandler>)[channel]
        : added.get(channel);
      if (!handler) throw new Error(`Nobody answers "${channel}"`);
      const result = await handler(payload, peer);
      if (!closedBecause) port.send({ kind: 'answer', id, result });
    } catch (error) {
      if (!closedBecause) port.send({ kind: 'failure', id, error: toPlainError(error) });
    }
  };

  const settle = (id: number, how: (call: { resolve(value: unknown): void; reject(error: Error): void }) => void) => {
    const call = waiting.get(id);
    waiting.delete(id);
    if (call) how(call);
  };

  const peer: Peer = {
    request: (channel, ...[payload]) =>
      new Promise((resolve, reject) => {
        if (closedBecause) return reject(closedBecause);
        const id = ++lastId;
        waiting.set(id, { resolve: resolve as (value: unknown) => void, reject });
        port.send({ kind: 'request', id, channel, payload });
      }),
    push: (channel, ...[payload]) => {
      if (!closedBecause) port.send({ kind: 'push', channel, payload });
    },
    listen: (channel, listener) => {
      const ofChannel = listeners.get(channel) ?? new Set();
      listeners.set(channel, ofChannel.add(listener as Listener));
      return () => ofChannel.delete(listener as Listener);
    },
    answer: (channel, handler) => {
      if (added.has(channel)) throw new Error(`"${channel}" is answered twice`);
      added.set(channel, handler as AnyHandler);
    },
    onClose: (listener) => {
      if (closedBecause) listener(closedBecause);
      else closeListeners.add(listener);
    },
    close: () => port.close(),
  };

  port.onMessage((message) => {
    switch (message.kind) {
      case 'request':
        return void answer(message.id, message.channel, message.payload);
      case 'answer':
        return settle(message.id, ({ resolve }) => resolve(message.result));
      case 'failure':
        return settle(message.id, ({ reject }) => reject(errorFromPlain(message.error)));
      case 'push':
        for (const listener of listeners.get(message.channel) ?? []) listener(message.payload);
    }
  });
  port.onClose((reason) => {
    closedBecause = reason;
    for (const { reject } of waiting.values()) reject(reason);
    waiting.clear();
    for (const listener of closeListeners) listener(reason);
  });
  return peer;
};
