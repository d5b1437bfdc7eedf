/*
 * Stores one setting for each request of a window. 'settings:changed' is taken out of the type, so
 * no handler answers it.
 */
import type { SettingsChannels } from '../../common/channels/settings.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import type { HandlerContext } from '../mainProcess.ts';

type AnsweredHere = Exclude<keyof SettingsChannels, 'settings:changed'>;

export const createHandlers = ({ settings }: HandlerContext): Handlers<AnsweredHere> => ({
  'settings:set': ({ key, value }) => settings.set(key, value),
});
