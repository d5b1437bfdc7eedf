import type { HandlerContext } from '../mainProcess.ts';

/** For workers, whose clients make their own requests: the address of the proxy, with its login where one is known. */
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
