import { join } from 'node:path';
import type { InstanceChannels } from '../../common/channels/instances.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { isAnotherInstanceRunning, startInstance } from '../processes/instances.ts';

/** @param folder where the settings are: instances with the same ones share their backups, too */
export const instanceHandlers = (folder: string): Handlers<keyof InstanceChannels> => ({
  'instances:ownFolder': () => folder,
  'instances:isAnotherRunning': () => isAnotherInstanceRunning(join(folder, 'instances')),
  'instances:start': ({ modelPath }) => startInstance(modelPath),
});
