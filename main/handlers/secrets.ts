/*
 * Passes reading and writing of single secrets on to the settings, by key, without checking or
 * changing the values itself.
 */
import type { SecretChannels } from '../../common/channels/secrets.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import type { HandlerContext } from '../mainProcess.ts';

export const createHandlers = ({ settings }: HandlerContext): Handlers<keyof SecretChannels> => ({
  'secrets:get': ({ key }) => settings.getSecret(key),
  'secrets:set': ({ key, value }) => settings.setSecret(key, value),
});
