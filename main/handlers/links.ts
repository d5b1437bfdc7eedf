import type { LinkChannels } from '../../common/channels/links.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import type { HttpClient } from '../http/httpClient.ts';
import { openExternally, openPath } from '../window/openExternally.ts';

export const linkHandlers = ({ http }: { readonly http: Pick<HttpClient, 'open'> }): Handlers<keyof LinkChannels> => ({
  'links:open': ({ address }) => openExternally(address),
  'links:openPath': ({ path }) => openPath(path),
  'links:readText': async ({ address }) => (await http.open(address)).text(),
});
