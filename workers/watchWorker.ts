import { subscribe } from '@parcel/watcher';
import { serveWorker } from './serveWorker.ts';

/** Folders with all that is below them. The library's own code may fail hard, so it runs here. */
export interface WatchChannels {
  /** `ignored` are paths and patterns below the folder. */
  'watching:start': (request: { readonly folder: string; readonly ignored: readonly string[] }) => void;
  /** To whoever has started it, once for a bundle of changes. */
  'watching:changed': () => void;
}

declare module '../common/messages/channels.ts' {
  interface Channels extends WatchChannels {}
}

serveWorker({
  'watching:start': async ({ folder, ignored }, asking) => {
    await subscribe(folder, (error) => error ?? asking.push('watching:changed'), { ignore: [...ignored] });
  },
});
