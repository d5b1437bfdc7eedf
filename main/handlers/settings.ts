import type { SettingsChannels } from '../../common/channels/settings.ts';
import type { Handlers, Peer } from '../../common/messages/peer.ts';
import type { Settings } from '../settings/settings.ts';

type AnsweredHere = Exclude<keyof SettingsChannels, 'settings:changed'>;

export const settingsHandlers = ({ settings }: { readonly settings: Settings }): Handlers<AnsweredHere> => ({
  'settings:set': ({ key, value }) => settings.set(key, value),
});

/** Keeps a window up to date with what other windows and other instances change, for as long as it is there. */
export const tellSettingChanges = ({ settings, peer }: { readonly settings: Settings; readonly peer: Peer }): void =>
  peer.onClose(settings.onChange((key, value) => peer.push('settings:changed', { key, value })));
