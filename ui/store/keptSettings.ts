import type {} from '../../common/channels/settings.ts';
import { memoize } from '../../common/memoize.ts';
import type { Peer } from '../../common/messages/peer.ts';
import type { Thunk } from './store.ts';

/** Keeps a value beyond this run, and tells all windows. */
export const keepSetting = (key: string, value: unknown): Thunk<Promise<void>> =>
  async function keepSettingAction(_dispatch, _getState, { host: { main } }) {
    const changes = getChangesOnTheirWay(main);
    changes.set(key, (changes.get(key) ?? 0) + 1);
    try {
      await main.request('settings:set', { key, value });
    } finally {
      changes.set(key, (changes.get(key) ?? 0) - 1);
    }
  };

/**
 * Hears of settings that change. A window is told of its own changes, too: the first of two would take back the second
 * for a moment, and what the person does in that moment would build on it. So they count only when all are on disk.
 */
export const followSettings = (main: Peer, follow: (settings: Readonly<Record<string, unknown>>) => void): void => {
  main.listen('settings:changed', ({ key, value }) => {
    if (!getChangesOnTheirWay(main).get(key)) follow({ [key]: value });
  });
};

/** How many changes of each setting this window has made that aren't on disk yet. */
const getChangesOnTheirWay = memoize((_main: Peer) => new Map<string, number>());
