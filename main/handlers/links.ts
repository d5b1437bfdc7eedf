import type { LinkChannels } from '../../common/channels/links.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { readLinkedFile } from '../files/readLinkedFile.ts';
import type { HandlerContext } from '../mainProcess.ts';
import { openExternally, openPath, openTerminal, showInFolder } from '../window/openExternally.ts';

export const createHandlers = ({ loadHttp }: HandlerContext): Handlers<keyof LinkChannels> => ({
  'links:open': ({ address }) => openExternally(address),
  'links:openPath': ({ path }) => openPath(path),
  'links:openTerminal': ({ folder }) => openTerminal(folder),
  'links:showInFolder': ({ address }) => showInFolder(address),
  'links:readLinkedFile': ({ path }) => readLinkedFile(path, loadHttp),
});
