import { existsSync, readdirSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';
import { subscribe, type SubscribeCallback } from '@parcel/watcher';
import { serveWorker } from './serveWorker.ts';
import { findRealPath } from './findRealPath.ts';

/** Folders with all that is below them. The library's own code may fail hard, so it runs here. */
export interface WatchChannels {
  'watching:start': (folders: readonly WatchedFolder[]) => void;
  /** To whoever has started it, once for a bundle of changes. */
  'watching:changed': () => void;
}

interface WatchedFolder {
  readonly folder: string;
  /** Paths and patterns below the folder. */
  readonly ignored: readonly string[];
}

declare module '../common/messages/channels.ts' {
  interface Channels extends WatchChannels {}
}

serveWorker({
  'watching:start': (folders, asking) => watch(folders, () => asking.push('watching:changed')),
});

/**
 * Nothing is heard any more of a folder that was moved away or deleted, not even once another one has its place: a new
 * clone, say. Nor of what lies in a new folder of a new folder, as the branches of a remote do after the first push. So
 * all begins anew then.
 */
const watch = async (folders: readonly WatchedFolder[], tell: () => void): Promise<void> => {
  let isLost = false;
  const subscriptions = folders.map(async ({ folder, ignored }) => {
    // A link itself never changes.
    const place = await findRealPath(folder);
    const hear: SubscribeCallback = (error, events) => {
      if (error) return;
      tell();
      const isDeaf = events.some(
        ({ type, path }) => (type === 'delete' && path === place) || (type === 'create' && hasFolders(path)),
      );
      if (!isLost && isDeaf) void watchAgain();
    };
    return subscribe(place, hear, { ignore: [...ignored] });
  });
  const watchAgain = async () => {
    isLost = true;
    for (const subscription of await Promise.allSettled(subscriptions)) {
      if (subscription.status === 'fulfilled') await subscription.value.unsubscribe();
    }
    while (!folders.every(({ folder }) => existsSync(folder))) await setTimeout(1000);
    await watch(folders, tell).catch(() => {});
    tell();
  };
  await Promise.all(subscriptions);
};

const hasFolders = (path: string): boolean => {
  try {
    return readdirSync(path, { withFileTypes: true }).some((entry) => entry.isDirectory());
  } catch {
    // A file, or gone already.
    return false;
  }
};
