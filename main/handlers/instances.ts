import type { InstanceChannels } from '../../common/channels/instances.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { isAnotherInstanceRunning } from '../processes/instances.ts';
import { settingsFolder } from '../settings/settings.ts';

export const instanceHandlers: Handlers<keyof InstanceChannels> = {
  'instances:ownFolder': () => settingsFolder(),
  'instances:isAnotherRunning': () => isAnotherInstanceRunning(),
};
