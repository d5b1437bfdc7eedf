import type {} from '../../common/channels/settings.ts';
import { memoize } from '../../common/memoize.ts';
import type { Peer } from '../../common/messages/peer.ts';
import { toPlainError, type PlainError } from '../../common/messages/plainError.ts';
import { createSlice } from './slice.ts';
import type { Thunk } from './store.ts';

declare module './state.ts' {
  interface WindowState {
    /** Why the first setting that was lost couldn't be kept. Where one can't, none can: it is told once. */
    readonly settingsFailure: { readonly error?: PlainError };
  }
}

const settingsFailure = createSlice(
  'settingsFailure',
  {},
  { settingLost: (before, error: PlainError) => (before.error ? before : { error }) },
);

/**
 * Keeps a value beyond this run, and tells all windows. Where the settings can't be written, what the person chose
 * holds all the same until the window is closed.
 */
export const keepSetting = (key: string, value: unknown): Thunk<Promise<void>> =>
  async function keepSettingAction(dispatch, _getState, { host: { main } }) {
    const changes = getChangesOnTheirWay(main);
    changes.set(key, (changes.get(key) ?? 0) + 1);
    try {
      await main.request('settings:set', { key, value });
    } catch (error) {
      dispatch(settingsFailure.actions.settingLost(toPlainError(error)));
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
