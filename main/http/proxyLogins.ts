import { randomUUID } from 'node:crypto';
import type { ProxyChannels, ProxyLogin } from '../../common/channels/proxy.ts';
import { withoutEscapes } from '../../common/withoutEscapes.ts';
import { isRecord } from '../../model/objects.ts';
import { writeLog } from '../log/writeLog.ts';
import type { Settings } from '../settings/settings.ts';
import type { Windows } from '../window/windows.ts';

export type Credentials = Pick<ProxyLogin, 'username' | 'password'>;

/** Stores the logins of proxies, and asks the person for missing ones. */
export interface ProxyLogins {
  find(proxy: string): Credentials | undefined;
  /**
   * Asks for a login after the proxy refused one, or a request without any. Returns undefined if the person ignores the
   * question.
   */
  ask(proxy: string, refused?: Credentials): Promise<Credentials | undefined>;
  save(login: ProxyLogin): Promise<void>;
  answer: ProxyChannels['proxy:answerLogin'];
}

const secretKey = 'proxySettings';

interface LoginSources {
  readonly settings: Pick<Settings, 'getSecret' | 'setSecret'>;
  readonly windows: Pick<Windows, 'find'>;
}

export const createProxyLogins = ({ settings, windows }: LoginSources): ProxyLogins => {
  const waiting = new Map<string, (login: Credentials | undefined) => void>();
  // When many requests are refused at the same time, the person is asked only once.
  const asked = new Map<string, Promise<Credentials | undefined>>();

  // Proxies that refused the password from the environment, which may have expired. For these, the typed one is used.
  const refusing = new Set<string>();

  // Successful logins are logged once, not for each request.
  const logged = new Set<string>();
  const logUse = (source: 'saved' | 'user', { hostname, port, username }: Omit<ProxyLogin, 'password'>) => {
    const entry = JSON.stringify({ hostname, port, username, password: '*****' });
    if (!logged.has(entry)) writeLog({ kind: 'info', data: `Authenticate proxy with ${source} auth data: ${entry}` });
    logged.add(entry);
  };

  const getSaved = (): readonly ProxyLogin[] => {
    const saved = settings.getSecret(secretKey);
    return Array.isArray(saved) ? (saved as readonly ProxyLogin[]).filter(isRecord) : [];
  };
  const find = (proxy: string) => {
    const { hostname, username, password } = new URL(proxy);
    if (username && !refusing.has(proxy))
      return { username: withoutEscapes(username), password: withoutEscapes(password) };
    const saved = getSaved().find((login) => login.hostname === hostname && (login.username || login.password));
    if (saved) logUse('saved', saved);
    return saved;
  };
  const save = (login: ProxyLogin) => {
    const others = getSaved().filter(({ hostname, port }) => hostname !== login.hostname || port !== login.port);
    return settings.setSecret(secretKey, [login, ...others]);
  };

  const askWindow = (proxy: string, refused: Credentials | undefined) =>
    new Promise<Credentials | undefined>((resolve) => {
      const peer = windows.find('main')?.peer;
      if (!peer) return resolve(undefined);
      const id = randomUUID();
      waiting.set(id, resolve);
      peer.onClose(() => resolve(undefined));
      const { hostname: host, port } = new URL(proxy);
      const tried = refused && { username: refused.username };
      peer.push('proxy:loginWanted', { id, host, port, ...tried, isFirstAuthAttempt: !refused });
    });

  const ask = async (proxy: string, refused: Credentials | undefined) => {
    const { hostname, port } = new URL(proxy);
    writeLog({ kind: 'info', title: 'Proxy authentication', data: { host: hostname, port } });
    const login = await askWindow(proxy, refused);
    if (login) await save({ hostname, port, username: login.username, password: login.password });
    if (login) logUse('user', { hostname, port, username: login.username });
    else writeLog({ kind: 'info', data: 'Ignore proxy authentication' });
    return login;
  };

  return {
    find,
    save,
    ask: async (proxy, refused) => {
      refusing.add(proxy);
      // Another request may have received a newer login in the meantime.
      const newest = find(proxy);
      if (newest && (newest.username !== refused?.username || newest.password !== refused.password)) return newest;
      const question = asked.get(proxy) ?? ask(proxy, refused).finally(() => asked.delete(proxy));
      asked.set(proxy, question);
      return question;
    },
    answer: ({ id, login }) => {
      waiting.get(id)?.(login);
      waiting.delete(id);
    },
  };
};
