/*
 * Reads and saves the proxy form and passes on answers to a proxy's login question. The HTTP part
 * is loaded on request, and its logins are used together with the settings.
 */
import type { ProxyChannels } from '../../common/channels/proxy.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { isInTestEnvironment } from '../environment.ts';
import type { HandlerContext } from '../mainProcess.ts';
import { saveProxyForm, readProxyForm } from '../http/proxyForm.ts';

type AnsweredHere = Exclude<keyof ProxyChannels, 'proxy:loginWanted'>;

export const createHandlers = ({
  loadHttp,
  settings,
}: Pick<HandlerContext, 'loadHttp' | 'settings'>): Handlers<AnsweredHere> => ({
  'proxy:read': async () => readProxyForm({ settings, logins: (await loadHttp()).logins }),
  'proxy:change': async (form) => saveProxyForm(form, { settings, logins: (await loadHttp()).logins }),
  'proxy:answerLogin': async (answer) => (await loadHttp()).logins.answer(answer),
  'proxy:setHttpRedirects': async (routes) => {
    // Checked before HTTP is loaded, so outside tests the request fails without touching the
    // redirects.
    if (!isInTestEnvironment()) throw new Error('Requests are redirected in tests only.');
    (await loadHttp()).redirects.set(routes);
  },
});
