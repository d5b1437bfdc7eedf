import { join } from 'node:path';
import type { InstanceChannels } from '../../common/channels/instances.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import type { HandlerContext } from '../mainProcess.ts';
import {
  announceInstance,
  isAnotherInstanceRunning,
  isInstanceRunning,
  startInstance,
} from '../processes/instances.ts';

/** Instances with the same settings share their backups, too. */
export const createHandlers = ({ settings: { folder } }: HandlerContext): Handlers<keyof InstanceChannels> => ({
  'instances:ownFolder': () => folder,
  'instances:isAnotherRunning': () => isAnotherInstanceRunning(join(folder, 'instances')),
  'instances:ownName': () => announceInstance(join(folder, 'instances')),
  'instances:isRunning': ({ name }) => isInstanceRunning(join(folder, 'instances'), name),
  'instances:start': startInstance,
});
