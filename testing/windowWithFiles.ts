/*
 * Builds a window store whose host hands requests straight to the file handlers, without ports
 * between them. Requests without a handler resolve to undefined and are noted in asked, as pushes
 * are, so a test can look at them later.
 */
import { join } from 'node:path';
import type { ChannelName, RequestOf } from '../common/messages/channels.ts';
import type { Handler, Peer } from '../common/messages/peer.ts';
import { readLinkedFile } from '../main/files/readLinkedFile.ts';
import { createHandlers } from '../main/handlers/files.ts';
import type { Host } from '../ui/host/host.ts';
import '../ui/app/features.ts';
import { createWindowStore, type WindowStore } from '../ui/store/store.ts';

/** Creates a window without a page that reads and writes real files. Its other requests are recorded. */
export const createWindowWithFiles = (
  homeFolder: string,
  pathSeparator: '/' | '\\' = '/',
): WindowStore & { readonly asked: readonly (readonly [string, unknown])[] } => {
  const asked: (readonly [string, unknown])[] = [];
  const handlers = {
    ...createHandlers(),
    'links:readLinkedFile': readWithoutWeb,
    'instances:ownFolder': () => join(homeFolder, 'own'),
  };
  const main = {
    request: async (channel: ChannelName, request: RequestOf<ChannelName>) => {
      const handler = (handlers as Partial<Record<string, Handler<ChannelName>>>)[channel];
      // The handler also gets main, so whatever it requests or pushes itself takes the same way.
      if (handler) return handler(request, main);
      asked.push([channel, request]);
    },
    push: (channel: ChannelName, payload: unknown) => void asked.push([channel, payload]),
  } as unknown as Peer;
  const start = { homeFolder, pathSeparator, settings: {} };
  return { asked, ...createWindowStore({ services: { host: { main, start } as unknown as Host }, isChecked: true }) };
};

/**
 * Anything that would be loaded from the web is rejected, so such a link fails without touching
 * the network.
 */
const readWithoutWeb = ({ path }: { readonly path: string }) =>
  readLinkedFile(path, () => Promise.reject(new Error('The web was called')));
