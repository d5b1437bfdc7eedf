import type { RequestRoutes } from '../../common/channels/proxy.ts';
import { writeLog } from '../log/writeLog.ts';

export interface RequestRedirects {
  set(routes: RequestRoutes): void;
  apply(address: string): string;
}

/**
 * Leads requests to other servers, so that tests of the whole application can talk to their own. Only tests set routes.
 */
export const createRequestRedirects = (): RequestRedirects => {
  let current: RequestRoutes = { routesMap: {} };
  return {
    set: (routes) => {
      current = routes;
    },
    apply: (address) => {
      const { routesMap, routePrefix = '' } = current;
      const [, server] = Object.entries(routesMap).find(([pattern]) => new URLPattern(pattern).test(address)) ?? [];
      if (server === undefined) return address;
      writeLog({ kind: 'info', data: `Proxy "${address}" to "${server}".` });
      const { pathname, search } = new URL(address);
      return new URL(`${routePrefix}${pathname}${search}`, server).href;
    },
  };
};
