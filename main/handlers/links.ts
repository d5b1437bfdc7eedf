import type { LinkChannels } from '../../common/channels/links.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { openExternally, openPath } from '../window/openExternally.ts';

export const linkHandlers: Handlers<keyof LinkChannels> = {
  'links:open': ({ address }) => openExternally(address),
  'links:openPath': ({ path }) => openPath(path),
};
