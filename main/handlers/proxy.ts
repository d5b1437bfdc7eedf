import type { ProxyChannels } from '../../common/channels/proxy.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { isInTestEnvironment } from '../environment.ts';
import type { HttpClient } from '../http/httpClient.ts';

type AnsweredHere = Exclude<keyof ProxyChannels, 'proxy:loginWanted'>;

export const proxyHandlers = ({ http }: { readonly http: HttpClient }): Handlers<AnsweredHere> => ({
  'proxy:find': ({ address }) => http.findProxy(address),
  'proxy:saveLogin': (login) => http.logins.save(login),
  'proxy:answerLogin': (answer) => http.logins.answer(answer),
  'proxy:setHttpRedirects': (routes) => {
    if (!isInTestEnvironment()) throw new Error('Requests are redirected in tests only.');
    http.redirects.set(routes);
  },
});
