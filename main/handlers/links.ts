/*
 * Opens addresses, paths, folders and terminals outside the application, and reads linked files
 * for a window. Nearly all handlers just pass on the needed part of the request.
 */
import type { LinkChannels } from '../../common/channels/links.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { readLinkedFile } from '../files/readLinkedFile.ts';
import type { HandlerContext } from '../mainProcess.ts';
import { openExternally, openPath, openTerminal, showInFolder } from '../window/openExternally.ts';

export const createHandlers = ({ loadHttp, windows }: HandlerContext): Handlers<keyof LinkChannels> => ({
  'links:open': ({ address }) => openExternally(address),
  'links:follow': ({ address }, asking) => {
    // A window without a page, or one that isn't found, gets false and nothing is opened, so the
    // asker knows that the link is still unanswered.
    const isInOwnBrowser = windows.findByPeer(asking)?.page !== undefined;
    if (isInOwnBrowser) openExternally(address);
    return isInOwnBrowser;
  },
  'links:openPath': ({ path }) => openPath(path),
  'links:openTerminal': ({ folder }) => openTerminal(folder),
  'links:showInFolder': ({ address }) => showInFolder(address),
  'links:readLinkedFile': ({ path }) => readLinkedFile(path, loadHttp),
});
