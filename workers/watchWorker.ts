import { existsSync, readdirSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';
import { subscribe, type SubscribeCallback } from '@parcel/watcher';
import { serveWorker } from './serveWorker.ts';
import { findRealPath } from './findRealPath.ts';

/** Watches folders with everything below them. The library may crash, so it runs in this process. */
export interface WatchChannels {
  'watching:start': (folders: readonly WatchedFolder[]) => void;
  /** Pushed to the process that started the worker, once for several changes. */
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
 * Watches the folders, and begins anew where the library would miss changes. That is the case after a folder was moved
 * or deleted, even if another one replaces it, such as a new clone. It also misses the content of a new folder inside
 * of a new folder, such as the branches of a remote after the first push.
 */
const watch = async (folders: readonly WatchedFolder[], report: () => void): Promise<void> => {
  let isLost = false;
  const subscriptions = folders.map(async ({ folder, ignored }) => {
    // A link itself never changes, so its target is watched.
    const place = await findRealPath(folder);
    const onChange: SubscribeCallback = (error, events) => {
      if (error) return;
      report();
      const missesChanges = events.some(
        ({ type, path }) => (type === 'delete' && path === place) || (type === 'create' && hasFolders(path)),
      );
      if (!isLost && missesChanges) void watchAgain();
    };
    return subscribe(place, onChange, { ignore: [...ignored] });
  });
  const watchAgain = async () => {
    isLost = true;
    for (const subscription of await Promise.allSettled(subscriptions)) {
      if (subscription.status === 'fulfilled') await subscription.value.unsubscribe();
    }
    while (!folders.every(({ folder }) => existsSync(folder))) await setTimeout(1000);
    await watch(folders, report).catch(() => {});
    report();
  };
  await Promise.all(subscriptions);
};

const hasFolders = (path: string): boolean => {
  try {
    return readdirSync(path, { withFileTypes: true }).some((entry) => entry.isDirectory());
  } catch {
    // The path is a file, or was deleted already.
    return false;
  }
};
