import type { HandlerContext } from '../mainProcess.ts';

/**
 * Finds the address of the proxy, with its login if that is known. Workers need it for clients that make their own
 * requests.
 */
export const createProxyFinder =
  (loadHttp: HandlerContext['loadHttp']) =>
  async (address: string, wasRefused = false): Promise<string | undefined> => {
    const http = await loadHttp();
    const proxy = await http.findProxy(address);
    const known = proxy ? http.logins.find(proxy) : undefined;
    const login = proxy && wasRefused ? await http.logins.ask(proxy, known) : known;
    if (wasRefused && !login) return undefined;
    if (!proxy || !login) return proxy;

    const [username, password] = [login.username, login.password].map(encodeURIComponent);
    return Object.assign(new URL(proxy), { username, password }).href;
  };
