import type {} from '../../common/channels/settings.ts';
import { memoize } from '../../common/memoize.ts';
import type { Peer } from '../../common/messages/peer.ts';
import { toPlainError, type PlainError } from '../../common/messages/plainError.ts';
import { createSlice } from './slice.ts';
import type { Thunk } from './store.ts';

declare module './state.ts' {
  interface WindowState {
    /**
     * Why a setting couldn't be saved. Only the first failure counts, since all have the same cause and the person is
     * told once.
     */
    readonly settingsFailure: { readonly error?: PlainError };
  }
}

const settingsFailure = createSlice(
  'settingsFailure',
  {},
  { settingLost: (before, error: PlainError) => (before.error ? before : { error }) },
);

/**
 * Saves a value beyond this run, and tells all windows. Where the settings can't be written, the value still holds
 * until the window is closed.
 */
export const saveSetting = (key: string, value: unknown): Thunk<Promise<void>> =>
  async function saveSettingAction(dispatch, _getState, { host: { main } }) {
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
 * Reports settings that change. A window is told of its own changes, too: the first of two would take back the second
 * for a moment, and what the person does in that moment would build on it. So they are reported only when all are on
 * disk.
 */
export const watchSettings = (main: Peer, follow: (settings: Readonly<Record<string, unknown>>) => void): void => {
  main.listen('settings:changed', ({ key, value }) => {
    if (!getChangesOnTheirWay(main).get(key)) follow({ [key]: value });
  });
};

/** How many changes of each setting this window has made that aren't on disk yet. */
const getChangesOnTheirWay = memoize((_main: Peer) => new Map<string, number>());
